// Transforms of 2^order real samples whose spectra take the place of the samples: X(N / 2), which is real as
// X(0) is, stands beside it. Exports do this only inside of others.
#pragma once

#include "unexported/transforms/complex_fft.h"
#include "unexported/transforms/packed_spectra.h"

namespace zep::ZEP_VARIANT {

template <class T>
Complex<T> rootOfLength(s64 k, int order) {
  const Complex<double> root = order < 10 ? rootOf1024<double>(int(k << (10 - order))) : rootOf(k, order);
  return {T(root.re), T(root.im)};
}

// Calls use(k, a, b) for the points k and M - k of the M in `pairs`, up to the middle, and writes what it
// makes of them.
template <class T, class F>
void replaceOpposites(T* pairs, s64 count, F use) {
  for (s64 k = 1; 2 * k <= count; ++k) {
    T *const a = pairs + 2 * k, *const b = pairs + 2 * (count - k);
    Complex<T> atK{a[0], a[1]}, opposite{b[0], b[1]};
    use(k, atK, opposite);
    b[0] = opposite.re, b[1] = opposite.im;
    a[0] = atK.re, a[1] = atK.im;
  }
}

// The samples are taken for half as many complex points, of which the spectrum is that of the even samples
// and, turned by a quarter, that of the odd ones. src and dst may be the same.
template <bool kInverse, class T>
void transformReal(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const int order = record->order;
  const T scale = kInverse ? record->scales.inverse : record->scales.forward;
  if (order == 0) {
    *dst = scale * *src;
    return;
  }
  const s64 count = s64{1} << (order - 1);
  const auto joinFirst = [=](const T* from) {
    const T a = from[0], b = from[1];
    dst[0] = a + b, dst[1] = a - b;
  };
  if constexpr (kInverse) {
    if (dst != src) __builtin_memcpy(dst, src, 2 * count * sizeof(T));
    joinFirst(dst);
    replaceOpposites(dst, count, [=](s64 k, Complex<T>& a, Complex<T>& b) {
      const Complex<T> mirrored{b.re, -b.im}, root = rootOfLength<T>(k, order);
      const Complex<T> even = a + mirrored, odd = (a - mirrored) * Complex<T>{root.re, -root.im};
      const Complex<T> opposite = subtractI(even, odd);
      a = addI(even, odd), b = {opposite.re, -opposite.im};
    });
    transformPoints<true>(record, dst, dst, work, scale);
  } else {
    transformPoints<false>(record, src, dst, work, scale);
    joinFirst(dst);
    replaceOpposites(dst, count, [=](s64 k, Complex<T>& a, Complex<T>& b) {
      const Complex<T> mirrored{b.re, -b.im};
      const Complex<T> even = T(0.5) * (a + mirrored),
                       odd = T(0.5) * (a - mirrored) * rootOfLength<T>(k, order);
      const Complex<T> opposite = addI(even, odd);
      a = subtractI(even, odd), b = {opposite.re, -opposite.im};
    });
  }
}

// The same with spectra in any packing; Packing::ccs has two numbers more.
template <bool kInverse, class T>
void transformPacked(const FftRecord<T>* record, const T* src, T* dst, Packing packing, void* work) {
  const s64 n = s64{1} << record->order, first = placeOf(1, n, packing), last = placeOf(n / 2, n, packing);
  const s64 between = n > 2 ? (n - 2) * s64(sizeof(T)) : 0;  // the bytes of X(1) to X(n / 2 - 1)
  if constexpr (kInverse) {
    const T ends[] = {src[0], src[last]};
    __builtin_memmove(dst + 2, src + first, between);
    __builtin_memcpy(dst, ends, n > 1 ? sizeof(ends) : sizeof(T));
    transformReal<true>(record, dst, dst, work);
  } else {
    transformReal<false>(record, src, dst, work);
    const T middle = dst[n > 1];
    __builtin_memmove(dst + first, dst + 2, between);
    dst[last] = middle;
    if (packing == Packing::ccs) dst[1] = dst[last + 1] = 0;
  }
}

// ---- Of doubles, with a specification in the caller's memory

using RealFft = FftRecord<double>;

inline ZepStatus getRealFftSize(int order, int flag, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  return getFftSize(order, pSpecSize, pInitSize, pWorkSize,
                    [=](Sizes& sizes) { return fftSizes<double>(order, flag, sizes); });
}
inline ZepStatus initRealFft(RealFft** ppSpec, int order, int flag, int, u8* pMemSpec, u8* pMemInit) {
  return initFft<double>(kRealFft<double>, ppSpec, order, flag, pMemSpec, pMemInit,
                         [](auto... what) { putRecord(what...); });
}

template <bool kInverse>
ZepStatus realFft(const double* pSrc, double* pDst, const RealFft* pSpec, u8* pBuffer) {
  if (const ZepStatus error = checkFftCall(kRealFft<double>, pSpec, pSrc, pDst, pBuffer)) return error;
  transformReal<kInverse>(pSpec, pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
