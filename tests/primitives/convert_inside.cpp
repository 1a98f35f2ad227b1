// Conversions of every type and layout, which no export offers.
#include "primitives/convert.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "support/pictures.h"
#include "unexported/image/channels.h"

namespace zep::ZEP_VARIANT {
namespace {

// Finds the result in double, which holds the limits of these integer types exactly. 2.5 becomes 2
// toward zero, 2 to nearest (ties go to even) and 3 away; -2.5 becomes -2, -2 and -3.
template <class D>
double expectedOf(double x, Round how, NanBecomes nan) {
  const double least = std::numeric_limits<D>::min(), greatest = std::numeric_limits<D>::max();
  // NaN has to leave here: it compares false with both limits, so the clamp below would hand it
  // on.
  if (x != x) return nan == NanBecomes::zero ? 0 : greatest;
  const double whole = std::trunc(x);  // std::round() is not exact in every C library
  // For an infinity x - whole is NaN and the comparison false, so the infinity itself reaches the
  // clamp and becomes a limit.
  const double integer = how == Round::towardZero     ? whole
                         : how == Round::toNearest    ? std::nearbyint(x)
                         : std::abs(x - whole) >= 0.5 ? whole + std::copysign(1, x)
                                                      : whole;
  return std::clamp(integer, least, greatest);
}

// Around every limit, and around the halves.
template <class F>
std::vector<F> testNumbers() {
  // The 17 numbers below come with their neighbours on both sides, which makes 56 with these five
  // and 111 with the negatives. As floats some coincide: 2147483647.5 is already 2147483648 there,
  // and the difference matters for double alone.
  std::vector<F> numbers = {0, F(INFINITY), F(NAN), F(1e10), F(1e30)};
  for (const double x : {0.5, 1.5, 2.5, 127.0, 127.5, 128.5, 255.5, 32767.5, 32768.5, 65535.5, 8388607.5,
                         8388609.0, 2147483520.0, 2147483647.5, 2147483648.0, 2147483648.5, 4294967296.0})
    for (const F near : {std::nextafter(F(x), F(0)), F(x), std::nextafter(F(x), F(INFINITY))})
      numbers.push_back(near);
  // The count is taken before the loop, which appends to the same vector; with numbers.size() as
  // its limit it would negate its own results without end.
  const std::size_t n = numbers.size();
  for (std::size_t i = 0; i < n; ++i)
    if (numbers[i] == numbers[i]) numbers.push_back(-numbers[i]);
  return numbers;
}

template <class F, class D, Round kRound, NanBecomes kNan>
void testRounding() {
  std::vector<F> source = testNumbers<F>();
  const int n = int(source.size());
  std::vector<D> result(n);
  // A step of 0 will do because the image has a single row.
  mapImage(
      {n, 1}, [](auto x) { return roundTo<D, kRound, kNan>(x); }, Image<D>{result.data(), 0},
      Image<const F>{source.data(), 0});
  for (int i = 0; i < n; ++i)
    EXPECT_EQ(result[i], expectedOf<D>(source[i], kRound, kNan))
        << source[i] << " to " << sizeof(D) << " bytes from " << sizeof(F) << ", rounding " << int(kRound);
}

// Rounding and treatment of NaN are template arguments, so the six combinations are written out
// instead of looped over.
template <class F, class D>
void testRoundings() {
  testRounding<F, D, Round::towardZero, NanBecomes::zero>();
  testRounding<F, D, Round::toNearest, NanBecomes::zero>();
  testRounding<F, D, Round::away, NanBecomes::zero>();
  testRounding<F, D, Round::towardZero, NanBecomes::greatest>();
  testRounding<F, D, Round::toNearest, NanBecomes::greatest>();
  testRounding<F, D, Round::away, NanBecomes::greatest>();
}

TEST(ConvertInside, RoundsToEveryInteger) {
  testRoundings<float, s8>();
  testRoundings<float, u8>();
  testRoundings<float, s16>();
  testRoundings<float, u16>();
  testRoundings<float, s32>();
  testRoundings<double, s32>();
}

// Checks that mapThreeOfFour converts three numbers of a pixel and leaves the fourth of the
// destination alone, for widths that leave various remainders after whole vectors.
template <class S, class D, class F>
void testThreeOfFour(F f) {
  Numbers numbers;
  for (int width = 1; width <= 40; ++width) {
    Picture<S> source(4 * width, 2);
    Picture<D> result(4 * width, 2, width % 7), expected(4 * width, 2, width % 7);
    source.draw(numbers);
    // The destination starts with random numbers, and `expected` takes its fourth channel from
    // them. Both must happen before mapThreeOfFour overwrites `result`.
    result.draw(numbers);
    expected.draw([&](int x, int y) {
      if (x % 4 == 3) return result.get(x, y);
      // The function f works on vectors of 64 numbers, so the one of interest goes first, zeros
      // fill the rest, and the first result alone is used.
      S pixels[64] = {source.get(x, y)};
      D converted[64];
      store(converted, f(load<64>(pixels)));
      return converted[0];
    });
    mapThreeOfFour({width, 2}, f, Image<D>{result.data(), result.step},
                   Image<const S>{source.data(), source.step});
    ASSERT_TRUE(result == expected) << width << " pixels, " << sizeof(S) << " to " << sizeof(D) << " bytes";
  }
}

TEST(ConvertInside, KeepsTheFourthChannel) {
  testThreeOfFour<u8, float>([](auto x) { return convert<float>(x); });
  testThreeOfFour<s8, s32>([](auto x) { return convert<s32>(x); });
  testThreeOfFour<s16, float>([](auto x) { return convert<float>(x); });
  testThreeOfFour<s32, s8>([](auto x) { return saturate<s8>(x); });
  testThreeOfFour<float, u8>([](auto x) { return roundTo<u8, Round::toNearest, NanBecomes::greatest>(x); });
  testThreeOfFour<float, s16>([](auto x) { return roundTo<s16, Round::toNearest, NanBecomes::greatest>(x); });
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
