// Medians of interleaved channels, which no export has.
#pragma once

#include "filters/median_windows.h"
#include "members/filters/channels.h"

namespace zep::ZEP_VARIANT {

// Where the pixels of a window are, from the one in its middle.
struct Place {
  int x, y;
};
template <int kWidth, int kHeight>
struct Rectangle {
  static constexpr int kPixels = kWidth * kHeight;
  static constexpr Place at(int i) { return {i % kWidth - kWidth / 2, i / kWidth - kHeight / 2}; }
};
template <int kReach>
struct Cross {
  static constexpr int kPixels = 4 * kReach + 1, kRow = 2 * kReach + 1;
  static constexpr Place at(int i) {
    const int y = i - kRow - kReach;  // without the pixel in the middle, which the row has
    return i < kRow ? Place{i - kReach, 0} : Place{0, y < 0 ? y : y + 1};
  }
};

// dst = the medians of the windows around the pixels of src.
template <class Window, int kChannels, Fourth kFourth = Fourth::filtered, class T>
void filterMedianOfChannels(Image<const T> src, Image<T> dst, Size size) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    mapPixels<kChannels, kFourth>(dst.row(y), size.width, [&](auto at) {
      Sorted<Vec<Key<T>, at.kCount>, Window::kPixels> pixels;
      unrolled<Window::kPixels>([&](auto i) {
        constexpr Place place = Window::at(i);
        pixels.set(i, reordered<Key<T>>(at(src.row(y + place.y) + place.x * kChannels)));
      });
      return reordered<T>(sort(pixels)[Window::kPixels / 2]);
    });
}

}  // namespace zep::ZEP_VARIANT
