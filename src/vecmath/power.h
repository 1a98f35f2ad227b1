// Powers of vectors: x^y is e^(y ln x), and cheaper for a few exponents.
#pragma once

#include "core/math_tables.h"
#include "primitives/memory.h"
#include "primitives/scalar_math.h"
#include "vecmath/elements.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {

inline constexpr float kLeastNormal = 0x1p-126f, kGreatest = 0x1.fffffep127f, kInfinity = __builtin_inff();
inline constexpr double kLogOf2 = 0.6931471805599453;

// ---- Any exponent

// x = 2^exponent * (1 + u) * e^tabled, and u is below 0.002.
template <int N>
struct LogarithmParts {
  Vec<double, N> exponent, u, tabled;
};

// Of positive normal numbers.
template <int N>
ZEP_INLINE LogarithmParts<N> partsOfLogarithm(Vec<float, N> x) {
  constexpr float kShifter = 0x1.8p23;  // a sum with it is a whole number, in its low bits
  const auto bits = as<u32>(x);
  const auto mantissa = as<float>((bits & 0x7FFFFF) | 0x3F800000);
  const auto shifted = 1024 / mantissa + kShifter, reciprocal = shifted - kShifter;
  const auto exponent = convert<float>(as<s32>(bits >> 23)) - select(reciprocal > 724, 127.f, 126.f);
  return {
      widen(exponent),
      widen(mantissa) * (widen(reciprocal) * 0x1p-10) - 1,
      eachLane(as<u32>(shifted), [](u32 i) { return kLogarithms[(i & 0x7FF) - 512]; }),
  };
}

// e^x in double, for |x| < 700, with 27 bits right.
template <int N>
ZEP_INLINE Vec<double, N> exponential(Vec<double, N> x) {
  constexpr double kShifter = 0x1.8p52, kStepsPerOne = 2048 / kLogOf2, kSlope = 0x1.62f3904051fa1p-12;
  const auto steps = x * kStepsPerOne;
  const auto shifted = (steps - 0.5) + kShifter, rest = steps - (shifted - kShifter);
  const auto power = eachLane(as<u64>(shifted), [](u64 i) { return kPowers2048[i & 2047]; });
  return as<double>(as<u64>(multiplyAdd(power, rest * kSlope, power)) + (as<u64>(shifted) >> 11 << 52));
}

// One element, whatever it is; right to the last bit but for a few in a million.
ZepStatus powerOfElement(float x, double exponent, float& result);

// What the formulas hold for; for no number if the exponent is infinite or not a number.
template <int N>
ZEP_INLINE Mask<float, N> hasFormula(Vec<float, N> x, double exponent) {
  const float least = exponent - exponent == 0 ? kLeastNormal : kInfinity;
  return (x >= least) & (x < kGreatest);
}

struct Power {
  double exponent;

  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto log = partsOfLogarithm(x);
    const auto slope = multiplyAdd(log.u, 0x1.55555555543c5p-2, -0x1.ffffffffff81fp-2);
    const auto logarithm = log.exponent * kLogOf2 + (log.tabled + (log.u + slope * (log.u * log.u)));
    const auto inRange = min(max(logarithm * exponent, -700), 700);  // floats end much earlier
    return {narrow(exponential(inRange)), hasFormula(x, exponent)};
  }
  ZepStatus finish(float x, float& result) const { return powerOfElement(x, exponent, result); }
};

// In single precision, right to about 12 bits.
struct FastPower {
  float exponent;

  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    constexpr float kShifter = 0x1.8p23;  // a sum with it is a whole number, in its low bits
    constexpr u32 kTwoThirds = 0x3F2AAAAB;
    const auto distance = as<u32>(x) - kTwoThirds;
    const auto octaves = convert<float>(as<s32>(distance) >> 23);
    const auto r = as<float>((distance & 0x7FFFFF) + kTwoThirds) - 1;
    const auto series =
        polynomial(r, -0.5f, 0.33335122f, -0.24908088f, 0.19861889f, -0.18974027f, 0.16719455f);
    const auto t = multiplyAdd(octaves, float(kLogOf2), multiplyAdd(r * series, r, r)) * exponent;

    const auto shifted = multiplyAdd(t, 1.442695f, kShifter);
    const auto rest = multiplyAdd(kShifter - shifted, float(kLogOf2), t);
    const auto power = polynomial(rest, 1, 1.000118f, 0.5037054f, 0.16541928f);
    return {as<float>(as<u32>(power) + (as<u32>(shifted) << 23)), hasFormula(x, exponent) & (abs(t) <= 87)};
  }
  ZepStatus finish(float x, float& result) const { return powerOfElement(x, exponent, result); }
};

// x^(thirds / 3), of negative numbers too.
struct PowerOfRoot {
  int thirds;

  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto power = Power{thirds / 3.}(abs(x));
    return {power.values | (thirds % 2 ? x & -0.f : 0), power.areRight};
  }
  ZepStatus finish(float x, float& result) const {
    const ZepStatus status = powerOfElement(__builtin_fabsf(x), thirds / 3., result);
    if (thirds % 2) result = __builtin_copysignf(result, x);
    return status == zepStsNoErr ? status : zepStsSingularity;
  }
};

// ---- Some exponents

struct Reciprocal {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    return {1 / x, x != 0};
  }
  ZepStatus finish(float, float&) const { return zepStsSingularity; }
};

struct SquareRoot {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    return {sqrt(x), ~(x < 0)};
  }
  ZepStatus finish(float, float&) const { return zepStsDomain; }
};

struct ReciprocalRoot {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto root = as<float>(as<u32>(estimatedReciprocalRoot(x)) & 0xFFFF8000);  // its square is exact
    const auto off = multiplyAdd(root * root, x, -1);
    const auto series = off * polynomial(off, -0.5f, 0.375f, -0.3125f);
    return {multiplyAdd(root, series, root), (x >= kLeastNormal) & (x <= 1 / kLeastNormal)};
  }
  ZepStatus finish(float x, float& result) const {
    result = float(1 / __builtin_sqrt(double(x)));
    return x == 0 ? zepStsSingularity : x < 0 ? zepStsDomain : zepStsNoErr;
  }
};

struct ThreeHalves {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto wide = widen(x);
    return {narrow(wide * sqrt(wide)), x >= 0};
  }
  ZepStatus finish(float x, float& result) const {
    if (x != x) result = x;  // also where it signals
    return x < 0 ? zepStsDomain : zepStsNoErr;
  }
};

// ---- All together. The accurate formula for any exponent takes no longer than one in single precision with
// a table, so it serves for medium accuracy too.

template <Accuracy kAccuracy>
ZepStatus raiseElements(const float* src, float exponent, float* dst, int len) {
  // For a caller who takes denormal numbers for zero: they raise to the same powers as the least normal one.
  const u32 size = __builtin_bit_cast(u32, exponent) & 0x7FFFFFFF;
  if (size != 0 && size < 0x800000) exponent = __builtin_copysignf(kLeastNormal, exponent);

  const auto map = [=](auto kernel) { return mapElements(kernel, dst, len, src); };
  if (exponent == 0) {
    if (const ZepStatus error = checkElements(len, src, dst)) return error;
    fillImage({len, 1}, 1.f, Image<float>{dst, 0});
    forgetExceptions();
    return zepStsNoErr;
  }
  if (exponent == 1) return map([](auto x) { return x; });
  if (exponent == 2) return map([](auto x) { return x * x; });
  if (exponent == -1) return map(Reciprocal());
  if (exponent == 0.5f) return map(SquareRoot());
  if (exponent == -0.5f) return map(ReciprocalRoot());
  if (exponent == 1.5f) return map(ThreeHalves());
  if constexpr (kAccuracy == Accuracy::fast) {
    for (int thirds : {-1, 1, 2})
      if (exponent == float(thirds / 3.)) return map(PowerOfRoot{thirds});
    return map(FastPower{exponent});
  }
  return map(Power{exponent});
}

}  // namespace zep::ZEP_VARIANT
