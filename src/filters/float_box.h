// How variants 0 to 4 add floats for their mean: in orders that hang on the width of the windows, the place
// in the row and the role of the row. From a call to an addition:
//
//   inPieces()      in box.h cuts the image
//   averagePiece()  in float_box.cpp chooses a way to add, by the width of the windows
//   sumRows()       in box_rows.h gives each row its role, and adds up the sums of the rows
//   findOrder()     looks up the order of a sum, in the tables of float_box_orders.h
#pragma once

#include "filters/box_rows.h"
#include "filters/float_box_orders.h"

namespace zep::ZEP_VARIANT {

// ---- Orders

// How windows of some widths are added up: the first two columns of the tables.
struct WindowMethod {
  int step, width;
  bool operator==(const WindowMethod&) const = default;
};

constexpr bool fits(const char* choices, char wanted) {
  if (!*choices) return true;
  while (*choices && *choices != wanted) ++choices;
  return *choices;
}

constexpr const char* findOrder(const WindowOrder* o, WindowMethod method, char place,
                                Role role = Role::only) {
  while (o->step != method.step || (o->width != method.width && o->width != kAnyWidth) ||
         !fits(o->variants, '0' + kVariant) || !fits(o->places, place) || !fits(o->roles, char(role)))
    ++o;
  return o->order;
}

// The terms that a letter can stand for: pixels from i on, the running sum and the accumulator.
template <class At, class V>
struct WindowTerms {
  At at;
  const float* pixels;
  V running;
  const float* accumulator;

  ZEP_INLINE V operator()(std::ptrdiff_t i) const {
    return i == 'r' - 'a' ? running : i == 's' - 'a' ? at(accumulator) : at(pixels + i);
  }
};

template <WindowMethod kMethod, char kPlace, Role kRole, class At, class V>
ZEP_INLINE V sumWindows(At at, const float* pixels, V running, const Stations<float>& to) {
  constexpr SumOrder kOrder = findOrder(kWindowOrders, kMethod, kPlace, kRole);
  const V sums = sumInOrder<kOrder>(WindowTerms<At, V>{at, pixels, running, to.accumulator});
  const bool isTotal = kOrder.has('S') || kOrder.has('s');
  deliver<kRole>(at, sums, isTotal ? sums : totalOf<kRole>(at, sums, to), to);
  return sums;
}

// ---- Running sums

// A row of pixels from its first window on.
struct RowOfFloats {
  const float* first;
  std::ptrdiff_t width;  // the number of windows
  int window;
};

// The running sum that a row begins with: of all pixels of a window but the last `kRest` ones.
template <int kRest, bool kIsLast>
ZEP_INLINE Vec<float, 4> beginByFours(const RowOfFloats& row) {
  constexpr bool kAddsOneMore = kRest == 1 && kIsLast;
  const auto pixels = [&](std::ptrdiff_t i) { return Whole<4>{i}(row.first); };
  const std::ptrdiff_t end = row.window - (kAddsOneMore ? 5 : kRest);
  Vec<float, 4> sum = 0;
  std::ptrdiff_t i = 4;
  if (end > 0) sum = sumInOrder<"AbCd+">(pixels);
  if (kRest == 0 && kIsLast && row.window == 4) sum = Vec<float, 4>(0) + sum;  // no negative zero
  sum = addGroups<"AbCd++">(sum, pixels, i, end);
  return kAddsOneMore ? sum + pixels(end) : sum;
}

template <WindowMethod kMethod>
ZEP_INLINE Vec<float, 8> beginByEights(const RowOfFloats& row) {
  constexpr SumOrder kFirst = findOrder(kBeginnings, kMethod, 'F'),
                     kNext = findOrder(kBeginnings, kMethod, 'B'),
                     kLast = findOrder(kBeginnings, kMethod, 'L');
  const float *p = row.first, *const end = p + row.window - 8 - kMethod.width;
  const auto pixels = [&](std::ptrdiff_t i) { return Whole<8>{i}(p); };
  Vec<float, 8> sum = 0;
  if (p < end) sum = sumInOrder<kFirst>(pixels), p += 8;
  for (; p < end; p += 8) sum = sumInOrder<kNext>(pixels, sum);
  return sumInOrder<kLast>(pixels, sum);
}

// The running sum from the sums of the windows one step before. `first` is the first pixel that leaves,
// `next` the first one behind the old running sum.
template <WindowMethod kMethod, char kPlace, Role kRole, class At, class V>
ZEP_INLINE V moveOn(At at, V sum, const float* first, const float* next) {
  constexpr SumOrder kOrder = findOrder(kMoves, kMethod, kPlace, kRole);
  const auto pixels = [=](std::ptrdiff_t i) {
    return at(i < kMethod.step ? first + i : next + i - kMethod.step);
  };
  return sumInOrder<kOrder>(pixels, sum);
}

// ---- Rows

inline constexpr bool kAddsSideBySide = kVariant >= 1 && kVariant <= 4;
inline constexpr int kFloats = kVariant < 3 ? 4 : 8;  // so many

template <WindowMethod kMethod, Role kRole>
class BlocksOfWindows {
 public:
  static constexpr int N = kMethod.step ? kMethod.step : kFloats;

  BlocksOfWindows(const RowOfFloats& row, const Stations<float>& to)
      : row(row), to(to), next(row.first), whole(row.width / N * N) {
    constexpr int kRest = kMethod.width;
    if constexpr (kMethod.step == 4) {
      running = beginByFours<kRest, kIsLast>(row);
      next += row.window - (kRest == 1 && kIsLast ? 4 : kRest);
    } else if constexpr (kMethod.step == 8) {
      running = beginByEights<kMethod>(row);
      next += row.window - 8;
    }
  }

  // All sums of some rows of the same width, block by block.
  template <class... Rows>
  static void sumAll(bool isInPlace, Rows... rows) {
    const std::ptrdiff_t last = smallest(rows.whole...) - N;
    std::ptrdiff_t x = 0;
    if constexpr (kHasFirst) (rows.template sumBlock<'F'>(x), ...), x += N;
    for (; x < last; x += N) (rows.template sumBlock<'B'>(x), ...);
    if (x == last) (rows.template sumBlock<'L'>(x), ...);
    (rows.sumRest(isInPlace), ...);
  }

 private:
  template <char kPlace>
  void sumBlock(std::ptrdiff_t x) {
    const Whole<N> at{x};
    sums = sumWindows<kMethod, kPlace, kRole>(at, next, running, to);
    if constexpr (kMethod.step > 0 && kPlace != 'L')
      running = moveOn<kMethod, kPlace, kRole>(at, sums, row.first, next);
  }

  // What is behind the blocks.
  void sumRest(bool isInPlace) const {
    std::ptrdiff_t x = whole;
    if constexpr (N == 8)
      if (row.width & 4) sumEnd<'Q'>(Whole<4>{x}, lower(sums)), x += 4;
    const bool isAlone = kMethod == WindowMethod{0, 7} && N == 8 && x == whole && !isInPlace;
    for (; x + 2 <= row.width; x += 2)
      for (const Element at : {Element{x}, Element{x + 1}})
        isAlone ? sumEnd<'p'>(at, sumBefore(at)) : sumEnd<'P'>(at, sumBefore(at));
    if (const Element at{x}; x < row.width)
      isAlone ? sumEnd<'s'>(at, sumBefore(at)) : sumEnd<'S'>(at, sumBefore(at));
  }

  static constexpr bool kIsLast = kRole == Role::last;
  static constexpr bool kHasFirst = kVariant < 3 && kMethod == WindowMethod{0, 7};

  // The sum of the window N columns before.
  float sumBefore(Element at) const {
    float lanes[N];
    store(lanes, sums);
    return lanes[at.i - whole];
  }

  template <char kPlace, class At, class V>
  ZEP_INLINE void sumEnd(At at, V before) const {
    V sum = before;
    if constexpr (kMethod.step > 0) sum = moveOn<kMethod, kPlace, kRole>(at, before, row.first - N, next - N);
    if constexpr (kMethod.step == 4 && kMethod.width > 0 && kPlace == 'S')
      if (at.i == whole + 2 && !(kMethod.width == 1 && kIsLast)) {  // the pair before has gone over this one
        float rest = at(next);
        for (int i = 1; i < kMethod.width; ++i) rest += at(next + i);
        sum = (sum + rest) - rest;
      }
    sumWindows<kMethod, kPlace, kRole>(at, next, sum, to);
  }

  const RowOfFloats row;
  const Stations<float> to;
  const float* next;  // the first pixel that orders can name
  const std::ptrdiff_t whole;
  Vec<float, N> running = 0, sums = 0;
};

// How many floats are before the next boundary that long sums begin at; none for those that begin anywhere.
inline std::ptrdiff_t leadOf(const float* first, std::ptrdiff_t n) {
  if (kVariant == 4 && n < 57) return 0;
  return elementsBefore(first, 4 * kFloats, n);
}

// All but the last pixel of the first window.
inline float beginSingly(const RowOfFloats& row) {
  return addFloats(Element{0}(row.first), row.first + 1, row.window - 2,
                   leadOf(row.first + 1, row.window - 2));
}

// A row whose sums are each made from the one before.
template <Role kRole>
struct RunningSums {
  RowOfFloats row;
  Stations<float> to;
  float sum;  // all but the last pixel of the next window

  ZEP_INLINE void makeNext(Element at) {
    const float whole = sum + at(row.first + row.window - 1);
    deliver<kRole>(at, whole, totalOf<kRole>(at, whole, to), to);
    sum = whole - at(row.first);
  }
};

// The sums of a row are one long chain of additions: two rows have two, and take little longer than one.
template <class... Rows>
void sumSingly(std::ptrdiff_t width, Rows... rows) {
  for (std::ptrdiff_t x = 0; x < width; ++x) (rows.makeNext(Element{x}), ...);
}

// ---- Pieces

// Windows of one row, in place: each row is copied first, and has an order of its own for its first sum.
inline float beginInPlace(const RowOfFloats& row, const float* place) {
  const auto pixels = [first = row.first](std::ptrdiff_t i) { return Element{i}(first); };
  const std::ptrdiff_t end = row.window - 1, n = end - 1;
  float sum = pixels(0);
  std::ptrdiff_t i = 1;
  if (n <= 6) {
    float other = 0;
    for (; i + 2 <= end; i += 2) sum += pixels(i), other += pixels(i + 1);
    if (i > 1) sum += other;
  } else {
    sum = addInBlocks<2, kFloats>(sum, pixels, i, end, leadOf(place + 1, n));
    if (kVariant == 4) sum = addInBlocks<1, 8>(sum, pixels, i, end);
  }
  return addSingly(sum, pixels, i, end);
}

// isInPlace: the order of additions is that of images in place.
inline void sumSingleRows(const Piece<float, float>& piece, int window, bool isInPlace) {
  Workspace work = piece.work;
  const std::ptrdiff_t columns = piece.size.width + window - 1;
  float* const copy = piece.replacesSource ? work.take<float>(columns) : nullptr;
  for (std::ptrdiff_t y = 0; y < piece.size.height; ++y) {
    const float* const first = piece.src.row(y);
    if (copy) copyPixels(first, copy, columns);
    const RowOfFloats row{copy ? copy : first, piece.size.width, window};
    const float begin = isInPlace ? beginInPlace(row, first) : beginSingly(row);
    const Stations<float> to{{}, {}, {}, {}, piece.dst.row(y), 1.0f / float(window)};
    sumSingly(piece.size.width, RunningSums<Role::only>{row, to, begin});
  }
}

// Flat, as a call would hand the sums over in memory, which takes longer than a short row. By itself, as the
// oldest variants have too few registers for its callers, too.
template <WindowMethod kMethod>
[[gnu::flatten, gnu::noinline]] void sumPiece(const Piece<float, float>& piece, Size mask, bool isInPlace) {
  const Size size = piece.size;
  Workspace work = piece.work;
  const std::ptrdiff_t rowsToKeep = piece.replacesSource ? smallest(mask.height, size.height) : size.height;
  const Image<float> keeping =
      piece.replacesSource ? work.takeImage<float>({size.width, rowsToKeep}) : piece.dst;
  const float factor =
      kMethod == WindowMethod{0, 5} && kVariant >= 3 ? 0.2f / float(mask.height) : factorOf(mask);
  const auto rowAt = [=](std::ptrdiff_t y) {
    return RowOfFloats{piece.src.row(y), size.width, int(mask.width)};
  };

  const auto sumRow = [=]<Role kRole>(std::ptrdiff_t y, const Stations<float>& to) {
    if constexpr (kMethod.step == 1) {
      sumSingly(size.width, RunningSums<kRole>{rowAt(y), to, beginSingly(rowAt(y))});
    } else if constexpr (kRole != Role::only) {
      using Sums = BlocksOfWindows<kMethod, kRole>;
      Sums::sumAll(isInPlace, Sums(rowAt(y), to));
    }
  };
  const auto sumTwoRows = [=](std::ptrdiff_t y, const Stations<float>& to, const Stations<float>& toNext) {
    if (piece.replacesSource && mask.height <= 3)
      return false;  // the first would replace what the second reads
    if constexpr (kMethod.step > 1) {
      using Sums = BlocksOfWindows<kMethod, Role::middle>;
      Sums::sumAll(isInPlace, Sums(rowAt(y), to), Sums(rowAt(y + 1), toNext));
      return true;
    } else if constexpr (kMethod.step == 1 && kVariant == 0) {  // later variants have short rows only here
      using Sums = RunningSums<Role::middle>;
      sumSingly(size.width, Sums{rowAt(y), to, beginSingly(rowAt(y))},
                Sums{rowAt(y + 1), toNext, beginSingly(rowAt(y + 1))});
      return true;
    }
    return false;
  };
  sumRows(size.height, mask.height, piece.dst, keeping, rowsToKeep, factor, sumRow, sumTwoRows);
}

// For windows of kFloats columns and more, by running sums. In a source of its own, as the compiler takes
// long.
void sumWideWindows(const Piece<float, float>& piece, Size mask, bool isInPlace);

}  // namespace zep::ZEP_VARIANT
