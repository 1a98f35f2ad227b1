// Signals multiplied and divided by a constant: floats from one place to another, and doubles. The exports
// take floats in place.
#pragma once

#include "primitives/memory.h"

namespace zep::ZEP_VARIANT {

template <class T>
ZepStatus multiplyByConstant(const T* pSrc, T val, T* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pDst)) return error;
  const Image<const T> src{pSrc, 0};
  const Image<T> dst{pDst, 0};
  if (val == 1 && pSrc == pDst) return zepStsNoErr;
  if (val == 1)  // not a bit of a NaN changes
    copyImage({len, 1}, src, dst);
  else if (val == 0)  // whatever there was, infinite numbers too
    fillImage({len, 1}, T(0), dst);
  else
    mapImage(
        {len, 1}, [=](auto x) { return x * val; }, dst, src);
  return zepStsNoErr;
}

inline ZepStatus zepsMulC_32f(const float* pSrc, float val, float* pDst, int len) {
  return multiplyByConstant(pSrc, val, pDst, len);
}
inline ZepStatus zepsMulC_64f_I(double val, double* pSrcDst, int len) {
  return multiplyByConstant(pSrcDst, val, pSrcDst, len);
}

inline ZepStatus zepsDivC_32f(const float* pSrc, float val, float* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pDst)) return error;
  if (val == 0) return zepStsDivByZeroErr;
  return ZEP_VARIANT::zepsMulC_32f(pSrc, 1 / val, pDst, len);
}

}  // namespace zep::ZEP_VARIANT
