/*
 * Tests the function that gives two eigenvalues and their eigenvectors for the gradient matrix
 * around each pixel. The model builds that matrix from the definition in double precision and then
 * asks whether the returned vectors are stretched by the returned values, so it needs no solver of
 * its own. A second test pins the exact bits with a hash for each variant, under two rounding
 * modes. The last one walks through the argument checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <vector>

#include "support/guarded.h"
#include "support/hash.h"
#include "support/pictures.h"
#include "support/wanted_variant.h"
#include "zep.h"

namespace {

// Mirrors the six floats that the function writes for a pixel, so their order must not change: the
// output pointer is the address of the first `larger`.
struct Record {
  float larger, smaller, x1, y1, x2, y2;
};

struct Setting {
  int kernelKind, derivSize, meanSize;
};

// With a buffer of exactly the reported size.
std::vector<Record> analyze(Picture<float>& image, Setting s) {
  const auto [width, height] = image.size;
  int32_t bytes;
  EXPECT_EQ(zepiEigenValsVecsGetBufferSize_32f_C1R(image.size, s.derivSize, s.meanSize, &bytes), zepStsNoErr);
  const Guarded<uint8_t> buffer(bytes, 1, Edge::right);
  const Guarded<Record> records(width, height, Edge::right);
  // The records go out as plain floats, with their step in bytes.
  EXPECT_EQ(zepiEigenValsVecs_32f_C1R(image.data(), image.step, &records.data->larger, records.step,
                                      image.size, s.kernelKind, s.derivSize, s.meanSize, buffer.data),
            zepStsNoErr);
  std::vector<Record> result;
  for (int y = 0; y < height; ++y) result.insert(result.end(), records[y], records[y] + width);
  return result;
}

// The matrix of a pixel by its definition, with x to the right and y down.
struct Matrix {
  double xx, yy, xy;

  Matrix(const Picture<float>& image, int x, int y, Setting s) : xx(0), yy(0), xy(0) {
    static const std::vector<double> difference[] = {{-1, 0, 1}, {-1, -2, 0, 2, 1}};
    static const std::vector<double> smooth[] = {{1, 2, 1}, {1, 4, 6, 4, 1}}, scharr = {3, 10, 3};
    // 3 / 4 is 0 and 5 / 4 is 1, so the division picks the kernel of the right length.
    const auto& along = difference[s.derivSize / 4];
    // Kind 1 has weights for size 3 alone; with size 5 the loops below would read past their end.
    // The function itself refuses that pair.
    const auto& across = s.kernelKind == 1 ? scharr : smooth[s.derivSize / 4];
    const int reach = s.derivSize / 2, meanReach = s.meanSize / 2;
    // Pixels outside repeat the nearest one inside. This happens twice: a position of the window
    // is clamped first, then the pixels of the derivative around it.
    const auto inside = [](int i, int n) { return std::clamp(i, 0, n - 1); };
    for (int j = -meanReach; j <= meanReach; ++j)
      for (int i = -meanReach; i <= meanReach; ++i) {
        const int column = inside(x + i, image.size.width), row = inside(y + j, image.size.height);
        double dx = 0, dy = 0;
        for (int k = -reach; k <= reach; ++k)
          for (int l = -reach; l <= reach; ++l) {
            const double pixel =
                image.get(inside(column + l, image.size.width), inside(row + k, image.size.height));
            // The difference runs along the row for dx and along the column for dy, with the
            // smoothing across it.
            dx += pixel * along[l + reach] * across[k + reach];
            dy += pixel * along[k + reach] * across[l + reach];
          }
        xx += dx * dx, yy += dy * dy, xy += dx * dy;
      }
    // Dividing twice by meanSize turns the sums over the window into means.
    const double scale =
        (s.kernelKind == 1 ? 0.6125 : 1) / (s.derivSize == 3 ? 4080 : 65280) / s.meanSize / s.meanSize;
    xx *= scale, yy *= scale, xy *= scale;
  }
  // Whether it stretches a vector by this factor, and does not turn it.
  bool has(double value, double x, double y) const {
    const double tolerance = 1.1e-3 * (xx + yy);  // a matrix that turns little has the axes
    // Compares the matrix times the vector with the value times the vector, one coordinate at a
    // time. A zero vector would pass as well, so the test checks the lengths separately.
    return std::fabs(xx * x + xy * y - value * x) <= tolerance &&
           std::fabs(xy * x + yy * y - value * y) <= tolerance;
  }
};

TEST(Eigen, FindsValuesAndVectorsOfGradients) {
  constexpr Setting settings[] = {{0, 3, 3}, {0, 5, 5}, {1, 3, 5}, {1, 3, 3}, {2, 5, 3}, {2, 3, 5}};
  Numbers numbers;
  for (int width = 1; width < 36; ++width)
    for (const Setting& s : settings) {
      Picture<float> image(width, 1 + numbers.below(9), 0, 4);
      image.draw([&](int, int) { return float(numbers.below(200)); });
      const std::vector<Record> records = analyze(image, s);
      for (int i = 0; i < int(records.size()); ++i) {
        const Record& r = records[i];
        Matrix m(image, i % width, i / width, s);
        // The function is expected to give zeros once the determinant or a diagonal element falls
        // below a thousandth of the larger diagonal element. Between 0.9 and 1.1 of that limit
        // rounding may decide either way, so such pixels are not judged.
        const double determinant = m.xx * m.yy - m.xy * m.xy, limit = 0.001 * std::max(m.xx, m.yy);
        const auto about = ::testing::Message()
                           << "kind " << s.kernelKind << ", " << s.derivSize << ", " << s.meanSize
                           << ": pixel " << i % width << " of row " << i / width << " of " << width;
        if (std::min(determinant, std::min(m.xx, m.yy)) < 0.9 * limit) {
          ASSERT_TRUE(r.larger == 0 && r.smaller == 0 && r.x1 == 0 && r.y2 == 0) << about;
        } else if (determinant > 1.1 * limit && std::min(m.xx, m.yy) > 1.1 * limit) {
          // Reversing x changes the sign of dx, which cancels in the squares xx and yy and remains
          // in xy.
          if (s.kernelKind == 2) m.xy = -m.xy;  // there x goes to the left
          ASSERT_GE(r.larger, r.smaller) << about;
          ASSERT_TRUE(m.has(r.larger, r.x1, r.y1) && m.has(r.smaller, r.x2, r.y2)) << about;
          ASSERT_NEAR(std::hypot(r.x1, r.y1), 1, 1e-5) << about;
          ASSERT_NEAR(std::hypot(r.x2, r.y2), 1, 1e-5) << about;
        }
      }
    }
}

// Means whose sums all need rounding. Short rows, the last columns and the last of an odd number of rows are
// added in orders of their own.
TEST(Eigen, KeepsItsBits) {
  // Indexed by the variant; the first three share their bits, as do the last two.
  constexpr std::uint32_t expected[] = {2743420186, 2743420186, 2743420186,
                                        1954958204, 1119420521, 1119420521};
  std::uint32_t hash = 0;
  // The hash needs the same pictures in each run, so the order of the loops and of the draws
  // belongs to the expected values too.
  Numbers numbers(kSameInEveryRun);
  for (const int rounding : {FE_TONEAREST, FE_UPWARD})
    for (const int meanSize : {3, 5})
      for (const ZepRoiSize size : {ZepRoiSize{7, 1}, {9, 4}, {30, 5}}) {
        Picture<float> image(size.width, size.height, 0, 4);
        image.draw([&](int, int) { return float(numbers.below(1 << 16)); });
        // The changed rounding covers the analysis alone; the picture is drawn before it, and the
        // hash is taken after the mode is back.
        std::fesetround(rounding);
        const std::vector<Record> records = analyze(image, {0, 3, meanSize});
        std::fesetround(FE_TONEAREST);
        hash = hashOf(records, hash);
      }
  EXPECT_EQ(hash, expected[zep::variant]);
}

TEST(Eigen, ChecksItsArgumentsInOrder) {
  int32_t size = 7;
  EXPECT_EQ(zepiEigenValsVecsGetBufferSize_32f_C1R({0, 1}, 4, 3, nullptr), zepStsNullPtrErr);
  // A wrong size leaves the 7 in place, while the excessive 16000 x 16000 further down sets 0.
  EXPECT_EQ(zepiEigenValsVecsGetBufferSize_32f_C1R({0, 1}, 3, 3, &size), zepStsSizeErr);
  EXPECT_EQ(zepiEigenValsVecsGetBufferSize_32f_C1R({1, 1}, 4, 3, &size), zepStsSizeErr);
  EXPECT_EQ(zepiEigenValsVecsGetBufferSize_32f_C1R({1, 1}, 3, 7, &size), zepStsSizeErr);
  EXPECT_EQ(size, 7);
  EXPECT_EQ(zepiEigenValsVecsGetBufferSize_32f_C1R({16000, 16000}, 3, 3, &size), zepStsExceededSizeErr);
  EXPECT_EQ(size, 0);

  // Two rows of two records with 6 floats fill the 24 floats, so the smallest step for `dst` is 48
  // bytes.
  float src[4] = {}, dst[24];
  uint8_t buffer[8000];
  const auto call = [&](int srcStep, int dstStep, ZepRoiSize roi, Setting s) {
    return zepiEigenValsVecs_32f_C1R(src, srcStep, dst, dstStep, roi, s.kernelKind, s.derivSize, s.meanSize,
                                     buffer);
  };
  EXPECT_EQ(zepiEigenValsVecs_32f_C1R(nullptr, 8, dst, 48, {0, 2}, 0, 3, 3, buffer), zepStsNullPtrErr);
  // Several calls carry a later mistake as well: the empty size wins over the short step 7, the
  // short step 47 over the uneven 9, the uneven 50 over the unknown kind 3, and that kind over the
  // size 7.
  EXPECT_EQ(call(7, 48, {2, 0}, {0, 3, 3}), zepStsSizeErr);
  EXPECT_EQ(call(9, 47, {2, 2}, {0, 3, 3}), zepStsStepErr);
  EXPECT_EQ(call(8, 50, {2, 2}, {3, 3, 3}), zepStsNotEvenStepErr);
  EXPECT_EQ(call(8, 48, {2, 2}, {3, 7, 3}), zepStsBadArgErr);
  // Kind 1 does not accept a derivative of size 5, and the next call shows that a mean of size 4
  // is refused too.
  EXPECT_EQ(call(8, 48, {2, 2}, {1, 5, 3}), zepStsSizeErr);
  EXPECT_EQ(call(8, 48, {2, 2}, {0, 3, 4}), zepStsSizeErr);
  EXPECT_EQ(call(8, 48, {2, 2}, {0, 3, 3}), zepStsNoErr);
}

}  // namespace
