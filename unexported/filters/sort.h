// Numbers in order, and the best one with its place. No export needs them.
#pragma once

#include "filters/median_order.h"

namespace zep::ZEP_VARIANT {

// Without any memory: by the highest bit of their order, then each part by the next one.
template <class T>
void sortByBits(T* first, T* end, int bit) {
  for (; end - first > 1 && bit >= 0; --bit) {
    T *lower = first, *upper = end;
    while (lower < upper)
      if (orderOf(*lower) >> bit & 1)
        std::swap(*lower, *--upper);
      else
        ++lower;
    sortByBits(first, lower, bit - 1);
    first = lower;
  }
}

// Every NaN has its place, and -0 is before 0.
template <class T>
ZepStatus sortNumbers(T* srcDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, srcDst)) return error;
  sortByBits(srcDst, srcDst + len, 8 * sizeof(T) - 1);
  return zepStsNoErr;
}

// isBetter(a, b): a takes the place of b. Of equal numbers the first one counts.
template <class T, class IsBetter>
ZepStatus findBest(const T* src, int len, IsBetter isBetter, T* best, int* index) {
  if (const ZepStatus error = checkImages({len, 1}, src, best, index)) return error;
  *index = 0;
  for (int i = 1; i < len; ++i)
    if (isBetter(src[i], src[*index])) *index = i;
  *best = src[*index];
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
