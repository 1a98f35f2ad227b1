// Conversion of signals.
#include "primitives/convert.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

// Shared by all conversions here: f maps one number or a vector of them, and nothing is written if
// the check fails.
template <class S, class D, class F>
static ZepStatus convertSignal(const S* src, D* dst, int len, F f) {
  const ZepRoiSize size = {len, 1};
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  mapImage(size, f, Image<D>{dst, 0}, Image<const S>{src, 0});
  return zepStsNoErr;
}

ZepStatus zepsConvert_8u32f(const u8* pSrc, float* pDst, int len) {
  return convertSignal(pSrc, pDst, len, [](auto x) { return convert<float>(x); });
}
ZepStatus zepsConvert_16u32f(const u16* pSrc, float* pDst, int len) {
  return convertSignal(pSrc, pDst, len, [](auto x) { return convert<float>(x); });
}
ZepStatus zepsConvert_8s16s(const s8* pSrc, s16* pDst, int len) {
  return convertSignal(pSrc, pDst, len, [](auto x) { return widen(x); });
}

// Turns the rounding mode, known only at run time, into a template constant, so that the choice is
// made once per call and not for each number.
template <class D>
static ZepStatus roundSignal(const float* src, D* dst, int len, int rndMode, int scaleFactor) {
  // Has a name so that it lasts until the return and covers the factor as well as the whole
  // conversion.
  const DefaultFloatingPoint environment;
  const float factor = factorOf(scaleFactor);
  ZepStatus status;
  withRounding(rndMode, [&]<Round kRound>() {
    // A NaN becomes the greatest number only for bytes rounded away from zero. For u16 it becomes
    // zero in every mode.
    constexpr bool kIsGreatest = sizeof(D) == 1 && kRound == Round::away;
    constexpr NanBecomes kNan = kIsGreatest ? NanBecomes::greatest : NanBecomes::zero;
    // With a scaleFactor of 0 the numbers are rounded as they are, which spares a multiplication
    // for each.
    status = scaleFactor == 0
                 ? convertSignal(src, dst, len, [=](auto x) { return roundTo<D, kRound, kNan>(x); })
                 : convertSignal(src, dst, len, [=](auto x) { return roundTo<D, kRound, kNan>(x * factor); });
  });
  return status;
}

ZepStatus zepsConvert_32f8u_Sfs(const float* pSrc, u8* pDst, int len, ZepRoundMode rndMode, int scaleFactor) {
  return roundSignal(pSrc, pDst, len, rndMode, scaleFactor);
}
ZepStatus zepsConvert_32f16u_Sfs(const float* pSrc, u16* pDst, int len, ZepRoundMode rndMode,
                                 int scaleFactor) {
  return roundSignal(pSrc, pDst, len, rndMode, scaleFactor);
}

}  // namespace zep::ZEP_VARIANT
