// Functions of vectors, for other families. Source and destination may be the same. They return zepStsDomain
// where an element is infinite, and calculate the others.
#pragma once

#include "zep_types.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsVecSin_32f(const float* src, float* dst, int len);
ZepStatus zepsVecCos_32f(const float* src, float* dst, int len);
ZepStatus zepsSin_64f(const double* src, double* dst, int len);
ZepStatus zepsCos_64f(const double* src, double* dst, int len);

// The angles of the points (x, y), from -pi to pi: for gradients, so not to the last bit.
ZepStatus zepsAtan2_32f(const float* y, const float* x, float* dst, int len);

}  // namespace zep::ZEP_VARIANT
