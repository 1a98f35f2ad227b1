#include "vecmath/vecmath.h"

#include "vecmath/arc_tangent.h"
#include "vecmath/sine.h"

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
ZepStatus zepsAtan2_32f(const float* y, const float* x, float* dst, int len) {
  return mapElements(ArcTangent<Accuracy::medium>(), dst, len, y, x);
}

}  // namespace zep::ZEP_VARIANT
