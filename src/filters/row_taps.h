// Rows of results that are each made of a few neighbours: at their place, and at both sides of it.
#pragma once

#include "simd/rows.h"
#include "simd/shuffles.h"

namespace zep::ZEP_VARIANT {

// The neighbours of several results: taps(k) is a vector of those that stand under tap k.
template <int K, class V>
struct RowTaps {
  V pixels[K];
  V operator()(std::ptrdiff_t k) const { return pixels[k]; }
};

// As Whole, but the elements fill a line of the cache, and the lines at both sides are in the row as well.
template <int N>
struct WholeLine : Whole<N> {};

// Of the results that `at` stands for, the neighbours p[-K / 2] .. p[K / 2].
template <int K, class At, class T>
ZEP_INLINE auto tapsAround(At at, const T* p) {
  return [=]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
    return RowTaps<K, decltype(at(p))>{at(p + (k - K / 2))...};
  }
  (std::make_integer_sequence<int, K>());
}
// A vector as long as a line would be loaded from two of them at every other place.
template <int K, int N, class T>
ZEP_INLINE auto tapsAround(WholeLine<N> at, const T* p) {
  const auto before = at(p - N), here = at(p), after = at(p + N);
  const auto shifted = [=]<int kShift>(std::integral_constant<int, kShift>) __attribute__((always_inline)) {
    if constexpr (kShift < 0)
      return lanesFrom<N + kShift>(before, here);
    else if constexpr (kShift > 0)
      return lanesFrom<kShift>(here, after);
    else
      return here;
  };
  return [=]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
    return RowTaps<K, Vec<T, N>>{shifted(std::integral_constant<int, k - K / 2>())...};
  }
  (std::make_integer_sequence<int, K>());
}

// mapRow() for an f that reads neighbours by tapsAround(at, row): from the row src, or from others that lie
// to the lines of the cache like it. dst must be none of them. Registers shorter than a line can be joined.
template <int kRegisters = 1, class T, class F>
[[gnu::flatten]] void mapRowOfTaps(T* dst, std::ptrdiff_t n, const T* src, F f) {
  constexpr int N = kLanes<T>;
  constexpr bool kAreLines = N * sizeof(T) == 64;
  if (!kAreLines || n < 3 * N) return mapRow<(kAreLines ? 1 : kRegisters) * N, 16 / sizeof(T)>(dst, n, f);
  const auto put = [=](auto at) { at.put(dst, f(at)); };
  std::ptrdiff_t x = N + std::ptrdiff_t(-reinterpret_cast<std::uintptr_t>(src) / sizeof(T) % N);
  put(Whole<N>{0});
  if (x > N) put(Whole<N>{x - N});
  for (; x <= n - 2 * N; x += N) put(WholeLine<N>{x});
  if (x < n - N) put(Whole<N>{x});
  put(Whole<N>{n - N});
}

// scanRow() in the same way.
template <class T, class F>
[[gnu::flatten]] void scanRowOfTaps(std::ptrdiff_t n, const T* src, F f) {
  constexpr int N = kLanes<T>;
  std::ptrdiff_t x = 0;
  if (N * sizeof(T) == 64 && n >= 4 * N) {
    const int before = int(-reinterpret_cast<std::uintptr_t>(src) / sizeof(T) % N);
    if (before) f(Rest<N>{0, before});
    f(Whole<N>{before});
    for (x = before + N; x <= n - 2 * N; x += N) f(WholeLine<N>{x});
  }
  for (; x <= n - N; x += N) f(Whole<N>{x});
  if (x < n) f(Rest<N>{x, int(n - x)});
}

}  // namespace zep::ZEP_VARIANT
