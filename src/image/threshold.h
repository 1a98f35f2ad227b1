// Thresholds for pixels of every type and with any number of channels.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

enum class Beyond { below, above };  // the side of its threshold on which a pixel is replaced
enum class Nan { replaced, kept };   // what happens to a pixel that is not a number

// x, but at most the threshold, or at least.
template <Beyond kBeyond, Nan kNan = Nan::replaced, class V>
ZEP_INLINE V limit(V x, Like<V> threshold) {
  const V a = kNan == Nan::kept ? threshold : x, b = kNan == Nan::kept ? x : threshold;
  if constexpr (kBeyond == Beyond::above)
    return min(a, b);
  else
    return max(a, b);
}

// The value where x lies beyond the threshold. NaN is not above anything, so there it is always kept.
template <Beyond kBeyond, Nan kNan = Nan::replaced, class V>
ZEP_INLINE V replace(V x, Like<V> threshold, Like<V> value) {
  if constexpr (kBeyond == Beyond::above)
    return select(x > threshold, value, x);
  else if constexpr (kNan == Nan::kept)
    return select(x < threshold, value, x);
  else
    return select(x >= threshold, x, value);
}

// One value below the lower bound, another above the upper one. Where both hold, because the bounds are
// crossed or the lower one is NaN, the values are united bit by bit.
template <class V>
ZEP_INLINE V replaceOutside(V x, Like<V> lower, Like<V> lowerValue, Like<V> upper, Like<V> upperValue) {
  const auto below = ~(x >= lower), above = x > upper;
  return select(below | above, 0, x) | select(below, lowerValue, 0) | select(above, upperValue, 0);
}

// dst = rule(src, constants) for pixels of K interleaved channels with constants of their own.
template <class Rule, class T, int K, class... More>
void mapChannels(Size size, Rule rule, Image<T> dst, Image<const T> src, const Cycle<T, K>& constant,
                 const More&... more) {
  const auto kernelOf = [&](std::ptrdiff_t y) {
    return [&, row = src.row(y)](auto at) { return rule(at(row), at(constant), at(more)...); };
  };
  mapRows<T>({size.width * K, size.height}, kernelOf, dst, Store::cached);
}

}  // namespace zep::ZEP_VARIANT
