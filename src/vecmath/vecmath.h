// Functions of vectors that other families call, for tables and gradients. dst may be src.
#pragma once

#include "zep.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsVecSin_32f(const float* src, float* dst, int length);
ZepStatus zepsVecCos_32f(const float* src, float* dst, int length);
ZepStatus zepsSin_64f(const double* src, double* dst, int length);
ZepStatus zepsCos_64f(const double* src, double* dst, int length);
ZepStatus zepsAtan2_32f(const float* y, const float* x, float* dst, int length);

}  // namespace zep::ZEP_VARIANT
