/*
 * Surrounds one-channel images with copies of their nearest edge pixels, either while copying them
 * or where they already stand in a larger buffer. The exports hand their arguments to two
 * templates, which leave the checks and the filling to border.h.
 */
#include "border/border.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

// dst is the corner of the frame, not of the image, unless it equals src: then the image is taken
// to stand there already, and srcStep goes unused.
template <class T>
static ZepStatus replicate(const T* src, int srcStep, ZepRoiSize size, T* dst, int dstStep,
                           ZepRoiSize frameSize, int top, int left) {
  return copyWithBorder<Border::replicate>({size, frameSize, top, left}, bitsOf(Image<const T>{src, srcStep}),
                                           bitsOf(Image<T>{dst, dstStep}));
}

// The pointer is to the image's own first pixel, so the rows above and the pixels to the left must
// belong to the same buffer. With 4 pixels in a frame of 7 and left = 2, the right border gets 7 -
// 2 - 4 = 1.
template <class T>
static ZepStatus replicateInPlace(T* image, int step, ZepRoiSize size, ZepRoiSize frameSize, int top,
                                  int left) {
  return addBorderInPlace<Border::replicate>({size, frameSize, top, left}, bitsOf(Image<T>{image, step}));
}

ZepStatus zepiCopyReplicateBorder_16u_C1R(const u16* pSrc, int srcStep, ZepRoiSize srcRoiSize, u16* pDst,
                                          int dstStep, ZepRoiSize dstRoiSize, int topBorderHeight,
                                          int leftBorderWidth) {
  return replicate(pSrc, srcStep, srcRoiSize, pDst, dstStep, dstRoiSize, topBorderHeight, leftBorderWidth);
}
ZepStatus zepiCopyReplicateBorder_16u_C1IR(u16* pSrcDst, int srcDstStep, ZepRoiSize srcRoiSize,
                                           ZepRoiSize dstRoiSize, int topBorderHeight, int leftBorderWidth) {
  return replicateInPlace(pSrcDst, srcDstStep, srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth);
}
ZepStatus zepiCopyReplicateBorder_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize srcRoiSize, float* pDst,
                                          int dstStep, ZepRoiSize dstRoiSize, int topBorderHeight,
                                          int leftBorderWidth) {
  return replicate(pSrc, srcStep, srcRoiSize, pDst, dstStep, dstRoiSize, topBorderHeight, leftBorderWidth);
}
ZepStatus zepiCopyReplicateBorder_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize srcRoiSize,
                                           ZepRoiSize dstRoiSize, int topBorderHeight, int leftBorderWidth) {
  return replicateInPlace(pSrcDst, srcDstStep, srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth);
}

}  // namespace zep::ZEP_VARIANT
