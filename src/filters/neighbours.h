// The frame for filters of a pixel and its neighbours: windows of K x K pixels, where K is odd and small.
// From the source to the results everything stays in registers, the border too.
//
// Such a filter is two formulas: one makes something of the pixels in a row of the window, the other makes a
// result of its rows. The greatest of nine bytes:
//
//   filterNeighbours<3, u8>(
//       src, dst, [](auto left, auto here, auto right) { return max(max(left, here), right); },
//       [](auto above, auto here, auto below) { return max(max(above, here), below); });
//
// The first formula gets its pixels in lanes of the type that is named. The second one may be
// ForTwo{formula}, which gets one row more and gives TwoResults: the rows between the first and the last are
// work that both results share. A filter that wants more than that takes the rows from Neighbours itself.
#pragma once

#include "filters/row_taps.h"

namespace zep::ZEP_VARIANT {

// How many pixels are done side by side: those that fill a register as lanes of L, but 16 bytes at least.
template <class L, class S>
inline constexpr int kSideBySide = kLanes<L> * sizeof(S) < 16 ? 16 / sizeof(S) : kLanes<L>;
template <class S>
inline constexpr int kSideBySide<double, S> = kLanes<s64>;  // medians compare doubles as integers

// The rows of all windows, one column of vectors after the other.
template <int K, class L, class S, class OfRow>
class Neighbours {
 public:
  Neighbours(const BorderedImage<S>& src, OfRow ofRow) : src(src), ofRow(ofRow) {
    for (S& pixel : constantRow) pixel = src.value;
  }

  // Calls walk(at, height, row, dst) for every column of the results in rows y .. y + height - 1. row(i) is
  // what the formula makes of row y + i, to be asked for in turn, from the first one above on.
  // at.put(dst.row(i), v) writes the results of row y + i.
  template <int N = kSideBySide<L, S>, class D, class Walk>
  [[gnu::flatten]] void walkDown(std::ptrdiff_t y, std::ptrdiff_t height, Image<D> dst, Walk walk) const {
    const Image<const S> image = src.image.from(0, y - 1);
    OuterRow above[kReach], below[kReach];  // from the nearest on
    for (int i = 0; i < kReach; ++i) {
      above[i] = outerRow(y - 1 - i);
      below[i] = outerRow(y + height + i);
    }
    // Holds copies, as the compiler would read the members again after every store.
    const auto walkFrom = [=, ofRow = ofRow](auto at, auto taps) {
      const std::ptrdiff_t x = at.i;
      const auto row = [=, rows = image.from(x, 0)](std::ptrdiff_t i) mutable {
        const S* p;
        if (i < 0) {
          p = above[-1 - i].from(x);
        } else {
          p = rows.first = rows.row(1);
          // Hidden, or clang chooses between the rows anew for each of the taps.
          repeat<kReach>([&](auto k) { p = i < height + k ? p : hidden(below[k].from(x)); });
        }
        __builtin_prefetch(p + 128 / sizeof(S));  // a band has more rows than a processor follows by itself
        const auto pixels = taps(p);
        return ofTaps<K>(ofRow, [&](int k) { return inRegister(convert<L>(pixels(k))); });
      };
      at.i = 0;
      walk(at, height, row, dst.from(x, 0));
    };

    const std::ptrdiff_t last = src.size.width - N;
    // Wide enough: no vector needs a border at both sides, and the inner ones need none.
    if (last >= (N < K - 2 ? K - 1 : kReach)) {
      walkFrom(Whole<N>{0}, atEnds<true, false>(Whole<N>{0}));
      for (std::ptrdiff_t x = N; x < last; x += N)
        walkFrom(Whole<N>{kReach == 1 ? x : smallest(x, last - kReach)},
                 [](const S* p) { return tapsAround<K>(Whole<N>{0}, p); });
      walkFrom(Whole<N>{last}, atEnds<false, true>(Whole<N>{last}));
    } else if (last >= 0) {
      for (std::ptrdiff_t x = 0; x <= last; ++x) walkFrom(Whole<N>{x}, atEnds<true, true>(Whole<N>{x}));
    } else if constexpr (N * sizeof(S) > 16 && kVariant < 5) {
      walkDown<N / 2>(y, height, dst, walk);  // smaller vectors are cheaper than parts of large ones
    } else {
      const Rest<N> at{0, int(src.size.width)};
      walkFrom(at, atEnds<true, true>(at));
    }
  }

 private:
  static constexpr int kReach = K / 2;

  template <bool kBegins, bool kEnds, class At>
  auto atEnds(At at) const {
    return TapsAtEnds<K, kBegins, kEnds, At, S>(src, at);
  }

  // A row above or below the others. In one of a constant border, the same few pixels serve at every place.
  struct OuterRow {
    const S* first;
    std::ptrdiff_t stride;  // 0 for such a row, else 1

    const S* from(std::ptrdiff_t x) const { return first + x * stride; }
  };
  OuterRow outerRow(std::ptrdiff_t y) const {
    const std::ptrdiff_t place = src.rows(y);
    if (place == kNoPixel) return {constantRow + kReach, 0};
    return {src.image.row(place), 1};
  }

  const BorderedImage<S>& src;
  const OfRow ofRow;
  S constantRow[kSideBySide<L, S> + 2 * kReach];  // as much of a constant border as a column reads
};

// ---- The formula for the rows

template <class V>
struct TwoResults {
  V upper, lower;
};
template <class F>
struct ForTwo {
  F formula;
};

template <int K, class Row, class F>
ZEP_INLINE auto twoResults(const Row* rows, F ofRows) {
  const auto upper = ofTaps<K>(ofRows, [=](int i) { return rows[i]; });
  const auto lower = ofTaps<K>(ofRows, [=](int i) { return rows[i + 1]; });
  return TwoResults{upper, lower};
}
template <int K, class Row, class F>
ZEP_INLINE auto twoResults(const Row* rows, ForTwo<F> ofRows) {
  return ofTaps<K + 1>(ofRows.formula, [=](int i) { return rows[i]; });
}

// dst may be the source if there is a buffer for twelve rows of results: they wait there until no window
// needs what they replace.
template <int K, class L, class S, class D, class OfRow, class OfRows>
void filterNeighbours(const BorderedImage<S>& src, Image<D> dst, OfRow ofRow, OfRows ofRows,
                      void* buffer = nullptr) {
  const Neighbours<K, L, S, OfRow> neighbours(src, ofRow);
  const std::ptrdiff_t height = src.size.height, atOnce = buffer ? 6 : 16;
  Workspace work(buffer);
  LateRows<D> results(dst, src.size, buffer != nullptr, K / 2, work, atOnce);
  const auto filterColumn = [=](auto at, std::ptrdiff_t height, auto row, Image<D> dst) {
    const auto put = [&](auto rowOfResults) {
      at.put(dst.first, rowOfResults);
      // Variant 5 would keep two steps as well, in a register that the rows need.
      dst.first = kVariant >= 5 ? hidden(dst.row(1)) : dst.row(1);
    };
    decltype(row(0)) rows[K + 1];
    repeat<K - 1>([&](auto i) { rows[i] = row(i - K / 2); });
    std::ptrdiff_t y = 0;
#pragma GCC unroll 1  // or the compiler writes all rows out and keeps their addresses in memory
    for (; y + 2 <= height; y += 2) {  // two at a time: after one, what is kept would change its registers
      rows[K - 1] = row(y + K / 2);
      rows[K] = row(y + K / 2 + 1);
      const auto [upper, lower] = twoResults<K>(rows, ofRows);
      put(upper);
      put(lower);
      repeat<K - 1>([&](auto i) { rows[i] = rows[i + 2]; });
    }
    if (y < height) {
      rows[K] = rows[K - 1] = row(y + K / 2);
      put(twoResults<K>(rows, ofRows).upper);
    }
  };
  for (std::ptrdiff_t y = 0; y < height; y += atOnce)
    neighbours.walkDown(y, smallest(atOnce, height - y), results.from(y), filterColumn);
}

}  // namespace zep::ZEP_VARIANT
