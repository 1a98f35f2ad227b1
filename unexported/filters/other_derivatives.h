// Derivatives of float images that no export gives: the Prewitt filters and the second derivatives. The order
// of additions is that of derivatives.cpp in variants 0 to 3: one for pixels whose windows need a border,
// from variant 1 on another one for those inside.
#pragma once

#include "filters/derivative_sums.h"
#include "filters/derivatives.h"
#include "filters/filter.h"
#include "filters/row_taps.h"

namespace zep::ZEP_VARIANT {

// ---- The steps along each axis, as derivative_sums.h has them for the first derivatives

struct PrewittX {  // left minus right
  static constexpr int kTaps = 3;
  // The order has no name here because it changes nothing: both kinds of pixels get the same
  // additions.
  template <TapOrder>
  static constexpr auto alongX = [](auto a, auto, auto b) { return a - b; };
  template <TapOrder>
  static constexpr auto alongY = [](auto a, auto m, auto b) { return (a + m) + b; };
};
struct PrewittY {  // below minus above
  static constexpr int kTaps = 3;
  template <TapOrder>
  static constexpr auto alongX = [](auto a, auto m, auto b) { return (a + m) + b; };
  template <TapOrder>
  static constexpr auto alongY = [](auto a, auto, auto b) { return b - a; };
};

// 1 -2 1, or 1 0 -2 0 1
template <TapOrder kOrder, class V>
V curvature(V a, V m, V b) {
  // Both orders round differently. For a = 1, m = 2^23 and b = 2^24 the classic one gives (1 -
  // 2^24) + 2^24 = 1; the other one loses the 1 in a + b and gives 0.
  return kOrder == TapOrder::classic ? (a - 2 * m) + b : (a + b) - 2 * m;
}
template <TapOrder kOrder, class V>
V curvature(V a, V, V m, V, V e) {
  // The second and the fourth tap have no weight, so even a NaN there leaves the result alone.
  return curvature<kOrder>(a, m, e);
}

template <int K>
struct SecondX {
  static constexpr int kTaps = K;
  // The number of taps picks the curvature() of three or of five.
  template <TapOrder kOrder>
  static constexpr auto alongX = [](auto... taps) { return curvature<kOrder>(taps...); };
  template <TapOrder kOrder>
  static constexpr auto alongY = kAlongY<Derivative::sobelX, kOrder>;
};
template <int K>
struct SecondY {
  static constexpr int kTaps = K;
  template <TapOrder kOrder>
  static constexpr auto alongX = kAlongX<Derivative::sobelY, kOrder>;
  // Unlike SecondX, this keeps the usual order for pixels near a border too.
  template <TapOrder>
  static constexpr auto alongY = [](auto... taps) { return curvature<TapOrder::usual>(taps...); };
};

// ---- The filter. dst may be the source. The buffer has room for kTaps rows with their border.

template <class Steps>
void filterDerivative(const BorderedImage<float>& src, Image<float> dst, Workspace work) {
  constexpr int K = Steps::kTaps;
  constexpr std::ptrdiff_t kReach = K / 2;
  const auto [width, height] = src.size;
  const auto [left, top, right, bottom] = borderOf(src);
  const bool isAllInMemory = !left && !top && !right && !bottom, isInPlace = src.image.first == dst.first;
  // Without an inside, all pixels get the classic order. That holds for variant 0, for steps below
  // 16 bytes, and for images with a border that are too small: with five taps, one that is 3
  // pixels wide, as 3 < 4.
  const bool hasInside =
      kVariant >= 1 && src.image.step >= 16 && (isAllInMemory || smallest(width, height) >= 2 * kReach);

  // Makes the results from x up to end. kXFirst reduces each row of the window to one number and
  // then joins these; otherwise the columns come first. In floats this too can change the last
  // bits.
  const auto makeResults = [=]<TapOrder kOrder, bool kXFirst>(const float* const* rows, float* to,
                                                              std::ptrdiff_t x, std::ptrdiff_t end) {
    if (x >= end) return;
    mapRow(to + x, end - x, [=](auto at) {
      // The copied rows begin kReach pixels left of the image, so rows[j] + x is already the left
      // end of the window around pixel x: with five taps, x = 0 sees the pixels -2 to 2.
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
        // A row near the top or the bottom has first = end = width: the first call below makes all
        // of it and the other two find nothing to do. In a row inside, the classic order is left
        // to the pixels at its ends.
        const std::ptrdiff_t first = isInside ? left : width, end = isInside ? width - right : width;
        const auto make = [&]<TapOrder kOrder, bool kXFirst>(std::ptrdiff_t x, std::ptrdiff_t to) {
          makeResults.template operator()<kOrder, kXFirst>(rows, dst.row(y), x, to);
        };
        make.template operator()<TapOrder::classic, true>(0, first);
        make.template operator()<TapOrder::classic, true>(end, width);
        if (isInPlace)
          make.template operator()<TapOrder::usual, true>(first, end);
        else
          make.template operator()<TapOrder::usual, false>(first, end);
      });
}

// ---- First derivatives of an image with all sides in memory. In variant 5 the first and the last pixels of
// a row are one sum there, in an order of its own; derivatives.cpp has that of the exported filter.

// Of the pixels around one: at(x, y).
struct ScharrYAtOnce {
  static constexpr auto kFilter = zepiFilterScharrHorizBorder_32f_C1R;
  static constexpr int kTaps = 3;
  ZEP_INLINE static auto sum(auto at) {
    const auto corners = (at(-1, 1) + at(1, 1)) - (at(-1, -1) + at(1, -1));
    // Where each row is 1 more than the one above, the corners give 4 and the middle 2, so the sum
    // is 2 * 10 + 3 * 4 = 32.
    return multiplyAdd(at(0, 1) - at(0, -1), 10, 3 * corners);
  }
};
template <int K>
struct SobelToTheRightAtOnce {
  static constexpr auto kFilter = zepiFilterSobelNegVertBorder_32f_C1R;
  static constexpr int kTaps = K;
  ZEP_INLINE static auto sum(auto at) {
    if constexpr (K == 3) {
      const auto row = [=](int y) { return at(1, y) - at(-1, y); };
      return multiplyAdd(row(0), 2, row(-1) + row(1));
    } else {
      // The weights are 1 4 6 4 1 down times -1 -2 0 2 1 across; the middle column has none and is
      // left out. The terms are added one by one from the smallest weight to the largest, and
      // changing that sequence can change the rounding.
      auto sum = at(2, -2);
      const auto add = [&](int weight, int x, int y) { sum = multiplyAdd(at(x, y), weight, sum); };
      add(1, 2, 2), add(-1, -2, -2), add(-1, -2, 2);
      add(2, 1, -2), add(2, 1, 2), add(-2, -1, -2), add(-2, -1, 2);
      add(4, 2, -1), add(4, 2, 1), add(-4, -2, -1), add(-4, -2, 1);
      add(6, 2, 0), add(-6, -2, 0);
      add(8, 1, -1), add(8, 1, 1), add(-8, -1, -1), add(-8, -1, 1);
      add(12, 1, 0), add(-12, -1, 0);
      return sum;
    }
  }
};

template <class Derivative>
ZepStatus filterAmidImage(Image<const float> src, Image<float> dst, ZepRoiSize size, u8* buffer) {
  constexpr bool kSmall = Derivative::kTaps == 3;
  // The exported filter makes the whole image first; what follows only replaces the ends of its
  // rows. zepMoreAround means that the pixels around the image must be readable, as the sums below
  // read them too.
  const ZepStatus status = Derivative::kFilter(src.first, int(src.step), dst.first, int(dst.step), size,
                                               kSmall ? zepMask3x3 : zepMask5x5, zepMoreAround, 0, buffer);
  const bool isLarge = size.width > (kSmall ? 16 : 20) && size.height > (kSmall ? 1 : 4);
  // In place, the source is already overwritten by now, so the ends cannot be summed again.
  if (status != zepStsNoErr || kVariant < 5 || !isLarge || src.first == dst.first) return status;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    const auto addUp = [=](std::ptrdiff_t first, std::ptrdiff_t n) {
      mapRow(dst.row(y) + first, n, [=](auto at) {
        return Derivative::sum([=](int x, int j) { return at(src.row(y + j) + first + x); });
      });
    };
    // How many floats lie before the next multiple of 64 bytes. For an address 16 bytes behind
    // one, that is -4 % 16 = 12, as the negation is unsigned. A row of 21 pixels then has a head
    // of 12 and a tail of 9 % 8 = 1; the 8 between them keep the result of the exported filter.
    // Each row is measured by itself, since its address may be aligned differently.
    const std::ptrdiff_t toLine = -(reinterpret_cast<std::uintptr_t>(dst.row(y)) / 4) % 16;
    const std::ptrdiff_t head = smallest(size.width, toLine), tail = (size.width - head) % 8;
    addUp(0, head);
    addUp(size.width - tail, tail);
  }
  return status;
}

// ---- The size of the work buffer, for who knows no sources of 16s, or no 5 x 5 pixels

inline ZepStatus zepiFilterDerivBorderGetBufferSizeNo16s(ZepRoiSize roiSize, ZepMaskSize mask,
                                                         ZepDataType srcDataType, ZepDataType dstDataType,
                                                         int numChannels, int32_t* pBufferSize) {
  // This comes before all other checks, and leaves *pBufferSize as it was.
  if (srcDataType == zepType16s) return zepStsDataTypeErr;
  return zepiFilterDerivBorderGetBufferSize(roiSize, mask, srcDataType, dstDataType, numChannels,
                                            pBufferSize);
}
inline ZepStatus zepiFilterDerivBorderGetBufferSize3x3(ZepRoiSize roiSize, ZepMaskSize mask,
                                                       ZepDataType srcDataType, ZepDataType dstDataType,
                                                       int numChannels, int32_t* pBufferSize) {
  // A wrong mask is told first, even if other arguments are wrong too.
  if (mask != zepMask3x3) return zepStsMaskSizeErr;
  return zepiFilterDerivBorderGetBufferSize(roiSize, mask, srcDataType, dstDataType, numChannels,
                                            pBufferSize);
}

}  // namespace zep::ZEP_VARIANT
