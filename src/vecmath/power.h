// Powers of vectors with one exponent, in three accuracies. A few exponents have formulas of their own.
#pragma once

#include "primitives/memory.h"
#include "primitives/scalar_math.h"
#include "vecmath/cube_root.h"
#include "vecmath/sine.h"

namespace zep::ZEP_VARIANT {

inline constexpr float kInfinite = __builtin_inff(), kNoRealPower = -__builtin_nanf("");

// ln x = exponent * ln 2 + tableLog + ln(1 + rest): a whole number near 1024 / x leads to a row of the table.
struct LogarithmParts {
  double exponent, rest, tableLog;

  ZEP_INLINE explicit LogarithmParts(double x) {
    const u64 bits = patternOf(x);
    const double fraction = numberOf<double>((bits & 0xFFFFFFFFFFFFF) | 0x3F50000000000000);  // 2^-10 to 2^-9
    const double r = (1 / fraction + kDoubleShifter) - kDoubleShifter;
    exponent = double(int(bits >> 52)) - (r > 724 ? 1023.0 : 1022.0);
    rest = multiplyAdd(fraction, r, -1.0);
    tableLog = kLogarithms[int(r) - 512];
  }
};

// ---- One element: the cases of x^y that no formula has, and the others in double

inline double logarithm(float x) {
  if (x == 0) return -kInfinite;
  if (x == kInfinite) return kInfinite;
  const LogarithmParts parts(x);
  const double u = parts.rest;
  const double series = polynomial(u, -0.5, 1.0 / 3, -0.25, 0.2, -1.0 / 6);
  return parts.exponent * 0x1.62e42fefa39efp-1 + (parts.tableLog + (u + u * u * series));
}

// The power of a positive number.
inline float positivePower(float x, float y) {
  if (x == 1) return 1;
  if (y > 0 && y < 16 && y == __builtin_truncf(y)) {  // exact, as it may lie halfway between two floats
    double product = x;
    for (int i = 1; i < int(y); ++i) product *= x;
    return float(product);
  }
  return float(ZEP_VARIANT::zepsScalarExpDouble_64f(double(y) * logarithm(x)));
}

inline ZepStatus singlePower(float x, float y, float& result) {
  result = 1;
  if (y == 0 || x == 1) return zepStsNoErr;
  result = x != x ? x + x : y + y;
  if (x != x || y != y) return zepStsNoErr;

  const float size = magnitude(x);
  const bool isWhole = y == __builtin_truncf(y), isOdd = magnitude(y) < 0x1p24f && isWhole && int(y) % 2;
  result = kNoRealPower;
  if (x < 0 && size < kInfinite && !isWhole) return zepStsDomain;
  result = isOdd ? timesSignOf(positivePower(size, y), x) : positivePower(size, y);
  return x == 0 && y < 0 ? zepStsDomain : zepStsNoErr;
}

// ---- Any exponent

template <Accuracy>
struct Power;

struct PowerBase {
  float exponent;

  ZepStatus finish(float x, float& value) const { return singlePower(x, exponent, value); }

 protected:
  // Only positive normal numbers have a formula, and finite exponents.
  ZEP_INLINE u32 isSpecial(float x) const {
    return (patternOf(x) - 0x00800000u >= 0x7EFFFFFFu) | !(magnitude(exponent) < kInfinite);
  }
  // 2^n * x, for an n that stands in the lowest bits.
  ZEP_INLINE static float scaled(float x, float n) {
    return numberOf<float>(patternOf(x) + (patternOf(n) << 23));
  }
};

template <>
struct Power<Accuracy::high> : PowerBase {
  ZEP_INLINE Result<float> operator()(float x) const {
    const LogarithmParts parts(x);
    const double u = parts.rest;
    const double series = u + multiplyAdd(0x1.55555555543c5p-2, u, -0x1.ffffffffff81fp-2) * (u * u);
    const double log = parts.exponent * 0x1.62e42fefa39efp-1 + (parts.tableLog + series);

    // The power of e, by a table in 1 / 2048 octaves. The table is a little too small, and rounding down with
    // it makes up for the half step.
    const double t = double(exponent) * log, steps = t * 0x1.71547652b82fep11;
    const double shifted = (steps - 0.5) + kDoubleShifter, rest = steps - (shifted - kDoubleShifter);
    const double power = kPowers2048[patternOf(shifted) & 2047];
    const double value = multiplyAdd(power, rest * 0x1.62f3904051fa1p-12, power);
    const u64 octaves = u64(s64(patternOf(shifted) << 13) >> 24) << 52;
    return {float(numberOf<double>(patternOf(value) + octaves)),
            isSpecial(x) | !(magnitude(t) < 0x1.9fe37p6)};
  }
};

// In single precision, by a short table.
template <>
struct Power<Accuracy::medium> : PowerBase {
  ZEP_INLINE Result<float> operator()(float x) const {
    constexpr float kLog2High = 0.69311523f, kLog2Low = 3.1946183e-05f;
    const u32 bits = patternOf(x);
    const ShortLogarithm& row = kShortLogarithms[int(((bits & 0x7F0000) + 0x10000) >> 17)];
    const float octaves = float(int(bits >> 23) - 127),
                fraction = numberOf<float>((bits & 0x7FFFFF) | 0x3F800000);
    const float high = numberOf<float>(patternOf(fraction) & 0x7FFFC000);
    const float u = high * row.r - 1, more = (fraction - high) * row.r, r = u + more;
    const float series = polynomial(r, -0.5f, 0.33333334f, -0.25f) * (r * r);
    float head = (row.high + u) + octaves * kLog2High, tail = series + (row.low + octaves * kLog2Low);
    const bool isNearOne = bits - 0x3F7E0001u <= 0x3FFFEu;
    head = isNearOne ? head + more : head;
    tail = isNearOne ? tail : tail + more;

    // The product with the exponent, both in halves.
    const float log = head + tail, big = 4097 * log, logHigh = (log + big) - big,
                logLow = (head - logHigh) + tail;
    const float bigExponent = 4097 * exponent, yHigh = bigExponent - (bigExponent - exponent),
                yLow = exponent - yHigh;
    const float t = logHigh * yHigh;
    const float tLow = multiplyAdd(logLow, yHigh, multiplyAdd(logHigh, yLow, logLow * yLow));

    const float shifted = multiplyAdd(t, 1.442695f, 0x1.8p23f), n = shifted - 0x1.8p23f;
    const float w = withoutMultiples(t, n, 0.69314575f, 1.4286068e-06f) + tLow;
    const float power =
        polynomial(w, 1.0f, 0.9999999f, 0.49999392f, 0.16667432f, 0.041873522f, 0.0082917195f);
    return {scaled(power, shifted), isSpecial(x) | !(magnitude(t) <= 64.81055f)};
  }
};

// In single precision, without a table.
template <>
struct Power<Accuracy::fast> : PowerBase {
  ZEP_INLINE Result<float> operator()(float x) const {
    constexpr u32 kTwoThirds = 0x3F2AAAAB;
    const u32 distance = patternOf(x) - kTwoThirds;
    const float octaves = float(int(distance) >> 23),
                r = numberOf<float>((distance & 0x7FFFFF) + kTwoThirds) - 1;
    const float series =
        polynomial(r, -0.5f, 0.33335122f, -0.24908088f, 0.19861889f, -0.18974027f, 0.16719455f);
    const float log = kFuses ? multiplyAdd(r * series, r, r) : r + (series * r) * r;
    const float t = withoutMultiples(log, -octaves, 1.4286068e-06f, 0.69314575f) * exponent;

    const float shifted = multiplyAdd(t, 1.442695f, 0x1.8p23f);
    const float rest = withoutMultiples(t, shifted - 0x1.8p23f, 0.6931472f);
    const float power = polynomial(rest, 1.0f, 1.000118f, 0.5037054f, 0.16541928f);
    return {scaled(power, shifted), isSpecial(x) | !(magnitude(t) <= 87.30078f)};
  }
};

// ---- Exponents with instructions of their own; finish() only has the status

struct WholePower {
  int exponent;
  ZEP_INLINE Result<float> operator()(float x) const {
    float power = x;
    for (int i = 1; i < exponent; ++i) power *= x;
    return {power, 0};
  }
  ZepStatus finish(float, float&) const { return zepStsNoErr; }
};

struct Square {
  ZEP_INLINE Result<float> operator()(float x) const { return {x * x, 0}; }
  ZepStatus finish(float, float&) const { return zepStsNoErr; }
};

struct Reciprocal {
  ZEP_INLINE Result<float> operator()(float x) const { return {1 / x, x == 0}; }
  ZepStatus finish(float, float&) const { return zepStsSingularity; }
};

struct SquareRoot {
  ZEP_INLINE Result<float> operator()(float x) const { return {__builtin_sqrtf(x), x < 0}; }
  ZepStatus finish(float, float&) const { return zepStsDomain; }
};

// The root of the reciprocal is right to the last bit but one, as long as the reciprocal is a normal number.
struct ReciprocalRoot {
  ZEP_INLINE Result<float> operator()(float x) const {
    return {__builtin_sqrtf(1 / x), !((x >= 0x1p-126f) & (x <= 0x1p126f))};
  }
  ZepStatus finish(float x, float& value) const {
    value = x == 0 ? 1 / x : float(1 / __builtin_sqrt(double(x)));
    return x == 0 ? zepStsSingularity : x < 0 ? zepStsDomain : zepStsNoErr;
  }
};

struct ThreeHalves {
  ZEP_INLINE Result<float> operator()(float x) const {
    return {float(double(x) * __builtin_sqrt(double(x))), !(x >= 0)};
  }
  ZepStatus finish(float x, float& value) const {
    if (x != x) value = x;  // as it is, even if it signals
    return x < 0 ? zepStsDomain : zepStsNoErr;
  }
};

template <Accuracy kAccuracy>
ZepStatus raiseVector(const float* src, float exponent, float* dst, int n) {
  if (exponent == 0 || exponent == 1) {
    if (const ZepStatus error = checkVectors(n, src, dst)) return error;
    const PrivateFloatingPoint environment;
    if (exponent == 0)
      fillImage({n, 1}, 1.0f, Image<float>{dst, 0});
    else
      copyImage({n, 1}, Image<const float>{src, 0}, Image<float>{dst, 0});
    return zepStsNoErr;
  }
  if (exponent == 2) return mapVector(Square{}, n, dst, src);
  if (exponent == -1) return mapVector(Reciprocal{}, n, dst, src);
  if (exponent == 0.5f) return mapVector(SquareRoot{}, n, dst, src);
  if (exponent == -0.5f) return mapVector(ReciprocalRoot{}, n, dst, src);
  if (exponent == 1.5f) return mapVector(ThreeHalves{}, n, dst, src);
  if constexpr (kAccuracy == Accuracy::fast) {
    constexpr float kThird = 1 / 3.0f;
    if (exponent == kThird) return mapVector(CubeRoot<1>{}, n, dst, src);
    if (exponent == -kThird) return mapVector(CubeRoot<-1>{}, n, dst, src);
    if (exponent == 2 * kThird) return mapVector(CubeRoot<2>{}, n, dst, src);
  }
  if constexpr (kAccuracy != Accuracy::high) {
    if (exponent >= -4 && exponent <= 9 && exponent == __builtin_truncf(exponent)) {
      const ZepStatus error = mapVector(WholePower{int(magnitude(exponent))}, n, dst, src);
      return error || exponent > 0 ? error : mapVector(Reciprocal{}, n, dst, dst);
    }
  }
  return mapVector(Power<kAccuracy>{{exponent}}, n, dst, src);
}

}  // namespace zep::ZEP_VARIANT
