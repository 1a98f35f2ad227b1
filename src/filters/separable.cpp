// Rows of any taps, then columns of any taps.
//
// The order in which the products of a result are added is fixed for each variant, so that a program gets the
// same bits with every release. It depends on the place in the row, and for many taps on their address too.
#include "core/floating_point.h"
#include "filters/gaussian_sums.h"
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
using namespace gaussian;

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

// The taps of a row or a column, where they stand in the specification: at any byte.
struct AnyKernel {
  struct Weights {
    const float* first;
    float operator[](int t) const { return Element{t}(first); }
  };
  static constexpr bool kIsLong = false;  // however many: results may replace the pixels they are made from
  int taps;
  Weights weights;
};

// So few that all of them stay in registers.
template <int kTaps>
Kernel<kTaps, float> fewOf(const AnyKernel& kernel) {
  Kernel<kTaps, float> few;
  for (int t = 0; t < kTaps; ++t) few.weights[t] = kernel.weights[t];
  return few;
}

// ---- Orders of additions

// clang-format off
//                              v0       v1       v2        v3        v4       v5
constexpr SumOrder kSides5[] =  {"Bacde", "Bacde", "AbCd+e", "AbCd+e", "Bacde", "Bacde"},
                   kMiddle5[] = {"Bacde", "Bacde", "AbCd+e", "AbeCd+", "Edcba", "Edcba"};
// clang-format on
using AllInTurn = std::conditional_t<kVariant == 5, FusedInTurn, InTurn>;

// The same from 0 on, which differs where all products are -0.
template <bool kFused>
struct FromZero {
  ZEP_INLINE auto operator()(const auto& p) const {
    const auto sum = p(0) + 0;
    return kFused ? addSingly(sum, p, 1, p.taps()) : addSingly(sum, Rounded{p}, 1, p.taps());
  }
};

// Running sums begin where the taps meet a boundary of the registers, if they ever do.
InRegisterOrder acrossRegisters(AnyKernel kernel) {
  if (kVariant >= 4 && kernel.taps < 57) return {0};
  return {elementsBefore(kernel.weights.first, kVariant >= 3 ? 32 : 16, kernel.taps)};
}

// The order in the middle of a row, where variants 3 to 5 make eight results at a time.
auto orderInMiddle(AnyKernel kernel) {
  if constexpr (kVariant < 3)
    return acrossRegisters(kernel);
  else
    return FromZero<kVariant == 5>();
}

// ---- Rows and columns

// By itself: around it, a few taps wait in the registers that it needs. Its arguments come in registers, too.
// Several vectors side by side, so that no sum waits for the one before it, unless the order has many sums.
template <class Pixels, class Order>
[[gnu::flatten, gnu::noinline]] void addManyProducts(float* to, std::ptrdiff_t n, Pixels pixels,
                                                     AnyKernel kernel, Order order) {
  constexpr int kVectors = std::is_same_v<Order, InRegisterOrder> ? 1 : 4;
  addUp<kVectors>(to, 0, n, pixels, kernel, order, AsItIs());
}

struct PlainRow {  // as AlongRow, which hides its addresses: that costs up to a sixth here
  const float* first;
  const float* operator()(int t) const { return first + t; }
  PlainRow from(std::ptrdiff_t x) const { return {first + x}; }
};
template <int>
using PixelsOfRow = PlainRow;
template <int kTaps>
using PixelsOfColumns = DownRows<kTaps, float>;

// The results from .. end - 1 of a row or a column. Pixels<kTaps>{source} are those under the taps.
template <template <int> class Pixels>
void addProducts(float* to, std::ptrdiff_t from, std::ptrdiff_t end, auto source, AnyKernel kernel,
                 auto orderOfThree, auto orderOfFive, auto orderOfMany) {
  if (kernel.taps == 3)
    addUp<4>(to, from, end, Pixels<3>{source}, fewOf<3>(kernel), orderOfThree, AsItIs());
  else if (kernel.taps == 5)
    addUp<4>(to, from, end, Pixels<5>{source}, fewOf<5>(kernel), orderOfFive, AsItIs());
  else
    addManyProducts(to + from, end - from, Pixels<0>{source}.from(from), kernel, orderOfMany);
}

struct Columns {
  std::ptrdiff_t first, end;
};

[[gnu::flatten, gnu::noinline]] void filterRow(const BorderedImage<float>& src, std::ptrdiff_t y, float* row,
                                               AnyKernel kernel) {
  const auto [left, top, right, bottom] = src.reach;
  const std::ptrdiff_t width = src.size.width, inside = width - kernel.taps;
  Columns middle{0, 0};
  if (kVariant < 3 || kernel.taps == 3) {
    // One order for all: at the sides whole vectors, which are cheaper than parts. A short row is copied
    // whole, with its border, and filtered in one piece: three pieces take longer.
    const Columns whole{(left + 3) / 4 * 4, width - (right + 3) / 4 * 4};
    if (whole.end - whole.first >= 128) middle = whole;
  } else if (inside >= 8) {  // most results are made eight at a time, in an order of their own
    middle = {left, left + inside / 8 * 8};
  }

  // Pixels with their border become results where they are, from the left to the right.
  const auto filterSide = [&](std::ptrdiff_t first, std::ptrdiff_t end) {
    if (first == end) return;
    src.copyRow(row + first, first - left, y, left + (end - first) + right);
    addProducts<PixelsOfRow>(row, first, end, row, kernel, InOrder<"Bac">(), InOrder<kSides5[kVariant]>(),
                             acrossRegisters(kernel));
  };
  filterSide(0, middle.first);
  const float* const windows = src.image.row(y) - left;
  if (kernel.taps == 3)
    addUpRow<4>(row, middle.first, middle.end, windows, fewOf<3>(kernel), InOrder<"Bac">());
  else if (kernel.taps == 5)
    addUpRow<4>(row, middle.first, middle.end, windows, fewOf<5>(kernel), InOrder<kMiddle5[kVariant]>());
  else
    addManyProducts(row + middle.first, middle.end - middle.first, PlainRow{windows + middle.first}, kernel,
                    orderInMiddle(kernel));
  filterSide(middle.end, width);
}

void filterColumns(const float* const* rows, float* dst, std::ptrdiff_t width, AnyKernel kernel) {
  // From variant 3 on, all but the last few results are made sixteen at a time, in an order of their own.
  const std::ptrdiff_t inBlocks = kVariant >= 3 ? width / 16 * 16 : 0;
  const FromZero<(kVariant >= 4)> single;
  if constexpr (kVariant >= 3)
    addProducts<PixelsOfColumns>(dst, 0, inBlocks, rows, kernel, InOrder<"Bac">(), InOrder<"Bacde">(),
                                 AllInTurn());
  addProducts<PixelsOfColumns>(dst, inBlocks, width, rows, kernel, single, single, single);
}

// Rows for the results of the row taps. Where the buffer has room for it, they lie to the lines of the cache
// like those of dst, so that vectors of all of them begin at the same boundaries.
Image<float> takeRing(Workspace& work, Size size, AnyKernel rowKernel, const float* dst) {
  constexpr std::ptrdiff_t kLine = 64 / sizeof(float);
  const std::ptrdiff_t pitch = (size.width + kLine - 1) / kLine * kLine | kLine;  // never whole pages
  const std::ptrdiff_t room = kVariant >= 2 ? 64 * rowKernel.taps : 0;
  if ((pitch - size.width) * size.height + 2 * kLine > room) return work.takeImage<float>(size);
  work.next += (reinterpret_cast<std::uintptr_t>(dst) - work.next) % 64;
  return work.takeImage<float>({pitch, size.height});
}

[[gnu::flatten]] void filterImage(const BorderedImage<float>& src, Image<float> dst, AnyKernel rowKernel,
                                  AnyKernel columnKernel, Workspace work) {
  const auto [width, height] = src.size;
  const float** const window = work.take<const float*>(columnKernel.taps, alignof(float*));
  const Image<float> ring =
      takeRing(work, {width + rowKernel.taps - 1, columnKernel.taps}, rowKernel, dst.first);

  float constant = 0;  // what the row taps make of a row beyond the image
  for (int k = 0; k < rowKernel.taps; ++k) constant += rowKernel.weights[k];
  constant *= src.value;

  const Axis inside{src.rows.border, 0, height};  // a mirrored row never leads into memory around the image
  slideRows(
      height, columnKernel.taps, ring, window,
      [&](std::ptrdiff_t y) { return src.rows.has(y) ? y : inside(y); },
      [&](std::ptrdiff_t y, float* row) {
        if (src.rows.has(y))
          filterRow(src, y, row, rowKernel);
        else
          fillImage({width, 1}, constant, Image<float>{row, 0});
      },
      [&](std::ptrdiff_t y, const float* const* rows) {
        filterColumns(rows, dst.row(y), width, columnKernel);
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
  filterImage(src, {pDst, dstStep}, {pSpec->kernelWidth, {taps}},
              {pSpec->kernelHeight, {taps + kernel.width}}, Workspace(pBuffer));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
