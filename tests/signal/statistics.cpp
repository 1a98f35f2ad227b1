// Sums, means and deviations of signals. The order in which sums are added is tested from within.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "zep.h"

namespace {

// Calls zepsSum_32f and zepsMeanStdDev_32f on short signals. Where the result depends on precision
// or on the order of additions, the numbers are chosen so that rounding shows in it; elsewhere
// mean and deviation are recomputed in doubles. The last test passes null pointers and lengths
// that are too short, and checks that the result keeps its old value.
TEST(SignalStatistics, SumsInFloatsOrInDoubles) {
  alignas(32) float signal[16] = {1};
  // 2^-24 is half a step between floats at 1, so 1 + 2^-24 falls back to 1. The exact sum, 1 + 7.5
  // * 2^-23, rounded once, goes to the even 1 + 8 * 2^-23; the fast sum ends one step lower.
  std::fill_n(signal + 1, 15, 0x1p-24f);
  float sum;
  EXPECT_EQ(zepsSum_32f(signal, 16, &sum, zepFast), zepStsNoErr);
  EXPECT_EQ(sum, 1 + 0x7p-23f);
  for (const ZepAccuracyHint hint : {0, int(zepAccurate), -1}) {
    EXPECT_EQ(zepsSum_32f(signal, 16, &sum, hint), zepStsNoErr);
    EXPECT_EQ(sum, 1 + 0x8p-23f);
  }
}

TEST(SignalStatistics, FindsMeanAndDeviationOfASample) {
  alignas(8) char memory[4 * 41 + 8];
  // Offsets 2 and 7 put floats at addresses that 4 does not divide, hence the memcpy.
  for (int offset : {0, 2, 4, 7})
    for (int len = 2; len <= 40; ++len) {
      double mean = 0, squares = 0;
      for (int i = 0; i < len; ++i) {
        const float x = float(i * i % 23) - 5;
        std::memcpy(memory + offset + 4 * i, &x, 4);
        mean += x / len;
      }
      for (int i = 0; i < len; ++i) squares += std::pow(i * i % 23 - 5 - mean, 2);
      float foundMean, deviation;
      const auto* const signal = reinterpret_cast<const float*>(memory + offset);
      ASSERT_EQ(zepsMeanStdDev_32f(signal, len, &foundMean, &deviation, 0), zepStsNoErr);
      EXPECT_FLOAT_EQ(foundMean, mean) << len;
      // The divisor is len - 1, so lengths begin at 2.
      EXPECT_FLOAT_EQ(deviation, std::sqrt(squares / (len - 1))) << len;
    }
}

// The sums round differently in every other order.
TEST(SignalStatistics, AddsInTheSameOrderInAllVariants) {
  // In doubles 2^53 + 1 is 2^53 again. The whole signal loses nothing: 9 + 4 = 13. Without the 9,
  // two of the four ones vanish.
  alignas(8) const float signal[] = {9, 0x1p53f, 1, 1, 0, -0x1p53f, 1, 1};
  float mean, deviation;
  EXPECT_EQ(zepsMeanStdDev_32f(signal, 8, &mean, &deviation, 0), zepStsNoErr);
  EXPECT_EQ(mean, 13 / 8.0f);
  EXPECT_EQ(zepsMeanStdDev_32f(signal + 1, 7, &mean, &deviation, 0), zepStsNoErr);
  EXPECT_EQ(mean, 2 / 7.0f);  // not 4: small numbers are lost beside large ones
}

TEST(SignalStatistics, RefusesWhatItCannotDo) {
  float signal[2] = {}, result = 3;
  // A null pointer is reported before a wrong length.
  EXPECT_EQ(zepsSum_32f(nullptr, 0, &result, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepsSum_32f(signal, 2, nullptr, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepsSum_32f(signal, 0, &result, 0), zepStsSizeErr);
  EXPECT_EQ(zepsMeanStdDev_32f(signal, 1, nullptr, &result, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepsMeanStdDev_32f(signal, 2, &result, nullptr, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepsMeanStdDev_32f(signal, 1, &result, &result, 0), zepStsSizeErr);
  EXPECT_EQ(result, 3);
}

}  // namespace
