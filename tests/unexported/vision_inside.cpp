// What no export of the vision families reaches.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "support/pictures.h"
#include "support/scene.h"
#include "unexported/vision/canny.h"
#include "unexported/vision/gradients.h"
#include "unexported/vision/one_region.h"
#include "unexported/vision/window_kernels.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// ---- Kernels

template <class Kernel>
void testRow(std::vector<int> weights) {
  const int taps = int(weights.size());
  Numbers numbers;
  for (int width = 1; width <= 40; ++width) {
    std::vector<float> row(width + taps), results(width + 1, -1);
    for (float& x : row) x = float(numbers.below(1000));
    filterRow<Kernel>(row.data() + taps / 2, results.data(), width);
    for (int x = 0; x < width; ++x) {
      float expected = 0;
      for (int k = 0; k < taps; ++k) expected += weights[k] * row[x + k];
      ASSERT_EQ(results[x], expected) << weights[0] << ' ' << weights[1] << ", width " << width;
    }
    ASSERT_EQ(results[width], -1);
  }
}

TEST(WindowKernels, WeighTheNeighboursInARow) {
  testRow<SlopeOfThree>({1, 0, -1});
  testRow<SlopeOfFive>({1, 2, 0, -2, -1});
  testRow<OppositeSlope>({-1, 0, 1});
  testRow<CurvatureOfThree>({1, -2, 1});
  testRow<CurvatureOfFive>({1, 0, -2, 0, 1});
  testRow<BinomialOfThree>({1, 2, 1});
  testRow<BinomialOfFive>({1, 4, 6, 4, 1});
  testRow<Scharr>({3, 10, 3});
  testRow<SumOfNeighbours>({1, 0, 1});
}

TEST(WindowKernels, AddInTheOrderOfTheStretch) {
  const auto resultAt = [](int x, int width, auto kernel) {
    std::vector<float> row(width + 4), results(width);
    const float window[] = {0x1p26f, 1, 1, 0, -0x1p26f};
    std::copy_n(window, 5, row.begin() + x);
    filterRow<decltype(kernel)>(row.data() + 2, results.data(), width);
    return results[x];
  };
  EXPECT_EQ(resultAt(3, 20, BinomialOfFive{}), 10);
  EXPECT_EQ(resultAt(3, 9, BinomialOfFive{}), 8);
  EXPECT_EQ(resultAt(3, 20, CurvatureOfFive{}), -2);
  EXPECT_EQ(resultAt(3, 10, CurvatureOfFive{}), 0);
}

TEST(WindowKernels, WeighRows) {
  const float rows[5][20] = {{1}, {10}, {100}, {1000}, {10000}};
  const float* window[5];
  std::transform(rows, rows + 5, window, [](const float* row) { return row; });
  const auto resultOf = [&](auto kernel) {
    float results[20];
    filterColumns(window, results, 20, kernel);
    return results[0];
  };
  EXPECT_EQ(resultOf(ColumnSlopeOfThree{}), 99);
  EXPECT_EQ(resultOf(ColumnSlopeOfFive{}), 9999 + 2 * 990);
  EXPECT_EQ(resultOf(ColumnCurvatureOfFive{}), 10001 - 200);
  EXPECT_EQ(resultOf(Laplace{}), 2 * 101 - 8 * 10);
}

TEST(WindowKernels, AddToWhatIsThere) {
  const std::vector<float> rows[] = {std::vector<float>(10, 1e8f), std::vector<float>(10, 1),
                                     std::vector<float>(10, -1e8f)};
  const float* const window[] = {rows[0].data(), rows[1].data(), rows[1].data(), rows[1].data(),
                                 rows[2].data()};
  for (const int offset : {0, 1}) {
    alignas(32) float results[12] = {};
    addBinomialOfFive(window, results + offset, 10);
    for (int x = 0; x < 10; ++x)
      EXPECT_EQ(results[offset + x], kVariant < 4 && offset == 0 && x < 8 ? 14 : 16) << x;
    addBinomialOfFive(window, results + offset, 10);
    EXPECT_EQ(results[offset + 9], 32);
    EXPECT_EQ(results[offset + 10], 0);
  }
}

TEST(WindowMeans, TakeEveryBorder) {
  Numbers numbers;
  const float factors[] = {0.111111112f, 0.04f};
  for (const int side : {3, 5})
    for (const ZepRoiSize size : {ZepRoiSize{1, 1}, {2, 2}, {5, 1}, {9, 7}, {40, 21}})
      for (const int border :
           {zepReplicate + 0, zepMirror + 0, zepConstant + 0, zepMoreAround + 0,
            zepMirror | zepMoreRight | zepMoreBelow, zepConstant | zepMoreLeft | zepMoreAbove}) {
        const ZepRoiSize mask{side, side};
        const Scene<float> scene(size, mask, border, Edge::right, numbers);
        const Guarded<float> means(size.width, size.height, Edge::right);
        int32_t bytes;
        ZEP_VARIANT::zepiEigenValsVecsGetBufferSize_32f_C1R(size, side, side, &bytes);
        std::vector<u8> buffer(bytes);
        ASSERT_EQ(zepiFilterBoxMeanBorder_32f_C1R(scene.image(), scene.step(), means.data, means.step, size,
                                                  side * 11, border, scene.value, buffer.data()),
                  zepStsNoErr);
        for (int y = 0; y < size.height; ++y)
          for (int x = 0; x < size.width; ++x) {
            float sum = 0;
            for (int i = 0; i < side * side; ++i)
              sum += scene.at(x + i % side - side / 2, y + i / side - side / 2);
            ASSERT_EQ(means[y][x], sum * factors[side / 4]) << x << ' ' << y << ", border " << border;
          }
      }
}

TEST(WindowMeans, RefuseWhatTheyCannotDo) {
  float image[8] = {};
  u8 buffer[1000];
  const auto filter = [&](int srcStep, int dstStep, ZepMaskSize mask, ZepBorderType border) {
    return zepiFilterBoxMeanBorder_32f_C1R(image, srcStep, image, dstStep, {2, 1}, mask, border, 0, buffer);
  };
  EXPECT_EQ(filter(8, 4, 34, 2), zepStsStepErr);
  EXPECT_EQ(filter(10, 8, 34, 2), zepStsNotEvenStepErr);
  EXPECT_EQ(filter(8, 8, 34, 2), zepStsBorderErr);
  EXPECT_EQ(filter(8, 8, 34, 1), zepStsMaskSizeErr);
}

// ---- Gradients

TEST(Gradients, GiveProductsAndTheSmallerEigenvalue) {
  const std::vector<s16> dx = {-32768, 300, 3}, dy = {-32768, -200, 4};
  const auto image = [](auto& row) { return Image{row.data(), 0}; };
  std::vector<float> products(3);
  multiplyDerivatives({3, 1}, image(dx), image(dy), image(products));
  EXPECT_EQ(products, (std::vector<float>{0x1p30f, -60000, 12}));
  const std::vector<float> xx = {3, 2, 0}, yy = {3, 5, 0}, xy = {1, 2, 0};
  findSmallerEigenvalues({3, 1}, image(xx), image(yy), image(xy), 0.5f, 4, image(products));
  EXPECT_EQ(products, (std::vector<float>{2, 1, 0}));
}

// ---- Regions

template <class T>
void testFill(ZepNeighbours neighbours) {
  Numbers numbers;
  for (int run = 0; run < 200; ++run) {
    const ZepRoiSize size{1 + numbers.below(40), 1 + numbers.below(12)};
    const ZepPoint seed{numbers.below(size.width), numbers.below(size.height)};
    Picture<T> image(size.width, size.height, 0, 4);
    image.draw([&](int, int) { return T(numbers.below(5) / 3); });
    Picture<T> expected = image;

    const T old = image.get(seed.x, seed.y);
    std::vector<ZepPoint> open = {seed};
    ZepPoint first = seed, last = seed;
    expected.set(seed.x, seed.y, T(-1));
    for (std::size_t i = 0; i < open.size(); ++i) {
      const auto [x, y] = open[i];
      first = {std::min(first.x, x), std::min(first.y, y)};
      last = {std::max(last.x, x), std::max(last.y, y)};
      for (int j = std::max(y - 1, 0); j <= std::min(y + 1, size.height - 1); ++j)
        for (int k = std::max(x - 1, 0); k <= std::min(x + 1, size.width - 1); ++k)
          if (expected.get(k, j) == old && (neighbours == zepEightNeighbours || j == y || k == x)) {
            expected.set(k, j, T(-1));
            open.push_back({k, j});
          }
    }
    std::vector<u8> buffer(7 + 24 * size.height * ((size.width + 1) / 2));
    FilledRegion region;
    ASSERT_EQ(fillRegion(image.data(), image.step, size, seed, T(-1), neighbours, &region, buffer.data()),
              zepStsNoErr);
    ASSERT_TRUE(image == expected) << run;
    EXPECT_EQ(region.area, open.size());
    EXPECT_EQ(region.value, T(-1));
    EXPECT_EQ(region.x, first.x);
    EXPECT_EQ(region.y, first.y);
    EXPECT_EQ(region.width, last.x - first.x + 1);
    EXPECT_EQ(region.height, last.y - first.y + 1);
  }
}

TEST(SeedFill, FillsAndMeasuresOneRegion) {
  testFill<u8>(zepEightNeighbours);
  testFill<u8>(zepFourNeighbours);
  testFill<u16>(zepEightNeighbours);
  testFill<u16>(zepFourNeighbours);
}

TEST(SeedFill, LeavesTheRestAlone) {
  u16 image[] = {5, 5};
  u8 buffer[64];
  FilledRegion region{};
  region.area = 7;
  const auto fill = [&](int step, ZepPoint seed) {
    return fillRegion(image, step, {2, 1}, seed, 0x10005, zepFourNeighbours, &region, buffer);
  };
  EXPECT_EQ(fill(3, {2, 0}), zepStsStepErr);
  EXPECT_EQ(fill(5, {2, 0}), zepStsNotEvenStepErr);
  EXPECT_EQ(fill(4, {2, 0}), zepStsOutOfRangeErr);
  EXPECT_EQ(fill(4, {0, -1}), zepStsOutOfRangeErr);
  EXPECT_EQ(fill(4, {0, 0}), zepStsNoErr);  // it has this value already
  EXPECT_EQ(region.area, 7);
}

// ---- Edges

TEST(EdgesOfIntegers, LieAboveTheThresholds) {
  const std::vector<s16> dx = {0, 4, 0, 0, 7, 7, 0, 4, 0, 0, 0, 0, 0, 9, 0, 0, 4, -32768}, dy(18);
  const auto edgesOf = [&](int low, int high) {
    std::vector<u8> edges(18), buffer(2000);
    EXPECT_EQ(
        findEdges({dx.data(), 12}, {dy.data(), 12}, {edges.data(), 6}, {6, 3}, low, high, buffer.data()),
        zepStsNoErr);
    return edges;
  };
  constexpr u8 x = 255;
  EXPECT_EQ(edgesOf(3, 8), (std::vector<u8>{0, x, 0, 0, 0, 0, 0, x, 0, 0, 0, 0, 0, x, 0, 0, 0, x}));
  EXPECT_EQ(edgesOf(4, 8), (std::vector<u8>{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, x, 0, 0, 0, x}));
  EXPECT_EQ(edgesOf(6, 6), (std::vector<u8>{0, 0, 0, 0, x, 0, 0, 0, 0, 0, 0, 0, 0, x, 0, 0, 0, x}));
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
