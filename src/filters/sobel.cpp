// The Sobel derivative of 8u images, and the length of the gradient of 8u, 16u and 32f images.
#include "core/floating_point.h"
#include "filters/derivative_sums.h"
#include "filters/neighbours.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- 8u and 16u: the sums are exact in any order

// filterNeighbours() for windows of 5 x 5 pixels: ofRow gets five pixels of a row, ofRows five such rows.
template <class L, class S, class D, class OfRow, class OfRows>
class WindowFilter {
 public:
  static void filter(const BorderedImage<S>& src, Image<D> dst, OfRow ofRow, OfRows ofRows) {
    const WindowFilter filter{src, ofRow, ofRows};
    for (std::ptrdiff_t y = 0; y < src.size.height; y += kRows)
      filter.filterRows(y, smallest(kRows, src.size.height - y), dst.from(0, y));
  }

  const BorderedImage<S>& src;
  const OfRow ofRow;
  const OfRows ofRows;

 private:
  static constexpr int N = kSideBySide<L, S>, kRows = 16;

  // One column of vectors after the other. Where windows need a border, they are copied with it.
  void filterRows(std::ptrdiff_t y, std::ptrdiff_t height, Image<D> dst) const {
    const std::ptrdiff_t width = src.size.width;
    const S* rows[kRows + 4];  // null: a row of a constant border
    for (std::ptrdiff_t i = 0; i < height + 4; ++i) {
      const std::ptrdiff_t place = src.rows(y + i - 2);
      rows[i] = place == kNoPixel ? nullptr : src.image.row(place);
    }
    S copies[kRows + 4][N + 4];
    const S* windows[kRows + 4];
    const auto filterFrom = [&](std::ptrdiff_t x, auto at) {
      const std::ptrdiff_t n = smallest(N, width);
      const bool isInside = src.columns.has(x - 2) && src.columns.has(x + n + 1) && n == N;
      for (std::ptrdiff_t i = 0; i < height + 4; ++i) {
        windows[i] = rows[i] + x - 2;
        if (isInside && rows[i]) continue;
        src.copyRow(copies[i], x - 2, y + i - 2, n + 4);
        windows[i] = copies[i];
      }
      filterColumn(at, windows, height, dst.from(x, 0));
    };
    if (width < N) return filterFrom(0, Rest<N>{0, int(width)});
    for (std::ptrdiff_t x = 0; x < width - N; x += N) filterFrom(x, Whole<N>{});
    filterFrom(width - N, Whole<N>{});
  }

  template <class At>
  [[gnu::flatten]] void filterColumn(At at, const S* const* windows, std::ptrdiff_t height,
                                     Image<D> dst) const {
    const auto read = [&](std::ptrdiff_t i) {
      return ofTaps<5>(ofRow, [p = windows[i]](std::ptrdiff_t k) { return convert<L>(load<N>(p + k)); });
    };
    auto first = read(0), second = read(1), third = read(2), fourth = read(3);
    for (std::ptrdiff_t y = 0; y < height; ++y) {
      const auto fifth = read(y + 4);
      at.put(dst.row(y), ofRows(first, second, third, fourth, fifth));
      first = second;
      second = third;
      third = fourth;
      fourth = fifth;
    }
  }
};

template <class V>
static V smooth(V a, V m, V b) {
  return (a + m) + (m + b);
}
template <class V>
static V smooth(V a, V b, V m, V d, V e) {
  return 4 * (b + m + d) + (a + e) + (m + m);
}
template <class V>
static V change(V a, V, V b) {
  return a - b;
}
template <class V>
static V change(V a, V b, V, V d, V e) {
  const V inner = b - d;
  return (a - e) + (inner + inner);
}

// What the derivatives along x and y need of a row.
template <class V>
struct Slope {
  V change, smoothed;
};

template <class L, class S, class D, class OfRow, class OfRows>
static void filterWindows(const BorderedImage<S>& src, Image<D> dst, OfRow ofRow, OfRows ofRows) {
  if (src.reach.left == 1)
    filterNeighbours<L>(src, dst, ofRow,
                        [=](auto above, auto here, auto below) { return ofRows(above, here, below); });
  else
    WindowFilter<L, S, D, OfRow, OfRows>::filter(src, dst, ofRow, ofRows);
}

// norm(x, y) makes a result of both derivatives. L: lanes for the sums.
template <class L, class S, class D, class Norm>
static void filterGradients(const BorderedImage<S>& src, Image<D> dst, Norm norm) {
  filterWindows<L>(
      src, dst,
      [](auto... pixels) {
        return Slope{change(pixels...), smooth(pixels...)};
      },
      [=](auto... rows) { return norm(smooth(rows.change...), change(rows.smoothed...)); });
}

// ---- 32f

template <int K, class Norm>
class FloatGradients {
 public:
  static void filter(const BorderedImage<float>& src, Image<float> dst, Workspace work, Norm norm) {
    const bool isSmall = smallest(src.size.width, src.size.height) < (K == 3 ? 4 : 8);
    filterPieces(src, dst, isSmall ? Cut::none : Cut::border, work, [=](const Piece<float, float>& piece) {
      for (std::ptrdiff_t y = 0; y < piece.size.height; ++y) filterRow(piece, y, norm);
    });
  }

 private:
  using enum SumOrder;
  static constexpr int N = kLanes<float>, kColumns = 256;  // that are done at a time, in the cache

  // The orders of the sums along y, which come first, and along x.
  static constexpr SumOrder kSmoothY = kVariant < 2 ? classic : kVariant == 2 || K == 5 ? usual : pairs;
  static constexpr SumOrder kSmoothX = kVariant < 2 ? small : kSmoothY;
  static constexpr SumOrder kChangeY = kVariant < 2 ? trail : usual;
  static constexpr SumOrder kChangeX = kVariant < 2 ? lead : usual;

  template <class F>
  static void eachVector(std::ptrdiff_t n, F f) {
    if (n < N) return f(Rest<N>{0, int(n)});
    for (std::ptrdiff_t i = 0; i < n - N; i += N) f(Whole<N>{i});
    f(Whole<N>{n - N});
  }

  static void filterRow(const Piece<float, float>& piece, std::ptrdiff_t y, Norm norm) {
    // In variants 4 and 5, as many columns at the left smooth along x in another order.
    constexpr std::ptrdiff_t kBlock = kVariant >= 5 ? 16 : 8;
    const std::ptrdiff_t width = piece.size.width;
    const std::ptrdiff_t split = kVariant >= 4 && K == 3 ? kBlock * (width / kBlock - 1) : 0;

    float smoothed[kColumns + K - 1], changes[kColumns + K - 1];
    for (std::ptrdiff_t x = 0; x < width; x += kColumns) {
      const std::ptrdiff_t n = smallest(kColumns, width - x);
      const Image<const float> window = piece.src.from(x, y);
      const auto alongY = [&]<SumOrder kSmooth, SumOrder kChange>(auto at) {
        const auto pixels = [&](std::ptrdiff_t i) { return at(window.row(i)); };
        at.put(smoothed, ofTaps<K>(kAlongY<Derivative::sobelX, kSmooth>, pixels));
        at.put(changes, ofTaps<K>(kAlongY<Derivative::sobelY, kChange>, pixels));
      };
      eachVector(n + K - 1, [&](auto at) { alongY.template operator()<kSmoothY, kChangeY>(at); });
      if constexpr (kVariant < 2)  // the first columns have orders of their own
        if (x == 0)
          alongY.template operator()<K == 3 ? SumOrder::split : kSmoothY, lead>(Rest<N>{0, 2 - kVariant});

      const auto alongX = [&]<SumOrder kSmooth>(std::ptrdiff_t from, std::ptrdiff_t end) {
        float* const to = piece.dst.row(y) + x;
        if (from < end)
          eachVector(end - from, [&](auto at) {
            const auto taps = [&](const float* sums) {
              return [=](std::ptrdiff_t i) { return at(sums + from + i); };
            };
            at.put(to + from, norm(ofTaps<K>(kAlongX<Derivative::sobelX, kChangeX>, taps(smoothed)),
                                   ofTaps<K>(kAlongX<Derivative::sobelY, kSmooth>, taps(changes))));
          });
      };
      const std::ptrdiff_t splitHere = split < x ? 0 : smallest(split - x, n);
      alongX.template operator()<SumOrder::split>(0, splitHere);
      alongX.template operator()<kSmoothX>(splitHere, n);
    }
  }
};

// ---- The length of the gradient

struct SumOfParts {
  template <class V>
  V operator()(V x, V y) const {
    return abs(x) + abs(y);
  }
};

struct RootOfSquares {
  template <int N>
  Vec<float, N> operator()(Vec<float, N> x, Vec<float, N> y) const {
    return sqrt(multiplyAdd(x, x, y * y));
  }
  // Rounded to the nearest, however the thread rounds: the root may be one too small, which its square shows.
  template <int N>
  Vec<s16, N> operator()(Vec<s16, N> x, Vec<s16, N> y) const {
    if constexpr (!x.kWhole) {
      return join((*this)(lower(x), lower(y)), (*this)(upper(x), upper(y)));
    } else {
      const auto length = [](auto xy) {
        const auto squares = multiplyAddPairs(xy, xy);
        const auto root = truncate(sqrt(convert<float>(squares)));
        return root + select(squares - root > multiplyAddPairs(as<s16>(root), as<s16>(root)), 1, 0);
      };
      return packBlocks<s16>(length(zipLowerOfBlocks(x, y)), length(zipUpperOfBlocks(x, y)));
    }
  }
};

template <class Norm>
static void filterBy(Norm norm, const BorderedImage<u8>& src, Image<s16> dst, u8*) {
  filterGradients<s16>(src, dst, norm);
}
template <class Norm>
static void filterBy(Norm norm, const BorderedImage<u16>& src, Image<float> dst, u8*) {
  filterGradients<float>(src, dst, norm);
}
template <class Norm>
static void filterBy(Norm norm, const BorderedImage<float>& src, Image<float> dst, u8* buffer) {
  if (src.reach.left == 1)
    FloatGradients<3, Norm>::filter(src, dst, Workspace(buffer), norm);
  else
    FloatGradients<5, Norm>::filter(src, dst, Workspace(buffer), norm);
}

static bool isMask(ZepMaskSize mask) { return mask == zepMask3x3 || mask == zepMask5x5; }
static Reach reachOf(ZepMaskSize mask) { return mask == zepMask3x3 ? reachOf({3, 3}) : reachOf({5, 5}); }

template <class S, class D>
static ZepStatus filterSobel(const S* pSrc, int srcStep, D* pDst, int dstStep, ZepRoiSize roiSize,
                             ZepMaskSize mask, ZepNormType normType, ZepBorderType borderType, S borderValue,
                             u8* pBuffer) {
  if (!pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (srcStep % int(sizeof(S)) || dstStep % int(sizeof(D))) return zepStsNotEvenStepErr;
  if (!isMask(mask)) return zepStsMaskSizeErr;
  if (normType != zepNormL1 && normType != zepNormL2) return zepStsBadArgErr;
  if (!isBorderType<Border::replicate, Border::constant>(borderType)) return zepStsBorderErr;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;

  const BorderedImage<S> src({pSrc, srcStep}, roiSize, borderType, reachOf(mask), borderValue);
  const Image<D> dst{pDst, dstStep};
  if (normType == zepNormL1) {
    filterBy(SumOfParts(), src, dst, pBuffer);
  } else {
    const NoTraps environment;
    filterBy(RootOfSquares(), src, dst, pBuffer);
  }
  return zepStsNoErr;
}

ZepStatus zepiFilterSobel_8u16s_C1R(const u8* pSrc, int srcStep, s16* pDst, int dstStep, ZepRoiSize roiSize,
                                    ZepMaskSize mask, ZepNormType normType, ZepBorderType borderType,
                                    u8 borderValue, u8* pBuffer) {
  return filterSobel(pSrc, srcStep, pDst, dstStep, roiSize, mask, normType, borderType, borderValue, pBuffer);
}
ZepStatus zepiFilterSobel_16u32f_C1R(const u16* pSrc, int srcStep, float* pDst, int dstStep,
                                     ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                     ZepBorderType borderType, u16 borderValue, u8* pBuffer) {
  return filterSobel(pSrc, srcStep, pDst, dstStep, roiSize, mask, normType, borderType, borderValue, pBuffer);
}
ZepStatus zepiFilterSobel_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                  ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                  ZepBorderType borderType, float borderValue, u8* pBuffer) {
  return filterSobel(pSrc, srcStep, pDst, dstStep, roiSize, mask, normType, borderType, borderValue, pBuffer);
}

ZepStatus zepiFilterSobelGetBufferSize(ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                       ZepDataType srcDataType, ZepDataType dstDataType, int numChannels,
                                       int32_t* pBufferSize) {
  if (!isMask(mask)) return zepStsMaskSizeErr;
  if (normType != zepNormL1 && normType != zepNormL2) return zepStsBadArgErr;
  const bool fromBytes = srcDataType == zepType8u && dstDataType == zepType16s;
  const bool fromShorts = srcDataType == zepType16u || srcDataType == zepType16s;
  if (!fromBytes && (dstDataType != zepType32f || (!fromShorts && srcDataType != zepType32f)))
    return zepStsDataTypeErr;
  if (numChannels != 1) return zepStsNumChannelsErr;
  if (const ZepStatus error = checkImages(roiSize, pBufferSize)) return error;

  // Two rows of results, and a strip of the image with its border.
  const int srcPixel = fromBytes ? 1 : fromShorts ? 2 : 4, dstPixel = fromBytes ? 2 : 4;
  const int around = mask == zepMask3x3 ? 2 : 4, least = mask == zepMask3x3 ? 4 : 8;
  const bool isWide = roiSize.width > roiSize.height;
  const Bytes longer = isWide ? roiSize.width : roiSize.height,
              shorter = isWide ? roiSize.height : roiSize.width;
  const Bytes strip = shorter < least ? shorter + around : mask == zepMask3x3 ? 3 : 6;
  return reportSize(2 * Bytes(roiSize.width) * dstPixel + (longer + around) * strip * srcPixel, pBufferSize);
}

// ---- The derivative

ZepStatus zepiFilterSobelVertBorder_8u16s_C1R(const u8* pSrc, int srcStep, s16* pDst, int dstStep,
                                              ZepRoiSize roiSize, ZepMaskSize maskSize,
                                              ZepBorderType borderType, u8 borderValue, u8* pBuffer) {
  if (!pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (dstStep % 2) return zepStsNotEvenStepErr;
  if (!isMask(maskSize)) return zepStsMaskSizeErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  const BorderedImage<u8> src({pSrc, srcStep}, roiSize, borderType, reachOf(maskSize), borderValue);
  filterWindows<s16>(
      src, Image<s16>{pDst, dstStep}, [](auto... pixels) { return change(pixels...); },
      [](auto... rows) { return smooth(rows...); });
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
