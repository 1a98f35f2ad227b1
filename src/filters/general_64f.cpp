// The convolution of doubles with any kernel, without borders.
//
// Callers rely on the last bits of the sums, so variants 0 to 4 keep their orders of additions, which depend
// on the shape of the kernel, on the place in a row and now and then on the address. Variant 5 has one order
// for all.
#include "filters/correlate.h"
#include "simd/ordered_sums.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// Results side by side, as a vector, or a single one.
template <class V>
static constexpr bool kIsSingle = std::is_same_v<V, double>;

template <class V>
ZEP_INLINE V read(const double* from) {
  if constexpr (kIsSingle<V>)
    return Element{0}(from);
  else
    return load<V::kCount>(from);
}

// The products of a row or a column of a window, for the results V.
template <class V, bool kAreFused>
struct LineProducts {
  static constexpr bool kFused = kAreFused && kVariant >= 4;
  const double* pixels;
  const double* weights;  // from the last one on, to the front
  std::ptrdiff_t step;    // from pixel to pixel

  ZEP_INLINE V operator()(std::ptrdiff_t i) const { return read<V>(pixels + i * step) * V(weights[-i]); }
  ZEP_INLINE V addTo(V sum, std::ptrdiff_t i) const {
    if constexpr (kFused)
      return multiplyAdd(read<V>(pixels + i * step), V(weights[-i]), sum);
    else
      return sum + (*this)(i);
  }
  LineProducts<V, true> fused() const { return {pixels, weights, step}; }
};

template <SumOrder kApart, SumOrder kFused, class Terms>
ZEP_INLINE auto sumEither(const Terms& terms) {
  if constexpr (Terms::kFused)
    return sumInOrder<kFused>(terms);
  else
    return sumInOrder<kApart>(terms);
}

// Blocks that begin at a multiple of their registers' size in memory, and single products up to there.
// Spelled out: with elementsBefore(), g++ makes code that is up to 1.4 times as slow in variant 0.
template <int kRegisters, int kLanes, class V, bool kFused>
ZEP_INLINE V addAlignedBlocks(V sum, const LineProducts<V, kFused>& products, std::ptrdiff_t& i,
                              std::ptrdiff_t end) {
  constexpr int kBytes = 8 * kLanes;
  const int offset = int(reinterpret_cast<std::uintptr_t>(products.pixels + i) % kBytes);
  const int singles = (kBytes - offset) / 8 % kLanes;
  if (offset % 8 || end - i < singles + kRegisters * kLanes) return sum;
  sum = addSingly(sum, Rounded{products}, i, i + singles);
  return addInBlocks<kRegisters, kLanes>(sum, products, i, end);
}

// ---- Kernels of one row

// Rows of other lengths, and all long ones, are summed result by result: their order may follow the address.
static bool hasOwnOrder(std::ptrdiff_t n) { return n < 16 && (n % 2 || n % 4 == 0 || n == 2); }

template <class V, bool kFused>
ZEP_INLINE V sumShortRow(const LineProducts<V, kFused>& products, std::ptrdiff_t n) {
  switch (n) {
    case 2:
      return sumEither<"Ab", "Ba">(products);
    case 3:
      return sumEither<"Acb", "Cab">(products);
    case 4:
      return sumEither<"AbCd+", "BaDc+">(products);
    case 5:
      return sumEither<"AcbDe+", "Cabde">(products);
    case 7:
      return sumEither<"AcbDeFg++", "CabgeFd+">(products);
    case 8:
      return sumEither<"AbCd+EfGh++", "BaDc+geHf+">(products);
    case 9:
      return sumEither<"AcbDeFg++Hi+", "CabgeFd+hi">(products);
    case 11:
      return sumEither<"AcbDeFg++HiJk++", "CabjhFgki+De+">(products);
    case 12:
      return sumEither<"AbCd+EfGh++IjKl++", "BaDc+geHf+kiLj+">(products);
    case 13:
      return sumEither<"AcbDeFg++HiJk++Lm+", "CabmFgl+Jkhi+De+">(products);
    default:
      return sumEither<"AcbDeFg++HiJk++LmNo++", "CaboFgn+Jklm+HdIe++">(products);
  }
}

template <class V, bool kFused>
ZEP_INLINE V sumRow(const LineProducts<V, kFused>& products, std::ptrdiff_t n) {
  if (kVariant > 0 && hasOwnOrder(n)) return sumShortRow(products, n);
  const Rounded apart{products};
  V sum = products(0);
  std::ptrdiff_t i = 1;
  if constexpr (kVariant == 0) {
    if (n % 2 == 0 || n > 16) sum = addAlignedBlocks<4, 2>(sum, products, i, n);
  } else if constexpr (kVariant <= 2) {
    sum = addInBlocks<8, 1>(sum, apart, i, n);
    return addBackward(sum, apart, i, n);
  } else if constexpr (kVariant == 3) {
    sum = addAlignedBlocks<4, 4>(sum, products, i, n);
    if (i > 1) sum = addInBlocks<1, 4>(sum, apart, i, n);
  } else {
    if (n < 30)
      sum = addInBlocks<4, 4>(sum, products.fused(), i, n);
    else
      sum = addAlignedBlocks<4, 4>(sum, products.fused(), i, n);
    sum = addInBlocks<1, 4>(sum, apart, i, n);
  }
  return addSingly(sum, apart, i, n);
}

// ---- Kernels of one column

// Long rows of results, with a work buffer.
template <class V, bool kFused>
ZEP_INLINE V sumColumnOfLongRow(const LineProducts<V, kFused>& products, std::ptrdiff_t n) {
  if (n == 3) return sumEither<"Abc", "Bac">(products);
  if (n == 5 && !kIsSingle<V>) return sumInOrder<"Abcde">(products);
  V sum = 0;
  std::ptrdiff_t i = 0;
  if constexpr (kFused) sum = addGroups<"Dcba+">(sum, products, i, n);
  return addSingly(sum, products, i, n);
}

template <class V, bool kFused>
ZEP_INLINE V sumColumn(const LineProducts<V, kFused>& products, std::ptrdiff_t n) {
  V sum = 0;
  std::ptrdiff_t i = 0;
  if constexpr (!kIsSingle<V>) {
    if (kVariant == 3)
      sum = addInBlocks<1, 4>(sum, products, i, n);
    else if (kVariant != 1)
      sum = addInBlocks<1, 2>(sum, products, i, n);
  } else if constexpr (kVariant == 1 || kVariant == 2) {
    sum = addInBlocks<8, 1>(sum, products, i, n);
    return addBackward(sum, products, i, n);
  } else {
    sum = addInBlocks<4, 2>(sum, products.fused(), i, n);
  }
  return addSingly(sum, products, i, n);
}

// ---- All other kernels

// What the results V are calculated from.
template <class V, bool kFused>
struct Window {
  const double* pixels;
  std::ptrdiff_t step;    // from row to row, in pixels
  const double* weights;  // the last one, which meets the first pixel
  Size kernel;

  ZEP_INLINE LineProducts<V, kFused> products(std::ptrdiff_t row) const {
    return {pixels + row * step, weights - row * kernel.width, 1};
  }
};

// Adds the columns from .. end - 1 of all rows, a few at a time and always in the same order. Those before
// `first` are in the sum already in the first row.
template <SumOrder kOrder, class V, bool kFused>
ZEP_INLINE V addColumns(V sum, const Window<V, kFused>& window, std::ptrdiff_t from, std::ptrdiff_t end,
                        std::ptrdiff_t first) {
  for (std::ptrdiff_t row = 0; row < window.kernel.height; ++row, first = from)
    sum = addGroups<kOrder>(sum, window.products(row), first, end);
  return sum;
}

// The same from the first column on, where the sum begins in an order of its own.
template <SumOrder kBeginning, SumOrder kOrder, class V, bool kFused>
ZEP_INLINE V sumColumns(const Window<V, kFused>& window, std::ptrdiff_t end) {
  const V sum = sumInOrder<kBeginning>(window.products(0));
  return addColumns<kOrder>(sum, window, 0, end, kBeginning.terms());
}

// isLast: the results are among the last of their row, which variants 3 and 4 treat apart.
template <class V, bool kFused>
ZEP_INLINE V sumWindow(const Window<V, kFused>& window, bool isLast) {
  constexpr bool kInFours = kVariant >= 3 && !kIsSingle<V>;
  const auto [width, height] = window.kernel;
  if (width == 2) return sumColumns<"Ab", "ab">(window, 2);
  if (width == 5) return sumColumns<"Bacde", "abcde">(window, 5);
  if (width == 3 || width == 6) {
    if (kVariant < 3 && width == 3 && height == 3) return addColumns<"abc">(V(0), window, 0, 3, 0);
    if (!kInFours) return sumColumns<"Bac", "abc">(window, width);
    return isLast ? sumColumns<"Cab", "abc">(window, width) : sumColumns<"Cab", "acb">(window, width);
  }
  constexpr int kApart[] = {0, 5, 6, 3};  // columns that are added after all others
  const std::ptrdiff_t end = width - kApart[width % 4];
  const V sum = sumColumns<"Bacd", "abcd">(window, end);
  if (width % 4 == 1) return addColumns<"abcde">(sum, window, end, width, end);
  return addColumns<"acb">(sum, window, end, width, end);
}

// Variant 0: row by row, in blocks as far as they fit.
template <class V, bool kFused>
ZEP_INLINE V sumRowByRow(const Window<V, kFused>& window) {
  constexpr int kRegisters = kIsSingle<V> ? 4 : 1;
  V sum = 0;
  for (std::ptrdiff_t row = 0; row < window.kernel.height; ++row) {
    const auto products = window.products(row);
    std::ptrdiff_t i = 0;
    sum = addAlignedBlocks<kRegisters, 2>(sum, products, i, window.kernel.width);
    sum = addSingly(sum, products, i, window.kernel.width);
  }
  return sum;
}

// ---- The way through the image

struct Convolution {
  Image<const double> src;  // from the first window on
  Image<double> dst;
  Size size;
  const double* weights;
  Size kernel;
  bool hasBuffer;

  template <class V, bool kFused>
  ZEP_INLINE V resultAt(std::ptrdiff_t x, std::ptrdiff_t y) const {
    const Window<V, kFused> window{src.row(y) + x, src.step / 8, weights, kernel};
    const LineProducts<V, kFused> column{window.pixels, weights, window.step};
    if (kernel.width == 1 && hasBuffer) return sumColumnOfLongRow(column, kernel.height);
    if (kernel.width == 1) return sumColumn(column, kernel.height);
    if (kernel.height == 1) return sumRow(window.products(0), kernel.width);
    if constexpr (kVariant == 0) return sumRowByRow(window);
    return sumWindow(window, x >= (size.width & -4) - 4);
  }

  template <class V, bool kFused>
  ZEP_INLINE void filter(std::ptrdiff_t x, std::ptrdiff_t y) const {
    const V result = resultAt<V, kFused>(x, y);
    if constexpr (kIsSingle<V>)
      Element{x}.put(dst.row(y), result);
    else
      store(dst.row(y) + x, result);
  }

  void filterRow(std::ptrdiff_t y) const {
    constexpr bool kFused = kVariant >= 4;
    constexpr int kMany = 4 * kLanes<double>;
    const std::ptrdiff_t width = size.width;
    std::ptrdiff_t x = 0;
    if (beginsWithSingle(y)) filter<double, false>(x++, y);
    if (!dependsOnAddress()) {
      const std::ptrdiff_t end = x + ((width - x) & -4);
      for (; x + kMany < end; x += kMany) filter<Vec<double, kMany>, kFused>(x, y);  // not the last four
      for (; x < end; x += 4) filter<Vec<double, 4>, kFused>(x, y);
    }
    for (; x < (width & -2) && kernel.width > 1; ++x) filter<double, kFused>(x, y);
    for (; x < width; ++x) filter<double, false>(x, y);
  }

 private:
  // Rows of results that do not begin at a multiple of 16 bytes, of kernels of one column with a buffer.
  bool beginsWithSingle(std::ptrdiff_t y) const {
    const auto bits =
        reinterpret_cast<std::uintptr_t>(src.first) | reinterpret_cast<std::uintptr_t>(dst.first);
    const bool isAligned = bits % 8 == 0 && src.step % 16 == 0 && dst.step % 16 == 0;
    return hasBuffer && (isAligned || kernel.height == 3) && reinterpret_cast<std::uintptr_t>(dst.row(y)) & 8;
  }
  bool dependsOnAddress() const {
    constexpr int kLongest[] = {8, INT32_MAX, INT32_MAX, 16, 29, 0};
    return kernel.height == 1 && kernel.width > kLongest[kVariant];
  }
};

// ---- The export

ZepStatus zepiFilter_64f_C1R(const double* pSrc, int srcStep, double* pDst, int dstStep,
                             ZepRoiSize dstRoiSize, const double* pKernel, ZepRoiSize kernelSize,
                             ZepPoint anchor, uint8_t* pBuffer) {
  const auto [width, height] = kernelSize;
  if (const ZepStatus error = checkImages(dstRoiSize, pSrc, pDst, pKernel)) return error;
  if (width <= 0 || height <= 0) return zepStsSizeErr;
  if (srcStep < 8 * (s64(dstRoiSize.width) + width - 1) || dstStep < 8 * s64(dstRoiSize.width))
    return zepStsStepErr;
  if ((kVariant == 1 || kVariant == 2) && !pBuffer) return zepStsNullPtrErr;

  const Image<const double> src = imageOfWholePixels<0>(pSrc, srcStep);
  const Image<double> dst = imageOfWholePixels<0>(pDst, dstStep);
  const Image<const double> windows =
      src.from(std::ptrdiff_t(anchor.x) + 1 - width, std::ptrdiff_t(anchor.y) + 1 - height);
  const double* const weights = pKernel + std::ptrdiff_t(width) * height - 1;
  if constexpr (kVariant >= 5) {
    correlate(windows, dst, dstRoiSize,
              Weights<double>{weights, width, height, width, startOfSums(kernelSize)});
  } else {
    const bool hasBuffer = kVariant > 0 && pBuffer && width == 1 && height >= 3 && dstRoiSize.width >= 16;
    const Convolution convolution{windows, dst, dstRoiSize, weights, kernelSize, hasBuffer};
    for (std::ptrdiff_t y = 0; y < dstRoiSize.height; ++y) convolution.filterRow(y);
  }
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
