// e^x of vectors of floats, for filters that weigh their pixels.
#pragma once

#include "core/precise.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {

inline constexpr float kLogE = 0x1.715476p0f;  // of base 2
inline constexpr float kLnOf2 = 0x1.62e4p-1f,
                       kLnOf2Rest = 0x1.7f7d1cp-20f;  // products with the first are exact
inline constexpr float kExpLimit = 0x1.5d589ep6f;     // within it all results are normal numbers

// x = steps * ln 2 + rest; the low bits of `shifted` are the number of steps.
template <class V>
struct ReducedExponent {
  V shifted, rest;

  ZEP_INLINE explicit ReducedExponent(V x) {
    constexpr float kShifter = 0x1.8p23f;  // a sum with it is a whole number
    shifted = multiplyAdd(x, V(kLogE), V(kShifter));
    const V steps = shifted - V(kShifter);
    rest = multiplyAdd(steps, V(-kLnOf2Rest), multiplyAdd(steps, V(-kLnOf2), x));
  }

  ZEP_INLINE V power() const {  // e^x
    const V series = polynomial(rest, 1, 0x1.fffffcp-1f, 0x1.fffe68p-2f, 0x1.555958p-3f, 0x1.570724p-5f,
                                0x1.0fb3fcp-7f);
    return as<float>(as<u32>(series) + (as<u32>(shifted) << 23));
  }
};

// For a lane beyond the limit: infinite, zero or less than normal, or not a number.
inline float extremeExponential(float x) {
  constexpr float kGreatest = 0x1.62e42ep6f, kLeast = -0x1.9fe368p6f;
  if (x != x) return x;
  if (x > kGreatest) return __builtin_inff();
  if (x < kLeast) return 0;
  const auto power = [](int n) { return __builtin_bit_cast(float, u32(n + 127) << 23); };
  constexpr float kShifter = 0x1.8p23f;
  const float shifted = x * kLogE + kShifter, steps = shifted - kShifter;
  const float r = (x - steps * kLnOf2) - steps * kLnOf2Rest;
  float p = 0x1.12a1dep-7f;
  for (const float term : {0x1.57636cp-5f, 0x1.55538cp-3f, 0x1.fffd0ap-2f, 0x1.000002p0f, 0x1.000002p0f})
    p = multiplyAdd(p, r, term);
  const int n = int(steps);
  return n < 0 ? p * power(n + 60) * 0x1p-60f : p * power(n - 1) * 2;
}

// Apart, so that the vectors of the usual case stay in registers.
template <int N>
[[gnu::noinline]] Vec<float, N> withExtremes(Vec<float, N> x, Vec<float, N> result) {
  float arguments[N], results[N];
  store(arguments, x);
  store(results, result);
  for (int i = 0; i < N; ++i)
    if (!(__builtin_fabsf(arguments[i]) <= kExpLimit)) results[i] = extremeExponential(arguments[i]);
  return load<N>(results);
}

// Right to three units in the last place.
template <int N>
ZEP_INLINE Vec<float, N> exponential(Vec<float, N> x) {
  const auto result = ReducedExponent(x).power();
  if (any(~(abs(x) <= kExpLimit))) [[unlikely]]
    return withExtremes(x, result);
  return result;
}

// The powers of 2 from 0 to 1, in steps of 1/32 and of 1/1024. The fine ones are a unit too large: that makes
// up for half of what the line below lacks.
struct PowersOfTwo {
  float coarse[32], fine[32];
  consteval PowersOfTwo() {
    const auto power = [](int i, int n) { return float(precise::exponential(precise::kLogOf2 * i / n)); };
    for (int i = 0; i < 32; ++i) {
      coarse[i] = power(i, 32);
      fine[i] = __builtin_bit_cast(float, __builtin_bit_cast(u32, power(i, 1024)) + 1);
    }
  }
};
inline constexpr PowersOfTwo kPowersOfTwo;

// The same for variant 5, right to four units: faster, and nothing is an extreme to it.
template <int N>
ZEP_INLINE Vec<float, N> exponentialByTable(Vec<float, N> x) {
  constexpr float kShifter = 0x1.8p13f;  // a sum with it is a multiple of 1/1024
  const auto shifted = fmaTowardZero(x, kLogE, kShifter), exponent = shifted - kShifter;
  const auto steps = as<u32>(shifted);
  const auto coarse = lookUp(kPowersOfTwo.coarse, steps >> 5);
  const auto power = select(x == 0, coarse, coarse * lookUp(kPowersOfTwo.fine, steps));
  const auto rest = fma(exponent, 0x1.05c61p-29f, fma(exponent, -0x1.62e43p-1f, x));
  return scaleByPower(fma(power, select(abs(rest) < 0.5f, rest, 0), power), exponent);
}

}  // namespace zep::ZEP_VARIANT
