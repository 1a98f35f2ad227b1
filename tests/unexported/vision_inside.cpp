// What no export of the vision families reaches.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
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

// The last four are borders that only rows have.
constexpr int kBorders[] = {zepReplicate,
                            zepMirror,
                            zepConstant,
                            zepMoreAround,
                            zepMirror | zepMoreRight | zepMoreBelow,
                            zepConstant | zepMoreLeft | zepMoreAbove,
                            int(kPeriodic),
                            int(kPeriodic) | zepMoreLeft,
                            int(kMirrorWithEdge),
                            int(kMirrorWithEdge) | zepMoreRight};
constexpr auto kBordersOfImages = std::span(kBorders).first<6>();

BorderedImage<float> imageOf(const Scene<float>& scene, Size mask) {
  return {{scene.image(), scene.step()}, scene.size, scene.border, reachOf(mask), scene.value};
}

// What stands at x of a row.
float pixelAt(const Scene<float>& row, int x) {
  const int width = row.size.width;
  const bool isInMemory = (x >= 0 && x < width) || row.border & (x < 0 ? zepMoreLeft : zepMoreRight);
  const Border border{row.border & 15};
  // Adding twice the width keeps the dividend from going negative for the two pixels that five
  // taps reach, even at width 1: x = -2 gives (-2 + 2) % 1 = 0.
  if (!isInMemory && border == kPeriodic) return row.at((x + 2 * width) % width, 0);
  // The edge pixel is repeated, so -1 maps to 0 and width to width - 1. One reflection may land
  // beyond the other end, hence the recursion: at width 1 without flags, -2 goes to 1 and then to
  // 0.
  if (!isInMemory && border == kMirrorWithEdge) return pixelAt(row, x < 0 ? -1 - x : 2 * width - 1 - x);
  return row.at(x, 0);
}

// Compares a row kernel with the plain sum of weights times pixels, exactly and without tolerance.
// weights[0] belongs to the leftmost pixel, taps / 2 to the left of x, so the list is not reversed
// as in a convolution.
template <class Kernel>
void testRow(std::vector<int> weights) {
  const int taps = int(weights.size());
  Numbers numbers;
  for (int width = 1; width <= 40; ++width)
    for (const int border : kBorders) {
      const Scene<float> scene({width, 1}, {taps, 1}, border, Edge::right, numbers);
      const Guarded<float> results(width, 1, Edge::right);
      std::vector<float> framed(width + taps - 1);
      filterBorderedRow<Kernel>(imageOf(scene, {taps, 1}), 0, framed.data(), results.data);
      for (int x = 0; x < width; ++x) {
        float expected = 0;
        for (int k = 0; k < taps; ++k) expected += weights[k] * pixelAt(scene, x + k - taps / 2);
        ASSERT_EQ(results.data[x], expected) << weights[0] << ' ' << weights[1] << ", " << x << " of "
                                             << width << ", border 0x" << std::hex << border;
      }
    }
}

TEST(WindowKernels, WeighTheNeighboursInARow) {
  testRow<SumOf<3>>({1, 1, 1});
  testRow<SumOf<5>>({1, 1, 1, 1, 1});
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

// The order in which a kernel adds depends on x, the width, the border and in one case the
// variant. Large values that cancel make it visible: from 2^26 to 2^27 floats lie 8 apart, so a
// small term added to 2^26 is rounded, while one added after the large ones have cancelled
// survives whole.
TEST(WindowKernels, AddInTheOrderOfThePlace) {
  using Window = std::array<float, 5>;
  const auto resultAt = [](int x, int width, auto kernel, int border = zepMoreAround,
                           Window window = {0x1p26f, 1, 1, 0, -0x1p26f}) {
    std::vector<float> memory(width + 4), framed(width + 4), results(width);
    // The row starts two floats into memory, so copying to index x puts window[2] at pixel x. With
    // zepMoreAround even x = 0 has real pixels to its left.
    std::copy_n(window.begin(), 5, memory.begin() + x);
    const BorderedImage<float> row({memory.data() + 2, 0}, Size{width, 1}, border, reachOf({5, 1}), 0);
    filterBorderedRow<decltype(kernel)>(row, 0, framed.data(), results.data());
    return results[x];
  };
  // The ends cancel first, which leaves 4 + 6 = 10. On the shorter row below, the small terms meet
  // 2^26 before its opposite does, and 10 is rounded to 8.
  EXPECT_EQ(resultAt(3, 20, BinomialOfFive{}), 10);
  EXPECT_EQ(resultAt(3, 9, BinomialOfFive{}), 8);
  EXPECT_EQ(resultAt(5, 20, BinomialOfFive{}, zepMoreAround, {0x1p26f, -0x1p24f, 0.5f, 0, 0}), 0);
  // The middle term is 6 x 0.5 = 3. Added to 2^26 it vanishes, which gives 0. Added to -2^26 it
  // gives -2^26 + 4, as floats just below 2^26 lie 4 apart, and 4 remains.
  EXPECT_EQ(resultAt(0, 9, BinomialOfFive{}, zepMoreAround, {0x1p26f, 0, 0.5f, 0, -0x1p26f}),
            kVariant < 4 ? 0 : 4);
  EXPECT_EQ(resultAt(3, 20, CurvatureOfFive{}), -2);
  EXPECT_EQ(resultAt(3, 10, CurvatureOfFive{}), 0);

  // The ones add up to 3 if both large values meet first. Strictly from left to right, lastButOne
  // loses the 1 that precedes -2^26 and gives 2. A result of 0 means that all three were lost
  // beside a large value.
  const Window last = {0x1p26f, 1, 1, -0x1p26f, 1}, lastButOne = {0x1p26f, 1, -0x1p26f, 1, 1};
  EXPECT_EQ(resultAt(10, 11, SumOf<5>{}, zepConstant | zepMoreRight, last), 3);
  EXPECT_EQ(resultAt(10, 11, SumOf<5>{}, int(kPeriodic) | zepMoreRight, last), 0);
  EXPECT_EQ(resultAt(9, 11, SumOf<5>{}, zepMirror | zepMoreRight, lastButOne), 3);
  EXPECT_EQ(resultAt(9, 11, SumOf<5>{}, zepMoreAround, lastButOne), 2);
  // Pixels 11 and 12 mirror to 10 and 9, so the terms are 2^24, 1, -2^24, -2^24 and 1. From left
  // to right the first 1 would be lost, and the sum be -2^24 + 1.
  EXPECT_EQ(resultAt(10, 11, SumOf<5>{}, int(kMirrorWithEdge), {0x1p24f, 1, -0x1p24f}), -0x1p24f + 2);

  // Mirrored, both neighbours of the last pixel are the same infinity. Subtracting them would give
  // NaN, which equals nothing, so the slope there has to become 0 in another way.
  const Window infinite = {0, INFINITY};  // and its mirror image
  EXPECT_EQ(resultAt(20, 21, SlopeOfThree{}, zepMirror, infinite), 0);
  EXPECT_EQ(resultAt(9, 10, OppositeSlope{}, zepMirror, infinite), 0);
}

TEST(WindowKernels, WeighRows) {
  // Column 0 holds another power of ten in each row, so the digits of a result show the weight of
  // each row. Kernels of three rows use the first three pointers: 100 - 1 = 99.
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
  // The ones weigh 4 + 6 + 4 = 14. That is exact if 1e8 and -1e8 cancel first; otherwise it is
  // rounded to 16, since floats near 1e8 lie 8 apart.
  const std::vector<float> rows[] = {std::vector<float>(10, 1e8f), std::vector<float>(10, 1),
                                     std::vector<float>(10, -1e8f)};
  const float* const window[] = {rows[0].data(), rows[1].data(), rows[1].data(), rows[1].data(),
                                 rows[2].data()};
  // Offset 0 starts on a 32-byte boundary, offset 1 does not. In variants below 4, only the first
  // eight floats of the aligned run add the ends first.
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

// Compares filter(image, dst, buffer) with its definition, also in place.
template <class Filter>
void testImages(std::vector<std::vector<int>> weights, float factor, Filter filter) {
  const ZepRoiSize mask{int(weights[0].size()), int(weights.size())};
  Numbers numbers;
  for (const ZepRoiSize size : {ZepRoiSize{1, 1}, {2, 2}, {5, 1}, {9, 7}, {40, 21}})
    for (const int border : kBordersOfImages) {
      const Scene<float> scene(size, mask, border, Edge::right, numbers);
      const Guarded<float> results(size.width, size.height, Edge::right);
      int32_t bytes;
      ZEP_VARIANT::zepiEigenValsVecsGetBufferSize_32f_C1R(size, mask.height, mask.height, &bytes);
      std::vector<u8> buffer(bytes);
      filter(scene, Image<float>{results.data, results.step}, buffer.data());
      for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) {
          float sum = 0;
          for (int j = 0; j < mask.height; ++j)
            for (int i = 0; i < mask.width; ++i)
              sum += weights[j][i] * scene.at(x + i - mask.width / 2, y + j - mask.height / 2);
          ASSERT_EQ(results[y][x], sum * factor) << x << ' ' << y << ", border 0x" << std::hex << border;
        }
      // Filtering in place overwrites the scene, so this has to follow the loop that reads the
      // expected pixels from it. The results just verified serve as the reference.
      const Image<float> inPlace{scene.image(), scene.step()};
      filter(scene, inPlace, buffer.data());
      for (int y = 0; y < size.height; ++y)
        ASSERT_TRUE(std::equal(results[y], results[y] + size.width, inPlace.row(y)))
            << "in place, row " << y << ", border 0x" << std::hex << border;
    }
}

// Splits a mask into a row kernel and a column kernel, so weights must be their outer product: the
// column weight -1 turns the row 1, 2, 0, -2, -1 into -1, -2, 0, 2, 1. For each y,
// slideFilteredRows hands over kRows filtered rows, which filterColumns combines into one row of
// dst.
template <class Kernel, int kRows, class Columns>
void testColumns(std::vector<std::vector<int>> weights, Columns columns) {
  testImages(weights, 1, [=](const Scene<float>& scene, Image<float> dst, u8* buffer) {
    slideFilteredRows<Kernel, kRows>(imageOf(scene, {Kernel::kTaps, kRows}), Workspace(buffer),
                                     [&](std::ptrdiff_t y, const float* const* rows) {
                                       filterColumns(rows, dst.row(y), scene.size.width, columns);
                                     });
  });
}

TEST(WindowKernels, FilterImages) {
  testColumns<SlopeOfFive, 3>({{-1, -2, 0, 2, 1}, {0, 0, 0, 0, 0}, {1, 2, 0, -2, -1}}, ColumnSlopeOfThree{});
  testColumns<BinomialOfThree, 5>({{-1, -2, -1}, {-2, -4, -2}, {0, 0, 0}, {2, 4, 2}, {1, 2, 1}},
                                  ColumnSlopeOfFive{});
  testImages({{2, 0, 2}, {0, -8, 0}, {2, 0, 2}}, 1,
             [](const Scene<float>& scene, Image<float> dst, u8* buffer) {
               filterLaplace(imageOf(scene, {3, 3}), dst, Workspace(buffer));
             });
}

TEST(WindowMeans, TakeEveryBorder) {
  const auto meansOf = [](ZepMaskSize mask) {
    return [mask](const Scene<float>& scene, Image<float> dst, u8* buffer) {
      EXPECT_EQ(zepiFilterBoxMeanBorder_32f_C1R(scene.image(), scene.step(), dst.first, int(dst.step),
                                                scene.size, mask, scene.border, scene.value, buffer),
                zepStsNoErr);
    };
  };
  testImages(std::vector(3, std::vector(3, 1)), 0.111111112f, meansOf(zepMask3x3));
  testImages(std::vector(5, std::vector(5, 1)), 0.04f, meansOf(zepMask5x5));
}

// Fixes the order of the checks: steps, border, mask size. Each call still holds the faults that
// are checked later. Two floats take 8 bytes, so a step of 4 is too small, and 10 is no multiple
// of 4.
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
  // Each column is a symmetric matrix with xx and yy on its diagonal. The first has the
  // eigenvalues 2 and 4, the second 1 and 6.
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
    // Three of the five numbers give 0 and two give 1, which makes ragged regions. T(-1) is never
    // drawn, so in expected it can also mark the pixels already visited.
    image.draw([&](int, int) { return T(numbers.below(5) / 3); });
    Picture<T> expected = image;

    const T old = image.get(seed.x, seed.y);
    std::vector<ZepPoint> open = {seed};
    ZepPoint first = seed, last = seed;
    // Pixels are marked when they enter the list, not when they are taken up, so each enters once
    // and the length of the list is the area.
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
    // As a u16, 0x10005 is 5, the value that both pixels hold.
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
  // Six columns by three rows. All slopes run along x, so a pixel competes with its left and right
  // neighbours.
  const std::vector<s16> dx = {0, 4, 0, 0, 7, 7, 0, 4, 0, 0, 0, 0, 0, 9, 0, 0, 4, -32768}, dy(18);
  const auto edgesOf = [&](int low, int high) {
    std::vector<u8> edges(18), buffer(2000);
    EXPECT_EQ(
        findEdges({dx.data(), 12}, {dy.data(), 12}, {edges.data(), 6}, {6, 3}, low, high, buffer.data()),
        zepStsNoErr);
    return edges;
  };
  constexpr u8 x = 255;
  // Thresholds must be exceeded, not just met. 9 is above 8 and carries along the two 4s over it,
  // which are above 3. The 7s are above 3 only and touch no strong pixel. The 4 beside -32768 is
  // no maximum along x.
  EXPECT_EQ(edgesOf(3, 8), (std::vector<u8>{0, x, 0, 0, 0, 0, 0, x, 0, 0, 0, 0, 0, x, 0, 0, 0, x}));
  EXPECT_EQ(edgesOf(4, 8), (std::vector<u8>{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, x, 0, 0, 0, x}));
  // Both 7s are strong now, but of two equal neighbours only the left one stays, which keeps the
  // edge thin.
  EXPECT_EQ(edgesOf(6, 6), (std::vector<u8>{0, 0, 0, 0, x, 0, 0, 0, 0, 0, 0, 0, 0, x, 0, 0, 0, x}));
}

TEST(EdgesOfIntegers, AreNoStrongerThan65535) {
  // The absolute slopes add up to 65536. That there is no edge at a threshold of 65535 shows that
  // the strength stops at this value, which still exceeds 65534.
  const s16 least = -32768;
  u8 edge, buffer[1000];
  for (const int high : {65534, 65535}) {
    EXPECT_EQ(findEdges({&least, 2}, {&least, 2}, {&edge, 1}, {1, 1}, 0, high, buffer), zepStsNoErr);
    EXPECT_EQ(edge, high < 65535 ? 255 : 0);
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
