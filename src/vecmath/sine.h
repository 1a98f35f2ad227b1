// Sine and cosine of vectors, in three accuracies.
//
// Numbers of moderate size go one of two ways: to the nearest half turn and one polynomial, or to the nearest
// row of a table and two short ones. All others are reduced one by one, with as many bits of pi as it takes.
#pragma once

#include "vecmath/elements.h"
#include "vecmath/tables.h"

namespace zep::ZEP_VARIANT {

enum class Accuracy { fast, medium, high };
enum class Wave { sine, cosine };

// Where multiplyAdd rounds just once, the parts of pi below may have all their bits; elsewhere
// they are cut short, to keep the products with n exact.
inline constexpr bool kFuses = kVariant >= 4;

// Adding this rounds a double to a whole number, which then stands in the lowest bits.
inline constexpr double kDoubleShifter = 0x1.8p52;

// x - n * part - ... The parts of a constant are so short that the first products are exact.
template <class T>
ZEP_INLINE T withoutMultiples(T x, T n, auto... parts) {
  ((x = multiplyAdd(-n, T(parts), x)), ...);
  // The parts are taken in the order given, so the greatest has to come first: 22 - 7 * 3.14 is
  // 0.02, and less 7 * 0.0016 it is 0.0088, close to the true 0.00885. Each part supplies digits
  // that the step before it left out.
  return x;
}

// ---- By half turns: the sine of what is left of x is r + r^3 * terms(r^2)

template <class T, Accuracy, Wave>
struct SineSeries;

template <Wave kWave>
struct SineSeries<float, Accuracy::high, kWave> {
  using Number = double;
  static Number rest(Number x, Number n) {
    // The first part has 35 bits and n, counted in halves, at most 13 below the limit of 10000, so
    // their product fits the 53 bits of a double.
    return withoutMultiples(x, n, 0x1.921fb5444p1, 0x1.68c234c4c6629p-38);
  }
  static Number terms(Number z) {
    return polynomial(z, -0x1.55554bc836587p-3, 0x1.110ed3804ca96p-7, -0x1.9f6ffeea73463p-13,
                      0x1.5dbdf0e4c7deep-19);
  }
  static constexpr Number kSlope = 1;
};

template <Wave kWave>
struct SineSeries<float, Accuracy::medium, kWave> {
  using Number = float;
  static Number rest(Number x, Number n) {
    if (kFuses) return withoutMultiples(x, n, 0x1.921fb6p1, -0x1.777a5cp-24, -0x1.ee59dap-49);
    // The first parts have 8, 11 and 11 bits. With the 13 that n takes when counted in halves,
    // none of their products exceeds the 24 bits of a float.
    return withoutMultiples(x, n, 0x1.92p1, 0x1.fb4p-11, 0x1.444p-23, 0x1.68c234p-38);
  }
  static Number terms(Number z) {
    if (kFuses && kWave == Wave::cosine)
      return polynomial(z, -0x1.55554cp-3f, 0x1.110ec8p-7f, -0x1.9f6d9ep-13f, 0x1.5d866ap-19f);
    return polynomial(z, -0x1.55554cp-3f, 0x1.110eccp-7f, -0x1.9f6ffep-13f, 0x1.5dbdf0p-19f);
  }
  static constexpr Number kSlope = 1;
};

template <Wave kWave>
struct SineSeries<float, Accuracy::fast, kWave> {
  using Number = float;
  static Number rest(Number x, Number n) {
    if (kFuses) return withoutMultiples(x, n, 0x1.921fb6p1, -0x1.777a5cp-24);
    return withoutMultiples(x, n, 0x1.92p1, 0x1.fb4p-11, 0x1.4442d2p-23);
  }
  static Number terms(Number z) {
    return polynomial(z, kWave == Wave::cosine ? -0x1.53ce7ep-3f : -0x1.53ce5ep-3f, 0x1.f08a48p-8f);
  }
  // The slope at 0 is about 0.011 percent less than 1, so small angles come out short by as much:
  // 0.001 gives 0.000999885.
  static constexpr Number kSlope = 0x1.fff0f8p-1f;
};

template <Wave kWave>
struct SineSeries<double, Accuracy::medium, kWave> {
  using Number = double;
  static Number rest(Number x, Number n) {
    if (kFuses)
      return withoutMultiples(x, n, 0x1.921fb54442d18p1, 0x1.1a62633145c06p-53, 0x1.c1cd129024e09p-106);
    return withoutMultiples(x, n, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71);
  }
  static Number terms(Number z) {
    if (kWave == Wave::cosine)
      return polynomial(z, -0x1.55555555554a7p-3, 0x1.111111110a4a8p-7, -0x1.a01a019a5b87bp-13,
                        0x1.71de38030fea0p-19, -0x1.ae63546002231p-26, 0x1.60e6857a2f220p-33,
                        -0x1.9f0d60811aac8p-41);
    return polynomial(z, -0x1.55555555554a8p-3, 0x1.111111110a573p-7, -0x1.a01a019a659ddp-13,
                      0x1.71de3806add1ap-19, -0x1.ae6355aaa4a53p-26, 0x1.60e6bee01d83ep-33,
                      -0x1.9f1517e9f65f0p-41);
  }
  static constexpr Number kSlope = 1;
};

template <Wave kWave>
struct SineSeries<double, Accuracy::fast, kWave> {
  using Number = double;
  static Number rest(Number x, Number n) {
    if (kFuses) return withoutMultiples(x, n, 0x1.921fb54442d18p1, 0x1.1a62633145c06p-53);
    return withoutMultiples(x, n, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47);
  }
  static Number terms(Number z) {
    return polynomial(z, -0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, -0x1.9f67d9395d587p-13,
                      0x1.5d4567512bbd5p-19);
  }
  static constexpr Number kSlope = 1;
};

// The cosine is the sine a quarter turn further on (floats) or back (doubles).
template <class T, Accuracy kAccuracy, Wave kWave>
ZEP_INLINE T waveByHalfTurns(T x) {
  using Series = SineSeries<T, kAccuracy, kWave>;
  using Number = typename Series::Number;
  constexpr bool kIsCosine = kWave == Wave::cosine, kIsFloat = sizeof(T) == 4;
  constexpr T kQuarterTurn = T(1.5707963267948966), kShifter = kIsFloat ? 0x1.8p23 : kDoubleShifter;
  const T size = magnitude(x);
  const T angle = !kIsCosine ? size : kIsFloat ? size + kQuarterTurn : kQuarterTurn - size;
  const T shifted = multiplyAdd(angle, T(0x1.45f306dc9c883p-2), kShifter), n = shifted - kShifter;
  // These are the half turns to take from size itself, so the rounding of angle does not reach the
  // rest. For the float cosine of 3, angle is 4.571, n is 1 and the rest 3 - 0.5 * pi = 1.429; n
  // is odd, so the sine of -1.429, or -0.99, results. For doubles angle is -1.429, n is 0 and the
  // rest the same.
  const Number halfTurns = !kIsCosine ? n : kIsFloat ? n - T(0.5) : T(0.5) - n;
  // For the cosine of doubles the rest is size minus the quarter turn, the reverse of what angle
  // holds. Flipping the parity makes up for that sign.
  const Pattern<Number> isOdd = patternOf(shifted) ^ (kIsCosine && !kIsFloat);

  const Number r = negatedIfOdd(Series::rest(size, halfTurns), isOdd), z = r * r;
  const Number terms = Series::terms(z), head = Series::kSlope == 1 ? r : r * Series::kSlope;
  // The series worked on the magnitude; the sign of x is put back here, which also keeps -0.
  if constexpr (!kIsCosine) return timesSignOf(T(multiplyAdd(z * terms, r, head)), x);
  const T cosine =
      T(kAccuracy == Accuracy::high ? multiplyAdd(z * terms, r, head) : multiplyAdd(terms, r * z, head));
  // Here x is 0 or too small to change the quarter turn, so the cosine is exactly 1, which the
  // series might miss.
  return angle == kQuarterTurn ? T(1) : cosine;
}

// Variant 5 squares what is left of x before the last part of pi is gone from it.
template <Wave kWave>
ZEP_INLINE double waveByHalfTurns512(double x) {
  using Series = SineSeries<double, Accuracy::medium, kWave>;
  constexpr bool kIsCosine = kWave == Wave::cosine;
  constexpr double kPerHalfTurn = 0x1.45f306dc9c883p-2;
  const double angle = kIsCosine ? magnitude(x) : x;
  const double shifted = multiplyAdd(angle, kPerHalfTurn, kDoubleShifter);
  double n = shifted - kDoubleShifter;
  u64 isOdd = patternOf(shifted);
  if (kIsCosine) {
    // The cosine vanishes at odd multiples of pi / 2, so n becomes the whole part of angle / pi
    // plus 0.5. Where the rounding went up, the whole part is one less and the parity changes: for
    // 3, 0.955 is rounded to 1, n becomes 0.5 and the count even.
    const bool isAbove = multiplyAdd(angle, kPerHalfTurn, -n) < 0;
    n = (isAbove ? n - 1 : n) + 0.5;
    isOdd += isAbove;
  }
  const double nearly = withoutMultiples(angle, n, 0x1.921fb54442d18p1, 0x1.1a62633145c06p-53),
               z = nearly * nearly;
  const double rest = withoutMultiples(nearly, n, 0x1.c1cd129024e09p-106), r = kIsCosine ? -rest : rest;
  const double result = negatedIfOdd(multiplyAdd(Series::terms(z), r * z, r), isOdd);
  // For -0 the series term is +0, and the sum of the two would lose the sign, so x itself is
  // returned.
  return kIsCosine ? (angle < 0x1p-27 ? 1 : result) : x == 0 ? x : result;
}

// ---- By a table

// The value that belongs to r + low beyond a step.
template <class T>
ZEP_INLINE T valueNear(const TurnStep<T>& step, T r, T low) {
  const T z = r * r, slope = step.slopeRest + step.slopePower;
  // With value S and slope C the result is S + C * r + S * (cos r - 1) + C * (sin r - r) + low *
  // (C - S * r). The first two terms make up head, and what its rounding drops is kept in lost.
  // The small terms are summed among themselves before head is added.
  const T middle = multiplyAdd(r, step.slopePower, step.value), head = multiplyAdd(r, step.slopeRest, middle);
  T lost;  // by the two additions
  if constexpr (kFuses)
    lost =
        multiplyAdd(r, step.slopePower, step.value - middle) + multiplyAdd(r, step.slopeRest, middle - head);
  else
    lost = (r * step.slopePower + (step.value - middle)) + (r * step.slopeRest + (middle - head));
  const T slopeThere = multiplyAdd(-r, step.value, slope);
  if constexpr (sizeof(T) == 4) {
    const T sines = (polynomial(z, -0x1.555556p-3f, 0x1.1110b8p-7f) * z) * r;
    const T cosines = z * polynomial(z, -0.5f, 0x1.5554f8p-5f);
    return head + (multiplyAdd(cosines, step.value, multiplyAdd(low, slopeThere, step.valueRest)) +
                   multiplyAdd(sines, slopeThere, lost));
  } else {
    const T sines = (polynomial(z, -0x1.5555555554448p-3, 0x1.1110fabb3551cp-7) * z) * r;
    const T cosines = z * polynomial(z, -0.5, 0x1.5555555554ccfp-5, -0x1.6c16ab163b2d7p-10);
    return head + (multiplyAdd(cosines, step.value, multiplyAdd(sines, slope, lost)) +
                   multiplyAdd(low, slopeThere, step.valueRest));
  }
}

template <Wave kWave>
ZEP_INLINE double waveByTable(double x) {
  constexpr bool kIsCosine = kWave == Wave::cosine;
  // The last bit of kStep1 is worth 2^-37, so n * kStep1, which is close to the angle, fits 53
  // bits up to about 2^16, the limit for this way.
  constexpr double kStep1 = 0x1.921fb544p-7, kStep2 = 0x1.0b4611a6p-41, kStep3 = 0x1.3198a2e037073p-76;
  const double angle = kIsCosine ? x : magnitude(x);
  // A turn has 512 steps. For x = 1, 81.49 is rounded to n = 81, and r is 1 - 81 * pi / 256 =
  // 0.00598. The sine takes row 81 and the cosine row 81 + 128 = 209, a quarter turn further on.
  const double shifted = multiplyAdd(angle, 0x1.45f306dc9c883p6, kDoubleShifter),
               n = shifted - kDoubleShifter;
  const double first = withoutMultiples(angle, n, kStep1), r = withoutMultiples(first, n, kStep2);
  // This is what rounding took from r, less the third part of the step.
  const double low = withoutMultiples(first - r, n, kStep2, kStep3);
  const double value = valueNear(kTurn512[(patternOf(shifted) + (kIsCosine ? 128 : 0)) & 511], r, low);
  return kIsCosine ? value : timesSignOf(value, x);
}

// Variant 5 takes sixteen steps of half a turn, and longer polynomials.
template <Wave kWave>
ZEP_INLINE double waveByTable512(double x) {
  constexpr double kStep1 = 0x1.921fb54442d18p-3, kStep2 = 0x1.1a62633p-57, kStep3 = 0x1.45c06e0e68948p-89;
  const double shifted = multiplyAdd(x, 0x1.45f306dc9c883p2, kDoubleShifter), n = shifted - kDoubleShifter;
  const double first = withoutMultiples(x, n, kStep1), second = withoutMultiples(first, n, kStep2);
  const double lost = multiplyAdd(-kStep2, n, first - second);
  const double r = withoutMultiples(second, n, kStep3), z = r * r;
  const double low = lost - multiplyAdd(n, kStep3, r - second);
  const double sines = polynomial(z, -0x1.5555555555555p-3, 0x1.111111110e99dp-7, -0x1.a01a00ed01edep-13,
                                  0x1.71c97d22a73ddp-19);
  const double cosines = polynomial(z, -0x1.ffffffffffffcp-2, 0x1.555555554e8d6p-5, -0x1.6c16c075d73f8p-10,
                                    0x1.9ffd7d9d749bcp-16);

  // The low four bits pick the step within a half turn, in every fourth row of the table, and the
  // bits above them count the half turns. For x = 4, n is 20: step 4, row 16, and one half turn,
  // which negates the result.
  const FineAngle& angle = kFineAngles[(patternOf(shifted) & 15) * 4];
  const double S = angle.sine, C = angle.cosine;
  u64 isOdd = patternOf(shifted) >> 4;
  if constexpr (kWave == Wave::sine) {
    isOdd ^= patternOf(x) == kSignBit<double>;  // -0 stays what it is
    const double head = multiplyAdd(C, r, S), rest = multiplyAdd(r, C, -(head - S));
    const double tail =
        multiplyAdd(angle.cosineRest, r, rest) + multiplyAdd(multiplyAdd(-S, r, C), low, angle.sineRest);
    return negatedIfOdd(head + multiplyAdd(multiplyAdd(sines, C * r, S * cosines), z, tail), isOdd);
  } else {
    const double head = multiplyAdd(-S, r, C), rest = multiplyAdd(r, S, -(C - head));
    const double tail =
        multiplyAdd(-multiplyAdd(C, r, S), low, angle.cosineRest) - multiplyAdd(angle.sineRest, r, rest);
    return negatedIfOdd(head + multiplyAdd(multiplyAdd(-sines, S * r, C * cosines), z, tail), isOdd);
  }
}

// ---- Any finite number

template <class T, Wave kWave>
T waveOfLarge(T x) {
  constexpr bool kIsFloat = sizeof(T) == 4;
  constexpr int kFraction = kIsFloat ? 23 : 52, kBias = kIsFloat ? 127 : 1023, kSteps = kIsFloat ? 256 : 512;
  constexpr Pattern<T> kOne = Pattern<T>{1} << kFraction;
  const Pattern<T> bits = patternOf(magnitude(x));
  // With its leading one put back, the fraction is a whole number, and x is that number times
  // 2^exponent: 2^14 as a float is 2^23 * 2^-9.
  const int exponent = int(bits >> kFraction) - kBias - kFraction;
  const auto turn = fractionOfTurn((bits & (kOne - 1)) | kOne, exponent);

  // Its first 128 bits as the sum of a table step and three numbers, each shorter than the one before.
  const auto digits = [&](int first, int count) { return T(u64(turn << first >> (128 - count))); };
  constexpr T kUnit = 1 / T(kOne), kShifter = kIsFloat ? 0x1.8p15 : 0x1.8p43;
  const T sign = kWave == Wave::sine && !kIsFloat ? T(1) : timesSignOf(T(1), x);
  // The 1 is a whole turn, which the mask on step removes again; with it the first digits fit the
  // fraction field exactly. A turn of 0.3 gives 1.3, which for floats is 332.8 steps, rounded to
  // 333. Then first is 1.3 - 333 / 256 = -0.00078, and the row is 333 - 256 = 77.
  const T start = sign * (1 + digits(0, kFraction) * kUnit), shifted = start + kShifter;
  const T first = start - (shifted - kShifter), second = sign * digits(kFraction, kFraction) * kUnit * kUnit;
  // Doubles thus use 52 + 52 + 24 = 128 bits of the turn, floats 23 + 23 + 18 = 64.
  const int left = kIsFloat ? 18 : 24;
  const T third = sign * digits(2 * kFraction, left) * (kUnit * kUnit / T(u64{1} << left));
  const T sum = first + second, sumRest = third + (second + (first - sum));

  constexpr T kTurn = T(0x1.921fb54442d18p2);
  T r, low;
  if constexpr (kFuses) {
    constexpr T kTurnRest = kIsFloat ? -0x1.777a5cp-23 : 0x1.1a62633145c07p-52;
    r = sum * kTurn;
    low = multiplyAdd(sumRest, kTurn, multiplyAdd(sum, kTurnRest, multiplyAdd(sum, kTurn, -r)));
  } else {  // products of halves are exact
    constexpr T kHigh = kIsFloat ? 0x1.922p2 : 0x1.921fb54p2,
                kLow = kIsFloat ? -0x1.2aeef4p-16 : 0x1.10b4611a62633p-28;
    // 12 bits of kHigh by 12 of high make the 24 of a float, and 27 by 26 make the 53 of a double.
    constexpr int kHalf = kIsFloat ? 12 : 27;
    const T high = numberOf<T>(patternOf(sum) >> kHalf << kHalf), rest = sum - high;
    const T others = (kHigh * rest + kLow * high) + (kTurn * sumRest + kLow * rest);
    r = others + kHigh * high;
    low = others + (kHigh * high - r);
  }
  const int step = int(patternOf(shifted) + (kWave == Wave::cosine ? kSteps / 4 : 0)) & (kSteps - 1);
  if constexpr (kIsFloat)
    return valueNear(kTurn256[step], r, low);
  else
    return kWave == Wave::cosine ? valueNear(kTurn512[step], r, low)
                                 : timesSignOf(valueNear(kTurn512[step], r, low), x);
}

// ---- Large numbers for the fast sine and cosine, which may differ from the others in the last bit

struct SplitDouble {
  double high, low;

  // Moves into low what the sum rounds off. That is sure to be exact only while high is not
  // smaller in size than x. Adding 2^-60 to 1 leaves high at 1 and puts 2^-60 into low.
  void add(double x) {
    const double sum = high + x;
    low += (high - sum) + x;
    high = sum;
  }
};

// x = n * pi / 2 + rest, for |x| from 2^23 on.
struct QuarterTurns {
  int n;
  SplitDouble rest;
};

// By multiples of pi / 4 in five parts.
inline QuarterTurns quarterTurnsOfLarge(double x) {
  const s64 n = s64(x * 0x1.45f306dc9c883p0);
  // n counts eighths of a turn, and an odd one is raised to the next even one, so that whole
  // quarter turns are taken off: 5 becomes 6, which is (5 + 1) >> 1 = 3 quarters. The rest stays
  // within about pi / 4 on either side.
  const double multiple = double(n + (n & 1));
  SplitDouble rest{withoutMultiples(x, multiple, 0x1.921fap-1), 0};
  // Below 2^30 the multiple takes at most 31 bits and this part 21, so the product is exact. The
  // first two parts together exceed pi / 4, which is why the next two are added back.
  rest.add(-(multiple * 0x1.54443p-21));
  rest.add(multiple * 0x1.73dcap-44);
  const double sum = rest.high + rest.low;
  rest = {sum, (rest.high - sum) + rest.low};
  rest.add(multiple * 0x1.3b39ap-64);
  constexpr double kLast = 0x1.45c06e0e68948p-87;
  const double low = kVariant == 4 ? multiplyAdd(-multiple, kLast, rest.low) : rest.low - multiple * kLast;
  const double result = rest.high + low;
  return {int((n + 1) >> 1), {result, (rest.high - result) + low}};
}

// By the digits of 4 / pi that matter, 25 bits at a time. x comes in two halves, so that all products are
// exact.
inline QuarterTurns quarterTurnsOfHuge(double x) {
  // The scale keeps the parts in the normal range. For the greatest doubles the last group is 47,
  // with a unit of 2^(201 - 1175) = 2^-974; without the scale it would be 2^-1174, which no double
  // can hold.
  constexpr double kScale = 0x1p200;
  const int exponent = int(patternOf(x) >> 52), firstDigits = (exponent - 1053) / 25;
  const int wholeBits = 38 - (exponent - 1052 - 25 * firstDigits);
  const double scaled = x / kScale, high = numberOf<double>(patternOf(scaled) >> 27 << 27);
  double highs[9], lows[9];
  for (int i = 0; i < 9; ++i) {
    const int group = firstDigits + i;
    const double digits = group < 1 ? 0 : double(bitsOfTurnFrom(25 * group - 23) >> 39);
    const double part = digits * numberOf<double>(u64(1023 + 201 - 25 * group) << 52);
    // high has 26 bits, the other half at most 27 and the digits 25, so the products need no more
    // than 52.
    highs[i] = high * part;
    lows[i] = (scaled - high) * part;
  }

  // highs[0] is left out, because it is a multiple of 64 eighths of a turn and so changes nothing.
  SplitDouble sum{lows[0], 0};
  sum.add(highs[1]);
  sum.high -= numberOf<double>(patternOf(sum.high + sum.low) >> wholeBits << wholeBits);  // whole turns
  sum.add(lows[1]);
  sum.add(highs[2]);
  const s64 n = s64(highs[3] + (lows[2] + (sum.high + sum.low)));
  sum.high -= double(n);
  const double joined = sum.high + sum.low;
  sum = {joined - double(n & 1), (sum.high - joined) + sum.low};
  // lows[2] and highs[3] have only helped to find n so far. They join the sum now that the whole
  // turns and n are gone from it, so that their low digits are kept.
  for (const double next :
       {lows[2], highs[3], lows[3], highs[4], lows[4], highs[5], lows[5] + highs[6], lows[6] + highs[7]})
    sum.add(next);

  constexpr double kQuarterOfPi = 0x1.921fb4p-1, kItsRest = 0x1.4442d18469899p-25;
  const double last = lows[7] + highs[8], all = sum.high + last, large = all * 0x1.8p26;
  // head keeps about 26 leading bits, which makes its product with the 23 bits of kQuarterOfPi
  // exact. What it leaves out goes to tail and returns through more.
  const double head = (all + large) - large, tail = ((sum.high - head) + last) + sum.low;
  const double product = head * kQuarterOfPi, correction = (tail + head) * kItsRest;
  const double more =
      kVariant == 4 ? multiplyAdd(tail, kQuarterOfPi, correction) : tail * kQuarterOfPi + correction;
  const double result = product + more;
  return {int((n + 1) >> 1), {result, (product - result) + more}};
}

inline QuarterTurns quarterTurns(double x) {
  const double size = magnitude(x);
  const QuarterTurns turns = size < 0x1p30 ? quarterTurnsOfLarge(size) : quarterTurnsOfHuge(size);
  if (x > 0) return {turns.n & 3, turns.rest};
  return {-turns.n & 3, {-turns.rest.high, -turns.rest.low}};
}

template <Wave kWave>
double fastWaveOfLarge(double x) {
  constexpr bool kFusesHere = kVariant == 4;  // but not variant 5
  const auto madd = [](double a, double b, double c) {
    return kFusesHere ? multiplyAdd(a, b, c) : a * b + c;
  };
  const auto [quarters, angle] = quarterTurns(x);
  constexpr double kStep1 = 0x1.921fb544p-4, kStep2 = 0x1.0b4611a6p-38, kStep3 = 0x1.3198a2e037073p-73;
  const double n = madd(angle.high, 0x1.45f306dc9c883p3, kDoubleShifter) - kDoubleShifter;
  const double first = angle.high - n * kStep1, second = n * kStep2, r = first - second, z = r * r;
  const double low = kVariant == 4   ? madd(-n, kStep3, (first - r) - second) + angle.low
                     : kVariant == 5 ? (((first - r) - second) - n * kStep3) + angle.low
                                     : (((angle.low - second) - n * kStep3) - r) + first;
  const double sines = (madd(madd(madd(1.0 / 362880, z, -1.0 / 5040), z, 1.0 / 120), z, -1.0 / 6) * z) * r;
  const double cosines = madd(madd(madd(1.0 / 40320, z, -1.0 / 720), z, 1.0 / 24), z, -0.5) * z;

  // A quarter turn is 16 of the 64 steps, and n lies from -8 to 8, as the angle is within about pi
  // / 4. With 3 quarters and n = -5 the sine takes row 48 - 5 = 43 and the cosine row 59.
  const auto& step = kTurn64[(16 * quarters + int(n) + (kWave == Wave::cosine ? 16 : 0)) & 63];
  const double slope = step.slopeRest + step.slopePower;
  const double byPower = r * step.slopePower, byRest = r * step.slopeRest;
  const double middle = byPower + step.value, head = byRest + middle;
  if (kVariant >= 4) {
    double tail = madd(low, madd(-r, step.value, slope), step.valueRest);
    tail += byPower + (step.value - middle);
    tail += byRest + (middle - head);
    return head + madd(cosines, step.value, madd(sines, slope, tail));
  }
  double change = ((sines * slope + cosines * step.value) + byPower) + byRest;
  // Adding and then subtracting middle, and head after it, cuts change to the digits that each sum
  // can hold. The order decides the last bits of the result, so these lines must not be simplified
  // as algebra would allow.
  change = (change + middle) - middle;
  change = (change + head) - head;
  return ((change + low * (slope - r * step.value)) + step.valueRest) + step.value;
}

// ---- The kernels

template <class T, Accuracy kAccuracy, Wave kWave>
struct SineOrCosine {
  static constexpr bool kIsFloat = sizeof(T) == 4, kIsCosine = kWave == Wave::cosine;

  ZEP_INLINE Result<T> operator()(T x) const {
    const bool isModerate = sizeForLimit(x) <= kLimit;
    return {moderate(x), Pattern<T>(!isModerate)};
  }

  ZepStatus finish(T x, T& value) const {
    if (x - x != 0) {
      value = x - x;  // not a number, for an infinity or for what was none before
      // x == x tells an infinity, which is a domain error, from a NaN, which passes without one.
      return x == x ? zepStsDomain : zepStsNoErr;
    }
    if constexpr (!kIsFloat && kAccuracy == Accuracy::fast)
      value = fastWaveOfLarge<kWave>(x);
    else
      value = waveOfLarge<T, kWave>(x);
    return zepStsNoErr;
  }

 private:
  static constexpr T kLimit = kIsFloat                      ? 10000
                              : kAccuracy == Accuracy::high ? (kVariant == 5 ? 0x1p24 : 0x1.00000e4db24cp16)
                              : kIsCosine                   ? 0x1p23
                                                            : 0x1p24;

  ZEP_INLINE static T sizeForLimit(T x) {
    if constexpr (kIsFloat || !kIsCosine || kAccuracy == Accuracy::high) return magnitude(x);
    // Here the limit applies to half turns instead of the size: floor(|x| / pi) + 2 may reach
    // 2^23, which lets |x| go up to about 26 million.
    if constexpr (kVariant == 5 && kAccuracy == Accuracy::medium)
      return __builtin_floor(magnitude(x) * 0x1.45f306dc9c883p-2) + 2;
    // The other cosines of doubles are measured by their distance from a quarter turn, the angle
    // whose half turns waveByHalfTurns() counts.
    return magnitude(1.5707963267948966 - magnitude(x));
  }
  ZEP_INLINE static T moderate(T x) {
    if constexpr (!kIsFloat && kAccuracy == Accuracy::high)
      return kVariant == 5 ? waveByTable512<kWave>(x) : waveByTable<kWave>(x);
    else if constexpr (!kIsFloat && kAccuracy == Accuracy::medium && kVariant == 5)
      return waveByHalfTurns512<kWave>(x);
    else
      return waveByHalfTurns<T, kAccuracy, kWave>(x);
  }
};

}  // namespace zep::ZEP_VARIANT
