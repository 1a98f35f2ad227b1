// Sums, means, deviations, norms and extrema of images of integers.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "core/dispatch.h"
#include "support/guarded.h"
#include "support/numbers.h"
#include "zep.h"

namespace {

// Compares the library's sums, means, deviations, norms and extrema with values built up pixel by
// pixel in 64-bit integers. A table of function pointers for each pixel type lets one checker,
// testImage, serve all three types, and a null pointer makes it skip that result. Small random
// images, long rows of one extreme value and one large image all pass through that checker. The
// last two tests call the library directly with known pixels, to fix how odd, zero and negative
// steps are taken and which error is reported first.
template <class T>
struct Routines {
  ZepStatus (*sum)(const T*, int, ZepRoiSize, double*);
  ZepStatus (*mean)(const T*, int, ZepRoiSize, double*);
  ZepStatus (*meanAndDeviation)(const T*, int, ZepRoiSize, double*, double*);
  ZepStatus (*norm)(const T*, int, ZepRoiSize, double*);
  ZepStatus (*minMax)(const T*, int, ZepRoiSize, T*, T*);
};
const Routines<uint8_t> k8u = {zepiSum_8u_C1R, zepiMean_8u_C1R, zepiMean_StdDev_8u_C1R, nullptr,
                               zepiMinMax_8u_C1R};
const Routines<uint16_t> k16u = {zepiSum_16u_C1R, zepiMean_16u_C1R, zepiMean_StdDev_16u_C1R,
                                 zepiNorm_L2_16u_C1R, zepiMinMax_16u_C1R};
const Routines<int16_t> k16s = {zepiSum_16s_C1R, nullptr, nullptr, zepiNorm_L2_16s_C1R, nullptr};

// a * b + c rounded once, by the processor: not every system's std::fma() is exact.
[[gnu::target("fma")]] double fused(double a, double b, double c) { return __builtin_fma(a, b, c); }

// All results of an image against exact sums.
template <class T>
void testImage(const Routines<T>& r, const T* data, int step, ZepRoiSize size) {
  // The extrema start outside the range of the unsigned types, the ones whose tables have a
  // minMax, so the first pixel replaces both.
  std::int64_t sum = 0, squares = 0, least = 1 << 16, most = -1;
  double distances = 0;  // the squared ones from 32768, rounded after each row
  for (int y = 0; y < size.height; ++y) {
    std::int64_t row = 0;
    for (int x = 0; x < size.width; ++x) {
      const std::int64_t pixel =
          reinterpret_cast<const T*>(reinterpret_cast<const char*>(data) + y * step)[x];
      sum += pixel, squares += pixel * pixel, row += (pixel - 32768) * (pixel - 32768);
      least = std::min(least, pixel), most = std::max(most, pixel);
    }
    // A row is summed exactly before it joins the double, so rounding happens once a row; adding
    // single pixels could round differently once the total passes 2 to the 53rd.
    distances += double(row);
  }
  const double n = double(size.width) * size.height, mean = double(sum) / n;
  double result = -1, deviation = -1;
  ASSERT_EQ(r.sum(data, step, size, &result), zepStsNoErr);
  ASSERT_EQ(result, double(sum));
  if (r.mean) {
    ASSERT_EQ(r.mean(data, step, size, &result), zepStsNoErr);
    ASSERT_EQ(result, mean);
  }
  if (r.meanAndDeviation) {
    // Results are compared bit for bit, so the order of roundings counts. The last form rests on p
    // * p = (p - 32768) squared + 65536 * p - 32768 squared: for 32770 that is 4 + 2147614720 -
    // 1073741824 = 1073872900.
    const double variance = zep::variant >= 4 ? fused(-mean, mean, double(squares) / n)
                            : sizeof(T) == 1
                                ? double(squares) / n - mean * mean
                                : (distances + (65536. * sum - 32768. * 32768 * n)) / n - mean * mean;
    ASSERT_EQ(r.meanAndDeviation(data, step, size, &result, &deviation), zepStsNoErr);
    ASSERT_EQ(result, mean);
    // Rounding can leave a variance slightly below zero, whose root would be NaN and equal to
    // nothing.
    ASSERT_EQ(deviation, std::sqrt(std::abs(variance)));
  }
  if (r.norm) {
    ASSERT_EQ(r.norm(data, step, size, &result), zepStsNoErr);
    ASSERT_EQ(result, std::sqrt(double(squares)));
  }
  if (r.minMax) {
    T low, high;
    ASSERT_EQ(r.minMax(data, step, size, &low, &high), zepStsNoErr);
    ASSERT_EQ(low, least);
    ASSERT_EQ(high, most);
  }
}

template <class T>
void testImages(const Routines<T>& routines) {
  Numbers numbers;
  for (Edge edge : {Edge::left, Edge::right})
    for (int width = 1; width <= 200; ++width) {
      const Guarded<T> image(width, 3, edge);
      const int floor = numbers.below(100);  // without it nearly every minimum is 0
      for (int y = 0; y < 3; ++y)
        for (int x = 0; x < width; ++x) image[y][x] = std::max<T>(numbers.any<T>(), T(floor));
      SCOPED_TRACE(width);
      testImage(routines, image.data, image.step, {width, 3});
    }
}

TEST(Statistics, AreExact) {
  testImages(k8u);
  testImages(k16u);
  testImages(k16s);
}

// The largest sums that lanes must hold: long rows, with and without gaps, of the extremes.
template <class T>
void testExtremes(const Routines<T>& routines, T extreme) {
  // At this width the squares of one row of 255 add up to 71527500000; even sixteen lanes would
  // hold 4470468750 each, more than 32 bits can.
  const int width = 1100000;
  // The buffer has room for three more pixels a row, which the second call skips as gaps.
  const std::vector<T> pixels(3 * (width + 3), extreme);
  testImage(routines, pixels.data(), width * int(sizeof(T)), {width, 3});
  testImage(routines, pixels.data(), (width + 3) * int(sizeof(T)), {width, 3});
}

TEST(Statistics, HoldTheLargestSums) {
  testExtremes<uint8_t>(k8u, 255);
  testExtremes<uint16_t>(k16u, 65535);
  testExtremes<uint16_t>(k16u, 0);
  testExtremes<int16_t>(k16s, -32768);
}

// Pixels under 100 lie at least 32669 from 32768, so the squared distances of 8601600 pixels
// exceed 2 to the 53rd and the rounding after each row starts to matter.
TEST(Statistics, RoundTheSquaresOfLargeImagesAsTheVariantDoes) {
  Numbers numbers;
  std::vector<uint16_t> pixels(4096 * 2100);
  for (uint16_t& pixel : pixels) pixel = uint16_t(numbers.below(100));
  testImage(k16u, pixels.data(), 8192, {4096, 2100});
}

TEST(Statistics, TakeAnyStep) {
  const uint8_t pixels[] = {1, 2, 3, 4, 5, 6};
  double sum;
  uint8_t low, high;
  // Step 0 reads the first row three times: 3 * (1 + 2) = 9.
  zepiSum_8u_C1R(pixels, 0, {2, 3}, &sum);
  EXPECT_EQ(sum, 9);
  // A negative step walks up from the last row: 11 + 7 + 3 = 21. With two rows the extrema are 3
  // and 6, packed below as 36.
  zepiSum_8u_C1R(pixels + 4, -2, {2, 3}, &sum);
  EXPECT_EQ(sum, 21);
  zepiMinMax_8u_C1R(pixels + 4, -2, {2, 2}, &low, &high);
  EXPECT_EQ(low * 10 + high, 36);

  // An odd step is taken as it is up to variant 3 by sums, up to variant 1 by norms; else as whole pixels.
  const uint8_t bytes[] = {1, 0, 0, 2, 0, 0};
  uint16_t words[3];
  std::memcpy(words, bytes, 6);
  // The second pixel starts at byte 3 and is 2, or, with the step cut to one whole pixel, at byte
  // 2 and is 512.
  zepiSum_16u_C1R(words, 3, {1, 2}, &sum);
  EXPECT_EQ(sum, zep::variant < 4 ? 3 : 513);
  zepiNorm_L2_16u_C1R(words, 3, {1, 2}, &sum);
  EXPECT_EQ(sum, std::sqrt(zep::variant < 2 ? 5. : 1 + 512. * 512));
}

TEST(Statistics, RefuseInTheirOrder) {
  const uint8_t bytes[4] = {0, 255};
  const uint16_t words[4] = {};
  const int16_t numbers[4] = {};
  double result = 5;
  uint8_t low = 5;
  EXPECT_EQ(zepiSum_8u_C1R(nullptr, 1, {0, 1}, &result), zepStsNullPtrErr);
  EXPECT_EQ(zepiMean_8u_C1R(bytes, 1, {0, 1}, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(zepiMean_8u_C1R(bytes, 1, {1, -1}, &result), zepStsSizeErr);
  EXPECT_EQ(zepiMinMax_8u_C1R(bytes, 1, {1, 1}, &low, nullptr), zepStsNullPtrErr);
  // The signed norm looks at the size before the step, the unsigned one below at the step first.
  EXPECT_EQ(zepiNorm_L2_16s_C1R(numbers, 0, {0, 1}, &result), zepStsSizeErr);
  EXPECT_EQ(zepiNorm_L2_16u_C1R(words, 0, {0, 1}, &result), zepStsStepErr);
  // A row takes 4 bytes, so 3 is too short, while 5 is long enough and fails only for being odd.
  EXPECT_EQ(zepiMean_StdDev_16u_C1R(words, 3, {2, 1}, &result, nullptr), zepStsStepErr);
  EXPECT_EQ(zepiMean_StdDev_16u_C1R(words, 5, {2, 1}, &result, nullptr), zepStsNotEvenStepErr);
  EXPECT_EQ(zepiMean_StdDev_8u_C1R(bytes, -2, {2, 1}, &result, nullptr), zepStsStepErr);
  // Both still hold their 5, so the refused calls stored nothing.
  EXPECT_EQ(result + low, 10);
  EXPECT_EQ(zepiMean_StdDev_8u_C1R(bytes, 3, {2, 1}, nullptr, nullptr), zepStsNoErr);
  EXPECT_EQ(zepiMean_StdDev_8u_C1R(bytes, 3, {2, 1}, &result, nullptr), zepStsNoErr);
  EXPECT_EQ(result, 127.5);
}

}  // namespace
