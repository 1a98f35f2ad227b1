// Powers of vectors: x^y is e^(y ln x), and cheaper for a few exponents.
#pragma once

#include "primitives/math_tables.h"
#include "primitives/scalar_math.h"
#include "vecmath/elements.h"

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
ZepStatus powerOfElement(float x, float exponent, float& result);

struct Power {
  float exponent;

  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto log = partsOfLogarithm(x);
    const auto series =
        log.u + multiplyAdd(log.u, 0x1.55555555543c5p-2, -0x1.ffffffffff81fp-2) * (log.u * log.u);
    const auto logarithm = log.exponent * kLogOf2 + (log.tabled + series);
    const auto inRange = min(max(logarithm * double(exponent), -700), 700);  // floats end much earlier
    const float least = exponent - exponent == 0 ? kLeastNormal : kInfinity;
    return {narrow(exponential(inRange)), (x >= least) & (x <= kGreatest)};
  }
  ZepStatus finish(float x, float& result) const { return powerOfElement(x, exponent, result); }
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
    const auto estimate = widen(estimateReciprocalRoot(x));
    const auto error = 1 - estimate * (estimate * widen(x));
    return {narrow(estimate + estimate * (error * (error * 0.375 + 0.5))),
            (x >= kLeastNormal) & (x <= kGreatest)};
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

}  // namespace zep::ZEP_VARIANT
