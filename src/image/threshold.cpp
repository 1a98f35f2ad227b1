/*
 * Compares float pixels with one or two thresholds and replaces those that lie beyond. Each entry
 * checks its arguments before it writes a pixel, then hands mapImage a rule that is applied to the
 * image. The forms with one threshold share checkPixels and checkComparison and pick the rule by
 * cmpOp; two of them only forward to another entry. The form with two thresholds has a rule of its
 * own, with its own treatment of NaN.
 */
#include "image/threshold.h"

#include <bit>

#include "variant.h"

namespace zep::ZEP_VARIANT {

// From variant 4 on, NaN stays what it is. Where there are two thresholds it never does.
static constexpr Nan kNan = kVariant >= 4 ? Nan::kept : Nan::replaced;

static ZepStatus checkPixels(ZepRoiSize size, const float* src, int srcStep, const float* dst, int dstStep) {
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  return srcStep <= 0 || dstStep <= 0 ? zepStsStepErr : zepStsNoErr;
}

static ZepStatus checkComparison(ZepCompareOp cmpOp) {
  return cmpOp == zepLess || cmpOp == zepGreater ? zepStsNoErr : zepStsNotSupportedModeErr;
}

ZepStatus zepiThreshold_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize,
                                float threshold, ZepCompareOp cmpOp) {
  if (const ZepStatus error = checkPixels(roiSize, pSrc, srcStep, pDst, dstStep)) return error;
  // After this cmpOp is zepLess or zepGreater, so the else below means zepLess.
  if (const ZepStatus error = checkComparison(cmpOp)) return error;
  const auto src = imageOfWholePixels<4>(pSrc, srcStep);
  const auto dst = imageOfWholePixels<4>(pDst, dstStep);
  if (cmpOp == zepGreater)
    mapImage(
        roiSize, [=](auto x) { return limit<Beyond::above, kNan>(x, threshold); }, dst, src);
  else
    mapImage(
        roiSize, [=](auto x) { return limit<Beyond::below, kNan>(x, threshold); }, dst, src);
  return zepStsNoErr;
}

ZepStatus zepiThreshold_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize, float threshold,
                                 ZepCompareOp cmpOp) {
  // Source and destination are the same image. The qualified name keeps the call within this
  // variant.
  return ZEP_VARIANT::zepiThreshold_32f_C1R(pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize, threshold,
                                            cmpOp);
}

ZepStatus zepiThreshold_Val_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize, float threshold,
                                     float value, ZepCompareOp cmpOp) {
  const ZepStatus comparisonError = checkComparison(cmpOp);
  if (kVariant < 4 && comparisonError) return comparisonError;  // before all others, up to variant 3
  if (const ZepStatus error = checkPixels(roiSize, pSrcDst, srcDstStep, pSrcDst, srcDstStep)) return error;
  // From variant 4 on, a null pointer together with a bad comparison is reported as the pointer
  // error.
  if (comparisonError) return comparisonError;
  const auto image = imageOfWholePixels<4>(pSrcDst, srcDstStep);
  if (cmpOp == zepGreater)
    mapImage(
        roiSize, [=](auto x) { return replace<Beyond::above, kNan>(x, threshold, value); }, image, image);
  else
    mapImage(
        roiSize, [=](auto x) { return replace<Beyond::below, kNan>(x, threshold, value); }, image, image);
  return zepStsNoErr;
}

ZepStatus zepiThreshold_GTVal_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize, float threshold,
                                       float value) {
  // This comparison is always accepted, so only the pixel checks can fail.
  return ZEP_VARIANT::zepiThreshold_Val_32f_C1IR(pSrcDst, srcDstStep, roiSize, threshold, value, zepGreater);
}

ZepStatus zepiThreshold_LTValGTVal_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                           ZepRoiSize roiSize, float thresholdLT, float valueLT,
                                           float thresholdGT, float valueGT) {
  if (const ZepStatus error = checkPixels(roiSize, pSrc, srcStep, pDst, dstStep)) return error;
  // False when either threshold is NaN, so such calls go on.
  if (thresholdLT > thresholdGT) return zepStsThresholdErr;
  // The bounds are not crossed, so a pixel lies beyond both only where the lower one is NaN: beyond that is
  // everything.
  float above = valueGT;
  // Only NaN differs from itself. Pixels above thresholdGT then get the bits of both values
  // joined: 1.0f and 2.0f, 0x3F800000 | 0x40000000, make 0x7F800000, which is infinity.
  if (thresholdLT != thresholdLT)
    above = std::bit_cast<float>(std::bit_cast<u32>(valueLT) | std::bit_cast<u32>(valueGT));
  const auto rule = [=](auto x) {
    using V = decltype(x);
    // With thresholds 1 and 5, a pixel of 7 becomes the upper value, 0 becomes valueLT, and 1, 3
    // and 5 stay. A NaN pixel fails both comparisons and becomes valueLT. If thresholdGT is NaN,
    // nothing counts as above.
    return select(x > V(thresholdGT), V(above), select(x >= V(thresholdLT), x, V(valueLT)));
  };
  mapImage(roiSize, rule, Image<float>{pDst, dstStep}, Image<const float>{pSrc, srcStep});
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
