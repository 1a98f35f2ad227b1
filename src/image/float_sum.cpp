// Sums and means of float images.
#include "image/deviation.h"
#include "simd/float_order.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- Variants 0 to 2

// In floats along a row, in doubles from row to row.
static double sumFast(Size size, FloatImage image) {
  Vec<double, 2> total = 0;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    Sum<Vec<float, 4>> a, b, c, d;
    if (row.offset(4) == 0) {
      const int head = (16 - row.offset(16)) / 4 % 4;  // up to the next vector in memory
      if (row.left >= head) {
        part(row, a, head & 2);
        part(row, b, head & 1);
      }
      deal(row, a, b, c, d);
      dealOnce(row, a, b);
      takeOnce(row, c);
    } else {
      take(row, a);
    }
    part(row, d, row.left & 2);
    part(row, c, row.left);
    const auto sums = (a.value + b.value) + (c.value + d.value);
    total += lower(widen(sums + shuffle(sums, sums, [](int i) { return i ^ 2; })));
  }
  return sum(total);
}

// In doubles. The pixels at even places and those at odd places stay apart until the end.
using EvenAndOdd = Sum<Vec<double, 2>>;

// Sixteen pixels at a time: the even ones in four sums, the odd ones in one.
static void addEvensAndOdds(FloatRow& row, EvenAndOdd& sums) {
  Vec<double, 2> evens[4] = {0, 0, 0, 0}, odds = 0;
  evens[0].r[0] = sums.value.r[0];
  odds.r[0] = sums.value.r[1];
  for (; row.left >= 16; row.skip(16))
    for (int i = 0; i < 4; ++i) {
      const auto x = load<4>(row.next + 4 * i);
      const auto evenThenOdd = widen(shuffle(x, x, [](int lane) { return lane % 2 * 2 + lane / 2; }));
      evens[i] += lower(evenThenOdd);
      odds += upper(evenThenOdd);
    }
  sums.value.r[0] = sum((evens[0] + evens[1]) + (evens[2] + evens[3]));
  sums.value.r[1] = sum(odds);
}

static double sumAccurately(Size size, FloatImage image) {
  EvenAndOdd sums;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    if (kVariant == 1 && row.left >= 4) {
      EvenAndOdd others;
      deal(row, sums, others);
      sums.value += others.value;
    } else if (kVariant != 1 && row.left >= 16) {
      addEvensAndOdds(row, sums);
    }
    take(row, sums);
    part(row, sums, row.left);
  }
  return sum(sums.value);
}

// ---- Variants 3 to 5

// Up to 16 pixels wide: in doubles, whatever the hint. The total runs on from row to row.
static double sumNarrow(Size size, FloatImage image) {
  double total = 0;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    const bool isWhole = row.left == 16, isAligned = row.offset(32) == 0;
    if constexpr (kVariant == 5) {
      FourDoubles sums;
      if (isWhole && (isAligned || row.offset(4) != 0)) {
        takeOnce<"AbCd++">(row, sums);
      } else if (isWhole) {  // up to the next boundary; the others begin at the first lane again
        FloatRow head = row.cut((32 - row.offset(32)) / 4);
        take(head, sums);
        part(head, sums, head.left);
      }
      take(row, sums);
      part(row, sums, row.left);
      total = sum(sums.value) + total;
    } else {
      FourDoubles sums{load<4>(&total, 1)};
      if (isWhole && isAligned) {
        takeOnce<"abCd+">(row, sums);
      } else if (kVariant == 4) {
        take(row, sums);
      }
      total = sum(sums.value);
      for (; row.left; row.skip(1)) total += row.first();
    }
  }
  return total;
}

// How wide rows fall into pieces: some pixels at the front, whole blocks, eight pixels, four, and the rest.
// add8() and add4() take such pieces where there are any; singles go to `ones`.
template <class Blocks, class Eight, class Four, class Ones>
static void sumWideRows(Size size, FloatImage image, Blocks addBlocks, Eight add8, Four add4, Ones& ones) {
  image.step &= -4;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    const int offset = row.offset(64);
    singles(row, ones, offset / 8);
    addBlocks(row);
    const bool hasFour = offset == 0 || row.left >= 8;
    add8(row);
    if (hasFour) add4(row);
    singles(row, ones, row.left);
  }
}

static double sumWideFast(Size size, FloatImage image) {
  Sum<Vec<float, 16>> sixteen;
  Sum<Vec<float, 8>> eight;
  Sum<Vec<float, 4>> four;
  const auto addBlocks = [&](FloatRow& row) {
    if (kVariant == 5) take<"Ab+">(row, sixteen);
    take<"Ab+">(row, eight);
  };
  sumWideRows(
      size, image, addBlocks, [&](FloatRow& row) { takeOnce(row, eight); },
      [&](FloatRow& row) { takeOnce(row, four); }, four);
  if (kVariant == 5) eight.value = upper(sixteen.value) + (lower(sixteen.value) + eight.value);
  return sum(lower(eight.value) + (upper(eight.value) + four.value));
}

static double sumWideAccurately(Size size, FloatImage image) {
  FourDoubles four;
  Sum<Vec<double, 8>> eight;
  const auto addBlocks = [&](FloatRow& row) {
    if constexpr (kVariant == 5) {
      take<"Ab+">(row, eight);
    } else if constexpr (kVariant == 4) {
      take<"AbCd++">(row, four);
    } else {
      take<"Ab+Cd+">(row, four);
    }
  };
  sumWideRows(
      size, image, addBlocks, [&](FloatRow& row) { takeOnce<"Ab+">(row, four); },
      [&](FloatRow& row) { takeOnce(row, four); }, four);
  return kVariant == 5 ? sum(upper(eight.value) + (lower(eight.value) + four.value)) : sum(four.value);
}

// ---- Exports

ZepStatus zepiSum_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum,
                          ZepAccuracyHint hint) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pSum)) return error;
  const FloatImage image{pSrc, srcStep};
  const bool isAccurate = hint == zepAccurate;
  if constexpr (kVariant < 3)
    *pSum = isAccurate ? sumAccurately(roiSize, image) : sumFast(roiSize, image);
  else if (roiSize.width <= 16)
    *pSum = sumNarrow(roiSize, image);
  else
    *pSum = isAccurate ? sumWideAccurately(roiSize, image) : sumWideFast(roiSize, image);
  return zepStsNoErr;
}

ZepStatus zepiMean_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean,
                           ZepAccuracyHint hint) {
  if (const ZepStatus error = ZEP_VARIANT::zepiSum_32f_C1R(pSrc, srcStep, roiSize, pMean, hint)) return error;
  *pMean /= pixelCount(roiSize);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
