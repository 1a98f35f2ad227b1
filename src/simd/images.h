// Operations on whole images, pixel by pixel.
#pragma once

#include "core/cache.h"
#include "simd/rows.h"
#include "zep.h"

namespace zep::ZEP_VARIANT {

// An image: its first pixel, and the bytes from one row to the next, which may be zero or negative.
template <class T>
struct Image {
  T* first;
  std::ptrdiff_t step;

  T* row(std::ptrdiff_t y) const {
    return reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(first) + y * step);
  }
  bool isPacked(std::ptrdiff_t width) const { return step == width * std::ptrdiff_t(sizeof(T)); }
};

// What nearly every operation refuses first: null pointers, then an empty image.
template <class... T>
ZepStatus checkImages(ZepRoiSize size, const T*... pixels) {
  if (!(pixels && ...)) return zepStsNullPtrErr;
  if (size.width <= 0 || size.height <= 0) return zepStsSizeErr;
  return zepStsNoErr;
}

template <class... T>
constexpr int narrowest() {
  int bytes = 16;
  ((bytes = int(sizeof(T)) < bytes ? int(sizeof(T)) : bytes), ...);
  return bytes;
}

// dst = f(sources), pixel by pixel; dst may be one of the sources. f takes vectors and gives one.
template <class F, class T, class... S>
void mapImage(ZepRoiSize size, F f, Image<T> dst, Image<const S>... sources) {
  constexpr int kFewest = 16 / narrowest<T, S...>();
  constexpr int kN = kLanes < T >> kFewest ? kLanes<T> : kFewest;
  std::ptrdiff_t width = size.width, height = size.height;
  if (dst.isPacked(width) && (sources.isPacked(width) && ...)) width *= height, height = 1;

  const bool inPlace = ((static_cast<const void*>(sources.first) == dst.first) || ...);
  const auto bytes = std::uint64_t(width * height) * (sizeof(T) + ... + sizeof(S));
  const Store how = !inPlace && streamsCopy(bytes) ? Store::streamed : Store::cached;
  for (std::ptrdiff_t y = 0; y < height; ++y)
    mapRow<kN, kFewest>(
        dst.row(y), width, [&](auto at) { return f(at(sources.row(y))...); }, how);
  if (how == Store::streamed) _mm_sfence();
}

}  // namespace zep::ZEP_VARIANT
