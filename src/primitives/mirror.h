// Rows turned round and exchanged. Integers go in vectors; a pixel may also be any other type that is copied
// by its bytes, such as one of three numbers.
#pragma once

#include "primitives/memory.h"

namespace zep::ZEP_VARIANT {

// dst = src, from the last pixel to the first.
template <class T>
void reverseRow(const T* src, T* dst, std::ptrdiff_t n) {
  if constexpr (std::is_integral_v<T>)
    mapRow(dst, n, [=](auto at) { return at.backward(src + n); });
  else
    for (std::ptrdiff_t i = 0; i < n; ++i) __builtin_memcpy(dst + i, src + n - 1 - i, sizeof(T));
}

enum class Order { same, reversed };

// Exchanges a[i] with b[i], or with b[n - 1 - i]. The rows do not overlap.
template <Order kOrder, class T, int N = std::is_integral_v<T> ? kLanes<T> : 1>
void exchangeRows(T* a, T* b, std::ptrdiff_t n) {
  constexpr bool kReversed = kOrder == Order::reversed;
  const auto partner = [=](std::ptrdiff_t i) { return kReversed ? b + n - i - N : b + i; };
  if constexpr (N > 1 && N * sizeof(T) >= 16) {
    if (n < N) return exchangeRows<kOrder, T, N / 2>(a, b, n);
    const auto turned = [](Vec<T, N> v) { return kReversed ? reverse(v) : v; };
    // The last vectors overlap the others: they are read before anything is written.
    const auto lastOfA = load<N>(a + n - N), lastOfB = load<N>(partner(n - N));
    for (std::ptrdiff_t i = 0; i < n - N; i += N) {
      const auto x = load<N>(a + i), y = load<N>(partner(i));
      store(a + i, turned(y));
      store(partner(i), turned(x));
    }
    store(a + n - N, turned(lastOfB));
    store(partner(n - N), turned(lastOfA));
  } else if constexpr (N > 1) {
    exchangeRows<kOrder, T, 1>(a, b, n);
  } else {
    for (std::ptrdiff_t i = 0; i < n; ++i) {
      T pixel;
      __builtin_memcpy(&pixel, a + i, sizeof(T));
      __builtin_memcpy(a + i, partner(i), sizeof(T));
      __builtin_memcpy(partner(i), &pixel, sizeof(T));
    }
  }
}

}  // namespace zep::ZEP_VARIANT
