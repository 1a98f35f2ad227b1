// A window is so many whole groups of four columns, and a rest of up to three. For every fourth column there
// is a running sum of the groups, so that four results are made side by side; the rest is added to each.
#include "filters/box.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

// One row of sums of columns, and what becomes of it.
template <class T>
struct SumsOfRow {
  float* columns;
  float* groups;  // the sums of four columns each, until they leave the window
  T* results;
};

template <class T, int kRest>
class RowOfGroups {
 public:
  RowOfGroups(const SumsOfRow<T>& row, std::ptrdiff_t window, Product<T> product)
      : row(row), inGroups(window / 4 * 4), product(product) {
    for (std::ptrdiff_t x = 0; x < inGroups; x += 4) {
      const Columns<4> column{row.columns + x};
      const auto group = kRest == 1 ? column(1) + (column(2) + column(3))
                                    : (column(1) + column(0)) + (column(2) + column(3));
      store(row.groups + x, group);
      running += kRest == 1 ? group + column(0) : group;
    }
  }

  // N results, four or eight: only the running sums have to go by fours.
  template <int N>
  ZEP_INLINE void makeResults(std::ptrdiff_t x) {
    using V = Vec<float, N>;
    const Columns<N> column{row.columns + x + inGroups};
    V rest = 0, entering;
    if constexpr (kRest == 0)
      entering = kSubtractsFirst ? ((column(1) + column(2)) + column(3)) + column(0)
                                 : (column(1) + column(0)) + (column(2) + column(3));
    if constexpr (kRest == 1) rest = column(0), entering = column(1) + (column(2) + column(3));
    if constexpr (kRest == 2) rest = column(1) + column(0), entering = (column(2) + column(3)) + rest;
    if constexpr (kRest == 3)
      rest = (kSubtractsFirst ? column(2) + column(1) + column(0) : column(1) + column(0) + column(2)),
      entering = column(3) + rest;
    store(row.groups + x + inGroups, entering);
    V leaving = loadByFours<N>(row.groups + x);
    if constexpr (kRest == 1) leaving = load<N>(row.columns + x) + leaving;
    const V change = entering - leaving;

    if constexpr (N == 4) {
      put(x, sumsOfWindows(rest, entering, leaving, change));
    } else {
      const auto first = sumsOfWindows(lower(rest), lower(entering), lower(leaving), lower(change));
      put(x, join(first, sumsOfWindows(upper(rest), upper(entering), upper(leaving), upper(change))));
    }
  }

  // What is left of the row, fewer than four results.
  void makeLast(std::ptrdiff_t x, std::ptrdiff_t width) const {
    Vec<float, 4> sums = running;
    for (int lane = 0; x < width; ++x, ++lane, sums = lanesFrom<1>(sums, sums)) {
      const auto column = [=, this](std::ptrdiff_t i) { return Element{x + inGroups + i}(row.columns); };
      const float rest = kRest == 0   ? 0
                         : kRest == 1 ? column(0)
                         : kRest == 2 ? column(1) + column(0)
                                      : (column(1) + column(0)) + column(2);
      float sum = firstLane(sums);
      if (lane == 2) sum = (sum + rest) - rest;  // two results are made at a time, and this one is in between
      Element{x}.put(row.results, firstLane(product(Vec<float, 8>(sum + rest))));
    }
  }

 private:
  // Takes the difference of what enters and what leaves at once.
  static constexpr bool kSubtractsFirst = kVariant >= 4;

  template <int N>
  struct Columns {
    const float* first;
    ZEP_INLINE auto operator()(std::ptrdiff_t i) const { return load<N>(first + i); }
  };

  // As they were stored: a load across two recent stores waits for both.
  template <int N>
  ZEP_INLINE static Vec<float, N> loadByFours(const float* from) {
    if constexpr (N == 4)
      return load<4>(from);
    else
      return join(load<4>(from), load<4>(from + 4));
  }

  // The sums of four windows; then `running` moves on.
  ZEP_INLINE Vec<float, 4> sumsOfWindows(Vec<float, 4> rest, Vec<float, 4> entering, Vec<float, 4> leaving,
                                         Vec<float, 4> change) {
    const auto sums = kRest == 0 ? running : running + rest;
    if constexpr (kRest == 1)
      running = (sums - leaving) + entering;
    else if constexpr (kSubtractsFirst)
      running += change;
    else if constexpr (kRest == 0)
      running = (running - leaving) + entering;
    else
      running = (running + entering) - leaving;
    return sums;
  }

  ZEP_INLINE void put(std::ptrdiff_t x, Vec<float, 8> sums) const { store(row.results + x, product(sums)); }
  ZEP_INLINE void put(std::ptrdiff_t x, Vec<float, 4> sums) const {
    store(row.results + x, product(join(sums, sums)), 4);
  }

  const SumsOfRow<T> row;
  const std::ptrdiff_t inGroups;
  const Product<T> product;
  Vec<float, 4> running = 0;
};

template <class... Rows>
ZEP_INLINE static void makeAll(std::ptrdiff_t width, Rows... rows) {
  std::ptrdiff_t x = 0;
  if constexpr (kVariant >= 3)
    for (; x + 8 <= width; x += 8) (rows.template makeResults<8>(x), ...);
  for (; x + 4 <= width; x += 4) (rows.template makeResults<4>(x), ...);
  (rows.makeLast(x, width), ...);
}

template <int kRest, class T>
static void makeRows(const SumsOfRow<T>& row, const SumsOfRow<T>* next, std::ptrdiff_t width,
                     std::ptrdiff_t window, Product<T> product) {
  const RowOfGroups<T, kRest> first(row, window, product);
  if (next)  // each row is one long chain of additions: two take little longer than one
    makeAll(width, first, RowOfGroups<T, kRest>(*next, window, product));
  else
    makeAll(width, first);
}

template <class T>
static void makeRows(const SumsOfRow<T>& row, const SumsOfRow<T>* next, std::ptrdiff_t width,
                     std::ptrdiff_t window, Product<T> product) {
  if (window == 1) {
    for (const SumsOfRow<T>* r : {&row, next})
      if (r) mapRow<float>(r->results, width, [=, sums = r->columns](auto at) { return product(at(sums)); });
    return;
  }
  switch (window % 4) {
    case 0:
      return makeRows<0>(row, next, width, window, product);
    case 1:
      return makeRows<1>(row, next, width, window, product);
    case 2:
      return makeRows<2>(row, next, width, window, product);
    case 3:
      return makeRows<3>(row, next, width, window, product);
  }
}

template <class T>
void filterRoundedSums(const Piece<T, T>& piece, Size mask) {
  const Product<T> product{factorOf(mask)};
  if constexpr (kVariant < 2) return runDownColumns(piece, mask, product);

  const Size size = piece.size;
  const std::ptrdiff_t columns = size.width + mask.width - 1;
  const int atOnce = mask.height > 1 ? 2 : 1;  // the buffer for masks of one row has no room for two
  Workspace work = piece.work;
  SumsOfRow<T> rows[2] = {};
  for (int i = 0; i < atOnce; ++i)
    rows[i] = {work.take<float>(columns + 4), work.take<float>(columns + 4), {}};
  LateRows<T> results(piece.dst, size, piece.replacesSource, (mask.height - 1) / 2, work, atOnce);

  const auto moveBelow = [&](int from, int to, std::ptrdiff_t y) {
    moveDown(rows[from].columns, rows[to].columns, piece.src.row(y + mask.height), piece.src.row(y), columns);
  };
  for (SumsOfRow<T>& row : rows)  // a few more are read, but do not count
    if (row.columns) store(row.columns + columns, Vec<float, 4>(0));
  sumOfRows(rows[0].columns, piece.src, {columns, mask.height});
  for (std::ptrdiff_t y = 0; y < size.height; y += atOnce) {
    if (y > 0) moveBelow(atOnce - 1, 0, y - 1);
    const bool hasNext = atOnce == 2 && y + 1 < size.height;
    if (hasNext) moveBelow(0, 1, y);
    const Image<T> made = results.from(y);
    rows[0].results = made.row(0);
    rows[1].results = made.row(1);
    makeRows(rows[0], hasNext ? &rows[1] : nullptr, size.width, mask.width, product);
  }
}
template void filterRoundedSums(const Piece<u16, u16>& piece, Size mask);
template void filterRoundedSums(const Piece<s16, s16>& piece, Size mask);

}  // namespace zep::ZEP_VARIANT
