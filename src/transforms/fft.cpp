// Transforms of 2^order real samples, and back.
#include "transforms/fft_engine.h"
#include "transforms/fft_specification.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsFFTGetSize_R_32f(int order, int flag, int, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  // The sizes follow from order and flag alone; the unnamed int of the signature has no influence.
  return getFftSize(order, pSpecSize, pInitSize, pWorkSize,
                    [=](Sizes& sizes) { return fftSizes<float>(order, flag, sizes); });
}

ZepStatus zepsFFTInit_R_32f(ZepsFFTSpec_R_32f** ppSpec, int order, int flag, int, u8* pMemSpec,
                            u8* pMemInit) {
  // The generic lambda lets the arguments that initFft() hands over choose the types for
  // putRecord().
  return initFft<float>(kRealFft<float>, ppSpec, order, flag, pMemSpec, pMemInit,
                        [](auto... what) { putRecord(what...); });
}

// The cast reads nothing, so it may come before the check of the call.
static auto* recordOf(const ZepsFFTSpec_R_32f* spec) {
  return reinterpret_cast<const FftRecord<float>*>(spec);
}

ZepStatus zepsFFTFwd_RToCCS_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec, u8* pBuffer) {
  const auto* const record = recordOf(pSpec);
  // This has to come first, as forward() reads the order and scale from the record without a test
  // of its own.
  if (const ZepStatus error = checkFftCall(kRealFft<float>, record, pSrc, pDst, pBuffer)) return error;
  // With order 10, 1024 samples become 512 points, and X(0) to X(512) fill 1026 floats of dst, two
  // more than src has.
  forward(record, pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

ZepStatus zepsFFTInv_CCSToR_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec, u8* pBuffer) {
  const auto* const record = recordOf(pSpec);
  if (const ZepStatus error = checkFftCall(kRealFft<float>, record, pSrc, pDst, pBuffer)) return error;
  // Beyond 16 samples, the imaginary parts stored with X(0) and X(N / 2) are taken as zero.
  inverse(record, pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

// ---- For other families

template void forward(const FftRecord<float>*, const float*, float*, void*);
// Callers that include only fft.h see mere declarations, so the instantiations here give them
// something to link to.
template void forward(const FftRecord<double>*, const double*, double*, void*);
template void inverse(const FftRecord<float>*, const float*, float*, void*);
template void inverse(const FftRecord<double>*, const double*, double*, void*);
// The record's order is one above that of the points: order 11 serves 1024 complex points.
template void transformPoints<false>(const FftRecord<float>*, const float*, float*, void*, float);
template void transformPoints<true>(const FftRecord<float>*, const float*, float*, void*, float);

}  // namespace zep::ZEP_VARIANT
