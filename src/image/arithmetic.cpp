// Add, subtract and multiply: two images, or an image and a constant.
#include "image/arithmetic.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- Integers, scaled

template <class Op, class T>
static ZepStatus ofImages(const T* src1, int src1Step, const T* src2, int src2Step, T* dst, int dstStep,
                          ZepRoiSize size, int scaleFactor) {
  // A status other than zero ends the call here, before a pixel is written. The check is given
  // neither steps nor scale factor: any scale is accepted, as the code below has a result for
  // each.
  if (const ZepStatus error = checkImages(size, src1, src2, dst)) return error;
  const Image<T> result{dst, dstStep};
  // Beyond kLastScale even the greatest result rounds to 0, and the kernels are not made for such
  // shifts. A sum of two bytes is at most 510: at scale 9 that is 510 / 512, which rounds to 1,
  // and at scale 10 it is 510 / 1024, which rounds to 0.
  if (scaleFactor > Op::template kLastScale<T>)
    fillImage(size, T(0), result);
  else
    atScale<Op, T>(scaleFactor, [&](auto kernel) {
      // atScale() chooses the kernel once for the whole image and hands it over as a type of its
      // own, so the work on the pixels tests no scale. src1 has to stay the first operand, as a
      // difference depends on the order.
      mapImage(size, kernel, result, Image<const T>{src1, src1Step}, Image<const T>{src2, src2Step});
    });
  return zepStsNoErr;
}

// An image and a constant: a fill where the pixels don't matter, nothing or a copy where the
// constant changes nothing, the kernel otherwise. The fill is tested first, since atScale() must
// not get a scale above kLastScale.
template <class Op, class T>
static ZepStatus withConstant(const T* src, int srcStep, T value, T* dst, int dstStep, ZepRoiSize size,
                              int scaleFactor) {
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  const Image<const T> source{src, srcStep};
  const Image<T> result{dst, dstStep};
  // The step counts too: with the same pointer but another step the rows lie elsewhere and still
  // have to be copied.
  const bool isInPlace = src == dst && srcStep == dstStep;
  // onlyResult() gives a pixel value or kManyResults, which is negative and so can't be taken for
  // a pixel. Adding 1 to bytes at scale -8 makes at least 1 * 256, so every pixel becomes 255.
  // Adding 0 there keeps a pixel of 0 at 0, so that case is left to the kernel.
  if (const int only = Op::onlyResult(value, scaleFactor); only != kManyResults)
    fillImage(size, T(only), result);
  else if (scaleFactor != 0 || value != Op::kNeutral)
    atScale<Op, T>(scaleFactor, [&](auto kernel) {
      // The constant is the first operand, so Subtract gives x - value. It is converted to the
      // type of x, because the kernels take two operands of one type.
      mapImage(
          size, [=](auto x) { return kernel(decltype(x)(value), x); }, result, source);
    });
  else if (!isInPlace)
    copyImage(size, source, result);
  return zepStsNoErr;
}

// ---- Floating-point numbers: no constant is a special case, as 0 * inf and -0 + 0 are none

template <class Op>
static ZepStatus ofImages(const float* src1, int src1Step, const float* src2, int src2Step, float* dst,
                          int dstStep, ZepRoiSize size) {
  if (const ZepStatus error = checkImages(size, src1, src2, dst)) return error;
  // For floats Op::saturated() is the plain operation without any clamping, so a result can
  // overflow to infinity.
  mapImage(
      size, [](auto first, auto second) { return Op::saturated(first, second); }, Image<float>{dst, dstStep},
      Image<const float>{src1, src1Step}, Image<const float>{src2, src2Step});
  return zepStsNoErr;
}

// Runs the operation on each pixel even where the constant is 0 or 1. It has no scale factor, and
// that shorter argument list is what selects it over the integer version.
template <class Op>
static ZepStatus withConstant(const float* src, int srcStep, float value, float* dst, int dstStep,
                              ZepRoiSize size) {
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  mapImage(
      size, [=](auto x) { return Op::saturated(decltype(x)(value), x); }, Image<float>{dst, dstStep},
      Image<const float>{src, srcStep});
  return zepStsNoErr;
}

// ---- Add

ZepStatus zepiAdd_8u_C1RSfs(const u8* pSrc1, int src1Step, const u8* pSrc2, int src2Step, u8* pDst,
                            int dstStep, ZepRoiSize roiSize, int scaleFactor) {
  // The sum is not cut off before it is scaled: 200 + 100 gives 150 at scale 1, but 255 at scale
  // 0. Ties go to the even result, so 2 + 3 at scale 1 is 2.5 and gives 2.
  return ofImages<Add>(pSrc1, src1Step, pSrc2, src2Step, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiAdd_8u_C1IRSfs(const u8* pSrc, int srcStep, u8* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                             int scaleFactor) {
  // pSrcDst is both the second operand and the result, so this relies on mapImage() reading a
  // pixel before overwriting it.
  return ofImages<Add>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiAddC_8u_C1RSfs(const u8* pSrc, int srcStep, u8 value, u8* pDst, int dstStep, ZepRoiSize roiSize,
                             int scaleFactor) {
  return withConstant<Add>(pSrc, srcStep, value, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiAddC_8u_C1IRSfs(u8 value, u8* pSrcDst, int srcDstStep, ZepRoiSize roiSize, int scaleFactor) {
  // Source and result agree in pointer and step, so adding 0 at scale 0 writes nothing once the
  // checks have passed.
  return withConstant<Add>(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiAdd_16u_C1RSfs(const u16* pSrc1, int src1Step, const u16* pSrc2, int src2Step, u16* pDst,
                             int dstStep, ZepRoiSize roiSize, int scaleFactor) {
  return ofImages<Add>(pSrc1, src1Step, pSrc2, src2Step, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiAdd_16u_C1IRSfs(const u16* pSrc, int srcStep, u16* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                              int scaleFactor) {
  return ofImages<Add>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiAddC_16u_C1RSfs(const u16* pSrc, int srcStep, u16 value, u16* pDst, int dstStep,
                              ZepRoiSize roiSize, int scaleFactor) {
  // With 16 bits the limits lie further out than for bytes: every result is 0 from scale 18 on,
  // and a value other than 0 turns every pixel into 65535 from scale -16 down.
  return withConstant<Add>(pSrc, srcStep, value, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiAddC_16u_C1IRSfs(u16 value, u16* pSrcDst, int srcDstStep, ZepRoiSize roiSize, int scaleFactor) {
  return withConstant<Add>(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiAdd_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step, float* pDst,
                          int dstStep, ZepRoiSize roiSize) {
  return ofImages<Add>(pSrc1, src1Step, pSrc2, src2Step, pDst, dstStep, roiSize);
}
ZepStatus zepiAdd_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                           ZepRoiSize roiSize) {
  return ofImages<Add>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize);
}
ZepStatus zepiAddC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                           ZepRoiSize roiSize) {
  return withConstant<Add>(pSrc, srcStep, value, pDst, dstStep, roiSize);
}
ZepStatus zepiAddC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize) {
  return withConstant<Add>(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize);
}

// ---- Subtract: second - first

ZepStatus zepiSub_8u_C1RSfs(const u8* pSrc1, int src1Step, const u8* pSrc2, int src2Step, u8* pDst,
                            int dstStep, ZepRoiSize roiSize, int scaleFactor) {
  // A negative difference becomes 0 before it is scaled, which loses nothing, as it would end at 0
  // anyway. 10 in pSrc1 and 30 in pSrc2 give 20 at scale 0; the other way round they give 0.
  return ofImages<Subtract>(pSrc1, src1Step, pSrc2, src2Step, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiSub_8u_C1IRSfs(const u8* pSrc, int srcStep, u8* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                             int scaleFactor) {
  // The image that is overwritten is the one subtracted from: the result is pSrcDst - pSrc.
  return ofImages<Subtract>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiSubC_8u_C1RSfs(const u8* pSrc, int srcStep, u8 value, u8* pDst, int dstStep, ZepRoiSize roiSize,
                             int scaleFactor) {
  // With value 10 at scale 1, a pixel of 25 is 7.5 and gives 8, while a pixel of 23 is 6.5 and
  // gives 6.
  return withConstant<Subtract>(pSrc, srcStep, value, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiSubC_8u_C1IRSfs(u8 value, u8* pSrcDst, int srcDstStep, ZepRoiSize roiSize, int scaleFactor) {
  return withConstant<Subtract>(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiSub_16u_C1RSfs(const u16* pSrc1, int src1Step, const u16* pSrc2, int src2Step, u16* pDst,
                             int dstStep, ZepRoiSize roiSize, int scaleFactor) {
  return ofImages<Subtract>(pSrc1, src1Step, pSrc2, src2Step, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiSub_16u_C1IRSfs(const u16* pSrc, int srcStep, u16* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                              int scaleFactor) {
  return ofImages<Subtract>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiSubC_16u_C1RSfs(const u16* pSrc, int srcStep, u16 value, u16* pDst, int dstStep,
                              ZepRoiSize roiSize, int scaleFactor) {
  return withConstant<Subtract>(pSrc, srcStep, value, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiSubC_16u_C1IRSfs(u16 value, u16* pSrcDst, int srcDstStep, ZepRoiSize roiSize, int scaleFactor) {
  // A negative scale multiplies after the difference has been cut off at 0: with value 100 at
  // scale -4, a pixel of 103 gives 3 * 16 = 48 and a pixel of 90 gives 0.
  return withConstant<Subtract>(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiSub_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step, float* pDst,
                          int dstStep, ZepRoiSize roiSize) {
  return ofImages<Subtract>(pSrc1, src1Step, pSrc2, src2Step, pDst, dstStep, roiSize);
}
ZepStatus zepiSub_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                           ZepRoiSize roiSize) {
  return ofImages<Subtract>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize);
}
ZepStatus zepiSubC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                           ZepRoiSize roiSize) {
  return withConstant<Subtract>(pSrc, srcStep, value, pDst, dstStep, roiSize);
}
ZepStatus zepiSubC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize) {
  return withConstant<Subtract>(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize);
}

// ---- Multiply

ZepStatus zepiMul_16u_C1IRSfs(const u16* pSrc, int srcStep, u16* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                              int scaleFactor) {
  // Scaling down works on the exact product in 32 bits: 1000 * 1000 at scale 4 is 1000000 / 16 =
  // 62500, while at scale 0 it saturates to 65535. Results other than 0 are possible up to scale
  // 32.
  return ofImages<Multiply>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize, scaleFactor);
}
ZepStatus zepiMul_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step, float* pDst,
                          int dstStep, ZepRoiSize roiSize) {
  return ofImages<Multiply>(pSrc1, src1Step, pSrc2, src2Step, pDst, dstStep, roiSize);
}
ZepStatus zepiMul_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                           ZepRoiSize roiSize) {
  return ofImages<Multiply>(pSrc, srcStep, pSrcDst, srcDstStep, pSrcDst, srcDstStep, roiSize);
}
ZepStatus zepiMulC_8u_C1RSfs(const u8* pSrc, int srcStep, u8 value, u8* pDst, int dstStep, ZepRoiSize roiSize,
                             int scaleFactor) {
  // Value 0 fills the result with 0 at any scale, and value 1 at scale 0 needs no arithmetic. With
  // value 3, a pixel of 100 gives 255 at scale 0, but 300 / 4 = 75 at scale 2.
  return withConstant<Multiply>(pSrc, srcStep, value, pDst, dstStep, roiSize, scaleFactor);
}
ZepStatus zepiMulC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                           ZepRoiSize roiSize) {
  return withConstant<Multiply>(pSrc, srcStep, value, pDst, dstStep, roiSize);
}
ZepStatus zepiMulC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize) {
  return withConstant<Multiply>(pSrcDst, srcDstStep, value, pSrcDst, srcDstStep, roiSize);
}

// ---- Exclusive or

ZepStatus zepiXorC_16u_C1R(const u16* pSrc, int srcStep, u16 value, u16* pDst, int dstStep,
                           ZepRoiSize roiSize) {
  // The order of the checks decides which status a call with several errors gets: pointers, then
  // steps, then the size. That leaves only the size for checkImages().
  if (!pSrc || !pDst) return zepStsNullPtrErr;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;  // here before the size
  if (const ZepStatus error = checkImages(roiSize)) return error;
  // A value of 0 leaves the pixels as they are, and 0xFFFF inverts all their bits.
  mapImage(
      roiSize, [=](auto x) { return x ^ value; }, Image<u16>{pDst, dstStep}, Image<const u16>{pSrc, srcStep});
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
