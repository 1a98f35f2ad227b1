// The general filter for interleaved channels, which no export has.
#pragma once

#include "filters/correlate.h"
#include "unexported/filters/channels.h"

namespace zep::ZEP_VARIANT {

enum class Results { written, added };

// dst = the sums of the windows that begin at the pixels of src. All channels have the same weights.
template <int kChannels, Fourth kFourth = Fourth::filtered, class S>
void correlateChannels(Image<const S> src, Image<float> dst, Size size, const Weights<float>& weights,
                       Results results = Results::written) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    mapPixels<kChannels, kFourth>(dst.row(y), size.width, [&](auto at) {
      Vec<float, at.kCount> sum = weights.start;
      if (results == Results::added) sum = at(dst.row(y));
      for (std::ptrdiff_t row = 0; row < weights.height; ++row)
        for (std::ptrdiff_t i = 0; i < weights.width; ++i) {
          const auto pixels = convert<float>(at(src.row(y + row) + i * kChannels));
          sum = multiplyAdd(pixels, weights.row(row)[-i], sum);
        }
      return sum;
    });
}

// Adds the whole convolution of two rows, of n and of kernelLength pixels: each channel has weights of its
// own.
template <int kChannels, Fourth kFourth = Fourth::filtered>
void addConvolution(const float* src, std::ptrdiff_t n, const float* kernel, std::ptrdiff_t kernelLength,
                    float* dst) {
  for (std::ptrdiff_t i = 0; i < kernelLength; ++i) {
    const Cycle<float, kChannels> weights(kernel + i * kChannels);
    float* const to = dst + i * kChannels;
    mapPixels<kChannels, kFourth>(to, n, [&](auto at) { return at(to) + at(src) * weights(at); });
  }
}

}  // namespace zep::ZEP_VARIANT
