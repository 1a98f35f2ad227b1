// The loops over rows. Kernels say what happens to the lanes; the loops decide which lanes.
#pragma once

#include "simd/conversions.h"

namespace zep::ZEP_VARIANT {

// N elements of a row, from the i-th on. at(p) is what p holds there; at.backward(end) what stands before
// `end`, from there to the front. at.put(p, v) writes it.
template <int N>
struct Whole {
  static constexpr int kCount = N;
  std::ptrdiff_t i;
  template <class T>
  ZEP_INLINE auto operator()(const T* p) const {
    return load<N>(p + i);
  }
  template <class T>
  ZEP_INLINE auto operator()(const T* p, T) const {
    return load<N>(p + i);
  }
  template <class T>
  ZEP_INLINE auto backward(const T* end) const {
    return reverse(load<N>(end - i - N));
  }
  template <class T>
  ZEP_INLINE void put(T* p, Vec<T, N> v) const {
    store(p + i, v);
  }
};

// The same where only `count` elements, fewer than N, are left; the other lanes are zero, or what is given
// behind p.
template <int N>
struct Rest {
  static constexpr int kCount = N;
  std::ptrdiff_t i;
  int count;
  template <class T>
  ZEP_INLINE auto operator()(const T* p) const {
    return load<N>(p + i, count);
  }
  template <class T>
  ZEP_INLINE auto operator()(const T* p, T others) const {
    const auto v = load<N>(p + i, count);
    return select(laneNumbers<decltype(v)>() < T(count), v, others);
  }
  template <class T>
  ZEP_INLINE auto backward(const T* end) const {
    return reverse(loadHigh<N>(end - i - count, count));
  }
  template <class T>
  ZEP_INLINE void put(T* p, Vec<T, N> v) const {
    store(p + i, v, count);
  }
};

// The same for one element as a number; it may stand at any byte.
struct Element {
  std::ptrdiff_t i;
  template <class T>
  ZEP_INLINE T operator()(const T* p) const {
    T element;
    __builtin_memcpy(&element, p + i, sizeof(T));
    return element;
  }
  template <class T>
  ZEP_INLINE void put(T* p, T element) const {
    __builtin_memcpy(p + i, &element, sizeof(T));
  }
};

enum class Store { cached, streamed };  // streamed: past the caches, to be followed by a fence

// For rows of n <= 2 * kN elements, which need no loop and at most two vectors: looks at n once, and gives
// use() the function that fills such a row.
template <class T, int kN, int kFewest, class Use>
ZEP_INLINE void withShortRow(std::ptrdiff_t n, Use use) {
  if (n >= kN)
    use([=](T* dst, auto f) ZEP_INLINE_LAMBDA {
      const auto last = f(Whole<kN>{n - kN});
      if (n > kN) store(dst, f(Whole<kN>{0}));
      store(dst + n - kN, last);
    });
  else if constexpr (kN > kFewest && (kVariant < 5 || kN > kLanes<T>))
    withShortRow<T, kN / 2, kFewest>(n, use);  // smaller vectors are cheaper than parts of large ones
  else
    use([=](T* dst, auto f) ZEP_INLINE_LAMBDA { store(dst, f(Rest<kN>{0, int(n)}), int(n)); });
}

template <int kN, int kFewest, class T, class F>
ZEP_INLINE void mapShortRow(T* dst, std::ptrdiff_t n, F f) {
  withShortRow<T, kN, kFewest>(n, [=](auto fill) ZEP_INLINE_LAMBDA { fill(dst, f); });
}

// dst[0 .. n) = f. f(at) computes as many elements as at.kCount says from the rows that it reads through
// at(row): kN at a time, at least kFewest, which is what fills a register of the narrowest elements.
//
// The first and the last vector are computed before anything is written and overlap those between them, so
// f may read the row that is written, and no element is done by other code.
template <int kN, int kFewest, class T, class F>
[[gnu::flatten]] void mapRow(T* dst, std::ptrdiff_t n, F f, Store how = Store::cached) {
  if (n <= 2 * kN) return mapShortRow<kN, kFewest>(dst, n, f);
  const auto first = f(Whole<kN>{0});
  const auto last = f(Whole<kN>{n - kN});
  const auto address = reinterpret_cast<std::uintptr_t>(dst);
  std::ptrdiff_t i = kN - std::ptrdiff_t(address / sizeof(T) % kN);
  if (how == Store::streamed && address % sizeof(T) == 0)
    for (; i < n - kN; i += kN) {
      // Only lines that nothing else is stored to: parts of a line take many times as long.
      const auto line = [dst](std::ptrdiff_t x) { return reinterpret_cast<std::uintptr_t>(dst + x) / 64; };
      const auto v = f(Whole<kN>{i});
      if (line(i) > line(0) && line(i + kN - 1) < line(n - kN))
        stream(dst + i, v);
      else
        store(dst + i, v);
    }
  else
#pragma GCC unroll 2  // in the caches the loop itself is what costs
    for (; i < n - kN; i += kN) store(dst + i, f(Whole<kN>{i}));
  store(dst, first);
  store(dst + n - kN, last);
}

constexpr std::ptrdiff_t smallest(std::ptrdiff_t a) { return a; }
constexpr std::ptrdiff_t smallest(std::ptrdiff_t a, std::ptrdiff_t b, auto... more) {
  return smallest(a < b ? a : b, more...);
}

// For a kernel that reads rows of S...: as many lanes at a time as a register of dst has, and more where the
// sources need them.
template <class T, class... S>
inline constexpr int kFewestLanes = 16 / smallest(sizeof(T), sizeof(S)...);
template <class T, class... S>
inline constexpr int kRowLanes = kFewestLanes<T, S...> < kLanes<T> ? kLanes<T> : kFewestLanes<T, S...>;

template <class... S, class T, class F>
void mapRow(T* dst, std::ptrdiff_t n, F f, Store how = Store::cached) {
  mapRow<kRowLanes<T, S...>, kFewestLanes<T, S...>>(dst, n, f, how);
}

// Calls f(at) for every element of a row of n exactly once, in order; for sums and the like. Inlined, so that
// the sums stay in registers.
template <int N, class F>
ZEP_INLINE void scanRow(std::ptrdiff_t n, F f) {
  std::ptrdiff_t i = 0;
  for (; i <= n - N; i += N) f(Whole<N>{i});
  if (i < n) f(Rest<N>{i, int(n - i)});
}

}  // namespace zep::ZEP_VARIANT
