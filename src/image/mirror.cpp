// Images flipped about their axes and diagonals.
#include "image/mirror.h"

#include "image/transpose.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// Whether a corner of b lies in a row of a, whose step is positive.
template <class T>
static bool hasCornerOf(Size sizeA, Image<const T> a, Size sizeB, Image<const T> b) {
  for (std::ptrdiff_t y : {std::ptrdiff_t{0}, sizeB.height - 1})
    for (std::ptrdiff_t x : {std::ptrdiff_t{0}, sizeB.width - 1}) {
      const auto corner = reinterpret_cast<std::uintptr_t>(b.row(y) + x);
      // The addresses are subtracted as integers, since pointers into different arrays may not be.
      // A corner before a comes out negative.
      const auto offset = std::ptrdiff_t(corner - reinterpret_cast<std::uintptr_t>(a.first));
      if (offset < 0) continue;
      // Of the rows that begin before the corner, the last one reaches farthest.
      const std::ptrdiff_t row = smallest(offset / a.step, sizeA.height - 1);
      // With 4 columns of u8, 3 rows and a step of 16, offset 35 is 3 bytes into row 2 and counts
      // as inside; offset 36 does not.
      if (offset - row * a.step <= (sizeA.width - 1) * std::ptrdiff_t(sizeof(T))) return true;
    }
  return false;
}

template <class T>
static ZepStatus mirrorDiagonally(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size, int flip) {
  if (!src || !dst) return zepStsNullPtrErr;
  // The signs are tested first, as % sizeof(T) turns the step into an unsigned number.
  if (srcStep <= 0 || dstStep <= 0 || srcStep % sizeof(T) || dstStep % sizeof(T)) return zepStsStepErr;
  if (size.width <= 0 || size.height <= 0) return zepStsSizeErr;
  // The caller's size is that of the destination. The source has its sides exchanged.
  const Size dstSize = size, srcSize = {size.height, size.width};
  const auto from = bitsOf(Image<const T>{src, srcStep});
  const auto to = bitsOf(Image<T>{dst, dstStep});
  const Image<const BitsOf<T>> written{to.first, to.step};
  // Asked both ways, because an image wholly inside the other has corners there while the outer
  // one has none inside. With src == dst the first corner is at offset 0, so diagonals are refused
  // in place.
  if (hasCornerOf(srcSize, from, dstSize, written) || hasCornerOf(dstSize, written, srcSize, from))
    return zepStsNotSupportedModeErr;
  // Turning both images upside down makes the transposition run about the other diagonal: the
  // first source pixel lands in the last row and column of the destination.
  if (flip == zepMainDiagonal)
    transposeImage(srcSize, from, to);
  else
    transposeImage(srcSize, upsideDown(srcSize, from), upsideDown(dstSize, to));
  return zepStsNoErr;
}

template <class T>
static ZepStatus mirror(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size, int flip) {
  if (flip == zepMainDiagonal || flip == zepOtherDiagonal)
    return mirrorDiagonally(src, srcStep, dst, dstStep, size, flip);
  return mirrorAboutAxes(src, srcStep, dst, dstStep, size, flip);
}

ZepStatus zepiMirror_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep, ZepRoiSize roiSize,
                            int flip) {
  return mirror(pSrc, srcStep, pDst, dstStep, roiSize, flip);
}
ZepStatus zepiMirror_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep, ZepRoiSize roiSize,
                             int flip) {
  return mirror(pSrc, srcStep, pDst, dstStep, roiSize, flip);
}
ZepStatus zepiMirror_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize,
                             int flip) {
  return mirror(pSrc, srcStep, pDst, dstStep, roiSize, flip);
}

// The in-place entries go round mirror and never transpose: mirrorInPlace takes flips from
// zepUpsideDown to zepHalfTurn only.
ZepStatus zepiMirror_8u_C1IR(u8* pImage, int imageStep, ZepRoiSize roiSize, int flip) {
  return mirrorInPlace(pImage, imageStep, roiSize, flip);
}
ZepStatus zepiMirror_16u_C1IR(u16* pImage, int imageStep, ZepRoiSize roiSize, int flip) {
  return mirrorInPlace(pImage, imageStep, roiSize, flip);
}
ZepStatus zepiMirror_32f_C1IR(float* pImage, int imageStep, ZepRoiSize roiSize, int flip) {
  return mirrorInPlace(pImage, imageStep, roiSize, flip);
}

}  // namespace zep::ZEP_VARIANT
