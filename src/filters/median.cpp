// Medians: the middle one of all pixels under a window. How it is found depends on the window:
//
//   3 x 3                                   here, in the frame of neighbours.h
//   5 x 5, and others of up to 15 pixels    median_windows.cpp
//   7 x 7, and others up to 19 x 19         median_tiles.cpp
//   larger                                  median_ranks.cpp
//
// All of them compare pixels and move them as they are, so that no variant and no way shows in a result, with
// two exceptions in images of floats: where a window holds a NaN, any of its pixels may come out, and where
// its median is a zero, one of either sign. Doubles, and the pixels of windows with 625 and more, are in the
// order of their bits.
#include "core/floating_point.h"
#include "filters/median_engines.h"
#include "filters/median_order.h"
#include "filters/median_sizes.h"
#include "filters/neighbours.h"
#include "filters/sorted.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- Windows of 3 x 3

template <class V>
static Sorted<V, 3> sortRow(V a, V b, V c) {
  const V low = min(a, b), high = max(a, b);
  return listOf(min(low, c), max(low, min(high, c)), max(high, c));
}

// The medians of the first three and of the last three of four sorted rows. The middle one of nine is the
// middle one of the highest low, the middle middle and the lowest high.
template <class V>
static TwoResults<V> medians(Sorted<V, 3> first, Sorted<V, 3> a, Sorted<V, 3> b, Sorted<V, 3> last) {
  const V low = max(a[0], b[0]), high = min(a[2], b[2]);
  const V lesser = min(a[1], b[1]), greater = max(a[1], b[1]);
  const auto medianWith = [=](Sorted<V, 3> row) {
    const V middle = max(lesser, min(greater, row[1]));
    return sortRow(max(low, row[0]), middle, min(high, row[2]))[1];
  };
  return {medianWith(first), medianWith(last)};
}

// Not inlined: together with the other filters, there are not enough registers for its addresses.
template <class T>
[[gnu::noinline]] static void filter3x3(const BorderedImage<T>& src, Image<T> dst, void* buffer) {
  filterNeighbours<3, T>(
      src, dst,
      [](auto left, auto here, auto right) {
        return sortRow(reordered<Key<T>>(left), reordered<Key<T>>(here), reordered<Key<T>>(right));
      },
      ForTwo{[](auto... rows) {
        const auto [upper, lower] = medians(rows...);
        return TwoResults{reordered<T>(upper), reordered<T>(lower)};
      }},
      buffer);
}

// ---- Any window

// Not inlined: only these masks may need so much of the stack.
template <class T>
[[gnu::noinline]] static void filterLargeWindows(const MedianRows<T>& wanted, MedianMemory memory) {
  alignas(64) char ownMemory[0x10000];
  if (memory.bytes < std::ptrdiff_t(sizeof(ownMemory))) memory = {ownMemory, sizeof(ownMemory)};
  if (!findMediansOfTiles(wanted, memory)) findMediansByRank(wanted, memory);
}

// bytes: how many the buffer has
template <class T>
static void filterMedian(const BorderedImage<T>& src, Image<T> dst, Size mask, bool inPlace, void* buffer,
                         std::ptrdiff_t bytes) {
  if (mask.width == 1 && mask.height == 1) return inPlace ? void() : copyImage<T>(src.size, src.image, dst);
  if (mask.width == 3 && mask.height == 3) return filter3x3(src, dst, inPlace ? buffer : nullptr);

  // In place, as many results wait in the buffer as fit.
  const std::ptrdiff_t height = src.size.height,
                       half = bytes / 2 / (src.size.width * std::ptrdiff_t(sizeof(T)));
  const std::ptrdiff_t atOnce = !inPlace ? height : half > 0 ? smallest(half, 48) : 1;
  Workspace work(buffer);
  LateRows<T> results(dst, src.size, inPlace, src.reach.top, work, atOnce);
  MedianMemory memory{work.take<char>(0, 64), 0};
  memory.bytes = static_cast<char*>(buffer) + bytes - memory.first;

  for (std::ptrdiff_t y = 0; y < height; y += atOnce) {
    const MedianRows<T> wanted{src, mask, y, smallest(atOnce, height - y), results.from(y)};
    if (!findMediansInRegisters(wanted)) filterLargeWindows(wanted, memory);
  }
}

// ---- Filters with a border

template <ZepDataType kType, class T>
static ZepStatus filterMedianBorder(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size,
                                    ZepRoiSize mask, int borderType, T borderValue, u8* buffer) {
  if (const ZepStatus error = checkImages(size, src, dst, buffer)) return error;
  if (srcStep % int(sizeof(T)) || dstStep % int(sizeof(T))) return zepStsNotEvenStepErr;
  if (!isOdd(mask)) return zepStsMaskSizeErr;
  const bool inPlace = src == dst;
  if (!isBorderType<Border::replicate, Border::constant>(borderType) &&
      !(isLargeMask(mask, kType) && !inPlace && isBorderType<Border::mirror>(borderType)))
    return zepStsBorderErr;

  int bytes;
  reportSize(bytesForBorder(size, mask, kType), &bytes);
  const BorderedImage<T> image({src, srcStep}, size, borderType, reachOf(mask), borderValue);
  filterMedian(image, Image<T>{dst, dstStep}, mask, inPlace, buffer, bytes);
  return zepStsNoErr;
}

ZepStatus zepiFilterMedianBorder_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                        ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                        u8 borderValue, u8* pBuffer) {
  return filterMedianBorder<zepType8u>(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType,
                                       borderValue, pBuffer);
}
ZepStatus zepiFilterMedianBorder_16s_C1R(const s16* pSrc, int srcStep, s16* pDst, int dstStep,
                                         ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                         s16 borderValue, u8* pBuffer) {
  return filterMedianBorder<zepType16s>(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType,
                                        borderValue, pBuffer);
}
ZepStatus zepiFilterMedianBorder_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep,
                                         ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                         u16 borderValue, u8* pBuffer) {
  return filterMedianBorder<zepType16u>(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType,
                                        borderValue, pBuffer);
}
ZepStatus zepiFilterMedianBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                         ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                         float borderValue, u8* pBuffer) {
  // Vectors at the end of a row compare what lies in the buffer as well, whatever it is.
  const DefaultFloatingPoint environment;
  return filterMedianBorder<zepType32f>(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType,
                                        borderValue, pBuffer);
}

// ---- Filters that find all pixels in memory

ZepStatus zepiFilterMedian_64f_C1R(const double* pSrc, int srcStep, double* pDst, int dstStep,
                                   ZepRoiSize roiSize, ZepRoiSize maskSize, ZepPoint anchor, u8* pBuffer) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst, pBuffer)) return error;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (!isOdd(maskSize)) return zepStsMaskSizeErr;
  if (anchor.x < 0 || anchor.x >= maskSize.width || anchor.y < 0 || anchor.y >= maskSize.height)
    return zepStsAnchorErr;

  int bytes;
  zep::ZEP_VARIANT::zepiFilterMedianGetBufferSize_64f(roiSize, maskSize, 1, &bytes);
  const Image<const double> src = imageOfWholePixels<0>(pSrc, srcStep);
  const BorderedImage<double> middles(src.from(maskSize.width / 2 - anchor.x, maskSize.height / 2 - anchor.y),
                                      roiSize, zepMoreAround, reachOf(maskSize), 0);
  filterMedian(middles, imageOfWholePixels<0>(pDst, dstStep), maskSize, false, pBuffer, bytes);
  return zepStsNoErr;
}

// dst = f(pixels), where pixels(x, y) are those so far to the right and below.
template <class T, class F>
[[gnu::flatten]] static void mapNeighbours(Image<const T> src, Image<T> dst, Size size, F) {
  // Kernels hold two numbers, which fit registers: more would reach each row by way of the memory.
  const auto kernelOf = [=](std::ptrdiff_t y) {
    return [rows = src.from(0, y)](auto at) {
      return reordered<T>(F{}([=](int x, int i) { return reordered<Key<T>>(at(rows.row(i) + x)); }));
    };
  };
  constexpr int kN = kLanes<T>;
  if (size.width < kN) return mapRows<T>(size, kernelOf, dst, Store::cached);
  // mapRows() holds a kernel at several places: with one as long as these, it takes up to 1.3 times as long.
  // Long rows are stored from one boundary to the next, too.
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    const auto address = reinterpret_cast<std::uintptr_t>(dst.row(y));
    const std::ptrdiff_t pastBoundary = size.width > 4 * kN ? address / sizeof(T) % kN : 0;
    for (std::ptrdiff_t x = -pastBoundary; x < size.width; x += kN) {
      const Whole<kN> at{x < 0 ? 0 : smallest(x, size.width - kN)};
      at.put(dst.row(y), kernelOf(y)(at));
    }
  }
}

template <class T>
static ZepStatus filterMedianCross(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size,
                                   ZepMaskSize mask) {
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (!isMask(mask)) return zepStsMaskSizeErr;
  const auto filter = [=](auto medianOf) {
    mapNeighbours(Image<const T>{src, srcStep}, Image<T>{dst, dstStep}, size, medianOf);
  };
  if (mask == zepMask3x3)
    filter([](auto pixel) ZEP_INLINE_LAMBDA {
      return sort(listOf(pixel(0, -1), pixel(-1, 0), pixel(0, 0), pixel(1, 0), pixel(0, 1)))[2];
    });
  else
    filter([](auto pixel) ZEP_INLINE_LAMBDA {
      return sort(listOf(pixel(0, -2), pixel(0, -1), pixel(-2, 0), pixel(-1, 0), pixel(0, 0), pixel(1, 0),
                         pixel(2, 0), pixel(0, 1), pixel(0, 2)))[4];
    });
  return zepStsNoErr;
}

ZepStatus zepiFilterMedianCross_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep, ZepRoiSize roiSize,
                                       ZepMaskSize mask) {
  return filterMedianCross(pSrc, srcStep, pDst, dstStep, roiSize, mask);
}
ZepStatus zepiFilterMedianCross_16s_C1R(const s16* pSrc, int srcStep, s16* pDst, int dstStep,
                                        ZepRoiSize roiSize, ZepMaskSize mask) {
  return filterMedianCross(pSrc, srcStep, pDst, dstStep, roiSize, mask);
}
ZepStatus zepiFilterMedianCross_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep,
                                        ZepRoiSize roiSize, ZepMaskSize mask) {
  return filterMedianCross(pSrc, srcStep, pDst, dstStep, roiSize, mask);
}

// The centre counts `kWeight` times: it is the result, as long as it is between the neighbours that far from
// the middle.
template <int kWeight>
static void filterWeightedCenter(Image<const u8> src, Image<u8> dst, Size size) {
  constexpr int kBeyond = (9 - kWeight) / 2;
  mapNeighbours(src, dst, size, [](auto pixel) ZEP_INLINE_LAMBDA {
    const auto neighbours = sort(listOf(pixel(-1, -1), pixel(0, -1), pixel(1, -1), pixel(-1, 0), pixel(1, 0),
                                        pixel(-1, 1), pixel(0, 1), pixel(1, 1)));
    return max(neighbours[kBeyond - 1], min(neighbours[8 - kBeyond], pixel(0, 0)));
  });
}

ZepStatus zepiFilterMedianWeightedCenter3x3_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                                   ZepRoiSize roiSize, int weight) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (weight <= 0) return zepStsWeightErr;
  const Image<const u8> src{pSrc, srcStep};
  const Image<u8> dst{pDst, dstStep};
  switch ((weight - 1) / 2) {
    case 0:
      filterWeightedCenter<1>(src, dst, roiSize);
      break;
    case 1:
      filterWeightedCenter<3>(src, dst, roiSize);
      break;
    case 2:
      filterWeightedCenter<5>(src, dst, roiSize);
      break;
    case 3:
      filterWeightedCenter<7>(src, dst, roiSize);
      break;
    default:
      copyImage<u8>(roiSize, src, dst);
  }
  return weight % 2 ? zepStsNoErr : zepStsEvenMedianWeight;
}

}  // namespace zep::ZEP_VARIANT
