// The Wiener filter for interleaved channels, which no export has. wiener.cpp tells how it works; here too,
// the order of every addition is fixed.
#pragma once

#include "filters/filter.h"
#include "unexported/filters/channels.h"

namespace zep::ZEP_VARIANT {

// For each element of a row: the sum under its mask and the sum of the squares, then the mean and the
// variance times the area of the mask. A: 32-bit integers as long as they are exact, else floats.
template <class A>
struct ChannelSums {
  A *sums, *squares;
  float* means() const { return reinterpret_cast<float*>(sums); }
  float* variances() const { return reinterpret_cast<float*>(squares); }
};

template <int kChannels, class T, class A>
struct WienerChannels {
  Image<const T> windows;  // the first pixel of the first mask
  Size size, mask;
  const float* noise;  // of each channel: the variance that counts as noise, times the area of the mask

  A numberAt(std::ptrdiff_t y, std::ptrdiff_t i) const { return A(Element{i}(windows.row(y))); }

  // Each element but those of the first pixel from the one before.
  template <class Of>
  void sumFirstRow(A* sums, Of of) const {
    for (std::ptrdiff_t i = 0; i < size.width * kChannels; ++i) {
      const bool isFirst = i < kChannels;
      A sum = 0;
      for (std::ptrdiff_t y = 0; y < mask.height; ++y)
        if (isFirst)
          for (std::ptrdiff_t x = 0; x < mask.width; ++x) sum += of(numberAt(y, i + x * kChannels));
        else
          sum = sum - of(numberAt(y, i - kChannels)) + of(numberAt(y, i + (mask.width - 1) * kChannels));
      sums[i] = isFirst ? sum : sums[i - kChannels] + sum;
    }
  }

  // From row y to the next one: by the change of the first sum, and how much the change itself changes from
  // one pixel to the next.
  void moveDown(std::ptrdiff_t y, ChannelSums<A> from, ChannelSums<A> to) const {
    const std::ptrdiff_t behind = mask.width * kChannels;
    const auto leaving = [&](std::ptrdiff_t i) { return numberAt(y, i); };
    const auto entering = [&](std::ptrdiff_t i) { return numberAt(y + mask.height, i); };
    for (int channel = 0; channel < kChannels; ++channel) {
      A change = 0, changeOfSquares = 0;
      for (std::ptrdiff_t i = channel; i < behind; i += kChannels) {
        const A out = leaving(i), in = entering(i);
        change = change - out + in;
        changeOfSquares = changeOfSquares - out * out + in * in;
      }
      for (std::ptrdiff_t i = channel;; i += kChannels) {
        to.sums[i] = from.sums[i] + change;
        to.squares[i] = from.squares[i] + changeOfSquares;
        if (i + kChannels >= size.width * kChannels) break;
        const A out = leaving(i), nextOut = leaving(i + behind);
        const A in = entering(i), nextIn = entering(i + behind);
        change += out - nextOut + nextIn - in;
        changeOfSquares += (nextIn * nextIn - in * in) - (nextOut * nextOut - out * out);
      }
    }
  }

  // Makes means and variances of the sums, in their place.
  void describe(ChannelSums<A> row) const {
    const float perPixel = 1 / float(mask.width * mask.height);
    const Cycle<float, kChannels> least(noise);
    mapPixels<kChannels>(row.variances(), size.width, [&](auto at) {
      const auto sum = convert<float>(at(row.sums));
      return max(convert<float>(at(row.squares)) - sum * sum * perPixel, least(at));
    });
    mapPixels<kChannels>(row.means(), size.width,
                         [&](auto at) { return convert<float>(at(row.sums)) * perPixel; });
  }

  // Most pixels are done with an estimate of the quotient, the last ones of three channels exactly.
  template <Fourth kFourth>
  void filterRow(const T* src, ChannelSums<A> row, T* dst) const {
    const Cycle<float, kChannels> noises(noise);
    const auto filterPixels = [&](std::ptrdiff_t x, std::ptrdiff_t n, auto formula) {
      const std::ptrdiff_t i = x * kChannels;
      mapPixels<kChannels, kFourth>(dst + i, n, [&](auto at) {
        const auto result =
            formula(at(row.means() + i), at(row.variances() + i), noises(at), convert<float>(at(src + i)));
        if constexpr (std::is_same_v<T, float>)
          return result;
        else
          return saturate<T>(round(result));
      });
    };
    const std::ptrdiff_t estimated = kChannels == 4 ? size.width : size.width < 8 ? 0 : size.width & -4;
    filterPixels(0, estimated, [](auto mean, auto variance, auto noise, auto pixel) {
      const auto estimate = estimatedReciprocal(variance);
      if constexpr (kChannels == 3 && sizeof(T) == 1) return (mean - pixel) * noise * estimate + pixel;
      const auto reciprocal = (estimate + estimate) - variance * estimate * estimate;
      return mean + (variance - noise) * reciprocal * (pixel - mean);
    });
    if (estimated < size.width)
      filterPixels(estimated, size.width - estimated, [](auto mean, auto variance, auto noise, auto pixel) {
        return mean + (pixel - mean) * ((variance - noise) / variance);
      });
  }

  template <Fourth kFourth>
  void filter(Image<const T> src, Image<T> dst, void* buffer) const {
    const std::ptrdiff_t pitch = (size.width * kChannels + 6) & -4;
    A* const cells = Workspace(buffer).take<A>(4 * pitch, 16);
    const ChannelSums<A> rows[] = {{cells, cells + 2 * pitch}, {cells + pitch, cells + 3 * pitch}};
    sumFirstRow(rows[0].sums, [](A x) { return x; });
    sumFirstRow(rows[0].squares, [](A x) { return x * x; });
    for (std::ptrdiff_t y = 0; y < size.height; ++y) {
      const ChannelSums<A> row = rows[y % 2];
      if (y < size.height - 1) moveDown(y, row, rows[(y + 1) % 2]);
      describe(row);
      filterRow<kFourth>(src.row(y), row, dst.row(y));
    }
  }
};

// The buffer is as large as zepiFilterWienerGetBufferSize says.
template <int kChannels, Fourth kFourth = Fourth::filtered, class T>
void filterWienerChannels(Image<const T> windows, Image<const T> src, Image<T> dst, Size size, Size mask,
                          const float* noise, void* buffer) {
  constexpr std::ptrdiff_t kMostExact = 33025;  // bytes under the mask whose squares have a sum of 31 bits
  if (sizeof(T) == 1 && mask.width * mask.height <= kMostExact)
    WienerChannels<kChannels, T, s32>{windows, size, mask, noise}.template filter<kFourth>(src, dst, buffer);
  else
    WienerChannels<kChannels, T, float>{windows, size, mask, noise}.template filter<kFourth>(src, dst,
                                                                                             buffer);
}

}  // namespace zep::ZEP_VARIANT
