// Thresholds for pixels of every type.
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

}  // namespace zep::ZEP_VARIANT
