// Images flipped about their axes: rows from the last to the first, pixels of a row from the last to the
// first, or both. A pixel may be of any type that is copied by its bytes, and the steps may be anything.
#pragma once

#include "primitives/mirror.h"

namespace zep::ZEP_VARIANT {

// The same image from its last row on.
template <class T>
Image<T> upsideDown(Size size, Image<T> image) {
  return {image.row(size.height - 1), -image.step};
}

template <class T>
bool streamsMirror(Size size) {
  return streamsCopy(2 * sizeof(T) * size.width * size.height);
}

template <class T>
[[gnu::flatten]] void reverseRows(Size size, Image<const T> src, Image<T> dst) {
  if constexpr (!std::is_integral_v<T>) {
    for (std::ptrdiff_t y = 0; y < size.height; ++y) reverseRow(src.row(y), dst.row(y), size.width);
  } else {
    const auto kernelOf = [=](std::ptrdiff_t y) {
      return [end = src.row(y) + size.width](auto at) { return at.backward(end); };
    };
    if (!streamsMirror<T>(size)) return mapRows<>(size, kernelOf, dst, Store::cached);
    // Processors fetch too little ahead of those who read backward. The next row is fetched forward.
    const auto fetchingKernelOf = [=](std::ptrdiff_t y) {
      return [end = src.row(y) + size.width, next = src.row(y + 1)](auto at) {
        __builtin_prefetch(next + at.i);
        return at.backward(end);
      };
    };
    mapRows<>(size, fetchingKernelOf, dst, Store::streamed);
  }
}

template <class T>
ZepStatus mirrorInPlace(T* pixels, int step, ZepRoiSize size, int flip) {
  if (const ZepStatus error = checkImages(size, pixels)) return error;
  if (flip < zepUpsideDown || flip > zepHalfTurn) return zepStsMirrorFlipErr;
  const auto image = bitsOf(Image<T>{pixels, step});
  const std::ptrdiff_t width = size.width, last = size.height - 1;
  const auto reverseInPlace = [=](std::ptrdiff_t y) {
    exchangeRows<Order::reversed>(image.row(y), image.row(y) + width - width / 2, width / 2);
  };
  if (flip == zepLeftToRight) {
    for (std::ptrdiff_t y = 0; y <= last; ++y) reverseInPlace(y);
    return zepStsNoErr;
  }
  for (std::ptrdiff_t y = 0; y < last - y; ++y)
    if (flip == zepUpsideDown)
      exchangeRows<Order::same>(image.row(y), image.row(last - y), width);
    else
      exchangeRows<Order::reversed>(image.row(y), image.row(last - y), width);
  if (flip == zepHalfTurn && last % 2 == 0) reverseInPlace(last / 2);
  return zepStsNoErr;
}

// From one image to another. The same pointer and step twice mean an image in place.
template <class T>
ZepStatus mirrorAboutAxes(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size, int flip) {
  if (src == dst && srcStep == dstStep) return mirrorInPlace(dst, dstStep, size, flip);
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  const auto from = bitsOf(Image<const T>{src, srcStep});
  const auto to = bitsOf(Image<T>{dst, dstStep});
  switch (flip) {
    case zepUpsideDown:
      copyImage(size, from, upsideDown(size, to));
      return zepStsNoErr;
    case zepLeftToRight:
      reverseRows(size, from, to);
      return zepStsNoErr;
    case zepHalfTurn:
      if (from.isPacked(size) && to.isPacked(size) && !streamsMirror<T>(size))  // one long row
        reverseRows({Size(size).width * size.height, 1}, from, to);
      else
        reverseRows(size, from, upsideDown(size, to));
      return zepStsNoErr;
    default:
      return zepStsMirrorFlipErr;
  }
}

}  // namespace zep::ZEP_VARIANT
