// Conjugates of complex numbers of 16 bits, as the mirrored half of a spectrum has them. No export reaches
// them.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// The upper half of each number is its imaginary part, of which -32768 becomes 32767.
template <class V>
ZEP_INLINE V conjugateOf(V number) {
  return as<s32>(addSaturated(as<s16>(number ^ V(~0xFFFF)), as<s16>(V(0x10000))));
}

// dst = the conjugates of n numbers. dst may be src.
inline void conjugate(const s32* src, s32* dst, std::ptrdiff_t n) {
  mapRow<>(dst, n, [=](auto at) { return conjugateOf(at(src)); });
}
// The same from the last one to the first
inline void conjugateBackward(const s32* src, s32* dst, std::ptrdiff_t n) {
  mapRow<>(dst, n, [end = src + n](auto at) { return conjugateOf(at.backward(end)); });
}

}  // namespace zep::ZEP_VARIANT
