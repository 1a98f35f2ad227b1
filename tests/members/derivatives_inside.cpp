// Derivatives and gradients that no export reaches, against their masks.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <vector>

#include "members/filters/gradients.h"
#include "support/scene.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

using Mask = std::vector<std::vector<int>>;

// Lays the mask's centre on the pixel and adds the products without flipping the mask, so
// mask[0][0] weighs the upper left neighbour. Positions outside the image are left to scene.at.
// Weights of a 5 by 5 gradient reach 48 on one side, and 48 * 65535 = 3145680 is still exact in a
// float.
template <class T>
int sumUnder(const Mask& mask, const Scene<T>& scene, int x, int y) {
  const int side = int(mask.size());
  int sum = 0;
  for (int i = 0; i < side; ++i)
    for (int j = 0; j < side; ++j) sum += mask[i][j] * int(scene.at(x + j - side / 2, y + i - side / 2));
  return sum;
}

// The mask that a step along the rows and then one along the columns make.
Mask productOf(const std::vector<int>& alongX, const std::vector<int>& alongY) {
  Mask mask;
  // The outer loop makes the rows: {1, 2, 1} along x and {-1, 0, 1} along y give {-1, -2, -1}, {0,
  // 0, 0}, {1, 2, 1}.
  for (const int row : alongY) {
    mask.emplace_back();
    for (const int column : alongX) mask.back().push_back(row * column);
  }
  return mask;
}

// Widths start at 1, so an image can be smaller than the mask and a window can cross opposite
// borders at once.
template <class T>
Scene<T> anyScene(int side, Edge edge, Numbers& numbers) {
  const int kinds[] = {zepReplicate, zepMirror, zepConstant};
  // The shift binds tighter than the |, so the random number fills bits 4 to 7 beside the kind of
  // border.
  const int border = kinds[numbers.below(3)] | numbers.below(16) << 4;
  return {{1 + numbers.below(70), 1 + numbers.below(30)}, {side, side}, border, edge, numbers};
}

// ---- 8u: the frames of the exported derivative take any step along the rows and any along the columns

template <int kSide = 3, class OfRow, class OfRows>
void testBytes(const Mask& mask, OfRow ofRow, OfRows ofRows) {
  Numbers numbers;
  for (int run = 0; run < 20; ++run) {
    const Scene<u8> scene = anyScene<u8>(kSide, Edge(run % 2), numbers);
    const auto [width, height] = scene.size;
    const Guarded<s16> dst(width, height, Edge(run % 2));
    const BorderedImage<u8> src({scene.image(), scene.step()}, scene.size, scene.border,
                                reachOf({kSide, kSide}), scene.value);
    const Image<s16> results{dst.data, dst.step};
    // ofRow combines neighbours from left to right, and ofRows combines its results from top to
    // bottom. Three taps go through filterNeighbours, five straight to WindowFilter.
    if constexpr (kSide == 3)
      filterNeighbours<s16>(src, results, ofRow,
                            [=](auto above, auto here, auto below) { return ofRows(above, here, below); });
    else
      WindowFilter<s16, u8, s16, OfRow, OfRows>::filter(src, results, ofRow, ofRows);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        ASSERT_EQ(dst[y][x], sumUnder(mask, scene, x, y))
            << x << ' ' << y << " of " << width << ", border " << scene.border;
  }
}

TEST(DerivativesOfBytes, HaveAnyMask) {
  // The packs let one lambda serve both three and five taps.
  const auto smoothing = [](auto... taps) { return smooth(taps...); };
  // change weighs the first tap positively, as its use with {1, 0, -1} below shows; the minus
  // turns it to fit change3 and change5.
  const auto backward = [](auto... taps) { return -change(taps...); };
  const auto sum = [](auto a, auto m, auto b) { return a + m + b; };
  const auto scharr = [](auto a, auto m, auto b) { return (a + b) * 3 + m * 10; };
  const auto curvature = [](auto a, auto m, auto b) { return a + b - (m + m); };
  // The unnamed taps have weight 0 in curvature5.
  const auto wideCurvature = [](auto a, auto, auto m, auto, auto e) { return a + e - (m + m); };

  const std::vector<int> smooth3 = {1, 2, 1}, smooth5 = {1, 4, 6, 4, 1}, change3 = {-1, 0, 1},
                         change5 = {-1, -2, 0, 2, 1}, curvature3 = {1, -2, 1}, curvature5 = {1, 0, -2, 0, 1};
  // The first factor of the mask belongs to the first function, which works along the rows;
  // swapping only one pair would test a transposed mask.
  testBytes(productOf(smooth3, change3), smoothing, backward);
  testBytes<5>(productOf(smooth5, change5), smoothing, backward);
  testBytes(productOf(change3, smooth3), backward, smoothing);
  testBytes<5>(productOf(change5, smooth5), backward, smoothing);
  testBytes(productOf(change3, {3, 10, 3}), backward, scharr);
  testBytes(productOf({3, 10, 3}, change3), scharr, backward);
  testBytes(
      productOf({1, 0, -1}, {1, 1, 1}), [](auto... taps) { return change(taps...); }, sum);
  testBytes(productOf({1, 1, 1}, change3), sum, backward);
  testBytes(productOf(curvature3, smooth3), curvature, smoothing);
  testBytes<5>(productOf(curvature5, smooth5), wideCurvature, smoothing);
  testBytes(productOf(smooth3, curvature3), smoothing, curvature);
  testBytes<5>(productOf(smooth5, curvature5), smoothing, wideCurvature);

  // From corner to corner.
  const auto corners = [](auto left, auto here, auto right) { return std::array{left, here, right}; };
  // This mask is no product of a row and a column. The step along the rows therefore keeps all
  // three pixels in an array, and the second step picks the corner and the centre from them.
  testBytes({{-1, 0, 0}, {0, 1, 0}, {0, 0, 0}}, corners,
            [](auto above, auto here, auto) { return here[1] - above[0]; });
  testBytes({{0, 0, -1}, {0, 1, 0}, {0, 0, 0}}, corners,
            [](auto above, auto here, auto) { return here[1] - above[2]; });
}

// ---- Gradients

ZepStatus anglesOf(const float* y, const float* x, float* dst, int len) {
  // The ordinate comes first, as in atan2; findGradients calls this for the directions.
  for (int i = 0; i < len; ++i) dst[i] = std::atan2(y[i], x[i]);
  return zepStsNoErr;
}

template <class S, class D>
void testGradients() {
  Numbers numbers;
  // Index 0 holds the three taps and index 1 the five, which is what side / 4 gives for 3 and 5.
  const std::vector<int> smooth[] = {{1, 2, 1}, {1, 4, 6, 4, 1}}, change[] = {{1, 0, -1}, {1, 2, 0, -2, -1}};
  for (int run = 0; run < 30; ++run) {
    const int side = run % 2 ? 3 : 5;
    const Scene<S> scene = anyScene<S>(side, Edge::left, numbers);
    const auto [width, height] = scene.size;
    const Guarded<D> x(width, height, Edge::left), y(width, height, Edge::right),
        length(width, height, Edge::left);
    const Guarded<float> direction(width, height, Edge::right);
    const GradientImages<D> images{
        {x.data, x.step}, {y.data, y.step}, {length.data, length.step}, {direction.data, direction.step}};
    std::vector<u8> buffer(12 * (width + 10));
    // 11 * side makes the mask codes 33 and 55. The L1 norm makes the length the sum of both
    // absolute parts, checked below.
    ASSERT_EQ(findGradients(scene.image(), scene.step(), images, scene.size, 11 * side, zepNormL1,
                            scene.border, scene.value, anglesOf, buffer.data()),
              zepStsNoErr);
    const Mask ofX = productOf(change[side / 4], smooth[side / 4]);
    const Mask ofY = productOf(smooth[side / 4], change[side / 4]);
    for (int j = 0; j < height; ++j)
      for (int i = 0; i < width; ++i) {
        // Only the vertical part is negated: x is left minus right, y is lower minus upper. Away
        // from the borders, with side 3, a ramp rising by 1 per pixel to the right gives dx = -8,
        // and one rising downwards gives dy = 8.
        const int dx = sumUnder(ofX, scene, i, j), dy = -sumUnder(ofY, scene, i, j);
        ASSERT_EQ(x[j][i], dx);
        ASSERT_EQ(y[j][i], dy);
        ASSERT_EQ(length[j][i], std::abs(dx) + std::abs(dy));
        // Exact equality holds because anglesOf makes the same float call with the same parts.
        ASSERT_EQ(direction[j][i], std::atan2(float(dy), float(dx))) << dx << ' ' << dy;
      }
  }
}
TEST(WholeGradients, HaveTwoPartsALengthAndADirection) {
  testGradients<u8, s16>();
  testGradients<u16, float>();
  testGradients<float, float>();
}

TEST(WholeGradients, CheckOnlyWhatIsWanted) {
  u16 image[4] = {};
  float results[4] = {7};
  u8 buffer[100];
  // The mask code 34 is wrong in every call, yet shows up only in the last, once all earlier
  // checks pass.
  const auto find = [&](const GradientImages<float>& to, int srcStep, ZepRoiSize size, int norm, int border) {
    return findGradients<u16, float>(image, srcStep, to, size, 34, norm, border, 0, anglesOf, buffer);
  };
  const Image<float> odd{results, 6}, good{results, 8};
  // Each call has several errors and mends the one reported before it, which fixes the order:
  // border, source step, steps of the results, size, mask. A step of 6 is no multiple of a float's
  // 4 bytes.
  EXPECT_EQ(find({odd, {}, {}, {}}, 0, {0, 1}, 3, 2), zepStsBorderErr);
  EXPECT_EQ(find({odd, {}, {}, {}}, 0, {0, 1}, 3, 3), zepStsStepErr);
  EXPECT_EQ(find({odd, {}, {}, {}}, 3, {0, 1}, 3, 3), zepStsNotEvenStepErr);
  EXPECT_EQ(find({{}, odd, {}, {}}, 4, {0, 1}, 3, 3), zepStsNotEvenStepErr);
  // The norm 3 is refused when a length is wanted, before the step of the direction is looked at;
  // without a length, in the next call, it goes unnoticed.
  EXPECT_EQ(find({{}, {}, good, odd}, 4, {0, 1}, 3, 3), zepStsBadArgErr);
  EXPECT_EQ(find({{}, {}, {}, odd}, 4, {0, 1}, 3, 3), zepStsNotEvenStepErr);
  EXPECT_EQ(find({good, {}, {}, {}}, 4, {0, 1}, 3, 3), zepStsSizeErr);
  EXPECT_EQ(find({good, {}, {}, {}}, 4, {2, 1}, 3, 3), zepStsMaskSizeErr);
  EXPECT_EQ(results[0], 7);
}

TEST(WholeGradients, HaveLengthsWithAScaleFactor) {
  struct Case {
    s16 x, y;
    int scaleFactor, length;
  };
  // The length is the root of x * x + y * y, divided by 2 to the scale factor, rounded to nearest
  // with halves to even and capped at 32767. So 1 / 2 gives 0, 3 / 2 gives 2 and 7 / 2 gives 4,
  // while 46340.95 is capped at factor 0 and becomes 23170 at factor 1. The smallest factor
  // overflows for any length but 0.
  for (const Case& c : {Case{-3, 4, 0, 5},
                        {2, 3, 0, 4},
                        {1, 0, 1, 0},
                        {3, 0, 1, 2},
                        {7, 0, 1, 4},
                        {16385, 0, 15, 1},
                        {-32768, -32768, 0, 32767},
                        {-32768, -32768, 1, 23170},
                        {-32768, -32768, 16, 1},
                        {1, 1, -14, 23170},
                        {0, 0, INT32_MIN, 0},
                        {0, 1, INT32_MIN, 32767},
                        {-32768, -32768, 17, 0}}) {
    // No length is negative, so a value that was never stored would be noticed.
    s16 length = -1;
    EXPECT_EQ(zepsMagnitude_16s_Sfs(&c.x, &c.y, &length, 1, c.scaleFactor), zepStsNoErr);
    EXPECT_EQ(length, c.length) << c.x << ' ' << c.y << ' ' << c.scaleFactor;
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
