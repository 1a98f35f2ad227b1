// Conversions that no export reaches: half precision, and doubles and long integers with a scale factor.
#pragma once

#include "primitives/convert.h"

namespace zep::ZEP_VARIANT {

// ---- Half precision: a sign, 5 bits of exponent and 10 of a fraction, in lanes of 16 bits. The processor's
// own instructions treat NaN and the smallest numbers in another way.

template <int N>
Vec<float, N> fromHalf(Vec<u16, N> half) {
  const auto bits = as<u32>(convert<s32>(half));
  const auto exponent = select((bits & 0x7C00) == 0x7C00, 0x7F800000, 0);  // of infinities and NaN
  return as<float>((bits & 0x7FFF) << 13 | exponent | (bits & 0x8000) << 16) * 0x1p112f;
}

template <Round kRound, int N>
Vec<u16, N> toHalf(Vec<float, N> x) {
  constexpr bool kToNearest = kRound == Round::toNearest;
  constexpr float kBeyond = 0x1p16f, kGreatest = 0x1.fffffep15f;  // becomes infinite, or the greatest half
  const Vec<float, N> size = abs(x);
  const Vec<float, N> limit = kToNearest ? kBeyond : select(size < __builtin_inff(), kGreatest, kBeyond);
  const auto bits = as<u32>(min(limit, size) * 0x1p-112f), sign = as<u32>(x) >> 31 << 15;
  if constexpr (kToNearest) {
    const auto rounded = as<s32>((bits + (bits >> 13 & 1) + 0xFFF) >> 13);
    return saturate<u16>(min(rounded, 0x7FFF) | as<s32>(sign));
  } else {
    return saturate<u16>(as<s32>((bits >> 13 & 0x7FFF) | sign));
  }
}

// ---- Scale factors

// 2^-scaleFactor, within what keeps 0 at 0 and infinities infinite.
inline double factorOfDoubles(int scaleFactor) {
  const int exponent = scaleFactor < -1023 ? 1023 : scaleFactor > 1074 ? -1074 : -scaleFactor;
  return __builtin_ldexp(1, exponent);
}

// x / 2^scaleFactor, ties away from zero, saturated; for scale factors from 1 to 32.
inline s32 divideRoundedAway(s64 x, int scaleFactor) {
  const s64 half = s64{1} << (scaleFactor - 1);
  const __int128 quotient = (__int128{x} + half - (x < 0)) >> scaleFactor;
  return s32(quotient > INT32_MAX ? INT32_MAX : quotient < INT32_MIN ? INT32_MIN : quotient);
}

}  // namespace zep::ZEP_VARIANT
