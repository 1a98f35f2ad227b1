// Derivatives of float images. A step along one axis and a step along the other: which comes first, and in
// which order each adds, depends on the variant and on the place in the image (derivative_sums.h).
#include "filters/derivatives.h"

#include "filters/derivative_sums.h"
#include "filters/filter.h"
#include "filters/row_taps.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- The ends of rows in variants 4 and 5
//
// Where a step along x meets a border, these variants add up the weights of equal pixels first, which rounds
// in its own way. The taps come from the outermost inwards; m is the pixel itself.

struct RowEnd {
  bool isLeft;
  bool isLast;  // the outermost pixel of the image: two taps of five are beyond it, else one
  Border border;
  bool isInMemory;  // the taps beyond the end
};

// In memory, the left neighbour always joins 2m first and the right one comes last, so a and e
// change parts with the side. Beyond a replicated end a equals m, which turns 2m + a into 3m;
// beyond a mirrored one a equals e, hence 2(m + e). A constant has no equal among the pixels, so
// only the order differs there.
static float smoothedAtEnd(RowEnd end, float a, float m, float e) {
  if (end.isInMemory) return multiplyAdd(m, 2, end.isLeft ? a : e) + (end.isLeft ? e : a);
  if (end.border == Border::replicate) return multiplyAdd(m, 3, e);
  if (end.border == Border::mirror) return 2 * (m + e);
  return end.isLeft ? multiplyAdd(m, 2, e) + a : multiplyAdd(m, 2, a + e);
}

// Replicated, a equals m and the weights 3 and 10 merge into 13; mirrored, a equals e and 3 + 3
// gives 6. The two sides differ in which product is rounded by itself first. A mirrored right end
// is not merged and takes the general sum.
static float smoothedByScharrAtEnd(RowEnd end, float a, float m, float e) {
  if (end.border == Border::replicate && !end.isInMemory)
    return end.isLeft ? multiplyAdd(m, 13, 3 * e) : multiplyAdd(e, 3, 13 * m);
  if (end.border == Border::mirror && !end.isInMemory && end.isLeft) return multiplyAdd(m, 10, 6 * e);
  return multiplyAdd(a + e, 3, 10 * m);
}

static float smoothedAtEnd(RowEnd end, float a, float b, float m, float d, float e) {
  const bool isLeftOf5 = end.isLeft && kVariant >= 5;
  // No two taps are known to be equal here: at a constant border, the second pixel has only a
  // outside. All branches add up 1 4 6 4 1 and differ only in their order.
  if (end.isInMemory || (end.border == Border::constant && !end.isLast)) {
    if (!end.isLeft || end.isLast || (isLeftOf5 && end.isInMemory))
      return multiplyAdd(m, 6, multiplyAdd(b + d, 4, a + e));
    if (isLeftOf5) return multiplyAdd(b + d, 4, a) + multiplyAdd(m, 6, e);
    return multiplyAdd(b + d, 4, multiplyAdd(m, 6, a + e));
  }
  // The outermost pixel has both a and b outside, and both are the constant, so 1 + 4 gives 5a.
  if (end.border == Border::constant) {
    // Only 5a and 4d + e are rounded to float. They are added up as doubles, 6m is joined to them
    // in double too, and the sum is rounded to float once at the end. Plain float steps would give
    // other last bits.
    if (!end.isLeft) return float(__builtin_fma(6, m, double(5 * a) + double(multiplyAdd(d, 4, e))));
    const float outer = multiplyAdd(a, 5, e);
    return isLeftOf5 ? multiplyAdd(d, 4, multiplyAdd(m, 6, outer))
                     : multiplyAdd(m, 6, multiplyAdd(d, 4, outer));
  }
  // One pixel inwards, a mirrors onto m itself, so 6m + a becomes 7m. At the outermost pixel a
  // equals e and b equals d, which gives 2e + 6m + 8d.
  if (end.border == Border::mirror) {
    if (!end.isLast) return multiplyAdd(b + d, 4, multiplyAdd(m, 7, e));
    return isLeftOf5 ? multiplyAdd(e, 2, multiplyAdd(m, 6, 8 * d))
                     : multiplyAdd(m, 6, multiplyAdd(e, 2, 8 * d));
  }
  // Replicated, the outermost pixel has a = b = m, and 1 + 4 + 6 gives 11m. One pixel inwards only
  // a and b are the same, hence 5b.
  if (end.isLast)
    return isLeftOf5 ? multiplyAdd(d, 4, multiplyAdd(m, 11, e)) : multiplyAdd(m, 11, multiplyAdd(d, 4, e));
  return isLeftOf5 ? multiplyAdd(m, 6, multiplyAdd(d, 4, multiplyAdd(b, 5, e)))
                   : multiplyAdd(b, 5, multiplyAdd(m, 6, multiplyAdd(d, 4, e)));
}

// The step along x at an end, of taps from the left to the right.
template <Derivative kDerivative>
static float alongXAtEnd(RowEnd end, float a, float m, float e) {
  // A difference of three taps is a single subtraction, so equal pixels leave nothing to merge.
  if constexpr (isAlongX(kDerivative)) return difference<kDerivative, TapOrder::usual>(a, m, e);
  // The smoothing sums expect the outermost tap first, so the taps are turned round at the right
  // end. The side is still passed on in `end`, as the sums are not symmetric.
  const float outer = end.isLeft ? a : e, inner = end.isLeft ? e : a;
  return isScharr(kDerivative) ? smoothedByScharrAtEnd(end, outer, m, inner)
                               : smoothedAtEnd(end, outer, m, inner);
}

template <Derivative kDerivative>
static float alongXAtEnd(RowEnd end, float a, float b, float m, float d, float e) {
  if constexpr (!isAlongX(kDerivative))
    return end.isLeft ? smoothedAtEnd(end, a, b, m, d, e) : smoothedAtEnd(end, e, d, m, b, a);
  // Only here do a and b hold the same value, so that a + 2b can become 3b. Right ends, taps in
  // memory and mirrored borders keep the usual order.
  const bool hasTwins = end.border == Border::replicate || (end.border == Border::constant && end.isLast);
  if (!end.isLeft || end.isInMemory || !hasTwins)
    return difference<kDerivative, TapOrder::usual>(a, b, m, d, e);
  // a + 2b - 2d - e with a = b: -e joins 3a first and -2d comes last. The general form below
  // rounds 2d + e before 3b joins it, which can differ in the last bit.
  if (kDerivative == Derivative::sobelX && end.border == Border::constant)
    return multiplyAdd(d, -2, multiplyAdd(a, 3, -e));
  const float leftMinusRight = multiplyAdd(b, 3, -multiplyAdd(d, 2, e));  // a is b
  return kDerivative == Derivative::sobelX ? leftMinusRight : -leftMinusRight;
}

// ---- Rows with all sides in memory, in variant 5
//
// There the first and the last pixels of sobelY are one long sum: minus the upper left pixel, and then these.

struct Tap {
  // The weight is the product of the smoothing weight at x and the difference weight at y, both
  // counted from the pixel. In the table for 5 taps, x = 0 and y = -1 give 6 * -2 = -12. Row y = 0
  // has weight 0 and is left out.
  signed char weight, x, y;
};
// The upper left tap is missing on purpose, because addUp() begins its sum with it. The order of
// the entries is the order of the additions, so sorting them would change the last bits.
template <int K>
inline constexpr Tap kLongSum[] = {{-1, 1, -1}, {1, -1, 1}, {1, 1, 1}, {-2, 0, -1}, {2, 0, 1}};
template <>
inline constexpr Tap kLongSum<5>[] = {{-1, 2, -2}, {1, -2, 2},  {1, 2, 2},    {-2, -2, -1}, {-2, 2, -1},
                                      {2, -2, 1},  {2, 2, 1},   {-4, -1, -2}, {-4, 1, -2},  {4, -1, 2},
                                      {4, 1, 2},   {-6, 0, -2}, {6, 0, 2},    {-8, -1, -1}, {-8, 1, -1},
                                      {8, -1, 1},  {8, 1, 1},   {-12, 0, -1}, {12, 0, 1}};

// ---- The filter

template <Derivative kDerivative, int K>
class FloatDerivative {
 public:
  FloatDerivative(const BorderedImage<float>& src, Image<float> dst, Workspace work)
      : src(src),
        dst(dst),
        work(work),
        width(src.size.width),
        height(src.size.height),
        border(borderOf(src)),
        isInPlace(src.image.first == dst.first),
        isAllInMemory(!border.left && !border.right && !border.top && !border.bottom) {}

  // Small images have limits of their own because the other paths split rows into a head, blocks
  // of 8 or 16 and ends. filterAlongYFirst() reads source rows above y after dst rows above y have
  // been written, so it must not run in place; filterAlongXFirst() works from rows kept in the
  // work buffer instead.
  void filter() {
    if constexpr (kVariant < 4)
      filterByPlace();
    else if (K == 3 ? width <= 16 || height <= 1 : width <= 20 || height <= 4)
      filterSmall();
    else if (isAllInMemory && !isInPlace)
      for (std::ptrdiff_t y = 0; y < height; ++y) filterAlongYFirst(y, 0, width);
    else
      filterAlongXFirst();
  }

 private:
  static constexpr std::ptrdiff_t kReach = K / 2;

  template <TapOrder kOrder>
  static constexpr auto alongX = kAlongX<kDerivative, kOrder>;
  template <TapOrder kOrder>
  static constexpr auto alongY = kAlongY<kDerivative, kOrder>;

  // to[i] = f(from[i - kReach], ..., from[i + kReach])
  template <class F>
  static void mapRowTaps(float* to, std::ptrdiff_t n, const float* from, F f) {
    // Callers pass what is left between the ends, which may be nothing or less: a width of 3 with
    // 5 taps gives 3 - 4 = -1.
    if (n <= 0) return;
    mapRowOfTaps(to, n, from, [=](auto at) { return ofTaps<K>(f, tapsAround<K>(at, from)); });
  }

  // to[i] = f(rows[0][i], ..., rows[K - 1][i])
  struct Rows {
    const float* row[K];
  };
  template <class F>
  static void mapColumnTaps(float* to, std::ptrdiff_t n, Rows rows, F f) {
    // n is 0 where a side needs no border, as filterByPlace() passes the widths of its side strips
    // unchecked.
    if (n <= 0) return;
    mapRow<float>(to, n,
                  [=](auto at) { return ofTaps<K>(f, [=](std::ptrdiff_t i) { return at(rows.row[i]); }); });
  }
  static Rows rowsFrom(std::ptrdiff_t x, const float* const* window) {
    Rows rows;
    for (int i = 0; i < K; ++i) rows.row[i] = window[i] + x;
    return rows;
  }

  // Slides a window of K rows over the image: make(y, to) writes a row of `length` floats.
  template <class Make, class Use>
  void slide(std::ptrdiff_t length, Make make, Use use) const {
    // Rounded up to whole groups of 8 floats, so a length of 20 takes 24 floats or 96 bytes per
    // row. filterAlongYFirst() repeats this formula to find the end of the ring; change both
    // together.
    const std::ptrdiff_t stride = (length + 7) / 8 * 8;
    // The space is taken from a copy of `work`, which itself never changes. Each use therefore
    // begins at the same place in the buffer, and two uses at once must keep apart by themselves.
    const Image<float> ring{Workspace(work).take<float>(K * stride, 32), stride * 4};
    const float* window[K] = {};
    // What the rows above the image repeat is not as they are: some variants add up rows by their place.
    const auto standsAt = [&](std::ptrdiff_t y) { return y < 0 ? y : src.rows(y); };
    slideRows(height, K, ring, window, standsAt, make, use);
  }

  const float* rowAt(std::ptrdiff_t y) const {  // null: that of a constant border
    const std::ptrdiff_t place = src.rows(y);
    return place == kNoPixel ? nullptr : src.image.row(place);
  }

  // The first and the last pixels of a row, whose taps may need a border: f(x, taps...).
  template <class F>
  void makeEnds(const float* row, float* to, F f) const {
    // Each tap is looked up separately, so this works for any width, even one smaller than the
    // window. `to` must not be the source row, whose pixels later taps still need.
    const auto make = [&](std::ptrdiff_t x) {
      const auto tap = [&](std::ptrdiff_t i) {
        const std::ptrdiff_t place = src.columns(x + i - kReach);
        return Element{0}(place == kNoPixel ? &src.value : row + place);
      };
      Element{x}.put(to, ofTaps<K>([=](auto... taps) { return f(x, taps...); }, tap));
    };
    // In narrow rows the two loops overlap: a width of 3 with 5 taps makes pixels 0 and 1, then 1
    // and 2. Pixel 1 gets the same value twice, which does no harm.
    for (std::ptrdiff_t x = 0; x < smallest(kReach, width); ++x) make(x);
    for (std::ptrdiff_t x = width - smallest(kReach, width); x < width; ++x) make(x);
  }

  // The step along x for the whole row y.
  template <TapOrder kOrder>
  void makeRow(std::ptrdiff_t y, float* to) const {
    if (const float* const row = rowAt(y)) {
      mapRowTaps(to + kReach, width - 2 * kReach, row + kReach, alongX<kOrder>);
      makeEnds(row, to, [](std::ptrdiff_t, auto... taps) { return alongX<kOrder>(taps...); });
    } else {
      // All taps are the border value, so one result serves for the whole row. It goes through the
      // same order of additions as the pixels.
      const float made = ofTaps<K>(alongX<kOrder>, [&](std::ptrdiff_t) { return src.value; });
      repeatPixel(to, width, &made);
    }
  }

  // ---- Variants 0 to 3: one order for pixels whose windows need a border, from variant 1 on another one for
  // those inside.
  void filterByPlace() {
    // With at least 2 * kReach pixels each way, the border strips at opposite sides cannot overlap
    // and n is not negative. Without an inside, every pixel takes the classic order.
    const bool hasInside =
        kVariant >= 1 && src.image.step >= 16 && (isAllInMemory || smallest(width, height) >= 2 * kReach);
    const std::ptrdiff_t left = border.left, n = width - border.left - border.right;
    const auto isInside = [&](std::ptrdiff_t y) {
      return hasInside && y >= border.top && y < height - border.bottom;
    };
    // In place, the rows of 5 taps are needed in both orders.
    const bool makesBoth = hasInside && isInPlace && K == 5;
    // Each row of the ring then has two halves: the classic order from 0 and the usual one from
    // `width`. For 3 taps the step along x gives the same in both orders, so one half is enough.
    const std::ptrdiff_t other = makesBoth ? width : 0;
    slide(
        width + other,
        [&](std::ptrdiff_t y, float* to) {
          // Every window that holds row y belongs to an inside row, whose middle
          // filterAlongYFirst() calculates straight from the source. Row y is then inside the
          // image itself, so rowAt() cannot be null here.
          if (!isInPlace && isInside(y - kReach) && isInside(y + kReach))  // only their ends are used
            return makeEnds(rowAt(y), to,
                            [](std::ptrdiff_t, auto... taps) { return alongX<TapOrder::classic>(taps...); });
          makeRow<TapOrder::classic>(y, to);
          if (const float* const row = rowAt(y); row && makesBoth)
            mapRowTaps(to + other + left, n, row + left, alongX<TapOrder::usual>);
        },
        [&](std::ptrdiff_t y, const float* const* rows) {
          float* const to = dst.row(y);
          if (!isInside(y)) return mapColumnTaps(to, width, rowsFrom(0, rows), alongY<TapOrder::classic>);
          mapColumnTaps(to, left, rowsFrom(0, rows), alongY<TapOrder::classic>);
          mapColumnTaps(to + left + n, border.right, rowsFrom(left + n, rows), alongY<TapOrder::classic>);
          // In place, the source rows above have already been overwritten by results, so the
          // middle must come from the ring's second half, or for 3 taps from its only one.
          if (isInPlace)
            mapColumnTaps(to + left, n, rowsFrom(other + left, rows), alongY<TapOrder::usual>);
          else
            filterAlongYFirst(y, left, n);
        });
  }

  // Pixels x .. x + n - 1 of row y, whose windows are in memory.
  void filterAlongYFirst(std::ptrdiff_t y, std::ptrdiff_t x, std::ptrdiff_t n) const {
    // Behind the rows of slide(), if there are any.
    const std::ptrdiff_t used = kVariant < 4 ? K * ((width + 7) / 8 * 8) + 8 : 0;
    // The pointer stands kReach floats into the space, so that row[-kReach] to row[n + kReach - 1]
    // can hold the column sums which the step along x needs beside its n pixels.
    float* const row = Workspace(work).take<float>(used) + used + kReach;
    Rows rows;
    for (int i = 0; i < K; ++i) rows.row[i] = src.image.row(y + i - kReach) + x - kReach;
    mapColumnTaps(row - kReach, n + 2 * kReach, rows, alongY<TapOrder::usual>);

    float* const to = dst.row(y) + x;
    if constexpr (kVariant < 4) return mapRowTaps(to, n, row, alongX<TapOrder::usual>);
    constexpr bool kHasLongSums = kVariant >= 5 && kDerivative == Derivative::sobelY;
    constexpr std::uintptr_t kAlignment = kHasLongSums ? 64 : 32;
    // The number of floats up to the next aligned address of dst, but no more than n. With an
    // alignment of 32 and an address that ends in 20 bytes past a boundary, -(20 / 4) modulo 8 is
    // 3, and 3 floats reach it. The blocks of makeInside() are counted from there, so the last
    // bits of a result can depend on where dst lies.
    const std::ptrdiff_t head =
        smallest(n, std::ptrdiff_t(-(reinterpret_cast<std::uintptr_t>(to) / 4) % (kAlignment / 4)));
    mapRowTaps(to, head, row, alongX<TapOrder::usual>);
    makeInside(to + head, n - head, row + head);
    if constexpr (kHasLongSums) {
      // The first `head` pixels and those behind the last whole group of 8 are written again as
      // long sums. With n = 30 and head = 3, 27 % 8 = 3 pixels at the end are replaced. This reads
      // the source once more, which must still be unchanged.
      const std::ptrdiff_t tail = (n - head) % 8;
      addUp(to, head, src.image.from(x, y));
      addUp(to + n - tail, tail, src.image.from(x + n - tail, y));
    }
  }

  // One chain per pixel, in which every product is rounded together with the sum so far. kReach
  // rows and columns around the pixels must be in memory.
  static void addUp(float* to, std::ptrdiff_t n, Image<const float> from) {
    mapRow<float>(to, n, [=](auto at) {
      auto sum = -at(from.row(-kReach) - kReach);
      for (const Tap& tap : kLongSum<K>) sum = multiplyAdd(at(from.row(tap.y) + tap.x), tap.weight, sum);
      return sum;
    });
  }

  // ---- Variants 4 and 5

  // The step along x of n pixels whose taps are all in memory: of each 16 but the last, the first half may
  // come in another order.
  static void makeInside(float* to, std::ptrdiff_t n, const float* from) {
    // Differences of 3 taps have no second order, so only 5 taps are split along x; variant 4 also
    // splits the smoothing of sobelY.
    constexpr bool kSplits = kVariant == 4 ? !isScharr(kDerivative) && (K == 5 || !isAlongX(kDerivative))
                                           : kDerivative == Derivative::sobelX && K == 5;
    // At least 16 pixels are always left for the usual order: n = 70 goes to 54, 38 and 22, which
    // makes three split blocks and 22 pixels behind them.
    if constexpr (kSplits)
      for (; n >= 32; n -= 16, to += 16, from += 16) {
        const auto taps = [=](std::ptrdiff_t i) { return load<8>(from + (i - kReach)); };
        const auto tapsBehind = [=](std::ptrdiff_t i) { return load<8>(from + 8 + (i - kReach)); };
        store(to, ofTaps<K>(alongX<TapOrder::split>, taps));
        store(to + 8, ofTaps<K>(alongX<TapOrder::usual>, tapsBehind));
      }
    mapRowTaps(to, n, from, alongX<TapOrder::usual>);
  }

  // filter() sends only rows of more than 16 pixels here, or more than 20 for 5 taps, so the two
  // ends stay apart and the pixels from 8 on exist.
  void filterAlongXFirst() const {
    const auto makeEnd = [&](std::ptrdiff_t x, auto... taps) {
      const bool isLeft = x < kReach;
      const RowEnd end{isLeft, x == 0 || x == width - 1, src.columns.border,
                       !(isLeft ? border.left : border.right)};
      return alongXAtEnd<kDerivative>(end, taps...);
    };
    slide(
        width,
        [&](std::ptrdiff_t y, float* to) {
          const float* const row = rowAt(y);
          if (!row) {
            // The weights add up to 4 for 1 2 1, and to 16 for 3 10 3 and 1 4 6 4 1. The
            // difference is written as plain 0, since subtracting an infinite border value from
            // itself would give NaN.
            const float made =
                isAlongX(kDerivative) ? 0 : (K == 3 && !isScharr(kDerivative) ? 4 : 16) * src.value;
            return repeatPixel(to, width, &made);
          }
          // Here the blocks of 16 begin at pixel 0, below at pixel 8. A repeated row above the
          // image takes the second way even if its sides are in memory, so its last bits may
          // differ from those of the row it repeats. That is why slide() keeps rows with negative
          // y apart.
          if (!border.left && !border.right && (y >= 0 || isAllInMemory)) return makeInside(to, width, row);
          // Three ranges without gap or overlap: for 5 taps these are pixels 2 to 7, then 8 to
          // width - 3, and the two at each end.
          mapRowTaps(to + kReach, 8 - kReach, row + kReach, alongX<TapOrder::usual>);
          makeInside(to + 8, width - 8 - kReach, row + 8);
          makeEnds(row, to, makeEnd);
        },
        [&](std::ptrdiff_t y, const float* const* rows) {
          mapColumnTaps(dst.row(y), width, rowsFrom(0, rows), alongY<TapOrder::usual>);
        });
  }

  void filterSmall() const {
    // A mirror counts only if rows below the image are really missing; rows in memory there may
    // hold anything.
    const bool endsInMirror = src.rows.border == Border::mirror && border.bottom;
    slide(
        width, [&](std::ptrdiff_t y, float* to) { makeRow<TapOrder::small>(y, to); },
        [&](std::ptrdiff_t y, const float* const* rows) {
          float* const to = dst.row(y);
          mapColumnTaps(to, width, rowsFrom(0, rows), alongY<TapOrder::small>);
          // In an odd width the last column is calculated again in another order, which replaces
          // the result just written: for a width of 15, column 14.
          if (isAlongX(kDerivative) && !isScharr(kDerivative) && width % 2)
            mapColumnTaps(to + width - 1, 1, rowsFrom(width - 1, rows), alongY<TapOrder::last>);
          // In the last row, the rows below are mirrored from those above. A difference between
          // them is 0, but infinite pixels would make it NaN, hence the direct zeros. A sum of 5
          // taps has two equal halves, so a + 4b is calculated once and added twice.
          if (!endsInMirror || y < height - 1) return;
          if constexpr (!isAlongX(kDerivative))
            __builtin_memset(to, 0, width * sizeof(float));  // infinities too
          else if constexpr (K == 5)
            mapColumnTaps(to, width, rowsFrom(0, rows), [](auto a, auto b, auto m, auto, auto) {
              const auto half = multiplyAdd(b, 4, a);
              return multiplyAdd(m, 6, half) + half;
            });
        });
  }

  // Only a reference: the image must outlive the filter, as it does in filterFloats().
  const BorderedImage<float>& src;
  const Image<float> dst;
  const Workspace work;
  const std::ptrdiff_t width, height;
  const Reach border;  // how many pixels at each side need one
  const bool isInPlace, isAllInMemory;
};

template <Derivative kDerivative>
static ZepStatus filterFloats(const float* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize,
                              ZepMaskSize mask, ZepBorderType borderType, float borderValue, u8* pBuffer) {
  // The order of these checks decides which status is returned when several arguments are wrong.
  if (!pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  // Steps are in bytes, and each row must begin a whole number of floats after the one before.
  if (srcStep % 4 || dstStep % 4) return zepStsNotEvenStepErr;
  if (!isMask(mask) || (isScharr(kDerivative) && mask != zepMask3x3)) return zepStsMaskSizeErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;

  const BorderedImage<float> src({pSrc, srcStep}, roiSize, borderType, reachOf(mask), borderValue);
  const Image<float> dst{pDst, dstStep};
  const Workspace work(pBuffer);
  if (mask == zepMask3x3)
    FloatDerivative<kDerivative, 3>(src, dst, work).filter();
  else if constexpr (!isScharr(kDerivative))
    FloatDerivative<kDerivative, 5>(src, dst, work).filter();
  return zepStsNoErr;
}

#define ZEP_DERIVATIVE(name, derivative)                                                                  \
  ZepStatus name(const float* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize,            \
                 ZepMaskSize mask, ZepBorderType borderType, float borderValue, u8* pBuffer) {            \
    return filterFloats<derivative>(pSrc, srcStep, pDst, dstStep, roiSize, mask, borderType, borderValue, \
                                    pBuffer);                                                             \
  }
// The signs are not uniform: SobelVert is left minus right, while SobelNegVert and ScharrVert are
// right minus left.
ZEP_DERIVATIVE(zepiFilterSobelVertBorder_32f_C1R, Derivative::sobelX)
ZEP_DERIVATIVE(zepiFilterSobelNegVertBorder_32f_C1R, Derivative::negSobelX)
ZEP_DERIVATIVE(zepiFilterSobelHorizBorder_32f_C1R, Derivative::sobelY)
ZEP_DERIVATIVE(zepiFilterScharrVertBorder_32f_C1R, Derivative::scharrX)
ZEP_DERIVATIVE(zepiFilterScharrHorizBorder_32f_C1R, Derivative::scharrY)
#undef ZEP_DERIVATIVE

// ---- The work buffer

ZepStatus zepiFilterDerivBorderGetBufferSize(ZepRoiSize roiSize, ZepMaskSize mask, ZepDataType srcDataType,
                                             ZepDataType dstDataType, int numChannels, int32_t* pBufferSize) {
  if (const ZepStatus error = checkImages(roiSize, pBufferSize)) return error;
  if (!isMask(mask)) return zepStsMaskSizeErr;
  const bool fromBytes = srcDataType == zepType8u, fromShorts = srcDataType == zepType16s;
  // Results of 16 bits come from bytes or shorts, and float results only from floats. Any other
  // pair is refused.
  if (dstDataType == zepType16s ? !fromBytes && !fromShorts
                                : srcDataType != zepType32f || dstDataType != zepType32f)
    return zepStsDataTypeErr;
  if (numChannels != 1) return zepStsNumChannelsErr;

  const Bytes width = roiSize.width, height = roiSize.height, reach = mask == zepMask3x3 ? 1 : 2;
  const int pixel = fromBytes ? 1 : fromShorts ? 2 : 4;
  Bytes size = 32;
  // These variants count the height too, the others only the width.
  if constexpr (kVariant < 4) {
    const Bytes longer = width > height ? width : height;
    size += roundUp((mask == zepMask3x3 ? 3 : 7) * (longer + 2 * reach) * pixel, 32);
    if (!fromBytes)
      size += 2 * reach * roundUp(4 * width, 32) + roundUp(2 * (width + height) * reach * pixel, 32);
  } else if (!fromBytes) {
    // One row of floats for each row of the window, as slide() needs: a width of 100 with a 3x3
    // mask takes 112 * 3 * 4 = 1344 bytes, besides the 32 from above. The rounding to 16 covers
    // the groups of 8 in slide(), so neither may outgrow the other.
    size += roundUp(width, 16) * (2 * reach + 1) * 4;
  }
  return reportSize(size, pBufferSize);
}

ZepStatus zepiFilterSobelHorizBorderGetBufferSize(ZepRoiSize roiSize, ZepMaskSize mask,
                                                  ZepDataType srcDataType, ZepDataType dstDataType,
                                                  int numChannels, int32_t* pBufferSize) {
  return zepiFilterDerivBorderGetBufferSize(roiSize, mask, srcDataType, dstDataType, numChannels,
                                            pBufferSize);
}

}  // namespace zep::ZEP_VARIANT
