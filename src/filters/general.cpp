// The filter with any kernel: weighted sums of windows, for images with borders.
#include <iterator>

#include "filters/correlate.h"
#include "filters/filter.h"
#include "primitives/convert.h"
#include "primitives/records.h"
#include "primitives/sizes.h"
#include "variant.h"

// What callers keep between calls: a record, followed by the kernel from the last weight to the first. A
// caller may have written his kernel there before.
struct ZepiFilterBorderSpec {
  static constexpr int32_t kKind = 0x6E72656B;  // no side of a kernel

  int32_t kind;
  ZepRoiSize kernelSize;
  ZepRoundMode roundMode;
  int32_t unused[28];

  std::ptrdiff_t weights() const { return std::ptrdiff_t(kernelSize.width) * kernelSize.height; }
  const float* kernel() const { return reinterpret_cast<const float*>(this + 1); }
  const float* firstWeight() const { return kernel() + weights() - 1; }
};
static_assert(sizeof(ZepiFilterBorderSpec) == 128);

namespace zep::ZEP_VARIANT {

// ---- The specification

ZepStatus zepiFilterBorderInit_32f(const float* pSrcKernel, ZepRoiSize kernelSize, ZepDataType dataType,
                                   int numChannels, ZepRoundMode roundMode, ZepiFilterBorderSpec* pSpec) {
  constexpr int kAccurately = 0x10;  // a wish that is not granted
  const ZepRoundMode mode = roundMode & ~kAccurately;
  if (const ZepStatus error = checkImages(kernelSize, pSrcKernel, pSpec)) return error;
  if (!isPixelType(dataType)) return zepStsDataTypeErr;
  if (numChannels < 1 || numChannels > 4) return zepStsChannelErr;
  if (mode < zepTowardZero || mode > zepToNearest) return zepStsRoundModeNotSupportedErr;

  ZepiFilterBorderSpec& spec = newRecordIn<ZepiFilterBorderSpec>(pSpec);
  spec = {ZepiFilterBorderSpec::kKind, kernelSize, mode, {}};
  float* const kernel = reinterpret_cast<float*>(&spec + 1);
  const std::ptrdiff_t weights = spec.weights();
  if (pSrcKernel == kernel)
    exchangeRows<Order::reversed>(kernel, kernel + weights - weights / 2, weights / 2);
  else
    reverseRow(pSrcKernel, kernel, weights);
  return mode == roundMode ? zepStsNoErr : zepStsAccurateModeNotSupported;
}

// ---- The filter

// The bytes behind a copied piece that may be read with it. The buffer has room for more.
static constexpr int kPadding = 32;

// Filters a piece whose windows are all in memory.
static void filterPiece(const Piece<float, float>& piece, const ZepiFilterBorderSpec& spec) {
  correlateFloats(piece.src, piece.dst, piece.size, spec.firstWeight(), spec.kernelSize, piece.isCopied);
}

// The caller's rounding only counts in narrow pieces, those at the left and right edges above all; in
// variants 0 to 2 also for kernels with few columns or large weights. All other results go to the nearest
// number.
static bool roundsAsAsked(const ZepiFilterBorderSpec& spec, std::ptrdiff_t width) {
  if (kVariant >= 3) return width < 8;
  if (width <= 16 || spec.kernelSize.width <= 2) return true;
  float sum = 0;
  for (std::ptrdiff_t i = 0; i < spec.weights(); ++i) sum += __builtin_fabsf(spec.kernel()[i]);
  return !(sum <= 65535);
}

static void roundSums(Size size, Image<const float> sums, ZepRoundMode mode, Image<u16> dst) {
  withRounding(mode, [&]<Round kRound>() {
    const auto kernelOf = [&](std::ptrdiff_t y) {
      return [row = sums.row(y)](auto at) { return roundTo<u16, kRound, NanBecomes::zero>(at(row)); };
    };
    mapRows<float>(size, kernelOf, dst, Store::cached);
  });
}

// Up to variant 3 it takes so long to make integers floats that a block of them is done before. Returns
// whether the windows are small enough for it.
static bool correlateAsFloats(Image<const u16> src, Image<float> dst, Size size,
                              const Weights<float>& weights) {
  constexpr std::ptrdiff_t kMostPixels = 8192;
  float pixels[kMostPixels + kPadding / sizeof(float)];
  const Size windows{size.width + weights.width - 1, size.height + weights.height - 1};
  if (kVariant >= 4 || windows.width > kMostPixels / windows.height) return false;
  const Image<float> floats{pixels, windows.width * std::ptrdiff_t(sizeof(float))};
  const auto kernelOf = [&](std::ptrdiff_t y) {
    return [row = src.row(y)](auto at) { return convert<float>(at(row)); };
  };
  mapRows<u16>(windows, kernelOf, floats, Store::cached);
  __builtin_memset(floats.row(windows.height), 0, kPadding);
  correlate<float>(floats, dst, size, weights, true);
  return true;
}

// Block by block, so that the sums stay in the first-level cache.
static void filterPiece(const Piece<u16, u16>& piece, const ZepiFilterBorderSpec& spec) {
  constexpr std::ptrdiff_t kColumns = 256, kRows = 12;
  float sums[kRows * kColumns];
  const auto [width, height] = piece.size;
  const std::ptrdiff_t columns = smallest(width, kColumns), rows = std::size(sums) / columns;
  const Image<float> results{sums, columns * std::ptrdiff_t(sizeof(float))};
  const Weights<float> weights = weightsOf(spec.firstWeight(), spec.kernelSize);
  const bool asAsked = roundsAsAsked(spec, width);
  for (std::ptrdiff_t y = 0; y < height; y += rows)
    for (std::ptrdiff_t x = 0; x < width; x += columns) {
      const Size block{smallest(width - x, columns), smallest(height - y, rows)};
      const Image<const u16> src = piece.src.from(x, y);
      const Image<u16> dst = piece.dst.from(x, y);
      if (!correlateAsFloats(src, results, block, weights))
        correlate(src, results, block, weights, piece.isCopied);
      if (asAsked || kVariant < 3) {
        const DefaultFloatingPoint environment;
        roundSums(block, results, asAsked ? spec.roundMode : zepToNearestEven, dst);
      } else {  // to the nearest, unless the caller's thread rounds otherwise
        roundSums(block, results, zepToNearestEven, dst);
      }
    }
}

template <class T>
static ZepStatus filterBorder(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size,
                              ZepBorderType borderType, const T* borderValue,
                              const ZepiFilterBorderSpec* pSpec, uint8_t* buffer) {
  const T* const needed = Border(borderType & 15) == Border::constant ? borderValue : src;
  if (const ZepStatus error = checkImages(size, src, dst, pSpec, buffer, needed)) return error;
  if (srcStep <= 0 || dstStep < s64(sizeof(T)) * size.width) return zepStsStepErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;

  const auto& spec = recordIn<const ZepiFilterBorderSpec>(pSpec);
  if (spec.kind != spec.kKind) return zepStsContextMatchErr;

  const BorderedImage<T> bordered({src, srcStep}, size, borderType, reachOf(spec.kernelSize),
                                  borderValueOf(borderType, borderValue));
  filterPieces(bordered, Image<T>{dst, dstStep}, usualCut(bordered), Workspace(buffer),
               [&spec](Piece<T, T> piece) {
                 if (piece.isCopied) __builtin_memset(piece.work.template take<char>(kPadding), 0, kPadding);
                 filterPiece(piece, spec);
               });
  return zepStsNoErr;
}

ZepStatus zepiFilterBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                   ZepRoiSize roiSize, ZepBorderType borderType, const float* pBorderValue,
                                   const ZepiFilterBorderSpec* pSpec, uint8_t* pBuffer) {
  return filterBorder(pSrc, srcStep, pDst, dstStep, roiSize, borderType, pBorderValue, pSpec, pBuffer);
}
ZepStatus zepiFilterBorder_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                   ZepRoiSize roiSize, ZepBorderType borderType, const uint16_t* pBorderValue,
                                   const ZepiFilterBorderSpec* pSpec, uint8_t* pBuffer) {
  return filterBorder(pSrc, srcStep, pDst, dstStep, roiSize, borderType, pBorderValue, pSpec, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
