// Sorted lists in registers: one list for each lane, and all lanes at once. They are sorted by Batcher's
// odd-even merge sort, a network of minima and maxima that is the same for all values.
#pragma once

#include "simd/constants.h"
#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// N vectors that ascend in every lane. It holds their registers: the compiler would copy a list of objects by
// way of the memory. So would a call: all functions here are inlined, even where they make a long one.
template <class V, int N>
struct Sorted {
  decltype(V::r) registers[N > 0 ? N : 1];

  V operator[](int i) const {
    V v;
    v.r = registers[i];
    return v;
  }
  void set(int i, V v) { registers[i] = v.r; }
};
template <class V, class... More>
ZEP_INLINE Sorted<V, 1 + sizeof...(More)> listOf(V first, More... more) {
  return {first.r, more.r...};
}

// `kCount` values of a list: kFirst, kFirst + kEvery ...
template <int kCount, int kFirst, int kEvery = 1, class V, int N>
ZEP_INLINE Sorted<V, kCount> pick(const Sorted<V, N>& list) {
  Sorted<V, kCount> picked;
  repeat<kCount>([&](auto i) { picked.registers[i] = list.registers[kFirst + kEvery * i]; });
  return picked;
}

// Merges the even places of both lists and the odd ones, and then compares neighbours. What nobody reads of a
// result costs nothing: the compiler drops all that leads to it.
template <class V, int A, int B>
ZEP_INLINE Sorted<V, A + B> merge(const Sorted<V, A>& a, const Sorted<V, B>& b) {
  if constexpr (A == 0) {
    return b;
  } else if constexpr (B == 0) {
    return a;
  } else if constexpr (A + B == 2) {
    return listOf(min(a[0], b[0]), max(a[0], b[0]));
  } else {
    const auto even = merge(pick<(A + 1) / 2, 0, 2>(a), pick<(B + 1) / 2, 0, 2>(b));
    const auto odd = merge(pick<A / 2, 1, 2>(a), pick<B / 2, 1, 2>(b));
    constexpr int kEven = (A + 1) / 2 + (B + 1) / 2, kOdd = A / 2 + B / 2;
    Sorted<V, A + B> all;
    all.set(0, even[0]);
    repeat<kOdd>([&](auto i) {
      if constexpr (i + 1 < kEven) {
        all.set(2 * i + 1, min(odd[i], even[i + 1]));
        all.set(2 * i + 2, max(odd[i], even[i + 1]));
      } else {
        all.set(2 * i + 1, odd[i]);
      }
    });
    if constexpr (kEven == kOdd + 2) all.set(A + B - 1, even[kEven - 1]);
    return all;
  }
}

// The values of a list that is in no order yet.
template <class V, int N>
ZEP_INLINE Sorted<V, N> sort(const Sorted<V, N>& values) {
  if constexpr (N <= 1)
    return values;
  else
    return merge(sort(pick<N / 2, 0>(values)), sort(pick<N - N / 2, N / 2>(values)));
}

// What a merged list would have at place K: the smallest maximum over all ways to take K + 1 values from the
// starts of both.
template <int K, class V, int A, int B>
ZEP_INLINE V merged(const Sorted<V, A>& a, const Sorted<V, B>& b) {
  constexpr int kFewest = K + 1 > B ? K + 1 - B : 0, kMost = A < K + 1 ? A : K + 1;
  V smallest;
  repeat<kMost - kFewest + 1>([&](auto i) {
    constexpr int kOfA = kFewest + i, kOfB = K + 1 - kOfA;
    V greatest;
    if constexpr (kOfA == 0)
      greatest = b[kOfB - 1];
    else if constexpr (kOfB == 0)
      greatest = a[kOfA - 1];
    else
      greatest = max(a[kOfA - 1], b[kOfB - 1]);
    if constexpr (i == 0)
      smallest = greatest;
    else
      smallest = min(smallest, greatest);
  });
  return smallest;
}

}  // namespace zep::ZEP_VARIANT
