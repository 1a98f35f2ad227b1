// The DFT of floats. That of doubles, dft_64f.cpp, is apart from it so that both are compiled at the same
// time.
#include "transforms/dft.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsDFTGetSize_R_32f(int len, int flag, int, int* pSpecSize, int* pSpecBufferSize,
                               int* pBufferSize) {
  return dft::getSize<float>(len, flag, pSpecSize, pSpecBufferSize, pBufferSize);
}
ZepStatus zepsDFTInit_R_32f(int len, int flag, int, u8* pMemSpec, u8* pMemInit) {
  return dft::init<float>(len, flag, pMemSpec, pMemInit);
}
ZepStatus zepsDFTFwd_RToCCS_32f(const float* pSrc, float* pDst, const ZepsDFTSpec_R_32f* pSpec, u8* pBuffer) {
  return dft::forward(pSrc, pDst, pSpec, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
