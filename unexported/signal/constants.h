// Signals multiplied and divided by a constant, from one place to another. The exports do it in place.
#pragma once

#include "primitives/memory.h"

namespace zep::ZEP_VARIANT {

inline ZepStatus zepsMulC_32f(const float* pSrc, float val, float* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pDst)) return error;
  const Image<const float> src{pSrc, 0};
  const Image<float> dst{pDst, 0};
  if (val == 1)  // not a bit of a NaN changes
    copyImage({len, 1}, src, dst);
  else if (val == 0)  // whatever there was, infinite numbers too
    fillImage({len, 1}, 0.0f, dst);
  else
    mapImage(
        {len, 1}, [=](auto x) { return x * val; }, dst, src);
  return zepStsNoErr;
}

inline ZepStatus zepsDivC_32f(const float* pSrc, float val, float* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pDst)) return error;
  if (val == 0) return zepStsDivByZeroErr;
  return ZEP_VARIANT::zepsMulC_32f(pSrc, 1 / val, pDst, len);
}

}  // namespace zep::ZEP_VARIANT
