// Numbers in order, and the best one with its place. No export needs them.
#pragma once

#include "filters/median_order.h"
#include "primitives/sizes.h"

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

// How much memory a radix sort takes: a copy of the numbers, and tables of counts. From variant 3 on, these
// have gaps between them.
inline ZepStatus zepsRadixSortWorkSize(int len, int dataType, int* pSize) {
  if (const ZepStatus error = checkImages({len, 1}, pSize)) return error;
  const auto report = [=](int bytes, int tables, int gaps) {
    return reportSize(Bytes(len) * bytes + tables + (kVariant >= 3 ? gaps : 0), pSize);
  };
  switch (dataType) {
    case zepType8u:
      return report(1, 1024, 0);
    case zepType16u:
    case zepType16s:
      return report(2, 2048, 64);
    case 9:  // integers of 32 and, below, of 64 bits
    case 11:
    case zepType32f:
      return report(4, 20480, 96);
    case 15:
    case 17:
      return report(8, 81920, 384);
    case zepType64f:
      return report(8, 40960, 192);
  }
  *pSize = 0;
  return zepStsDataTypeErr;
}

// isBetter(a, b): a takes the place of b. Of equal numbers the first one counts. Who needs no index passes
// none.
template <class T, class IsBetter>
ZepStatus findBest(const T* src, int len, IsBetter isBetter, T* best, int* index = nullptr) {
  if (const ZepStatus error = checkImages({len, 1}, src, best)) return error;
  int found = 0;
  for (int i = 1; i < len; ++i)
    if (isBetter(src[i], src[found])) found = i;
  *best = src[found];
  if (index) *index = found;
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
