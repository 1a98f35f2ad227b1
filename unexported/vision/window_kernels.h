// Row and column filters of three and five pixels that no export reaches: the other kernels of the frame that
// makes the means of window_means.h, and those means with every border.
#pragma once

#include "filters/filter.h"
#include "vision/window_means.h"

namespace zep::ZEP_VARIANT {

// ---- Kernels for filterRow(). Those with one order of additions have it in all rows.

// The pixels before minus the pixels behind.
struct SlopeOfThree {
  static constexpr int kTaps = 3;
  template <Stretch>
  ZEP_INLINE static auto of(auto pixel) {
    return pixel(0) - pixel(2);
  }
};
struct SlopeOfFive {
  static constexpr int kTaps = 5;
  template <Stretch>
  ZEP_INLINE static auto of(auto pixel) {
    return multiplyAdd(pixel(1) - pixel(3), 2, pixel(0) - pixel(4));
  }
};
struct OppositeSlope {
  static constexpr int kTaps = 3;
  template <Stretch>
  ZEP_INLINE static auto of(auto pixel) {
    return pixel(2) - pixel(0);
  }
};

// 1 -2 1, and the same with gaps
struct CurvatureOfThree {
  static constexpr int kTaps = 3;
  template <Stretch>
  ZEP_INLINE static auto of(auto pixel) {
    return (pixel(0) + pixel(2)) - (pixel(1) + pixel(1));
  }
};
struct CurvatureOfFive {
  static constexpr int kTaps = 5;
  template <Stretch kStretch>
  ZEP_INLINE static auto of(auto pixel) {
    if constexpr (kStretch == Stretch::longRow)
      return (pixel(0) + pixel(4)) - (pixel(2) + pixel(2));
    else
      return multiplyAdd(pixel(2), -2, pixel(0)) + pixel(4);
  }
};

// 1 2 1, 1 4 6 4 1 and 3 10 3
struct BinomialOfThree {
  static constexpr int kTaps = 3;
  template <Stretch>
  ZEP_INLINE static auto of(auto pixel) {
    return (pixel(0) + pixel(2)) + (pixel(1) + pixel(1));
  }
};
struct BinomialOfFive {
  static constexpr int kTaps = 5;
  template <Stretch kStretch>
  ZEP_INLINE static auto of(auto pixel) {
    if constexpr (kStretch == Stretch::longRow)
      return ((pixel(0) + pixel(4)) + pixel(2) * 6) + (pixel(1) + pixel(3)) * 4;
    const auto outer = multiplyAdd(pixel(1) + pixel(3), 4, pixel(0));
    if constexpr (kStretch == Stretch::middle || kVariant < 4)
      return multiplyAdd(pixel(2), 6, outer) + pixel(4);
    else
      return outer + multiplyAdd(pixel(2), 6, pixel(4));
  }
};
struct Scharr {
  static constexpr int kTaps = 3;
  template <Stretch>
  ZEP_INLINE static auto of(auto pixel) {
    return (pixel(0) + pixel(2)) * 3 + pixel(1) * 10;
  }
};

// ---- Columns: what becomes of the rows around one, which are row(0), row(1) and so on

// dst = kernel(rows)
template <class Kernel>
void filterColumns(const float* const* rows, float* dst, std::ptrdiff_t width, Kernel kernel) {
  mapRow(dst, width, [=](auto at) { return kernel([=](int k) { return at(rows[k]); }); });
}

// The rows below minus the rows above.
struct ColumnSlopeOfThree {
  ZEP_INLINE auto operator()(auto row) const { return row(2) - row(0); }
};
struct ColumnSlopeOfFive {
  ZEP_INLINE auto operator()(auto row) const { return multiplyAdd(row(3) - row(1), 2, row(4) - row(0)); }
};
struct ColumnCurvatureOfFive {
  ZEP_INLINE auto operator()(auto row) const { return multiplyAdd(row(2), -2, row(0) + row(4)); }
};

// 2 0 2; 0 -8 0; 2 0 2, from the sums of the neighbours in the rows above and below, and the row itself.
struct Laplace {
  ZEP_INLINE auto operator()(auto row) const { return multiplyAdd(row(0) + row(2), 2, row(1) * -8); }
};
struct SumOfNeighbours {
  static constexpr int kTaps = 3;
  template <Stretch>
  ZEP_INLINE static auto of(auto pixel) {
    return pixel(0) + pixel(2);
  }
};

// dst += 1 4 6 4 1. Whole vectors of an aligned row are added in another order than all else.
inline void addBinomialOfFive(const float* const* rows, float* dst, std::ptrdiff_t width) {
  constexpr int kTogether = kVariant < 3 ? 4 : 8;
  const bool isAligned = reinterpret_cast<std::uintptr_t>(dst) % (4 * kTogether) == 0;
  const std::ptrdiff_t end = isAligned ? width / kTogether * kTogether : 0;
  mapRow(dst, end, [=](auto at) {
    const auto inner = at(rows[1]) + at(rows[3]), middle = at(rows[2]);
    if constexpr (kVariant < 4)
      return ((at(rows[0]) + at(rows[4])) + (middle * 6 + inner * 4)) + at(dst);
    else
      return (fma(inner, 4, at(rows[0])) + fma(middle, 6, at(rows[4]))) + at(dst);
  });
  mapRow(dst + end, width - end, [=](auto at) {
    const auto row = [=](int k) { return at(rows[k] + end); };
    const auto inner = row(1) + row(3), middle = row(2), before = at(dst + end);
    if constexpr (kVariant < 4)
      return (((middle * 6 + row(0)) + inner * 4) + row(4)) + before;
    else
      return fma(inner, 4, row(4) + before) + fma(middle, 6, row(0));
  });
}

// ---- Means with a border

template <int kTaps>
void filterMeans(const BorderedImage<float>& src, Image<float> dst, Workspace work) {
  constexpr std::ptrdiff_t kReach = kTaps / 2;
  const auto [width, height] = src.size;
  float* const framed = work.take<float>(width + 2 * kReach, alignof(float));
  const float sumOfBorder = kTaps * src.value;

  const auto sumRow = [&, width = width](std::ptrdiff_t y, float* sums) {
    if (src.rows(y) == kNoPixel) return repeatPixel(sums, width, &sumOfBorder);
    src.copyRow(framed, -kReach, y, width + 2 * kReach);
    filterRow<SumOf<kTaps>>(framed + kReach, sums, width);
    if (kTaps == 3 || width <= 10 || src.columns.end == width) return;
    // In a row that goes on in memory, one of the last sums has an order of its own.
    const float* const last = framed + kReach + width - 1;
    if (src.columns.border == Border::mirror)
      sums[width - 2] = ((last[-3] + last[-1]) + last[1]) + (last[-2] + last[0]);
    else if (src.columns.border != Border::replicate)
      sums[width - 1] = ((last[-2] + last[1]) + last[0]) + (last[-1] + last[2]);
  };
  const float* window[kTaps] = {};
  slideRows(height, kTaps, work.takeImage<float>({width, kTaps}), window, src.rows, sumRow,
            [&, width = width, height = height](std::ptrdiff_t y, const float* const* rows) {
              const auto meanOf = [=](std::ptrdiff_t first, std::ptrdiff_t end, auto mean) {
                mapRow(dst.row(y) + first, end - first,
                       [=](auto at) { return mean([=](int k) { return at(rows[k] + first); }); });
              };
              withMeans<kTaps>(width, placeOf(y, height), meanOf);
            });
}

// With the buffer of zepiEigenValsVecsGetBufferSize_32f_C1R. dst may be the source, but for a mirrored
// border.
inline ZepStatus zepiFilterBoxMeanBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                                 ZepRoiSize roiSize, ZepMaskSize maskSize,
                                                 ZepBorderType borderType, float borderValue, u8* pBuffer) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst, pBuffer)) return error;
  if (srcStep < s64{4} * roiSize.width || dstStep < s64{4} * roiSize.width) return zepStsStepErr;
  if (srcStep % 4 || dstStep % 4) return zepStsNotEvenStepErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  if (maskSize != zepMask3x3 && maskSize != zepMask5x5) return zepStsMaskSizeErr;
  const std::ptrdiff_t taps = maskSize == zepMask3x3 ? 3 : 5;
  const BorderedImage<float> src({pSrc, srcStep}, roiSize, borderType, reachOf({taps, taps}), borderValue);
  const auto filter = taps == 3 ? filterMeans<3> : filterMeans<5>;
  filter(src, {pDst, dstStep}, Workspace(pBuffer));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
