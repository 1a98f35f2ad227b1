// Row and column filters of three and five pixels that no export reaches: more kernels for the frame of
// window_means.h, more kinds of border, and images filtered by any kernel for rows with any for columns.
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

// From the sums of the neighbours in the rows above and below, and the row itself: see filterLaplace().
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

// ---- Rows with a border

// Kinds of border that only rows have: the row begins again, or is mirrored together with its edge.
inline constexpr Border kPeriodic{2}, kMirrorWithEdge{4};

// results = kernel(row y of the image). `framed` has room for the row and its border.
template <class Kernel>
void filterBorderedRow(const BorderedImage<float>& src, std::ptrdiff_t y, float* framed, float* results) {
  constexpr std::ptrdiff_t kReach = Kernel::kTaps / 2;
  const std::ptrdiff_t width = src.size.width;
  const Border border = src.columns.border;
  const bool beginsInMemory = src.columns.first != 0, endsInMemory = src.columns.end != width;
  float* const row = framed + kReach;
  src.copyRow(framed, -kReach, y, width + 2 * kReach);
  if (border == kPeriodic || border == kMirrorWithEdge)
    for (std::ptrdiff_t i = 0; i < kReach; ++i) {
      const float first = row[i], last = row[width - 1 - i];
      if (!beginsInMemory) row[-1 - i] = border == kPeriodic ? last : first;
      if (!endsInMemory) row[width + i] = border == kPeriodic ? first : last;
    }
  filterRow<Kernel>(row, results, width);

  // Near the end of long rows, some results follow rules of their own.
  if constexpr (std::is_same_v<Kernel, SumOf<5>>) {
    const float* const last = row + width - 1;
    const bool isConstant = border == Border::constant || border == Border{};  // no kind: all is in memory
    if (width > 10 && endsInMemory && border == Border::mirror)
      results[width - 2] = ((last[-3] + last[-1]) + last[1]) + (last[-2] + last[0]);
    if (width > 10 && (endsInMemory ? isConstant : border == kMirrorWithEdge))
      results[width - 1] = ((last[-2] + last[1]) + last[0]) + (last[-1] + last[2]);
  }
  constexpr bool kIsOpposite = std::is_same_v<Kernel, OppositeSlope>;
  if constexpr (kIsOpposite || std::is_same_v<Kernel, SlopeOfThree>)  // 0 between two infinite pixels too
    if ((width > 20 || kIsOpposite) && !endsInMemory && border == Border::mirror) results[width - 1] = 0;
}

// ---- Images: first rows, then columns

// For every row y of the image, calls use(y, rows): kRows rows of the kernel's results around it.
template <class Kernel, int kRows, class Use>
void slideFilteredRows(const BorderedImage<float>& src, Workspace work, Use use) {
  const auto [width, height] = src.size;
  float* const framed = work.take<float>(width + Kernel::kTaps - 1, alignof(float));
  const float ones[] = {1, 1, 1, 1, 1};
  float ofBorder;  // what the kernel makes of a constant border
  filterRow<Kernel>(ones + 2, &ofBorder, 1);
  ofBorder *= src.value;

  const float* window[kRows] = {};
  slideRows(
      height, kRows, work.takeImage<float>({width, kRows}), window, src.rows,
      [&, width = width](std::ptrdiff_t y, float* results) {
        if (src.rows(y) == kNoPixel)
          repeatPixel(results, width, &ofBorder);
        else
          filterBorderedRow<Kernel>(src, y, framed, results);
      },
      use);
}

template <int kTaps>
void filterMeans(const BorderedImage<float>& src, Image<float> dst, Workspace work) {
  const auto [width, height] = src.size;
  slideFilteredRows<SumOf<kTaps>, kTaps>(
      src, work, [=, width = width, height = height](std::ptrdiff_t y, const float* const* rows) {
        const auto meanOf = [=](std::ptrdiff_t first, std::ptrdiff_t end, auto mean) {
          mapRow(dst.row(y) + first, end - first,
                 [=](auto at) { return mean([=](int k) { return at(rows[k] + first); }); });
        };
        withMeans<kTaps>(width, placeOf(y, height), meanOf);
      });
}

// 2 0 2; 0 -8 0; 2 0 2
inline void filterLaplace(const BorderedImage<float>& src, Image<float> dst, Workspace work) {
  slideFilteredRows<SumOfNeighbours, 3>(src, work, [&](std::ptrdiff_t y, const float* const* rows) {
    const float* const window[] = {rows[0], src.image.row(y), rows[2]};
    filterColumns(window, dst.row(y), src.size.width, Laplace{});
  });
}

// With the buffer of zepiEigenValsVecsGetBufferSize_32f_C1R. dst may be the source.
inline ZepStatus zepiFilterBoxMeanBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                                 ZepRoiSize roiSize, ZepMaskSize maskSize,
                                                 ZepBorderType borderType, float borderValue, u8* pBuffer) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst, pBuffer)) return error;
  if (srcStep < s64{4} * roiSize.width || dstStep < s64{4} * roiSize.width) return zepStsStepErr;
  if (srcStep % 4 || dstStep % 4) return zepStsNotEvenStepErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  if (!isMask(maskSize)) return zepStsMaskSizeErr;
  const BorderedImage<float> src({pSrc, srcStep}, roiSize, borderType, reachOf(maskSize), borderValue);
  const auto filter = maskSize == zepMask3x3 ? filterMeans<3> : filterMeans<5>;
  filter(src, {pDst, dstStep}, Workspace(pBuffer));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
