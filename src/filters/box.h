// Box filters: means over windows of any size, at a cost that does not grow with the window.
//
//   box.cpp          integers, by sums that no order of additions changes; the size of the buffer
//   rounded_box.cpp  16-bit images under windows so large that floats round their sums
//   float_box.cpp    floats, in the orders of float_box_orders.h
//   double_box.cpp   doubles
//
// Where sums are rounded, each variant has an order of additions, which shows in the last bits of its
// results.
#pragma once

#include "filters/filter.h"
#include "simd/ordered_sums.h"

namespace zep::ZEP_VARIANT {

// An image, or a piece of one, and where its results go, which may be the same.
template <class T>
struct Task {
  BorderedImage<T> src;
  Image<T> dst;
  bool isInPlace;
  Workspace work;
};

// A call of a filter with a border, after its checks.
template <class T>
struct BoxCall {
  BorderedImage<T> src;
  Image<T> dst;
  Size mask;
  Workspace work;
  bool isInPlace;
  bool isSmall;  // no larger than a window, and not all in memory: it is copied first, with its border
  Cut cut;       // where sums are rounded: pieces begin them anew

  // Calls filter(piece, isInPlace) for every piece. Some sums have another order in place, but not in a piece
  // that is no larger than a window.
  template <class Filter>
  void inPieces(Filter filter) const {
    filterPieces(
        src, dst, cut, work,
        [&](const Piece<T, T>& piece) {
          const bool isLarge = piece.size.width > mask.width && piece.size.height > mask.height;
          filter(piece, piece.replacesSource && !isSmall && (isLarge || cut == Cut::none));
        },
        isInPlace);
  }

  // The same for filters that make their own border: filter(task, isInPlace). They may do all at once.
  template <class Filter>
  void inTasks(bool atOnce, Filter filter) const {
    if (atOnce) return filter(Task<T>{src, dst, isInPlace, work}, false);
    inPieces([&](const Piece<T, T>& piece, bool hasOrderInPlace) {
      const Image<const T> image = piece.src.from(src.reach.left, src.reach.top);
      filter(Task<T>{{image, piece.size, zepMoreAround, src.reach, T(0)},
                     piece.dst,
                     piece.replacesSource,
                     piece.work},
             hasOrderInPlace);
    });
  }
};

template <class T>
ZepStatus checkBoxCall(const T* src, int srcStep, const T* dst, int dstStep, ZepRoiSize size, ZepRoiSize mask,
                       int borderType, const T* borderValue, const u8* buffer) {
  const bool isBorder = isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType);
  if (sizeof(T) == 2 && !isBorder) return zepStsBorderErr;  // 16-bit images have this first
  if (!src || !dst || !buffer) return zepStsNullPtrErr;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (size.width <= 0 || size.height <= 0) return zepStsSizeErr;
  if (mask.width <= 0 || mask.height <= 0) return zepStsMaskSizeErr;
  if (!isBorder) return zepStsBorderErr;
  if (Border(borderType & 15) == Border::constant && !borderValue) return zepStsNullPtrErr;
  return zepStsNoErr;
}

// What all exports with a border do: filter(call) fills dst.
template <class T, class Filter>
ZepStatus filterBox(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size, ZepRoiSize mask,
                    int borderType, const T* borderValue, u8* buffer, Filter filter) {
  if (const ZepStatus error =
          checkBoxCall(src, srcStep, dst, dstStep, size, mask, borderType, borderValue, buffer))
    return error;
  const bool isInPlace = src == dst, isInMemory = (borderType & zepMoreAround) == zepMoreAround;
  if (mask.width == 1 && mask.height == 1) {
    if (!isInPlace) copyImage<T>(size, {src, srcStep}, {dst, dstStep});
    return zepStsNoErr;
  }
  BorderedImage<T> image({src, srcStep}, size, borderType, reachOf(mask),
                         borderValueOf(borderType, borderValue));
  const bool isSmall = !isInMemory && usualCut(image) == Cut::none;
  if (isInPlace && !isSmall) image.image.step = dstStep;
  filter(BoxCall<T>{image,
                    {dst, dstStep},
                    mask,
                    Workspace(buffer),
                    isInPlace,
                    isSmall,
                    isSmall || isInMemory ? Cut::none : Cut::sides});
  return zepStsNoErr;
}

// ---- Sums of columns: those of the rows that the windows of one row of results cover

// Like mapRow(), but it does not align its stores: sums are read more often than written.
template <class S, class T, class F>
ZEP_INLINE void mapSums(T* dst, std::ptrdiff_t n, F f) {
  constexpr int kFewest = 16 / smallest(sizeof(S), sizeof(T)), N = kLanes<T> < kFewest ? kFewest : kLanes<T>;
  if (n < N) return mapShortRow<N, kFewest>(dst, n, f);
  const auto last = f(Whole<N>{n - N});  // before its sums change
  for (std::ptrdiff_t i = 0; i < n - N; i += N) store(dst + i, f(Whole<N>{i}));
  store(dst + n - N, last);
}

// sums = from + a row that enters - a row that leaves.
template <class L, class T>
[[gnu::noinline]] void moveDown(const L* from, L* sums, const T* entering, const T* leaving,
                                std::ptrdiff_t n) {
  // Integers are subtracted as such, which saves a conversion to floats.
  using Difference = std::conditional_t<std::is_integral_v<T> && std::is_same_v<L, float>, s32, L>;
  mapSums<T>(sums, n, [=](auto at) {
    return at(from) + convert<L>(convert<Difference>(at(entering)) - convert<Difference>(at(leaving)));
  });
}

template <class L, class T>
void sumOfRows(L* sums, Image<const T> rows, Size size) {
  mapSums<T>(sums, size.width, [=](auto at) {
    Vec<L, at.kCount> sum = 0;
    for (std::ptrdiff_t y = 0; y < size.height; ++y) sum += convert<L>(at(rows.row(y)));
    return sum;
  });
}

// ---- Sums of floats along a row

// sum + from[0] + ... + from[n - 1]. Long rows are added in blocks: `lead` elements first, which is how far
// the next boundary of the registers is. That is addInBlocks(), but by whole registers: long windows take up
// to half as long again without them.
inline float addFloats(float sum, const float* from, std::ptrdiff_t n, std::ptrdiff_t lead = 0) {
  constexpr int kN = kVariant < 3 ? 4 : 8;
  const auto terms = [from](std::ptrdiff_t i) { return Element{i}(from); };
  std::ptrdiff_t i = 0;
  if (n >= lead + 2 * kN) {
    sum = addSingly(sum, terms, i, lead);
    auto block = join(load<kN>(&sum, 1), Vec<float, kN>(0));  // a sum for each place, the first one begun
    for (; n - i >= 2 * kN; i += 2 * kN) block += load<2 * kN>(from + i);
    sum = ZEP_VARIANT::sum(lower(block) + upper(block));
  }
  return addSingly(sum, terms, i, n);
}

// The results of a row: resultOf() of the sums of its windows, each made from the one before. One more sum
// has to stand behind those of the columns.
template <class T, class F>
void runAlongSums(const float* sums, T* results, std::ptrdiff_t width, std::ptrdiff_t window, F resultOf) {
  float sum = addFloats(0, sums, window);
  const auto nextFour = [&](Vec<float, 4> changes) {
    const float second = sum + changes.r[0], third = second + changes.r[1], fourth = third + changes.r[2];
    const Vec<float, 4> windows(typename Vec<float, 4>::Raw{sum, second, third, fourth});
    sum = fourth + changes.r[3];
    return windows;
  };
  scanRow<8>(width, [&](auto at) {
    const auto changes = at(sums + window) - at(sums);
    const auto first = nextFour(lower(changes));
    at.put(results, resultOf(join(first, nextFour(upper(changes)))));
  });
}

// Means from the sums of columns, each row of them made from the one above.
template <class T, class F>
void runDownColumns(const Piece<T, T>& piece, Size mask, F resultOf) {
  const std::ptrdiff_t columns = piece.size.width + mask.width - 1;
  Workspace work = piece.work;
  float* const sums = work.take<float>(columns + 1);
  LateRows<T> results(piece.dst, piece.size, piece.replacesSource, (mask.height - 1) / 2, work);
  sumOfRows(sums, piece.src, {columns, mask.height});
  Element{columns}.put(sums, 0.0f);
  for (std::ptrdiff_t y = 0; y < piece.size.height; ++y) {
    if (y > 0) moveDown(sums, sums, piece.src.row(y - 1 + mask.height), piece.src.row(y - 1), columns);
    runAlongSums(sums, results.from(y).first, piece.size.width, mask.width, resultOf);
  }
}

// ---- From sums to means of integers

enum class Ties { away, byThread };  // away from zero, or as the thread rounds
inline constexpr Ties kTies = kVariant < 2 ? Ties::away : Ties::byThread;

// The sum times a factor, in floats.
template <class T, Ties kTies = kTies>
struct Product {
  float factor;

  template <int N>
  ZEP_INLINE Vec<T, N> operator()(Vec<float, N> sums) const {
    const auto means = sums * factor;
    if constexpr (kTies == Ties::byThread) return saturate<T>(round(means));
    const auto half = std::is_signed_v<T> ? (means & -0.0f) | 0.5f : Vec<float, N>(0.5f);
    const auto rounded = truncate(means + half);
    if constexpr (std::is_same_v<T, u16>)  // as saturate<u16>() does it here, but nothing is near INT32_MIN
      return as<u16>(saturate<s16>(rounded - 0x8000)) ^ 0x8000;
    return saturate<T>(rounded);
  }
  template <int N>
  ZEP_INLINE Vec<T, N> operator()(Vec<s32, N> sums) const {
    return (*this)(convert<float>(sums));
  }
  template <int N>
  ZEP_INLINE Vec<T, N> operator()(Vec<s16, N> sums) const {  // without a sign
    return (*this)(convert<s32>(as<u16>(sums)));
  }
};

inline float factorOf(Size mask) { return 1.0f / (float(mask.width) * float(mask.height)); }

// For 16-bit images under windows whose sums have more digits than floats, in the order of the variant.
template <class T>
void filterRoundedSums(const Piece<T, T>& piece, Size mask);

}  // namespace zep::ZEP_VARIANT
