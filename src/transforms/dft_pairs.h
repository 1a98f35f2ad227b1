// Complex numbers in the order of memory, where the passes of the FFT have lanes of their own order.
#pragma once

#include "transforms/complex.h"

namespace zep::ZEP_VARIANT::dft {

using ZEP_VARIANT::multiplyAdd, ZEP_VARIANT::multiplySubtract, ZEP_VARIANT::reverse;

// s a + c, and c - s a
template <class V>
ZEP_INLINE Z<V> multiplyAdd(V s, Z<V> a, Z<V> c) {
  return {multiplyAdd(s, a.re, c.re), multiplyAdd(s, a.im, c.im)};
}
template <class V>
ZEP_INLINE Z<V> multiplySubtract(V s, Z<V> a, Z<V> c) {
  return {multiplySubtract(s, a.re, c.re), multiplySubtract(s, a.im, c.im)};
}
template <class V>
ZEP_INLINE Z<V> reverse(Z<V> a) {
  return {reverse(a.re), reverse(a.im)};
}

// ---- W numbers that stand as pairs in memory; W is one or two 16-byte blocks

template <int W, class T>
ZEP_INLINE Z<Vec<T, W>> loadPairs(const T* from) {
  constexpr int kBlock = 16 / sizeof(T);
  using V = Vec<T, W>;
  const auto load2 = [from](int i) {  // blocks i and i + 2, which leaves the lanes in order below
    if constexpr (W == kBlock)
      return load<W>(from + i * kBlock);
    else
      return join(load<kBlock>(from + i * kBlock), load<kBlock>(from + (i + 2) * kBlock));
  };
  const V a = load2(0), b = load2(1);
  return {shuffle(a, b,
                  [](int i) { return i / kBlock * kBlock + 2 * i % kBlock + i % kBlock / (kBlock / 2) * W; }),
          shuffle(a, b, [](int i) {
            return i / kBlock * kBlock + 2 * i % kBlock + i % kBlock / (kBlock / 2) * W + 1;
          })};
}

// The lower halves of a and b, or the upper ones
template <class T, int W>
ZEP_INLINE Vec<T, W> lowerHalves(Vec<T, W> a, Vec<T, W> b) {
  return shuffle(a, b, [](int l) { return l < W / 2 ? l : l + W / 2; });
}
template <class T, int W>
ZEP_INLINE Vec<T, W> upperHalves(Vec<T, W> a, Vec<T, W> b) {
  return shuffle(a, b, [](int l) { return l < W / 2 ? l + W / 2 : l + W; });
}

template <class V>
ZEP_INLINE auto lower(Z<V> z) {
  return Z<typename V::Half>{lower(z.re), lower(z.im)};
}
template <class V>
ZEP_INLINE auto upper(Z<V> z) {
  return Z<typename V::Half>{upper(z.re), upper(z.im)};
}

template <class T, int W>
ZEP_INLINE void storePairs(T* to, Z<Vec<T, W>> z) {
  if constexpr (!z.re.kWhole || z.re.kBytes > 32) {
    storePairs(to, lower(z)), storePairs(to + W, upper(z));
  } else {
    const auto a = zipLowerOfBlocks(z.re, z.im), b = zipUpperOfBlocks(z.re, z.im);
    if constexpr (a.kBytes == 16)
      store(to, a), store(to + W, b);
    else
      store(to, lowerHalves(a, b)), store(to + W, upperHalves(a, b));
  }
}
// The last number first
template <class T, int W>
ZEP_INLINE void storePairsBackwards(T* to, Z<Vec<T, W>> z) {
  if constexpr (!z.re.kWhole || z.re.kBytes > 32) {
    storePairsBackwards(to, upper(z)), storePairsBackwards(to + W, lower(z));
  } else {
    const auto swapPairs = [](auto v) {
      return sizeof(T) == 8 ? v : shuffle(v, v, [](int l) { return l ^ 2; });
    };
    const auto a = swapPairs(zipUpperOfBlocks(z.re, z.im)), b = swapPairs(zipLowerOfBlocks(z.re, z.im));
    if constexpr (a.kBytes == 16)
      store(to, a), store(to + W, b);
    else
      store(to, upperHalves(a, b)), store(to + W, lowerHalves(a, b));
  }
}

}  // namespace zep::ZEP_VARIANT::dft
