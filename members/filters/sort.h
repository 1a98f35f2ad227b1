// Numbers in order, and the first place of the best one: what medians of signals would stand on. No export
// needs it.
#pragma once

#include "filters/median_ranks.h"

namespace zep::ZEP_VARIANT {

// Without any memory: first by the highest bit of their order, then each part by the next one. Every NaN has
// its place, and -0 is before 0.
template <class T>
void sortNumbers(T* first, T* end, int bit = 8 * sizeof(T) - 1) {
  for (; end - first > 1 && bit >= 0; --bit) {
    T *lower = first, *upper = end;
    while (lower < upper)
      if (orderOf(*lower) >> bit & 1)
        std::swap(*lower, *--upper);
      else
        ++lower;
    sortNumbers(first, lower, bit - 1);
    first = lower;
  }
}

// isBetter(a, b): a takes the place of b.
template <class T, class IsBetter>
const T* findBest(const T* first, const T* end, IsBetter isBetter) {
  const T* best = first;
  for (const T* next = first + 1; next < end; ++next)
    if (isBetter(*next, *best)) best = next;
  return best;
}

}  // namespace zep::ZEP_VARIANT
