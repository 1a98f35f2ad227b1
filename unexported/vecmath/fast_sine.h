// For sines and cosines that no export reaches: doubles beyond the limit of the fast series, one at a time.
// They are right to a few units in the last place.
#pragma once

#include "core/math_tables.h"
#include "unexported/vecmath/sine_steps.h"

namespace zep::ZEP_VARIANT {

// Variant 4 alone rounds once here.
inline double fastMultiplyAdd(double a, double b, double c) {
  return kVariant == 4 ? __builtin_fma(a, b, c) : a * b + c;
}

inline double fastPolynomial(double x, double a, double b, double c, double d) {
  return fastMultiplyAdd(fastMultiplyAdd(fastMultiplyAdd(d, x, c), x, b), x, a);
}

// The sine of the row's angle plus r + low.
inline double fastSineBeyond(const SplitAngle& row, double r, double low) {
  const double slope = row.cosineRest + row.cosinePower, r2 = r * r;
  const double slopeAtEnd = fastMultiplyAdd(-r, row.sine, slope);
  const double sines = fastPolynomial(r2, -1.0 / 6, 1.0 / 120, -1.0 / 5040, 1.0 / 362880) * r2 * r;
  const double cosines = fastPolynomial(r2, -1.0 / 2, 1.0 / 24, -1.0 / 720, 1.0 / 40320) * r2;
  const double part1 = r * row.cosinePower, part2 = r * row.cosineRest;
  const double straight = part1 + row.sine, head = part2 + straight;
  if constexpr (kFuses) {
    double rest = fastMultiplyAdd(low, slopeAtEnd, row.sineRest);
    rest = (rest + (part1 + (row.sine - straight))) + (part2 + (straight - head));
    return head + fastMultiplyAdd(cosines, row.sine, fastMultiplyAdd(sines, slope, rest));
  } else {
    double sum = ((sines * slope + cosines * row.sine) + part1) + part2;
    sum = (sum + straight) - straight;  // rounded as the larger numbers are
    sum = (sum + head) - head;
    return ((sum + low * slopeAtEnd) + row.sineRest) + row.sine;
  }
}

// For finite x, but not 0.
inline double fastSineOfElement(double x, bool cosine) {
  const double size = __builtin_fabs(x);
  const Angle<double> angle = size < 0x1p17 ? Angle<double>{0, size, 0} : angleOf(size, 4);
  const double all = angle.rest + angle.low, lacking = (angle.rest - all) + angle.low;

  constexpr double kStep1 = 0x1.921fb544p-4, kStep2 = 0x1.0b4611a6p-38, kStep3 = 0x1.3198a2e037073p-73;
  constexpr double kStepsPerOne = 10.185916357881302, kShifter = 0x1.8p52;  // pi / 32
  const double steps = fastMultiplyAdd(all, kStepsPerOne, kShifter) - kShifter;
  const double first = all - steps * kStep1, second = steps * kStep2, r = first - second;
  const double low = kFuses ? (((first - r) - second) - steps * kStep3) + lacking
                            : (((lacking - second) - steps * kStep3) - r) + first;

  const double sine = fastSineBeyond(kSplitAngles[(16 * (angle.step + cosine) + s64(steps)) & 63], r, low);
  return x < 0 && !cosine ? -sine : sine;
}

}  // namespace zep::ZEP_VARIANT
