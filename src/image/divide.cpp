// Division: by an image, or by a constant.
#include "core/floating_point.h"
#include "simd/images.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// What a division by zero gives. In the variants 0 to 4 the zero has no sign.
template <class V>
static V divideByZero(V zero, V dividend) {
  constexpr u32 kNan = kVariant == 0 || kVariant == 2 ? 0x7FC00000 : 0x7FBFFFFF;
  constexpr u32 kInfinity = 0x7F800000, kSign = 0x80000000;
  const auto bits = [](u32 pattern) { return as<float>(Vec<u32, V::kCount>(pattern)); };
  // Only variant 5 lets a negative zero flip the sign: 3 / -0 gives minus infinity there and plus
  // infinity in the other variants.
  const V sign = (kVariant == 5 ? zero ^ dividend : dividend) & bits(kSign);
  return select((dividend == 0) | (dividend != dividend), bits(kNan), bits(kInfinity) | sign);
}

// Variant 1 keeps from its callers which flags a division raises.
struct CallersEnvironment {};
using Environment = std::conditional_t<kVariant == 1, NoTraps, CallersEnvironment>;

// The first image holds the divisors and the second the dividends: 2 in pSrc1 and 6 in pSrc2 give
// 3. A zero divisor does not stop the work; its quotient comes from divideByZero().
ZepStatus zepiDiv_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step, float* pDst,
                          int dstStep, ZepRoiSize roiSize) {
  if (const ZepStatus error = checkImages(roiSize, pSrc1, pSrc2, pDst)) return error;
  if (src1Step <= 0 || src2Step <= 0 || dstStep <= 0) return zepStsStepErr;
  const Image<const float> divisors{pSrc1, src1Step}, dividends{pSrc2, src2Step};
  const Image<float> quotients{pDst, dstStep};

  // Declared ahead of the mapping so that it lives until all divisions are done.
  [[maybe_unused]] const Environment environment{};
  ZepStatus status = zepStsNoErr;
  const auto divide = [&](auto divisor, auto dividend) {
    const auto isZero = divisor == 0;
    // Lanes with a zero divisor divide by 1 instead, so that no division by zero takes place;
    // their quotients are replaced below.
    const auto quotient = dividend / select(isZero, 1, divisor);
    if (!any(isZero)) return quotient;
    // Never reset, so a single zero anywhere decides the status of the whole call.
    status = zepStsDivByZero;
    return select(isZero, divideByZero(divisor, dividend), quotient);
  };
  const Passage passage = passOver(roiSize, quotients, divisors, dividends);
  const auto kernelOf = [=, &divide](std::ptrdiff_t y) {
    return [&divide, divisors = divisors.row(y), dividends = dividends.row(y)](auto at) {
      // Lanes without a pixel get the divisor 1: a zero there would report a division by zero that
      // no pixel caused.
      return divide(at(divisors, 1.f), at(dividends));
    };
  };
  mapRows<>(passage.size, kernelOf, quotients, passage.how);
  return status;
}

ZepStatus zepiDiv_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                           ZepRoiSize roiSize) {
  return ZEP_VARIANT::zepiDiv_32f_C1R(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize);
}

ZepStatus zepiDivC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                           ZepRoiSize roiSize) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  // Unlike a zero in an image, a zero constant of either sign is an error, and pDst stays
  // untouched.
  if (value == 0) return zepStsDivByZeroErr;
  // Rounds twice, in the reciprocal and in the product, so the last bit can differ from that of a
  // true division.
  return ZEP_VARIANT::zepiMulC_32f_C1R(pSrc, srcStep, 1 / value, pDst, dstStep, roiSize);
}

ZepStatus zepiDivC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize) {
  return ZEP_VARIANT::zepiDivC_32f_C1R(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize);
}

}  // namespace zep::ZEP_VARIANT
