// Volumes: their borders, and filters of pixels that have neighbours in other planes too. No export takes
// volumes.
#pragma once

#include "filters/filter.h"
#include "primitives/convert.h"

namespace zep::ZEP_VARIANT {

struct VolumeSize {
  std::ptrdiff_t width, height, depth;

  bool isEmpty() const { return width <= 0 || height <= 0 || depth <= 0; }
  std::ptrdiff_t count() const { return width * height * depth; }
};

template <class T>
struct Volume {
  T* first;
  std::ptrdiff_t rowStep, planeStep;

  Image<T> plane(std::ptrdiff_t z) const { return {Image<T>{first, planeStep}.row(z), rowStep}; }
  Volume from(std::ptrdiff_t x, std::ptrdiff_t y, std::ptrdiff_t z) const {
    return {plane(z).row(y) + x, rowStep, planeStep};
  }
  operator Volume<const T>() const { return {first, rowStep, planeStep}; }
};

// ---- Borders

// The place of a box in a larger one.
struct VolumeFrame {
  VolumeSize box, frame;
  std::ptrdiff_t left, top, front;
};

// Copies a box into its frame, which begins at `dst`, and builds the border on all six sides.
template <Border kBorder, class T>
void fillFrame(const VolumeFrame& f, Volume<const T> src, Volume<T> dst, const T& value) {
  const Frame inPlane{{f.box.width, f.box.height}, {f.frame.width, f.frame.height}, f.top, f.left};
  const Axis planes{kBorder, 0, f.box.depth};
  for (std::ptrdiff_t z = 0; z < f.frame.depth; ++z) {
    const std::ptrdiff_t place = planes(z - f.front);
    if (place == kNoPixel) {
      for (std::ptrdiff_t y = 0; y < f.frame.height; ++y)
        repeatPixel(dst.plane(z).row(y), f.frame.width, &value);
    } else {
      const Image<T> image = dst.plane(z).from(f.left, f.top);
      copyImage(inPlane.image, src.plane(place), image);
      addBorder<kBorder>(inPlane, image, value);
    }
  }
}

template <Border kBorder, class T>
ZepStatus copyVolumeWithBorder(const VolumeFrame& f, Volume<const T> src, Volume<T> dst,
                               const T* value = nullptr) {
  constexpr bool kIsConstant = kBorder == Border::constant;
  if (!src.first || !dst.first) return zepStsNullPtrErr;
  if (f.box.isEmpty() || f.frame.isEmpty()) return zepStsSizeErr;
  if (src.rowStep < 0 || src.planeStep < src.rowStep || dst.rowStep < 0 || dst.planeStep < dst.rowStep)
    return zepStsStepErr;
  if (f.left < 0 || f.top < 0 || f.front < 0) return zepStsSizeErr;
  if (kIsConstant && !value) return zepStsNullPtrErr;
  if (f.left > f.frame.width - f.box.width || f.top > f.frame.height - f.box.height ||
      f.front > f.frame.depth - f.box.depth)
    return zepStsSizeErr;
  fillFrame<kBorder>(f, src, dst, kIsConstant ? *value : T{});
  return zepStsNoErr;
}

// ---- Filters

// Flags of the border argument, beside those of images: the volume goes on in memory there.
inline constexpr int kMoreBefore = 0x1000, kMoreBehind = 0x2000;

// A mask, and which of its pixels is the anchor, counted from its last one.
struct VolumeMask {
  VolumeSize size;
  std::ptrdiff_t x, y, z;

  explicit VolumeMask(VolumeSize size)
      : VolumeMask(size, (size.width - 1) / 2, (size.height - 1) / 2, (size.depth - 1) / 2) {}
  VolumeMask(VolumeSize size, std::ptrdiff_t x, std::ptrdiff_t y, std::ptrdiff_t z)
      : size(size), x(x), y(y), z(z) {}

  // The pixels under the masks of a volume.
  VolumeSize pixelsFor(VolumeSize volume) const {
    return {volume.width + size.width - 1, volume.height + size.height - 1, volume.depth + size.depth - 1};
  }
};

// Calls filterRow(pixels, dst, width) for every row of dst. `pixels` begin with the first one under the mask
// of the row's first result. Where they need a border, they are copied to the buffer: mask.pixelsFor(size).
template <class T, class FilterRow>
void filterVolume(Volume<const T> src, Volume<T> dst, VolumeSize size, const VolumeMask& mask, int borderType,
                  T borderValue, T* buffer, FilterRow filterRow) {
  const auto inMemory = [=](int side, std::ptrdiff_t pixels) { return borderType & side ? pixels : 0; };
  const std::ptrdiff_t before = mask.size.width - 1 - mask.x, left = inMemory(zepMoreLeft, before);
  const std::ptrdiff_t above = mask.size.height - 1 - mask.y, top = inMemory(zepMoreAbove, above);
  const std::ptrdiff_t inFront = mask.size.depth - 1 - mask.z, front = inMemory(kMoreBefore, inFront);
  const VolumeSize box{left + size.width + inMemory(zepMoreRight, mask.x),
                       top + size.height + inMemory(zepMoreBelow, mask.y),
                       front + size.depth + inMemory(kMoreBehind, mask.z)};
  const VolumeFrame frame{box, mask.pixelsFor(size), before - left, above - top, inFront - front};

  Volume<const T> pixels = src.from(-left, -top, -front);
  if (box.count() < frame.frame.count()) {
    const std::ptrdiff_t rowStep = frame.frame.width * std::ptrdiff_t(sizeof(T));
    const Volume<T> copy{buffer, rowStep, rowStep * frame.frame.height};
    const auto fill = (borderType & 15) == zepConstant ? fillFrame<Border::constant, T>
                      : (borderType & 15) == zepMirror ? fillFrame<Border::mirror, T>
                                                       : fillFrame<Border::replicate, T>;
    fill(frame, pixels, copy, borderValue);
    pixels = copy;
  }
  for (std::ptrdiff_t z = 0; z < size.depth; ++z)
    for (std::ptrdiff_t y = 0; y < size.height; ++y)
      filterRow(pixels.from(0, y, z), dst.plane(z).row(y), size.width);
}

// Calls f(row) for every row of pixels under a mask.
template <class T, class F>
void eachRowOfMask(Volume<const T> pixels, VolumeSize mask, F f) {
  for (std::ptrdiff_t z = 0; z < mask.depth; ++z)
    for (std::ptrdiff_t y = 0; y < mask.height; ++y) f(pixels.plane(z).row(y));
}

// ---- Weighted sums

// The sums in numbers of A. The kernel has its weights in the order of the pixels, and so are they added.
template <class A, class At, class T, class W>
Vec<A, At::kCount> sumWeighted(At at, Volume<const T> pixels, VolumeSize mask, const W* kernel) {
  Vec<A, At::kCount> sum = 0;
  eachRowOfMask(pixels, mask, [&](const T* row) {
    for (std::ptrdiff_t x = 0; x < mask.width; ++x)
      sum = multiplyAdd(convert<A>(at(row + x)), A(*kernel++), sum);
  });
  return sum;
}

template <class T, class V>
auto toPixels(V sums) {
  if constexpr (std::is_floating_point_v<T>)
    return sums;
  else
    return roundTo<T, Round::toNearest, NanBecomes::zero>(sums);
}

template <class W>
struct VolumeSum {
  VolumeSize mask;
  const W* kernel;

  template <class T>
  void operator()(Volume<const T> pixels, T* dst, std::ptrdiff_t width) const {
    mapRow(dst, width, [=, this](auto at) { return toPixels<T>(sumWeighted<W>(at, pixels, mask, kernel)); });
  }
};

// Integers: the sums are exact, then A decides how the quotients round.
template <class A>
struct VolumeQuotient {
  VolumeSize mask;
  const s16* kernel;
  int divisor;

  template <class T>
  void operator()(Volume<const T> pixels, T* dst, std::ptrdiff_t width) const {
    mapRow(dst, width, [=, this](auto at) {
      const auto sums = sumWeighted<double>(at, pixels, mask, kernel);
      if constexpr (std::is_same_v<A, float>)
        return toPixels<T>(narrow(sums) * (1 / float(divisor)));
      else
        return toPixels<T>(sums * (1 / double(divisor)));
    });
  }
};

}  // namespace zep::ZEP_VARIANT
