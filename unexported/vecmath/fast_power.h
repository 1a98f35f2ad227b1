// Powers of vectors, which no export reaches, in the two lower accuracies.
#pragma once

#include "core/precise.h"
#include "unexported/vecmath/cube_root.h"
#include "variant.h"
#include "vecmath/exponential.h"

namespace zep::ZEP_VARIANT {

// Raises vectors of floats to one power, as e^(exponent * ln x). raiseElements picks the way:
// repeated products for small whole exponents, the A24 function for a few others, then
// MediumPower, a cube root or FastPower. Both functors return values with a mask of the lanes
// where the formula holds, and their finish does one element by powerOfElement. FastPower keeps
// the logarithm in one float, whose rounding error grows with the exponent; MediumPower carries it
// as head and tail.
struct FastPower {
  float exponent;

  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    constexpr float kShifter = 0x1.8p23f;  // a sum with it is a whole number, in its low bits
    constexpr float kWholeLnOf2 = 0x1.62e43p-1f;
    constexpr u32 kTwoThirds = 0x3F2AAAAB;
    // Counting from the bits of 2/3 puts the mantissa in [2/3, 4/3), so r stays within 1/3 of 0.
    // For x = 1.5 the distance is 0x955555: one octave, and 0x155555 + kTwoThirds is 0.75, so r =
    // -0.25.
    const auto distance = as<u32>(x) - kTwoThirds;
    const auto octaves = convert<float>(as<s32>(distance) >> 23);
    const auto r = as<float>((distance & 0x7FFFFF) + kTwoThirds) - 1;
    const auto series =
        polynomial(r, -0.5f, 0.33335122f, -0.24908088f, 0.19861889f, -0.18974027f, 0.16719455f);
    const auto ofMantissa = multiplyAdd(r * series, r, r);
    const auto t = multiplyAdd(octaves, kLnOf2, multiplyAdd(octaves, kLnOf2Rest, ofMantissa)) * exponent;

    const auto shifted = multiplyAdd(t, kLogE, kShifter);
    const auto rest = multiplyAdd(kShifter - shifted, kWholeLnOf2, t);
    const auto power = polynomial(rest, 1, 1.000118f, 0.5037054f, 0.16541928f);
    // The low bits of shifted land on the exponent, which multiplies by 2^n; for negative n the
    // sum wraps. Up to the limit of t, n stays within 126 of 0 and the result is a normal number.
    return {as<float>(as<u32>(power) + (as<u32>(shifted) << 23)),
            hasFormula(x, exponent) & (abs(t) <= 87.30078125f)};
  }
  ZepStatus finish(float x, float& result) const { return powerOfElement(x, exponent, result); }
};

// ---- Medium accuracy: logarithm and exponent are numbers of two parts each

// For mantissas of 1 + i / 64: about 1 / mantissa, and the logarithm of that, negated.
struct ShortLogarithms {
  struct Row {
    float reciprocal, logarithm, rest;
  };
  Row rows[65];

  constexpr ShortLogarithms() : rows() {
    for (int i = 0; i <= 64; ++i) {
      // To the nearest: for i = 32 (341 + 1) / 2 = 171, and 1.5 * 171 / 256 - 1 leaves only 1/512.
      const int reciprocal = (2 * 16384 / (64 + i) + 1) / 2;  // in 256ths
      const precise::Number exact = -precise::logarithm(precise::Number(reciprocal) / 256);
      const float logarithm = float(int(exact * 16384)) / 16384;  // short: products with it are exact
      rows[i] = {float(reciprocal) / 256, logarithm, float(exact - logarithm)};
    }
  }
};
inline constexpr ShortLogarithms kShortLogarithms;

template <class V>
struct TwoParts {
  V head, tail;  // of the head 12 bits, so that products of two of them are exact
};

template <int N>
ZEP_INLINE TwoParts<Vec<float, N>> logarithm(Vec<float, N> x) {
  // Rounded to the nearest 64th, so a mantissa just below 2 takes row 64. The mask keeps the row
  // inside the table whatever x is.
  const auto bits = as<u32>(x), row = ((bits & 0x7F0000) + 0x10000) >> 17;
  const auto lookUp = [row](float ShortLogarithms::Row::*field) {
    return eachLane(row, [field](u32 i) { return kShortLogarithms.rows[i].*field; });
  };
  const auto reciprocal = lookUp(&ShortLogarithms::Row::reciprocal);
  const auto octaves = convert<float>(as<s32>(bits >> 23) - 127);
  const auto mantissa = as<float>((bits & 0x7FFFFF) | 0x3F800000);
  // Ten bits, so that the product with the short reciprocal is exact.
  const auto upper = as<float>(as<u32>(mantissa) & 0x7FFFC000);
  const auto u = upper * reciprocal - 1, uRest = (mantissa - upper) * reciprocal, r = u + uRest;
  const auto series = polynomial(r, -0.5f, 1 / 3.f, -0.25f) * (r * r);

  // Exact: the parts are multiples of 2^-17, and the sum is below 128.
  const auto head = (lookUp(&ShortLogarithms::Row::logarithm) + u) + octaves * 0x1.62ep-1f;
  const auto tail = series + (lookUp(&ShortLogarithms::Row::rest) + octaves * 0x1.0bfbe8p-15f);
  // For x = 1 + 2^-10 head is 0 and uRest leads; in the tail it would cost the series its last
  // bits.
  const auto isNear1 = (x > 0x1.fcp-1f) & (x < 0x1.04p0f);  // there the head is small
  const auto upperSum = select(isNear1, head + uRest, head), lowerSum = select(isNear1, tail, tail + uRest);
  const auto sum = upperSum + lowerSum, large = sum * 4097, newHead = (sum + large) - large;
  return {newHead, (upperSum - newHead) + lowerSum};
}

struct MediumPower {
  float exponent;

  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    // An exponent so large that this overflows makes head and t NaN; the comparison below then
    // fails, and the lanes go to finish.
    const float large = exponent * 4097, head = large - (large - exponent), tail = exponent - head;
    const auto log = logarithm(x);
    const auto t = log.head * head;
    const auto tRest = multiplyAdd(log.tail, head, multiplyAdd(log.head, tail, log.tail * tail));
    ReducedExponent reduced(t);
    // Before power(), which needs the whole rest; the limit looks at t alone.
    reduced.rest += tRest;
    return {reduced.power(), hasFormula(x, exponent) & (abs(t) <= 64.810546875f)};
  }
  ZepStatus finish(float x, float& result) const { return powerOfElement(x, exponent, result); }
};

// ---- All together

// x * x * ..., from left to right, and for negative exponents 1 / that.
inline ZepStatus raiseToWhole(const float* src, int exponent, float* dst, int len) {
  const int count = exponent < 0 ? -exponent : exponent;
  const auto product = [count](auto x) {
    auto power = x;
    for (int i = 1; i < count; ++i) power = power * x;
    return power;
  };
  const ZepStatus error = mapElements(product, dst, len, src);
  // For -3 the cubes are in dst by now, and are inverted in place.
  return error || exponent > 0 ? error : ZEP_VARIANT::zepsPowx_32f_A24(dst, -1, dst, len);
}

template <Accuracy kAccuracy>
ZepStatus raiseElements(const float* src, float exponent, float* dst, int len) {
  // -1, 0, 1 and 2 are left to the next list.
  for (const int whole : {-4, -3, -2, 3, 4, 5, 6, 7, 8, 9})
    if (exponent == float(whole)) return raiseToWhole(src, whole, dst, len);
  for (const float accurate : {-1.f, -0.5f, 0.f, 0.5f, 1.f, 1.5f, 2.f})
    if (exponent == accurate) return ZEP_VARIANT::zepsPowx_32f_A24(src, exponent, dst, len);

  if constexpr (kAccuracy == Accuracy::medium) return mapElements(MediumPower{exponent}, dst, len, src);
  // Only the float nearest to 1/3 matches; 0.333f takes FastPower.
  if (exponent == 1 / 3.f) return mapElements(PowerOfCubeRoot<1>(), dst, len, src);
  if (exponent == -1 / 3.f) return mapElements(PowerOfCubeRoot<-1>(), dst, len, src);
  if (exponent == 2 / 3.f) return mapElements(PowerOfCubeRoot<2>(), dst, len, src);
  return mapElements(FastPower{exponent}, dst, len, src);
}

}  // namespace zep::ZEP_VARIANT
