// Gradients whole: both derivatives, their length and their direction. The exports give the length alone, and
// know no mirrored border.
#pragma once

#include "core/floating_point.h"
#include "filters/sobel.h"
#include "primitives/convert.h"

namespace zep::ZEP_VARIANT {

// Those that are not wanted have no first pixel.
template <class D>
struct GradientImages {
  Image<D> x, y, length;  // x: left minus right; y: below minus above
  Image<float> direction;
};

// The angles of points: dst = atan2(y, x).
using AnglesOf = ZepStatus (*)(const float* y, const float* x, float* dst, int len);

// Hands both derivatives of a few pixels at a time to a function that works on arrays, so that it
// can stand where the filters take a norm.
struct Direction {
  AnglesOf anglesOf;

  template <class V>
  Vec<float, V::kCount> operator()(V x, V y) const {
    float ofX[V::kCount], ofY[V::kCount];
    store(ofX, convert<float>(x));
    store(ofY, convert<float>(y));
    // The angles replace the x parts, so anglesOf must bear a dst that is also its x.
    anglesOf(ofY, ofX, ofX, V::kCount);
    return load<V::kCount>(ofX);
  }
};

template <class S, class D>
ZepStatus findGradients(const S* pSrc, int srcStep, const GradientImages<D>& to, ZepRoiSize roiSize,
                        ZepMaskSize mask, ZepNormType normType, ZepBorderType borderType, S borderValue,
                        AnglesOf anglesOf, u8* pBuffer) {
  const auto checkStep = [](const auto* pixels, std::ptrdiff_t step) {
    if (!pixels) return zepStsNoErr;
    // The sign comes first: % with sizeof is unsigned and would misjudge a negative step.
    return step <= 0 ? zepStsStepErr : step % sizeof(*pixels) ? zepStsNotEvenStepErr : zepStsNoErr;
  };
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  if (!pSrc) return zepStsNullPtrErr;
  if (const ZepStatus error = checkStep(pSrc, srcStep)) return error;
  if (!pBuffer) return zepStsNullPtrErr;
  for (const Image<D>& image : {to.x, to.y, to.length})
    if (const ZepStatus error = checkStep(image.first, image.step)) return error;
  // An unknown norm is an error only if lengths are wanted. Otherwise it reaches the last branch
  // below, where make() returns at once.
  if (to.length.first && normType != zepNormL1 && normType != zepNormL2) return zepStsBadArgErr;
  if (const ZepStatus error = checkStep(to.direction.first, to.direction.step)) return error;
  if (const ZepStatus error = checkImages(roiSize)) return error;
  if (!isMask(mask)) return zepStsMaskSizeErr;

  const NoTraps environment;
  const BorderedImage<S> src({pSrc, srcStep}, roiSize, borderType, reachOf(mask), borderValue);
  // Makes one pass over the source for each image that is wanted. Later passes read the source
  // again, so an image made earlier must not share its memory.
  const auto make = [&](auto dst, auto norm) {
    if (!dst.first) return;
    if constexpr (std::is_same_v<S, float>) {
      filterBy(norm, src, dst, pBuffer);
    } else {
      constexpr bool kBytes = sizeof(S) == 1;
      using Part = std::conditional_t<kBytes, s16, float>;
      // The minus makes y below minus above, as GradientImages has it. A length is the same either
      // way, but the derivative and the direction would change their sign.
      filterGradients<std::conditional_t<kBytes, s16, s32>>(
          src, dst, [=](auto x, auto y) { return norm(convert<Part>(x), convert<Part>(-y)); });
    }
  };
  make(to.x, [](auto x, auto) { return x; });
  make(to.y, [](auto, auto y) { return y; });
  if (normType == zepNormL1)
    make(to.length, SumOfParts());
  else
    make(to.length, RootOfSquares());
  make(to.direction, Direction{anglesOf});
  return zepStsNoErr;
}

// The lengths of vectors, divided by 2^scaleFactor: to the nearest, ties to even.
inline ZepStatus zepsMagnitude_16s_Sfs(const s16* pSrcX, const s16* pSrcY, s16* pDst, int len,
                                       int scaleFactor) {
  if (const ZepStatus error = checkImages({len, 1}, pSrcX, pSrcY, pDst)) return error;
  const DefaultFloatingPoint environment;
  // The limit keeps the negation from overflowing and the factor finite. With scaleFactor 1 the
  // vector (3, 4) has the length 5 * 0.5 = 2.5, which becomes 2, the even neighbour.
  const double factor = __builtin_ldexp(1, scaleFactor < -1000 ? 1000 : -scaleFactor);
  const auto lengthOf = [=](auto a, auto b) {
    const auto x = convert<double>(a), y = convert<double>(b);
    return roundTo<s16, Round::toNearest, NanBecomes::zero>(sqrt(x * x + y * y) * factor);
  };
  mapImage({len, 1}, lengthOf, Image<s16>{pDst, 0}, Image<const s16>{pSrcX, 0}, Image<const s16>{pSrcY, 0});
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
