// One type of numbers to another, as images and signals do it.
#pragma once

#include "core/floating_point.h"
#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// The ways from a float to an integer. `away`: to the nearest, ties away from zero; all rounding modes but 0
// and 1.
enum class Round { towardZero, toNearest, away };
enum class NanBecomes { zero, greatest };

// Calls f<kRound>() with the rounding that a caller's mode means.
template <class F>
void withRounding(int mode, F f) {
  if (mode == 0)
    f.template operator()<Round::towardZero>();
  else if (mode == 1)
    f.template operator()<Round::toNearest>();
  else
    f.template operator()<Round::away>();
}

// Rounded, then saturated to the unsigned type D. Limiting before rounding gives the same, and nothing
// overflows.
template <class D, Round kRound, NanBecomes kNan, int N>
ZEP_INLINE Vec<D, N> roundTo(Vec<float, N> x) {
  constexpr float kGreatest = D(~D(0));
  constexpr float kBelowHalf = 0x1.fffffep-2f;  // with half itself, the number below it would round up
  const Vec<float, N> greatest = kGreatest;
  const auto limited = kNan == NanBecomes::greatest ? min(x, greatest) : min(greatest, x);
  if constexpr (kRound == Round::toNearest)
    return saturate<D>(round(limited));
  else
    return saturate<D>(truncate(kRound == Round::away ? limited + kBelowHalf : limited));
}

// 2^-scaleFactor, within what keeps 0 at 0 and infinities infinite.
inline float factorOf(int scaleFactor) {
  if (scaleFactor <= -128) return 0x1.fffffep127f;
  const int exponent = scaleFactor < 149 ? -scaleFactor : -149;
  const u32 bits = exponent >= -126 ? u32(exponent + 127) << 23 : u32{1} << (exponent + 149);
  return __builtin_bit_cast(float, bits);
}

}  // namespace zep::ZEP_VARIANT
