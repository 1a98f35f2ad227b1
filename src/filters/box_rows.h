// Means of floats and doubles from the sums of rows: one order of additions for all of them.
//
// The accumulator holds the sum of all rows of a window but the last. That one comes in, the total gives a
// result, and the first row of the window goes out again: its sums have been kept until then. All of this
// stands in the rows of dst, which wait for their results anyway; in place it stands in a ring of other rows.
#pragma once

#include "filters/box.h"

namespace zep::ZEP_VARIANT {

// What is done with the sums of a row, in the order of the rows.
enum class Role : char {
  first = 'A',    // they begin the accumulator, and are kept
  early = 'B',    // added and kept
  passing = 'C',  // added only, as no result comes after the last window with this row
  middle = 'D',   // give a result, and are kept
  late = 'E',     // give a result
  last = 'F',     // give the last result
  only = 'G',     // are a window of one row
};
constexpr bool isBeforeResults(Role role) { return role <= Role::passing; }
constexpr bool isKept(Role role) {
  return role == Role::first || role == Role::early || role == Role::middle;
}

// The rows that a row of sums meets. Some of them may be the same row.
template <class T>
struct Stations {
  T* accumulator;
  T* nextAccumulator;
  T* kept;
  const T* leaving;
  T* results;
  T factor;
};

// The accumulator with these sums.
template <Role kRole, class At, class V, class T>
ZEP_INLINE V totalOf(At at, V sums, const Stations<T>& to) {
  if constexpr (kRole == Role::first || kRole == Role::only)
    return sums;
  else
    return at(to.accumulator) + sums;
}

template <Role kRole, class At, class V, class T>
ZEP_INLINE void deliver(At at, V sums, V total, const Stations<T>& to) {
  if constexpr (isBeforeResults(kRole)) {
    at.put(to.accumulator, total);
  } else {
    V next;
    if constexpr (kRole == Role::middle || kRole == Role::late) next = total - at(to.leaving);
    at.put(to.results, total * to.factor);
    if constexpr (kRole == Role::middle || kRole == Role::late) at.put(to.nextAccumulator, next);
  }
  if constexpr (isKept(kRole)) at.put(to.kept, sums);
}

// Calls sumRow.operator()<kRole>(y, stations) for every row of a piece whose windows have `window` rows.
// Where two rows in a row have the middle role, sumTwoRows.operator()(y, stations, stations of the next row)
// may take them.
template <class T, class SumRow, class SumTwoRows>
void sumRows(std::ptrdiff_t height, std::ptrdiff_t window, Image<T> dst, Image<T> keeping,
             std::ptrdiff_t rowsToKeep, T factor, SumRow sumRow, SumTwoRows sumTwoRows) {
  const std::ptrdiff_t begun = smallest(window, height) - 1;  // where the accumulator begins
  const auto stationsOf = [=](std::ptrdiff_t y) {
    const auto slot = [=](std::ptrdiff_t i) {
      i = smallest(i, height - 1);
      return keeping.row(
          i < rowsToKeep ? i : i % rowsToKeep);  // a division takes long, and most images need none
    };
    const std::ptrdiff_t result = y - window + 1;
    return Stations<T>{
        slot(y < begun ? begun : y), slot(y + 1), slot(y), slot(result), dst.row(result), factor};
  };
  for (std::ptrdiff_t y = 0; y < height + window - 1; ++y) {
    const Stations<T> to = stationsOf(y);
    if (window == 1)
      sumRow.template operator()<Role::only>(y, to);
    else if (y == 0)
      sumRow.template operator()<Role::first>(y, to);
    else if (y < begun)
      sumRow.template operator()<Role::early>(y, to);
    else if (y < window - 1)
      sumRow.template operator()<Role::passing>(y, to);
    else if (y < height - 2 && sumTwoRows(y, to, stationsOf(y + 1)))
      ++y;
    else if (y < height - 1)
      sumRow.template operator()<Role::middle>(y, to);
    else if (y < height + window - 2)
      sumRow.template operator()<Role::late>(y, to);
    else
      sumRow.template operator()<Role::last>(y, to);
  }
}

}  // namespace zep::ZEP_VARIANT
