/*
 * Compares each float of an image with one value and writes a byte per pixel, with all bits set
 * where the comparison holds and 0 elsewhere.
 */
#include "simd/images.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// Up to variant 3 no comparison holds for NaN. From variant 4 on it is greater, as it is not less.
static constexpr bool kGreaterIsNotLess = kVariant >= 4;

ZepStatus zepiCompareC_32f_C1R(const float* pSrc, int srcStep, float value, u8* pDst, int dstStep,
                               ZepRoiSize roiSize, ZepCompareOp cmpOp) {
  if (!pSrc || !pDst) return zepStsNullPtrErr;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (roiSize.width <= 0 || roiSize.height <= 0) return zepStsSizeErr;

  // The switch below picks the comparison once per call, so each case gets its own loop without a
  // test of cmpOp.
  const auto compare = [=](auto holds) {
    mapImage(
        roiSize, [=](auto x) { return bytes(holds(x)); }, Image<u8>{pDst, dstStep},
        Image<const float>{pSrc, srcStep});
    return zepStsNoErr;
  };
  switch (cmpOp) {
    case zepCmpLess:
      return compare([=](auto x) { return x < value; });
    case zepCmpLessEq:
      return compare([=](auto x) { return x <= value; });
    case zepCmpEq:
      return compare([=](auto x) { return x == value; });
    case zepCmpGreaterEq:
      // Every comparison with NaN is false, so the negated opposite holds for it, whether the
      // pixel or the value is NaN.
      return compare([=](auto x) { return kGreaterIsNotLess ? ~(x < value) : x >= value; });
    case zepCmpGreater:
      return compare([=](auto x) { return kGreaterIsNotLess ? ~(x <= value) : x > value; });
    default:
      return zepStsNotSupportedModeErr;
  }
}

}  // namespace zep::ZEP_VARIANT
