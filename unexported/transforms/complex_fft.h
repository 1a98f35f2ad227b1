// Transforms of 2^order complex points, with a specification in the caller's memory. No export reaches them.
#pragma once

#include "transforms/fft_engine.h"
#include "transforms/fft_specification.h"
#include "unexported/transforms/layouts.h"

namespace zep::ZEP_VARIANT {

template <class T>
inline constexpr FftKind kComplexFft =
    kSingle<T> ? FftKind{4, 28, kVariant >= 4} : FftKind{7, 27 - (kVariant == 5), false};

template <class T>
constexpr ZepStatus complexFftSizes(int order, int flag, Sizes& sizes) {
  constexpr FftKind kKind = kComplexFft<T>;
  const bool isTooLarge = order > kKind.lastOrder, isRefused = kKind.refuses(order);
  if (!isFftFlag(flag)) return kKind.tellsEarly && isTooLarge ? zepStsFftOrderErr : zepStsFftFlagErr;
  if (isTooLarge) return zepStsFftOrderErr;
  sizes = isRefused          ? Sizes{64, 0, 64}
          : kKind.tellsEarly ? complexFftSizes<T>(order)
                             : complexRecordSizes<T>(order);
  return isRefused ? zepStsErr : zepStsNoErr;
}

template <class T>
ZepStatus getComplexFftSize(int order, int flag, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  return getFftSize(order, pSpecSize, pInitSize, pWorkSize,
                    [=](Sizes& sizes) { return complexFftSizes<T>(order, flag, sizes); });
}

// The record of a complex transform is that of twice as many real samples, with tables that are short enough
// for the memory of this one.
template <class T>
void putComplexRecord(FftRecord<T>* record, int order, int flag) {
  putRecord(record, order + 1, flag, kFewTwiddles);
  record->scales = {flag, double(s64{1} << order)};
}

template <class T>
ZepStatus initComplexFft(FftRecord<T>** ppSpec, int order, int flag, int, u8* pMemSpec, u8* pMemInit) {
  return initFft<T>(kComplexFft<T>, ppSpec, order, flag, pMemSpec, pMemInit, putComplexRecord<T>);
}

template <class T>
ZepStatus getComplexFftBufferSize(const FftRecord<T>* pSpec, int* pSize) {
  if (!pSize) return zepStsNullPtrErr;
  if (const ZepStatus error = checkFft(kComplexFft<T>, pSpec)) return error;
  *pSize = int(complexRecordSizes<T>(pSpec->order - 1).work);
  return zepStsNoErr;
}

// pSrc and pDst have pairs of a real and an imaginary part, and may be the same.
template <bool kInverse, class T>
ZepStatus complexFft(const T* pSrc, T* pDst, const FftRecord<T>* pSpec, u8* pBuffer) {
  if (const ZepStatus error = checkFftCall(kComplexFft<T>, pSpec, pSrc, pDst, pBuffer)) return error;
  transformPoints<kInverse>(pSpec, pSrc, pDst, pBuffer,
                            kInverse ? pSpec->scales.inverse : pSpec->scales.forward);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
