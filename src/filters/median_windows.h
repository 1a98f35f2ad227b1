// Medians of small windows, unrolled: each lane of a vector has a window of its own.
//
// The functions here take a region whose windows are all in memory: `src` begins where the window of the
// first result does. They walk down the region, one vector wide, so that a row which is in order serves all
// results that need it.
#pragma once

#include <iterator>

#include "filters/filter.h"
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

// Two results at a time, one below the other: of their six rows, the four in the middle serve both, and each
// pair of rows serves the next two results as well. load(y, to) fetches the five pixels around each place of
// row y; `put(y, v)` takes the results of row y.
template <class V, class Load, class Put>
void medians5x5(std::ptrdiff_t height, Load load, Put put) {
  constexpr bool kManyRegisters = kVariant >= 5;
  V room[35], *first = room, *second = first + 5, *third = second + 5, *pair = third + 5,
              *nextPair = pair + 10;
  // What waits for its turn stays in memory, to leave the registers to the others.
  asm("" : "+r"(first), "+r"(second), "+r"(third), "+r"(pair), "+r"(nextPair) : : "memory");
  V fourth[5], pairInRegisters[10], start[10];
  const auto loadSorted = [&](std::ptrdiff_t y, V* to) {
    load(y, to);
    compare<kSortRow>(to);
  };
  loadSorted(0, start);
  copyValues<5>(first, start);
  loadSorted(1, start);
  loadSorted(2, start + 5);
  copyValues<5>(second, start + 5);
  compare<kMergeRows>(start);
  copyValues<10>(kManyRegisters ? pairInRegisters : pair, start);
  loadSorted(3, fourth);
  for (std::ptrdiff_t y = 0; y < height; y += 2) {
    V lower[25], upper[25];
    copyValues<5>(lower, fourth);
    loadSorted(y + 4, lower + 5);
    copyValues<5>(third, lower + 5);
    compare<kMergeRows>(lower);
    copyValues<10>(lower + 10, kManyRegisters ? pairInRegisters : pair);
    copyValues<10>(kManyRegisters ? pairInRegisters : nextPair, lower);
    compare<kMergePairs>(lower);
    copyValues<20>(upper, lower);
    copyValues<5>(upper + 20, first);
    compare<kFindMedian>(upper);
    loadSorted(y + 5, fourth);
    copyValues<5>(lower + 20, fourth);
    compare<kFindMedian>(lower);
    put(smallest(y + 1, height - 1), lower[kMedian]);
    put(y, upper[kMedian]);
    std::swap(first, second);
    std::swap(second, third);
    std::swap(pair, nextPair);
  }
}

// Fetches five pixels around each place of a row.
template <class T, class V>
void loadFive(const T* row, V* to) {
  repeat<5>([=](auto i) { to[i] = loadKeys(row + i); });
}

template <class T>
[[gnu::flatten]] void medians5x5(Image<const T> src, Image<T> dst, Size size) {
  using V = Vec<Key<T>, kWindowsAtOnce<T>>;
  eachVector<V::kCount>(size.width, [=](std::ptrdiff_t x) {
    medians5x5<V>(
        size.height,
        [=](std::ptrdiff_t y, V* to) { loadFive(src.row(smallest(y, size.height + 3)) + x, to); },
        [=](std::ptrdiff_t y, V medians) { storeKeys(dst.row(y) + x, medians); });
  });
}

// The same with a border that joins the other pixels in registers.
template <class T>
class Filter5x5 {
 public:
  explicit Filter5x5(const BorderedImage<T>& src) : src(src) {
    for (T& pixel : constantRow) pixel = src.value;
  }

  // Both pixels beside a vector are in the image, or both in the border, which repeats one pixel.
  static bool suitsWidth(std::ptrdiff_t width) { return width == kN || width >= kN + 2; }

  [[gnu::noinline]] void filterRows(std::ptrdiff_t y, std::ptrdiff_t height, Image<T> dst) const {
    const std::ptrdiff_t width = src.size.width, last = width - kN;
    const bool hasLeft = src.columns.has(-1), hasRight = src.columns.has(width);
    if (last == 0 && !hasLeft && !hasRight) return filterColumn(0, y, height, dst, atEnds<true, true>());
    if (!hasLeft) filterColumn(0, y, height, dst, atEnds<true, false>());
    for (std::ptrdiff_t x = hasLeft ? 0 : kN; x < (hasRight ? width : last); x += kN)
      filterColumn(smallest(x, src.columns.end - 2 - kN), y, height, dst, [](const T* p, V* to) {
        __builtin_prefetch(p + 128 / sizeof(T));  // a processor does not foresee a walk down the columns
        loadFive(p - 2, to);
      });
    if (!hasRight) filterColumn(last, y, height, dst, atEnds<false, true>());
  }

 private:
  static constexpr int kN = kWindowsAtOnce<T>;
  using V = Vec<Key<T>, kN>;

  // The pixels around each place of a vector that has a border to its left, to its right, or both.
  template <bool kLeft, bool kRight>
  auto atEnds() const {
    return [constant = src.columns.border == Border::constant ? &src.value : nullptr](const T* p, V* to) {
      const auto borderAt = [=](const T* nearest) {
        T pixel;  // which may not be aligned
        __builtin_memcpy(&pixel, constant ? constant : nearest, sizeof(T));
        return Vec<T, kN>(pixel);
      };
      const auto here = inRegister(load<kN>(p));
      to[2] = reordered<Key<T>>(here);
      if constexpr (kLeft) {
        const auto border = borderAt(p);
        to[0] = reordered<Key<T>>(lanesFrom<kN - 2>(border, here));
        to[1] = reordered<Key<T>>(lanesFrom<kN - 1>(border, here));
      } else {
        to[0] = loadKeys(p - 2);
        to[1] = loadKeys(p - 1);
      }
      if constexpr (kRight) {
        const auto border = borderAt(p + kN - 1);
        to[3] = reordered<Key<T>>(lanesFrom<1>(here, border));
        to[4] = reordered<Key<T>>(lanesFrom<2>(here, border));
      } else {
        to[3] = loadKeys(p + 1);
        to[4] = loadKeys(p + 2);
      }
    };
  }

  // The rows of the image, one after the other, from x on. Those above and below it cost no question.
  class Rows {
   public:
    Rows(const BorderedImage<T>& src, const T* constantRow, std::ptrdiff_t x, std::ptrdiff_t y)
        : constantRow(src.rows.border == Border::constant ? constantRow : nullptr),
          step(src.image.step),
          place(y - src.rows.first),
          last(src.rows.end - 1 - src.rows.first) {
      const std::ptrdiff_t nearest = place < 0 ? 0 : smallest(place, last);
      row = src.image.row(src.rows.first + nearest) + x;
    }
    const T* next() {
      const T* const here = constantRow && std::size_t(place) > std::size_t(last) ? constantRow : row;
      std::ptrdiff_t down = std::size_t(place) < std::size_t(last) ? step : 0;
      asm("" : "+r"(down));  // or the compiler writes the loop out for each case
      row = Image<const T>{row, down}.row(1);
      ++place;
      return here;
    }

   private:
    const T *const constantRow, *row;
    const std::ptrdiff_t step;
    std::ptrdiff_t place;
    const std::ptrdiff_t last;
  };

  template <class Load>
  [[gnu::flatten]] void filterColumn(std::ptrdiff_t x, std::ptrdiff_t first, std::ptrdiff_t height,
                                     Image<T> dst, Load load) const {
    Rows rows(src, constantRow + 2, x, first - 2);
    medians5x5<V>(
        height, [&](std::ptrdiff_t, V* to) { load(rows.next(), to); },
        [=](std::ptrdiff_t y, V medians) { storeKeys(dst.row(y) + x, medians); });
  }

  const BorderedImage<T>& src;
  T constantRow[kN + 4];  // as much of a constant border as a column reads
};

// ---- The function for a window

template <class T>
using WindowMedians = void (*)(Image<const T> src, Image<T> dst, Size size);

// Null where there is none.
template <class T>
WindowMedians<T> mediansOf(Size window) {
  const auto [width, height] = window;
  if (width == 5 && height == 5) return medians5x5<T>;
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
extern template class Filter5x5<u8>;
extern template WindowMedians<u16> mediansOf(Size window);
extern template class Filter5x5<u16>;
extern template WindowMedians<s16> mediansOf(Size window);
extern template class Filter5x5<s16>;
extern template WindowMedians<float> mediansOf(Size window);
extern template class Filter5x5<float>;
extern template WindowMedians<double> mediansOf(Size window);
extern template class Filter5x5<double>;

}  // namespace zep::ZEP_VARIANT
