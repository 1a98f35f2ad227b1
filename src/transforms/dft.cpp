// The spectrum of any number of real points, with a specification in the caller's memory.
#include "transforms/dft.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
using namespace dft;
namespace {

template <class T>
inline constexpr int kKind = kSingle<T> ? 15 : 18;

// Variants 4 and 5 look at the length before the flag, have records of their own before the tables, and tell
// something about lengths that they cannot plan.
template <class T>
ZepStatus engineSizes(int len, int flag, Sizes& sizes) {
  const bool isPower = (len & (len - 1)) == 0;
  if (len < 1 || (!isPower && len > kLongest<T>)) return zepStsSizeErr;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  sizes = {64, 0, 0};
  constexpr int kLargestOrder = (kSingle<T> ? 29 : 28) - 2 * (kVariant == 5);
  Sizes s;
  Method method;
  if (isPower ? orderOf(len) > kLargestOrder : dftSizes<T>(len, s, method) != zepStsNoErr) return zepStsErr;
  if (isPower) s = realSizes<T>(orderOf(len));
  s = {up64(s.spec) + 1344, up64(s.init), up64(s.work)};
  if (s.spec > 0x7FFFFFFF || s.init > 0x7FFFFFFF) return zepStsErr;
  sizes = s;
  return zepStsNoErr;
}

template <class T>
ZepStatus getSize(int len, int flag, int* pSpecSize, int* pSpecBufferSize, int* pBufferSize) {
  if (!pSpecSize || !pSpecBufferSize || !pBufferSize) return zepStsNullPtrErr;
  Sizes sizes = withSlack({kRecordSize<T>, 0, 0});
  ZepStatus status;
  if (kVariant > 3) {
    status = engineSizes<T>(len, flag, sizes);
    if (status && status != zepStsErr) return status;
  } else {
    if (len < 1) return zepStsSizeErr;
    Method method;
    status = isFftFlag(flag) ? dftSizes<T>(len, sizes, method) : zepStsFftFlagErr;
  }
  *pSpecSize = int(sizes.spec), *pSpecBufferSize = int(sizes.init), *pBufferSize = int(sizes.work);
  return status;
}

// A specification gets its kind last: one whose making failed is refused later.
template <class T>
ZepStatus init(int len, int flag, int hint, u8* pMemSpec, u8* pMemInit) {
  if (!pMemSpec) return zepStsNullPtrErr;
  if (len < 1) return zepStsSizeErr;
  auto& spec = *up64(reinterpret_cast<DftSpec<T>*>(pMemSpec));
  if (kVariant > 3) {
    Sizes told;
    const ZepStatus status = engineSizes<T>(len, flag, told);
    if (status != zepStsSizeErr) spec.kind = 0;
    if (status) return status;
  }
  spec = {};
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  Sizes sizes;
  const ZepStatus status = dftSizes<T>(len, sizes, spec.method);
  if (!pMemInit && sizes.init) return zepStsNullPtrErr;
  if (status) return status;
  spec.length = len, spec.needsWork = sizes.work != 0;
  prepare(spec, flag, hint, sizes, pMemInit);
  spec.kind = kKind<T>;
  return zepStsNoErr;
}

template <class T>
ZepStatus forward(const T* pSrc, T* pDst, const void* pSpec, u8* pBuffer) {
  if (!pSpec) return zepStsNullPtrErr;
  const auto& spec = *up64(static_cast<const DftSpec<T>*>(pSpec));
  if (spec.kind != kKind<T>) return zepStsContextMatchErr;
  if (!pSrc || !pDst || (!pBuffer && spec.needsWork)) return zepStsNullPtrErr;
  transform(spec, pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

}  // namespace

#define ZEP_DFT(T, name)                                                                          \
  ZepStatus zepsDFTGetSize_R_##name(int len, int flag, int, int* pSpecSize, int* pSpecBufferSize, \
                                    int* pBufferSize) {                                           \
    return getSize<T>(len, flag, pSpecSize, pSpecBufferSize, pBufferSize);                        \
  }                                                                                               \
  ZepStatus zepsDFTInit_R_##name(int len, int flag, int hint, u8* pMemSpec, u8* pMemInit) {       \
    return init<T>(len, flag, hint, pMemSpec, pMemInit);                                          \
  }                                                                                               \
  ZepStatus zepsDFTFwd_RToCCS_##name(const T* pSrc, T* pDst, const ZepsDFTSpec_R_##name* pSpec,   \
                                     u8* pBuffer) {                                               \
    return forward(pSrc, pDst, pSpec, pBuffer);                                                   \
  }
ZEP_DFT(float, 32f)
ZEP_DFT(double, 64f)

}  // namespace zep::ZEP_VARIANT
