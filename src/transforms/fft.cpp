// Transforms of 2^order real samples, and back.
#include "transforms/fft.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

static constexpr int kRealFloats = 6;  // the kind of the record

static auto* recordOf(const ZepsFFTSpec_R_32f* spec) {
  return reinterpret_cast<const FftRecord<float>*>(spec);
}

ZepStatus zepsFFTGetSize_R_32f(int order, int flag, int, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  if (order < 0 || order > 30) return zepStsFftOrderErr;
  if (!pSpecSize || !pInitSize || !pWorkSize) return zepStsNullPtrErr;
  Sizes s{-1, 0, 0};
  const ZepStatus status = fftSizes<float>(order, flag, s);
  if (s.spec >= 0) *pSpecSize = int(s.spec), *pInitSize = int(s.init), *pWorkSize = int(s.work);
  return status;
}

ZepStatus zepsFFTInit_R_32f(ZepsFFTSpec_R_32f** ppSpec, int order, int flag, int hint, u8* pMemSpec,
                            u8* pMemInit) {
  constexpr bool kIsEngine = kVariant >= 4;  // these variants tell where the record is, whatever follows
  if (!ppSpec) return zepStsNullPtrErr;
  if (order < 0 || order > (kIsEngine ? 28 : 29)) return zepStsFftOrderErr;
  if (!pMemSpec) return zepStsNullPtrErr;
  auto* const record = reinterpret_cast<FftRecord<float>*>(up64(pMemSpec));
  auto* const spec = reinterpret_cast<ZepsFFTSpec_R_32f*>(record);
  record->kind = kIsEngine || isFftFlag(flag) ? kRealFloats : 0;
  record->order = -1;  // until it is complete
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  if (kIsEngine) *ppSpec = spec;
  if (kVariant == 5 && order > 27) return zepStsErr;
  if (order > 10 && !pMemInit) return zepStsNullPtrErr;
  putRecord<float>(record, order, flag, hint);
  *ppSpec = spec;
  return zepStsNoErr;
}

static ZepStatus checkCall(const FftRecord<float>* record, const float* src, const float* dst,
                           const u8* work) {
  if (!record) return zepStsNullPtrErr;
  if (record->kind != kRealFloats || record->order < 0) return zepStsContextMatchErr;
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

}  // namespace zep::ZEP_VARIANT
