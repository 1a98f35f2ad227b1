// Functions as polynomials.
#pragma once

#include "simd/conversions.h"

namespace zep::ZEP_VARIANT {

// first + x * second + ...
template <class T, int N>
ZEP_INLINE Vec<T, N> polynomial(Vec<T, N>, std::type_identity_t<T> first) {
  return first;
}
template <class T, int N>
ZEP_INLINE Vec<T, N> polynomial(Vec<T, N> x, std::type_identity_t<T> first, auto... others) {
  // The recursion works out the last coefficients first: polynomial(x, 1, 2, 3) at x = 2 is (3 * 2
  // + 2) * 2 + 1 = 17.
  return multiplyAdd(polynomial(x, others...), x, first);
}

}  // namespace zep::ZEP_VARIANT
