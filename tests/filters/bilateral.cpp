// Both families of bilateral filters: windows that are discs, and squares.
#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>

#include "core/dispatch.h"
#include "support/hash.h"
#include "support/pictures.h"
#include "support/scene.h"
#include "zep.h"

namespace {

// The routines for discs take a radius and those for squares a side, so Filter turns radius r into
// 2 * r + 1 for squares.
enum Shape { disc, square };

template <class T>
constexpr ZepDataType kType = sizeof(T) == 1 ? zepType8u : zepType32f;

// A specification and a buffer of exactly the sizes that are asked for, which end where memory ends.
template <class T>
class Filter {
 public:
  Filter(Shape shape, ZepRoiSize size, int radius, float valueVariance, float distanceVariance)
      : shape(shape),
        sizes(sizesFor(shape, size, radius)),
        spec(sizes.spec, 1, Edge::right),
        buffer(sizes.buffer, 1, Edge::right) {
    const ZepStatus status =
        shape == disc ? zepiFilterBilateralBorderInit(
                            zepBilateralGauss, size, radius, kType<T>, 1, zepNormL1, valueVariance,
                            distanceVariance, reinterpret_cast<ZepiFilterBilateralBorderSpec*>(spec.data))
                      : zepiFilterBilateralInit(zepBilateralGauss, size, 2 * radius + 1, kType<T>, 1,
                                                zepNormL1, valueVariance, distanceVariance,
                                                reinterpret_cast<ZepiFilterBilateralSpec*>(spec.data));
    EXPECT_EQ(status, zepStsNoErr);
  }
  ZepStatus run(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size, ZepBorderType border,
                const T* value) const {
    const auto filter = [&](auto routine, auto* spec) {
      return routine(src, srcStep, dst, dstStep, size, border, value, spec, buffer.data);
    };
    // Both point to the same bytes, in which the constructor has made one kind or the other; only
    // the pointer that fits shape is used.
    const auto* const ofDisc = reinterpret_cast<const ZepiFilterBilateralBorderSpec*>(spec.data);
    const auto* const ofSquare = reinterpret_cast<const ZepiFilterBilateralSpec*>(spec.data);
    // Decided by the compiler, as the pointers of one pixel type do not fit the routines of the
    // other and that branch would not compile.
    if constexpr (sizeof(T) == 1)
      return shape == disc ? filter(zepiFilterBilateralBorder_8u_C1R, ofDisc)
                           : filter(zepiFilterBilateral_8u_C1R, ofSquare);
    else
      return shape == disc ? filter(zepiFilterBilateralBorder_32f_C1R, ofDisc)
                           : filter(zepiFilterBilateral_32f_C1R, ofSquare);
  }

 private:
  struct Sizes {
    int spec, buffer;
  };
  static Sizes sizesFor(Shape shape, ZepRoiSize size, int radius) {
    Sizes s{};
    const ZepStatus status =
        shape == disc ? zepiFilterBilateralBorderGetBufferSize(zepBilateralGauss, size, radius, kType<T>, 1,
                                                               zepNormL1, &s.spec, &s.buffer)
                      : zepiFilterBilateralGetBufferSize(zepBilateralGauss, size, 2 * radius + 1, kType<T>, 1,
                                                         zepNormL1, &s.spec, &s.buffer);
    EXPECT_EQ(status, zepStsNoErr);
    return s;
  }

  // The order of these members counts: they are initialised as they are declared, and spec and
  // buffer take their lengths from sizes.
  const Shape shape;
  const Sizes sizes;
  const Guarded<std::uint8_t> spec, buffer;
};

// The filter by its definition, in doubles and pixel by pixel, to compare the library with. The
// disc keeps the pixels whose squared distance is at most the radius squared: for radius 2, 13 of
// the 25 in the square. The centre weighs exp(0) = 1, so the sum of the weights is not zero.
template <class T>
double meanOf(const Scene<T>& scene, Shape shape, int x, int y, int radius, double valueVariance,
              double distanceVariance) {
  double sum = 0, weights = 0;
  for (int dy = -radius; dy <= radius; ++dy)
    for (int dx = -radius; dx <= radius; ++dx) {
      const int distance = dx * dx + dy * dy;
      if (shape == disc && distance > radius * radius) continue;
      const double value = scene.at(x + dx, y + dy), difference = value - scene.at(x, y);
      // The distance is squared already. Two pixels to the side, with a difference of 50 and
      // variances of 2500 and 4, the weight is exp(-4 / 8 - 2500 / 5000) = exp(-1), about 0.37.
      const double weight =
          std::exp(-distance / (2 * distanceVariance) - difference * difference / (2 * valueVariance));
      sum += weight * value;
      weights += weight;
    }
  return sum / weights;
}

template <class T>
void checkMeans() {
  constexpr float kValueVariance = sizeof(T) == 1 ? 2500 : 40000, kDistanceVariance = 4;
  // Rounding alone takes a byte up to 0.5 away from the exact mean; the other 0.001 is left for
  // arithmetic in floats.
  constexpr double kTolerance = sizeof(T) == 1 ? 0.501 : 0.01;
  Numbers numbers;
  // Some images are smaller than the window, down to one pixel under a window of 11 x 11, which
  // then reaches the border on all sides. The + 0 makes ints of the enumerators, as the numbers in
  // the braced list need one type.
  for (const Shape shape : {disc, square})
    for (const ZepRoiSize size : {ZepRoiSize{1, 1}, {3, 9}, {17, 11}, {21, 5}, {70, 13}, {9, 75}})
      for (const int radius : {1, 2, 3, 5})
        for (const ZepBorderType border :
             {zepReplicate + 0, zepMirror + 0, zepConstant + 0, zepMoreAround + 0,
              zepMirror | zepMoreAbove | zepMoreLeft, zepReplicate | zepMoreBelow | zepMoreRight,
              zepConstant | zepMoreAbove | zepMoreBelow | zepMoreLeft}) {
          const ZepRoiSize mask{2 * radius + 1, 2 * radius + 1};
          const Scene<T> scene(size, mask, border, Edge(radius % 2), numbers);
          const Guarded<T> dst(size.width, size.height, Edge::right);
          const Filter<T> filter(shape, size, radius, kValueVariance, kDistanceVariance);
          ASSERT_EQ(filter.run(scene.image(), scene.step(), dst.data, dst.step, size, border, &scene.value),
                    zepStsNoErr);
          for (int y = 0; y < size.height; ++y)
            for (int x = 0; x < size.width; ++x)
              ASSERT_NEAR(dst[y][x], meanOf(scene, shape, x, y, radius, kValueVariance, kDistanceVariance),
                          kTolerance)
                  << (shape == disc ? "disc" : "square") << " of radius " << radius << ", pixel " << x
                  << " of row " << y << " in " << size.width << " x " << size.height << ", border 0x"
                  << std::hex << border;
        }
}
TEST(Bilateral, MeansOfBytes) { checkMeans<std::uint8_t>(); }
TEST(Bilateral, MeansOfFloats) { checkMeans<float>(); }

// Bytes show the order of additions only where a mean is all but halfway between two of them: with these
// variances, that happens often in images of two shades.
template <class T>
std::uint32_t hashOfMeans() {
  constexpr bool kBytes = sizeof(T) == 1;
  struct Case {
    Shape shape;
    int radius;
    float valueVariance, distanceVariance;
  };
  const Case cases[] = {{disc, 1, 1.272631f, 20}, {disc, 2, 1.106137f, 16},  {disc, 2, 4.510844f, 4},
                        {disc, 3, 25.76762f, 8},  {square, 1, 3.089239f, 5}, {square, 2, 4.902511f, 4}};
  // Bytes are widened to int, so that hashOf gets numbers of four bytes for both types.
  std::vector<std::conditional_t<kBytes, int, float>> means;
  for (const Case& c : cases)
    for (const int width : {7, 16, 50, 2500}) {
      // Made anew for each image with the same argument: the expected hashes hold only if the
      // pixels are the same in every run.
      Numbers numbers(kSameInEveryRun);
      const ZepRoiSize size{width, 9};
      std::vector<T> src(width * 9);
      // Bytes are 100 or 101. Floats are whole numbers below 2^24 divided by 2^21: less than 8,
      // and exact, as a float holds 24 bits.
      for (T& pixel : src) pixel = kBytes ? T(100 + numbers.below(2)) : T(numbers.below(1 << 24)) / (1 << 21);
      const Guarded<T> dst(width + 3, 9, Edge::left);
      const Filter<T> filter(c.shape, size, c.radius, c.valueVariance, c.distanceVariance);
      EXPECT_EQ(
          filter.run(src.data(), int(width * sizeof(T)), dst.data + 3, dst.step, size, zepMirror, nullptr),
          zepStsNoErr);
      for (int y = 0; y < 9; ++y) means.insert(means.end(), dst[y] + 3, dst[y] + 3 + width);
    }
  return hashOf(means);
}
TEST(Bilateral, AddsInTheOrderOfTheVariant) {
  // One hash for each variant, from 0 to 5. Variants 0 and 1 agree in both tables, 2 and 3 only
  // for floats.
  constexpr std::uint32_t kOfBytes[] = {0x6730D4AC, 0x6730D4AC, 0xE06CC5E6,
                                        0x06DD90B4, 0x4ABFB42A, 0xA2EA4206};
  constexpr std::uint32_t kOfFloats[] = {0xD1DE96E1, 0xD1DE96E1, 0x46AA6F18,
                                         0x46AA6F18, 0xF622035D, 0x3909418F};
  EXPECT_EQ(hashOfMeans<std::uint8_t>(), kOfBytes[zep::variant]);
  EXPECT_EQ(hashOfMeans<float>(), kOfFloats[zep::variant]);
}

// The square of this difference is too large for a float, but e^-3 is not nothing.
TEST(Bilateral, WeighsTheGreatestDifferences) {
  const float src[] = {0, 3e19f};
  float dst[2];
  // The exponent for the values is 9e38 / (2 * 1.5e38) = 3. The distance variance is so great that
  // distance counts for next to nothing.
  const Filter<float> filter(disc, {2, 1}, 1, 1.5e38f, 1e9f);
  EXPECT_EQ(filter.run(src, 8, dst, 8, {2, 1}, zepReplicate, nullptr), zepStsNoErr);
  const double weight = std::exp(-3);
  // For the left pixel, the centre and the replicated neighbours to the left, above and below are
  // 0 and weigh 1 each; the right one weighs e^-3. The mean is thus w / (4 + w) of its value,
  // about 0.0123.
  EXPECT_NEAR(dst[0] / src[1], weight / (4 + weight), 1e-6);
}

// It is for constant borders, where there is one.
TEST(Bilateral, LeavesTheBorderValueAloneThatNobodyNeeds) {
  struct Case {
    Shape shape;
    int radius;
    ZepBorderType border;
  };
  constexpr int kAround = zepMoreAround;
  // In the cases with constant borders the value is still not needed: either all neighbours are in
  // memory, or a radius of 0 has none.
  const Case cases[] = {{disc, 1, zepReplicate},   {disc, 1, zepMirror | zepMoreLeft},
                        {disc, 1, kAround},        {disc, 1, zepConstant | kAround},
                        {square, 1, zepReplicate}, {square, 1, zepMirror | zepMoreLeft},
                        {square, 1, kAround},      {square, 1, zepConstant | kAround},
                        {square, 0, zepConstant}};
  // An address that is not mapped in an ordinary process, so that reading the value would crash.
  const auto* const nowhere = reinterpret_cast<const std::uint8_t*>(64);
  const std::vector<std::uint8_t> image(9, 5);
  for (const Case& c : cases) {
    std::uint8_t result = 0;
    const Filter<std::uint8_t> filter(c.shape, {1, 1}, c.radius, 1, 1);
    EXPECT_EQ(filter.run(&image[4], 3, &result, 1, {1, 1}, c.border, nowhere), zepStsNoErr);
    EXPECT_EQ(result, 5);
  }
}

// 10 between two pixels of 11 that weigh a half: a mean of 10.5.
TEST(Bilateral, RoundsHalvesByTheWidthOfTheImage) {
  // This is 1 / (2 ln 2): a difference of 1 weighs exp(-ln 2) = 0.5, and the mean is (10 + 5.5 +
  // 5.5) / 2 = 10.5. Pixels of 200 differ by 190 and weigh nothing.
  constexpr float kVariance = 0.7213475f;
  std::uint8_t results[2];
  for (const int width : {15, 20}) {
    const ZepRoiSize size{width, 5};
    Picture<std::uint8_t> src(width, 5), dst(width, 5);
    src.draw([](int x, int y) {
      return std::uint8_t(x == 7 && y == 2 ? 10 : (x == 7 && y == 1) || (x == 6 && y == 2) ? 11 : 200);
    });
    const Filter<std::uint8_t> filter(disc, size, 1, kVariance, 1e9f);
    EXPECT_EQ(filter.run(src.data(), src.step, dst.data(), dst.step, size, zepReplicate, nullptr),
              zepStsNoErr);
    results[width == 20] = dst.get(7, 2);
  }
  EXPECT_EQ(results[0], 11);
  // At width 15 the half goes up to 11. At width 20 it goes down to 10 from variant 2 on.
  EXPECT_EQ(results[1], zep::variant >= 2 ? 10 : 11);
}

// In any rounding mode, and with rows from below to above where that is allowed.
TEST(Bilateral, KeepsEdges) {
  const ZepRoiSize size{40, 12};
  Picture<std::uint8_t> src(40, 12), dst(40, 12);
  // The far side of the edge differs by 255 and weighs exp(-65025 / 1800), about 2e-16, so
  // rounding to nearest gives back the same pixels. Rounding upward could turn a 0 beside the edge
  // into 1.
  src.draw([](int x, int) { return std::uint8_t(x < 17 ? 0 : 255); });
  const int mode = std::fegetround();
  for (const Shape shape : {disc, square}) {
    const Filter<std::uint8_t> filter(shape, size, 3, 900, 4);
    // Wipes the result of the shape before, which would be right for this one as well.
    dst.draw([](int, int) { return std::uint8_t(7); });
    const bool upward = shape == disc;
    const int row = upward ? 11 * src.step : 0, sign = upward ? -1 : 1;
    std::fesetround(FE_UPWARD);
    const ZepStatus status = filter.run(src.data() + row, sign * src.step, dst.data() + row, sign * dst.step,
                                        size, zepMirror, nullptr);
    EXPECT_EQ(std::fegetround(), FE_UPWARD);
    std::fesetround(mode);
    EXPECT_EQ(status, zepStsNoErr);
    EXPECT_EQ(dst, src);
  }
}

TEST(Bilateral, TellsSizes) {
  // From variant 2 on, the buffer of the float disc has 38560 - 33376 = 5184 bytes more; from 4
  // on, the specification of the byte square has 3327 - 255 = 3072 more.
  const bool more = zep::variant >= 2, table = zep::variant >= 4;
  struct Case {
    Shape shape;
    ZepRoiSize size;
    int radius;
    ZepDataType type;
    int spec, buffer;
  };
  const Case cases[] = {
      {disc, {100, 100}, 1, zepType8u, 1068, 832},
      {disc, {2, 100}, 1, zepType8u, 1068, 416},
      {disc, {640, 480}, 2, zepType32f, 56, more ? 38560 : 33376},
      {square, {640, 480}, 2, zepType32f, 319, 15551},
      {square, {2, 2}, 1, zepType32f, 255, 191},
      {square, {100, 100}, 1, zepType8u, table ? 3327 : 255, 447},
  };
  for (const Case& c : cases) {
    int spec = 0, buffer = 0;
    if (c.shape == disc)
      zepiFilterBilateralBorderGetBufferSize(100, c.size, c.radius, c.type, 1, 2, &spec, &buffer);
    else
      zepiFilterBilateralGetBufferSize(100, c.size, 2 * c.radius + 1, c.type, 1, 2, &spec, &buffer);
    EXPECT_EQ(spec, c.spec);
    EXPECT_EQ(buffer, c.buffer);
  }
}

TEST(Bilateral, RefusesWhatItCannotDo) {
  const ZepRoiSize size{2, 2};
  // No call here is expected to give 7, so it shows whether a refused one has written anything.
  int spec = 7, buffer = 7;
  const auto discSize = [&](int filter, int radius, int type, int channels) {
    return zepiFilterBilateralBorderGetBufferSize(filter, size, radius, type, channels, 2, &spec, &buffer);
  };
  const auto squareSize = [&](int filter, int side, int type, int channels, int norm) {
    return zepiFilterBilateralGetBufferSize(filter, size, side, type, channels, norm, &spec, &buffer);
  };
  // Several arguments are wrong at once and are put right one by one, which shows the order of the
  // checks: for discs the radius, the filter, the type and the channels. Squares check the filter
  // before the side.
  EXPECT_EQ(discSize(101, 0, 5, 2), zepStsMaskSizeErr);
  EXPECT_EQ(discSize(101, 1, 5, 2), zepStsNotSupportedModeErr);
  EXPECT_EQ(discSize(100, 1, 5, 2), zepStsDataTypeErr);
  EXPECT_EQ(discSize(100, 1, 13, 2), zepStsNumChannelsErr);
  EXPECT_EQ(squareSize(7, 4, 5, 2, 2), zepStsNotSupportedModeErr);
  EXPECT_EQ(squareSize(100, 4, 5, 2, 2), zepStsMaskSizeErr);
  EXPECT_EQ(squareSize(100, 3, 5, 2, 2), zepStsDataTypeErr);
  EXPECT_EQ(squareSize(100, 3, 13, 1, 4), zepStsNotSupportedModeErr);
  EXPECT_EQ(squareSize(100, INT32_MAX, 13, 1, 2), zepStsExceededSizeErr);
  EXPECT_EQ(spec, 7);
  EXPECT_EQ(buffer, 7);
  EXPECT_EQ(discSize(100, INT32_MAX, 13, 1), zepStsExceededSizeErr);
  // Unlike the square, which left both numbers alone, a disc that is too large sets the buffer
  // size to 0.
  EXPECT_EQ(buffer, 0);
  std::uint8_t block[8] = {};
  // The block has only 8 bytes, so the radius must be refused before a specification is written.
  EXPECT_EQ(zepiFilterBilateralBorderInit(100, size, INT32_MAX, 13, 1, 2, 1, 1,
                                          reinterpret_cast<ZepiFilterBilateralBorderSpec*>(block)),
            zepStsExceededSizeErr);

  Picture<std::uint8_t> image(2, 2);
  const std::uint8_t value = 0;
  const Filter<std::uint8_t> ofDisc(disc, size, 1, 1, 1), ofSquare(square, size, 1, 1, 1);
  const auto run = [&](const Filter<std::uint8_t>& filter, int step, int border, const std::uint8_t* value) {
    return filter.run(image.data(), step, image.data(), step, size, border, value);
  };
  EXPECT_EQ(run(ofDisc, image.step, 0xF2, &value), zepStsBorderErr);
  EXPECT_EQ(run(ofSquare, 0, 0xF2, &value), zepStsStepErr);
  EXPECT_EQ(run(ofSquare, image.step, 0xF2, &value), zepStsBorderErr);
  EXPECT_EQ(run(ofSquare, image.step, zepConstant, nullptr), zepStsNullPtrErr);

  const auto foreignSpec = [](int first) {
    // Static, as the pointer is used after the lambda has returned. The calls share this block and
    // differ only in its first byte.
    alignas(64) static std::uint8_t foreign[256];
    foreign[0] = std::uint8_t(first);
    return reinterpret_cast<const ZepiFilterBilateralBorderSpec*>(foreign);
  };
  for (const int first : {0, 8, 255})
    EXPECT_EQ(zepiFilterBilateralBorder_8u_C1R(image.data(), image.step, image.data(), image.step, size,
                                               zepReplicate, nullptr, foreignSpec(first), block),
              zepStsContextMatchErr);
}

}  // namespace
