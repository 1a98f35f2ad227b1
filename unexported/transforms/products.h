// Products of complex numbers and of packed spectra, point by point, and conjugates. No export reaches them.
// Results may stand in the place of operands.
#pragma once

#include "primitives/memory.h"
#include "unexported/simd/cycle.h"
#include "unexported/transforms/layouts.h"
#include "unexported/transforms/packed_spectra.h"

namespace zep::ZEP_VARIANT::dft {

template <ComplexSums kSums, class T>
void multiplyPoints(const T* a, const T* b, T* dst, s64 n) {
  forPoints<T>(n, [=]<class V>(s64 i, V) {
    putPoints(dst + 2 * i, product<kSums>(pointsAt<V>(a + 2 * i), pointsAt<V>(b + 2 * i)));
  });
}

// ---- Vectors of complex numbers

template <class T>
ZepStatus multiply(const T* pSrc1, const T* pSrc2, T* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc1, pSrc2, pDst)) return error;
  multiplyPoints<ComplexSums::fused>(pSrc2, pSrc1, pDst, len);
  return zepStsNoErr;
}
template <class T>
ZepStatus multiply(const T* pSrc, T* pSrcDst, int len) {
  return multiply(pSrcDst, pSrc, pSrcDst, len);
}

// Only the signs of the imaginary parts change, those of NaN too.
template <class T>
ZepStatus conjugate(const T* pSrc, T* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pDst)) return error;
  const T signs[] = {0, T(-0.0)};
  mapRow<>(pDst, s64{2} * len, [pSrc, cycle = Cycle<T, 2>(signs)](auto at) { return at(pSrc) ^ cycle(at); });
  return zepStsNoErr;
}

template <class T>
ZepStatus setZero(T* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pDst)) return error;
  fillImage({s64{2} * len, 1}, T(0), Image<T>{pDst, 0});
  return zepStsNoErr;
}

// ---- Spectra of real samples, packed as Packing::dcNyq

template <class T>
ZepStatus multiplyPacked(const T* pSrc1, const T* pSrc2, T* pDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc1, pSrc2, pDst)) return error;
  const int reals = len % 2 ? 1 : 2;
  for (int i = 0; i < reals; ++i) pDst[i] = pSrc1[i] * pSrc2[i];
  multiplyPoints<ComplexSums::rounded>(pSrc1 + reals, pSrc2 + reals, pDst + reals, (len - reals) / 2);
  return zepStsNoErr;
}

// ---- Spectra of images, packed as image_fft.h has them, but of any size

inline ZepStatus multiplyPacked(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step,
                                float* pDst, int dstStep, ZepRoiSize roiSize) {
  if (!pSrc1 || !pSrc2 || !pDst) return zepStsNullPtrErr;
  if (src1Step < 1 || src2Step < 1 || dstStep < 1) return zepStsStepErr;
  if (roiSize.width < 1 || roiSize.height < 1) return zepStsSizeErr;
  const Image<const float> first{pSrc1, src1Step}, second{pSrc2, src2Step};
  const bool isSwapped = pDst == pSrc1;  // an operand that is overwritten is always the second factor
  const Image<const float> a = isSwapped ? second : first, b = isSwapped ? first : second;
  const Image<float> dst{pDst, dstStep};
  const s64 width = roiSize.width, height = roiSize.height;
  for (s64 y = 0; y < height; ++y)
    multiplyPoints<ComplexSums::fused>(a.row(y) + 1, b.row(y) + 1, dst.row(y) + 1, (width - 1) / 2);
  forRealsOf(width, [=](s64 x) {
    forRealsOf(height, [=](s64 y) { dst.row(y)[x] = a.row(y)[x] * b.row(y)[x]; });
    for (s64 y = 1; y + 1 < height; y += 2) {
      const auto pointOf = [=](auto image) { return Complex<float>{image.row(y)[x], image.row(y + 1)[x]}; };
      const auto z = product<ComplexSums::fused>(pointOf(a), pointOf(b));
      dst.row(y)[x] = z.re, dst.row(y + 1)[x] = z.im;
    }
  });
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT::dft
