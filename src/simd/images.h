// Operations on whole images, pixel by pixel.
#pragma once

#include "core/cache.h"
#include "simd/rows.h"
#include "zep_types.h"

namespace zep::ZEP_VARIANT {

// In pixels. Rows may be longer than the sizes of the public functions say.
struct Size {
  std::ptrdiff_t width, height;

  constexpr Size(std::ptrdiff_t width, std::ptrdiff_t height) : width(width), height(height) {}
  constexpr Size(ZepRoiSize size) : width(size.width), height(size.height) {}
};

// An image: its first pixel, and the bytes from one row to the next, which may be zero or negative.
template <class T>
struct Image {
  T* first;
  std::ptrdiff_t step;

  T* row(std::ptrdiff_t y) const {
    return reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(first) + y * step);
  }
  Image from(std::ptrdiff_t x, std::ptrdiff_t y) const { return {row(y) + x, step}; }
  operator Image<const T>() const { return {first, step}; }
  // Whether the rows follow each other without a gap.
  bool isPacked(Size size) const { return step == size.width * std::ptrdiff_t(sizeof(T)); }
};

// For routines that take a step as it is up to some variant, and as a number of whole pixels from kSince on.
template <int kSince, class T>
Image<T> imageOfWholePixels(T* first, int step) {
  return {first, kVariant >= kSince ? step & -int(sizeof(T)) : step};
}

// What nearly every operation refuses first: null pointers, then an empty image.
template <class... T>
ZepStatus checkImages(ZepRoiSize size, const T*... pixels) {
  if (!(pixels && ...)) return zepStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return zepStsSizeErr;
  return zepStsNoErr;
}

// Looks at the length of short rows once for all of them: for each, that would take longer than the row.
template <int kN, int kFewest, class F, class T>
[[gnu::flatten]] void mapShortRows(Size size, F kernelOf, Image<T> dst) {
  withShortRow<T, kN, kFewest>(size.width, [=](auto fill) ZEP_INLINE_LAMBDA {
    for (std::ptrdiff_t y = 0; y < size.height; ++y) fill(dst.row(y), kernelOf(y));
  });
}

// Calculates the rows of dst, as mapRow() does: kernelOf(y) is the kernel of row y, which should hold what it
// needs by value, as nothing else stays in registers. S... are the types of the sources.
template <class... S, class F, class T>
void mapRows(Size size, F kernelOf, Image<T> dst, Store how) {
  constexpr int kN = kRowLanes<T, S...>;
  if (size.width <= 2 * kN && size.height > 1)
    mapShortRows<kN, kFewestLanes<T, S...>>(size, kernelOf, dst);
  else
    for (std::ptrdiff_t y = 0; y < size.height; ++y) mapRow<S...>(dst.row(y), size.width, kernelOf(y), how);
  if (how == Store::streamed) _mm_sfence();
}

// How to go over images pixel by pixel: as one long row where no rows have gaps, and past the caches where
// source and destination together fill them. An image in place is in the caches already.
struct Passage {
  Size size;
  Store how;
};
template <class T, class... S>
Passage passOver(Size size, Image<T> dst, Image<S>... sources) {
  const bool inPlace = ((static_cast<const void*>(sources.first) == dst.first) || ...);
  const bool streams = !inPlace && streamsCopy(size.width * size.height * (sizeof(T) + ... + sizeof(S)));
  if (dst.isPacked(size) && (sources.isPacked(size) && ...)) size = {size.width * size.height, 1};
  return {size, streams ? Store::streamed : Store::cached};
}

// dst = f(sources), pixel by pixel; dst may be one of the sources. f takes vectors and gives one.
template <class F, class T, class... S>
void mapImage(Size size, F f, Image<T> dst, Image<S>... sources) {
  const Passage passage = passOver(size, dst, sources...);
  const auto kernelOf = [=](std::ptrdiff_t y) {
    return [f, ... row = sources.row(y)](auto at) { return f(at(row)...); };
  };
  mapRows<S...>(passage.size, kernelOf, dst, passage.how);
}

}  // namespace zep::ZEP_VARIANT
