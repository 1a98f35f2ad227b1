// The general filter for interleaved channels, against sums that are exact.
#include "unexported/filters/general.h"

#include <gtest/gtest.h>

#include "support/guarded.h"
#include "support/numbers.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// Runs the filter on random small integers for several widths and windows, with the result either
// written or added, and compares each element with a sum built here in plain loops.
template <class S, int kChannels, Fourth kFourth = Fourth::filtered>
void testSums() {
  Numbers numbers;
  for (const int width : {1, 3, 5, 8, 22})
    for (const Size window : {Size{1, 1}, {2, 3}, {3, 1}, {7, 2}})
      for (const Results results : {Results::written, Results::added}) {
        constexpr int kHeight = 2;
        // The source is larger than the result by the window less one in both directions, so each
        // sum finds all its pixels.
        const Guarded<S> src(int(width + window.width - 1) * kChannels, int(kHeight + window.height - 1),
                             Edge::right);
        const Guarded<float> dst(width * kChannels, kHeight, Edge::right);
        // Room for the largest window, 7 x 2. Smaller ones use the front of it.
        float kernel[14];
        // Whole weights from -4 to 4 and pixels below 100 keep even 14 products below 6000, where
        // float is exact in any order of addition. That is why the results can be compared for
        // equality.
        for (float& weight : kernel) weight = float(numbers.below(9) - 4);
        for (int y = 0; y < src.height; ++y)
          for (int i = 0; i < src.width; ++i) src[y][i] = S(numbers.below(100));
        // The 7 is what added sums start from and what a kept fourth channel must still hold.
        for (int y = 0; y < kHeight; ++y)
          for (int i = 0; i < dst.width; ++i) dst[y][i] = 7;

        // Weights are read backwards from the last one: for a window of 2 x 3 the first pixel
        // meets kernel[5] and the last one kernel[0].
        const Weights<float> weights{kernel + window.width * window.height - 1, window.width, window.height,
                                     window.width, 0};
        correlateChannels<kChannels, kFourth>(Image<const S>{src.data, src.step}, {dst.data, dst.step},
                                              {width, kHeight}, weights, results);
        for (int y = 0; y < kHeight; ++y)
          for (int i = 0; i < dst.width; ++i) {
            float sum = results == Results::added ? 7 : 0;
            for (int row = 0; row < window.height; ++row)
              for (int x = 0; x < window.width; ++x)
                sum += src[y + row][i + x * kChannels] * weights.first[-(row * window.width + x)];
            if (kFourth == Fourth::kept && i % 4 == 3) sum = 7;
            ASSERT_EQ(dst[y][i], sum) << "element " << i << " of " << width << " pixels";
          }
      }
}
TEST(GeneralOfChannels, FiltersEachByItself) {
  testSums<u8, 3>();
  testSums<u16, 4>();
  testSums<s16, 3>();
  testSums<float, 3>();
  testSums<float, 4>();
  testSums<float, 4, Fourth::kept>();
}

template <int kChannels, Fourth kFourth = Fourth::filtered>
void testConvolution() {
  // With one channel the third number is 3 * 1 + 2 * 10 + 1 * 100 = 123. Four points and three
  // weights make 4 + 3 - 1 = 6 numbers.
  const float src[] = {1, 2, 3, 4}, kernel[] = {1, 10, 100}, expected[] = {1, 12, 123, 234, 340, 400};
  float pixels[4 * kChannels], weights[3 * kChannels], dst[6 * kChannels];
  // Each channel has weights of its own, so that a mix-up of channels changes the numbers.
  const auto factorOf = [](int i) { return float(1 + i % kChannels); };
  for (int i = 0; i < 4 * kChannels; ++i) pixels[i] = src[i / kChannels];
  for (int i = 0; i < 3 * kChannels; ++i) weights[i] = kernel[i / kChannels] * factorOf(i);
  // The convolution is added to what is there, so 5 stays in each expected number, and alone in a
  // kept channel.
  for (float& number : dst) number = 5;
  addConvolution<kChannels, kFourth>(pixels, 4, weights, 3, dst);
  for (int i = 0; i < 6 * kChannels; ++i)
    EXPECT_EQ(dst[i],
              5 + (kFourth == Fourth::kept && i % 4 == 3 ? 0 : expected[i / kChannels] * factorOf(i)));
}
TEST(GeneralOfChannels, AddsWholeConvolutions) {
  testConvolution<1>();
  testConvolution<3>();
  testConvolution<4>();
  testConvolution<4, Fourth::kept>();
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
