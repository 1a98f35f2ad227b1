// Sums, means, deviations, norms and extrema of images of integers.
#include "simd/images.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- Sums. They are exact, so any order will do.

struct Sums {
  s64 values;
  u64 squares;
};

// Neighbouring lanes of 32 bits, added in 64.
template <class T, int N>
static Vec<s64, N / 2> addPairs(Vec<T, N> v) {
  const auto pairs = as<std::conditional_t<std::is_signed_v<T>, s64, u64>>(v);
  return as<s64>((pairs << 32 >> 32) + (pairs >> 32));
}

// Works in blocks of as many vectors as can be added in lanes of 32 bits. Numbers of 16 bits are multiplied
// as signed ones, so unsigned ones are counted from 32768 on; the lanes beyond a row, which hold zeros, as
// well. Inlined, as most callers need one of the sums only.
template <class T>
ZEP_INLINE Sums sumImage(Size size, Image<const T> image) {
  if (image.isPacked(size)) size = {size.width * size.height, 1};
  constexpr int kN = 2 * kLanes<T>;
  constexpr std::ptrdiff_t kBlock = kN << 14;
  constexpr int kOrigin = std::is_same_v<T, u16> ? 32768 : 0;
  Vec<s64, 2 * kLanes<s64>> values = 0, squares = 0;
  s64 lanes = 0;

  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    for (std::ptrdiff_t x = 0; x < size.width; x += kBlock) {
      const T* const block = image.row(y) + x;
      const std::ptrdiff_t n = size.width - x < kBlock ? size.width - x : kBlock;
      lanes += (n + kN - 1) / kN * kN;
      Vec<s32, 2 * kLanes<s32>> pairs = 0;
      scanRow<kN>(n, [&](auto at) {
        if constexpr (sizeof(T) == 1) {
          const auto all = at(block);
          const auto even = as<s16>(all) & 255, odd = as<s16>(as<u16>(all) >> 8);
          values += as<s64>(sumDifferences(all, 0));
          pairs += multiplyAddPairs(even, even) + multiplyAddPairs(odd, odd);
        } else {
          const auto all = as<s16>(at(block)) ^ s16(kOrigin);
          pairs += multiplyAddPairs(all, 1);
          squares += addPairs(as<u32>(multiplyAddPairs(all, all)));
        }
      });
      if constexpr (sizeof(T) == 1)
        squares += addPairs(as<u32>(pairs));
      else
        values += addPairs(pairs);
    }
  const s64 total = sum(values) + kOrigin * lanes;
  return {total, u64(sum(squares)) + 2 * kOrigin * u64(total) - u64(kOrigin) * kOrigin * lanes};
}

// From variant 4 on sums take the steps of 16-bit images as whole pixels.
template <class T>
static Image<const T> imageOf(const T* pixels, int step) {
  return {pixels, kVariant >= 4 ? step & -int(sizeof(T)) : step};
}

template <class T>
static ZepStatus sum(const T* src, int srcStep, ZepRoiSize size, double* result) {
  if (const ZepStatus error = checkImages(size, src, result)) return error;
  *result = double(sumImage(size, imageOf(src, srcStep)).values);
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

static double pixelCount(ZepRoiSize size) { return double(s64(size.width) * size.height); }

template <class T>
static ZepStatus mean(const T* src, int srcStep, ZepRoiSize size, double* result) {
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
    constexpr s64 kOrigin = 32768;
    s64 values = 0;
    double squares = 0;
    for (std::ptrdiff_t y = 0; y < size.height; ++y) {
      const Sums row = sumImage({size.width, 1}, Image<const T>{image.row(y), 0});
      values += row.values;
      squares += double(s64(row.squares) - 2 * kOrigin * row.values + kOrigin * kOrigin * size.width);
    }
    const s64 rest = 2 * kOrigin * values - kOrigin * kOrigin * size.width * size.height;
    return {double(values), squares + double(rest)};
  }
}

template <class T>
static ZepStatus meanAndDeviation(const T* src, int srcStep, ZepRoiSize size, double* mean,
                                  double* deviation) {
  constexpr int kBytes = sizeof(T);
  if (const ZepStatus error = checkImages(size, src)) return error;
  if (srcStep < s64(size.width) * kBytes) return zepStsStepErr;
  if (srcStep % kBytes) return zepStsNotEvenStepErr;

  const auto [values, squares] = roundedSums(size, Image<const T>{src, srcStep});
  const double n = pixelCount(size), average = values / n;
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
  const Image<const T> image{src, kVariant >= 2 ? srcStep & -2 : srcStep};  // whole pixels from variant 2 on
  const std::ptrdiff_t band = 2147549185 / size.width;  // rows whose squares have a sum of 63 bits
  double squares = 0;
  for (std::ptrdiff_t y = 0; y < size.height; y += band) {
    const std::ptrdiff_t rows = size.height - y < band ? size.height - y : band;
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
  V low = T(~0), high = 0;
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    const T* const row = image.row(y);
    scanRow<V::kCount>(size.width, [&](auto at) {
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
