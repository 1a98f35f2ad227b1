// Rows of any taps, then columns of any taps.
//
// The order in which the products of a result are added is fixed for each variant, so that a program gets the
// same bits with every release. It depends on the place in the row, and for many taps on their address too.
#include "core/floating_point.h"
#include "filters/gaussian_sums.h"
#include "filters/row_taps.h"
#include "primitives/sizes.h"
#include "variant.h"

// The taps follow, those of the row first. No filter uses the addresses: a record may be copied.
struct [[gnu::packed, gnu::may_alias]] ZepiFilterSeparableSpec {
  int32_t tag, kernelWidth, kernelHeight, one, zero, unused;
  uint64_t zeroToo;
  const void* rowTaps;
  uint64_t zeroAsWell;
  const void* columnTaps;
  int32_t numChannels, unusedToo;
};
static_assert(sizeof(ZepiFilterSeparableSpec) == 64);

namespace zep::ZEP_VARIANT {
namespace {

// Denormal numbers raise no trap while it lives. A caller who meets one gets all his flags back as they were.
// Everything else is as he has set it: sums round as his thread does.
class NoDenormalTraps {
 public:
  NoDenormalTraps() : callers(getMxcsr()) {
    if (!(callers & kMasked)) loadMxcsr(callers | kMasked);
  }
  ~NoDenormalTraps() {
    if ((getMxcsr() ^ callers) & (kMasked | kMet)) loadMxcsr(callers);
  }
  NoDenormalTraps(const NoDenormalTraps&) = delete;

 private:
  static constexpr u32 kMasked = 0x100, kMet = 2;
  const u32 callers;
};

// ---- Taps over pixels: tap k of a result multiplies a pixel of row(k).

struct TapsOverRow {
  const float *first, *taps;
  int count;

  const float* row(int k) const { return first + k; }
  float tap(int k) const { return Element{k}(taps); }
};

struct TapsOverColumns {
  const float* const* rows;
  std::ptrdiff_t x;
  const float* taps;
  int count;

  const float* row(int k) const { return rows[k] + x; }
  float tap(int k) const { return Element{k}(taps); }
};

// So few that all of it stays in registers.
template <int kTaps>
struct FewTaps {
  static constexpr int count = kTaps;
  const float* rows[kTaps];
  float taps[kTaps];

  template <class Taps>
  explicit FewTaps(const Taps& from) {
    for (int k = 0; k < kTaps; ++k) rows[k] = from.row(k), taps[k] = from.tap(k);
  }
  const float* row(int k) const { return rows[k]; }
  float tap(int k) const { return taps[k]; }
};

// The same where the pixels are in registers already.
template <int kTaps, class Pixels>
struct OverRegisters {
  static constexpr int count = kTaps;
  Pixels pixels;
  const FewTaps<kTaps>& taps;

  auto row(int k) const { return pixels(k); }
  float tap(int k) const { return taps.tap(k); }
};

// The products of a vector of results.
template <class At, class Taps>
struct TapProducts {
  At at;
  const Taps& over;

  int taps() const { return over.count; }
  auto zero() const { return decltype(at(over.row(0)))(0); }
  ZEP_INLINE auto operator()(int k) const { return at(over.row(k)) * over.tap(k); }
  ZEP_INLINE auto addTo(auto sum, int k) const { return multiplyAdd(at(over.row(k)), over.tap(k), sum); }
};

// ---- Orders of additions

using gaussian::InOrder;
using gaussian::InRegisterOrder;
// clang-format off
//                              v0       v1       v2        v3        v4       v5
constexpr SumOrder kSides5[] =  {"Bacde", "Bacde", "AbCd+e", "AbCd+e", "Bacde", "Bacde"},
                   kMiddle5[] = {"Bacde", "Bacde", "AbCd+e", "AbeCd+", "Edcba", "Edcba"};
// clang-format on
using AllInTurn = std::conditional_t<kVariant == 5, gaussian::FusedInTurn, gaussian::InTurn>;

// The same from 0 on, which differs where all products are -0.
template <bool kFused>
struct FromZero {
  ZEP_INLINE auto operator()(const auto& p) const {
    const auto sum = p(0) + 0;
    return kFused ? addSingly(sum, p, 1, p.taps()) : addSingly(sum, Rounded{p}, 1, p.taps());
  }
};

struct Taps {
  const float* first;
  int count;
};

// Running sums begin where the taps meet a boundary of the registers, if they ever do.
InRegisterOrder acrossRegisters(Taps taps) {
  if (kVariant >= 4 && taps.count < 57) return {0};
  return {elementsBefore(taps.first, kVariant >= 3 ? 32 : 16, taps.count)};
}

// ---- Rows and columns

// Several vectors side by side, so that no sum waits for the one before it, unless the order has many sums.
template <class Taps, class Order>
void addProducts(float* dst, std::ptrdiff_t n, const Taps& taps, Order order) {
  constexpr int kVectors = std::is_same_v<Order, InRegisterOrder> ? 1 : 4;
  mapRow<kVectors * kLanes<float>, 4>(dst, n, [=](auto at) {
    return order(TapProducts<decltype(at), Taps>{at, taps});
  });
}

// The same for a few taps over a row that is not dst.
template <int kTaps, class Order>
void addProductsOfRow(float* dst, std::ptrdiff_t n, const FewTaps<kTaps>& taps, Order order) {
  const float* const middles = taps.row(kTaps / 2);
  mapRowOfTaps<4>(dst, n, middles, [=](auto at) {
    const auto pixels = tapsAround<kTaps>(at, middles);
    return order(
        TapProducts<gaussian::InRegisters, OverRegisters<kTaps, decltype(pixels)>>{{}, {pixels, taps}});
  });
}
template <class Order>
void addProductsOfRow(float* dst, std::ptrdiff_t n, const TapsOverRow& taps, Order order) {
  addProducts(dst, n, taps, order);
}

struct Columns {
  std::ptrdiff_t first, end;
};

// Makes the results of a row. tapsOver(pixels) are the taps for results whose windows begin there; those in
// the middle, which need no border, have an order of their own.
template <class TapsOver, class Single, class Middle>
void filterRow(const BorderedImage<float>& src, std::ptrdiff_t y, float* row, Columns middle,
               TapsOver tapsOver, Single single, Middle inMiddle) {
  const auto [left, top, right, bottom] = src.reach;
  // Pixels with their border become results where they are, from the left to the right.
  const auto filterSide = [&](std::ptrdiff_t first, std::ptrdiff_t end) {
    if (first == end) return;
    src.copyRow(row + first, first - left, y, left + (end - first) + right);
    addProducts(row + first, end - first, tapsOver(row + first), single);
  };
  filterSide(0, middle.first);
  if (middle.first < middle.end)
    addProductsOfRow(row + middle.first, middle.end - middle.first,
                     tapsOver(src.image.row(y) + middle.first - left), inMiddle);
  filterSide(middle.end, src.size.width);
}

[[gnu::noinline]] void filterRow(const BorderedImage<float>& src, std::ptrdiff_t y, float* row, Taps taps) {
  const int count = taps.count;
  const std::ptrdiff_t width = src.size.width, left = src.reach.left, inside = width - count;
  // One order for all: at the sides whole vectors, which are cheaper than parts.
  const auto roundedUp = [](std::ptrdiff_t pixels) { return (pixels + 3) / 4 * 4; };
  Columns all{roundedUp(left), width - roundedUp(src.reach.right)};
  // A short row is copied whole, with its border, and filtered in one piece: three pieces take longer.
  if (all.end - all.first < 128) all = {0, 0};
  // From variant 3 on, most results are made eight at a time, in an order of their own.
  const Columns blocks = inside >= 8 ? Columns{left, left + inside / 8 * 8} : Columns{0, 0};

  const auto few = [=]<int kTaps>(std::integral_constant<int, kTaps>) {
    return [=](const float* pixels) { return FewTaps<kTaps>(TapsOverRow{pixels, taps.first, taps.count}); };
  };
  const auto many = [=](const float* pixels) { return TapsOverRow{pixels, taps.first, taps.count}; };
  const std::integral_constant<int, 3> three;
  const std::integral_constant<int, 5> five;
  const Columns middle = kVariant < 3 ? all : blocks;
  if (count == 3) return filterRow(src, y, row, all, few(three), InOrder<"Bac">(), InOrder<"Bac">());
  if (count == 5)
    return filterRow(src, y, row, middle, few(five), InOrder<kSides5[kVariant]>(),
                     InOrder<kMiddle5[kVariant]>());
  const InRegisterOrder across = acrossRegisters(taps);
  if constexpr (kVariant < 3)
    filterRow(src, y, row, middle, many, across, across);
  else
    filterRow(src, y, row, middle, many, across, FromZero<kVariant == 5>());
}

// By itself: around it, a few taps wait in the registers that it needs. Its arguments come in registers, too.
template <class Order>
[[gnu::noinline]] void addManyProducts(float* dst, std::ptrdiff_t n, const float* const* rows,
                                       std::ptrdiff_t x, Taps taps, Order order) {
  addProducts(dst, n, TapsOverColumns{rows, x, taps.first, taps.count}, order);
}

void filterColumns(const float* const* rows, float* dst, std::ptrdiff_t width, Taps taps) {
  const auto filter = [=](std::ptrdiff_t x, std::ptrdiff_t n, auto orderOfThree, auto orderOfFive,
                          auto orderOfMany) {
    const TapsOverColumns all{rows, x, taps.first, taps.count};
    if (taps.count == 3)
      addProducts(dst + x, n, FewTaps<3>(all), orderOfThree);
    else if (taps.count == 5)
      addProducts(dst + x, n, FewTaps<5>(all), orderOfFive);
    else
      addManyProducts(dst + x, n, rows, x, taps, orderOfMany);
  };
  // From variant 3 on, all but the last few results are made sixteen at a time, in an order of their own.
  const std::ptrdiff_t inBlocks = kVariant >= 3 ? width / 16 * 16 : 0;
  const FromZero<(kVariant >= 4)> single;
  if constexpr (kVariant >= 3)
    if (inBlocks) filter(0, inBlocks, InOrder<"Bac">(), InOrder<"Bacde">(), AllInTurn());
  if (inBlocks < width) filter(inBlocks, width - inBlocks, single, single, single);
}

// Rows for the results of the row taps. Where the buffer has room for it, they lie to the lines of the cache
// like those of dst, so that vectors of all of them begin at the same boundaries.
Image<float> takeRing(Workspace& work, Size size, Taps rowTaps, const float* dst) {
  constexpr std::ptrdiff_t kLine = 64 / sizeof(float);
  const std::ptrdiff_t pitch = (size.width + kLine - 1) / kLine * kLine | kLine;  // never whole pages
  const std::ptrdiff_t room = kVariant >= 2 ? 64 * rowTaps.count : 0;
  if ((pitch - size.width) * size.height + 2 * kLine > room) return work.takeImage<float>(size);
  work.next += (reinterpret_cast<std::uintptr_t>(dst) - work.next) % 64;
  return work.takeImage<float>({pitch, size.height});
}

void filterImage(const BorderedImage<float>& src, Image<float> dst, Taps rowTaps, Taps columnTaps,
                 Workspace work) {
  const auto [width, height] = src.size;
  const float** const window = work.take<const float*>(columnTaps.count, alignof(float*));
  const Image<float> ring = takeRing(work, {width + rowTaps.count - 1, columnTaps.count}, rowTaps, dst.first);

  float constant = 0;  // what the row taps make of a row beyond the image
  for (int k = 0; k < rowTaps.count; ++k) constant += Element{k}(rowTaps.first);
  constant *= src.value;

  const Axis inside{src.rows.border, 0, height};  // a mirrored row never leads into memory around the image
  slideRows(
      height, columnTaps.count, ring, window,
      [&](std::ptrdiff_t y) { return src.rows.has(y) ? y : inside(y); },
      [&](std::ptrdiff_t y, float* row) {
        if (src.rows.has(y))
          filterRow(src, y, row, rowTaps);
        else
          fillImage({width, 1}, constant, Image<float>{row, 0});
      },
      [&](std::ptrdiff_t y, const float* const* rows) {
        filterColumns(rows, dst.row(y), width, columnTaps);
      });
}

bool isOneOf(int x, auto... all) { return ((x == all) || ...); }

}  // namespace

ZepStatus zepiFilterSeparableGetBufferSize(ZepRoiSize roiSize, ZepRoiSize kernelSize, ZepDataType dataType,
                                           ZepDataType kernelType, int numChannels, int32_t* pBufferSize) {
  if (!pBufferSize) return zepStsNullPtrErr;
  if (checkImages(roiSize) || checkImages(kernelSize)) return zepStsSizeErr;
  if (!isPixelType(dataType)) return zepStsDataTypeErr;
  if (!isOneOf(kernelType, zepType16s, zepType32f)) return zepStsDataTypeErr;
  if (!isOneOf(numChannels, 1, 3, 4)) return zepStsChannelErr;
  const Bytes width = kernelSize.width, height = kernelSize.height;
  const Bytes rows = height * (roiSize.width + width - 1), more = kVariant >= 2 ? 256 * width : 64;
  return reportSize(8 * height + 4 * numChannels * (bytesOf(kernelType) * width + rows) + more, pBufferSize);
}

ZepStatus zepiFilterSeparableGetSpecSize(ZepRoiSize kernelSize, ZepDataType kernelType, int numChannels,
                                         int32_t* pSpecSize) {
  if (const ZepStatus error = checkImages(kernelSize, pSpecSize)) return error;
  if (!isOneOf(kernelType, zepType16s, zepType32f)) return zepStsDataTypeErr;
  if (!isOneOf(numChannels, 1, 3, 4)) return zepStsChannelErr;
  const Bytes taps = Bytes(kernelSize.width) + kernelSize.height;
  return reportSize(2 * taps * numChannels * bytesOf(kernelType) + 127, pSpecSize);
}

ZepStatus zepiFilterSeparableInit_32f(const float* pRowKernel, const float* pColumnKernel,
                                      ZepRoiSize kernelSize, ZepDataType dataType, int numChannels,
                                      ZepiFilterSeparableSpec* pSpec) {
  if (const ZepStatus error = checkImages(kernelSize, pRowKernel, pSpec, pColumnKernel)) return error;
  if (!isOneOf(dataType, zepType8u, zepType16u, zepType32f)) return zepStsDataTypeErr;
  if (!isOneOf(numChannels, 1, 3, 4)) return zepStsChannelErr;
  auto* const rowTaps = reinterpret_cast<float*>(pSpec + 1);
  float* const columnTaps = rowTaps + kernelSize.width;
  pSpec->tag = 1;
  pSpec->kernelWidth = kernelSize.width;
  pSpec->kernelHeight = kernelSize.height;
  pSpec->one = 1;
  pSpec->zero = 0;
  pSpec->zeroToo = pSpec->zeroAsWell = 0;
  pSpec->rowTaps = rowTaps;
  pSpec->columnTaps = columnTaps;
  pSpec->numChannels = numChannels;
  copyPixels(pRowKernel, rowTaps, kernelSize.width);
  copyPixels(pColumnKernel, columnTaps, kernelSize.height);
  return zepStsNoErr;
}

ZepStatus zepiFilterSeparable_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                      ZepRoiSize roiSize, ZepBorderType borderType, float borderValue,
                                      const ZepiFilterSeparableSpec* pSpec, uint8_t* pBuffer) {
  if (!pSpec || !pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  const s64 rowBytes = s64{4} * roiSize.width;
  if (srcStep < rowBytes || dstStep < rowBytes) return zepStsStepErr;
  if (srcStep % 4 || dstStep % 4) return zepStsNotEvenStepErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;

  const NoDenormalTraps noTraps;
  const Size kernel{pSpec->kernelWidth, pSpec->kernelHeight};
  const BorderedImage<float> src({pSrc, srcStep}, roiSize, borderType, reachOf(kernel), borderValue);
  const auto* const taps = reinterpret_cast<const float*>(pSpec + 1);
  filterImage(src, {pDst, dstStep}, {taps, pSpec->kernelWidth}, {taps + kernel.width, pSpec->kernelHeight},
              Workspace(pBuffer));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
