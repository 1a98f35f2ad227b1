// What all specifications of transforms of 2^order numbers share: callers ask for their sizes, have them made
// in their own memory, and pass them to every transform.
#pragma once

#include "transforms/fft_tables.h"

namespace zep::ZEP_VARIANT {

struct FftKind {
  int mark;  // what its records begin with
  int lastOrder;
  bool tellsEarly;  // where a record is, even if its making fails

  // In variant 5 the last order passes the checks, and fails then.
  constexpr bool refuses(int order) const { return kVariant == 5 && tellsEarly && order == lastOrder; }
  constexpr bool makes(int order) const { return order <= lastOrder && !refuses(order); }
};
template <class T>
inline constexpr FftKind kRealFft{kSingle<T> ? 6 : 9, (kSingle<T> ? 29 : 28) - (kVariant >= 4),
                                  kVariant >= 4};

// find(sizes) looks at order and flag.
template <class F>
ZepStatus getFftSize(int order, int* pSpecSize, int* pInitSize, int* pWorkSize, F find) {
  if (order < 0 || order > 30) return zepStsFftOrderErr;
  if (!pSpecSize || !pInitSize || !pWorkSize) return zepStsNullPtrErr;
  Sizes sizes{-1, 0, 0};
  const ZepStatus status = find(sizes);  // some errors tell sizes, too
  if (sizes.spec >= 0)
    *pSpecSize = int(sizes.spec), *pInitSize = int(sizes.init), *pWorkSize = int(sizes.work);
  return status;
}

// put(record, order, flag) makes the tables. The kind is written last: no transform accepts a record
// whose making failed.
template <class T, class Spec, class Put>
ZepStatus initFft(const FftKind& kind, Spec** ppSpec, int order, int flag, u8* pMemSpec, u8* pMemInit,
                  Put put) {
  if (!ppSpec) return zepStsNullPtrErr;
  if (order < 0 || order > kind.lastOrder) return zepStsFftOrderErr;
  if (!pMemSpec) return zepStsNullPtrErr;
  auto* const record = reinterpret_cast<FftRecord<T>*>(up64(pMemSpec));
  auto* const spec = reinterpret_cast<Spec*>(record);
  record->kind = 0;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  if (kind.tellsEarly) *ppSpec = spec;
  if (kind.refuses(order)) return zepStsErr;
  if (order > 10 && !pMemInit) return zepStsNullPtrErr;
  const DefaultFloatingPoint environment;  // a specification outlasts what the caller's thread has set now
  put(record, order, flag);
  record->kind = kind.mark;
  *ppSpec = spec;
  return zepStsNoErr;
}

template <class T>
ZepStatus checkFft(const FftKind& kind, const FftRecord<T>* record) {
  if (!record) return zepStsNullPtrErr;
  return record->kind == kind.mark ? zepStsNoErr : zepStsContextMatchErr;
}
template <class T>
ZepStatus checkFftCall(const FftKind& kind, const FftRecord<T>* record, const T* src, const T* dst,
                       const u8* work) {
  if (const ZepStatus error = checkFft(kind, record)) return error;
  return src && dst && (work || !record->needsWork) ? zepStsNoErr : zepStsNullPtrErr;
}

}  // namespace zep::ZEP_VARIANT
