// Mean and standard deviation from the sums of the pixels and of their squares.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

struct RoundedSums {
  double values, squares;
};

struct Spread {
  double mean, deviation;
};

inline double pixelCount(Size size) { return double(size.width * size.height); }

inline Spread spreadOf(RoundedSums sums, double n) {
  const double mean = sums.values / n;
  const double variance = multiplyAdd(-mean, mean, sums.squares / n);  // a little below 0 at the worst
  return {mean, __builtin_sqrt(__builtin_fabs(variance))};
}

// What the operations that report a deviation refuse: also steps that are shorter than a row, or no whole
// pixels.
template <class T>
ZepStatus checkRows(ZepRoiSize size, const T* src, int srcStep) {
  constexpr int kBytes = sizeof(T);
  if (const ZepStatus error = checkImages(size, src)) return error;
  if (srcStep < s64(size.width) * kBytes) return zepStsStepErr;
  return srcStep % kBytes ? zepStsNotEvenStepErr : zepStsNoErr;
}

// Either result may be left out.
inline void report(Spread spread, double* mean, double* deviation) {
  if (mean) *mean = spread.mean;
  if (deviation) *deviation = spread.deviation;
}

}  // namespace zep::ZEP_VARIANT
