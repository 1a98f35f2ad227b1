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
    0x1.fffffffc2a380p-1, {-0x1.55554e0e469f1p-2, 0x1.9997487e0a8d1p-3, -0x1.246cdc54ccccbp-3, 0x1.c4a3bc440e5b2p-4, -0x1.67d5dafeabbdep-4, 0x1.11d441ed69f45p-4, -0x1.67dc8deede52ep-5, 0x1.67058e7678bcfp-6, -0x1.ccc30f71c7f9cp-8, 0x1.153ed56f10b71p-10}};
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
    using T = decltype(kArcTangents<kAccuracy>.first);
    constexpr T kPi = 3.141592653589793;
    // In doubles there is room for an infinity that is a number, and for quotients of all floats.
    constexpr T kInfinity = sizeof(T) == 8 ? 0x1p300 : 0x1p123, kLeast = sizeof(T) == 8 ? 0 : 0x1p-125;
    const auto width = min(kInfinity, abs(convert<T>(x))), height = min(kInfinity, abs(convert<T>(y)));
    const auto larger = max(width, height), smaller = min(width, height);
    const auto quotient = select(larger == 0, 0, smaller / larger);

    auto angle = kArcTangents<kAccuracy>(quotient);
    angle = select(height > width, kPi / 2 - angle, angle);
    const auto isLeft = as<T>(convert<T>(select(as<s32>(x) < 0, 1, 0))) != 0;  // of -0 too
    angle = select(isLeft, kPi - angle, angle);
    return {roundTo<float>(angle) | (y & -0.f), (abs(x) >= float(kLeast))};
  }
};

}  // namespace zep::ZEP_VARIANT
