// Add, multiply and limit signals in place.
#include "image/threshold.h"
#include "primitives/memory.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// signal = f(signal, others)
template <class F, class... S>
static void mapInPlace(float* signal, int len, F f, const S*... others) {
  // A signal is an image one row high, which is why every step between rows can be 0. The signal
  // is both destination and first source, so f gets its old numbers.
  mapImage({len, 1}, f, Image<float>{signal, 0}, Image<const float>{signal, 0}, Image<const S>{others, 0}...);
}

ZepStatus zepsAddC_32f_I(float val, float* pSrcDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrcDst)) return error;
  if (val != 0) mapInPlace(pSrcDst, len, [=](auto x) { return x + val; });  // -0 stays -0
  return zepStsNoErr;
}

ZepStatus zepsAdd_32f_I(const float* pSrc, float* pSrcDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pSrcDst)) return error;
  mapInPlace(
      pSrcDst, len, [](auto x, auto more) { return more + x; }, pSrc);
  return zepStsNoErr;
}

ZepStatus zepsMulC_32f_I(float val, float* pSrcDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrcDst)) return error;
  // A val of -0 compares equal to 0 and also fills with +0, where a product could be -0, or NaN
  // for an infinite number. A val of 1 changes nothing and is skipped, while a NaN passes both
  // tests and is multiplied.
  if (val == 0)  // whatever there was, infinite and negative numbers too
    fillImage({len, 1}, 0.0f, Image<float>{pSrcDst, 0});
  else if (val != 1)
    mapInPlace(pSrcDst, len, [=](auto x) { return x * val; });
  return zepStsNoErr;
}

ZepStatus zepsThreshold_32f_I(float* pSrcDst, int len, float level, ZepCompareOp relOp) {
  // Variants differ on a NaN in the signal: from 3 on it is kept, below that it is replaced.
  constexpr Nan kNan = kVariant >= 3 ? Nan::kept : Nan::replaced;
  if (const ZepStatus error = checkImages({len, 1}, pSrcDst)) return error;
  // Any relOp but these two is refused with the signal untouched, and only after the pointer and
  // length have passed their check.
  if (relOp == zepGreater)
    mapInPlace(pSrcDst, len, [=](auto x) { return limit<Beyond::above, kNan>(x, level); });
  else if (relOp == zepLess)
    mapInPlace(pSrcDst, len, [=](auto x) { return limit<Beyond::below, kNan>(x, level); });
  else
    return zepStsBadArgErr;
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
