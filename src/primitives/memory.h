// Copies and fills that the families share. Pixels move as they are: no bit of a NaN changes.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// An unsigned integer as wide as T: pixels that are moved, not calculated with.
template <class T>
using BitsOf = std::conditional_t<sizeof(T) == 1, u8, std::conditional_t<sizeof(T) == 2, u16, u32>>;

template <class T>
Image<BitsOf<T>> pixelBits(Image<T> image) {
  return {reinterpret_cast<BitsOf<T>*>(image.first), image.step};
}
template <class T>
Image<const BitsOf<T>> pixelBits(Image<const T> image) {
  return {reinterpret_cast<const BitsOf<T>*>(image.first), image.step};
}

template <class T>
void copyImage(ZepRoiSize size, Image<const T> src, Image<T> dst) {
  mapImage(size, [](auto x) { return x; }, pixelBits(dst), pixelBits(src));
}

template <class T>
void fillImage(ZepRoiSize size, T value, Image<T> dst) {
  BitsOf<T> pixel;
  __builtin_memcpy(&pixel, &value, sizeof(T));
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    mapRow(pixelBits(dst).row(y), size.width, [=](auto at) { return Vec<BitsOf<T>, at.kCount>(pixel); });
}

}  // namespace zep::ZEP_VARIANT
