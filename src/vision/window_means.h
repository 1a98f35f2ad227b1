// Means over windows of 3 x 3 or 5 x 5 floats: first the sums of the neighbours in a row, then the means of
// such rows. The order of additions is fixed: it depends on the variant, and on the place of a pixel.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// ---- Rows

// Where a pixel is: in a row of more than ten, in a shorter one, or in the middle of one of eight to ten.
enum class Stretch { longRow, shortRow, middle };

// Kernel::of<kStretch>(pixel) is the result from the pixels of a window, which are pixel(0), pixel(1) and so
// on. The row stands between the pixels of its border.
template <class Kernel>
void filterRow(const float* row, float* results, std::ptrdiff_t width) {
  const auto filterFrom = [=]<Stretch kStretch>(std::ptrdiff_t first, std::ptrdiff_t end) {
    const float* const window = row + first - Kernel::kTaps / 2;
    mapRow(results + first, end - first, [=](auto at) {
      return Kernel::template of<kStretch>([=](int k) ZEP_INLINE_LAMBDA { return at(window + k); });
    });
  };
  if (width > 10) return filterFrom.template operator()<Stretch::longRow>(0, width);
  filterFrom.template operator()<Stretch::shortRow>(0, width);
  if (width >= 8) filterFrom.template operator()<Stretch::middle>(2, 6);
}

template <int kPixels>
struct SumOf {
  static constexpr int kTaps = kPixels;

  template <Stretch kStretch>
  ZEP_INLINE static auto of(auto pixel) {
    if constexpr (kStretch == Stretch::longRow && kTaps == 3)
      return (pixel(0) + pixel(2)) + pixel(1);
    else if constexpr (kStretch == Stretch::longRow)
      return (pixel(2) + (pixel(0) + pixel(4))) + (pixel(1) + pixel(3));
    else if constexpr (kTaps == 3)
      return (pixel(0) + pixel(1)) + pixel(2);
    else if constexpr (kStretch == Stretch::middle && kVariant >= 3)
      return ((pixel(0) + pixel(1)) + pixel(4)) + (pixel(2) + pixel(3));
    else
      return (((pixel(0) + pixel(1)) + pixel(2)) + pixel(3)) + pixel(4);
  }
};

// ---- Means of rows of sums

// Rows are added in pairs, which share the sum of the four rows in the middle.
enum class Place { first, second, single };

inline Place placeOf(std::ptrdiff_t y, std::ptrdiff_t height) {
  const std::ptrdiff_t lastPair = height - 2;  // begins there, whatever is before it
  if (height == 1) return Place::single;
  if (y >= lastPair) return y == lastPair ? Place::first : Place::second;
  if (y % 2) return Place::second;
  return y + 1 == lastPair ? Place::single : Place::first;
}

struct MeanOfThree {
  ZEP_INLINE auto operator()(auto row) const { return ((row(0) + row(1)) + row(2)) * 0.111111112f; }
};
template <Place kPlace>
struct MeanOfFive {
  ZEP_INLINE auto operator()(auto row) const {
    if constexpr (kPlace == Place::first)
      return (row(0) + ((row(1) + row(2)) + (row(3) + row(4)))) * 0.04f;
    else if constexpr (kPlace == Place::second)
      return (row(4) + ((row(0) + row(1)) + (row(2) + row(3)))) * 0.04f;
    else
      return ((row(0) + (row(1) + row(2))) + (row(3) + row(4))) * 0.04f;
  }
};
// For the last columns, which fill no vector.
template <bool kStartsBelow>
struct MeanOfFiveInOrder {
  ZEP_INLINE auto operator()(auto row) const {
    if constexpr (kStartsBelow)
      return ((((row(4) + row(0)) + row(1)) + row(2)) + row(3)) * 0.04f;
    else
      return ((((row(0) + row(1)) + row(2)) + row(3)) + row(4)) * 0.04f;
  }
};

// Calls f(first, end, mean) for the columns of a row, with the mean that is right for them.
template <int kTaps, class F>
void withMeans(std::ptrdiff_t width, Place place, F f) {
  if constexpr (kTaps == 3) {
    f(0, width, MeanOfThree{});
  } else {
    constexpr int kTogether = kVariant >= 3 ? 8 : 4;
    const std::ptrdiff_t end = width / kTogether * kTogether;
    if (place == Place::first)
      f(0, end, MeanOfFive<Place::first>{});
    else if (place == Place::second)
      f(0, end, MeanOfFive<Place::second>{});
    else
      f(0, end, MeanOfFive<Place::single>{});
    if (place == Place::second)
      f(end, width, MeanOfFiveInOrder<true>{});
    else
      f(end, width, MeanOfFiveInOrder<false>{});
  }
}

}  // namespace zep::ZEP_VARIANT
