// One type of numbers to another, as images and signals do it.
#pragma once

#include <limits>

#include "core/floating_point.h"
#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// The ways from a float to an integer. `away`: to the nearest, ties away from zero; for all rounding modes
// that are not one of the others.
enum class Round { towardZero, toNearest, away };
enum class NanBecomes { zero, greatest };

// Calls f<kRound>() with the rounding that a caller's mode means.
template <class F>
void withRounding(int mode, F f) {
  if (mode == zepTowardZero)
    f.template operator()<Round::towardZero>();
  else if (mode == zepToNearestEven)
    f.template operator()<Round::toNearest>();
  else
    f.template operator()<Round::away>();
}

// On the way to D; INT_MIN for what does not fit 32 bits and for NaN.
template <class D, Round kRound, class F, int N>
ZEP_INLINE Vec<s32, N> roundFor(Vec<F, N> x) {
  if constexpr (kRound == Round::toNearest) return round(x);
  if constexpr (kRound == Round::towardZero) return truncate(x);
  // The number below a half: a half would lift that number itself to 1.
  constexpr F kHalf = F(0.5) - std::numeric_limits<F>::epsilon() / 4;
  if constexpr (std::is_signed_v<D>)
    return truncate(x + ((x & F(-0.0)) | kHalf));
  else  // what is negative ends at 0 anyway
    return truncate(x + kHalf);
}

// Rounded, then saturated to the integers D. Limiting before rounding gives the same, and nothing overflows.
template <class D, Round kRound, NanBecomes kNan, class F, int N>
ZEP_INLINE Vec<D, N> roundTo(Vec<F, N> x) {
  constexpr D kGreatest = std::numeric_limits<D>::max();
  if constexpr (std::is_signed_v<D> && kNan == NanBecomes::zero) x = select(x == x, x, 0);
  if constexpr (sizeof(D) == sizeof(F)) {
    // No float is 2^31 - 1. Those from 2^31 on are known by their bits.
    return select(as<s32>(x) >= 0x4F000000, kGreatest, roundFor<D, kRound>(x));
  } else {
    const Vec<F, N> greatest = kGreatest;
    const auto limited = kNan == NanBecomes::greatest ? min(x, greatest) : min(greatest, x);
    return saturate<D>(roundFor<D, kRound>(limited));
  }
}

// 2^-scaleFactor, within what keeps 0 at 0 and infinities infinite.
inline float factorOf(int scaleFactor) {
  if (scaleFactor <= -128) return 0x1.fffffep127f;
  const int exponent = scaleFactor < 149 ? -scaleFactor : -149;
  const u32 bits = exponent >= -126 ? u32(exponent + 127) << 23 : u32{1} << (exponent + 149);
  return __builtin_bit_cast(float, bits);
}

}  // namespace zep::ZEP_VARIANT
