// What is special about division, squares and square roots.
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>

#include "core/dispatch.h"
#include "core/floating_point.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

const float kInfinity = std::numeric_limits<float>::infinity(),
            kNan = std::numeric_limits<float>::quiet_NaN();

// The divisor comes first, in the order of the library call. The quotient is returned even when a
// warning is expected.
float quotient(float divisor, float dividend, ZepStatus status = zepStsNoErr) {
  float result;
  EXPECT_EQ(zepiDiv_32f_C1R(&divisor, 4, &dividend, 4, &result, 4, {1, 1}), status);
  return result;
}

TEST(Divide, IsExact) {
  Numbers numbers;
  for (int width = 1; width <= 70; ++width) {
    Picture<float> divisor(width, 2, 1), dividend(width, 2);
    divisor.draw([&](int, int) {
      const float x = numbers.any<float>();
      // A zero of either sign becomes 3, since a zero divisor would change the status from
      // zepStsNoErr to a warning.
      return x == 0 ? 3 : x;
    });
    dividend.draw(numbers);
    // The routine overwrites its second image, so the dividends are kept apart for the comparison.
    Picture<float> result = dividend;
    ASSERT_EQ(zepiDiv_32f_C1IR(divisor.data(), divisor.step, result.data(), result.step, result.size),
              zepStsNoErr);
    for (int y = 0; y < 2; ++y)
      for (int x = 0; x < width; ++x)
        ASSERT_TRUE(same(result.get(x, y), dividend.get(x, y) / divisor.get(x, y))) << x << " of " << width;
  }
  EXPECT_EQ(quotient(1e38f, 3e38f), 3.f);
  // About 4.3e38 is beyond the greatest float, 3.4e38.
  EXPECT_EQ(quotient(0.7f, 3e38f), kInfinity);
  // Both numbers are subnormal; if they were flushed to zero, this would be 0 / 0.
  EXPECT_EQ(quotient(1e-39f, 1e-39f), 1.f);
}

TEST(Divide, ByZeroGivesInfinityAndAWarning) {
  EXPECT_EQ(quotient(0, 5, zepStsDivByZero), kInfinity);
  EXPECT_EQ(quotient(0, -5, zepStsDivByZero), -kInfinity);
  // Only variant 5 heeds the sign of a zero divisor.
  EXPECT_EQ(quotient(-0.f, 5, zepStsDivByZero), zep::variant == 5 ? -kInfinity : kInfinity);
  // The two patterns are both NaNs and differ in the quiet bit. They are compared as bits, because
  // a NaN is unequal even to itself.
  const std::uint32_t nan = zep::variant == 0 || zep::variant == 2 ? 0x7FC00000 : 0x7FBFFFFF;
  const float divisors[3] = {0, 0, 2}, dividends[3] = {0, kNan, 6};
  float results[3];
  // Three rows of one pixel: 0 / 0, NaN / 0 and 6 / 2. The warning from the first rows must not
  // keep the last one from being divided.
  EXPECT_EQ(zepiDiv_32f_C1R(divisors, 4, dividends, 4, results, 4, {1, 3}), zepStsDivByZero);
  std::uint32_t bits[3];
  std::memcpy(bits, results, sizeof(bits));
  EXPECT_EQ(bits[0], nan);
  EXPECT_EQ(bits[1], nan);
  EXPECT_EQ(results[2], 3);
}

TEST(Divide, KeepsItsFlagsFromTheCallerInVariant1) {
  const std::uint32_t ours = zep::getMxcsr();
  zep::loadMxcsr(zep::kDefaultMxcsr);
  EXPECT_NE(quotient(kInfinity, kInfinity), 0);  // invalid
  const std::uint32_t after = zep::getMxcsr();
  zep::loadMxcsr(ours);
  // Infinity divided by infinity raises the invalid flag. In variant 1 it does not reach the
  // caller, in the others it does.
  EXPECT_EQ(after & zep::kInvalidFlag, zep::variant == 1 ? 0u : zep::kInvalidFlag);
}

TEST(Divide, ByAConstantMultipliesByItsReciprocal) {
  float pixels[3] = {5, 3, kInfinity};
  // A zero constant is an error here, not a warning, and the pixels stay as they were. In the next
  // call the zero step is reported ahead of the zero constant.
  EXPECT_EQ(zepiDivC_32f_C1IR(-0.f, pixels, 12, {3, 1}), zepStsDivByZeroErr);
  EXPECT_EQ(zepiDivC_32f_C1IR(0, pixels, 0, {3, 1}), zepStsStepErr);
  EXPECT_EQ(pixels[0], 5);
  EXPECT_EQ(zepiDivC_32f_C1IR(3, pixels, 12, {3, 1}), zepStsNoErr);
  // 1/3 as a float is slightly too large, so 5 times it ends in ...56, one step above the
  // correctly rounded 5/3, which ends in ...55.
  EXPECT_EQ(std::bit_cast<std::uint32_t>(pixels[0]), 0x3FD55556u);
  EXPECT_EQ(pixels[1], 1);
  EXPECT_EQ(zepiDivC_32f_C1IR(kInfinity, pixels, 12, {3, 1}), zepStsNoErr);
  EXPECT_EQ(pixels[0], 0);
  // The reciprocal of infinity is 0, and infinity times 0 is NaN.
  EXPECT_NE(pixels[2], pixels[2]);
}

TEST(SquareRoot, IsRightToTheLastBits) {
  Numbers numbers;
  for (int width = 1; width <= 70; ++width) {
    Picture<float> source(width, 2), result(width, 2);
    source.draw([&](int, int) { return std::abs(numbers.any<float>()); });
    result.draw([&](int x, int y) { return source.get(x, y); });
    // With a height of 1 there is no second row to address, so 3 more bytes of step must change
    // nothing.
    ASSERT_EQ(zepiSqrt_32f_C1IR(result.data(), result.step + 3, {width, 1}), zepStsNoErr);
    for (int x = 0; x < width; ++x) {
      const float exact = std::sqrt(source.get(x, 0)), root = result.get(x, 0);
      // Equality is asked first because for roots of 0 or infinity the ratio would be NaN. The
      // bound is a little over three float epsilons.
      ASSERT_TRUE(root == exact || std::abs(root / exact - 1) < 4e-7f) << source.get(x, 0) << " -> " << root;
    }
  }
}

TEST(SquareRoot, OfNegativeNumbersWarnsAndGoesOn) {
  float pixels[8] = {-1, 4, -0.f, -kNan, kInfinity, 1e-40f, 0, 9};
  const std::uint32_t ours = zep::getMxcsr();
  zep::loadMxcsr(0);  // every exception would trap
  const ZepStatus status = zepiSqrt_32f_C1IR(pixels, 16, {4, 2});
  const std::uint32_t after = zep::getMxcsr();
  zep::loadMxcsr(ours);
  // The mask leaves out the flags for denormals, overflow, underflow and inexact results.
  // Everything else must still be 0, including the invalid flag that the root of -1 would raise.
  EXPECT_EQ(after & ~0x3Au, 0u);
  EXPECT_EQ(status, zepStsSqrtNegArg);
  EXPECT_EQ(std::bit_cast<std::uint32_t>(pixels[0]), 0xFFC00000u);
  EXPECT_NEAR(pixels[1], 2, 1e-6);
  EXPECT_TRUE(same(pixels[2], -0.f));
  EXPECT_NE(pixels[3], pixels[3]);
  EXPECT_EQ(pixels[4], kInfinity);
  EXPECT_EQ(pixels[5], std::sqrt(1e-40f));
  // Columns 1 to 3 of both rows hold -0 and a NaN but not the -1, so neither of those two counts
  // as negative.
  EXPECT_EQ(zepiSqrt_32f_C1IR(pixels + 1, 16, {3, 2}), zepStsNoErr);
}

TEST(Square, ReplacesEveryPixel) {
  float pixels[6] = {-3, 1e20f, kNan, -0.f, 5, 7};
  EXPECT_EQ(zepiSqr_32f_C1IR(pixels, 12, {3, 2}), zepStsNoErr);
  EXPECT_EQ(pixels[0], 9);
  EXPECT_EQ(pixels[1], kInfinity);
  // The square of -0 is +0, which only a comparison that heeds the sign can tell.
  EXPECT_TRUE(same(pixels[3], 0.f));
  EXPECT_EQ(pixels[5], 49);
  // Width 0 and step -1 together report the size, so that is checked before the step.
  EXPECT_EQ(zepiSqr_32f_C1IR(pixels, -1, {0, 2}), zepStsSizeErr);
  EXPECT_EQ(zepiSqr_32f_C1IR(pixels, 0, {3, 2}), zepStsStepErr);
}

}  // namespace
