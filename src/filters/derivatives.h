// Derivatives of float images, for other families: as zepiFilterSobelHorizBorder_32f_C1R, which is exported.
// "Vert" goes along x, "Horiz" along y.
#pragma once

#include "zep_types.h"

namespace zep::ZEP_VARIANT {

// Left minus right, and right minus left.
ZepStatus zepiFilterSobelVertBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                            ZepRoiSize roiSize, ZepMaskSize mask, ZepBorderType borderType,
                                            float borderValue, uint8_t* pBuffer);
ZepStatus zepiFilterSobelNegVertBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                               ZepRoiSize roiSize, ZepMaskSize mask, ZepBorderType borderType,
                                               float borderValue, uint8_t* pBuffer);
// Right minus left and below minus above, of 3 x 3 pixels only.
ZepStatus zepiFilterScharrVertBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                             ZepRoiSize roiSize, ZepMaskSize mask, ZepBorderType borderType,
                                             float borderValue, uint8_t* pBuffer);
ZepStatus zepiFilterScharrHorizBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                              ZepRoiSize roiSize, ZepMaskSize mask, ZepBorderType borderType,
                                              float borderValue, uint8_t* pBuffer);

// The work buffer that all of them need.
ZepStatus zepiFilterDerivBorderGetBufferSize(ZepRoiSize roiSize, ZepMaskSize mask, ZepDataType srcDataType,
                                             ZepDataType dstDataType, int numChannels, int32_t* pBufferSize);

}  // namespace zep::ZEP_VARIANT
