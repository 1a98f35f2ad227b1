// Medians of interleaved channels, which no export has.
#pragma once

#include "filters/median_order.h"
#include "unexported/filters/channels.h"

namespace zep::ZEP_VARIANT {

// Sorts n vectors, lane by lane: merges neighbouring lists, which become twice as long each time.
template <class V>
void sortLanes(V* values, std::ptrdiff_t n) {
  for (std::ptrdiff_t length = 1; length < n; length *= 2)
    for (std::ptrdiff_t distance = length; distance > 0; distance /= 2)
      for (std::ptrdiff_t first = distance < length ? distance : 0; first + distance < n;
           first += 2 * distance) {
        const bool isBetweenLists = ((first + distance) & (2 * length - 1)) == 0;
        const std::ptrdiff_t end = isBetweenLists ? first : smallest(first + distance, n - distance);
        for (std::ptrdiff_t i = first; i < end; ++i) {
          const V a = values[i], b = values[i + distance];
          values[i] = min(a, b);
          values[i + distance] = max(a, b);
        }
      }
}

enum class MaskShape { rectangle, cross };  // a cross has the middle row and the middle column of its mask

// dst = the medians of the windows around the pixels of src. Masks have 25 pixels at most.
template <int kChannels, Fourth kFourth = Fourth::filtered, class T>
void filterMedianOfChannels(Image<const T> src, Image<T> dst, Size size, Size mask,
                            MaskShape shape = MaskShape::rectangle) {
  const std::ptrdiff_t left = mask.width / 2, top = mask.height / 2;
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    mapPixels<kChannels, kFourth>(dst.row(y), size.width, [&](auto at) {
      Vec<Key<T>, at.kCount> pixels[25];
      int n = 0;
      for (std::ptrdiff_t j = -top; j <= top; ++j)
        for (std::ptrdiff_t i = -left; i <= left; ++i)
          if (shape == MaskShape::rectangle || i == 0 || j == 0)
            pixels[n++] = reordered<Key<T>>(at(src.row(y + j) + i * kChannels));
      sortLanes(pixels, n);
      return reordered<T>(pixels[n / 2]);
    });
}

}  // namespace zep::ZEP_VARIANT
