// Sine and cosine of vectors, which no export reaches, in three accuracies. Multiples of pi are taken off,
// and the sine of the rest is a series. Doubles that must be accurate, and large numbers, go by a table of
// steps.
#pragma once

#include "unexported/vecmath/fast_sine.h"
#include "unexported/vecmath/sine_steps.h"

namespace zep::ZEP_VARIANT {

// pi as a sum. Where products are rounded, the first parts are short, so that theirs are exact.
template <class T>
struct PartsOfPi {
  int count;
  T parts[4];
};

// first * r + sine[0] * r^3 + sine[1] * r^5 ...
template <class T, int kTerms>
struct SineSeries {
  PartsOfPi<T> pi;
  T first, sine[kTerms], cosine[kTerms];  // beginning with 0 if the cosine takes the sine's

  template <bool kCosine, int N>
  ZEP_INLINE Vec<T, N> sumOfTerms(Vec<T, N> r2) const {
    const T* terms = kCosine && cosine[0] != 0 ? cosine : sine;
    Vec<T, N> sum = terms[kTerms - 1];
    for (int i = kTerms - 2; i >= 0; --i) sum = multiplyAdd(sum, r2, terms[i]);
    return sum;
  }
};

template <class T, Accuracy kAccuracy>
inline constexpr int kSineSeries = 0;

template <>
inline constexpr SineSeries<double, 4> kSineSeries<float, Accuracy::accurate>{
    {2, {0x1.921fb5444p1, 0x1.68c234c4c6629p-38}},
    1,
    {-0x1.55554bc836587p-3, 0x1.110ed3804ca96p-7, -0x1.9f6ffeea73463p-13, 0x1.5dbdf0e4c7deep-19},
    {}};

template <>
inline constexpr SineSeries<float, 4> kSineSeries<float, Accuracy::medium>{
    kFuses ? PartsOfPi<float>{3, {0x1.921fb6p1, -0x1.777a5cp-24, -0x1.ee59dap-49}}
           : PartsOfPi<float>{4, {0x1.92p1, 0x1.fb4p-11, 0x1.444p-23, 0x1.68c234p-38}},
    1,
    {-0x1.55554cp-3, 0x1.110eccp-7, -0x1.9f6ffep-13, 0x1.5dbdf0p-19},
    {kFuses ? -0x1.55554cp-3f : 0, 0x1.110ec8p-7, -0x1.9f6d9ep-13, 0x1.5d866ap-19}};

template <>
inline constexpr SineSeries<float, 2> kSineSeries<float, Accuracy::fast>{
    kFuses ? PartsOfPi<float>{2, {0x1.921fb6p1, -0x1.777a5cp-24}}
           : PartsOfPi<float>{3, {0x1.92p1, 0x1.fb4p-11, 0x1.4442d2p-23}},
    0x1.fff0f8p-1,
    {-0x1.53ce5ep-3, 0x1.f08a48p-8},
    {-0x1.53ce7ep-3, 0x1.f08a48p-8}};

template <>
inline constexpr SineSeries<double, 7> kSineSeries<double, Accuracy::medium>{
    kFuses ? PartsOfPi<double>{3, {0x1.921fb54442d18p1, 0x1.1a62633145c06p-53, 0x1.c1cd129024e09p-106}}
           : PartsOfPi<double>{4, {0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71}},
    1,
    {-0x1.55555555554a8p-3, 0x1.111111110a573p-7, -0x1.a01a019a659ddp-13, 0x1.71de3806add1ap-19,
     -0x1.ae6355aaa4a53p-26, 0x1.60e6bee01d83ep-33, -0x1.9f1517e9f65f0p-41},
    {-0x1.55555555554a7p-3, 0x1.111111110a4a8p-7, -0x1.a01a019a5b87bp-13, 0x1.71de38030fea0p-19,
     -0x1.ae63546002231p-26, 0x1.60e6857a2f220p-33, -0x1.9f0d60811aac8p-41}};

template <>
inline constexpr SineSeries<double, 4> kSineSeries<double, Accuracy::fast>{
    kFuses ? PartsOfPi<double>{2, {0x1.921fb54442d18p1, 0x1.1a62633145c06p-53}}
           : PartsOfPi<double>{3, {0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47}},
    1,
    {-0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, -0x1.9f67d9395d587p-13, 0x1.5d4567512bbd5p-19},
    {}};

// From what a series is calculated in to what the elements are.
template <class T, class W, int N>
ZEP_INLINE Vec<T, N> narrowTo(Vec<W, N> v) {
  if constexpr (std::is_same_v<T, W>)
    return v;
  else
    return narrow(v);
}

// The cosine is the sine of pi / 2 + |x|, or for doubles of pi / 2 - |x|.
template <bool kCosine, class T, int N, class W, int kTerms>
ZEP_INLINE Result<Vec<T, N>> sineBySeries(Vec<T, N> x, const SineSeries<W, kTerms>& series) {
  constexpr bool kIsFloat = sizeof(T) == 4;
  constexpr T kShifter = kIsFloat ? 0x1.8p23 : 0x1.8p52;  // a sum with it is a whole number, in its low bits
  constexpr T kRight = 1.5707963267948966, kPerHalfTurn = 0.3183098861837907;
  const auto start = kCosine && !kIsFloat ? -abs(x) : abs(x), angle = kCosine ? start + kRight : start;
  const auto shifted = multiplyAdd(angle, kPerHalfTurn, kShifter);
  const auto halfTurnsBack = convert<W>((kShifter - shifted) + (kCosine ? T(0.5) : 0));

  auto r = convert<W>(start);
  for (int i = 0; i < series.pi.count; ++i) r = multiplyAdd(halfTurnsBack, series.pi.parts[i], r);
  const auto r2 = r * r, first = r * series.first;
  const auto terms = series.template sumOfTerms<kCosine>(r2);
  constexpr bool kCubesFirst = kCosine && std::is_same_v<T, W>;  // the order of products decides the last bit
  const auto sine = kCubesFirst ? multiplyAdd(terms, r2 * r, first) : multiplyAdd(terms * r2, r, first);

  using Bits = std::conditional_t<kIsFloat, u32, u64>;
  const auto signOfOdd = as<T>(as<Bits>(shifted) << (8 * sizeof(T) - 1));
  const auto values = narrowTo<T>(sine) ^ signOfOdd;
  if constexpr (kCosine)
    return {select(angle == kRight, 1, values), abs(kIsFloat ? x : angle) <= (kIsFloat ? 10000 : 0x1p23)};
  else
    return {values ^ (x & T(-0.0)), start <= (kIsFloat ? 10000 : 0x1p24)};
}

// In variant 5, doubles of medium accuracy: the cosine is the sine of (n + 1/2) pi - |x|, for the n half
// turns that are full.
template <bool kCosine, int N>
ZEP_INLINE Result<Vec<double, N>> sineByOwnSeries(Vec<double, N> x) {
  constexpr auto& kSeries = kSineSeries<double, Accuracy::medium>;
  constexpr double kShifter = 0x1.8p52, kPerHalfTurn = 0.3183098861837907;
  const auto angle = kCosine ? abs(x) : x;
  const auto shifted = fma(angle, kPerHalfTurn, kShifter), nearest = shifted - kShifter;
  const auto isBelow = fma(angle, kPerHalfTurn, -nearest) < 0;
  const auto halfTurns = kCosine ? nearest + select(isBelow, -0.5, 0.5) : nearest;

  const auto& pi = kSeries.pi.parts;
  const auto u = fma(-halfTurns, pi[1], fma(-halfTurns, pi[0], angle)), u2 = u * u,
             r = fma(-halfTurns, pi[2], u);
  const auto sine = fma(kSeries.template sumOfTerms<kCosine>(u2), u2 * r, r);
  const auto signOfOdd = as<double>(as<u64>(shifted) << 63);
  if constexpr (kCosine)
    return {select(angle < 0x1p-27, 1, sine ^ signOfOdd ^ select(isBelow, 0, -0.0)),
            nearest + select(isBelow, -1, 0) <= 8388606};
  else
    return {select(x == 0, x, sine ^ signOfOdd), abs(x) <= 0x1p24};
}

template <Accuracy kAccuracy, bool kCosine>
struct SineOrCosine {
  template <class T, int N>
  ZEP_INLINE Result<Vec<T, N>> operator()(Vec<T, N> x) const {
    constexpr bool kIsMedium = kAccuracy == Accuracy::medium;
    if constexpr (sizeof(T) == 8 && (kAccuracy == Accuracy::accurate || (kVariant == 0 && kIsMedium)))
      return {kCosine ? sineBySteps<kCosine>(x) : select(x == 0, x, sineBySteps<kCosine>(x)),
              abs(x) <= kStepsLimit};
    else if constexpr (sizeof(T) == 8 && kVariant == 5 && (kIsMedium || kCosine))
      return sineByOwnSeries<kCosine>(x);
    else
      return sineBySeries<kCosine>(x, kSineSeries<T, kAccuracy>);
  }

  // For what is beyond the limit
  template <class T>
  ZepStatus finish(T x, T& result) const {
    constexpr bool kIsFast = kAccuracy == Accuracy::fast && !(kVariant == 5 && kCosine);
    const T zeroOrNan = x - x;
    if (zeroOrNan != 0)
      result = zeroOrNan;
    else if constexpr (sizeof(T) == 8 && kIsFast)
      result = fastSineOfElement(x, kCosine);
    else
      result = sineOfLarge(x, kCosine);
    return __builtin_isinf(x) ? zepStsDomain : zepStsNoErr;
  }
};

}  // namespace zep::ZEP_VARIANT
