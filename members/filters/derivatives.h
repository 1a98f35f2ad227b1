// Derivatives of float images that no export gives: the Prewitt filters and the second derivatives. The order
// of additions is that of derivatives.cpp in variants 0 to 3: one for pixels whose windows need a border,
// from variant 1 on another one for those inside.
#pragma once

#include "filters/derivative_sums.h"
#include "filters/filter.h"

namespace zep::ZEP_VARIANT {

// ---- The steps along each axis, as derivative_sums.h has them for the first derivatives

struct PrewittX {  // left minus right
  static constexpr int kTaps = 3;
  template <SumOrder>
  static constexpr auto alongX = [](auto a, auto, auto b) { return a - b; };
  template <SumOrder>
  static constexpr auto alongY = [](auto a, auto m, auto b) { return (a + m) + b; };
};
struct PrewittY {  // below minus above
  static constexpr int kTaps = 3;
  template <SumOrder>
  static constexpr auto alongX = [](auto a, auto m, auto b) { return (a + m) + b; };
  template <SumOrder>
  static constexpr auto alongY = [](auto a, auto, auto b) { return b - a; };
};

// 1 -2 1, or 1 0 -2 0 1
template <SumOrder kOrder, class V>
V curvature(V a, V m, V b) {
  return kOrder == SumOrder::classic ? (a - 2 * m) + b : (a + b) - 2 * m;
}
template <SumOrder kOrder, class V>
V curvature(V a, V, V m, V, V e) {
  return curvature<kOrder>(a, m, e);
}

template <int K>
struct SecondX {
  static constexpr int kTaps = K;
  template <SumOrder kOrder>
  static constexpr auto alongX = [](auto... taps) { return curvature<kOrder>(taps...); };
  template <SumOrder kOrder>
  static constexpr auto alongY = kAlongY<Derivative::sobelX, kOrder>;
};
template <int K>
struct SecondY {
  static constexpr int kTaps = K;
  template <SumOrder kOrder>
  static constexpr auto alongX = kAlongX<Derivative::sobelY, kOrder>;
  template <SumOrder>
  static constexpr auto alongY = [](auto... taps) { return curvature<SumOrder::usual>(taps...); };
};

// ---- The filter. dst may be the source. The buffer has room for kTaps rows with their border.

template <class Steps>
void filterDerivative(const BorderedImage<float>& src, Image<float> dst, Workspace work) {
  constexpr int K = Steps::kTaps;
  constexpr std::ptrdiff_t kReach = K / 2;
  const auto [width, height] = src.size;
  const auto [left, top, right, bottom] = borderOf(src);
  const bool isAllInMemory = !left && !top && !right && !bottom, isInPlace = src.image.first == dst.first;
  const bool hasInside =
      kVariant >= 1 && src.image.step >= 16 && (isAllInMemory || smallest(width, height) >= 2 * kReach);

  const auto makeResults = [=]<SumOrder kOrder, bool kXFirst>(const float* const* rows, float* to,
                                                              std::ptrdiff_t x, std::ptrdiff_t end) {
    if (x >= end) return;
    mapRow(to + x, end - x, [=](auto at) {
      const auto tap = [=](std::ptrdiff_t i, std::ptrdiff_t j) { return at(rows[j] + x + i); };
      if constexpr (kXFirst)
        return ofTaps<K>(Steps::template alongY<kOrder>, [=](std::ptrdiff_t j) {
          return ofTaps<K>(Steps::template alongX<kOrder>, [=](std::ptrdiff_t i) { return tap(i, j); });
        });
      else
        return ofTaps<K>(Steps::template alongX<kOrder>, [=](std::ptrdiff_t i) {
          return ofTaps<K>(Steps::template alongY<kOrder>, [=](std::ptrdiff_t j) { return tap(i, j); });
        });
    });
  };

  const float* window[K] = {};
  slideRows(
      height, K, work.takeImage<float>({width + 2 * kReach, K}), window, src.rows,
      [&, width = width](std::ptrdiff_t y, float* to) { src.copyRow(to, -kReach, y, width + 2 * kReach); },
      [&, width = width, height = height, left = left, top = top, right = right, bottom = bottom](
          std::ptrdiff_t y, const float* const* rows) {
        const bool isInside = hasInside && y >= top && y < height - bottom;
        const std::ptrdiff_t first = isInside ? left : width, end = isInside ? width - right : width;
        const auto make = [&]<SumOrder kOrder, bool kXFirst>(std::ptrdiff_t x, std::ptrdiff_t to) {
          makeResults.template operator()<kOrder, kXFirst>(rows, dst.row(y), x, to);
        };
        make.template operator()<SumOrder::classic, true>(0, first);
        make.template operator()<SumOrder::classic, true>(end, width);
        if (isInPlace)
          make.template operator()<SumOrder::usual, true>(first, end);
        else
          make.template operator()<SumOrder::usual, false>(first, end);
      });
}

}  // namespace zep::ZEP_VARIANT
