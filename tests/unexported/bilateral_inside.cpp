// Bilateral filters for pixels of three colours.
#include "unexported/filters/bilateral_colours.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "support/guarded.h"
#include "support/numbers.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// Makes the specification through the border calls, in guarded memory of exactly the sizes they
// ask for, and then runs filterColourDiscs on it directly.
template <class T>
class ColourFilter {
 public:
  ColourFilter(ZepRoiSize size, int radius, float valueVariance, float placeVariance)
      : sizes(sizesFor(size, radius)),
        block(sizes.spec, 1, Edge::right),
        buffer(sizes.buffer, 1, Edge::right) {
    EXPECT_EQ(ZEP_VARIANT::zepiFilterBilateralBorderInit(
                  zepBilateralGauss, size, radius, kType, 3, zepNormL1, valueVariance, placeVariance,
                  reinterpret_cast<ZepiFilterBilateralBorderSpec*>(block.data)),
              zepStsNoErr);
  }
  void run(const BorderedImage<Colours<T>>& src, Image<Colours<T>> dst) const {
    // The first byte of the block is taken as the distance in bytes from its start to the
    // DiscSpec.
    filterColourDiscs(src, dst, *reinterpret_cast<const DiscSpec*>(block.data + block.data[0]), buffer.data);
  }

 private:
  static constexpr ZepDataType kType = sizeof(T) == 1 ? zepType8u : zepType32f;
  struct Sizes {
    int spec, buffer;
  };
  static Sizes sizesFor(ZepRoiSize size, int radius) {
    Sizes sizes;
    EXPECT_EQ(ZEP_VARIANT::zepiFilterBilateralBorderGetBufferSize(zepBilateralGauss, size, radius, kType, 3,
                                                                  zepNormL1, &sizes.spec, &sizes.buffer),
              zepStsNoErr);
    return sizes;
  }

  // Must stay declared before block and buffer: members are initialised in this order, and both
  // take their lengths from it.
  const Sizes sizes;
  const Guarded<u8> block, buffer;
};

// The constant stands around the image.
template <class T>
void expectMean(const Guarded<Colours<T>>& src, const Colours<T>& constant, ZepPoint at, int radius,
                double valueVariance, double placeVariance, const Colours<T>& found) {
  const auto pixel = [&](int x, int y) -> const Colours<T>& {
    return x < 0 || y < 0 || x >= src.width || y >= src.height ? constant : src[y][x];
  };
  // The mean is computed again by the definition, in doubles. The middle weighs exp(0) = 1, so the
  // division by weights below can't be by zero.
  double sums[3] = {}, weights = 0;
  for (int dy = -radius; dy <= radius; ++dy)
    for (int dx = -radius; dx <= radius; ++dx) {
      const int distance = dx * dx + dy * dy;
      // Leaves a disc of the square: radius 1 keeps 5 pixels, radius 2 keeps 13.
      if (distance > radius * radius) continue;
      const Colours<T>&middle = src[at.y][at.x], &other = pixel(at.x + dx, at.y + dy);
      double difference = 0;
      for (int i = 0; i < 3; ++i) difference += std::abs(double(other.of[i]) - middle.of[i]);
      // With the variances 5000 and 4, a pixel next to the middle whose colours differ by 100 in
      // total weighs exp(-1/8 - 10000/10000), about 0.325.
      const double weight =
          std::exp(-distance / (2 * placeVariance) - difference * difference / (2 * valueVariance));
      weights += weight;
      for (int i = 0; i < 3; ++i) sums[i] += weight * other.of[i];
    }
  // Rounding to a byte moves the mean by up to 0.5, and the remaining 0.001 is for the arithmetic.
  for (int i = 0; i < 3; ++i)
    ASSERT_NEAR(found.of[i], sums[i] / weights, sizeof(T) == 1 ? 0.501 : 0.001)
        << "colour " << i << " at " << at.x << ' ' << at.y << ", radius " << radius << ", width "
        << src.width;
}

template <class T>
void testColours() {
  Numbers numbers;
  const Colours<T> constant{30, 60, 90};
  // The images include ones smaller than the discs: radius 5 spans 11 pixels, so most of what a 1
  // by 1 image sees is the constant.
  for (const ZepRoiSize size : {ZepRoiSize{1, 1}, {3, 9}, {17, 11}, {21, 5}})
    for (const int radius : {1, 2, 3, 5}) {
      const Guarded<Colours<T>> src(size.width, size.height, Edge::left),
          dst(size.width, size.height, Edge::left);
      for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
          for (T& colour : src[y][x].of) colour = T(numbers.below(120));
      // The radius and both variances must be the ones given to expectMean below.
      const ColourFilter<T> filter(size, radius, 5000, 4);
      const std::ptrdiff_t r = radius;
      filter.run({{src.data, src.step}, size, zepConstant, {r, r, r, r}, constant}, {dst.data, dst.step});
      for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) expectMean(src, constant, {x, y}, radius, 5000, 4, dst[y][x]);
    }
}
TEST(BilateralColours, AreMeansOfBytes) { testColours<u8>(); }
TEST(BilateralColours, AreMeansOfFloats) { testColours<float>(); }

// Nothing but the middle counts where no difference is allowed, and where one of its colours is not a number.
TEST(BilateralColours, KeepTheMiddleOfLargeDiscs) {
  if (kVariant < 2) return;
  const ZepRoiSize size{1, 1};
  const auto run = [=](float valueVariance, float placeVariance, Colours<float> middle) {
    // 7 by 7 pixels, the square around a disc of radius 3. Index 24 = 3 * 7 + 3 is the middle, and
    // a row takes 7 * 12 = 84 bytes. With zepMoreAround the neighbours are read from this memory.
    std::vector<Colours<float>> around(49, {1, 2, 3});
    Colours<float> result;
    around[24] = middle;
    ColourFilter<float>(size, 3, valueVariance, placeVariance)
        .run({{&around[24], 84}, size, zepMoreAround, {3, 3, 3, 3}, {}}, {&result, 12});
    return std::vector<float>(result.of, result.of + 3);
  };
  const std::vector<float> middle = {4, 5, 6};
  // The neighbours differ from the middle by 3 + 3 + 3 = 9, so a variance of 0 leaves them no
  // weight. The middle must come back exactly.
  EXPECT_EQ(run(0, 4, {4, 5, 6}), middle);
  EXPECT_EQ(run(50, 0, {4, 5, 6}), middle);
  // NAN equals nothing, itself included, so the colours are compared one by one.
  const std::vector<float> partly = run(50, 4, {4, NAN, 6});
  EXPECT_EQ(partly[0], 4);
  EXPECT_TRUE(std::isnan(partly[1]));
  EXPECT_EQ(partly[2], 6);
}

// 10 between two pixels that differ by 1 in one colour, which weigh a half: a mean of 10.5.
TEST(BilateralColours, RoundHalvesByTheWidthOfTheImage) {
  for (const int width : {15, 20}) {
    // The 200s differ from the middle by 190 + 150 + 110 = 450, which makes their weight vanish.
    std::vector<Colours<u8>> src(width * 5, {200, 200, 200}), dst(width * 5);
    src[2 * width + 7] = {10, 50, 90};
    src[1 * width + 7] = src[2 * width + 6] = {11, 50, 90};
    const ZepRoiSize size{width, 5};
    // 0.7213475 is 1 / (2 ln 2), so a difference of 1 weighs exp(-ln 2) = 0.5. The huge variance
    // of place makes distance count for nothing: (10 + 0.5 * 11 + 0.5 * 11) / 2 = 10.5.
    ColourFilter<u8>(size, 1, 0.7213475f, 1e9f)
        .run({{src.data(), 3 * width}, size, zepReplicate, {1, 1, 1, 1}, {}}, {dst.data(), 3 * width});
    EXPECT_EQ(dst[2 * width + 7].of[0], width == 20 && kVariant >= 2 ? 10 : 11);
    EXPECT_EQ(dst[2 * width + 7].of[1], 50);
  }
}

TEST(BilateralColours, WeighDifferences) {
  // Room for the longest table, that of squared differences. The -1 shows which entries were left
  // alone.
  std::vector<float> weights(3 * 65536, -1);
  // The result is the number of entries written. Entry 23 has the exponent -529 / 16, about -33,
  // while 24 would have -576 / 16 = -36 and is left out.
  EXPECT_EQ(weighColourDifferences(weights.data(), zepNormL1, 8), 24);
  EXPECT_EQ(weights[0], 1);
  EXPECT_FLOAT_EQ(weights[23], std::exp(-529.0f / 16));
  EXPECT_EQ(weights[24], -1);
  EXPECT_EQ(weighColourDifferences(weights.data(), zepNormL1, 1e9), 768);
  // For this norm the index is the squared difference already, so entry 560 has the exponent -560
  // / 16 = -35 and is the last.
  EXPECT_EQ(weighColourDifferences(weights.data(), zepNormL2, 8), 561);
  EXPECT_FLOAT_EQ(weights[560], std::exp(-35.0f));
  EXPECT_EQ(weighColourDifferences(weights.data(), zepNormL2, 1e9), 196608);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
