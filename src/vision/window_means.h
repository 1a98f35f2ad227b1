// Means over windows of 3 x 3 or 5 x 5 floats: first the sums of the neighbours in a row, then the means of
// such rows. The order of additions is fixed: it depends on the variant, and on the place of a pixel.
#pragma once

#include "simd/images.h"
#include "simd/ordered_sums.h"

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
    constexpr bool kIsLong = kStretch == Stretch::longRow;
    constexpr bool kIsMiddle = kStretch == Stretch::middle && kVariant >= 3;
    constexpr SumOrder kOfThree = kIsLong ? "Acb" : "Abc";
    constexpr SumOrder kOfFive = kIsLong ? "CAe+Bd+" : kIsMiddle ? "AbeCd+" : "Abcde";
    return sumInOrder<(kTaps == 3 ? kOfThree : kOfFive)>(pixel);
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

template <SumOrder kOrder>
struct MeanInOrder {
  ZEP_INLINE auto operator()(auto row) const {
    return sumInOrder<kOrder>(row) * (kOrder.terms() == 3 ? 0.111111112f : 0.04f);
  }
};

// Calls f(first, end, mean) for the columns of a row, with the mean that is right for them.
template <int kTaps, class F>
void withMeans(std::ptrdiff_t width, Place place, F f) {
  if constexpr (kTaps == 3) {
    f(0, width, MeanInOrder<"Abc">());
  } else {
    constexpr int kTogether = kVariant >= 3 ? 8 : 4;
    const std::ptrdiff_t end = width / kTogether * kTogether;
    if (place == Place::first)
      f(0, end, MeanInOrder<"ABcDe++">());
    else if (place == Place::second)
      f(0, end, MeanInOrder<"EAbCd++">());
    else
      f(0, end, MeanInOrder<"ABc+De+">());
    if (place == Place::second)  // the last columns, which fill no vector
      f(end, width, MeanInOrder<"Eabcd">());
    else
      f(end, width, MeanInOrder<"Abcde">());
  }
}

}  // namespace zep::ZEP_VARIANT
