#include "vecmath/power.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsPowx_32f_A24(const float* pSrc, float val, float* pDst, int len) {
  return raiseVector<Accuracy::high>(pSrc, val, pDst, len);
}

}  // namespace zep::ZEP_VARIANT
