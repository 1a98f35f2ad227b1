// Single powers of floats, and which elements a formula for vectors holds for.
#pragma once

#include "simd/operations.h"
#include "zep_types.h"

namespace zep::ZEP_VARIANT {

inline constexpr float kLeastNormal = 0x1p-126f, kInfinity = __builtin_inff();

// One element, whatever it is; right to the last bit but for a few in a million.
ZepStatus powerOfElement(float x, double exponent, float& result);

// What the formulas hold for; for no number if the exponent is infinite or not a number.
template <int N>
ZEP_INLINE Mask<float, N> hasFormula(Vec<float, N> x, double exponent) {
  constexpr float kGreatest = 0x1.fffffep127f;
  const float least = exponent - exponent == 0 ? kLeastNormal : kInfinity;
  return (x >= least) & (x < kGreatest);
}

}  // namespace zep::ZEP_VARIANT
