// Single floating-point numbers: their bits, and arithmetic that is the same in a variant wherever it stands.
#pragma once

#include "simd/operations.h"

namespace zep::ZEP_VARIANT {

template <class T>
using Pattern = std::conditional_t<sizeof(T) == 4, u32, u64>;

template <class T>
ZEP_INLINE constexpr Pattern<T> patternOf(T x) {
  return __builtin_bit_cast(Pattern<T>, x);
}
template <class T>
ZEP_INLINE constexpr T numberOf(Pattern<T> pattern) {
  return __builtin_bit_cast(T, pattern);
}

template <class T>
inline constexpr Pattern<T> kSignBit = Pattern<T>{1} << (8 * sizeof(T) - 1);

template <class T>
ZEP_INLINE T magnitude(T x) {
  return numberOf<T>(patternOf(x) & ~kSignBit<T>);
}
// y, negated where x is negative.
template <class T>
ZEP_INLINE T timesSignOf(T y, T x) {
  return numberOf<T>(patternOf(y) ^ (patternOf(x) & kSignBit<T>));
}
template <class T>
ZEP_INLINE T negatedIfOdd(T y, Pattern<T> n) {
  return numberOf<T>(patternOf(y) ^ n << (8 * sizeof(T) - 1));
}

// first + x * second + ...
template <class T>
ZEP_INLINE T polynomial(T, T first) {
  return first;
}
template <class T>
ZEP_INLINE T polynomial(T x, std::type_identity_t<T> first, auto... others) {
  return multiplyAdd(polynomial(x, T(others)...), x, first);
}

}  // namespace zep::ZEP_VARIANT
