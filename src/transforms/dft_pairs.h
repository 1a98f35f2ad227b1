// Complex numbers whose lanes are in the order of memory. The passes of the FFT have an order of their own,
// see Points.
#pragma once

#include "transforms/complex.h"

namespace zep::ZEP_VARIANT::dft {

using ZEP_VARIANT::lower, ZEP_VARIANT::upper, ZEP_VARIANT::reverse;
using ZEP_VARIANT::multiplyAdd, ZEP_VARIANT::multiplySubtract;

// s a + c, and c - s a
template <class V>
ZEP_INLINE Complex<V> multiplyAdd(V s, Complex<V> a, Complex<V> c) {
  return {multiplyAdd(s, a.re, c.re), multiplyAdd(s, a.im, c.im)};
}
template <class V>
ZEP_INLINE Complex<V> multiplySubtract(V s, Complex<V> a, Complex<V> c) {
  return {multiplySubtract(s, a.re, c.re), multiplySubtract(s, a.im, c.im)};
}
template <class V>
ZEP_INLINE Complex<V> reverse(Complex<V> a) {
  return {reverse(a.re), reverse(a.im)};
}
template <class V>
ZEP_INLINE Complex<typename V::Half> lower(Complex<V> a) {
  return {lower(a.re), lower(a.im)};
}
template <class V>
ZEP_INLINE Complex<typename V::Half> upper(Complex<V> a) {
  return {upper(a.re), upper(a.im)};
}

// Block i of a table: W real parts, then W imaginary ones
template <int W, class T>
ZEP_INLINE Complex<Vec<T, W>> blockAt(const T* blocks, s64 i) {
  return Points<T, W>::loadBlock(blocks + 2 * W * i);
}

// ---- W numbers that stand as pairs in memory

template <int W, class T>
ZEP_INLINE Complex<Vec<T, W>> loadPairs(const T* from) {
  constexpr int kBlock = 16 / sizeof(T);
  const auto split = [](auto a, auto b, auto re) {
    return Complex<Vec<T, W>>{shuffle(a, b, re), shuffle(a, b, [](int l) { return decltype(re){}(l) + 1; })};
  };
  if constexpr (W > 2 * kBlock) {
    return split(load<W>(from), load<W>(from + W), [](int l) { return 2 * l; });
  } else {
    const auto blocks = [from](int i) {  // i and i + 2, which leaves the lanes in order below
      if constexpr (W == kBlock)
        return load<W>(from + i * kBlock);
      else
        return join(load<kBlock>(from + i * kBlock), load<kBlock>(from + (i + 2) * kBlock));
    };
    return split(blocks(0), blocks(1),
                 [](int l) { return l / kBlock * kBlock + 2 * l % kBlock + l % kBlock / (kBlock / 2) * W; });
  }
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

template <class T, int W>
ZEP_INLINE void storePairs(T* to, Complex<Vec<T, W>> z) {
  if constexpr (!z.re.kWhole) {
    storePairs(to, lower(z)), storePairs(to + W, upper(z));
  } else if constexpr (z.re.kBytes == 64) {
    store(to, zipLower(z.re, z.im)), store(to + W, zipUpper(z.re, z.im));
  } else {
    const auto a = zipLowerOfBlocks(z.re, z.im), b = zipUpperOfBlocks(z.re, z.im);
    if constexpr (a.kBytes == 16)
      store(to, a), store(to + W, b);
    else
      store(to, lowerHalves(a, b)), store(to + W, upperHalves(a, b));
  }
}
template <class T, int W>  // the last number first
ZEP_INLINE void storePairsBackwards(T* to, Complex<Vec<T, W>> z) {
  if constexpr (!z.re.kWhole) {
    storePairsBackwards(to, upper(z)), storePairsBackwards(to + W, lower(z));
  } else if constexpr (z.re.kBytes == 64) {
    storePairs(to, reverse(z));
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
