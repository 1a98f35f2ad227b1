// Sine and cosine of vectors, in three accuracies.
#pragma once

#include "primitives/scalar_math.h"
#include "primitives/sine.h"
#include "vecmath/elements.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {

// For angles up to `limit`: multiples of pi are taken off, then the series is the sine of the rest.
template <class T, int kParts, int kTerms>
struct SineSeries {
  T pi[kParts];  // its parts: the first ones are short, so that products with them are exact
  OddSeries<T, kTerms> sine;
  float limit;
};

template <class T, Accuracy kAccuracy>
inline constexpr int kSineSeries = 0;
template <>
inline constexpr SineSeries<double, 2, 4> kSineSeries<float, Accuracy::accurate>{
    {0x1.921fb5444p1, 0x1.68c234c4c6629p-38},
    {1, {-0x1.55554bc836587p-3, 0x1.110ed3804ca96p-7, -0x1.9f6ffeea73463p-13, 0x1.5dbdf0e4c7deep-19}},
    10000};
template <>
inline constexpr SineSeries<float, 4, 4> kSineSeries<float, Accuracy::medium>{
    {0x1.92p1, 0x1.fb4p-11, 0x1.444p-23, 0x1.68c234p-38},
    {1, {-0x1.55554cp-3, 0x1.110eccp-7, -0x1.9f6ffep-13, 0x1.5dbdf0p-19}},
    10000};
template <>
inline constexpr SineSeries<float, 3, 2> kSineSeries<float, Accuracy::fast>{
    {0x1.92p1, 0x1.fb4p-11, 0x1.4442d2p-23}, {0x1.fff0f8p-1, {-0x1.53ce5ep-3, 0x1.f08a48p-8}}, 10000};
template <>
inline constexpr SineSeries<double, 4, 7> kSineSeries<double, Accuracy::medium>{
    {0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71},
    {1,
     {-0x1.55555555554a8p-3, 0x1.111111110a573p-7, -0x1.a01a019a659ddp-13, 0x1.71de3806add1ap-19,
      -0x1.ae6355aaa4a53p-26, 0x1.60e6bee01d83ep-33, -0x1.9f1517e9f65f0p-41}},
    0x1p23};
template <>
inline constexpr SineSeries<double, 3, 4> kSineSeries<double, Accuracy::fast>{
    {0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47},
    {1, {-0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, -0x1.9f67d9395d587p-13, 0x1.5d4567512bbd5p-19}},
    0x1p23};

// The cosine is the sine of |x| + pi / 2.
template <bool kCosine, class T, int N, class W, int kParts, int kTerms>
ZEP_INLINE Vec<T, N> sineBySeries(Vec<T, N> x, const SineSeries<W, kParts, kTerms>& series) {
  constexpr T kShifter = sizeof(T) == 4 ? 0x1.8p23 : 0x1.8p52;  // a sum with it is a whole number
  constexpr T kRight = kCosine ? 1.5707963267948966 : 0, kHalf = kCosine ? 0.5 : 0;
  const auto angle = abs(x) + kRight;
  const auto shifted = multiplyAdd(angle, T(0.3183098861837907), kShifter);
  const auto halfTurnsBack = convert<W>((kShifter - shifted) + kHalf);

  auto r = convert<W>(abs(x));
  for (W part : series.pi) r = multiplyAdd(halfTurnsBack, part, r);
  const auto sineOfRest = roundTo<T>(series.sine(r));

  using Bits = std::conditional_t<sizeof(T) == 4, u32, u64>;
  const auto signOfOdd = as<T>(as<Bits>(shifted) << (8 * sizeof(T) - 1));
  if constexpr (kCosine)
    return select(angle == kRight, 1, sineOfRest ^ signOfOdd);
  else
    return sineOfRest ^ signOfOdd ^ (x & T(-0.0));
}

template <Accuracy kAccuracy, bool kCosine>
struct SineOrCosine {
  template <class T, int N>
  ZEP_INLINE Result<Vec<T, N>> operator()(Vec<T, N> x) const {
    if constexpr (sizeof(T) == 8 && kAccuracy == Accuracy::accurate) {
      return {sineOrCosine<kCosine>(x), abs(x) < kSineLimit};
    } else {
      constexpr auto& kSeries = kSineSeries<T, kAccuracy>;
      return {sineBySeries<kCosine>(x, kSeries), abs(x) <= kSeries.limit};
    }
  }

  template <class T>
  ZepStatus finish(T x, T& result) const {
    const T zeroOrNan = x - x;
    result = zeroOrNan == 0 ? T(preciseSineOrCosine(x, kCosine)) : zeroOrNan;
    return __builtin_isinf(x) ? zepStsDomain : zepStsNoErr;
  }
};

}  // namespace zep::ZEP_VARIANT
