// Conversion of images.
#include "primitives/convert.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

// The shared path of the conversions that check their steps. Pointers and size are checked before
// the steps, so their status wins when both are wrong. f turns a vector of S into one of D.
template <class S, class D, class F>
static ZepStatus convertImage(const S* src, int srcStep, D* dst, int dstStep, ZepRoiSize size, F f) {
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  mapImage(size, f, Image<D>{dst, dstStep}, Image<const S>{src, srcStep});
  return zepStsNoErr;
}

ZepStatus zepiConvert_8u16u_C1R(const u8* pSrc, int srcStep, u16* pDst, int dstStep, ZepRoiSize roiSize) {
  return convertImage(pSrc, srcStep, pDst, dstStep, roiSize, [](auto x) { return as<u16>(widen(x)); });
}
ZepStatus zepiConvert_8u32f_C1R(const u8* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize) {
  return convertImage(pSrc, srcStep, pDst, dstStep, roiSize, [](auto x) { return convert<float>(x); });
}
// A float holds every 16-bit integer exactly, so there is no rounding mode to pass.
ZepStatus zepiConvert_16u32f_C1R(const u16* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize) {
  return convertImage(pSrc, srcStep, pDst, dstStep, roiSize, [](auto x) { return convert<float>(x); });
}
ZepStatus zepiConvert_16u8u_C1R(const u16* pSrc, int srcStep, u8* pDst, int dstStep, ZepRoiSize roiSize) {
  // The limit has to come before the change to signed lanes: 40000 read as s16 is negative and
  // would saturate to 0 instead of 255.
  return convertImage(pSrc, srcStep, pDst, dstStep, roiSize,
                      [](auto x) { return saturate<u8>(as<s16>(min(x, 255))); });
}

// Checks no step, unlike the others.
ZepStatus zepiConvert_16s16u_C1Rs(const s16* pSrc, int srcStep, u16* pDst, int dstStep, ZepRoiSize roiSize) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  // Negative pixels become 0, so -5 gives 0. What remains is at most 32767 and has the same bits
  // in both types.
  mapImage(
      roiSize, [](auto x) { return as<u16>(max(x, 0)); }, Image<u16>{pDst, dstStep},
      Image<const s16>{pSrc, srcStep});
  return zepStsNoErr;
}

// What NaN becomes has changed with the variants, for bytes one later than for 16 bits.
template <class D, Round kRound>
static constexpr NanBecomes nanOfImages() {
  // Rounding away from zero ignores the variant: NaN becomes 255 in bytes and 0 in 16 bits. In the
  // other modes it becomes the greatest value up to variant 3 for bytes and up to variant 2 for 16
  // bits, and 0 after that.
  const bool isByte = sizeof(D) == 1;
  const bool isGreatest = kRound == Round::away ? isByte : kVariant < (isByte ? 4 : 3);
  return isGreatest ? NanBecomes::greatest : NanBecomes::zero;
}

template <class D>
static ZepStatus roundImage(const float* src, int srcStep, D* dst, int dstStep, ZepRoiSize size,
                            int roundMode) {
  // It needs a name: a temporary would be destroyed at the end of this line, before the conversion
  // runs.
  const DefaultFloatingPoint environment;
  ZepStatus status;
  // Turns the mode from a run-time number into a template argument, so that rounding and the
  // result for NaN are fixed when the kernel is compiled. status is set only inside the lambda, so
  // it has to run for every mode.
  withRounding(roundMode, [&]<Round kRound>() {
    status = convertImage(src, srcStep, dst, dstStep, size,
                          [=](auto x) { return roundTo<D, kRound, nanOfImages<D, kRound>()>(x); });
  });
  return status;
}

ZepStatus zepiConvert_32f8u_C1R(const float* pSrc, int srcStep, u8* pDst, int dstStep, ZepRoiSize roiSize,
                                ZepRoundMode roundMode) {
  // D follows from the type of pDst, and with it the rule for NaN.
  return roundImage(pSrc, srcStep, pDst, dstStep, roiSize, roundMode);
}
ZepStatus zepiConvert_32f16u_C1R(const float* pSrc, int srcStep, u16* pDst, int dstStep, ZepRoiSize roiSize,
                                 ZepRoundMode roundMode) {
  return roundImage(pSrc, srcStep, pDst, dstStep, roiSize, roundMode);
}

}  // namespace zep::ZEP_VARIANT
