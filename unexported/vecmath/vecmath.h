// Functions of vectors that no export reaches, under the names that other families call them by. Source and
// destination may be the same. They return zepStsDomain where an element is infinite, and calculate the
// others.
#pragma once

#include "unexported/vecmath/arc_tangent.h"
#include "unexported/vecmath/sine.h"

namespace zep::ZEP_VARIANT {

inline ZepStatus zepsVecSin_32f(const float* src, float* dst, int len) {
  return mapElements(SineOrCosine<Accuracy::accurate, false>(), dst, len, src);
}
inline ZepStatus zepsVecCos_32f(const float* src, float* dst, int len) {
  return mapElements(SineOrCosine<Accuracy::accurate, true>(), dst, len, src);
}
inline ZepStatus zepsSin_64f(const double* src, double* dst, int len) {
  return mapElements(SineOrCosine<Accuracy::accurate, false>(), dst, len, src);
}
inline ZepStatus zepsCos_64f(const double* src, double* dst, int len) {
  return mapElements(SineOrCosine<Accuracy::accurate, true>(), dst, len, src);
}

// The angles of the points (x, y), from -pi to pi: for gradients, so not to the last bit.
inline ZepStatus zepsAtan2_32f(const float* y, const float* x, float* dst, int len) {
  return mapElements(ArcTangent<Accuracy::medium>(), dst, len, y, x);
}

}  // namespace zep::ZEP_VARIANT
