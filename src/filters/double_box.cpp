/*
 * Box filter for doubles. The entry point checks its arguments, moves the source origin to the
 * first window and hands sumRows() two callbacks: one sums the windows of a single row, the other
 * those of two rows at once, or declines. Finished sums pass through totalOf() and deliver() to
 * the stations given. Additions of doubles round, so their order, which depends on mask width,
 * role and variant, is part of the result.
 */
#include "filters/box_rows.h"
#include "filters/row_taps.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// A row of pixels from its first window on.
struct RowOfWindows {
  const double* first;
  std::ptrdiff_t width;  // the number of windows
  std::ptrdiff_t window;
};

// Each sum from the one before.
template <Role kRole>
static void runAlong(const RowOfWindows& row, const Stations<double>& to) {
  // A window of 1 has no pixel before its last, and starting from pixel 0 would count it twice. A
  // window of 3 starts with pixels 0 and 1, adds pixel 2 for column 0, then drops pixel 0.
  double sum = row.window == 1 ? 0 : Element{0}(row.first);  // of all but the last pixel of the window
  for (std::ptrdiff_t i = 1; i < row.window - 1; ++i) sum += Element{i}(row.first);
  for (std::ptrdiff_t x = 0; x < row.width; ++x) {
    const double whole = sum + Element{x + row.window - 1}(row.first);
    deliver<kRole>(Element{x}, whole, totalOf<kRole>(Element{x}, whole, to), to);
    sum = whole - Element{x}(row.first);
  }
}

template <Role kRole, int K, SumOrder kOrder>
static void addWindows(const RowOfWindows& row, const Stations<double>& to) {
  // Every window is added afresh, so no rounding error passes from column to column.
  const double* const middles = row.first + K / 2;
  scanRowOfTaps(row.width, middles, [=](auto at) {
    const auto sums = sumInOrder<kOrder>(tapsAround<K>(at, middles));
    deliver<kRole>(at, sums, totalOf<kRole>(at, sums, to), to);
  });
}

// Two sums side by side, those of the even and those of the odd columns, each from the one two columns
// before. The last row adds the pixels that enter to each other first.
template <Role kRole>
class PairsOfWindows {
 public:
  PairsOfWindows(const RowOfWindows& row, const Stations<double>& to)
      : first(row.first), window(row.window), to(to) {}

  // Some rows of the same width. The sums of a row are one long chain of additions: two rows have two, and
  // take little longer than one.
  template <class... Rows>
  ZEP_INLINE static void sumAll(std::ptrdiff_t width, bool takesLastPairTogether, Rows... rows) {
    std::ptrdiff_t x = 0;
    // The rows take turns at each pair of columns, in the order given. A width of 5 makes pairs at
    // 0 and 2, then column 4 alone.
    for (; x + 2 <= width; x += 2) (rows.sumPair(Whole<2>{x}), ...);
    if (x < width) (rows.sumLast(Element{x}, takesLastPairTogether), ...);
  }

 private:
  static constexpr bool kIsLast = kRole == Role::last;

  ZEP_INLINE void sumPair(Whole<2> at) {
    // Columns must come from left to right: begin() fills the sums at column 0 that all later ones
    // build on.
    sums = at.i ? moveOn(at, sums, kVariant < 4) : begin(at);
    deliver<kRole>(at, sums, totalOf<kRole>(at, sums, to), to);
  }
  ZEP_INLINE void sumLast(Element at, bool takesLastPairTogether) const {
    const std::ptrdiff_t x = at.i;
    // The column left over is even, so the sum two columns before it is in the first lane.
    const double sum = x ? moveOn(at, firstLane(sums), kVariant < 4 || takesLastPairTogether) : begin(at);
    deliver<kRole>(at, sum, totalOf<kRole>(at, sum, to), to);
  }

  // Needs a window of at least 3 pixels. Of 6 pixels, the last row adds (0 + 1) + (2 + 3) + (4 +
  // 5), other rows 0 + (1 + 2) + (3 + 4) + 5.
  template <class At>
  ZEP_INLINE auto begin(At at) const {
    const std::ptrdiff_t inPairs = kIsLast ? window : window - 1;
    std::ptrdiff_t i = kIsLast && window % 2 == 0 ? 2 : 3;
    auto sum = i == 2 ? at(first) + at(first + 1) : at(first) + (at(first + 1) + at(first + 2));
    for (; i + 2 <= inPairs; i += 2) sum = sum + (at(first + i) + at(first + i + 1));
    for (; i < window; ++i) sum = sum + at(first + i);
    return sum;
  }

  // From the sums two columns before.
  template <class At, class V>
  ZEP_INLINE V moveOn(At at, V sums, bool takesPairTogether) const {
    // With a window of 7, column 2 gains pixels 7 and 8 and loses 0 and 1.
    const V entering = at(first + window - 2), enteringNext = at(first + window - 1);
    const V leaving = at(first - 2), leavingNext = at(first - 1);
    if (!kIsLast) sums = sums + entering;
    // Both ways take off the same pixels, but may round differently.
    sums = takesPairTogether ? sums - (leaving + leavingNext) : (sums - leavingNext) - leaving;
    return kIsLast ? sums + (entering + enteringNext) : sums + enteringNext;
  }

  const double* const first;
  const std::ptrdiff_t window;
  const Stations<double> to;
  Vec<double, 2> sums = 0;
};

ZepStatus zepiFilterBox_64f_C1R(const double* pSrc, int srcStep, double* pDst, int dstStep,
                                ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor) {
  const Size size = dstRoiSize, mask = maskSize;
  if (const ZepStatus error = checkImages(dstRoiSize, pSrc, pDst)) return error;
  if (mask.width <= 0 || mask.height <= 0) return zepStsSizeErr;
  // In bytes: a width of 10 under a mask of 3 needs steps of at least 96 and 80.
  if (srcStep < 8 * (size.width + mask.width - 1) || dstStep < 8 * size.width) return zepStsStepErr;

  // Row y now begins at the top left pixel of the first window of result row y, which for anchor
  // (1, 1) is one up and one left.
  const Image<const double> src =
      imageOfWholePixels<0>(pSrc, srcStep).from(-std::ptrdiff_t(anchor.x), -std::ptrdiff_t(anchor.y));
  const Image<double> dst = imageOfWholePixels<0>(pDst, dstStep);
  const auto addresses = reinterpret_cast<std::uintptr_t>(src.first) | reinterpret_cast<std::uintptr_t>(pDst);
  // The low four bits stay zero only if both addresses and both steps are multiples of 16. The
  // moved source counts, so an odd anchor.x matters. This decides only how the last row adds its
  // left-over column.
  const bool isAligned = (addresses | srcStep | dstStep) % 16 == 0;

  sumRows(
      size.height, mask.height, dst, dst, size.height, 1.0 / (double(mask.width) * double(mask.height)),
      [=]<Role kRole>(std::ptrdiff_t y, const Stations<double>& to) {
        const RowOfWindows row{src.row(y), size.width, mask.width};
        if (kVariant == 0 || mask.width <= 2 || mask.height == 1)
          runAlong<kRole>(row, to);
        else if (mask.width == 3)
          addWindows<kRole, 3, "Abc">(row, to);
        else if (mask.width == 5)
          addWindows<kRole, 5, "AbCd+e">(row, to);
        else
          PairsOfWindows<kRole>::sumAll(size.width, kRole == Role::last && !isAligned && mask.width % 2 == 0,
                                        PairsOfWindows<kRole>(row, to));
      },
      [=](std::ptrdiff_t y, const Stations<double>& to, const Stations<double>& toNext) {
        constexpr int kShortRow = 128;  // gains nothing
        // Declines before anything is delivered, also for the mask widths that the callback above
        // sums in other ways.
        if (kVariant == 0 || size.width < kShortRow || mask.width <= 3 || mask.width == 5) return false;
        using Sums = PairsOfWindows<Role::middle>;
        const auto rowAt = [=](std::ptrdiff_t y) { return RowOfWindows{src.row(y), size.width, mask.width}; };
        // False is what a single middle row passes too, so its sums are the same alone or beside
        // another.
        Sums::sumAll(size.width, false, Sums(rowAt(y), to), Sums(rowAt(y + 1), toNext));
        return true;
      });
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
