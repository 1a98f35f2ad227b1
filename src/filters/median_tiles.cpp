// Medians of windows up to 19 x 19 pixels, and of longer flat ones, for 16 results at a time.
//
// The windows of 4 x 4 neighbouring results, a tile, have most of their pixels in common: those are sorted
// once. Then the tile is halved again and again, and each half adds the columns or rows that its own results
// share. Whatever has too many smaller or greater pixels beside it to be the median is dropped on the way.
// Nothing depends on the values of pixels, so each lane of a vector has a tile of its own.
//
// Sorted lists lie in memory here, a vector for each place, and are merged by the rule of sorted.h.
#include "filters/median_engines.h"
#include "filters/median_order.h"
#include "filters/sorted.h"

namespace zep::ZEP_VARIANT {
namespace {

// ---- Merging into long lists

template <int kN, class V>
Sorted<V, kN> readList(const V* list) {
  Sorted<V, kN> values;
  repeat<kN>([&](auto i) { values.set(i, list[i]); });
  return values;
}
template <int kN, class V>
void writeList(V* list, const Sorted<V, kN>& values) {
  repeat<kN>([&](auto i) { list[i] = values[i]; });
}
template <class V>
void writeTwo(V* list, V a, V b) {
  list[0] = min(a, b);
  list[1] = max(a, b);
}

// Values that travel up a list: the next one of the list comes in, and the lowest of all goes out.
template <int kN, class V>
V exchange(Sorted<V, kN>& travellers, V next) {
  const V lowest = min(travellers[0], next);
  next = max(travellers[0], next);
  repeat<kN - 1>([&](auto i) {
    travellers.set(i, min(travellers[i + 1], next));
    next = max(travellers[i + 1], next);
  });
  travellers.set(kN - 1, next);
  return lowest;
}
// The same for as many values as travel, which stand at every second place of the list.
template <int kN, class V>
Sorted<V, kN> exchange(Sorted<V, kN>& travellers, const V* list) {
  Sorted<V, kN> next;
  repeat<kN>([&](auto i) { next.set(i, list[2 * i]); });
  const auto all = merge(travellers, next);
  travellers = pick<kN, kN>(all);
  return pick<kN, 0>(all);
}

// Writes the n values of a list and kAdded more in their order, without the lowest `dropped` ones and at
// least `kept` of them. `to` may be the list. The kAdded places before and behind what is kept get lost.
template <int kAdded, class V>
[[gnu::noinline, gnu::flatten]] void mergeInto(V* to, const V* list, int n, const V* added, int dropped,
                                               int kept) {
  constexpr int kHalf = kAdded / 2;
  const auto travellers = readList<kAdded>(added);
  auto even = pick<kHalf, 0, 2>(travellers), odd = pick<kHalf, 1, 2>(travellers);
  n = int(smallest(n, dropped + kept));
  to -= dropped;
  V waiting;  // the last one of the odd places, for the next one of the even places
  int i = 0;
  for (; i + kAdded <= n; i += kAdded, to += kAdded) {
    const auto x = exchange(even, list + i), y = exchange(odd, list + i + 1);
    if (i > 0)
      writeTwo(to - 1, waiting, x[0]);
    else
      to[0] = x[0];
    repeat<kHalf - 1>([&](auto j) { writeTwo(to + 2 * j + 1, y[j], x[j + 1]); });
    waiting = y[kHalf - 1];
  }
  for (; i < n; ++i, ++to) {
    if (i % 2) {
      waiting = exchange(odd, list[i]);
      continue;
    }
    const V x = exchange(even, list[i]);
    if (i > 0)
      writeTwo(to - 1, waiting, x);
    else
      to[0] = x;
  }
  if (n % 2) {
    repeat<kHalf>([&](auto j) { writeTwo(to + 2 * j, odd[j], even[j]); });
  } else {
    writeTwo(to - 1, waiting, even[0]);
    repeat<kHalf - 1>([&](auto j) { writeTwo(to + 2 * j + 1, odd[j], even[j + 1]); });
    to[kAdded - 1] = odd[kHalf - 1];
  }
}

template <class V>
void insertInto(V* to, const V* list, int n, V value) {
  for (int i = 0; i < n; ++i) {
    const V next = list[i];
    to[i] = min(next, value);
    value = max(next, value);
  }
  to[n] = value;
}

constexpr int kMostAdded = 16;

// `added` is 1 or an even number up to kMostAdded: what odd windows need.
template <class V>
void mergeInto(V* to, const V* list, int n, const V* values, int added, int dropped, int kept) {
  static constexpr decltype(&mergeInto<2, V>) kMerges[] = {
      mergeInto<2, V>,  mergeInto<4, V>,  mergeInto<6, V>,  mergeInto<8, V>,
      mergeInto<10, V>, mergeInto<12, V>, mergeInto<14, V>, mergeInto<16, V>};
  if (added == 1)
    insertInto(to - dropped, list, n, *values);
  else
    kMerges[added / 2 - 1](to, list, n, values, dropped, kept);
}

// ---- Tiles

// What is compared instead of T here, so that one engine serves several types. Minima of 32-bit integers
// exist from SSE4.1 on.
template <class T>
using TileKey =
    std::conditional_t<sizeof(T) == 2, s16, std::conditional_t<sizeof(T) == 4 && kVariant >= 2, s32, T>>;

// A block of results and the pixels around them. They lie in 16 planes, one for each place in a tile, where
// the tiles of all rows follow each other, so that a vector may run over the end of a row. Results take the
// places of pixels that are done.
template <class K>
class Tiles {
 public:
  static constexpr int kLongestSide = 255;  // of a window
  static constexpr int kRowsAtOnce = 8;

  Tiles(Size window, Size size)
      : width(int(window.width)),
        height(int(window.height)),
        median(width * height / 2),
        size(size),
        pitch((size.width + 3) / 4 + (width + 2) / 4),
        planeSize(((size.height + 3) / 4 + (height + 2) / 4) * pitch + 2 * kN) {}

  // All of it is one piece of memory, aligned to 64 bytes.
  std::ptrdiff_t bytes() const {
    return listsFor(width, height) * sizeof(V) + (16 * planeSize + kRowsAtOnce * rowLength()) * sizeof(K);
  }
  void useMemory(void* memory) {
    lists = static_cast<V*>(memory);
    planes = reinterpret_cast<K*>(lists + listsFor(width, height));
  }

  // Room for a few rows on their way in or out. They go in several at a time: to read what was just written
  // at another alignment takes long.
  K* rowOfPixels(std::ptrdiff_t i) const { return planes + 16 * planeSize + i * rowLength(); }

  // Takes row y from rowOfPixels(y % kRowsAtOnce), from the top to the bottom, as each writes into the next.
  template <class T>
  void putRow(std::ptrdiff_t y) {
    const T* from = reinterpret_cast<const T*>(rowOfPixels(y % kRowsAtOnce));
    K* to = planesOf(y);
    for (std::ptrdiff_t x = 0; x < pitch; x += kN, from += 4 * kN, to += kN) {
      const auto vector = [=](int i) { return reordered<K>(load<kN>(from + i * kN)); };
      const V a = vector(0), b = vector(1), c = vector(2), d = vector(3);
      const V even = evenLanes(a, b), moreEven = evenLanes(c, d), odd = oddLanes(a, b),
              moreOdd = oddLanes(c, d);
      store(to, evenLanes(even, moreEven));
      store(to + planeSize, evenLanes(odd, moreOdd));
      store(to + 2 * planeSize, oddLanes(even, moreEven));
      store(to + 3 * planeSize, oddLanes(odd, moreOdd));
    }
  }
  // The results of row y.
  template <class T>
  const T* getRow(std::ptrdiff_t y) const {
    T* const row = reinterpret_cast<T*>(rowOfPixels(0));
    const K* from = planesOf(y);
    for (std::ptrdiff_t x = 0; x < size.width; x += 4 * kN, from += kN) {
      const auto plane = [=, this](int i) { return reordered<T>(load<kN>(from + i * planeSize)); };
      const auto a = plane(0), b = plane(1), c = plane(2), d = plane(3);
      const auto even = zipLower(a, c), moreEven = zipUpper(a, c), odd = zipLower(b, d),
                 moreOdd = zipUpper(b, d);
      store(row + x, zipLower(even, odd));
      store(row + x + kN, zipUpper(even, odd));
      store(row + x + 2 * kN, zipLower(moreEven, moreOdd));
      store(row + x + 3 * kN, zipUpper(moreEven, moreOdd));
    }
    return row;
  }

  [[gnu::noinline]] void findMedians() {
    int across[kLongestSide + 3], down[kLongestSide + 3];
    for (int x = 0; x < width + 3; ++x) across[x] = int(x % 4 * planeSize + x / 4);
    for (int y = 0; y < height + 3; ++y) down[y] = int(y % 4 * 4 * planeSize + y / 4 * pitch);
    const auto findTiles = [&](std::ptrdiff_t i, std::ptrdiff_t count) {
      for (const std::ptrdiff_t end = i + count; i < end; i += kN) {
        V medians[16];
        first = planes + i;
        findMedians({across, width, 1}, {down, height, 4}, medians);
        for (int place = 0; place < 16; ++place) store(planes + place * planeSize + i, medians[place]);
      }
    };
    const std::ptrdiff_t rows = (size.height + 3) / 4, tiles = (size.width + 3) / 4;
    if ((tiles + kN - 1) / kN * kN <= pitch)  // whole vectors for each row, without what is only read
      for (std::ptrdiff_t y = 0; y < rows; ++y) findTiles(y * pitch, tiles);
    else
      findTiles(0, (rows - 1) * pitch + tiles);
  }

 private:
  using V = Vec<K>;
  static constexpr int kN = V::kCount;

  // One of the two directions of a tile. They change places as the tile is halved.
  struct Direction {
    const int* pixels;  // where the pixels of the tile's windows lie, from the first of them
    int window;         // how many a window has
    int result;         // from one result to the next

    Direction from(int i) const { return {pixels + i, window, result}; }
  };

  static V evenLanes(V a, V b) {
    return shuffle(a, b, [](int i) { return 2 * i; });
  }
  static V oddLanes(V a, V b) {
    return shuffle(a, b, [](int i) { return 2 * i + 1; });
  }
  std::ptrdiff_t rowLength() const { return 4 * (pitch + kN); }
  K* planesOf(std::ptrdiff_t y) const { return planes + y % 4 * 4 * planeSize + y / 4 * pitch; }

  // In vectors; measured for all windows.
  static std::ptrdiff_t listsFor(int width, int height) {
    const int shorter = width < height ? width : height, longer = width + height - shorter;
    return (shorter < 3 ? 2 : shorter < 5 ? 8 : shorter < 7 ? 19 : 21) * longer + 14 * shorter + 151;
  }

  // Of n pixels in order, only these can be the median of a window that has them all.
  constexpr int firstCandidate(int n) const { return n > median + 1 ? n - 1 - median : 0; }
  constexpr int candidates(int n) const { return (n < median + 1 ? n : median + 1) - firstCandidate(n); }

  V pixel(int place) const { return load<kN>(first + place); }
  template <int kCount>
  Sorted<V, kCount> sortedPixels(const int* places, int origin) const {
    Sorted<V, kCount> pixels;
    repeat<kCount>([&](auto i) { pixels.set(i, pixel(origin + places[i])); });
    return sort(pixels);
  }

  // n pixels in order. kCount is n where the compiler knows it, or 0.
  template <int kCount>
  [[gnu::noinline, gnu::flatten]] void sortPixels(V* to, int n, const int* places, int origin) const {
    if constexpr (kCount > 0) {
      writeList(to, sortedPixels<kCount>(places, origin));
    } else {
      int i = 0;
      for (; i + 4 <= n; i += 4) {
        V four[4];
        writeList(i > 0 ? four : to, sortedPixels<4>(places + i, origin));
        if (i > 0) mergeInto<4>(to, to, i, four, 0, i + 4);
      }
      if (i + 2 <= n) {
        V two[2];
        writeList(i > 0 ? two : to, sortedPixels<2>(places + i, origin));
        if (i > 0) mergeInto<2>(to, to, i, two, 0, i + 2);
        i += 2;
      }
      if (i < n) insertInto(to, to, i, pixel(origin + places[i]));
    }
  }

  // Adds `count` values in order to the candidates of n pixels. Returns where there is room behind the new
  // ones.
  [[gnu::noinline, gnu::flatten]] V* add(V* to, const V* core, int& n, const V* values, int count) const {
    while (count > 0) {
      const int added = count < kMostAdded ? count : kMostAdded;
      const int dropped = firstCandidate(n + added) - firstCandidate(n);
      mergeInto(to, core, candidates(n), values, added, dropped, candidates(n + added));
      core = to;
      n += added;
      values += added;
      count -= added;
    }
    return to + candidates(n) + 2 * kMostAdded;
  }

  // The same for kLists lists of kLength, with numbers that the compiler knows: all stays in registers.
  template <int kSide, int kPixels, int kLength, int kLists>
  static V* addKnown(V* to, const V* core, const V* values) {
    constexpr int kMedian = kSide * kSide / 2, kAdded = kLength * kLists, kAll = kPixels + kAdded;
    constexpr auto first = [](int n) { return n > kMedian + 1 ? n - 1 - kMedian : 0; };
    constexpr auto end = [](int n) { return n < kMedian + 1 ? n : kMedian + 1; };
    const auto added = [=] {
      if constexpr (kLists == 2)
        return merge(readList<kLength>(values), readList<kLength>(values + kLength));
      else
        return readList<kLength>(values);
    }();
    const auto all = merge(readList<end(kPixels) - first(kPixels)>(core), added);
    constexpr int kKept = end(kAll) - first(kAll);
    writeList(to, pick<kKept, first(kAll) - first(kPixels)>(all));
    return to + kKept;
  }

  void findMedians(Direction x, Direction y, V* medians) const {
    if (width == 7 && height == 7)
      sortTile<4, 4, 7>(x, y, medians);
    else if (width == 9 && height == 9)
      sortTile<4, 4, 9>(x, y, medians);
    else if (width > 3 && height > 3)
      sortTile<4, 4>(x, y, medians);
    else if (width < height)
      sortFlatTiles(y, x, medians);
    else
      sortFlatTiles(x, y, medians);
  }
  // For windows of up to three rows.
  void sortFlatTiles(Direction x, Direction y, V* medians) const {
    if (y.window == 3)
      for (int i = 0; i < 4; i += 2) sortTile<4, 2>(x, y.from(i), medians + i * y.result);
    else
      for (int i = 0; i < 4; ++i) sortTile<4, 1>(x, y.from(i), medians + i * y.result);
  }

  // A x B results. kSide is the side of a square window where the compiler knows it, or 0.
  template <int A, int B, int kSide = 0>
  [[gnu::noinline, gnu::flatten]] void sortTile(Direction x, Direction y, V* medians) const {
    constexpr int kCore = kSide ? kSide - 3 : 0;
    const int w = x.window - A + 1, h = y.window - B + 1, longer = w > h ? w : h, shorter = w + h - longer;
    V* const columns = lists;
    V* const rows = columns + 2 * (A - 1) * h;
    V* const line = rows + 2 * (B - 1) * w;
    V* core = line + longer + 2 * kMostAdded;
    V* room = core + longer + kMostAdded;
    // What stands beside the core: the columns to its left and right, the rows above and below.
#pragma GCC unroll 1
    for (int i = 0; i < 2 * (A - 1); ++i)
      sortPixels<kCore>(columns + i * h, h, y.pixels + B - 1,
                        x.pixels[i < A - 1 ? i : x.window + i - (A - 1)]);
#pragma GCC unroll 1
    for (int i = 0; i < 2 * (B - 1); ++i)
      sortPixels<kCore>(rows + i * w, w, x.pixels + A - 1, y.pixels[i < B - 1 ? i : y.window + i - (B - 1)]);

    const int* const along = w > h ? x.pixels + A - 1 : y.pixels + B - 1;
    const int* const across = w > h ? y.pixels + B - 1 : x.pixels + A - 1;
    int n = longer;
    sortPixels<kCore>(core, longer, along, across[0]);
    core += firstCandidate(n);
    for (int i = 1; i < shorter; ++i) {
      sortPixels<kCore>(line, longer, along, across[i]);
      room = add(core, core, n, line, longer);
    }
    halve<A, B, kSide>(x, y, medians, core, columns, columns + (A - 1) * h, rows, rows + (B - 1) * w, room);
  }

  // A x B results share w x h pixels, and `core` has what can be the median of them. Beside those wait A - 1
  // columns to the left and as many to the right, and B - 1 rows above and below, each in order. Both halves
  // go on with columns and rows in each other's roles.
  template <int A, int B, int kSide>
  [[gnu::noinline, gnu::flatten]] void halve(Direction x, Direction y, V* medians, const V* core,
                                             const V* left, const V* right, const V* above, const V* below,
                                             V* room) const {
    if (kSide) x.window = y.window = kSide;
    constexpr int kHalf = A / 2;
    const int w = x.window - A + 1, h = y.window - B + 1;
#pragma GCC unroll 1
    for (int side = 0; side < 2; ++side) {
      // The columns that the results of this half share too, and their first pixels.
      const V* const columns = side ? right : left + (kHalf - 1) * h;
      const int* const places = x.pixels + (side ? x.window - kHalf : kHalf - 1);
      if constexpr (A == 2 && B == 1) {
        *medians = medianOf(core, columns, h);
      } else if constexpr (A == 2 && B == 2) {
        V known[kSide + 1];
        V* const next = kSide ? known : room + kMostAdded;
        addColumns<A, B, kSide>(next, core, w * h, columns, h);
        for (int i = 0; i < 2; ++i)
          medians[i * y.result] =
              medianOf<kSide>(next, i ? below : above, w, pixel(*places + y.pixels[i * y.window]));
      } else {
        V* const next = room + kMostAdded;
        V* const rows = addColumns<A, B, kSide>(next, core, w * h, columns, h);
        V* const end = lengthenRows<A, B, kSide>(rows, above, below, places, y, w);
        const V* const moreRight = right + side * kHalf * h;
        if constexpr (B > 1)
          halve<B, kHalf, kSide>(y, x, medians, next, rows, rows + (B - 1) * (w + kHalf), left, moreRight,
                                 end + kMostAdded);
        else
          halve<kHalf, 1, kSide>(x, y, medians, next, left, moreRight, nullptr, nullptr, end + kMostAdded);
      }
      x = x.from(kHalf);
      medians += kHalf * x.result;
      left += kHalf * h;
    }
  }

  // The core of one half.
  template <int A, int B, int kSide>
  V* addColumns(V* to, const V* core, int n, const V* columns, int h) const {
    if constexpr (kSide > 0) {
      constexpr int kHeight = kSide - B + 1;
      return addKnown<kSide, (kSide - A + 1) * kHeight, kHeight, A / 2>(to, core, columns);
    } else {
      V* end = add(to, core, n, columns, h);
      if (A == 4) end = add(to, to, n, columns + h, h);
      return end;
    }
  }

  // Adds to the rows above and below the core the pixels that its new columns have there.
  template <int A, int B, int kSide>
  V* lengthenRows(V* to, const V* above, const V* below, const int* places, Direction y, int w) const {
    constexpr int kAdded = A / 2;
#pragma GCC unroll 1
    for (int i = 0; i < 2 * (B - 1); ++i, to += w + kAdded) {
      const int fromTop = i < B - 1 ? i : i - (B - 1);
      const V* const row = (i < B - 1 ? above : below) + fromTop * w;
      const auto added = sortedPixels<kAdded>(places, y.pixels[i < B - 1 ? fromTop : y.window + fromTop]);
      if constexpr (kSide > 0)
        writeList(to, merge(readList<kSide - A + 1>(row), added));
      else if constexpr (kAdded == 1)
        insertInto(to, row, w, added[0]);
      else {
        V two[2];
        writeList(two, added);
        mergeInto<2>(to, row, w, two, 0, w + 2);
      }
    }
    return to;
  }

  // Of a core of h + 1 candidates and a sorted column of h pixels: the smallest maximum over all ways to take
  // h + 1 of them.
  static V medianOf(const V* core, const V* column, int h) {
    V median = core[h];
    for (int i = 0; i < h; ++i) median = min(median, max(core[i], column[h - 1 - i]));
    return median;
  }
  // With a row of w pixels and one pixel more: the two places around the middle without that pixel, and the
  // pixel between them.
  template <int kSide>
  static V medianOf(const V* core, const V* row, int w, V pixel) {
    V low = core[w], high = core[w + 1];
    const auto take = [&](int i) {
      const V other = row[w - 1 - i];
      low = min(low, max(core[i], other));
      high = min(high, max(core[i + 1], other));
    };
    if constexpr (kSide > 0)
      repeat<kSide - 1>(take);
    else
      for (int i = 0; i < w; ++i) take(i);
    return max(low, min(high, pixel));
  }

  const int width, height, median;  // of a window
  const Size size;                  // of the results
  const std::ptrdiff_t pitch, planeSize;
  V* lists = nullptr;
  K* planes = nullptr;
  const K* first = nullptr;  // pixel of the tiles at hand
};

// ---- Images

// Whether tiles are faster than median_ranks.cpp; measured. Their time grows with the area of a window and
// with its sides, that of the others hardly at all.
template <class T>
bool areFaster(Size mask) {
  constexpr int kMost = sizeof(T) == 1 ? 640 : sizeof(T) == 2 ? 975 : 500;
  constexpr int kMostOfLines = sizeof(T) == 1 ? 400 : sizeof(T) == 2 ? 2060 : 900;
  const std::ptrdiff_t shorter = smallest(mask.width, mask.height),
                       longer = mask.width + mask.height - shorter;
  if (longer > Tiles<TileKey<T>>::kLongestSide || shorter * longer > 19 * 19) return false;
  const int cost = int(shorter * longer * (longer + 2 * shorter));
  return cost <= (shorter == 1 ? kMostOfLines : kMost) * int(sizeof(Vec<TileKey<T>>));
}

// The largest block of results that the memory has room for, or none. Narrow blocks would spend most of their
// time on the ends of their rows: only an image that is narrow itself has any below 32 pixels, or below twice
// the width of a window.
template <class T>
Size largestBlock(Size mask, Size area, std::ptrdiff_t bytes) {
  constexpr int kWidest = 1024;
  const std::ptrdiff_t fewest = (area.width + kWidest - 1) / kWidest, fewestRows = smallest(area.height, 16);
  for (std::ptrdiff_t parts = fewest;; parts *= 2) {
    const std::ptrdiff_t width = (area.width + parts - 1) / parts;
    if (parts > fewest && (width < 32 || width < 2 * mask.width)) return {0, 0};
    for (std::ptrdiff_t height = smallest(area.height, 64); height >= fewestRows && height > 0; height -= 4)
      if (Tiles<TileKey<T>>(mask, {width, height}).bytes() <= bytes) return {width, height};
  }
}

}  // namespace

template <class T>
bool findMediansOfTiles(const MedianRows<T>& wanted, MedianMemory memory) {
  if constexpr (sizeof(T) == 8) {
    return false;
  } else {
    const auto& [src, mask, top, height, dst] = wanted;
    if (!areFaster<T>(mask)) return false;
    const Size area{src.size.width, height}, largest = largestBlock<T>(mask, area, memory.bytes);
    if (largest.width == 0) return false;
    eachBlock(area, largest, [&](std::ptrdiff_t x, std::ptrdiff_t y, Size block) {
      Tiles<TileKey<T>> tiles(mask, block);
      tiles.useMemory(memory.first);
      const Size pixels = pixelsUnder(mask, block);
      for (std::ptrdiff_t i = 0; i < pixels.height; i += tiles.kRowsAtOnce) {
        const std::ptrdiff_t n = smallest(tiles.kRowsAtOnce, pixels.height - i);
        for (std::ptrdiff_t j = 0; j < n; ++j)
          src.copyRow(reinterpret_cast<T*>(tiles.rowOfPixels(j)), x - src.reach.left,
                      top + y - src.reach.top + i + j, pixels.width);
        for (std::ptrdiff_t j = 0; j < n; ++j) tiles.template putRow<T>(i + j);
      }
      tiles.findMedians();
      for (std::ptrdiff_t i = 0; i < block.height; ++i)
        copyPixels(tiles.template getRow<T>(i), dst.row(y + i) + x, block.width);
    });
    return true;
  }
}
template bool findMediansOfTiles(const MedianRows<u8>&, MedianMemory);
template bool findMediansOfTiles(const MedianRows<u16>&, MedianMemory);
template bool findMediansOfTiles(const MedianRows<s16>&, MedianMemory);
template bool findMediansOfTiles(const MedianRows<float>&, MedianMemory);
template bool findMediansOfTiles(const MedianRows<double>&, MedianMemory);

}  // namespace zep::ZEP_VARIANT
