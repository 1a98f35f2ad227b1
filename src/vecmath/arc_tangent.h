// The angle of (x, y) for vectors of both, in three accuracies.
#pragma once

#include "vecmath/sine.h"

namespace zep::ZEP_VARIANT {

inline constexpr float kHalfTurn = 0x1.921fb6p1f, kQuarterTurn = 0x1.921fb6p0f;

// The angle of any one point. The quotient of the smaller by the larger number is at most 1, and its series
// in double converges after it is halved by a fixed angle.
inline float singleAngle(float y, float x) {
  if (x != x || y != y) return y + x;
  const double ay = magnitude(y), ax = magnitude(x);
  const bool isSteep = ay > ax;
  const double small = isSteep ? ax : ay, large = isSteep ? ay : ax;
  const double ratio = large == 0 ? 0 : small == large ? 1 : small / large;
  constexpr double kTangent = 0x1.a827999fcef32p-2;  // of pi / 8
  const double t = (ratio - kTangent) / (1 + ratio * kTangent), z = t * t;
  double series = 0;
  for (int k = 33; k >= 1; k -= 2) series = 1.0 / k - z * series;
  const double near = 0x1.921fb54442d18p-2 + t * series;
  // Small ratios lose digits on that way, and are nearly their own angle.
  const double cubed = ratio * ratio * ratio;
  double angle = ratio < 0x1p-10 ? ratio - cubed / 3 + cubed * ratio * ratio / 5 : near;
  if (isSteep) angle = 0x1.921fb54442d18p0 - angle;
  if (__builtin_signbit(x)) angle = 0x1.921fb54442d18p1 - angle;
  return timesSignOf(float(angle), y);
}

template <Accuracy kAccuracy>
struct Angle {
  ZEP_INLINE Result<float> operator()(float y, float x) const {
    const float ay = magnitude(y), ax = magnitude(x);
    const float angle = kAccuracy == Accuracy::high ? byIntervals(ay, ax, x) : byQuotient(ay, ax, x);
    // A zero operand has one of three angles.
    const float quarter = (ay + ax == 0) | (ay < ax) ? 0.0f : kQuarterTurn, onAxis = timesSignOf(quarter, x);
    const bool isOnAxis = ((ay == 0) | (ax == 0)) & (y == y) & (x == x);
    const float result = isOnAxis ? (__builtin_signbit(x) ? onAxis + kHalfTurn : onAxis) : angle;
    return {timesSignOf(result, y), Pattern<float>((isExtreme(ay) | isExtreme(ax)) & !isOnAxis)};
  }
  ZepStatus finish(float y, float x, float& value) const {
    value = singleAngle(y, x);
    return zepStsNoErr;
  }

 private:
  ZEP_INLINE static bool isExtreme(float size) {
    constexpr u32 kLeast = kAccuracy == Accuracy::high ? 0x01800000 : 0x01000000;
    return patternOf(size) - kLeast >= 0x7D000000 - kLeast;
  }

  // Five intervals, each with an angle in its middle; the quotient and the angles are sums of two floats.
  ZEP_INLINE static float byIntervals(float ay, float ax, float x) {
    constexpr float kBounds[] = {0.375f, 0.72f, 1.75f, 2.6875f}, kTangents[] = {0, 0.5f, 1, 2, 0};
    constexpr float kAngles[] = {0, 0.4636476f, 0.785398f, 1.1071491f, 1.570796f};
    constexpr float kAngleRests[] = {0, 5.012158e-09f, 1.5695821e-07f, -4.0635132e-07f, 3.1391642e-07f};
    const auto isBeyond = [=](int i) {
      return kVariant == 5 || i == 3 ? ay > kBounds[i] * ax : ay >= kBounds[i] * ax;
    };
    const int i = isBeyond(0) + isBeyond(1) + isBeyond(2) + isBeyond(3);
    const float n = i == 4 ? -ax : ay - kTangents[i] * ax, d = i == 4 ? ay : ax + kTangents[i] * ay;
    float t, rest;
    if constexpr (kFuses) {
      t = n / d;
      const float lacking = multiplyAdd(-d, t, n);
      rest = kVariant == 4 ? multiplyAdd(1 / d, lacking, kAngleRests[i]) : kAngleRests[i] + lacking * (1 / d);
    } else {
      const double quotient = double(n) / d;
      t = float(quotient);
      rest = kAngleRests[i] + float(quotient - t);
    }
    const float z = t * t, w = z * z;
    const float odd = multiplyAdd(0.08499748f, w, 0.19986813f),
                even = multiplyAdd(-0.13994715f, w, -0.33333147f);
    const float series = z * multiplyAdd(odd, z, even), halfTurnRest = x < 0 ? 1.2795157e-06f : 0.0f;
    const float angle = timesSignOf(kAngles[i] + (t + multiplyAdd(t, series, halfTurnRest + rest)), x);
    return x < 0 ? 3.141594f + angle : angle;
  }

  ZEP_INLINE static float byQuotient(float ay, float ax, float x) {
    const bool isFlat = ay < ax;
    const float t = (isFlat ? ay : -ax) / (isFlat ? ax : ay), z = t * t, w = z * z;
    float series;
    if constexpr (kAccuracy == Accuracy::medium)
      series = multiplyAdd(z, polynomial(w, -0.33333042f, -0.14197528f, -0.07444412f, -0.01557307f),
                           polynomial(w, 1.0f, 0.19991921f, 0.10614863f, 0.041934505f, 0.0027187318f));
    else
      series = multiplyAdd(z, multiplyAdd(-0.043525815f, w, -0.32550535f),
                           multiplyAdd(0.15457194f, w, 0.99977523f));
    const float angle = timesSignOf(multiplyAdd(t, series, isFlat ? 0.0f : kQuarterTurn), x);
    return x <= 0 ? angle + kHalfTurn : angle;
  }
};

}  // namespace zep::ZEP_VARIANT
