/*
 * Gives the sine and cosine of arrays of floats and of doubles. Each function hands one of two
 * shared kernels to mapElements, together with the destination, the length and the source, and
 * returns the status that comes back.
 */
#include "vecmath/sine.h"

#include "vecmath/vecmath.h"

namespace zep::ZEP_VARIANT {

using AccurateSine = SineOrCosine<Accuracy::accurate, false>;
using AccurateCosine = SineOrCosine<Accuracy::accurate, true>;

ZepStatus zepsVecSin_32f(const float* src, float* dst, int len) {
  return mapElements(AccurateSine(), dst, len, src);
}
ZepStatus zepsVecCos_32f(const float* src, float* dst, int len) {
  return mapElements(AccurateCosine(), dst, len, src);
}
ZepStatus zepsSin_64f(const double* src, double* dst, int len) {
  return mapElements(AccurateSine(), dst, len, src);
}
ZepStatus zepsCos_64f(const double* src, double* dst, int len) {
  return mapElements(AccurateCosine(), dst, len, src);
}

}  // namespace zep::ZEP_VARIANT
