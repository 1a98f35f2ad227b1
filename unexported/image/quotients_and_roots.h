// Squares, quotients and roots that no export reaches: of integers, doubles and complex numbers.
#pragma once

#include "unexported/primitives/conversions.h"

namespace zep::ZEP_VARIANT {

// ---- Rows. A row may be its own source.

// As many numbers at a time as a small register has of the narrowest ones: they become doubles, which fill
// several registers.
template <class... T>
constexpr int kAtOnce = 16 / smallest(sizeof(T)...);

// dst = f(sources), calculated in vectors of C.
template <class C, class D, class F, class... S>
void calculateRow(D* dst, std::ptrdiff_t n, F f, const S*... sources) {
  constexpr int kN = kAtOnce<D, S...>;
  mapRow<kN, kN>(dst, n, [=](auto at) {
    const auto result = f(convert<C>(at(sources, S(1)))...);
    if constexpr (sizeof(D) < sizeof(C))
      return narrow(result);
    else
      return result;
  });
}

// dst = f(sources) / 2^scaleFactor, calculated in doubles. Whatever the caller's rounding, results go to the
// nearest integer, ties to even, and saturate; NaN becomes 0.
template <class D, class F, class... S>
void calculateScaledRow(D* dst, std::ptrdiff_t n, int scaleFactor, F f, const S*... sources) {
  const DefaultFloatingPoint environment;
  const double factor = factorOfDoubles(scaleFactor);
  constexpr int kN = kAtOnce<D, S...>;
  mapRow<kN, kN>(dst, n, [=](auto at) {
    return roundTo<D, Round::toNearest, NanBecomes::zero>(f(convert<double>(at(sources, S(1)))...) * factor);
  });
}

// dst = table[src]
inline void lookUpRow(u8* dst, std::ptrdiff_t n, const u8 (&table)[256], const u8* src) {
  for (std::ptrdiff_t i = 0; i < n; ++i) dst[i] = table[src[i]];
}

// ---- Numbers

// By zero: infinite with the sign of the dividend, or NaN.
template <class V>
V divide(V dividend, V divisor, bool& metZero) {
  const auto isZero = divisor == 0;
  metZero |= any(isZero);
  return dividend / select(isZero, 0, divisor);  // a zero without its sign
}

// Of negative numbers: NaN.
template <class V>
V root(V x, bool& metNegative) {
  metNegative |= any(x < 0);
  return sqrt(x);
}

// ---- Complex numbers: two lanes each, the real part first

// The parts of every number, in both of its lanes.
template <class V>
struct Parts {
  V re, im;

  explicit Parts(V z)
      : re(shuffleGroups<2>(z, [](int) { return 0; })), im(shuffleGroups<2>(z, [](int) { return 1; })) {}
};

template <class V>
V joinParts(V re, V im) {
  const V lanes = laneNumbers<V>();
  return select(lanes == Parts(lanes).re, re, im);
}

// Variant 1 rounds the real part in another place.
template <class V>
V squareComplex(V z) {
  const auto [re, im] = Parts(z);
  return joinParts(kVariant == 1 ? (re - im) * (re + im) : re * re - im * im, re * im + re * im);
}

// By zero: NaN in both parts.
template <class V>
V divideComplex(V dividend, V divisor, bool& metZero) {
  const Parts x(dividend), by(divisor);
  const V size = by.re * by.re + by.im * by.im, factor = 1 / size;
  metZero |= any(size == 0);
  return joinParts((x.re * by.re + x.im * by.im) * factor, (x.im * by.re - x.re * by.im) * factor);
}

// The root whose real part is not negative.
template <class V>
V rootOfComplex(V z) {
  const auto [re, im] = Parts(z * 0.5);
  const V greater = sqrt(sqrt(re * re + im * im) + abs(re));
  const V lesser = select(greater == 0, 0, abs(im) / greater);
  const V imaginary = select(re < 0, greater, lesser);
  return joinParts(select(re < 0, lesser, greater), select(im < 0, -imaginary, imaginary));
}

}  // namespace zep::ZEP_VARIANT
