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
  using P = Points<T, W>;
  const auto a = load<W>(from), b = load<W>(from + W);
  if constexpr (a.kBytes == 64) {  // whose shuffles reach all lanes at once
    return {shuffle(a, b, [](int l) { return 2 * l; }), shuffle(a, b, [](int l) { return 2 * l + 1; })};
  } else {
    const auto even = shuffle(a, b, P::evenBlocks), odd = shuffle(a, b, P::oddBlocks);
    return {shuffle(even, odd, P::evenLanes), shuffle(even, odd, P::oddLanes)};
  }
}
template <class T, int W>
ZEP_INLINE void storePairs(T* to, Complex<Vec<T, W>> z) {
  using P = Points<T, W>;
  if constexpr (!z.re.kWhole) {
    storePairs(to, lower(z)), storePairs(to + W, upper(z));
  } else if constexpr (z.re.kBytes == 64) {
    store(to, zipLower(z.re, z.im)), store(to + W, zipUpper(z.re, z.im));
  } else {
    const auto a = zipLowerOfBlocks(z.re, z.im), b = zipUpperOfBlocks(z.re, z.im);
    store(to, shuffle(a, b, P::evenBlocks)), store(to + W, shuffle(a, b, P::oddBlocks));
  }
}
template <class T, int W>  // the last number first
ZEP_INLINE void storePairsBackwards(T* to, Complex<Vec<T, W>> z) {
  using P = Points<T, W>;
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
      store(to, shuffle(a, b, P::oddBlocks)), store(to + W, shuffle(a, b, P::evenBlocks));
  }
}

}  // namespace zep::ZEP_VARIANT::dft
