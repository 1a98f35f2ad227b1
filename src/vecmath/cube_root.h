// x^(1/3), x^(-1/3) and x^(2/3) for the fast power function.
#pragma once

#include "vecmath/elements.h"
#include "vecmath/tables.h"

namespace zep::ZEP_VARIANT {

// Computes x to the power kPower / 3, for kPower 1, -1 and 2, from the exponent and the fraction
// of x. The exponent is split into a multiple of three, which becomes an exact power of two, and a
// rest of 0 to 2, which picks a factor from a table. The fraction, from 1 up to 2, goes through a
// table with a short series or through a polynomial, as kVariant and kPower decide. finish() works
// in double instead and also takes zeros, infinities, NaNs and denormal numbers.
template <int kPower>
struct CubeRoot {
  ZEP_INLINE Result<float> operator()(float x) const {
    const u32 bits = patternOf(x), sign = kPower == 2 ? 0 : bits & kSignBit<float>;
    const int exponent = int(bits >> 23 & 255);
    const float fraction = numberOf<float>((bits & 0x7FFFFF) | 0x3F800000);
    const float value = kVariant == 5 ? bySixteenths(exponent, fraction, sign)
                        : kPower == 2 && kVariant != 1 && kVariant != 2
                            ? byPolynomial(exponent, fraction)
                            : byMiddles(bits, exponent, fraction, sign);
    return {value, exponent == 0 || exponent == 255};
  }

  ZepStatus finish(float x, float& value) const {
    // Keeps a NaN a NaN; other values are replaced below.
    value = x + x;
    if (x != x) return zepStsNoErr;
    const double root = rootOf(x);
    value = float(kPower == 1 ? root : kPower == 2 ? root * root : 1 / root);
    return kPower == -1 && x == 0 ? zepStsSingularity : zepStsNoErr;
  }

 private:
  static constexpr const CubeRoots& kRoots = kPower == 1   ? kCubeRoots
                                             : kPower == 2 ? kSquaredCubeRoots
                                                           : kReciprocalCubeRoots;

  // Of denormal numbers, too.
  static double rootOf(double x) {
    if (x == 0 || x - x != 0) return x;
    // Dividing the pattern by 3 divides the exponent, and the constant restores the bias. For 8
    // this starts at about 1.967, and Newton's steps lead to 2.
    double root = numberOf<double>((patternOf(x) & ~kSignBit<double>) / 3 + 0x2A9F7893782DA1CE);
    for (int i = 0; i < 5; ++i) root = (2 * root + magnitude(x) / (root * root)) / 3;
    return timesSignOf(root, x);
  }

  ZEP_INLINE static float powerOfTwo(int exponent, u32 sign) {
    return numberOf<float>(sign | u32(127 + exponent) << 23);
  }

  ZEP_INLINE static float bySixteenths(int exponent, float fraction, u32 sign) {
    // The offset of 300 makes the division round down for negative numbers, too: -1 gives whole =
    // -1 and a rest of 2.
    const int thirds = (exponent - 127) * (kPower == 2 ? 2 : 1), whole = (thirds + 300) / 3 - 100;
    // Adding and subtracting the constant rounds 1 / fraction to a multiple of 1/32, so the two
    // steps must not be merged. For 1.5, r is 21/32, rest is -1/64 and the table index is 5.
    const float r = (1 / fraction + 0x1.8p18f) - 0x1.8p18f, rest = multiplyAdd(fraction, r, -1.0f);
    const float octave = kRoots.octaves[thirds - 3 * whole];
    constexpr float kSlope = kPower == 1 ? 0.33339387f : kPower == 2 ? 0.66675115f : -0.33346605f;
    return multiplyAdd(kSlope, octave * rest, octave) *
           (kRoots.sixteenths[int(r * 32) - 16] * powerOfTwo(kPower == -1 ? -whole : whole, sign));
  }

  struct Octaves {
    int whole, rest;  // exponent - 1 = 3 * whole + rest
    // Adding 2 first keeps the rest within 0 to 2 even for exponent 0, so the tables are not read
    // outside their bounds.
    ZEP_INLINE explicit Octaves(int exponent)
        : whole((exponent + 2) / 3 - 1), rest(exponent - 1 - 3 * whole) {}
  };

  ZEP_INLINE static float byPolynomial(int exponent, float fraction) {
    const Octaves octaves(exponent);
    constexpr float kRoots4[] = {1, 1.587401052f, 2.519842100f};  // 4^(rest / 3)
    return powerOfTwo(2 * (octaves.whole - 42), 0) * kRoots4[octaves.rest] *
           polynomial(fraction, 0.21638376f, 0.9237273f, -0.16102907f, 0.02096958f);
  }

  ZEP_INLINE static float byMiddles(u32 bits, int exponent, float fraction, u32 sign) {
    const Octaves octaves(exponent);
    const int interval = int(bits >> 18 & 31);
    const float middle = numberOf<float>((bits & 0x7C0000) | 0x3F820000);
    // This is fraction / middle - 1, without a division by a variable fraction: 1.5 lies in
    // interval 16 with the middle 97/64, and t is -1/97.
    const float t = (middle - fraction) * (-64.0f / (65 + 2 * interval));
    const SplitFloat& root = kRoots.middles[32 * octaves.rest + interval];
    const float scale = powerOfTwo(kPower * (octaves.whole - 42), sign), high = root.high * scale;
    if (kVariant != 1 && kVariant != 2) return (t * high) * (kPower / 3.0f) + high;
    const float series = kPower == 1 ? polynomial(t, 0.33333334f, -0.11111111f, 0.061728396f, -0.041152265f)
                         : kPower == -1 ? polynomial(t, -0.33333334f, 0.22222222f, -0.17283951f, 0.14403293f)
                                        : polynomial(t, 0.6666667f, -0.11111695f, 0.049392115f);
    // The small terms are added together first, so that less of them is lost against high.
    return (series * (t * high) + root.low * scale) + high;
  }
};

}  // namespace zep::ZEP_VARIANT
