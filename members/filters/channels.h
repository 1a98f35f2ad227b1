// Rows of interleaved channels, for filters that no export has: they treat each channel by itself.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

enum class Fourth { filtered, kept };  // what becomes of the fourth channel of dst

// dst = f for a row of pixels; f(at) is a kernel as mapRow() takes them. It gets 16 elements at a time, which
// is as far as a Cycle of floats reaches.
template <int kChannels, Fourth kFourth = Fourth::filtered, class T, class F>
void mapPixels(T* dst, std::ptrdiff_t pixels, F f) {
  constexpr T kNumbers[] = {1, 1, 1, kFourth == Fourth::filtered};
  const Cycle<T, kChannels> isFiltered(kNumbers);
  mapRow<16, 16>(dst, pixels * kChannels, [&](auto at) {
    if constexpr (kFourth == Fourth::filtered)
      return f(at);
    else
      return select(at(isFiltered) != T(0), f(at), at(dst));
  });
}

}  // namespace zep::ZEP_VARIANT
