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
#include "filters/neighbours.h"
#include "filters/sorted.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

static bool isOdd(Size mask) {
  return mask.width > 0 && mask.height > 0 && mask.width % 2 && mask.height % 2;
}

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

// ---- The sizes of buffers

// Masks that have a buffer of their own size in variants 4 and 5, and take a mirrored border there.
template <class T>
static bool isLargeMask(Size mask) {
  if (kVariant < 4 || !std::is_same_v<T, s16>) return false;
  for (const Size large : {Size{7, 7}, Size{15, 15}, Size{1, 15}, Size{15, 1}})
    if (mask.width == large.width && mask.height == large.height) return true;
  return false;
}

static bool isUsualMask(Size mask) {
  return mask.width <= 5 && mask.height <= 5 &&
         (mask.width == 1 || mask.height == 1 || mask.width == mask.height);
}

// Callers may know these sizes by heart: they stay, whatever the filters need of them today.
template <class T>
static Bytes bytesForWindow(Size mask) {
  const Bytes n = Bytes(mask.width) * mask.height;
  if (isUsualMask(mask)) return 0;
  if (sizeof(T) == 2) return roundUp((kVariant >= 1 ? 8 : 4) * n, 32);
  if (sizeof(T) == 1 || kVariant < 2) return roundUp(4 * n, 32);
  const std::ptrdiff_t longer = mask.width > mask.height ? mask.width : mask.height;
  Bytes bytes = mask.width == 1 || mask.height == 1 ? 4 * n
                : n < 625                           ? 4 * roundUp(longer, 16) + 12 * roundUp(n, 16)
                                                    : 8 * roundUp(n, 16) + 28672;
  if (n > 50 && n < 625) bytes += 4 * n + (kVariant == 2 ? 20480 : 20576);
  return roundUp(bytes, 32);
}

template <class T>
static Bytes bytesForBorder(Size size, Size mask) {
  const Bytes width = size.width, height = size.height, right = mask.width / 2, bottom = mask.height / 2;
  const Bytes fullWidth = width + mask.width - 1, fullHeight = height + mask.height - 1;
  const auto bytes = [](Bytes pixels) { return roundUp(pixels * Bytes(sizeof(T)), 32); };
  const auto greater = [](Bytes a, Bytes b) { return a > b ? a : b; };

  Bytes all = bytesForWindow<T>(mask);
  if (width > mask.width && height > mask.height)
    all += 2 * mask.height * bytes(width) + 2 * bytes(width * bottom) + 2 * bytes(height * right) +
           bytes(greater(fullWidth * (mask.height + bottom), fullHeight * (mask.width + right)));
  else
    all += bytes(fullWidth * fullHeight);
  if (!isLargeMask<T>(mask)) return all;

  const Bytes rows = bottom ? fullWidth * (mask.height - 1 + bottom) : 0;
  const Bytes columns = right ? fullHeight * (mask.width - 1 + right) : 0;
  const Bytes pixels = greater(fullWidth * fullHeight, greater(rows, columns));
  const int n = int(mask.width * mask.height), counters = n > 128 ? 256 : n > 16 ? 64 : 16;
  return 80 + greater(all, roundUp(2 * pixels, 64) + 32 + roundUp(8 * n, 64) + 512 * counters);
}

template <class T>
static Bytes bytesForChannels(Size size, Size mask, int channels) {
  const Bytes fullWidth = Bytes(size.width) + mask.width - 1,
              fullHeight = Bytes(size.height) + mask.height - 1;
  const Bytes rows = fullWidth * (mask.height + mask.height / 2 - 1);
  const Bytes columns = fullHeight * (mask.width + mask.width / 2 - 1);
  const Bytes pixels = size.width <= mask.width || size.height <= mask.height ? fullWidth * fullHeight
                       : rows > columns                                       ? rows
                                                                              : columns;
  const Bytes bytes = roundUp(pixels * channels * Bytes(sizeof(T)), 32);
  return sizeof(T) == 2 && !isUsualMask(mask) ? bytes + 8 * Bytes(mask.width) * mask.height : bytes;
}

static ZepStatus checkSizes(ZepRoiSize size, ZepRoiSize mask, int channels, const int* reported) {
  if (const ZepStatus error = checkImages(size, reported)) return error;
  if (!isOdd(mask)) return zepStsMaskSizeErr;
  return channels == 1 || channels == 3 || channels == 4 ? zepStsNoErr : zepStsNumChannelsErr;
}

ZepStatus zepiFilterMedianBorderGetBufferSize(ZepRoiSize roiSize, ZepRoiSize maskSize, ZepDataType dataType,
                                              int numChannels, int* pBufferSize) {
  if (const ZepStatus error = checkSizes(roiSize, maskSize, numChannels, pBufferSize)) return error;
  const auto report = [=]<class T>(T) {
    return reportSize(numChannels == 1 ? bytesForBorder<T>(roiSize, maskSize)
                                       : bytesForChannels<T>(roiSize, maskSize, numChannels),
                      pBufferSize);
  };
  if (dataType == zepType8u) return report(u8());
  if (dataType == zepType16u) return report(u16());
  if (dataType == zepType16s) return report(s16());
  if (dataType == zepType32f && numChannels == 1) return report(float());
  return zepStsDataTypeErr;
}

ZepStatus zepiFilterMedianGetBufferSize_32f(ZepRoiSize roiSize, ZepRoiSize maskSize, int numChannels,
                                            int* pBufferSize) {
  if (const ZepStatus error = checkSizes(roiSize, maskSize, numChannels, pBufferSize)) return error;
  return reportSize(4 * Bytes(maskSize.width) * maskSize.height, pBufferSize);
}

ZepStatus zepiFilterMedianGetBufferSize_64f(ZepRoiSize roiSize, ZepRoiSize maskSize, int numChannels,
                                            int* pBufferSize) {
  if (const ZepStatus error = checkSizes(roiSize, maskSize, numChannels, pBufferSize)) return error;
  return reportSize(136 * Bytes(maskSize.width) * maskSize.height + 200, pBufferSize);
}

// ---- Filters with a border

template <class T>
static ZepStatus filterMedianBorder(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size,
                                    ZepRoiSize mask, int borderType, T borderValue, u8* buffer) {
  if (const ZepStatus error = checkImages(size, src, dst, buffer)) return error;
  if (srcStep % int(sizeof(T)) || dstStep % int(sizeof(T))) return zepStsNotEvenStepErr;
  if (!isOdd(mask)) return zepStsMaskSizeErr;
  const bool inPlace = src == dst;
  if (!isBorderType<Border::replicate, Border::constant>(borderType) &&
      !(isLargeMask<T>(mask) && !inPlace && isBorderType<Border::mirror>(borderType)))
    return zepStsBorderErr;

  int bytes;
  reportSize(bytesForBorder<T>(size, mask), &bytes);
  const BorderedImage<T> image({src, srcStep}, size, borderType, reachOf(mask), borderValue);
  filterMedian(image, Image<T>{dst, dstStep}, mask, inPlace, buffer, bytes);
  return zepStsNoErr;
}

ZepStatus zepiFilterMedianBorder_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                        ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                        u8 borderValue, u8* pBuffer) {
  return filterMedianBorder(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, borderValue,
                            pBuffer);
}
ZepStatus zepiFilterMedianBorder_16s_C1R(const s16* pSrc, int srcStep, s16* pDst, int dstStep,
                                         ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                         s16 borderValue, u8* pBuffer) {
  return filterMedianBorder(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, borderValue,
                            pBuffer);
}
ZepStatus zepiFilterMedianBorder_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep,
                                         ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                         u16 borderValue, u8* pBuffer) {
  return filterMedianBorder(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, borderValue,
                            pBuffer);
}
ZepStatus zepiFilterMedianBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                         ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                         float borderValue, u8* pBuffer) {
  // Vectors at the end of a row compare what lies in the buffer as well, whatever it is.
  const DefaultFloatingPoint environment;
  return filterMedianBorder(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, borderValue,
                            pBuffer);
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
