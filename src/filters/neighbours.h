// The frame for filters of a pixel and its eight neighbours. From the source to the results everything stays
// in registers, the border too.
//
// Such a filter is two formulas: one makes something of three pixels in a row, the other makes a result of
// three such rows. The greatest of nine bytes:
//
//   filterNeighbours<u8>(
//       src, dst, [](auto left, auto here, auto right) { return max(max(left, here), right); },
//       [](auto above, auto here, auto below) { return max(max(above, here), below); });
//
// The first formula gets its pixels in lanes of the type that is named. The second one may also take four
// rows and give TwoResults, where the two rows in the middle are work that both results share.
#pragma once

#include "filters/filter.h"

namespace zep::ZEP_VARIANT {

// The row above or below others. In one of a constant border, the same few pixels serve at every place.
template <class T>
struct OuterRow {
  const T* first;
  std::ptrdiff_t stride;  // 0 for such a row, else 1

  const T* from(std::ptrdiff_t x) const { return first + x * stride; }
};

template <class V>
struct TwoResults {
  V upper, lower;
};

// How many pixels are done side by side: those that fill a register as lanes of L, but 16 bytes at least.
template <class L, class S>
inline constexpr int kSideBySide = kLanes<L> * sizeof(S) < 16 ? 16 / sizeof(S) : kLanes<L>;

template <class L, class S, class D, class OfRow, class OfRows>
class NeighbourFilter {
 public:
  NeighbourFilter(const BorderedImage<S>& src, OfRow ofRow, OfRows ofRows)
      : src(src), ofRow(ofRow), ofRows(ofRows) {
    for (S& pixel : constantRow) pixel = src.value;
  }

  // Makes the results of `height` rows from y on, one column of vectors after the other.
  template <int N = kSideBySide<L, S>>
  [[gnu::flatten]] void filterRows(std::ptrdiff_t y, std::ptrdiff_t height, Image<D> dst) const {
    const std::ptrdiff_t width = src.size.width;
    const Image<const S> rows = src.image.from(0, y);
    const OuterRow<S> above = outerRow(y - 1), below = outerRow(y + height);
    const auto filterFrom = [&](std::ptrdiff_t x, auto at, auto read) {
      filterColumn(at, read, above.from(x), rows.from(x, 0), below.from(x), height, dst.from(x, 0));
    };
    const auto filterEnd = [&](std::ptrdiff_t x, auto at) { filterFrom(x, at, atEnd(at, x)); };
    if (width >= N) {
      filterEnd(0, Whole<N>{});
      for (std::ptrdiff_t x = N; x < width - N; x += N) filterFrom(x, Whole<N>{}, inside<N>());
      if (width > N) filterEnd(width - N, Whole<N>{});
    } else if constexpr (N * sizeof(S) > 16 && kVariant < 5) {
      filterRows<N / 2>(y, height, dst);  // smaller vectors are cheaper than parts of large ones
    } else {
      filterEnd(0, Rest<N>{0, int(width)});
    }
  }

 private:
  OuterRow<S> outerRow(std::ptrdiff_t y) const {
    const std::ptrdiff_t place = src.rows(y);
    if (place == kNoPixel) return {constantRow + 1, 0};
    return {src.image.row(place), 1};
  }

  // What the first formula makes of the pixels at p and their neighbours.
  template <int N>
  auto inside() const {
    return [ofRow = ofRow](const S* p) {
      __builtin_prefetch(p + 128 / sizeof(S));  // a band has more rows than a processor follows by itself
      const auto pixels = [](const S* from) { return inRegister(convert<L>(load<N>(from))); };
      return ofRow(pixels(p - 1), pixels(p), pixels(p + 1));
    };
  }

  // The same for the first and the last column, from x on: there the border has a pixel in each row, which
  // joins the others in a register.
  template <class At>
  auto atEnd(At at, std::ptrdiff_t x) const {
    constexpr int N = At::kCount;
    const std::ptrdiff_t width = src.size.width;
    const std::ptrdiff_t left = x > 0 ? x - 1 : src.columns(-1);
    const std::ptrdiff_t right = x + N < width ? x + N : src.columns(width);
    return [=, ofRow = ofRow, value = &src.value](const S* p) {
      const auto pixel = [=](std::ptrdiff_t place) { return place == kNoPixel ? value : p + (place - x); };
      S before, after;  // neither may be aligned
      __builtin_memcpy(&before, pixel(left), sizeof(S));
      __builtin_memcpy(&after, pixel(right), sizeof(S));
      const Vec<S, N> pixels = inRegister(at(p, after));
      return ofRow(convert<L>(lanesFrom<N - 1>(Vec<S, N>(before), pixels)), convert<L>(pixels),
                   convert<L>(lanesFrom<1>(pixels, Vec<S, N>(after))));
    };
  }

  template <class Row>
  ZEP_INLINE auto twoResults(const Row& first, const Row& second, const Row& third, const Row& fourth) const {
    if constexpr (std::is_invocable_v<OfRows, Row, Row, Row, Row>)
      return ofRows(first, second, third, fourth);
    else
      return TwoResults{ofRows(first, second, third), ofRows(second, third, fourth)};
  }

  // The rows above and below may be those of a border.
  template <class At, class Read>
  ZEP_INLINE void filterColumn(At at, Read read, const S* above, Image<const S> rows, const S* below,
                               std::ptrdiff_t height, Image<D> dst) const {
    const auto readNext = [&](std::ptrdiff_t y) {
      rows.first = rows.row(1);
      return read(y < height ? rows.first : below);
    };
    auto first = read(above), second = read(rows.first);
    std::ptrdiff_t y = 0;
#pragma GCC unroll 1  // or the compiler writes all rows out and keeps their addresses in memory
    for (; y + 2 <= height; y += 2) {  // two at a time: after one, what is kept would change its registers
      const auto third = readNext(y + 1), fourth = readNext(y + 2);
      const auto results = twoResults(first, second, third, fourth);
      at.put(dst.row(y), results.upper);
      at.put(dst.row(y + 1), results.lower);
      first = third;
      second = fourth;
    }
    if (y < height) {
      const auto third = readNext(y + 1);
      at.put(dst.row(y), twoResults(first, second, third, third).upper);
    }
  }

  const BorderedImage<S>& src;
  const OfRow ofRow;
  const OfRows ofRows;
  S constantRow[kSideBySide<L, S> + 2];  // as much of a constant border as a column reads
};

// dst may be the source if there is a buffer for twelve rows of results: they wait there until no window
// needs what they replace.
template <class L, class S, class D, class OfRow, class OfRows>
void filterNeighbours(const BorderedImage<S>& src, Image<D> dst, OfRow ofRow, OfRows ofRows,
                      void* buffer = nullptr) {
  const NeighbourFilter<L, S, D, OfRow, OfRows> filter(src, ofRow, ofRows);
  const std::ptrdiff_t height = src.size.height, atOnce = buffer ? 6 : 16;
  Workspace work(buffer);
  LateRows<D> results(dst, src.size, buffer != nullptr, 1, work, atOnce);
  for (std::ptrdiff_t y = 0; y < height; y += atOnce)
    filter.filterRows(y, smallest(atOnce, height - y), results.from(y));
}

}  // namespace zep::ZEP_VARIANT
