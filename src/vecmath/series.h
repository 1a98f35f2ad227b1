// Functions as polynomials.
#pragma once

#include "simd/conversions.h"

namespace zep::ZEP_VARIANT {

// first * x + terms[0] * x^3 + terms[1] * x^5 ...
template <class T, int kTerms>
struct OddSeries {
  T first, terms[kTerms];

  template <int N>
  ZEP_INLINE Vec<T, N> operator()(Vec<T, N> x) const {
    const auto x2 = x * x;
    Vec<T, N> sum = terms[kTerms - 1];
    for (int i = kTerms - 2; i >= 0; --i) sum = multiplyAdd(sum, x2, terms[i]);
    return multiplyAdd(x2 * sum, x, x * first);
  }
};

// first + x * second + ...
template <class T, int N>
ZEP_INLINE Vec<T, N> polynomial(Vec<T, N>, std::type_identity_t<T> first) {
  return first;
}
template <class T, int N>
ZEP_INLINE Vec<T, N> polynomial(Vec<T, N> x, std::type_identity_t<T> first, auto... others) {
  return multiplyAdd(polynomial(x, others...), x, first);
}

// From what a series is calculated in to what the elements are.
template <class T, class W, int N>
ZEP_INLINE Vec<T, N> roundTo(Vec<W, N> v) {
  if constexpr (std::is_same_v<T, W>)
    return v;
  else
    return narrow(v);
}

}  // namespace zep::ZEP_VARIANT
