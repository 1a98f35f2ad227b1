// The DFT of doubles. That of floats, dft_32f.cpp, is apart from it so that both are compiled at the same
// time.
#include "transforms/dft.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsDFTGetSize_R_64f(int len, int flag, int, int* pSpecSize, int* pSpecBufferSize,
                               int* pBufferSize) {
  return dft::getSize<double>(len, flag, pSpecSize, pSpecBufferSize, pBufferSize);
}
ZepStatus zepsDFTInit_R_64f(int len, int flag, int, u8* pMemSpec, u8* pMemInit) {
  return dft::init<double>(len, flag, pMemSpec, pMemInit);
}
ZepStatus zepsDFTFwd_RToCCS_64f(const double* pSrc, double* pDst, const ZepsDFTSpec_R_64f* pSpec,
                                u8* pBuffer) {
  return dft::forward(pSrc, pDst, pSpec, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
