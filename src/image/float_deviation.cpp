// Mean and standard deviation of float images. Where the deviation is small beside the mean, the sum of
// squares has lost too much: then the distances from the mean are squared in a second pass.
#include "image/deviation.h"
#include "simd/float_order.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// The squares of some vectors as terms of a sum.
template <class Vectors>
struct Squares {
  const Vectors& vectors;
  ZEP_INLINE auto operator()(auto i) const { return vectors(i) * vectors(i); }
  ZEP_INLINE auto addTo(auto sum, auto i) const { return multiplyAdd(vectors(i), vectors(i), sum); }
};

// The sum of the pixels, and of their squared distances from a centre.
template <class Lanes>
struct SumAndDistances {
  using V = Lanes;
  float centre = 0;
  V value = 0, squares = 0;

  ZEP_INLINE void add(V x) {
    value += x;
    addSquare(x - centre);
  }
  template <SumOrder kOrder>
  ZEP_INLINE void add(const auto& vectors) {
    const auto distances = [&](auto i) { return vectors(i) - centre; };
    value = sumInOrder<kOrder>(vectors, value);
    squares = sumInOrder<kOrder>(Squares{distances}, squares);
  }
  ZEP_INLINE void addPart(V x, int count) {
    value += x;
    addSquare(select(laneNumbers<V>() < float(count), x - centre, 0));
  }

 private:
  ZEP_INLINE void addSquare(V distance) { squares = multiplyAdd(distance, distance, squares); }
};

// ---- Variants 0 to 3: sums in four lanes of floats, which are emptied into doubles now and then

using FourSums = SumAndDistances<Vec<float, 4>>;

// inRegister: g++ 14 would keep the sums in memory all the time, for the single lanes that are added here.
static void empty(FourSums& sums, RoundedSums& total) {
  total.values += sum(inRegister(sums.value));
  total.squares += sum(inRegister(sums.squares));
  sums = {};
}

// The rows in pairs: eight columns of both at a time, vector by vector, then column by column.
static void addTwoRows(FloatRow above, FloatRow below, FourSums& sums) {
  while (above.left >= 8)
    for (int i = 0; i < 2; ++i) takeOnce(above, sums), takeOnce(below, sums);
  while (above.left) singles(above, sums, 1), singles(below, sums, 1);
}

static void addRow(FloatRow row, FourSums& sums, int head = 0) {
  singles(row, sums, head);
  take(row, sums);
  singles(row, sums, row.left);
}

static RoundedSums sumsOfPairs(Size size, FloatImage image, bool emptiesEachPair) {
  RoundedSums total{0, 0};
  FourSums sums;
  for (std::ptrdiff_t y = 0; y < size.height; y += 2) {
    const FloatRow row{image.row(y), size.width};
    if (y + 1 < size.height)
      addTwoRows(row, {image.row(y + 1), size.width}, sums);
    else
      addRow(row, sums);
    if (emptiesEachPair) empty(sums, total);
  }
  empty(sums, total);
  return total;
}

static RoundedSums sumsOfAlignedRows(Size size, FloatImage image) {
  RoundedSums total{0, 0};
  FourSums sums;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    const FloatRow row{image.row(y), size.width};
    addRow(row, sums, (16 - row.offset(16)) / 4 % 4);
    empty(sums, total);
  }
  return total;
}

static RoundedSums sumsInFourLanes(Size size, FloatImage image) {
  const std::ptrdiff_t n = size.width * size.height;
  if (n <= 5000) return sumsOfPairs(size, image, false);
  const bool isAligned = FloatRow{image.first, 0}.offset(4) == 0 && image.step % 16 == 0;
  if (n >= 100000 || size.width < 4 || !isAligned) return sumsOfPairs(size, image, true);
  return sumsOfAlignedRows(size, image);
}

static double squaredDistancesInFourLanes(Size size, FloatImage image, float mean) {
  FourSums a{mean}, b{mean};
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    deal(row, a, b);
    singles(row, a, row.left);
  }
  return sum(a.squares + b.squares);
}

// ---- Variants 4 and 5: sums in eight lanes along a row, in doubles from row to row

static RoundedSums sumsInEightLanes(Size size, FloatImage image, float centre = 0) {
  Vec<double, 4> values = 0, squares = 0;
  const auto addTo = [](Vec<double, 4>& total, Vec<float, 8> row) {
    total = widen(lower(row)) + (widen(upper(row)) + total);
  };
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    SumAndDistances<Vec<float, 8>> sums{centre};
    take<"Ba+">(row, sums);
    takeOnce(row, sums);
    part(row, sums, row.left);
    addTo(values, sums.value);
    addTo(squares, sums.squares);
  }
  return {sum(values), sum(squares)};
}

// ---- Export

ZepStatus zepiMean_StdDev_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean,
                                  double* pStdDev) {
  if (const ZepStatus error = checkRows(roiSize, pSrc, srcStep)) return error;
  const FloatImage image{pSrc, srcStep};
  const double n = pixelCount(roiSize);
  Spread spread =
      spreadOf(kVariant < 4 ? sumsInFourLanes(roiSize, image) : sumsInEightLanes(roiSize, image), n);

  if (0.05 * spread.mean * spread.mean > spread.deviation * spread.deviation) {
    const float mean = float(spread.mean);
    const double squares = kVariant < 4 ? squaredDistancesInFourLanes(roiSize, image, mean)
                                        : sumsInEightLanes(roiSize, image, mean).squares;
    spread.deviation = __builtin_sqrt(squares / n);
  }
  report(spread, pMean, pStdDev);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
