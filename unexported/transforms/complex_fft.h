// Transforms of 2^order complex points, with a specification in the caller's memory. No export reaches them.
#pragma once

#include "transforms/fft_engine.h"

namespace zep::ZEP_VARIANT {

// What the results of n points are multiplied by, on the way there and back
template <class T>
struct ScalesOfPoints {
  T forward, inverse;
  ScalesOfPoints(int flag, double n) {
    const double both = flag == 4 ? 1 / __builtin_sqrt(n) : 1;
    forward = T(flag == 1 ? 1 / n : both);
    inverse = T(flag == 2 ? 1 / n : both);
  }
};

template <class T>
inline constexpr int kComplexFft = kSingle<T> ? 4 : 7;  // the kind of the record
template <class T>
inline constexpr int kLastComplexOrder = kSingle<T> ? 28 : 27 - (kVariant == 5);

// Like those of real samples, specifications of floats look at the order first from variant 4 on, and tell
// something of transforms that they refuse.
template <class T>
inline constexpr bool kTellsEarly = kVariant >= 4 && kSingle<T>;
template <class T>
constexpr bool isRefused(int order) {
  return kVariant == 5 && kSingle<T> && order == kLastComplexOrder<T>;
}

template <class T>
ZepStatus getComplexFftSize(int order, int flag, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  if (order < 0 || order > 30) return zepStsFftOrderErr;
  if (!pSpecSize || !pInitSize || !pWorkSize) return zepStsNullPtrErr;
  if (kTellsEarly<T> && order > kLastComplexOrder<T>) return zepStsFftOrderErr;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  if (order > kLastComplexOrder<T>) return zepStsFftOrderErr;
  const Sizes sizes = isRefused<T>(order) ? Sizes{64, 0, 64}
                      : kTellsEarly<T>    ? complexFftSizes<T>(order)
                                          : complexRecordSizes<T>(order);
  *pSpecSize = int(sizes.spec), *pInitSize = int(sizes.init), *pWorkSize = int(sizes.work);
  return isRefused<T>(order) ? zepStsErr : zepStsNoErr;
}

// The record of a complex transform is that of twice as many real samples, with tables that are short enough
// for the memory of this one.
template <class T>
void putComplexRecord(FftRecord<T>* record, int order, int flag, int hint) {
  putRecord(record, order + 1, flag, hint, kFewFactors);
  const ScalesOfPoints<T> scales(flag, double(s64{1} << order));
  record->forwardScale = scales.forward, record->inverseScale = scales.inverse;
}

// Whatever fails after `kind` is written leaves a record that no transform accepts.
template <class T>
ZepStatus initComplexFft(FftRecord<T>** ppSpec, int order, int flag, int hint, u8* pMemSpec, u8* pMemInit) {
  if (!ppSpec) return zepStsNullPtrErr;
  if (order < 0 || order > kLastComplexOrder<T>) return zepStsFftOrderErr;
  if (!pMemSpec) return zepStsNullPtrErr;
  auto* const record = reinterpret_cast<FftRecord<T>*>(up64(pMemSpec));
  record->kind = kTellsEarly<T> || isFftFlag(flag) ? kComplexFft<T> : 0;
  record->order = FftRecord<T>::kUnfinished;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  if (kTellsEarly<T>) *ppSpec = record;
  if (isRefused<T>(order)) return zepStsErr;
  if (order > 10 && !pMemInit) return zepStsNullPtrErr;
  putComplexRecord(record, order, flag, hint);
  *ppSpec = record;
  return zepStsNoErr;
}

template <class T>
ZepStatus checkComplexFft(const FftRecord<T>* pSpec) {
  const bool isReady = pSpec && pSpec->kind == kComplexFft<T> && pSpec->order != FftRecord<T>::kUnfinished;
  return !pSpec ? zepStsNullPtrErr : isReady ? zepStsNoErr : zepStsContextMatchErr;
}

template <class T>
ZepStatus getComplexFftBufferSize(const FftRecord<T>* pSpec, int* pSize) {
  if (!pSize) return zepStsNullPtrErr;
  if (const ZepStatus error = checkComplexFft(pSpec)) return error;
  *pSize = int(complexRecordSizes<T>(pSpec->order - 1).work);
  return zepStsNoErr;
}

// pSrc and pDst have pairs of a real and an imaginary part, and may be the same.
template <bool kInverse, class T>
ZepStatus complexFft(const T* pSrc, T* pDst, const FftRecord<T>* pSpec, u8* pBuffer) {
  if (const ZepStatus error = checkComplexFft(pSpec)) return error;
  if (!pSrc || !pDst || (!pBuffer && pSpec->needsWork)) return zepStsNullPtrErr;
  transformPoints<kInverse>(pSpec, pSrc, pDst, pBuffer, kInverse ? pSpec->inverseScale : pSpec->forwardScale);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
