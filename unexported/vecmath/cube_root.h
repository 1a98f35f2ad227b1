// Cube roots of vectors, for fast powers that no export reaches: x^(1/3), x^(-1/3) and x^(2/3), of negative
// numbers too. Tables and a short series give 13 to 24 bits, as the variant has always had it.
#pragma once

#include "core/precise.h"
#include "unexported/vecmath/accuracy.h"
#include "vecmath/power.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {

inline constexpr bool kHasLongRoots = kVariant == 1 || kVariant == 2;

// x^(kThirds / 3) for x from 1/32 to 32
template <int kThirds>
constexpr precise::Number powerOfRoot(precise::Number x) {
  precise::Number root = 1;
  for (int i = 0; i < 20; ++i) root = (2 * root + x / (root * root)) / 3;  // Newton's way
  return kThirds == 1 ? root : kThirds == 2 ? root * root : 1 / root;
}

// The octaves before and after 1 have 32 equal parts each. These are the powers of the middles of three
// octaves, and 1 / middle of one.
template <int kThirds>
struct PowersOfMiddles {
  float powers[96], rests[96], reciprocals[32];

  constexpr PowersOfMiddles() : powers(), rests(), reciprocals() {
    for (int i = 0; i < 96; ++i) {
      const precise::Number middle = precise::Number(65 + 2 * (i % 32)) / 64;
      const precise::Number exact = powerOfRoot<kThirds>(middle * (1 << i / 32));
      float power = float(exact);
      if (kThirds != 2 && power > exact) power -= power < 1 ? 0x1p-24f : 0x1p-23f;  // toward zero
      powers[i] = power, rests[i] = float(exact - power);
      if (i < 32) reciprocals[i] = float(1 / middle);
    }
  }
};
template <int kThirds>
inline constexpr PowersOfMiddles<kThirds> kMiddles;

// 2^(i * kStep / 3)
template <int kStep>
struct Octaves {
  float powers[3];
  constexpr Octaves() : powers{1, float(powerOfRoot<kStep>(2)), float(powerOfRoot<kStep>(4))} {}
};
template <int kStep>
inline constexpr Octaves<kStep> kOctaves;

// (32 / (16 + i))^(kThirds / 3)
template <int kThirds>
struct PowersOf32nds {
  float powers[17];
  constexpr PowersOf32nds() : powers() {
    for (int i = 0; i < 17; ++i) powers[i] = float(powerOfRoot<kThirds>(precise::Number(32) / (16 + i)));
  }
};
template <int kThirds>
inline constexpr PowersOf32nds<kThirds> kPowersOf32nds;

// ---- Of positive numbers

template <int N>
struct BinaryParts {  // x = mantissa * 2^(exponent - 127)
  Vec<float, N> mantissa;
  Vec<u32, N> exponent;

  ZEP_INLINE explicit BinaryParts(Vec<float, N> x)
      : mantissa(as<float>((as<u32>(x) & 0x7FFFFF) | 0x3F800000)), exponent(as<u32>(x) >> 23) {}
};
template <int N>
ZEP_INLINE Vec<u32, N> thirdOf(Vec<u32, N> n) {  // below 10,000, rounded down
  return n * 21846 >> 16;
}
template <int N>
ZEP_INLINE Vec<float, N> twoTo(Vec<u32, N> n) {
  return as<float>((n + 127) << 23);
}

// The power of the nearest middle, and a series for what is between.
template <int kThirds, int N>
ZEP_INLINE Vec<float, N> powerByMiddles(BinaryParts<N> x) {
  constexpr auto& kTable = kMiddles<kThirds>;
  const auto thirds = thirdOf(x.exponent - 1), octave = x.exponent - 1 - thirds * 3;
  const auto scale = twoTo((thirds - 42) * u32(kThirds));
  const auto bits = as<u32>(x.mantissa), part = (bits >> 18) & 31, row = octave * 32 + part;
  const auto middle = as<float>((bits & 0x3FFC0000) | 0x20000);
  const auto t = (x.mantissa - middle) * eachLane(part, [](u32 i) { return kTable.reciprocals[i]; });
  const auto power = eachLane(row, [](u32 i) { return kTable.powers[i]; }) * scale;
  if constexpr (!kHasLongRoots) return t * power * (kThirds / 3.f) + power;

  const auto rest = eachLane(row, [](u32 i) { return kTable.rests[i]; }) * scale;
  const auto series = kThirds == 1 ? polynomial(t, 1 / 3.f, -0x1.c71c72p-4f, 0x1.f9add4p-5f, -0x1.511e8ep-5f)
                      : kThirds == 2
                          ? polynomial(t, 2 / 3.f, -0x1.c72292p-4f, 0x1.949ec6p-5f)
                          : polynomial(t, -1 / 3.f, 0x1.c71c72p-3f, -0x1.61f9aep-3f, 0x1.26fabcp-3f);
  return (series * (t * power) + rest) + power;
}

// x^(2/3) without a table of middles
template <int N>
ZEP_INLINE Vec<float, N> twoThirdsByPolynomial(BinaryParts<N> x) {
  const auto thirds = thirdOf(x.exponent - 1), octave = x.exponent - 1 - thirds * 3;
  const auto power = eachLane(octave, [](u32 i) { return kOctaves<2>.powers[i]; });
  return twoTo((thirds - 42) * 2) * power *
         polynomial(x.mantissa, 0x1.bb2768p-3f, 0x1.d8f2c8p-1f, -0x1.49c99cp-3f, 0x1.5790ccp-6f);
}

// Variant 5 rounds 1 / mantissa to 32nds, and has the power of that.
template <int kThirds, int N>
ZEP_INLINE Vec<float, N> powerByReciprocal(BinaryParts<N> x) {
  constexpr u32 kOctavesPerThird = kThirds == 2 ? 2 : 1, kOffset = 300;  // so that no number is negative
  const auto octaves = (x.exponent - 127) * kOctavesPerThird + kOffset, thirds = thirdOf(octaves);
  const auto octave =
      eachLane(octaves - thirds * 3, [](u32 i) { return kOctaves<(kThirds < 0 ? -1 : 1)>.powers[i]; });
  constexpr float kShifter = 0x1.8p18f;  // a sum with it is a multiple of 1/32
  const auto reciprocal = (1 / x.mantissa + kShifter) - kShifter;
  const auto power =
      eachLane(reciprocal, [](float r) { return kPowersOf32nds<kThirds>.powers[int(r * 32) - 16]; });
  constexpr float kSlope = kThirds == 1 ? 0x1.556534p-2f : kThirds == 2 ? 0x1.556068p-1f : -0x1.55782p-2f;
  const auto wholeThirds = thirds - kOffset / 3;
  const auto scale = twoTo(kThirds < 0 ? 0 - wholeThirds : wholeThirds);
  return fma(octave * fma(x.mantissa, reciprocal, -1), kSlope, octave) * (power * scale);
}

// ---- Of any number

template <int kThirds>
struct PowerOfCubeRoot {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto size = abs(x);
    const auto hasFormula = (size >= (kVariant == 5 ? 0x1p-149f : kLeastNormal)) & (size < kInfinity);
    const auto power = powerOfPositive(select(hasFormula, size, 1));
    return {kThirds == 2 ? power : power | (x & -0.f), hasFormula};
  }
  ZepStatus finish(float x, float& result) const {
    const ZepStatus status = powerOfElement(__builtin_fabsf(x), kThirds / 3., result);
    if (kThirds != 2) result = __builtin_copysignf(result, x);
    return status == zepStsNoErr ? status : zepStsSingularity;
  }

 private:
  template <int N>
  ZEP_INLINE static Vec<float, N> powerOfPositive(Vec<float, N> x) {
    if constexpr (kVariant == 5) {
      constexpr float kScale = 0x1p24f, kPowerOfScale = kThirds == 1   ? 0x1p8f
                                                        : kThirds == 2 ? 0x1p16f
                                                                       : 0x1p-8f;
      const auto isTiny = x < kLeastNormal;
      const auto power = powerByReciprocal<kThirds>(BinaryParts<N>(select(isTiny, x * kScale, x)));
      return select(isTiny, power * (1 / kPowerOfScale), power);
    } else if constexpr (kThirds == 2 && !kHasLongRoots) {
      return twoThirdsByPolynomial(BinaryParts<N>(x));
    } else {
      return powerByMiddles<kThirds>(BinaryParts<N>(x));
    }
  }
};

}  // namespace zep::ZEP_VARIANT
