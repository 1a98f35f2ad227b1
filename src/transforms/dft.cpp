// The spectrum of any number of real points, with a specification in the caller's memory.
#include "transforms/dft.h"

#include "core/floating_point.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
using namespace dft;
namespace {

// Checks the arguments of real-input transforms of floats and doubles, then leaves the work to
// prepare() and transform(). A caller gets three sizes from getSize(), provides the memory, lets
// init() fill the specification and hands that to forward(). The kind links these steps: init()
// sets 15 for float or 18 for double, and forward() refuses any other value, so a specification
// for one type doesn't pass for the other.
template <class T>
inline constexpr int kKind = kSingle<T> ? 15 : 18;

template <class T>
ZepStatus getSize(int len, int flag, int* pSpecSize, int* pSpecBufferSize, int* pBufferSize) {
  if (!pSpecSize || !pSpecBufferSize || !pBufferSize) return zepStsNullPtrErr;
  Sizes sizes{};
  const ZepStatus status = reportedSizes<T>(len, flag, sizes);  // some errors tell sizes, too
  // On an error that tells no sizes, the caller's three numbers stay as they were.
  if (sizes.spec)
    *pSpecSize = int(sizes.spec), *pSpecBufferSize = int(sizes.init), *pBufferSize = int(sizes.work);
  return status;
}

// The kind is written last: no transform accepts a specification whose making failed.
template <class T>
ZepStatus init(int len, int flag, int hint, u8* pMemSpec, u8* pMemInit) {
  if (!pMemSpec) return zepStsNullPtrErr;
  Sizes sizes{};
  const ZepStatus status = reportedSizes<T>(len, flag, sizes);
  // Later errors return only after the kind is cleared, so an older specification in this memory
  // stops being accepted.
  if (status == zepStsSizeErr && !sizes.spec) return status;
  // forward() must find the record by the same up64() step from the same pointer.
  auto& spec = *up64(reinterpret_cast<DftSpec<T>*>(pMemSpec));
  spec.kind = 0;
  if (!pMemInit && sizes.init) return zepStsNullPtrErr;
  if (status) return status;
  const DefaultFloatingPoint environment;  // the tables outlast what the caller's thread has set now
  prepare(spec, len, flag, hint, pMemInit);
  spec.kind = kKind<T>;
  return zepStsNoErr;
}

// Results round as the caller's thread does.
template <class T>
ZepStatus forward(const T* pSrc, T* pDst, const void* pSpec, u8* pBuffer) {
  if (!pSpec) return zepStsNullPtrErr;
  const auto& spec = *up64(static_cast<const DftSpec<T>*>(pSpec));
  if (spec.kind != kKind<T>) return zepStsContextMatchErr;
  // needsWork can be read only once the kind has matched; without it, a null pBuffer is fine.
  if (!pSrc || !pDst || (!pBuffer && spec.needsWork)) return zepStsNullPtrErr;
  transform(spec, pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

}  // namespace

// forward() takes T from pSrc, while pSpec decays to const void*, which leaves the type check to
// the kind.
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
