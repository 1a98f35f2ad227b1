// The mirrored half of a spectrum for complex numbers of 16 bits. No export reaches it.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// dst = the conjugates of n numbers, from the last one to the first. The upper half of each is its imaginary
// part, of which -32768 becomes 32767.
inline void conjugateBackward(const s32* src, s32* dst, std::ptrdiff_t n) {
  mapRow<>(dst, n, [end = src + n](auto at) {
    const auto number = at.backward(end);
    using V = decltype(number);
    return as<s32>(addSaturated(as<s16>(number ^ V(~0xFFFF)), as<s16>(V(0x10000))));
  });
}

}  // namespace zep::ZEP_VARIANT
