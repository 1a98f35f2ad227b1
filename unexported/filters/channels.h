// Rows of interleaved channels, for filters that no export has: they treat each channel by itself.
#pragma once

#include "simd/images.h"
#include "unexported/simd/cycle.h"

namespace zep::ZEP_VARIANT {

enum class Fourth { filtered, kept };  // what becomes of the fourth channel of dst

// dst = f for a row of pixels; f(at) is a kernel as mapRow() takes them. It gets 16 elements at a time, which
// is as far as a Cycle of floats reaches.
template <int kChannels, Fourth kFourth = Fourth::filtered, class T, class F>
void mapPixels(T* dst, std::ptrdiff_t pixels, F f) {
  if constexpr (kFourth == Fourth::filtered) {
    mapRow<16, 16>(dst, pixels * kChannels, f);
  } else {
    constexpr T kNumbers[] = {1, 1, 1, 0};
    const Cycle<T, 4> isFiltered(kNumbers);
    mapRow<16, 16>(dst, pixels * 4, [&](auto at) { return select(isFiltered(at) != T(0), f(at), at(dst)); });
  }
}

}  // namespace zep::ZEP_VARIANT
