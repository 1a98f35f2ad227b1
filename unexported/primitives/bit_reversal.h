// Points in the order that transforms of powers of two take or leave them in. No export reaches it.
#pragma once

#include "simd/vector.h"

namespace zep::ZEP_VARIANT {

// dst[i] = src[i with its bits reversed], for 2^order points; dst may be src.
template <class T>
void reverseBits(const T* src, T* dst, int order) {
  const std::ptrdiff_t n = std::ptrdiff_t{1} << order;
  for (std::ptrdiff_t i = 0, reversed = 0; i < n; ++i) {
    if (i <= reversed) {
      const T a = src[i], b = src[reversed];
      dst[reversed] = a;
      dst[i] = b;
    }
    const int changed = __builtin_ctzll(i + 1) + 1;  // as many of the lowest bits of i are others in i + 1
    reversed ^= n - (n >> changed);
  }
}

}  // namespace zep::ZEP_VARIANT
