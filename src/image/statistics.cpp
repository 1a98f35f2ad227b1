// Sums, means, deviations, norms and extrema of images of integers.
#include "simd/images.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- Sums. They are exact, so any order will do.

struct Sums {
  // Signed, as pixels may be negative. The squares are unsigned, and sumImage counts on their
  // arithmetic wrapping.
  s64 values;
  u64 squares;
};

// Neighbouring lanes of 32 bits, added in 64.
template <class T, int N>
static Vec<s64, N / 2> addPairs(Vec<T, N> v) {
  // The type decides how the shifts to the right fill up. Signed lanes -1 and 3 give 2; the same
  // bits taken as unsigned give 4294967295 + 3.
  const auto pairs = as<std::conditional_t<std::is_signed_v<T>, s64, u64>>(v);
  return as<s64>((pairs << 32 >> 32) + (pairs >> 32));
}

struct Totals {
  Vec<s64, 2 * kLanes<s64>> values = 0, squares = 0;
};

// As many vectors can be added in lanes of 32 bits.
static constexpr std::ptrdiff_t kBlock = 1 << 14;

// Bytes take this overload, which is preferred to the template below. At most kBlock vectors may
// come in one call.
ZEP_INLINE void addBlock(const u8* pixels, std::ptrdiff_t n, Totals& totals) {
  // A step adds at most 4 * 255^2 = 260100 to a lane, and kBlock steps 4261478400. That is past
  // the signed range but below 2^32, hence the unsigned reading at the end.
  Vec<s32, 2 * kLanes<s32>> squares = 0;
  scanRow<2 * kLanes<u8>>(n, [&](auto at) {
    const auto all = at(pixels);
    // The bytes at even and odd places are widened to 16 bits each, so that they can be multiplied
    // as signed numbers.
    const auto even = as<s16>(all) & 255, odd = as<s16>(as<u16>(all) >> 8);
    // The distances from 0 are the bytes themselves, already summed in lanes of 64 bits.
    totals.values += as<s64>(sumDifferences(all, 0));
    squares += multiplyAddPairs(even, even) + multiplyAddPairs(odd, odd);
  });
  totals.squares += addPairs(as<u32>(squares));
}

// Only signed numbers of 16 bits can be multiplied and added at once, so unsigned ones count from 32768 on.
template <class T>
static constexpr int kOrigin = std::is_same_v<T, u16> ? 32768 : 0;

template <class T>
ZEP_INLINE void addBlock(const T* pixels, std::ptrdiff_t n, Totals& totals) {
  // A pair adds at most 65536 in magnitude, so kBlock steps reach 2^30 and fit.
  Vec<s32, 2 * kLanes<s32>> values = 0;
  scanRow<2 * kLanes<T>>(n, [&](auto at) {
    // Flipping the top bit subtracts 32768: 40000 becomes 7232 and 0 becomes -32768. Lanes past
    // the end of the row are filled with the origin, which becomes 0 and adds nothing.
    const auto all = as<s16>(at(pixels, T(kOrigin<T>))) ^ s16(kOrigin<T>);
    values += multiplyAddPairs(all, 1);
    // Two squares of -32768 make 2^31, which fits only when read as unsigned. There is no room to
    // gather several steps in 32 bits, so each is widened at once.
    totals.squares += addPairs(as<u32>(multiplyAddPairs(all, all)));
  });
  totals.values += addPairs(values);
}

// Inlined, as most callers need one of the sums only.
template <class T>
ZEP_INLINE Sums sumImage(Size size, Image<const T> image) {
  // A packed image is taken as one long row, which leaves a single incomplete vector at the very
  // end.
  if (image.isPacked(size)) size = {size.width * size.height, 1};
  constexpr std::ptrdiff_t kPixels = kBlock * 2 * kLanes<T>;
  Totals totals;
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    for (std::ptrdiff_t x = 0; x < size.width; x += kPixels)
      addBlock(image.row(y) + x, size.width - x < kPixels ? size.width - x : kPixels, totals);

  // Of x = o + d: the squares are those of d, plus 2 * o * x, less o * o.
  constexpr u64 o = kOrigin<T>;
  // For one pixel of 32770, d is 2 and the squares are 4 + 65536 * 32770 - 32768^2 = 1073872900,
  // which is 32770^2. Steps in between may wrap in 64 bits; the result is right as long as the
  // true sum fits.
  const u64 n = size.width * size.height, values = sum(totals.values) + o * n;
  return {s64(values), sum(totals.squares) + 2 * o * values - o * o * n};
}

template <class T>
static ZepStatus sum(const T* src, int srcStep, ZepRoiSize size, double* result) {
  if (const ZepStatus error = checkImages(size, src, result)) return error;
  *result = double(sumImage(size, imageOfWholePixels<4>(src, srcStep)).values);
  return zepStsNoErr;
}

ZepStatus zepiSum_8u_C1R(const u8* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum) {
  return sum(pSrc, srcStep, roiSize, pSum);
}
ZepStatus zepiSum_16u_C1R(const u16* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum) {
  return sum(pSrc, srcStep, roiSize, pSum);
}
ZepStatus zepiSum_16s_C1R(const s16* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum) {
  return sum(pSrc, srcStep, roiSize, pSum);
}

// Multiplied in 64 bits, as 65536 by 65536 pixels would overflow an int.
static double pixelCount(ZepRoiSize size) { return double(s64(size.width) * size.height); }

template <class T>
static ZepStatus mean(const T* src, int srcStep, ZepRoiSize size, double* result) {
  // The sum is first stored in the result and then divided there. On an error the result is left
  // alone.
  if (const ZepStatus error = sum(src, srcStep, size, result)) return error;
  *result /= pixelCount(size);
  return zepStsNoErr;
}

ZepStatus zepiMean_8u_C1R(const u8* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean) {
  return mean(pSrc, srcStep, roiSize, pMean);
}
ZepStatus zepiMean_16u_C1R(const u16* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean) {
  return mean(pSrc, srcStep, roiSize, pMean);
}

// ---- Mean and deviation

struct RoundedSums {
  double values, squares;
};

template <class T>
static RoundedSums roundedSums(ZepRoiSize size, Image<const T> image) {
  if constexpr (kVariant >= 4 || sizeof(T) == 1) {
    const Sums sums = sumImage(size, image);
    return {double(sums.values), double(sums.squares)};
  } else {
    // These variants add the squared distances from 32768 as doubles, row by row. It shows in the last bits
    // of images of more than 2^23 pixels.
    constexpr s64 o = kOrigin<T>;
    s64 values = 0;
    double squares = 0;
    for (std::ptrdiff_t y = 0; y < size.height; ++y) {
      const Sums row = sumImage({size.width, 1}, Image<const T>{image.row(y), 0});
      values += row.values;
      // Undoes the shift of origin made in sumImage, leaving the sum of d * d for the row. Each is
      // at most 2^30, so up to 2^23 pixels stay within 2^53, where doubles are exact.
      squares += double(s64(row.squares) - 2 * o * row.values + o * o * size.width);
    }
    // What turns the squared distances back into squares, kept in integers until the end. For one
    // pixel of 32770 it is 1073872896, and the 4 from above completes the square.
    const s64 rest = 2 * o * values - o * o * size.width * size.height;
    return {double(values), squares + double(rest)};
  }
}

// Either result may be null and is then skipped.
template <class T>
static ZepStatus meanAndDeviation(const T* src, int srcStep, ZepRoiSize size, double* mean,
                                  double* deviation) {
  constexpr int kBytes = sizeof(T);
  if (const ZepStatus error = checkImages(size, src)) return error;
  if (srcStep < s64(size.width) * kBytes) return zepStsStepErr;
  if (srcStep % kBytes) return zepStsNotEvenStepErr;

  const auto [values, squares] = roundedSums(size, Image<const T>{src, srcStep});
  const double n = pixelCount(size), average = values / n;
  // The mean of the squares less the square of the mean: pixels 1 and 3 give 10 / 2 - 4 = 1.
  // Rounding can push an even image below 0, and without the absolute value below its root would
  // be NaN.
  const double variance = multiplyAdd(-average, average, squares / n);  // a little below 0 at the worst
  if (mean) *mean = average;
  if (deviation) *deviation = __builtin_sqrt(__builtin_fabs(variance));
  return zepStsNoErr;
}

ZepStatus zepiMean_StdDev_8u_C1R(const u8* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean,
                                 double* pStdDev) {
  return meanAndDeviation(pSrc, srcStep, roiSize, pMean, pStdDev);
}
ZepStatus zepiMean_StdDev_16u_C1R(const u16* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean,
                                  double* pStdDev) {
  return meanAndDeviation(pSrc, srcStep, roiSize, pMean, pStdDev);
}

// ---- Norm

template <class T>
static double norm(const T* src, int srcStep, ZepRoiSize size) {
  const auto image = imageOfWholePixels<2>(src, srcStep);
  // So many pixels of 65535 keep their squares just below 2^63. A width of 65536 gives bands of
  // 32769 rows. No int width exceeds the dividend, so a band has at least one row and the loop
  // advances; the callers check the size first, as a width of 0 would divide by zero.
  const std::ptrdiff_t band = 2147549185 / size.width;  // rows whose squares have a sum of 63 bits
  double squares = 0;
  for (std::ptrdiff_t y = 0; y < size.height; y += band) {
    const std::ptrdiff_t rows = size.height - y < band ? size.height - y : band;
    // Exact within a band; rounding happens only between bands.
    squares += double(sumImage({size.width, rows}, Image<const T>{image.row(y), image.step}).squares);
  }
  return __builtin_sqrt(squares);
}

ZepStatus zepiNorm_L2_16s_C1R(const s16* pSrc, int srcStep, ZepRoiSize roiSize, double* pNorm) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pNorm)) return error;
  if (srcStep <= 0) return zepStsStepErr;
  *pNorm = norm(pSrc, srcStep, roiSize);
  return zepStsNoErr;
}

ZepStatus zepiNorm_L2_16u_C1R(const u16* pSrc, int srcStep, ZepRoiSize roiSize, double* pNorm) {
  if (!pSrc || !pNorm) return zepStsNullPtrErr;
  if (srcStep <= 0) return zepStsStepErr;  // here before the size
  if (const ZepStatus error = checkImages(roiSize, pSrc)) return error;
  *pNorm = norm(pSrc, srcStep, roiSize);
  return zepStsNoErr;
}

// ---- Extrema

// The lane that is left when f joins the halves of a vector over and over.
template <class T, int N, class F>
static T joinLanes(Vec<T, N> v, F f) {
  if constexpr (v.kBytes > 16) {
    return joinLanes(f(lower(v), upper(v)), f);
  } else {
    // Brings the upper 64 bits down onto the lower ones. The shifts then fold 32, 16 and, for
    // bytes, 8 bits; zeros shifted in spoil only upper lanes, which are not read.
    v = f(v, as<T>(zipUpper(as<u64>(v), as<u64>(v))));
    for (int bits = 32; bits >= 8 * int(sizeof(T)); bits /= 2) v = f(v, as<T>(as<u64>(v) >> bits));
    return v.r[0];
  }
}

template <class T>
static ZepStatus minMax(const T* src, int srcStep, ZepRoiSize roiSize, T* smallest, T* largest) {
  if (const ZepStatus error = checkImages(roiSize, src, smallest, largest)) return error;
  const Image<const T> image{src, srcStep};
  const Size size = image.isPacked(roiSize) ? Size(s64(roiSize.width) * roiSize.height, 1) : Size(roiSize);
  using V = Vec<T, 2 * kLanes<T>>;
  // Each starts from the value that any pixel can replace. T(~0) is the greatest value only for
  // unsigned types.
  V low = T(~0), high = 0;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    const T* const row = image.row(y);
    scanRow<V::kCount>(size.width, [&](auto at) {
      // Lanes past the end of the row must not win the minimum, so they are filled with the
      // greatest value.
      low = min(low, at(row, T(~0)));
      high = max(high, at(row));
    });
  }
  *smallest = joinLanes(low, [](auto a, auto b) { return min(a, b); });
  *largest = joinLanes(high, [](auto a, auto b) { return max(a, b); });
  return zepStsNoErr;
}

ZepStatus zepiMinMax_8u_C1R(const u8* pSrc, int srcStep, ZepRoiSize roiSize, u8* pMin, u8* pMax) {
  return minMax(pSrc, srcStep, roiSize, pMin, pMax);
}
ZepStatus zepiMinMax_16u_C1R(const u16* pSrc, int srcStep, ZepRoiSize roiSize, u16* pMin, u16* pMax) {
  return minMax(pSrc, srcStep, roiSize, pMin, pMax);
}

}  // namespace zep::ZEP_VARIANT
