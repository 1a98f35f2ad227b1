// Transforms of 2^order real doubles, with a specification in the caller's memory. Spectra take as many
// numbers as samples: X(N / 2), which is real as X(0) is, stands beside it. Exports do this only inside of
// others.
#pragma once

#include "transforms/fft_engine.h"
#include "transforms/fft_specification.h"

namespace zep::ZEP_VARIANT {

using RealFft = FftRecord<double>;

inline ZepStatus getRealFftSize(int order, int flag, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  return getFftSize(order, pSpecSize, pInitSize, pWorkSize,
                    [=](Sizes& sizes) { return fftSizes<double>(order, flag, sizes); });
}
inline ZepStatus initRealFft(RealFft** ppSpec, int order, int flag, int hint, u8* pMemSpec, u8* pMemInit) {
  return initFft<double>(kRealFft<double>, ppSpec, order, flag, hint, pMemSpec, pMemInit,
                         [](auto... what) { putRecord(what...); });
}

inline Complex<double> rootOfLength(s64 k, int order) {
  return order < 10 ? rootOf1024<double>(int(k << (10 - order))) : rootOf(k, order);
}

// Calls use(k, a, b) for the points k and M - k of the M in `pairs`, up to the middle, and writes what it
// makes of them.
template <class F>
void replaceOpposites(double* pairs, s64 count, F use) {
  for (s64 k = 1; 2 * k <= count; ++k) {
    double *const a = pairs + 2 * k, *const b = pairs + 2 * (count - k);
    Complex<double> atK{a[0], a[1]}, opposite{b[0], b[1]};
    use(k, atK, opposite);
    b[0] = opposite.re, b[1] = opposite.im;
    a[0] = atK.re, a[1] = atK.im;
  }
}

// The samples are taken for half as many complex points, of which the spectrum is that of the even samples
// and, turned by a quarter, that of the odd ones.
template <bool kInverse>
ZepStatus realFft(const double* pSrc, double* pDst, const RealFft* pSpec, u8* pBuffer) {
  if (const ZepStatus error = checkFftCall(kRealFft<double>, pSpec, pSrc, pDst, pBuffer)) return error;
  const int order = pSpec->order;
  const double scale = kInverse ? pSpec->scales.inverse : pSpec->scales.forward;
  if (order == 0) {
    *pDst = scale * *pSrc;
    return zepStsNoErr;
  }
  const s64 count = s64{1} << (order - 1);
  const auto joinFirst = [=](const double* from) {
    const double a = from[0], b = from[1];
    pDst[0] = a + b, pDst[1] = a - b;
  };
  if constexpr (kInverse) {
    if (pDst != pSrc) __builtin_memcpy(pDst, pSrc, 2 * count * sizeof(double));
    joinFirst(pDst);
    replaceOpposites(pDst, count, [=](s64 k, Complex<double>& a, Complex<double>& b) {
      const Complex<double> mirrored{b.re, -b.im}, root = rootOfLength(k, order);
      const Complex<double> even = a + mirrored, odd = (a - mirrored) * Complex<double>{root.re, -root.im};
      const Complex<double> opposite = subtractI(even, odd);
      a = addI(even, odd), b = {opposite.re, -opposite.im};
    });
    transformPoints<true>(pSpec, pDst, pDst, pBuffer, scale);
  } else {
    transformPoints<false>(pSpec, pSrc, pDst, pBuffer, scale);
    joinFirst(pDst);
    replaceOpposites(pDst, count, [=](s64 k, Complex<double>& a, Complex<double>& b) {
      const Complex<double> mirrored{b.re, -b.im};
      const Complex<double> even = 0.5 * (a + mirrored), odd = 0.5 * (a - mirrored) * rootOfLength(k, order);
      const Complex<double> opposite = addI(even, odd);
      a = subtractI(even, odd), b = {opposite.re, -opposite.im};
    });
  }
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
