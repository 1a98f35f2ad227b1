// Images in a frame: what stands beyond their edges.
#pragma once

#include "primitives/mirror.h"

namespace zep::ZEP_VARIANT {

enum class Border {
  replicate = zepReplicate,
  mirror = zepMirror,  // the edge itself is not repeated
  constant = zepConstant,
};

// The place of an image in its frame.
struct Frame {
  Size image, frame;
  std::ptrdiff_t top, left;

  std::ptrdiff_t right() const { return frame.width - left - image.width; }
  std::ptrdiff_t bottom() const { return frame.height - top - image.height; }
  bool isValid() const {  // no sum, which could overflow
    return image.width > 0 && image.height > 0 && frame.width > 0 && frame.height > 0 && top >= 0 &&
           left >= 0 && left <= frame.width - image.width && top <= frame.height - image.height;
  }
};

// The pixel of a mirrored row or column of n that stands at i.
inline std::ptrdiff_t mirrored(std::ptrdiff_t i, std::ptrdiff_t n) {
  if (n == 1) return 0;
  const std::ptrdiff_t period = 2 * n - 2;
  if (i < 0) i = -i;
  if (i > period) i %= period;  // rare, and slow
  return i < n ? i : period - i;
}

template <class T>
void copyPixels(const T* src, T* dst, std::ptrdiff_t n) {
  copyImage(Size{n, 1}, Image<const T>{src, 0}, Image<T>{dst, 0});
}

// Borders are a few pixels wide, as a rule.
template <class T>
void repeatPixel(T* dst, std::ptrdiff_t n, const T* pixel) {
  T copy;  // neither may be aligned
  __builtin_memcpy(&copy, pixel, sizeof(T));
  for (std::ptrdiff_t i = 0; i < n; ++i) __builtin_memcpy(dst + i, &copy, sizeof(T));
}

// The borders of a row of n pixels, which stands in its frame. A mirrored border that is wider than the image
// repeats what is finished of it, one period on.
template <Border kBorder, class T>
void addSides(T* row, std::ptrdiff_t n, std::ptrdiff_t left, std::ptrdiff_t right, const T& value) {
  T* const end = row + n;
  if (kBorder != Border::mirror || n == 1) {
    repeatPixel(row - left, left, kBorder == Border::constant ? &value : row);
    repeatPixel(end, right, kBorder == Border::constant ? &value : end - 1);
    return;
  }
  const std::ptrdiff_t period = 2 * n - 2;
  std::ptrdiff_t done = smallest(left, n - 1);
  reverseRow(row + 1, row - done, done);
  for (std::ptrdiff_t more; (more = smallest(left - done, period)) > 0; done += more)
    copyPixels(row - done - more + period, row - done - more, more);
  done = smallest(right, n - 1);
  reverseRow(end - 1 - done, end, done);
  for (std::ptrdiff_t more; (more = smallest(right - done, period)) > 0; done += more)
    copyPixels(end + done - period, end + done, more);
}

// Builds the frame around an image that stands in it: first the sides of its rows, then the rows above and
// below, which are copies of others.
template <Border kBorder, class T>
void addBorder(const Frame& f, Image<T> image, const T& value) {
  for (std::ptrdiff_t y = 0; y < f.image.height; ++y)
    addSides<kBorder>(image.row(y), f.image.width, f.left, f.right(), value);

  const Image<T> rows = image.from(-f.left, 0);
  const auto addRows = [&](std::ptrdiff_t first, std::ptrdiff_t end) {
    if (kBorder == Border::constant && first < end) repeatPixel(rows.row(first), f.frame.width, &value);
    for (std::ptrdiff_t y = first; y < end; ++y) {
      const std::ptrdiff_t edge = y < 0 ? 0 : f.image.height - 1;
      const std::ptrdiff_t from = kBorder == Border::constant ? first
                                  : kBorder == Border::mirror ? mirrored(y, f.image.height)
                                                              : edge;
      copyPixels<T>(rows.row(from), rows.row(y), f.frame.width);
    }
  };
  addRows(-f.top, 0);
  addRows(f.image.height, f.image.height + f.bottom());
}

inline ZepStatus checkFrame(const Frame& f, const void* src, std::ptrdiff_t srcStep, const void* dst,
                            std::ptrdiff_t dstStep) {
  if (!src || !dst) return zepStsNullPtrErr;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  return f.isValid() ? zepStsNoErr : zepStsSizeErr;
}

// For an image whose frame is around it in memory already.
template <Border kBorder, class T>
ZepStatus addBorderInPlace(const Frame& f, Image<T> image) {
  if (const ZepStatus error = checkFrame(f, image.first, image.step, image.first, image.step)) return error;
  addBorder<kBorder>(f, image, T{});
  return zepStsNoErr;
}

// Copies an image into a frame, which begins at `dst`. The same pointer twice means an image in place; a
// constant border has no such case.
template <Border kBorder, class T>
ZepStatus copyWithBorder(const Frame& f, Image<const T> src, Image<T> dst, const T* value = nullptr) {
  constexpr bool kIsConstant = kBorder == Border::constant;
  if (!kIsConstant && src.first == dst.first) return addBorderInPlace<kBorder>(f, dst);
  if (const ZepStatus error = checkFrame(f, src.first, src.step, dst.first, dst.step)) return error;
  if (kIsConstant && !value) return zepStsNullPtrErr;
  const Image<T> image = dst.from(f.left, f.top);
  copyImage(f.image, src, image);
  addBorder<kBorder>(f, image, kIsConstant ? *value : T{});
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
