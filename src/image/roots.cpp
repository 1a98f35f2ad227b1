// Squares and square roots, in place.
#include "core/floating_point.h"
#include "simd/images.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

static ZepStatus checkInPlace(const float* pixels, int step, ZepRoiSize size) {
  if (const ZepStatus error = checkImages(size, pixels)) return error;
  return step <= 0 ? zepStsStepErr : zepStsNoErr;
}

ZepStatus zepiSqr_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize) {
  if (const ZepStatus error = checkInPlace(pSrcDst, srcDstStep, roiSize)) return error;
  const Image<float> image =
      kVariant < 3 ? imageOfWholePixels<0>(pSrcDst, srcDstStep) : Image<float>{pSrcDst, srcDstStep};
  // Source and destination are the same image, so each pixel is replaced by its own square.
  mapImage(
      roiSize, [](auto x) { return x * x; }, image, image);
  return zepStsNoErr;
}

ZepStatus zepiSqrt_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize) {
  if (const ZepStatus error = checkInPlace(pSrcDst, srcDstStep, roiSize)) return error;
  const Image<float> image = imageOfWholePixels<0>(pSrcDst, srcDstStep);
  // Lives until the function returns and so spans the whole of mapImage.
  const NoTraps environment;
  ZepStatus status = zepStsNoErr;
  const auto root = [&](auto x) {
    constexpr float kLeastNormal = 0x1p-126f, kGreatest = 0x1.fffffep127f;
    // One lane that is zero, subnormal, negative, infinite or NaN sends its whole vector to the
    // plain sqrt below.
    if (all((x >= kLeastNormal) & (x <= kGreatest))) return refinedRoot(x);
    // A negative pixel does not stop the work: the rest of the image is still written and the
    // status is returned at the end. Neither -0 nor NaN is below 0, so they raise no error.
    if (any(x < 0)) status = zepStsSqrtNegArg;
    return sqrt(x);
  };
  mapImage(roiSize, root, image, image);
  return status;
}

}  // namespace zep::ZEP_VARIANT
