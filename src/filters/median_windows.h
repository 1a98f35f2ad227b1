// Medians of small windows, unrolled: each lane of a vector has a window of its own.
//
// They go down an image, one vector wide, so that a row which is in order serves all results that need it.
// Most functions here take a region whose windows are all in memory: `src` begins where the window of the
// first result does.
#pragma once

#include <iterator>

#include "filters/neighbours.h"
#include "filters/sorted.h"

namespace zep::ZEP_VARIANT {

// What is compared instead of T: doubles in the order of their bits, which gives every NaN and both zeros a
// place. Before SSE4.1 there is no minimum of u16.
template <class T>
using Key = std::conditional_t<std::is_same_v<T, double>, s64,
                               std::conditional_t<std::is_same_v<T, u16> && (kVariant < 2), s16, T>>;

// Pixels as what is compared, or back again: the same bits have to turn.
template <class K, class T, int N>
Vec<K, N> reordered(Vec<T, N> v) {
  if constexpr (std::is_same_v<K, T>) {
    return v;
  } else if constexpr (sizeof(T) == 2) {
    return as<K>(v) ^ K(-0x8000);
  } else if constexpr (sizeof(T) == 4) {
    return as<K>(as<s32>(v) ^ ((as<s32>(v) >> 31) & 0x7FFFFFFF));
  } else if constexpr (kVariant < 2) {  // has no comparison of 64 bits
    const auto signs = shuffleGroups<2>(as<s32>(v) >> 31, [](int) { return 1; });
    return as<K>(as<s64>(v) ^ (as<s64>(signs) & INT64_MAX));
  } else {
    const auto bits = as<s64>(v);
    return as<K>(select(bits < 0, bits ^ INT64_MAX, bits));
  }
}

template <class T>
inline constexpr int kWindowsAtOnce = kLanes<Key<T>>;

template <class T>
auto loadKeys(const T* p) {
  return reordered<Key<T>>(inRegister(load<kWindowsAtOnce<T>>(p)));
}
template <class T, class V>
void storeKeys(T* p, V keys) {
  store(p, reordered<T>(keys));
}

// kN pixels from p on, in order; `stride` bytes from one to the next.
template <int kN, class T>
auto sortedPixels(const T* p, std::ptrdiff_t stride = sizeof(T)) {
  Sorted<Vec<Key<T>, kWindowsAtOnce<T>>, kN> pixels;
  const Image<const T> line{p, stride};
  repeat<kN>([&](auto i) { pixels.set(i, loadKeys(line.row(i))); });
  return sort(pixels);
}

// Calls f(x) for every vector of a row of n; the last one may overlap the one before it.
template <int kN, class F>
void eachVector(std::ptrdiff_t n, F f) {
  for (std::ptrdiff_t x = 0; x < n; x += kN) f(smallest(x, n - kN));
}

// ---- Windows of one row or of one column

template <class T, int kLength>
[[gnu::flatten]] void mediansOfLines(Image<const T> src, std::ptrdiff_t stride, Image<T> dst, Size size) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    eachVector<kWindowsAtOnce<T>>(size.width, [=, from = src.row(y), to = dst.row(y)](std::ptrdiff_t x) {
      storeKeys(to + x, sortedPixels<kLength>(from + x, stride)[kLength / 2]);
    });
}
template <class T, int kWidth>
void mediansOfRows(Image<const T> src, Image<T> dst, Size size) {
  mediansOfLines<T, kWidth>(src, sizeof(T), dst, size);
}
template <class T, int kHeight>
void mediansOfColumns(Image<const T> src, Image<T> dst, Size size) {
  mediansOfLines<T, kHeight>(src, src.step, dst, size);
}

// ---- Windows of 15 pixels. Two results share all rows but one each.

// Results of two rows. Where only the upper one is wanted, the other one's place is written twice.
template <class T, class V>
void storeTwo(Image<T> dst, std::ptrdiff_t y, std::ptrdiff_t height, V upper, V lower) {
  storeKeys(dst.row(smallest(y + 1, height - 1)), lower);
  storeKeys(dst.row(y), upper);
}

template <class T>
[[gnu::flatten]] void medians5x3(Image<const T> src, Image<T> dst, Size size) {
  eachVector<kWindowsAtOnce<T>>(size.width, [=](std::ptrdiff_t x) {
    const auto row = [=](std::ptrdiff_t y) {
      return sortedPixels<5>(src.row(smallest(y, size.height + 1)) + x);
    };
    auto first = row(0), second = row(1);
    for (std::ptrdiff_t y = 0; y < size.height; y += 2) {
      const auto third = row(y + 2), fourth = row(y + 3);
      const auto shared = merge(second, third);
      storeTwo(dst.from(x, 0), y, size.height, merged<7>(shared, first), merged<7>(shared, fourth));
      first = third;
      second = fourth;
    }
  });
}

template <class T>
[[gnu::flatten]] void medians3x5(Image<const T> src, Image<T> dst, Size size) {
  eachVector<kWindowsAtOnce<T>>(size.width, [=](std::ptrdiff_t x) {
    const auto row = [=](std::ptrdiff_t y) {
      return sortedPixels<3>(src.row(smallest(y, size.height + 3)) + x);
    };
    auto first = row(0), third = row(2), fourth = row(3);
    auto upper = merge(row(1), third);
    for (std::ptrdiff_t y = 0; y < size.height; y += 2) {
      const auto fifth = row(y + 4), sixth = row(y + 5);
      const auto lower = merge(fourth, fifth), shared = merge(upper, lower);
      storeTwo(dst.from(x, 0), y, size.height, merged<7>(shared, first), merged<7>(shared, sixth));
      first = third;
      third = fifth;
      fourth = sixth;
      upper = lower;
    }
  });
}

// ---- Windows of 5 x 5

// Compares the values at two places: the smaller one goes to `low`, the greater one to `high`.
struct Comparison {
  s8 low, high;
};
template <const auto& kComparisons, class V>
void compare(V* values) {
  repeat<std::size(kComparisons)>([=](auto i) {
    constexpr Comparison c = kComparisons[i];
    const V a = values[c.low], b = values[c.high];
    values[c.low] = min(a, b);
    values[c.high] = max(a, b);
  });
}
template <int kN, class V>
void copyValues(V* to, const V* from) {
  repeat<kN>([=](auto i) { to[i] = from[i]; });
}

// Five pixels into order, then two such rows, then what can still be the median of two such pairs, then the
// median of those with a fifth row: a search found the last three together.
inline constexpr Comparison kSortRow[] = {{0, 3}, {1, 4}, {0, 2}, {1, 3}, {0, 1},
                                          {2, 4}, {1, 2}, {3, 4}, {2, 3}};
inline constexpr Comparison kMergeRows[] = {{2, 7}, {4, 9}, {0, 5}, {4, 5}, {1, 6}, {7, 5}, {3, 8},
                                            {2, 4}, {3, 6}, {1, 2}, {3, 4}, {6, 7}, {8, 5}};
inline constexpr Comparison kMergePairs[] = {{17, 5},  {2, 14}, {7, 15}, {1, 16}, {0, 17},  {8, 18}, {6, 19},
                                             {9, 16},  {6, 11}, {7, 14}, {9, 11}, {4, 12},  {10, 7}, {3, 13},
                                             {12, 17}, {8, 13}, {7, 12}, {9, 8},  {14, 17}, {13, 11}};
inline constexpr Comparison kFindMedian[] = {{8, 23},  {8, 21},  {12, 24}, {13, 21}, {14, 22}, {7, 14},
                                             {12, 20}, {14, 20}, {13, 9},  {20, 9},  {14, 20}};
inline constexpr int kMedian = 20;

// One column of results, two at a time: of their six rows, the four in the middle serve both, and each pair
// of rows serves the next two results as well. row(y) has the five pixels around each place of a row.
template <class T, class At, class Row>
void medians5x5(At at, std::ptrdiff_t height, Row row, Image<T> dst) {
  constexpr bool kManyRegisters = kVariant >= 5;
  using V = Vec<Key<T>, At::kCount>;
  V room[35], *first = room, *second = first + 5, *third = second + 5, *pair = third + 5,
              *nextPair = pair + 10;
  // What waits for its turn stays in memory, to leave the registers to the others.
  asm("" : "+r"(first), "+r"(second), "+r"(third), "+r"(pair), "+r"(nextPair) : : "memory");
  V fourth[5], pairInRegisters[10], start[10];
  const auto loadSorted = [&](std::ptrdiff_t y, V* to) {
    const Sorted<V, 5> pixels = row(y);
    repeat<5>([&](auto i) { to[i] = pixels[i]; });
    compare<kSortRow>(to);
  };
  loadSorted(-2, start);
  copyValues<5>(first, start);
  loadSorted(-1, start);
  loadSorted(0, start + 5);
  copyValues<5>(second, start + 5);
  compare<kMergeRows>(start);
  copyValues<10>(kManyRegisters ? pairInRegisters : pair, start);
  loadSorted(1, fourth);
  for (std::ptrdiff_t y = 0; y < height; y += 2) {
    V lower[25], upper[25];
    copyValues<5>(lower, fourth);
    loadSorted(y + 2, lower + 5);
    copyValues<5>(third, lower + 5);
    compare<kMergeRows>(lower);
    copyValues<10>(lower + 10, kManyRegisters ? pairInRegisters : pair);
    copyValues<10>(kManyRegisters ? pairInRegisters : nextPair, lower);
    compare<kMergePairs>(lower);
    copyValues<20>(upper, lower);
    copyValues<5>(upper + 20, first);
    compare<kFindMedian>(upper);
    loadSorted(y + 3, fourth);
    copyValues<5>(lower + 20, fourth);
    compare<kFindMedian>(lower);
    at.put(dst.row(smallest(y + 1, height - 1)), reordered<T>(lower[kMedian]));
    at.put(dst.row(y), reordered<T>(upper[kMedian]));
    std::swap(first, second);
    std::swap(second, third);
    std::swap(pair, nextPair);
  }
}

// The medians of some rows of an image.
template <class T>
void medians5x5(const BorderedImage<T>& src, std::ptrdiff_t y, std::ptrdiff_t height, Image<T> dst) {
  const auto listPixels = [](auto... pixels) { return listOf(reordered<Key<T>>(pixels)...); };
  const Neighbours<5, T, T, decltype(listPixels)> neighbours(src, listPixels);
  neighbours.walkDown(y, height, dst, [](auto... column) { medians5x5(column...); });
}

// ---- The function for a window

template <class T>
using WindowMedians = void (*)(Image<const T> src, Image<T> dst, Size size);

// Null where there is none.
template <class T>
WindowMedians<T> mediansOf(Size window) {
  const auto [width, height] = window;
  if (width == 5 && height == 3) return medians5x3<T>;
  if (width == 3 && height == 5) return medians3x5<T>;
  if (width != 1 && height != 1) return nullptr;
  if (width * height > 15) return nullptr;
  static constexpr WindowMedians<T> kRows[] = {nullptr,
                                               mediansOfRows<T, 3>,
                                               mediansOfRows<T, 5>,
                                               mediansOfRows<T, 7>,
                                               mediansOfRows<T, 9>,
                                               mediansOfRows<T, 11>,
                                               mediansOfRows<T, 13>,
                                               mediansOfRows<T, 15>};
  static constexpr WindowMedians<T> kColumns[] = {nullptr,
                                                  mediansOfColumns<T, 3>,
                                                  mediansOfColumns<T, 5>,
                                                  mediansOfColumns<T, 7>,
                                                  mediansOfColumns<T, 9>,
                                                  mediansOfColumns<T, 11>,
                                                  mediansOfColumns<T, 13>,
                                                  mediansOfColumns<T, 15>};
  return (height == 1 ? kRows : kColumns)[width * height / 2];
}

// Compiled in median_windows.cpp.
extern template WindowMedians<u8> mediansOf(Size window);
extern template void medians5x5(const BorderedImage<u8>&, std::ptrdiff_t, std::ptrdiff_t, Image<u8>);
extern template WindowMedians<u16> mediansOf(Size window);
extern template void medians5x5(const BorderedImage<u16>&, std::ptrdiff_t, std::ptrdiff_t, Image<u16>);
extern template WindowMedians<s16> mediansOf(Size window);
extern template void medians5x5(const BorderedImage<s16>&, std::ptrdiff_t, std::ptrdiff_t, Image<s16>);
extern template WindowMedians<float> mediansOf(Size window);
extern template void medians5x5(const BorderedImage<float>&, std::ptrdiff_t, std::ptrdiff_t, Image<float>);
extern template WindowMedians<double> mediansOf(Size window);
extern template void medians5x5(const BorderedImage<double>&, std::ptrdiff_t, std::ptrdiff_t, Image<double>);

}  // namespace zep::ZEP_VARIANT
