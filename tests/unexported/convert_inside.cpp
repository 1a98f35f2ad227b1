// Half precision, and integers from doubles and from 64 bits.
#include "unexported/primitives/conversions.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <vector>

namespace zep::ZEP_VARIANT {
namespace {

// The result of a kernel for every number of a row.
template <class D, class S, class F>
std::vector<D> mapped(const std::vector<S>& source, F f) {
  std::vector<D> result(source.size());
  // The image is a single row, so steps of 0 do.
  mapImage({std::ptrdiff_t(source.size()), 1}, f, Image<D>{result.data(), 0},
           Image<const S>{source.data(), 0});
  return result;
}

const auto kToNearest = [](auto x) { return toHalf<Round::toNearest>(x); };
const auto kTowardZero = [](auto x) { return toHalf<Round::towardZero>(x); };

TEST(HalfPrecision, HoldsEveryNumber) {
  std::vector<u16> halves(0x10000);
  std::iota(halves.begin(), halves.end(), 0);
  const auto numbers = mapped<float>(halves, [](auto x) { return fromHalf(x); });
  const auto nearest = mapped<u16>(numbers, kToNearest), cut = mapped<u16>(numbers, kTowardZero);
  for (int half = 0; half < 0x10000; ++half) {
    // Below the sign are 5 bits of exponent and 10 of fraction.
    const int exponent = half >> 10 & 31, fraction = half & 1023;
    // 0x3C00 has exponent 15 and fraction 0, so it is 1024 * 2^-10 = 1. With exponent 0 the
    // leading 1024 is missing and the unit is 2^-24.
    const double size = exponent == 31 ? (fraction ? NAN : INFINITY)
                        : exponent     ? std::ldexp(1024 + fraction, exponent - 25)
                                       : std::ldexp(fraction, -24);
    // True for NAN alone.
    if (size != size) {
      ASSERT_TRUE(std::isnan(numbers[half])) << half;
      // Rounding to nearest turns each NAN into one with all bits set below the sign, while
      // cutting keeps the fraction and sets its top bit: 0x7C01 becomes 0x7E01.
      ASSERT_EQ(nearest[half] | 0x8000, 0xFFFF) << half;
      ASSERT_EQ(cut[half], half | 0x200) << half;
    } else {
      ASSERT_EQ(std::abs(numbers[half]), size) << half;
      // Tells -0 from 0, which compare as equal.
      ASSERT_EQ(std::signbit(numbers[half]), half >= 0x8000) << half;
      ASSERT_EQ(nearest[half], half);
      ASSERT_EQ(cut[half], half);
    }
  }
}

TEST(HalfPrecision, Rounds) {
  const std::vector<float> numbers = {0.1f,  2049,  2051,     4099,      32767,    -32767,   65519.99f,
                                      65520, -1e9f, INFINITY, -INFINITY, 0x1p-25f, 0x3p-25f, 0x1.8p-24f};
  // From 2048 on halves are 2 apart: 2049 and 2051 are both in the middle and go to the even
  // neighbours, 2048 and 2052. 65520 is in the middle between 65504 and 65536 and becomes
  // infinite. The last two numbers are the same, 1.5 units of 2^-24, and go to 2.
  EXPECT_EQ(mapped<u16>(numbers, kToNearest),
            (std::vector<u16>{0x2E66, 0x6800, 0x6802, 0x6C01, 0x7800, 0xF800, 0x7BFF, 0x7C00, 0xFC00, 0x7C00,
                              0xFC00, 0, 2, 2}));
  // Cutting stops finite numbers at the greatest half, 65504, but keeps infinity.
  EXPECT_EQ(mapped<u16>(numbers, kTowardZero),
            (std::vector<u16>{0x2E66, 0x6800, 0x6801, 0x6C00, 0x77FF, 0xF7FF, 0x7BFF, 0x7BFF, 0xFBFF, 0x7C00,
                              0xFC00, 0, 1, 1}));
}

TEST(HalfPrecision, BecomesIntegersWithAScaleFactor) {
  struct Case {
    u16 half;
    int scaleFactor, nearest, cut;
  };
  // The number is divided by 2^scaleFactor: 0x4500 is 5, and 5 / 2 = 2.5 goes to the even 2.
  // Results beyond 16 bits stop at the limits.
  for (const Case& c : {Case{0x3E00, 0, 2, 1},
                        {0x4100, 0, 2, 2},
                        {0x7BFF, 0, 32767, 32767},
                        {0xFBFF, 0, -32768, -32768},
                        {0x7E00, 0, 0, 0},
                        {0x4500, 1, 2, 2},
                        {0x5A00, -1, 384, 384},
                        {0x7BFF, 15, 2, 1},
                        {0x7BFF, 17, 0, 0},
                        {0xFC00, 400, -32768, -32768},
                        {0, -400, 0, 0},
                        {1, -14, 0, 0},
                        {1, -24, 1, 1},
                        {0x3C00, -200, 32767, 32767}}) {
    // A factor must not reach 0 for the scale factor 400: minus infinity times 0 is NAN, which
    // would become 0 instead of -32768.
    const float factor = factorOf(c.scaleFactor);
    const auto half = fromHalf(Vec<u16, 8>(c.half)) * factor;
    EXPECT_EQ(firstLane(roundTo<s16, Round::toNearest, NanBecomes::zero>(half)), c.nearest) << c.half;
    EXPECT_EQ(firstLane(roundTo<s16, Round::towardZero, NanBecomes::zero>(half)), c.cut) << c.half;
  }
}

TEST(LongNumbers, BecomeIntegersWithAScaleFactor) {
  struct Case {
    double x;
    int scaleFactor;
    s32 nearest, cut, away;
  };
  // The third rounding takes just the halves away from zero: 2.5 gives 3, but 1e308 / 2^1023,
  // about 1.11, gives 1. It also turns NAN into the greatest integer, so 0 with the scale factor
  // -2000 needs a finite factor to stay 0.
  for (const Case& c : {Case{2.5, 0, 2, 2, 3},
                        {-5, 1, -2, -2, -3},
                        {2147483647.6, 0, INT32_MAX, INT32_MAX, INT32_MAX},
                        {-2147483649, 0, INT32_MIN, INT32_MIN, INT32_MIN},
                        {1e60, 200, 1, 0, 1},  // 0.62
                        {1e308, 1023, 1, 1, 1},
                        {1e308, 1030, 0, 0, 0},
                        {-INFINITY, 2000, INT32_MIN, INT32_MIN, INT32_MIN},
                        {0, -2000, 0, 0, 0},
                        {NAN, 1, 0, 0, INT32_MAX}}) {
    const Vec<double, 4> x = c.x * factorOfDoubles(c.scaleFactor);
    EXPECT_EQ(firstLane(roundTo<s32, Round::toNearest, NanBecomes::zero>(x)), c.nearest) << c.x;
    EXPECT_EQ(firstLane(roundTo<s32, Round::towardZero, NanBecomes::zero>(x)), c.cut) << c.x;
    EXPECT_EQ(firstLane(roundTo<s32, Round::away, NanBecomes::greatest>(x)), c.away) << c.x;
  }
}

TEST(LongNumbers, RoundAwayFromZero) {
  struct Case {
    s64 x;
    int scaleFactor;
    s32 result;
  };
  // Halves go away from zero and others to the nearest: -6 / 4 = -1.5 gives -2, -5 / 4 = -1.25
  // gives -1. Results stop at the limits of 32 bits, also where rounding alone leads past them:
  // (2^32 - 1) / 2 would round to 2^31. For INT64_MAX, adding half the divisor first would
  // overflow 64 bits.
  for (const Case& c : {Case{3, 1, 2},
                        {-3, 1, -2},
                        {-1, 1, -1},
                        {6, 2, 2},
                        {-6, 2, -2},
                        {-5, 2, -1},
                        {INT64_MAX, 32, INT32_MAX},
                        {INT64_MAX, 1, INT32_MAX},
                        {INT64_MIN, 32, INT32_MIN},
                        {(s64{1} << 32) - 1, 1, INT32_MAX},
                        {-(s64{1} << 32) - 1, 1, INT32_MIN}})
    EXPECT_EQ(divideRoundedAway(c.x, c.scaleFactor), c.result) << c.x << " / 2^" << c.scaleFactor;
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
