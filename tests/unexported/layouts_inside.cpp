// Complex points in other layouts than pairs, and their magnitudes.
#include "unexported/transforms/layouts.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "unexported/transforms/magnitudes.h"

namespace zep::ZEP_VARIANT::dft {
namespace {

TEST(Layouts, OrderTheParts) {
  // Two rows of two blocks of 4 numbers fill 16 places. The last one must stay 0.
  float re[12], im[12], blocks[17] = {}, back[2][12] = {};
  for (int i = 0; i < 12; ++i) re[i] = float(i + 1), im[i] = float(-i - 1);
  // Source rows begin 5 points apart but only 4 are copied, so 5 and -5 are missing from the
  // blocks and the second row begins with 6.
  copyRows(SeparateParts<const float>{re, im}, 5, Blocks<float>{blocks}, 4, 2, 4);  // with a gap between rows
  EXPECT_EQ(std::vector(blocks, blocks + 17),
            (std::vector<float>{1, 2, 3, 4, -1, -2, -3, -4, 6, 7, 8, 9, -6, -7, -8, -9, 0}));
  copyRows(Blocks<const float>{blocks}, 4, SeparateParts<float>{back[0], back[1]}, 5, 2, 4);
  for (int i = 0; i < 12; ++i) {
    // Places 4 and 9 to 11 belong to no row and keep their zeros.
    const bool isInRow = i % 5 < 4 && i < 9;
    EXPECT_TRUE(back[0][i] == (isInRow ? re[i] : 0) && back[1][i] == (isInRow ? im[i] : 0)) << i;
  }
}

// In place, around a transform that tells whether it got the right points
TEST(Layouts, SurroundTransforms) {
  for (int n = 1; n <= 9; ++n) {
    // The 7 behind the n points of each array must survive. The room takes the points as n pairs.
    std::vector<double> re(n + 1, 7), im(n + 1, 7), room(2 * n);
    for (int i = 0; i < n; ++i) re[i] = i, im[i] = 10 * i;
    const SeparateParts<double> parts{re.data(), im.data()};
    // The real parts gain 0.25 and the imaginary ones 0.5 only if the transform sees them as pairs
    // with the real part first.
    transformBetween(parts, parts, n, room.data(), [n](double* x) {
      for (int i = 0; i < 2 * n; ++i) x[i] += i % 2 ? 0.5 : 0.25;
    });
    for (int i = 0; i < n; ++i) EXPECT_TRUE(re[i] == i + 0.25 && im[i] == 10 * i + 0.5) << n << ' ' << i;
    EXPECT_TRUE(re[n] == 7 && im[n] == 7);
  }
}

TEST(Magnitudes, OfIntegers) {
  // Magnitudes are divided by 2 to the scale factor, halves go to the even neighbour, and what is
  // too large becomes 32767. So 5 / 2 = 2.5 gives 2 but 7 / 2 = 3.5 gives 4, and 16384 / 32768 =
  // 0.5 gives 0. The largest, 46340.95, is cut off unscaled, but fits when halved as 23170.
  const struct {
    s16 re, im;
    int scaleFactor, magnitude;
  } cases[] = {{3, 4, 0, 5},       {3, 4, 1, 2},       {7, 0, 1, 4},
               {3, 4, -1, 10},     {16384, 0, 15, 0},  {16385, 0, 15, 1},
               {1, 0, -15, 32767}, {-5, -12, 0, 13},   {-32768, -32768, 0, 32767},
               {0, 0, -15, 0},     {1, 1, -15, 32767}, {-32768, -32768, 1, 23170}};
  for (const auto& c : cases)
    for (const int n : {1, 19}) {
      // The real part is in the low half. Without the cast to u16 the sign of a negative one, such
      // as -5, would spread over the imaginary part.
      const std::vector<s32> numbers(n, s32(u32(c.im) << 16 | u16(c.re)));
      std::vector<s16> scaled(n);
      std::vector<float> exact(n);
      magnitudes(numbers.data(), scaled.data(), n, c.scaleFactor);
      magnitudes(numbers.data(), exact.data(), n);
      EXPECT_EQ(scaled, std::vector<s16>(n, s16(c.magnitude))) << c.re << ' ' << c.im << ' ' << c.scaleFactor;
      EXPECT_EQ(exact, std::vector<float>(n, float(std::hypot(double(c.re), double(c.im)))));
    }
}

// Squares of some would be infinite or vanish.
TEST(Magnitudes, OfAllSizes) {
  // The square of 3e30 is 9e60, far above the largest float, and that of 3e-30 is below the
  // smallest one.
  const float numbers[][2] = {{3, 4}, {3e30f, -4e30f}, {-3e-30f, 4e-30f}, {0, -0.f}, {INFINITY, 1}, {5, 12}};
  for (int n = 1; n <= 6; ++n) {
    // One number more than the longest run, to see that nothing is written behind n.
    float lengths[7] = {};
    magnitudes(numbers[0], lengths, n);
    for (int i = 0; i < n; ++i) EXPECT_FLOAT_EQ(lengths[i], std::hypot(numbers[i][0], numbers[i][1])) << i;
    EXPECT_EQ(lengths[n], 0);
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT::dft
