// Rows of results that are each made of a few neighbours: at their place, and at both sides of it.
#pragma once

#include "filters/filter.h"
#include "simd/constants.h"
#include "simd/shuffles.h"

namespace zep::ZEP_VARIANT {

// f(tap(0), ..., tap(K - 1))
template <int K, class F, class Tap>
ZEP_INLINE auto ofTaps(F f, Tap tap) {
  return [&]<int... k>(std::integer_sequence<int, k...>) { return f(tap(k)...); }
  (std::make_integer_sequence<int, K>());
}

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
  RowTaps<K, decltype(at(p))> taps;
  repeat<K>([&](auto k) ZEP_INLINE_LAMBDA { taps.pixels[k] = at(p + (k - K / 2)); });
  return taps;
}
// A vector as long as a line would be loaded from two of them at every other place.
template <int K, int N, class T>
ZEP_INLINE auto tapsAround(WholeLine<N> at, const T* p) {
  const auto before = at(p - N), here = at(p), after = at(p + N);
  RowTaps<K, Vec<T, N>> taps;
  repeat<K>([&](auto k) ZEP_INLINE_LAMBDA {
    constexpr int kShift = k - K / 2;
    if constexpr (kShift < 0)
      taps.pixels[k] = lanesFrom<N + kShift>(before, here);
    else if constexpr (kShift > 0)
      taps.pixels[k] = lanesFrom<kShift>(here, after);
    else
      taps.pixels[k] = here;
  });
  return taps;
}

// The same for a vector with which a row begins, ends, or both: the pixels of the border join the others in
// registers. taps(p) serves every row; p is the address of the vector's first pixel.
template <int K, bool kBegins, bool kEnds, class At, class T>
class TapsAtEnds {
 public:
  TapsAtEnds(const BorderedImage<T>& src, At vector) : at(vector) {
    for (int i = 0; i < kReach; ++i) {
      before[i] = beside(src, at.i - 1 - i);
      after[i] = beside(src, smallest(at.i + N, src.size.width) + i);
      areAlike &=
          (!kBegins || before[i].place == before[0].place) && (!kEnds || after[i].place == after[0].place);
    }
    at.i = 0;
  }

  ZEP_INLINE RowTaps<K, Vec<T, At::kCount>> operator()(const T* p) const {
    V left = inRegister(V(before[kReach - 1](p))), right = inRegister(V(after[kReach - 1](p)));
    if (!areAlike)
      repeat<kReach - 1>([&](auto i) ZEP_INLINE_LAMBDA {
        left = lanesFrom<1>(left, V(before[kReach - 2 - i](p)));
        right = lanesFrom<N - 1>(V(after[kReach - 2 - i](p)), right);
      });
    RowTaps<K, V> taps;
    const V here = taps.pixels[kReach] = inRegister(at(p));
    repeat<kReach>([&](auto i) ZEP_INLINE_LAMBDA {
      constexpr int kAway = i + 1;
      V &previous = taps.pixels[kReach - kAway], &next = taps.pixels[kReach + kAway];
      previous = kBegins ? lanesFrom<N - kAway>(left, here) : load<N>(p - kAway);
      if constexpr (!kEnds) {
        next = load<N>(p + kAway);
      } else if constexpr (std::is_same_v<At, Whole<N>>) {
        next = lanesFrom<kAway>(here, right);
      } else {
        const V pixel = after[i](p);
        next = lanesFrom<1>(select(laneNumbers<V>() < T(at.count), taps.pixels[kReach + i], pixel), pixel);
      }
    });
    return taps;
  }

 private:
  static constexpr int kReach = K / 2, N = At::kCount;
  using V = Vec<T, N>;

  // A pixel beside the vector: one of its row, or the same for every row.
  struct Beside {
    std::ptrdiff_t place;
    const T* value;

    T operator()(const T* p) const { return Element{0}(place == kNoPixel ? value : p + place); }
  };
  Beside beside(const BorderedImage<T>& src, std::ptrdiff_t column) const {
    const std::ptrdiff_t place = src.columns(column);
    return {place == kNoPixel ? kNoPixel : place - at.i, &src.value};
  }

  At at;
  Beside before[kReach], after[kReach];  // from the nearest on
  bool areAlike = true;                  // which they are unless the border is a mirror or in memory
};

// Calls f(at, taps) for the vectors with which rows of at least N pixels begin and end.
template <int K, int N, class T, class F>
ZEP_INLINE void eachEnd(const BorderedImage<T>& src, F f) {
  using At = Whole<N>;
  const std::ptrdiff_t last = src.size.width - N;
  if (last >= K / 2) {
    f(At{0}, TapsAtEnds<K, true, false, At, T>(src, {0}));
    f(At{last}, TapsAtEnds<K, false, true, At, T>(src, {last}));
  } else {
    for (std::ptrdiff_t x = 0; x <= last; ++x) f(At{x}, TapsAtEnds<K, true, true, At, T>(src, {x}));
  }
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
