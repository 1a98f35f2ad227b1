// What else can be made of the gradients that zepiEigenValsVecs_32f_C1R looks at. No export reaches it.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// For derivatives of any type: of 16-bit integers too.
template <class T>
void multiplyDerivatives(Size size, Image<const T> a, Image<const T> b, Image<float> products) {
  mapImage(
      size, [](auto x, auto y) { return convert<float>(x) * convert<float>(y); }, products, a, b);
}

// The smaller eigenvalue of the matrix xx, xy; xy, yy, if the weight is 4 and the scale a half.
inline void findSmallerEigenvalues(Size size, Image<const float> xx, Image<const float> yy,
                                   Image<const float> xy, float scale, float weight, Image<float> values) {
  const auto smaller = [=](auto a, auto b, auto c) {
    const auto difference = a - b;
    return ((a + b) - sqrt(difference * difference + c * c * weight)) * scale;
  };
  mapImage(size, smaller, values, xx, yy, xy);
}

}  // namespace zep::ZEP_VARIANT
