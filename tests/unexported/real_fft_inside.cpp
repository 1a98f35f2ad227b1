// Real transforms of doubles that no export reaches.
#include "unexported/transforms/real_fft.h"

#include <gtest/gtest.h>

#include "support/buffer.h"
#include "support/numbers.h"
#include "support/spectrum.h"

namespace zep::ZEP_VARIANT {
namespace {

// In memory of exactly the sizes that are told; there, against the definition, and back in place.
TEST(RealFft, GoesThereAndBack) {
  Numbers numbers;
  for (int order = 0; order <= 13; ++order) {
    SCOPED_TRACE(order);
    // The orders take the flags 1, 2, 4 and 8 in turn. Flag 1 divides by n on the way there, 2 on
    // the way back, 4 by the root of n both ways, and 8 nowhere, which the round trip then shows
    // as a factor n.
    const int flag = 1 << order % 4, n = 1 << order;
    int specSize = 0, initSize = 0, workSize = 0;
    ASSERT_EQ(getRealFftSize(order, flag, &specSize, &initSize, &workSize), zepStsNoErr);
    Buffer spec(specSize), init(initSize), work(workSize);
    RealFft* fft = nullptr;
    ASSERT_EQ(initRealFft(&fft, order, flag, 0, spec.data(), init.data()), zepStsNoErr);

    std::vector<double> samples(n), x(n);
    for (double& sample : samples) sample = numbers.below(2001) - 1000;
    ASSERT_EQ(realFft<false>(samples.data(), x.data(), fft, work.data()), zepStsNoErr);
    const auto spectrum = spectrumOf(samples);
    const double scale = flag == 1 ? 1. / n : flag == 4 ? 1 / std::sqrt(n) : 1, limit = 1e-11 * n * scale;
    for (int k = 0; 2 * k <= n; ++k) {
      // k = 0 and k = n / 2 are real and share the first pair, in x[0] and x[1]. The n % 2 counts
      // only for n = 1, where it keeps the divisor from being 0.
      const bool isReal = k % (n / 2 + n % 2) == 0;
      EXPECT_NEAR(x[isReal ? k > 0 : 2 * k], double(spectrum[k].real()) * scale, limit) << k;
      EXPECT_NEAR(isReal ? 0 : x[2 * k + 1], double(spectrum[k].imag()) * scale, limit) << k;
    }
    ASSERT_EQ(realFft<true>(x.data(), x.data(), fft, work.data()), zepStsNoErr);
    for (int i = 0; i < n; ++i) EXPECT_NEAR(x[i], samples[i] * (flag == 8 ? n : 1), 1e-11 * n) << i;
  }
}

TEST(RealFft, RefusesWhatWasNotMade) {
  int sizes[3] = {};
  EXPECT_EQ(getRealFftSize(31, 1, &sizes[0], &sizes[1], &sizes[2]), zepStsFftOrderErr);
  EXPECT_EQ(getRealFftSize(5, 3, &sizes[0], &sizes[1], &sizes[2]), zepStsFftFlagErr);
  EXPECT_EQ(getRealFftSize(12, 1, &sizes[0], &sizes[1], &sizes[2]), zepStsNoErr);
  Buffer spec(sizes[0]);
  auto* fft = reinterpret_cast<RealFft*>(up64(spec.data()));
  RealFft* made = nullptr;
  double x[2] = {1, 2};
  EXPECT_EQ(initRealFft(&made, 12, 3, 0, spec.data(), nullptr), zepStsFftFlagErr);
  // x has room for 2 numbers and the work buffer is missing, so the call must refuse the transform
  // before it touches either. A failed init may thus not leave spec looking as if a transform were
  // made.
  EXPECT_EQ(realFft<false>(x, x, fft, nullptr), zepStsContextMatchErr);
  EXPECT_EQ(initRealFft(&made, 12, 1, 0, spec.data(), nullptr), zepStsNullPtrErr);
  EXPECT_EQ(realFft<false>(x, x, fft, nullptr), zepStsContextMatchErr);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
