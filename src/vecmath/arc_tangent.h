// Arc tangent of vectors: the angles of the points (x, y), from -pi to pi.
#pragma once

#include "vecmath/elements.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {

// Of numbers from 0 to 1.
template <Accuracy kAccuracy>
inline constexpr int kArcTangents = 0;
template <>
inline constexpr OddSeries<double, 10> kArcTangents<Accuracy::accurate>{
    0x1.fffffffc2a380p-1,
    {-0x1.55554e0e469f1p-2, 0x1.9997487e0a8d1p-3, -0x1.246cdc54ccccbp-3, 0x1.c4a3bc440e5b2p-4,
     -0x1.67d5dafeabbdep-4, 0x1.11d441ed69f45p-4, -0x1.67dc8deede52ep-5, 0x1.67058e7678bcfp-6,
     -0x1.ccc30f71c7f9cp-8, 0x1.153ed56f10b71p-10}};
template <>
inline constexpr OddSeries<float, 8> kArcTangents<Accuracy::medium>{
    1,
    {-0x1.555492p-2, 0x1.996f3ep-3, -0x1.22c3fp-3, 0x1.b2c8e8p-4, -0x1.30ec52p-4, 0x1.578708p-5,
     -0x1.fe4c62p-7, 0x1.64598p-9}};
template <>
inline constexpr OddSeries<float, 3> kArcTangents<Accuracy::fast>{
    0x1.ffe28ap-1, {-0x1.4d5146p-2, 0x1.3c9036p-3, -0x1.64904p-5}};

template <Accuracy kAccuracy>
struct ArcTangent {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> y, Vec<float, N> x) const {
    using T = std::remove_cvref_t<decltype(kArcTangents<kAccuracy>.first)>;
    using V = Vec<T, N>;
    constexpr T kPi = 3.141592653589793;
    // Among doubles there is a number so large that it does for infinity, and can be calculated with.
    constexpr T kInfinity = sizeof(T) == 8 ? 0x1p300 : __builtin_inff();
    const V width = min(V(kInfinity), convert<T>(abs(x))), height = min(V(kInfinity), convert<T>(abs(y)));
    const V larger = max(width, height), smaller = min(width, height);
    const V quotient = select(larger == 0, 0, smaller / larger);

    V angle = kArcTangents<kAccuracy>(quotient);
    angle = select(height > width, kPi / 2 - angle, angle);
    const V side = convert<T>((x & -0.f) | 1);  // of -0 too
    angle = select(side < 0, kPi - angle, angle);
    const auto isNumber = (x == x) & (y == y);
    const auto values = roundTo<float>(angle) | (y & -0.f);
    if constexpr (sizeof(T) == 8)
      return {values, isNumber};
    else
      return {values, isNumber & ((quotient >= 0x1p-126f) | (smaller == 0))};
  }
  ZepStatus finish(float y, float x, float& result) const {
    const auto accurate = ArcTangent<Accuracy::accurate>()(Vec<float, 4>(y), Vec<float, 4>(x));
    result = x != x || y != y ? y + x : firstLane(accurate.values);
    return zepStsNoErr;
  }
};

}  // namespace zep::ZEP_VARIANT
