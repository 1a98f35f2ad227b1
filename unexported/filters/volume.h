// Filters of volumes: medians and weighted sums of pixels that have neighbours in other planes too. No export
// takes volumes.
#pragma once

#include "filters/filter.h"
#include "primitives/convert.h"
#include "unexported/filters/median.h"

namespace zep::ZEP_VARIANT {

struct VolumeSize {
  std::ptrdiff_t width, height, depth;
};

template <class T>
struct Volume {
  T* first;
  std::ptrdiff_t rowStep, planeStep;

  Image<T> plane(std::ptrdiff_t z) const { return {Image<T>{first, planeStep}.row(z), rowStep}; }
};

// Flags of the border argument, beside those of images: the volume goes on in memory there.
inline constexpr int kMoreBefore = 0x1000, kMoreBehind = 0x2000;

// Calls filterRow(pixels, dst, width) for every row of dst. `pixels` are the rows under the masks of that
// row, plane after plane, with their border; they stand in the buffer.
template <class T, class FilterRow>
void filterVolume(Volume<const T> src, Volume<T> dst, VolumeSize size, VolumeSize mask, int borderType,
                  T borderValue, T* buffer, FilterRow filterRow) {
  const std::ptrdiff_t before = (mask.depth - 1) / 2, behind = mask.depth / 2;
  const Axis planes{Border(borderType & 15), borderType & kMoreBefore ? -before : 0,
                    size.depth + (borderType & kMoreBehind ? behind : 0)};
  BorderedImage<T> plane(src.plane(0), {size.width, size.height}, borderType & 0xFF,
                         reachOf({mask.width, mask.height}), borderValue);
  const std::ptrdiff_t width = size.width + mask.width - 1;
  const Image<T> pixels{buffer, width * std::ptrdiff_t(sizeof(T))};
  for (std::ptrdiff_t z = 0; z < size.depth; ++z)
    for (std::ptrdiff_t y = 0; y < size.height; ++y) {
      for (std::ptrdiff_t i = 0; i < mask.depth * mask.height; ++i) {
        const std::ptrdiff_t place = planes(z - before + i / mask.height);
        if (place == kNoPixel) {
          repeatPixel(pixels.row(i), width, &borderValue);
        } else {
          plane.image = src.plane(place);
          plane.copyRow(pixels.row(i), -plane.reach.left, y - plane.reach.top + i % mask.height, width);
        }
      }
      filterRow(Image<const T>(pixels), dst.plane(z).row(y), size.width);
    }
}
inline std::ptrdiff_t pixelsInBuffer(VolumeSize mask, std::ptrdiff_t width) {
  return (width + mask.width - 1) * mask.height * mask.depth;
}

// ---- Medians

template <class T>
struct VolumeMedian {
  VolumeSize mask;
  char* memory;  // 64 bytes for each pixel under the mask, aligned to 64

  void operator()(Image<const T> pixels, T* dst, std::ptrdiff_t width) const {
    mapRow(dst, width, [=, this](auto at) {
      auto* const values = reinterpret_cast<Vec<Key<T>, at.kCount>*>(memory);
      std::ptrdiff_t n = 0;
      for (std::ptrdiff_t row = 0; row < mask.height * mask.depth; ++row)
        for (std::ptrdiff_t i = 0; i < mask.width; ++i)
          values[n++] = reordered<Key<T>>(at(pixels.row(row) + i));
      sortLanes(values, n);
      return reordered<T>(values[n / 2]);
    });
  }
};

// ---- Weighted sums

// The sums in numbers of A. The kernel has its weights in the order of the pixels, and so are they added.
template <class A, class At, class T, class W>
Vec<A, At::kCount> sumWeighted(At at, Image<const T> pixels, VolumeSize mask, const W* kernel) {
  Vec<A, At::kCount> sum = 0;
  for (std::ptrdiff_t row = 0; row < mask.height * mask.depth; ++row)
    for (std::ptrdiff_t i = 0; i < mask.width; ++i)
      sum = multiplyAdd(convert<A>(at(pixels.row(row) + i)), A(*kernel++), sum);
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
  void operator()(Image<const T> pixels, T* dst, std::ptrdiff_t width) const {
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
  void operator()(Image<const T> pixels, T* dst, std::ptrdiff_t width) const {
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
