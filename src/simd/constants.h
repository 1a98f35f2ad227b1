// Loops and choices that hand on their number as a constant, for code that depends on it.
#pragma once

#include <type_traits>
#include <utility>

#include "core/inline.h"

namespace zep::ZEP_VARIANT {

// f(0) ... f(N - 1), without a loop: what f changes may stay in registers, even an array.
template <int N, class F>
ZEP_INLINE void repeat(F f) {
  [&]<int... I>(std::integer_sequence<int, I...>) ZEP_INLINE_LAMBDA {
    (f(std::integral_constant<int, I>{}), ...);
  }
  (std::make_integer_sequence<int, N>{});
}

// Calls f(i) if i is one of kFirst to kLast, and returns whether it is.
template <int kFirst, int kLast, class F>
ZEP_INLINE bool withConstant(int i, F f) {
  if constexpr (kFirst <= kLast) {
    if (i != kFirst) return withConstant<kFirst + 1, kLast>(i, f);
    f(std::integral_constant<int, kFirst>{});
    return true;
  }
  return false;
}

}  // namespace zep::ZEP_VARIANT
