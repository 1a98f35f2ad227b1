/*
 * Hands each exported function to mapVector together with a function object that stands for the
 * calculation. Nothing is checked here: the status is whatever mapVector returns. Sines and
 * cosines use high accuracy, angles medium.
 */
#include "vecmath/vecmath.h"

#include "vecmath/arc_tangent.h"

namespace zep::ZEP_VARIANT {

template <class T, Wave kWave>
using Accurate = SineOrCosine<T, Accuracy::high, kWave>;

ZepStatus zepsVecSin_32f(const float* src, float* dst, int length) {
  return mapVector(Accurate<float, Wave::sine>{}, length, dst, src);
}
ZepStatus zepsVecCos_32f(const float* src, float* dst, int length) {
  return mapVector(Accurate<float, Wave::cosine>{}, length, dst, src);
}
ZepStatus zepsSin_64f(const double* src, double* dst, int length) {
  return mapVector(Accurate<double, Wave::sine>{}, length, dst, src);
}
ZepStatus zepsCos_64f(const double* src, double* dst, int length) {
  return mapVector(Accurate<double, Wave::cosine>{}, length, dst, src);
}
// The order is y, then x, in the call as well: swapped, the point (1, 0) would get pi / 2.
ZepStatus zepsAtan2_32f(const float* y, const float* x, float* dst, int length) {
  return mapVector(Angle<Accuracy::medium>{}, length, dst, y, x);
}

}  // namespace zep::ZEP_VARIANT
