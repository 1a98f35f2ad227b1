// For sines and cosines that no export reaches: a turn is cut into steps, a table has the sine of each, and a
// short series adds the rest of the angle. It serves angles of any size.
#pragma once

#include "core/precise.h"
#include "primitives/scalar_math.h"
#include "unexported/vecmath/accuracy.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {

// The sine of an angle, and how fast it grows there: the cosine. Products with a power of two are exact.
template <class T>
struct Step {
  T sine, sineRest;
  T slopePower, slopeRest;  // the power of two nearest to the slope, and what it lacks
};

// ---- The table

// The nearest one by distance for doubles, and by ratio for floats.
template <class T>
constexpr T nearestPowerOfTwo(precise::Number x) {
  if (x == 0) return 0;
  if (x < 0) return -nearestPowerOfTwo<T>(-x);
  T power = 1;
  while (power > x) power /= 2;
  return x < power * (sizeof(T) == 8 ? 1.5 : 1.4142) ? power : 2 * power;
}

template <class T>
constexpr Step<T> stepOfTurn(int i, int steps) {
  const precise::Number sine = precise::sineOfTurn(i, steps), slope = precise::cosineOfTurn(i, steps);
  const T power = nearestPowerOfTwo<T>(slope);
  return {T(sine), T(sine - T(sine)), power, T(slope - power)};
}

template <class T>
struct StepTable {
  static constexpr int kCount = sizeof(T) == 4 ? 256 : 512;
  Step<T> rows[kCount];
  constexpr StepTable() : rows() {
    for (int i = 0; i < kCount; ++i) rows[i] = stepOfTurn<T>(i, kCount);
  }
};
template <class T>
inline constexpr StepTable<T> kSteps;

template <class T, class Numbers>
ZEP_INLINE auto stepsAt(Numbers numbers) {
  const auto field = [numbers](auto member) {
    return eachLane(numbers, [member](auto i) { return kSteps<T>.rows[i % kSteps<T>.kCount].*member; });
  };
  using S = Step<T>;
  return Step<decltype(field(&S::sine))>{field(&S::sine), field(&S::sineRest), field(&S::slopePower),
                                         field(&S::slopeRest)};
}

// The sine of the step's angle plus r + low.
template <class V>
ZEP_INLINE V sineBeyond(const Step<V>& step, V r, V low) {
  const V slope = step.slopeRest + step.slopePower, r2 = r * r;
  const V straight = multiplyAdd(r, step.slopePower, step.sine);
  const V head = multiplyAdd(r, step.slopeRest, straight);
  const V lost =
      multiplyAdd(r, step.slopePower, step.sine - straight) + multiplyAdd(r, step.slopeRest, straight - head);
  const V slopeAtEnd = multiplyAdd(-r, step.sine, slope);
  const V rest = multiplyAdd(low, slopeAtEnd, step.sineRest);
  if constexpr (sizeof(typename V::Lane) == 4) {
    const V sines = polynomial(r2, -0x1.555556p-3f, 0x1.1110b8p-7f) * r2 * r;
    const V cosines = polynomial(r2, -0.5f, 0x1.5554f8p-5f) * r2;
    return head + (multiplyAdd(cosines, step.sine, rest) + multiplyAdd(sines, slopeAtEnd, lost));
  } else {
    const V sines = polynomial(r2, -0x1.5555555554448p-3, 0x1.1110fabb3551cp-7) * r2 * r;
    const V cosines = polynomial(r2, -0.5, 0x1.5555555554ccfp-5, -0x1.6c16ab163b2d7p-10) * r2;
    return head + (multiplyAdd(cosines, step.sine, multiplyAdd(sines, slope, lost)) + rest);
  }
}

// ---- Angles of any size, one at a time

// Some steps of a turn, and the rest as two numbers.
template <class T>
struct Angle {
  int step;
  T rest, low;
};

// 2 pi * (turns + low)
template <class T>
Angle<T> inRadians(int step, T turns, T low) {
  constexpr bool kIsFloat = sizeof(T) == 4;
  constexpr T kTwoPi = 6.283185307179586;
  if constexpr (kFuses) {
    constexpr T kTwoPiRest = kIsFloat ? -0x1.777a5cp-23 : 0x1.1a62633145c07p-52;
    const T rest = turns * kTwoPi, lost = multiplyAdd(turns, kTwoPi, -rest);
    return {step, rest, multiplyAdd(low, kTwoPi, multiplyAdd(turns, kTwoPiRest, lost))};
  } else {
    // Halves, so that the product of the heads is exact
    constexpr T kHead = kIsFloat ? 0x1.922p2 : 0x1.921fb54p2;
    constexpr T kTail = kIsFloat ? -0x1.2aeef4p-16 : 0x1.10b4611a62633p-28;
    constexpr int kDigitsOfTail = kIsFloat ? 12 : 27;
    using Bits = std::conditional_t<kIsFloat, u32, u64>;
    const T head = __builtin_bit_cast(T, __builtin_bit_cast(Bits, turns) >> kDigitsOfTail << kDigitsOfTail);
    const T tail = turns - head, product = kHead * head;
    const T others = (kHead * tail + kTail * head) + (kTwoPi * low + kTail * tail), rest = others + product;
    return {step, rest, others + (product - rest)};
  }
}

// For finite x >= 1. `steps` of a turn is a power of two.
template <class T>
Angle<T> angleOf(T x, int steps) {
  constexpr bool kIsFloat = sizeof(T) == 4;
  using Fraction = std::conditional_t<kIsFloat, u64, unsigned __int128>;
  using Signed = std::conditional_t<kIsFloat, s64, __int128>;
  constexpr int kBits = 8 * sizeof(Fraction), kDigits = kIsFloat ? 23 : 52;
  constexpr T kUnit = kIsFloat ? 0x1p-64 : 0x1p-128;

  const auto fraction = Fraction(fractionOfTurn(x) >> (128 - kBits));
  // The nearest step, by the first digits alone; from the middle to an even one
  const u64 first = u64(fraction >> (kBits - kDigits)), width = (u64{1} << kDigits) / steps;
  const u64 step = (first + width / 2 - 1 + (first / width & 1)) / width;
  const auto rest = Signed(fraction - (Fraction(step * width) << (kBits - kDigits)));

  constexpr int kUnused = kBits - 2 * kDigits;
  const T turns = T(rest >> kUnused << kUnused);
  return inRadians(int(step), turns * kUnit, T(rest - Signed(turns)) * kUnit);
}

template <class T>
T sineOfLarge(T x, bool cosine) {
  using V = Vec<T, 16 / sizeof(T)>;
  using Numbers = Vec<std::conditional_t<sizeof(T) == 4, u32, u64>, V::kCount>;
  const int steps = kSteps<T>.kCount;
  const Angle<T> angle = angleOf(T(__builtin_fabs(x)), steps);
  const auto step = stepsAt<T>(Numbers(angle.step + (cosine ? steps / 4 : 0)));
  const T sine = firstLane(sineBeyond(step, V(angle.rest), V(angle.low)));
  return x < 0 && !cosine ? -sine : sine;
}

// ---- Vectors of doubles up to a limit. Whole steps are taken off in three parts; products with the first
// are exact, or fused.

inline constexpr double kStepsLimit = kVariant == 5 ? 0x1p24 : 0x1.000000e4db24cp16;

// The cosine is the sine a quarter turn further on.
template <bool kCosine, int N>
ZEP_INLINE Vec<double, N> sineBySteps(Vec<double, N> x) requires(kVariant < 5) {
  constexpr double kStep1 = 0x1.921fb544p-7, kStep2 = 0x1.0b4611a6p-41, kStep3 = 0x1.3198a2e037073p-76;
  constexpr double kStepsPerOne = 81.48733086305042, kShifter = 0x1.8p52;  // a sum with it is a whole number
  const auto shifted = multiplyAdd(x, kStepsPerOne, kShifter), back = kShifter - shifted;
  const auto first = multiplyAdd(back, kStep1, x), r = multiplyAdd(back, kStep2, first);
  const auto low = multiplyAdd(back, kStep3, multiplyAdd(back, kStep2, first - r));
  return sineBeyond(stepsAt<double>(as<u64>(shifted) + (kCosine ? 128 : 0)), r, low);
}

// Variant 5 takes steps of pi / 16, which need a longer series.
template <bool kCosine, int N>
ZEP_INLINE Vec<double, N> sineBySteps(Vec<double, N> x) requires(kVariant == 5) {
  constexpr double kStep1 = 0x1.921fb54442d18p-3, kStep2 = 0x1.1a62633p-57, kStep3 = 0x1.45c06e0e68948p-89;
  constexpr double kStepsPerOne = 5.092958178940651, kShifter = 0x1.8p52;
  const auto shifted = fma(x, kStepsPerOne, kShifter), back = kShifter - shifted;
  const auto first = fma(back, kStep1, x), second = fma(back, kStep2, first), r = fma(back, kStep3, second);
  const auto low = fma(back, kStep2, first - second) + fma(back, kStep3, second - r);

  const auto step = as<u64>(shifted) * 16;
  const auto here = stepsAt<double>(step + (kCosine ? 128 : 0)),
             ahead = stepsAt<double>(step + (kCosine ? 256 : 128));
  const auto sine = here.sine, slope = ahead.sine, r2 = r * r;
  const auto sines = polynomial(r2, -0x1.5555555555555p-3, 0x1.111111110e99dp-7, -0x1.a01a00ed01edep-13,
                                0x1.71c97d22a73ddp-19);
  const auto cosines = polynomial(r2, -0x1.ffffffffffffcp-2, 0x1.555555554e8d6p-5, -0x1.6c16c075d73f8p-10,
                                  0x1.9ffd7d9d749bcp-16);
  const auto head = fma(slope, r, sine), lost = fma(r, slope, sine - head);
  const auto rest = fma(ahead.sineRest, r, lost) + fma(fma(-sine, r, slope), low, here.sineRest);
  return head + fma(fma(sines, slope * r, sine * cosines), r2, rest);
}

}  // namespace zep::ZEP_VARIANT
