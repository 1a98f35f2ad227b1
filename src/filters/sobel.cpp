// The Sobel derivative of 8u images, and the length of the gradient of 8u, 16u and 32f images.
#include "filters/sobel.h"

#include "core/floating_point.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// The three gradient exports share this body. The first check that fails gives the status, before
// a pixel is written. The source type then picks the overload of filterBy(), and so whether the
// sums are made in s16, s32 or float lanes.
template <class S, class D>
static ZepStatus filterSobel(const S* pSrc, int srcStep, D* pDst, int dstStep, ZepRoiSize roiSize,
                             ZepMaskSize mask, ZepNormType normType, ZepBorderType borderType, S borderValue,
                             u8* pBuffer) {
  // Required for every source type, though only the overload for float sources uses it.
  if (!pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (srcStep % int(sizeof(S)) || dstStep % int(sizeof(D))) return zepStsNotEvenStepErr;
  if (!isMask(mask)) return zepStsMaskSizeErr;
  if (normType != zepNormL1 && normType != zepNormL2) return zepStsBadArgErr;
  if (!isBorderType<Border::replicate, Border::constant>(borderType)) return zepStsBorderErr;
  // A step of 0 or -4 passes the remainder test above; -3 for floats has been reported there as
  // not even.
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;

  // FloatGradients keeps a reference to this object, so it must outlive the call of filterBy().
  const BorderedImage<S> src({pSrc, srcStep}, roiSize, borderType, reachOf(mask), borderValue);
  const Image<D> dst{pDst, dstStep};
  if (normType == zepNormL1) {
    filterBy(SumOfParts(), src, dst, pBuffer);
  } else {
    const NoTraps environment;
    filterBy(RootOfSquares(), src, dst, pBuffer);
  }
  return zepStsNoErr;
}

// The sums fit s16: a 5x5 derivative reaches at most 255 * 3 * 16 = 12240, and the L1 norm twice
// that, 24480.
ZepStatus zepiFilterSobel_8u16s_C1R(const u8* pSrc, int srcStep, s16* pDst, int dstStep, ZepRoiSize roiSize,
                                    ZepMaskSize mask, ZepNormType normType, ZepBorderType borderType,
                                    u8 borderValue, u8* pBuffer) {
  return filterSobel(pSrc, srcStep, pDst, dstStep, roiSize, mask, normType, borderType, borderValue, pBuffer);
}
// A 5x5 derivative reaches at most 65535 * 48 = 3145680, below 2^24, so its conversion from s32 to
// float is exact.
ZepStatus zepiFilterSobel_16u32f_C1R(const u16* pSrc, int srcStep, float* pDst, int dstStep,
                                     ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                     ZepBorderType borderType, u16 borderValue, u8* pBuffer) {
  return filterSobel(pSrc, srcStep, pDst, dstStep, roiSize, mask, normType, borderType, borderValue, pBuffer);
}
ZepStatus zepiFilterSobel_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                  ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                  ZepBorderType borderType, float borderValue, u8* pBuffer) {
  return filterSobel(pSrc, srcStep, pDst, dstStep, roiSize, mask, normType, borderType, borderValue, pBuffer);
}

ZepStatus zepiFilterSobelGetBufferSize(ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                       ZepDataType srcDataType, ZepDataType dstDataType, int numChannels,
                                       int32_t* pBufferSize) {
  if (!isMask(mask)) return zepStsMaskSizeErr;
  if (normType != zepNormL1 && normType != zepNormL2) return zepStsBadArgErr;
  const bool fromBytes = srcDataType == zepType8u && dstDataType == zepType16s;
  const bool fromShorts = srcDataType == zepType16u || srcDataType == zepType16s;
  // Passes 8u to 16s, and 16u, 16s or 32f to 32f.
  if (!fromBytes && (dstDataType != zepType32f || (!fromShorts && srcDataType != zepType32f)))
    return zepStsDataTypeErr;
  if (numChannels != 1) return zepStsNumChannelsErr;
  if (const ZepStatus error = checkImages(roiSize, pBufferSize)) return error;

  // Two rows of results, and a strip of the image with its border.
  const int srcPixel = fromBytes ? 1 : fromShorts ? 2 : 4, dstPixel = fromBytes ? 2 : 4;
  // `around` is the border on both sides together; `least` is the limit below which
  // FloatGradients::filter() calls an image small.
  const int around = mask == zepMask3x3 ? 2 : 4, least = mask == zepMask3x3 ? 4 : 8;
  const bool isWide = roiSize.width > roiSize.height;
  const Bytes longer = isWide ? roiSize.width : roiSize.height,
              shorter = isWide ? roiSize.height : roiSize.width;
  // With a 3x3 mask, a shorter side of 3 gives 3 + 2 = 5 lines, but one of 50 gives 3.
  const Bytes strip = shorter < least ? shorter + around : mask == zepMask3x3 ? 3 : 6;
  // For 100 x 50 floats and a 3x3 mask: 2 * 100 * 4 + 102 * 3 * 4 = 2024. FloatGradients takes
  // three rows from this buffer, so they must still fit if they grow.
  return reportSize(2 * Bytes(roiSize.width) * dstPixel + (longer + around) * strip * srcPixel, pBufferSize);
}

// ---- The derivative

ZepStatus zepiFilterSobelVertBorder_8u16s_C1R(const u8* pSrc, int srcStep, s16* pDst, int dstStep,
                                              ZepRoiSize roiSize, ZepMaskSize maskSize,
                                              ZepBorderType borderType, u8 borderValue, u8* pBuffer) {
  if (!pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (dstStep % 2) return zepStsNotEvenStepErr;
  if (!isMask(maskSize)) return zepStsMaskSizeErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  const BorderedImage<u8> src({pSrc, srcStep}, roiSize, borderType, reachOf(maskSize), borderValue);
  // Each row gives left minus right, and these are then smoothed down the column. Three rows of
  // 10, 20, 40 give -30 each, and -30 * (1 + 2 + 1) = -120.
  filterWindows<s16>(
      src, Image<s16>{pDst, dstStep}, [](auto... pixels) { return change(pixels...); },
      [](auto... rows) { return smooth(rows...); });
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
