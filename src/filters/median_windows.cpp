// Medians of small windows, unrolled: each lane of a vector has a window of its own.
//
// They go down an image, one vector wide, so that a row which is in order serves all results that need it.
#include <iterator>

#include "filters/median_engines.h"
#include "filters/median_order.h"
#include "filters/neighbours.h"
#include "filters/sorted.h"

namespace zep::ZEP_VARIANT {
namespace {

template <class T>
constexpr int kWindowsAtOnce = kLanes<Key<T>>;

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

constexpr int kLongestLine = 15;

template <class T, int kLength>
ZEP_INLINE void mediansOfLines(Image<const T> src, std::ptrdiff_t stride, Image<T> dst, Size size) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    eachVector<kWindowsAtOnce<T>>(size.width, [=, from = src.row(y), to = dst.row(y)](std::ptrdiff_t x) {
      storeKeys(to + x, sortedPixels<kLength>(from + x, stride)[kLength / 2]);
    });
}
template <class T, int kWidth>
[[gnu::flatten]] void mediansOfRows(Image<const T> src, Image<T> dst, Size size) {
  mediansOfLines<T, kWidth>(src, sizeof(T), dst, size);
}
template <class T, int kHeight>
[[gnu::flatten]] void mediansOfColumns(Image<const T> src, Image<T> dst, Size size) {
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
      const auto lower = merge(fourth, fifth);
      const auto shared = merge(upper, lower);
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
constexpr Comparison kSortRow[] = {{0, 3}, {1, 4}, {0, 2}, {1, 3}, {0, 1}, {2, 4}, {1, 2}, {3, 4}, {2, 3}};
constexpr Comparison kMergeRows[] = {{2, 7}, {4, 9}, {0, 5}, {4, 5}, {1, 6}, {7, 5}, {3, 8},
                                     {2, 4}, {3, 6}, {1, 2}, {3, 4}, {6, 7}, {8, 5}};
constexpr Comparison kMergePairs[] = {{17, 5},  {2, 14}, {7, 15}, {1, 16}, {0, 17},  {8, 18}, {6, 19},
                                      {9, 16},  {6, 11}, {7, 14}, {9, 11}, {4, 12},  {10, 7}, {3, 13},
                                      {12, 17}, {8, 13}, {7, 12}, {9, 8},  {14, 17}, {13, 11}};
constexpr Comparison kFindMedian[] = {{8, 23},  {8, 21},  {12, 24}, {13, 21}, {14, 22}, {7, 14},
                                      {12, 20}, {14, 20}, {13, 9},  {20, 9},  {14, 20}};
constexpr int kMedian = 20;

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
  if (width * height > kLongestLine) return nullptr;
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

// ---- Images

constexpr int kMostRows = 48;  // taller columns lose their lines of the cache where rows lie badly

// Takes windows from the image itself where they need no border, and from copies where they do.
template <class T>
class SmallWindows {
 public:
  SmallWindows(const BorderedImage<T>& src, Size mask, WindowMedians<T> medians)
      : src(src), mask(mask), medians(medians) {}

  void filterRows(std::ptrdiff_t first, std::ptrdiff_t height, Image<T> dst) const {
    const std::ptrdiff_t inside = src.rows.first + src.reach.top, below = src.rows.end - src.reach.bottom;
    for (std::ptrdiff_t y = first, end = first + height, n; y < end; y += n) {
      const std::ptrdiff_t next = y < inside ? inside : y < below ? below : end;
      n = smallest(kMostRows, next - y, end - y);
      filterColumns(y, n, y >= inside && y + n <= below, dst.from(0, y - first));
    }
  }

 private:
  static constexpr int kAtOnce = kWindowsAtOnce<T>;
  static constexpr int kWidest = 256 / sizeof(T);  // of the copies for rows above and below

  void filterColumns(std::ptrdiff_t y, std::ptrdiff_t height, bool hasRows, Image<T> dst) const {
    const auto [left, top, right, bottom] = src.reach;
    const std::ptrdiff_t width = src.size.width, end = smallest(width, src.columns.end - right);
    for (std::ptrdiff_t x = 0, n; x < width; x += n) {
      if (hasRows && src.columns.has(x - left) && x + kAtOnce <= end) {
        n = end - x;
        medians(src.image.from(x - left, y - top), dst.from(x, 0), {n, height});
      } else {
        n = smallest(hasRows ? kAtOnce : kWidest, width - x);
        const std::ptrdiff_t from = n < kAtOnce && width >= kAtOnce ? width - kAtOnce : x;
        filterCopy(from, y, {x + n - from, height}, dst.from(from, 0));
      }
    }
  }
  void filterCopy(std::ptrdiff_t x, std::ptrdiff_t y, Size size, Image<T> dst) const {
    T copy[(kWidest + kLongestLine) * 2 * kLongestLine];  // the sides need less
    Workspace work(copy);
    const Image<const T> pixels =
        src.copy(x - src.reach.left, y - src.reach.top, pixelsUnder(mask, size), work);
    if (size.width >= kAtOnce) return medians(pixels, dst, size);
    T results[kMostRows * kAtOnce];
    const Image<T> wide{results, sizeof(T) * kAtOnce};
    medians(pixels, wide, {kAtOnce, size.height});
    copyImage<T>(size, wide, dst);
  }

  const BorderedImage<T>& src;
  const Size mask;
  const WindowMedians<T> medians;
};

}  // namespace

template <class T>
bool findMediansInRegisters(const MedianRows<T>& wanted) {
  const auto& [src, mask, y, height, dst] = wanted;
  if (mask.width == 5 && mask.height == 5) {
    // Not a function of its own: in one that is local to this source, g++ runs short of registers.
    const auto listPixels = [](auto... pixels) { return listOf(reordered<Key<T>>(pixels)...); };
    const Neighbours<5, T, T, decltype(listPixels)> neighbours(src, listPixels);
    for (std::ptrdiff_t i = 0; i < height; i += kMostRows)
      neighbours.walkDown(y + i, smallest(kMostRows, height - i), dst.from(0, i),
                          [](auto... column) { medians5x5(column...); });
    return true;
  }
  const WindowMedians<T> medians = mediansOf<T>(mask);
  if (medians) SmallWindows<T>(src, mask, medians).filterRows(y, height, dst);
  return medians;
}
template bool findMediansInRegisters(const MedianRows<u8>&);
template bool findMediansInRegisters(const MedianRows<u16>&);
template bool findMediansInRegisters(const MedianRows<s16>&);
template bool findMediansInRegisters(const MedianRows<float>&);
template bool findMediansInRegisters(const MedianRows<double>&);

}  // namespace zep::ZEP_VARIANT
