// Copies and fills. Pixels move as they are: no bit of a NaN changes.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// Most copies and fills are short. One row of up to 256 bytes is done here, before all the questions that
// only larger images raise; returns whether it was one.
template <class F, class T>
ZEP_INLINE bool mapShortImage(Size size, F f, Image<T> dst) {
  constexpr int kHalf = 128 / sizeof(T);
  if (size.height != 1 || size.width > 2 * kHalf) return false;
  mapShortRow<kHalf, 16 / sizeof(T)>(dst.first, size.width, f);
  return true;
}

// Source and destination may be the same, but must not overlap otherwise.
void copyBytes(Size size, Image<const char> src, Image<char> dst);

template <class T>
void copyImage(Size size, Image<const T> src, Image<T> dst) {
  copyBytes({size.width * std::ptrdiff_t(sizeof(T)), size.height},
            {reinterpret_cast<const char*>(src.first), src.step},
            {reinterpret_cast<char*>(dst.first), dst.step});
}

// Integers as wide as T: pixels that are moved, not calculated with. Others, such as those of three numbers,
// stay what they are.
template <class T>
using BitsOf = std::conditional_t<
    sizeof(T) == 1, u8,
    std::conditional_t<sizeof(T) == 2, s16,
                       std::conditional_t<sizeof(T) == 4, s32, std::conditional_t<sizeof(T) == 8, s64, T>>>>;

template <class T>
BitsOf<T> bitsOf(T value) {
  BitsOf<T> bits;
  __builtin_memcpy(&bits, &value, sizeof(T));
  return bits;
}
template <class T>
Image<BitsOf<T>> bitsOf(Image<T> image) {
  return {reinterpret_cast<BitsOf<T>*>(image.first), image.step};
}
template <class T>
Image<const BitsOf<T>> bitsOf(Image<const T> image) {
  return {reinterpret_cast<const BitsOf<T>*>(image.first), image.step};
}

// The kernel gives what stands in every row. Apart, so that a short fill does not save the registers of a
// long one.
template <class F, class T>
[[gnu::noinline]] void fillRows(Size size, F kernel, Image<T> dst) {
  if (dst.isPacked(size)) size = {size.width * size.height, 1};
  const bool streams = streamsFill(size.width * size.height * sizeof(T));
  mapRows<>(
      size, [=](std::ptrdiff_t) { return kernel; }, dst, streams ? Store::streamed : Store::cached);
}

template <class T>
ZEP_INLINE void fillImage(Size size, T value, Image<T> dst) {
  const auto pixels = [pixel = bitsOf(value)](auto at) { return Vec<BitsOf<T>, at.kCount>(pixel); };
  if (!mapShortImage(size, pixels, bitsOf(dst))) fillRows(size, pixels, bitsOf(dst));
}

}  // namespace zep::ZEP_VARIANT
