// Sine and cosine of doubles: the nearest value of a table, corrected by a short polynomial. The variants 4
// and 5, which multiply and add in one step, have their own table and formulas.
#pragma once

#include "core/math_tables.h"
#include "simd/operations.h"

namespace zep::ZEP_VARIANT {

// A field of the rows of a table.
template <class Row, int kRows, int N>
ZEP_INLINE Vec<double, N> lookUp(const Table<Row, kRows>& table, double Row::*field, Vec<u64, N> rows) {
  return eachLane(rows, [&table, field](u64 row) { return table[row].*field; });
}

// x is `steps` steps of the table and a rest r + low.
template <bool kCosine, class V>
ZEP_INLINE V sineOrCosineClassic(V x) {
  constexpr double kStepsPerOne = 10.185916357881302;  // 32 / pi
  constexpr double kStep1 = 0.09817477042088285, kStep2 = 3.798187816439979e-12,
                   kStep3 = 1.2639164054974691e-22;
  constexpr double kShifter = 0x1.8p52;  // a sum with it is a whole number, in its low bits

  const V shifted = x * kStepsPerOne + kShifter, steps = shifted - kShifter;
  const auto row = (as<u64>(shifted) + (kCosine ? 16 : 0)) & 63;
  const V sine = lookUp(kSplitAngles, &SplitAngle::sine, row);
  const V sineRest = lookUp(kSplitAngles, &SplitAngle::sineRest, row);
  const V cosinePower = lookUp(kSplitAngles, &SplitAngle::cosinePower, row);
  const V cosineRest = lookUp(kSplitAngles, &SplitAngle::cosineRest, row);
  const V cosine = cosineRest + cosinePower;

  const V first = x - steps * kStep1;
  const V r = first - steps * kStep2;
  const V low = ((first - r) - steps * kStep2) - steps * kStep3;

  const V r2 = r * r, r4 = r2 * r2;
  const V sines = (r2 * (1.0 / 120) + -1.0 / 6) + (first * r * (1.0 / 362880) + -1.0 / 5040) * r4;
  const V cosines = (r2 * (1.0 / 24) + -0.5) + (first * r * (1.0 / 40320) + -1.0 / 720) * r4;

  const V middle = cosinePower * r + sine;
  const V head = cosineRest * r + middle;
  V tail = low * (cosine - sine * r) + sineRest;
  tail += (sine - middle) + cosinePower * r;  // what the additions of the head have lost
  tail += (middle - head) + cosineRest * r;
  tail += cosine * (r * r2) * sines;
  tail += sine * r2 * cosines;
  return head + tail;
}

template <bool kCosine, class V>
ZEP_INLINE V sineOrCosineFused(V x) {
  constexpr double kPi1 = 3.141592653589793, kPi2 = 1.224646798818428e-16, kPi3 = 3.2892513872648515e-26;
  constexpr double kShifterTo64ths = 0x1.8p46;

  const V shifted = fma(x, 0.3183098861837907, kShifterTo64ths);  // by 1 / pi
  const V halfTurns = shifted - kShifterTo64ths;
  const auto row = as<u64>(shifted) & 127;
  const V cosine = lookUp(kFineAngles, &FineAngle::cosine, row);
  const V cosineRest = lookUp(kFineAngles, &FineAngle::cosineRest, row);
  const V sine = lookUp(kFineAngles, &FineAngle::sine, row);
  const V sineRest = lookUp(kFineAngles, &FineAngle::sineRest, row);

  const V first = fma(-halfTurns, kPi1, x), second = first - halfTurns * kPi2;
  const V r = second - halfTurns * kPi3;
  const V low = ((first - second) - halfTurns * kPi2) + ((second - r) - halfTurns * kPi3);

  const V r2 = r * r;
  const V sines = fma(fma(r2, -0.00019840937837243923, 0.008333333332083356), r2, -0.16666666666666652);
  const V cosines = fma(fma(r2, -0.001388859008578828, 0.0416666666554169), r2, -0.49999999999999867);
  if constexpr (kCosine) {
    const V head = fma(-r, sine, cosine), lost = fma(sine, r, head - cosine);
    const V tail = fma(-r, sineRest, fma(-low, fma(r, cosine, sine), cosineRest)) - lost;
    return fma(-r2, fma(r * sine, sines, -(cosine * cosines)), tail) + head;
  } else {
    const V head = fma(r, cosine, sine), lost = fma(cosine, r, sine - head);
    const V tail = fma(r, cosineRest, fma(low, fma(-sine, r, cosine), sineRest)) + lost;
    return fma(r2, fma(sine, cosines, (r * cosine) * sines), tail) + head;
  }
}

// Larger angles lose too much when they are reduced this way.
inline constexpr double kSineLimit = 90112;

template <bool kCosine, int N>
ZEP_INLINE Vec<double, N> sineOrCosine(Vec<double, N> x) {
  const auto result = [x] {
    if constexpr (kVariant >= 4)
      return sineOrCosineFused<kCosine>(x);
    else
      return sineOrCosineClassic<kCosine>(x);
  }();
  return kCosine ? result : select(x == 0, x, result);  // -0 too
}

}  // namespace zep::ZEP_VARIANT
