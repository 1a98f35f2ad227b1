// Transforms of 2^order real samples, and back.
#include "transforms/fft_engine.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

using Record = FftRecord<float>;
static constexpr int kRealFloats = 6;  // the kind of the record

ZepStatus zepsFFTGetSize_R_32f(int order, int flag, int, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  if (order < 0 || order > 30) return zepStsFftOrderErr;
  if (!pSpecSize || !pInitSize || !pWorkSize) return zepStsNullPtrErr;
  constexpr Sizes kNothing{-1, 0, 0};
  Sizes sizes = kNothing;
  const ZepStatus status = fftSizes<float>(order, flag, sizes);  // some errors tell sizes, too
  if (sizes.spec != kNothing.spec)
    *pSpecSize = int(sizes.spec), *pInitSize = int(sizes.init), *pWorkSize = int(sizes.work);
  return status;
}

// Whatever fails after `kind` is written leaves a record that no transform accepts.
ZepStatus zepsFFTInit_R_32f(ZepsFFTSpec_R_32f** ppSpec, int order, int flag, int hint, u8* pMemSpec,
                            u8* pMemInit) {
  constexpr bool kTellsEarly = kVariant >= 4;  // where the record is, even if the rest fails
  if (!ppSpec) return zepStsNullPtrErr;
  if (order < 0 || order > (kVariant >= 4 ? 28 : 29)) return zepStsFftOrderErr;
  if (!pMemSpec) return zepStsNullPtrErr;
  auto* const record = reinterpret_cast<Record*>(up64(pMemSpec));
  auto* const spec = reinterpret_cast<ZepsFFTSpec_R_32f*>(record);
  record->kind = kVariant >= 4 || isFftFlag(flag) ? kRealFloats : 0;
  record->order = Record::kUnfinished;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  if (kTellsEarly) *ppSpec = spec;
  if (kVariant == 5 && order > 27) return zepStsErr;
  if (order > 10 && !pMemInit) return zepStsNullPtrErr;
  putRecord(record, order, flag, hint);
  *ppSpec = spec;
  return zepStsNoErr;
}

static auto* recordOf(const ZepsFFTSpec_R_32f* spec) { return reinterpret_cast<const Record*>(spec); }

static ZepStatus checkCall(const Record* record, const float* src, const float* dst, const u8* work) {
  if (!record) return zepStsNullPtrErr;
  if (record->kind != kRealFloats || record->order == Record::kUnfinished) return zepStsContextMatchErr;
  return src && dst && (work || !record->needsWork) ? zepStsNoErr : zepStsNullPtrErr;
}

ZepStatus zepsFFTFwd_RToCCS_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec, u8* pBuffer) {
  if (const ZepStatus error = checkCall(recordOf(pSpec), pSrc, pDst, pBuffer)) return error;
  forward(recordOf(pSpec), pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

ZepStatus zepsFFTInv_CCSToR_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec, u8* pBuffer) {
  if (const ZepStatus error = checkCall(recordOf(pSpec), pSrc, pDst, pBuffer)) return error;
  inverse(recordOf(pSpec), pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

// ---- For other families

template void forward(const FftRecord<float>*, const float*, float*, void*);
template void forward(const FftRecord<double>*, const double*, double*, void*);
template void inverse(const FftRecord<float>*, const float*, float*, void*);
template void inverse(const FftRecord<double>*, const double*, double*, void*);
template void transformPoints<false>(const FftRecord<float>*, const float*, float*, void*, float);
template void transformPoints<true>(const FftRecord<float>*, const float*, float*, void*, float);

}  // namespace zep::ZEP_VARIANT
