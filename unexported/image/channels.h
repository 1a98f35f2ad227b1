// What no export does to pixels of several interleaved channels: constants of their own for each, and
// thresholds on both sides.
#pragma once

#include "image/threshold.h"
#include "unexported/simd/cycle.h"

namespace zep::ZEP_VARIANT {

// dst = rule(src, constants) for pixels of K interleaved channels with constants of their own.
template <class Rule, class T, int K, class... More>
void mapChannels(Size size, Rule rule, Image<T> dst, Image<const T> src, const Cycle<T, K>& constant,
                 const More&... more) {
  const auto kernelOf = [&](std::ptrdiff_t y) {
    return [&, row = src.row(y)](auto at) { return rule(at(row), constant(at), more(at)...); };
  };
  mapRows<T>({size.width * K, size.height}, kernelOf, dst, Store::cached);
}

// dst = f(src, constants) for pixels of four channels of which the fourth keeps its value in dst.
template <class F, class T, class S, class... Constants>
void mapThreeOfFour(Size size, F f, Image<T> dst, Image<const S> src, const Constants&... constants) {
  constexpr T kChannels[] = {1, 1, 1, 0};
  const Cycle<T, 4> isMapped(kChannels);
  const auto kernelOf = [&](std::ptrdiff_t y) {
    return [&, from = src.row(y), to = dst.row(y)](auto at) {
      return select(isMapped(at) != 0, f(at(from), constants(at)...), at(to));
    };
  };
  mapRows<S>({size.width * 4, size.height}, kernelOf, dst, Store::cached);
}

// One value below the lower bound, another above the upper one. Where both hold, because the bounds are
// crossed or the lower one is NaN, the values are united bit by bit.
template <class V>
ZEP_INLINE V replaceOutside(V x, Like<V> lower, Like<V> lowerValue, Like<V> upper, Like<V> upperValue) {
  const auto below = ~(x >= lower), above = x > upper;
  return select(below | above, 0, x) | select(below, lowerValue, 0) | select(above, upperValue, 0);
}

}  // namespace zep::ZEP_VARIANT
