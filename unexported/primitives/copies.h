// Copies and fills that no export reaches, for pixels of any type that is copied by its bytes.
#pragma once

#include "primitives/memory.h"
#include "unexported/simd/cycle.h"

namespace zep::ZEP_VARIANT {

// Pixels of K numbers.
template <int K, class T>
ZepStatus setPixels(const T* pixel, T* dst, int dstStep, ZepRoiSize size) {
  if (const ZepStatus error = checkImages(size, dst, pixel)) return error;
  const Cycle<T, K> cycle(pixel);
  fillRows(
      {std::ptrdiff_t{size.width} * K, size.height}, [&](auto at) { return cycle(at); },
      Image<T>{dst, dstStep});
  return zepStsNoErr;
}

// ---- Under a mask: pixels whose mask byte is not zero. Nothing else is read or written.

// valueAt(x, y) points to what the pixel there becomes.
template <class Pixel, class F>
void replaceUnderMask(Size size, Image<Pixel> dst, Image<const u8> mask, F valueAt) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    for (std::ptrdiff_t x = 0; x < size.width; ++x)
      if (mask.row(y)[x]) __builtin_memcpy(dst.row(y) + x, valueAt(x, y), sizeof(Pixel));
}

template <class Pixel>
void setUnderMask(Size size, const Pixel& value, Image<Pixel> dst, Image<const u8> mask) {
  replaceUnderMask(size, dst, mask, [&](std::ptrdiff_t, std::ptrdiff_t) { return &value; });
}

template <class Pixel>
void copyUnderMask(Size size, Image<const Pixel> src, Image<Pixel> dst, Image<const u8> mask) {
  replaceUnderMask(size, dst, mask, [=](std::ptrdiff_t x, std::ptrdiff_t y) { return src.row(y) + x; });
}

}  // namespace zep::ZEP_VARIANT
