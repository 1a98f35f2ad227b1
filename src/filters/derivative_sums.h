// The sums that derivative filters are made of: a difference along one axis, and a smoothing across it.
//
// Sums of floats depend on the order in which they are added up. Callers compare results to the bit, so each
// variant keeps its orders; integers give the same in any. They are formulas, not texts as in
// simd/ordered_sums.h, because the weights belong to them. With taps a m b and a b m d e:
//
//   order     1 2 1                  1 4 6 4 1                        1 2 0 -2 -1
//   classic   (a + b) + 2m (1)       ((a + e) + 4(b + d)) + 6m        ((a - e) + (b - d)) + (b - d)
//   usual     (a + b) + 2m           ((a + e) + 6m) + 4(b + d)        (a - e) + 2(b - d)
//   small     ((a + m) + m) + b      ((a + 6m) + 4(b + d)) + e        as usual
//   last      ((a + b) + m) + m      as usual                         as usual
//   split     (2m + b) + a           (e + 4(b + d)) + (a + 6m)        (2(b - d) - e) + a (2)
//   pairs     (m + b) + (m + a)
//   lead                                                              (2(b - d) + a) - e
//   trail                                                             (2(b - d) - e) + a
//   apart     (2m + b) + a                                            (a - e) + 2(b - d)
//
//   (1) across a difference along x: (2m + a) + b     (2) for right minus left as lead
//
// From variant 4 on, a product is rounded together with what it is added to, and large sums stay finite where
// the product alone would not. In `apart` it is rounded by itself.
#pragma once

#include "simd/rows.h"

namespace zep::ZEP_VARIANT {

// In which the taps are added up: the table above.
enum class TapOrder { classic, usual, small, last, split, pairs, lead, trail, apart };

// x: along the rows. The taps of the Sobel filters are those above, Scharr filters smooth with 3 10 3.
enum class Derivative {
  sobelX,     // left minus right
  negSobelX,  // right minus left
  sobelY,     // below minus above
  scharrX,    // right minus left
  scharrY     // below minus above
};
constexpr bool isAlongX(Derivative d) { return d != Derivative::sobelY && d != Derivative::scharrY; }
constexpr bool isScharr(Derivative d) { return d == Derivative::scharrX || d == Derivative::scharrY; }

// From variant 4 on, scharrX has the signs of both its steps turned in the usual order. Zeros show it.
template <Derivative kDerivative, TapOrder kOrder>
inline constexpr bool kIsTurned = kVariant >= 4 && kOrder == TapOrder::usual &&
                                  (kDerivative == Derivative::scharrX);

template <Derivative kDerivative, TapOrder kOrder, class V>
ZEP_INLINE V smoothed(V a, V m, V b) {
  if constexpr (isScharr(kDerivative)) {
    constexpr int kSign = kIsTurned<kDerivative, kOrder> ? -1 : 1;
    if constexpr (kOrder == TapOrder::small) return multiplyAdd(a + b, 3, 10 * m);
    return multiplyAdd(m, 10 * kSign, 3 * kSign * (a + b));
  }
  if constexpr (kOrder == TapOrder::classic && isAlongX(kDerivative)) return (2 * m + a) + b;
  if constexpr (kOrder == TapOrder::small) return ((a + m) + m) + b;
  if constexpr (kOrder == TapOrder::last) return ((a + b) + m) + m;
  if constexpr (kOrder == TapOrder::split) return multiplyAdd(m, 2, b) + a;
  if constexpr (kOrder == TapOrder::pairs) return (m + b) + (m + a);
  if constexpr (kOrder == TapOrder::apart) return (2 * m + b) + a;
  return multiplyAdd(m, 2, a + b);
}

template <Derivative, TapOrder kOrder, class V>
ZEP_INLINE V smoothed(V a, V b, V m, V d, V e) {
  const V inner = b + d;
  if constexpr (kOrder == TapOrder::classic) return ((a + e) + 4 * inner) + 6 * m;
  if constexpr (kOrder == TapOrder::small) return multiplyAdd(inner, 4, multiplyAdd(m, 6, a)) + e;
  if constexpr (kOrder == TapOrder::split) return multiplyAdd(inner, 4, e) + multiplyAdd(m, 6, a);
  return multiplyAdd(inner, 4, multiplyAdd(m, 6, a + e));
}

template <Derivative kDerivative, TapOrder kOrder, class V>
ZEP_INLINE V difference(V a, V, V b) {
  return kDerivative == Derivative::sobelX || kIsTurned<kDerivative, kOrder> ? a - b : b - a;
}

template <Derivative kDerivative, TapOrder kOrder, class V>
ZEP_INLINE V difference(V a, V b, V m, V d, V e) {
  if constexpr (kDerivative != Derivative::sobelX) {
    constexpr TapOrder kReversed = kOrder == TapOrder::split ? TapOrder::lead : kOrder;
    return difference<Derivative::sobelX, kReversed>(e, d, m, b, a);
  } else {
    const V inner = b - d;
    if constexpr (kOrder == TapOrder::classic) return ((a - e) + inner) + inner;
    if constexpr (kOrder == TapOrder::lead) return multiplyAdd(inner, 2, a) - e;
    if constexpr (kOrder == TapOrder::trail || kOrder == TapOrder::split)
      return multiplyAdd(inner, 2, -e) + a;
    if constexpr (kOrder == TapOrder::apart) return (a - e) + 2 * inner;
    return multiplyAdd(inner, 2, a - e);
  }
}

// The step of a derivative that goes along each axis.
template <Derivative kDerivative, TapOrder kOrder>
inline constexpr auto kAlongX = [](auto... taps) {
  if constexpr (isAlongX(kDerivative))
    return difference<kDerivative, kOrder>(taps...);
  else
    return smoothed<kDerivative, kOrder>(taps...);
};
template <Derivative kDerivative, TapOrder kOrder>
inline constexpr auto kAlongY = [](auto... taps) {
  if constexpr (isAlongX(kDerivative))
    return smoothed<kDerivative, kOrder>(taps...);
  else
    return difference<kDerivative, kOrder>(taps...);
};

}  // namespace zep::ZEP_VARIANT
