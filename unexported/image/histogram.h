// Histograms of pixels of several channels, which no export counts.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// Bins of equal width from `first` up to `last`, and their counters.
struct EqualBins {
  s64 first, last, width;
  u32* counters;
};

// Adds the first channels of pixels of K numbers, as many as there are bins for, to the counters.
template <int K, class T, int kCounted>
void countChannels(Size size, Image<const T> image, const EqualBins (&bins)[kCounted]) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    for (std::ptrdiff_t x = 0; x < size.width; ++x) {
      T pixel[K];
      __builtin_memcpy(pixel, image.row(y) + K * x, sizeof(pixel));
      for (int c = 0; c < kCounted; ++c)
        if (bins[c].first <= pixel[c] && pixel[c] < bins[c].last)
          ++bins[c].counters[(pixel[c] - bins[c].first) / bins[c].width];
    }
}

}  // namespace zep::ZEP_VARIANT
