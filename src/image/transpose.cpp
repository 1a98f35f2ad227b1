/*
 * One template serves the entry points for pixels of 1, 2 and 4 bytes: it checks the arguments,
 * then either writes to a separate image or exchanges pixels within a square one.
 */
#include "image/transpose.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

template <class T>
static ZepStatus transpose(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size) {
  const auto from = bitsOf(Image<const T>{src, srcStep});
  const auto to = bitsOf(Image<T>{dst, dstStep});
  // The higher variants take equal pointers alone for an image in place.
  const bool inPlace = src == dst && (kVariant >= 4 || srcStep == dstStep);
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  if (!inPlace) {
    // The size is that of the source: 5 x 3 pixels fill a destination 3 wide and 5 high.
    transposeImage(size, from, to);
    return zepStsNoErr;
  }
  // In place, pixel (x, y) trades with (y, x), so both must lie inside.
  if (size.width != size.height) return zepStsSizeErr;
  transposeSquare(size.width, to);
  return zepStsNoErr;
}

ZepStatus zepiTranspose_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep, ZepRoiSize roiSize) {
  return transpose(pSrc, srcStep, pDst, dstStep, roiSize);
}
ZepStatus zepiTranspose_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep, ZepRoiSize roiSize) {
  return transpose(pSrc, srcStep, pDst, dstStep, roiSize);
}
ZepStatus zepiTranspose_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                ZepRoiSize roiSize) {
  return transpose(pSrc, srcStep, pDst, dstStep, roiSize);
}

}  // namespace zep::ZEP_VARIANT
