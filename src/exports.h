// Every dispatched export, once. The public header spells the signatures.
#pragma once

#include "zep.h"

#define ZEP_EXPORTS(X)                \
  X(zepiBinToGray_1u8u_C1R)           \
  X(zepiCompareC_32f_C1R)             \
  X(zepiCopy_16u_C1R)                 \
  X(zepiCopy_32f_C1MR)                \
  X(zepiCopy_32f_C1R)                 \
  X(zepiCopy_8u_C1R)                  \
  X(zepiGetLibVersion)                \
  X(zepiGrayToBin_32f1u_C1R)          \
  X(zepiHistogramGetBufferSize)       \
  X(zepiHistogramGetLevels)           \
  X(zepiHistogramUniformInit)         \
  X(zepiHistogram_16u_C1R)            \
  X(zepiHistogram_32f_C1R)            \
  X(zepiMean_16u_C1R)                 \
  X(zepiMean_8u_C1R)                  \
  X(zepiMean_StdDev_16u_C1R)          \
  X(zepiMean_StdDev_8u_C1R)           \
  X(zepiMinMax_16u_C1R)               \
  X(zepiMinMax_8u_C1R)                \
  X(zepiNorm_L2_16s_C1R)              \
  X(zepiNorm_L2_16u_C1R)              \
  X(zepiSet_16u_C1MR)                 \
  X(zepiSet_16u_C1R)                  \
  X(zepiSet_32f_C1MR)                 \
  X(zepiSet_32f_C1R)                  \
  X(zepiSet_8u_C1MR)                  \
  X(zepiSet_8u_C1R)                   \
  X(zepiSum_16s_C1R)                  \
  X(zepiSum_16u_C1R)                  \
  X(zepiSum_8u_C1R)                   \
  X(zepiThreshold_32f_C1IR)           \
  X(zepiThreshold_32f_C1R)            \
  X(zepiThreshold_GTVal_32f_C1IR)     \
  X(zepiThreshold_LTValGTVal_32f_C1R) \
  X(zepiThreshold_Val_32f_C1IR)       \
  X(zepsGetLibVersion)                \
  X(zepsSet_32f)

#define ZEP_DECLARE(name) decltype(::name) name;
