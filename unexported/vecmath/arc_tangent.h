// Arc tangent of vectors, which no export reaches, in three accuracies: the angles of the points (x, y), from
// -pi to pi.
#pragma once

#include "primitives/scalar_math.h"
#include "unexported/vecmath/accuracy.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {

inline constexpr float kPi = 0x1.921fb6p1f;

// The formulas hold for numbers of this size, and for zeros beside any number.
template <int N>
ZEP_INLINE Mask<float, N> haveAngle(Vec<float, N> y, Vec<float, N> x, float least) {
  const auto isInRange = [least](auto v) { return (abs(v) >= least) & (abs(v) < 0x1p123f); };
  return (isInRange(x) & isInRange(y)) | (((x == 0) | (y == 0)) & (x == x) & (y == y));
}

// Of the odd powers the first, third ..., and the second, fourth ...: two short sums take less time than a
// long one.
template <Accuracy kAccuracy, int N>
ZEP_INLINE Vec<float, N> arcTangentSeries(Vec<float, N> t) {
  const auto t2 = t * t, t4 = t2 * t2;
  if constexpr (kAccuracy == Accuracy::medium)
    return multiplyAdd(t2, polynomial(t4, -0x1.555492p-2f, -0x1.22c3fp-3f, -0x1.30ec52p-4f, -0x1.fe4c62p-7f),
                       polynomial(t4, 1, 0x1.996f3ep-3f, 0x1.b2c8e8p-4f, 0x1.578708p-5f, 0x1.64598p-9f));
  else
    return multiplyAdd(t2, polynomial(t4, -0x1.4d5146p-2f, -0x1.64904p-5f),
                       polynomial(t4, 0x1.ffe28ap-1f, 0x1.3c9036p-3f));
}

template <Accuracy kAccuracy>
struct ArcTangent {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> y, Vec<float, N> x) const {
    constexpr float kLeast = 0x1p-149f;
    const auto width = abs(x), height = abs(y);
    const auto isFlat = height < max(width, kLeast);  // two zeros too
    const auto quotient = select(isFlat, height, -width) / max(select(isFlat, width, height), kLeast);
    const auto angle =
        multiplyAdd(quotient, arcTangentSeries<kAccuracy>(quotient), select(isFlat, 0, kPi / 2));
    return {inQuadrant(angle, y, x), haveAngle(y, x, 0x1p-125f)};
  }

  // Right to the last bit: the formula's angle, and in double how far it is off.
  ZepStatus finish(float y, float x, float& result) const {
    if (x != x || y != y) {
      result = y + x;
      return zepStsNoErr;
    }
    const bool isFarRight = __builtin_isinf(x), isFarUp = __builtin_isinf(y);
    if (isFarRight || isFarUp) x = __builtin_copysignf(isFarRight, x), y = __builtin_copysignf(isFarUp, y);
    const double angle = firstLane(operator()(Vec<float, 4>(y), Vec<float, 4>(x)).values);
    const double sine = zepsScalarSin_64f(angle), cosine = zepsScalarCos_64f(angle);
    const double off = (y * cosine - x * sine) / (x * cosine + y * sine);
    result = __builtin_copysignf(float(angle + off), y);
    return zepStsNoErr;
  }

 protected:
  // The angle of (|x|, |y|) becomes that of (x, y).
  template <int N>
  ZEP_INLINE static Vec<float, N> inQuadrant(Vec<float, N> angle, Vec<float, N> y, Vec<float, N> x) {
    const auto isLeft = ((x & -0.f) | 1) < 0;  // of -0 too
    return select(isLeft, kPi - angle, angle) | (y & -0.f);
  }
};

// The angle from the nearest of a few directions, whose tangents are 0, 1/2, 1, 2 and infinity, has a small
// tangent. It is calculated with what a float of it lacks.
template <>
struct ArcTangent<Accuracy::accurate> : ArcTangent<Accuracy::medium> {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> y, Vec<float, N> x) const {
    constexpr struct {
      float from, tangent, angle, angleRest;
    } kDirections[] = {{0.375f, 0.5f, 0x1.dac67p-2f, 0x1.586edp-28f},
                       {0.72f, 1, 0x1.921fbp-1f, 0x1.5110bp-23f},
                       {1.75f, 2, 0x1.1b6e2p0f, -0x1.b451p-22f}};
    const auto width = abs(x), height = abs(y);
    Vec<float, N> above = height, along = width, direction = 0, directionRest = 0;
    const auto turnTo = [&](auto isBeyond, auto newAbove, auto newAlong, float angle, float angleRest) {
      above = select(isBeyond, newAbove, above);
      along = select(isBeyond, newAlong, along);
      direction = select(isBeyond, angle, direction);
      directionRest = select(isBeyond, angleRest, directionRest);
    };
    for (const auto& d : kDirections) {
      const auto bound = width * d.from;
      turnTo(kVariant == 5 ? height > bound : height >= bound, height - width * d.tangent,
             width + height * d.tangent, d.angle, d.angleRest);
    }
    turnTo(height > width * 2.6875f, -width, height, 0x1.921fbp0f, 0x1.5110bp-22f);

    const auto exact = widen(above) / widen(along);
    const auto t = narrow(exact), lacking = directionRest + narrow(exact - widen(t)), t2 = t * t,
               t4 = t2 * t2;
    const auto series = t2 * multiplyAdd(multiplyAdd(t4, 0x1.5c2652p-4f, 0x1.995476p-3f), t2,
                                         multiplyAdd(t4, -0x1.1e9c9cp-3f, -0x1.5554d8p-2f));
    constexpr float kPiHead = 0x1.921fcp1f, kPiRest = -0x1.5777a6p-20f;
    const auto isLeft = x < 0;
    const auto angle = direction + (t + multiplyAdd(t, series, select(isLeft, -kPiRest, 0) + lacking));
    const auto values = select(isLeft, kPiHead - angle, angle) | (y & -0.f);
    const auto ofZeros = ArcTangent<Accuracy::medium>()(y, x).values;
    return {select((x == 0) | (y == 0), ofZeros, values), haveAngle(y, x, 0x1p-124f)};
  }
};

}  // namespace zep::ZEP_VARIANT
