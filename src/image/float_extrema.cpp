// The least and the greatest pixel of float images.
//
// Finite pixels have one answer. The order decides what becomes of NaN and of zeros with different signs:
// each step keeps its second operand where the two are equal or one is no number, and a pixel is the second
// operand.
#include "simd/float_order.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

static constexpr float kGreatest = 0x1.fffffep127f;

enum class Find { least, greatest };

template <Find kFind, class V>
ZEP_INLINE V better(V a, V b) {
  return kFind == Find::least ? min(a, b) : max(a, b);
}

template <Find kFind>
static constexpr float kSeed = kFind == Find::least ? kGreatest : -kGreatest;

template <Find kFind, class Lanes>
struct Extremum {
  using V = Lanes;
  V value = kSeed<kFind>;

  ZEP_INLINE void add(V x) { value = better<kFind>(value, x); }
  // The other lanes meet what they hold, or up to variant 3 the seed.
  ZEP_INLINE void addPart(V x, int count) {
    add(select(laneNumbers<V>() < float(count), x, kVariant == 5 ? value : V(kSeed<kFind>)));
  }
};

// The halves of a vector against each other until one lane is left; the lower half comes first, but for the
// last two lanes up to variant 3.
template <Find kFind, bool kLastIsFirst = (kVariant < 4), int N>
static float bestLane(Vec<float, N> v) {
  if constexpr (N > 4) {
    return bestLane<kFind, kLastIsFirst>(better<kFind>(lower(v), upper(v)));
  } else {
    v = better<kFind>(v, shuffle(v, v, [](int i) { return i ^ 2; }));
    const auto other = shuffle(v, v, [](int i) { return i ^ 1; });
    return (kLastIsFirst ? better<kFind>(other, v) : better<kFind>(v, other)).r[0];
  }
}

static float firstPixel(FloatImage image) { return FloatRow{image.first, 1}.first(); }

// ---- One extremum

// Variants 0 to 3: from the greatest finite number on, so an infinity can hide behind it.
template <class A>
static void scanInFourLanes(Size size, FloatImage image, A& a, A& b) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    const int head = row.offset(4) ? 0 : (16 - row.offset(16)) / 4 % 4;  // up to the next vector in memory
    if (row.left > head) {
      part(row, a, head & 2);
      part(row, a, head & 1);
    }
    deal(row, a, b);
    takeOnce(row, a);
    part(row, a, row.left & 2);
    part(row, a, row.left);
  }
}
template <Find kFind>
static float findInFourLanes(Size size, FloatImage image) {
  Extremum<kFind, Vec<float, 4>> a, b;
  scanInFourLanes(size, image, a, b);
  return bestLane<kFind>(better<kFind>(a.value, b.value));
}

// Variant 4: the ends of a row are read again as whole vectors.
template <Find kFind>
static float findInEightLanes(Size size, FloatImage image) {
  using Eight = Extremum<kFind, Vec<float, 8>>;
  Eight a{firstPixel(image)}, b = a;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    const auto last = load<8>(row.next + row.left - 8);
    if (const int beyond = row.offset(32) / 4) {
      a.add(load<8>(row.next));
      row.skip(8 - beyond);
    }
    deal(row, a, b);
    const bool hasEight = takeOnce(row, a);
    if (hasEight)
      b.add(last);
    else if (row.left)
      a.add(last);
  }
  return bestLane<kFind>(better<kFind>(a.value, b.value));
}

template <Find kFind>
static float findPixelByPixel(Size size, FloatImage image) {
  Extremum<kFind, Vec<float, 4>> best{firstPixel(image)};
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    singles(row, best, row.left);
  }
  return best.value.r[0];
}

// Variant 5.
template <Find kFind>
static float findInSixteenLanes(Size size, FloatImage image) {
  Extremum<kFind, Vec<float, 16>> a{firstPixel(image)}, b = a, c = a, d = a;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    deal(row, a, b, c, d);
    dealOnce(row, a, b);
    takeOnce(row, a);
    part(row, a, row.left);
  }
  return bestLane<kFind>(better<kFind>(better<kFind>(a.value, b.value), better<kFind>(c.value, d.value)));
}

template <Find kFind>
static ZepStatus find(const float* src, int srcStep, ZepRoiSize size, float* result) {
  if (const ZepStatus error = checkImages(size, src, result)) return error;
  const FloatImage image{src, srcStep};
  if constexpr (kVariant < 4)
    *result = findInFourLanes<kFind>(size, image);
  else if constexpr (kVariant == 4)
    *result = size.width < 8 ? findPixelByPixel<kFind>(size, image) : findInEightLanes<kFind>(size, image);
  else
    *result = findInSixteenLanes<kFind>(size, image);
  return zepStsNoErr;
}

ZepStatus zepiMin_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMin) {
  return find<Find::least>(pSrc, srcStep, roiSize, pMin);
}
ZepStatus zepiMax_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMax) {
  return find<Find::greatest>(pSrc, srcStep, roiSize, pMax);
}

// ---- Both

struct PixelRange {
  float least, greatest;

  void add(float x) {
    if (least > x)
      least = x;
    else if (x > greatest)
      greatest = x;
  }
};

template <class Lanes>
struct BothExtrema {
  using V = Lanes;
  Extremum<Find::least, V> least;
  Extremum<Find::greatest, V> greatest;

  ZEP_INLINE void add(V x) { least.add(x), greatest.add(x); }
  ZEP_INLINE void addPart(V x, int count) { least.addPart(x, count), greatest.addPart(x, count); }
};

template <bool kLastIsFirst, class V>
static PixelRange rangeOf(const BothExtrema<V>& a, const BothExtrema<V>& b) {
  return {bestLane<Find::least, kLastIsFirst>(min(a.least.value, b.least.value)),
          bestLane<Find::greatest, kLastIsFirst>(max(a.greatest.value, b.greatest.value))};
}

static PixelRange findRangeInFourLanes(Size size, FloatImage image) {
  BothExtrema<Vec<float, 4>> a, b;
  scanInFourLanes(size, image, a, b);
  return rangeOf<true>(a, b);
}

// Variants 3 to 5: the vectors of each row begin from the greatest finite numbers, what is beside them does
// not.
static PixelRange findRange(Size size, FloatImage image) {
  PixelRange range{firstPixel(image), firstPixel(image)};
  const auto addSingles = [&](FloatRow& row, std::ptrdiff_t pixels) {
    for (; pixels > 0; --pixels, row.skip(1)) range.add(row.first());
  };
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    FloatRow row{image.row(y), size.width};
    if (size.width >= 11) {
      if (row.offset(2) == 0) addSingles(row, (32 - row.offset(32) / 4 * 4) / 4 % 8);
      BothExtrema<Vec<float, 8>> a, b;
      deal(row, a, b);
      takeOnce(row, a);
      const PixelRange vectors = rangeOf<false>(a, b);
      if (vectors.least < range.least) range.least = vectors.least;
      if (vectors.greatest > range.greatest) range.greatest = vectors.greatest;
    }
    addSingles(row, row.left);
    if (range.least == -kGreatest && range.greatest == kGreatest) break;  // nothing finite is beyond
  }
  return range;
}

ZepStatus zepiMinMax_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMin, float* pMax) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pMin, pMax)) return error;
  const FloatImage image{pSrc, srcStep};
  const PixelRange range = kVariant < 3 ? findRangeInFourLanes(roiSize, image) : findRange(roiSize, image);
  *pMin = range.least;
  *pMax = range.greatest;
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
