// Statistics of single channels, against those of each channel apart.
#include "unexported/image/statistics.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "support/pictures.h"
#include "unexported/image/histogram.h"

namespace zep::ZEP_VARIANT {
namespace {

const auto kLeast = [](auto a, auto b) { return min(a, b); };
const auto kGreatest = [](auto a, auto b) { return max(a, b); };

template <class T, int K>
void testChannels() {
  constexpr T kLowest = std::numeric_limits<T>::lowest(), kHighest = std::numeric_limits<T>::max();
  Numbers numbers;
  for (int width : {1, 2, 3, 5, 16, 17, 100}) {
    const Size size{width, 3};
    Picture<T> picture(width * K, 3, width % 4);
    picture.draw([&](int, int) { return T(numbers.below(60000) - 30000); });
    const Image<const T> image{picture.data(), picture.step};
    T least[K], greatest[K];
    double sums[K], squares[K];
    findExtrema(size, image, kHighest, kLeast, least);
    findExtrema(size, image, kLowest, kGreatest, greatest);
    sumChannels(
        size, image, [](auto x) { return x; }, sums);
    sumChannels(
        size, image, [](auto x) { return x * x; }, squares);
    for (int c = 0; c < K; ++c) {
      std::vector<T> channel;
      // Gathers channel c row by row. With K = 3, width 5 and c = 2, pixel i = 7 lies at x = 7 % 5
      // * 3 + 2 = 8, y = 1.
      for (int i = 0; i < 3 * width; ++i) channel.push_back(picture.get(i % width * K + c, i / width));
      double sum = 0, square = 0;
      for (T x : channel) sum += x, square += double(x) * x;
      ASSERT_EQ(least[c], std::ranges::min(channel)) << K << " channels, width " << width;
      ASSERT_EQ(greatest[c], std::ranges::max(channel));
      // Whole numbers of this size make the sums exact in double, whatever the order of adding.
      ASSERT_EQ(sums[c], sum);
      ASSERT_EQ(squares[c], square);
    }
  }
}

TEST(Channels, StayApart) {
  testChannels<u8, 3>();
  testChannels<u8, 4>();
  testChannels<s8, 1>();
  testChannels<s16, 3>();
  testChannels<s16, 4>();
  testChannels<float, 3>();
  testChannels<float, 4>();
}

TEST(ChosenPixels, AreSummed) {
  const float pixels[] = {1, 9, 9, 2, 9, 9, 3, 9, 9, 4, 9, 9, 5, 9, 9, 6, 9, 9};  // two rows of three
  const u8 mask[] = {1, 0, 1, 0, 0, 200};
  // Any mask byte but 0 chooses, so pixels 0, 2 and 5 count, with 1, 3 and 6 in the first channel.
  // Values add up as they are, to 10; the 2 is taken off only before squaring: 1 + 1 + 16.
  const ChosenSums chosen = sumChosen<3>({3, 2}, {pixels, 36}, {mask, 3}, 2);
  EXPECT_EQ(chosen.values, 10);
  EXPECT_EQ(chosen.squares, 1 + 1 + 16);
  EXPECT_EQ(chosen.count, 3);
  // Without a mask all six pixels count; pixels + 1 moves to the second channel.
  EXPECT_EQ(sumChosen<3>({3, 2}, {pixels + 1, 36}, {}, 0).values, 54);
}

TEST(Places, OfNumbersInAChannel) {
  const float row[] = {NAN, 1, 0, 2, -0.f, 3};
  EXPECT_EQ(findNumber<1>(row, 6, 0.f), 2);
  // -0 equals 0, and the place counts only numbers of the channel, here NAN, 0 and -0.
  EXPECT_EQ(findNumber<2>(row, 3, -0.f), 1);
  // NaN equals no number, so the search runs out and returns the length.
  EXPECT_EQ(findNumber<1>(row, 6, NAN), 6);
}

template <class T>
void expectPlace(const FirstPlace<T>& place, T value, int x, int y) {
  EXPECT_EQ(place.value, value);
  EXPECT_EQ(place.x, x) << value;
  EXPECT_EQ(place.y, y) << value;
}

TEST(Places, OfExtrema) {
  const u8 bytes[] = {7, 8, 3, 9, 3, 9};  // two rows of three
  // Of equal extrema, the first in reading order counts.
  expectPlace<u8>(findPlace({3, 2}, Image<const u8>{bytes, 3}, u8(255), kLeast), 3, 2, 0);
  expectPlace<u8>(findPlace({3, 2}, Image<const u8>{bytes, 3}, u8(0), kGreatest), 9, 0, 1);

  constexpr float kHighest = std::numeric_limits<float>::max();
  const float floats[] = {1, NAN, 2, 5, 5, NAN}, infinite[] = {INFINITY, INFINITY};
  expectPlace(findPlace({3, 2}, Image<const float>{floats, 12}, -kHighest, kGreatest), 5.f, 0, 1);
  expectPlace(findPlace({3, 2}, Image<const float>{floats, 12}, kHighest, kLeast), 1.f, 0, 0);
  // No infinity is less than the start value, so that value stays, with the width as x for nothing
  // found.
  expectPlace(findPlace({2, 1}, Image<const float>{infinite, 8}, kHighest, kLeast), kHighest, 2, 0);
}

TEST(EqualBins, CountChannels) {
  const s16 pixels[] = {-7, 0, 5, -6, 1, 5, -1, 2, 5, 0, 3, 5, 3, 4, 5, 4, 5, 5};  // two rows of three
  u32 counters[2][6] = {{1}, {}};
  // Each list gives the first value, the end, the bin width and the counters. In channel 0, -7
  // lies before -6 and 4 is the end, so neither counts; -1 goes to bin (-1 + 6) / 2 = 2. Counts
  // add to what is there, here a 1.
  countChannels<3>({3, 2}, Image<const s16>{pixels, 18}, {{-6, 4, 2, counters[0]}, {0, 5, 1, counters[1]}});
  EXPECT_EQ(std::vector(counters[0], counters[0] + 6), (std::vector<u32>{2, 0, 1, 1, 1, 0}));
  EXPECT_EQ(std::vector(counters[1], counters[1] + 6), (std::vector<u32>{1, 1, 1, 1, 1, 0}));
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
