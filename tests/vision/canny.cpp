/*
 * Tests the Canny edge detector, which takes two gradient images and two thresholds and writes 255
 * for edge pixels and 0 for the rest. Small pictures written by hand show how ties are settled and
 * how weak edges are followed from strong ones. Random pictures are compared with a slow model
 * that applies the definition pixel by pixel. Both go through one helper that asks for the buffer
 * size first and then runs the detector twice, with the guard on either side of the buffer.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "support/guarded.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// With buffers of exactly the reported size: nothing before the first and behind the second can be touched.
ZepStatus findEdges(Picture<float>& dx, Picture<float>& dy, Picture<uint8_t>& edges, float low, float high) {
  int32_t bytes;
  EXPECT_EQ(zepiCannyGetSize(dx.size, &bytes), zepStsNoErr);
  const auto findWith = [&](const Guarded<uint8_t>& buffer) {
    return zepiCanny_32f8u_C1R(dx.data(), dx.step, dy.data(), dy.step, edges.data(), edges.step, dx.size, low,
                               high, buffer.data);
  };
  EXPECT_EQ(findWith({bytes, 1, Edge::left}), zepStsNoErr);
  // The edges of this second run are the ones the caller sees.
  return findWith({bytes, 1, Edge::right});
}

std::vector<int> edgesOf(ZepRoiSize size, const std::vector<float>& dx, const std::vector<float>& dy,
                         float low, float high) {
  Picture<float> x(size.width, size.height, 0, 4), y(size.width, size.height, 0, 8);
  Picture<uint8_t> edges(size.width, size.height);
  x.draw([&](int i, int j) { return dx[j * size.width + i]; });
  y.draw([&](int i, int j) { return dy[j * size.width + i]; });
  EXPECT_EQ(findEdges(x, y, edges, low, high), zepStsNoErr);
  std::vector<int> result;
  for (int j = 0; j < size.height; ++j)
    for (int i = 0; i < size.width; ++i) result.push_back(edges.get(i, j));
  return result;
}

// In a run of equal strengths the pixel with a weaker one before it wins, at the left or above: 0,
// 7, 7, 7, 0 leaves the first 7.
TEST(Canny, KeepsTheFirstOfEquals) {
  const std::vector<float> nothing(5);
  EXPECT_EQ(edgesOf({5, 1}, {0, 7, 7, 7, 0}, nothing, 1, 5), (std::vector{0, 255, 0, 0, 0}));
  EXPECT_EQ(edgesOf({1, 5}, nothing, {0, 7, 7, 7, 0}, 1, 5), (std::vector{0, 255, 0, 0, 0}));
  // Both corners have strength 4 + 4 = 8, above the threshold of 5, and are diagonal neighbours.
  // On diagonals a pixel must exceed both sides, so the equal corners rule each other out.
  EXPECT_EQ(edgesOf({2, 2}, {4, 0, 0, 4}, {4, 0, 0, 4}, 1, 5),
            (std::vector{0, 0, 0, 0}));  // on a diagonal none
}

TEST(Canny, FollowsWeakEdgesFromStrongOnes) {
  // In the second column the 9 exceeds the high threshold of 5 and carries the two 4s above it
  // along. The 4s of the last column touch no strong pixel and vanish.
  const std::vector<float> dx = {0, 4, 0, 0, 4, 0, 4, 0, 0, 4, 0, 9, 0, 0, 0};
  EXPECT_EQ(edgesOf({5, 3}, dx, std::vector<float>(15), 1, 5),
            (std::vector{0, 255, 0, 0, 0, 0, 255, 0, 0, 0, 0, 255, 0, 0, 0}));
  EXPECT_EQ(edgesOf({5, 3}, dx, std::vector<float>(15), 4, 9), std::vector<int>(15));  // 9 is not above 9
}

// Every pixel by itself, then candidates beside edges until nothing changes.
std::vector<int> expectedEdges(const Picture<float>& dx, const Picture<float>& dy, float low, float high) {
  const auto [width, height] = dx.size;
  // The strength is the sum of absolute gradients. Below `low` it counts as 0, exactly at `low` it
  // stays, and outside the picture it is 0, so the border can hold edges.
  const auto strength = [&](int x, int y) {
    if (x < 0 || y < 0 || x >= width || y >= height) return 0.0f;
    const float sum = std::fabs(dx.get(x, y)) + std::fabs(dy.get(x, y));
    return sum < low ? 0 : sum;
  };
  std::vector<int> edges(width * height);
  std::vector<bool> isCandidate(width * height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const float a = dx.get(x, y), b = dy.get(x, y), here = strength(x, y);
      int i = 1, j = std::signbit(a) == std::signbit(b) ? 1 : -1;  // to the neighbour at the right or below
      bool isFirst = false;
      // The factors are the tangents of 67.5 and 22.5 degrees. For a = 1 and b = 3, 2.41 < 3
      // selects the neighbours above and below; for a = b = 4 neither test holds and the diagonal
      // remains.
      if (std::fabs(a) * 2.4142137f < std::fabs(b))
        i = 0, j = 1, isFirst = true;
      else if (std::fabs(b) < std::fabs(a) * 0.41421357f)
        j = 0, isFirst = true;
      const float after = strength(x + i, y + j);
      // The strict comparison with the neighbour before also keeps pixels of strength 0 from
      // becoming candidates.
      isCandidate[y * width + x] = strength(x - i, y - j) < here && (isFirst ? after <= here : after < here);
      if (isCandidate[y * width + x] && here > high) edges[y * width + x] = 255;
    }
  // Repeats until a pass adds nothing, so the result does not depend on the order in which pixels
  // are visited. Edges spread to candidates among the eight neighbours, however weak these are
  // compared with `high`.
  for (bool changes = true; changes;) {
    changes = false;
    for (int p = 0; p < width * height; ++p)
      for (int q = 0; q < width * height; ++q)
        if (isCandidate[p] && !edges[p] && edges[q] && std::abs(p % width - q % width) <= 1 &&
            std::abs(p / width - q / width) <= 1)
          edges[p] = 255, changes = true;
  }
  return edges;
}

TEST(Canny, FindsWhatTheDefinitionFinds) {
  Numbers numbers;
  for (int width = 1; width <= 40; ++width) {
    // Gradients are small whole numbers, from -8 to 8 at the widest, so that equal strengths and
    // strengths equal to a threshold are frequent.
    const int height = 1 + numbers.below(12), largest = 1 + numbers.below(8);
    Picture<float> dx(width, height, 0, 4), dy(width, height, 0, 4);
    const auto any = [&](int, int) { return float(numbers.below(2 * largest + 1) - largest); };
    dx.draw(any), dy.draw(any);
    Picture<uint8_t> edges(width, height, 1), expected(width, height, 1);
    // Both thresholds may be equal, and `low` may be 0.
    const float low = float(numbers.below(4)), high = low + numbers.below(largest);
    ASSERT_EQ(findEdges(dx, dy, edges, low, high), zepStsNoErr);
    const std::vector<int> wanted = expectedEdges(dx, dy, low, high);
    expected.draw([&](int x, int y) { return uint8_t(wanted[y * width + x]); });
    ASSERT_TRUE(edges == expected) << width << " x " << height;
  }
}

TEST(Canny, ChecksItsArgumentsInOrder) {
  int32_t size = 7;
  EXPECT_EQ(zepiCannyGetSize({0, 1}, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(zepiCannyGetSize({1, -1}, &size), zepStsSizeErr);
  EXPECT_EQ(size, 7);
  // 484 million pixels need more bytes than an int32_t can count. This failure sets the size to 0,
  // whereas a wrong size leaves the 7 untouched.
  EXPECT_EQ(zepiCannyGetSize({22000, 22000}, &size), zepStsExceededSizeErr);
  EXPECT_EQ(size, 0);
  EXPECT_EQ(zepiCannyGetSize({1, 1}, &size), zepStsNoErr);
  // 221 is 5 * 3 * 3 + 16 + 160, with a border of one pixel on each side. The wide picture below
  // is counted with 9 bytes instead of 5.
  EXPECT_EQ(size, 221);
  EXPECT_EQ(zepiCannyGetSize({65533, 1}, &size), zepStsNoErr);
  EXPECT_EQ(size, 9 * 65535 * 3 + 16 * 65533 + 160);

  const float nan = std::numeric_limits<float>::quiet_NaN();
  float dx[4] = {9, 9, 9, 9}, dy[4] = {};
  uint8_t edges[4] = {7, 7, 7, 7}, buffer[400];
  const auto call = [&](int dxStep, int dyStep, int edgeStep, ZepRoiSize roi, float low, float high) {
    return zepiCanny_32f8u_C1R(dx, dxStep, dy, dyStep, edges, edgeStep, roi, low, high, buffer);
  };
  // The calls from here to the thresholds mostly hold a second mistake that is checked later,
  // which fixes the order: pointers, size, steps too short, steps that are no multiple of a float,
  // thresholds. In the third call step 7 is too short for two floats, and 9 is not even.
  EXPECT_EQ(zepiCanny_32f8u_C1R(dx, 8, dy, 8, edges, 2, {0, 2}, 1, 2, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(call(7, 8, 2, {2, 0}, 1, 2), zepStsSizeErr);
  EXPECT_EQ(call(7, 9, 2, {2, 2}, 1, 2), zepStsStepErr);
  EXPECT_EQ(call(8, 9, 1, {2, 2}, 1, 2), zepStsStepErr);
  EXPECT_EQ(call(8, 9, 2, {2, 2}, 2, 1), zepStsNotEvenStepErr);
  EXPECT_EQ(call(8, 8, 2, {2, 2}, 2, 1), zepStsBadArgErr);
  EXPECT_EQ(call(8, 8, 2, {2, 2}, -1, 1), zepStsBadArgErr);
  EXPECT_EQ(edges[0], 7);
  // No strength compares greater than a NaN, so the call succeeds and clears the edges.
  EXPECT_EQ(call(8, 8, 2, {2, 2}, 1, nan), zepStsNoErr);  // above which nothing is
  EXPECT_EQ(edges[0], 0);
}

}  // namespace
