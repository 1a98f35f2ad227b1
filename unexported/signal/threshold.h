// Thresholds by size, which no export offers: of real numbers, as vectors, and of complex ones. Levels are
// not negative.
#pragma once

#include "image/threshold.h"

namespace zep::ZEP_VARIANT {

// x, but at most as far from 0 as the level, or at least. NaN becomes the level; 0 leaves to its own side.
template <Beyond kBeyond, class V>
ZEP_INLINE V limitSize(V x, typename V::Lane level) {
  const V opposite = level == 0 ? 0 : -level;  // not -0
  if constexpr (kBeyond == Beyond::above)
    return max(min(x, level), opposite);
  else if constexpr (std::is_floating_point_v<typename V::Lane>)
    return max(abs(x), level) | (x & -0.0);
  else
    return select(x >= 0, max(x, level), min(x, opposite));
}

template <class T>
struct ComplexNumber {
  T re, im;

  // The square of the size, exact for integers.
  auto square() const {
    using Exact = std::conditional_t<std::is_integral_v<T>, s64, T>;
    return Exact(re) * re + Exact(im) * im;
  }
};

// A number whose size lies beyond the level becomes as large as the level and keeps its direction; integers
// end on the side of the level where it is not beyond.
template <Beyond kBeyond, class T>
ComplexNumber<T> limit(ComplexNumber<T> x, T level) {
  constexpr bool kAbove = kBeyond == Beyond::above;
  const auto square = x.square(), limit = ComplexNumber<T>{level, 0}.square();
  if (kAbove ? !(limit < square) : limit <= square) return x;
  if (square == 0) return {level, x.im};
  const ComplexNumber<double> exact{double(x.re), double(x.im)};
  const double factor = __builtin_sqrt(double(level) * level / exact.square());
  const auto scaled = [=](double part) {
    if constexpr (!std::is_integral_v<T>) return T(part * factor);
    constexpr double kUp = kAbove ? 1.25e-11 : 0.9999999999582077;  // what is a whole number stays that
    const double size = __builtin_fabs(part) * factor + kUp;
    return T(__builtin_copysign(size < 32767 ? size : 32767, part));
  };
  return {scaled(exact.re), scaled(exact.im)};
}

// The value where the size of x lies beyond the level.
template <Beyond kBeyond, class T>
ComplexNumber<T> replace(ComplexNumber<T> x, T level, ComplexNumber<T> value) {
  const auto square = x.square(), limit = ComplexNumber<T>{level, 0}.square();
  return (kBeyond == Beyond::above ? !(square <= limit) : square < limit) ? value : x;
}

}  // namespace zep::ZEP_VARIANT
