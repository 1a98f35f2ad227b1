// Float images: every variant adds in an order of its own, which listed results show to the last bit.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>

#include "core/dispatch.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

const float kInfinity = std::numeric_limits<float>::infinity(),
            kNan = std::numeric_limits<float>::quiet_NaN();
const float kGreatest = std::numeric_limits<float>::max();

// Floats at a multiple of 64 bytes, as the results depend on the address.
class Floats {
 public:
  // f gets the running index, not x and y, so rows follow each other without gaps when the step is
  // four times the width.
  template <class F>
  Floats(int count, F f) : data(zepsMalloc_32f(count)) {
    for (int i = 0; i < count; ++i) data.get()[i] = f(i);
  }
  operator const float*() const { return data.get(); }

 private:
  struct Free {
    // Memory from zepsMalloc_32f has to go back through zepsFree, not through delete.
    void operator()(float* p) const { zepsFree(p); }
  };
  std::unique_ptr<float, Free> data;
};

// Numbers of very different sizes.
float scattered(int i) { return std::ldexp(1.0f / (1 + i % 211), (i * 7) % 61 - 30); }
// Values from just over 100 up to 101, repeating after 211 pixels, so that the mean is large
// against the deviation.
float nearAHundred(int i) { return 100 + 1.0f / (1 + i % 211); }

TEST(FloatSum, AddsInTheOrderOfTheVariant) {
  const Floats image(400 * 30, scattered);
  double result;
  // Indexed by variant, 0 to 5. The fast sums miss the accurate ones by 308 to 2356, and the
  // comparison is exact, so a change in the order of additions shows up here even if the sum gets
  // better.
  const double fast[] = {12167579616, 12167579616, 12167579616, 12167577600, 12167577600, 12167579648};
  EXPECT_EQ(zepiSum_32f_C1R(image, 1600, {400, 30}, &result, zepFast), zepStsNoErr);
  EXPECT_EQ(result, fast[zep::variant]);
  const double accurate[] = {12167579955.917074, 12167579955.917072, 12167579955.917074,
                             12167579955.917097, 12167579955.917093, 12167579955.917088};
  EXPECT_EQ(zepiSum_32f_C1R(image, 1600, {400, 30}, &result, zepAccurate), zepStsNoErr);
  EXPECT_EQ(result, accurate[zep::variant]);
}

TEST(FloatSum, OfAnyRegionIsClose) {
  for (int width = 1; width <= 70; ++width)
    for (int offset : {0, 1, 4, 8, 20, 33, 60}) {
      Picture<float> image(width, 3, offset, 8);
      double exact = 0, result;
      // Pixels are multiples of a quarter from 1 to 4, and 210 of them add up to 840 at most.
      // Floats hold such sums exactly, so any order of additions and any hint must give the same
      // result.
      image.draw([&](int x, int y) { return 1 + (x * 7 + y) % 13 * 0.25f; });
      for (int y = 0; y < 3; ++y)
        for (int x = 0; x < width; ++x) exact += image.get(x, y);
      for (int hint : {0, 2, -1}) {
        ASSERT_EQ(zepiSum_32f_C1R(image.data(), image.step, image.size, &result, hint), zepStsNoErr);
        ASSERT_EQ(result, exact) << width << " at " << offset << ", hint " << hint;
      }
      ASSERT_EQ(zepiMean_32f_C1R(image.data(), image.step, image.size, &result, zepFast), zepStsNoErr);
      ASSERT_EQ(result, exact / (3 * width));
    }
  // A null pointer is reported ahead of the width 0, and the result is left alone.
  double untouched = 7;
  EXPECT_EQ(zepiMean_32f_C1R(nullptr, 4, {0, 1}, &untouched, zepFast), zepStsNullPtrErr);
  EXPECT_EQ(untouched, 7);
}

// Up to 16 pixels wide the variants from 3 on add in doubles, whatever the hint.
TEST(FloatSum, OfNarrowImagesIsAccurate) {
  // Floats cannot hold 2^24 + 1, so ones added singly to 2^24 in floats would be lost. In doubles
  // a width of 15 gives 16777216 + 14.
  const Floats image(16, [](int i) { return i == 0 ? 0x1p24f : 1.f; });
  double result;
  for (int width : {15, 16}) {
    EXPECT_EQ(zepiSum_32f_C1R(image, 64, {width, 1}, &result, zepFast), zepStsNoErr);
    if (zep::variant >= 3) {
      EXPECT_EQ(result, 0x1p24 + width - 1);
    }
  }
}

TEST(FloatDeviation, AddsInTheOrderOfTheVariant) {
  // The variants 0 to 3 share one order of additions, 4 and 5 another.
  const bool isLow = zep::variant < 4;
  double mean, deviation;
  const Floats large(400 * 250, nearAHundred);
  EXPECT_EQ(zepiMean_StdDev_32f_C1R(large, 1600, {400, 250}, &mean, &deviation), zepStsNoErr);
  EXPECT_EQ(mean, isLow ? 100.028117890625 : 100.0281148828125);
  EXPECT_EQ(deviation, isLow ? 0.083571689554070128 : 0.083571293580431236);
  const Floats small(112 * 60, nearAHundred);
  // The rows are 112 floats apart but only 100 are counted, so the last 12 of each row must stay
  // out of the result.
  EXPECT_EQ(zepiMean_StdDev_32f_C1R(small, 448, {100, 60}, &mean, &deviation), zepStsNoErr);
  EXPECT_EQ(mean, isLow ? 100.02815087890625 : 100.02814925130208);
  EXPECT_EQ(deviation, isLow ? 0.084011071035663187 : 0.084011071629672598);
}

TEST(FloatDeviation, IsRightForEveryShape) {
  // The last shape adds up to 30075000, while floats resolve quarters only up to 4194304. A single
  // running float total would therefore miss the exact mean and the deviation of 0.
  for (ZepRoiSize size : {ZepRoiSize{1, 1}, {2, 1}, {7, 3}, {8, 2}, {17, 5}, {3, 100000}}) {
    const Floats image(size.width * size.height, [](int) { return 100.25f; });
    double mean, deviation;
    EXPECT_EQ(zepiMean_StdDev_32f_C1R(image, size.width * 4, size, &mean, &deviation), zepStsNoErr);
    EXPECT_EQ(mean, 100.25) << size.width;
    EXPECT_EQ(deviation, 0) << size.width;
  }
  const float pixels[2] = {100, 101};
  double deviation;
  EXPECT_EQ(zepiMean_StdDev_32f_C1R(pixels, 8, {2, 1}, nullptr, &deviation), zepStsNoErr);
  // The squares are divided by the number of pixels: 100 and 101 lie 0.5 from their mean. Dividing
  // by one less would give about 0.71.
  EXPECT_EQ(deviation, 0.5);
  // Step 7 is less than the 8 bytes of a row; step 10 is enough but no multiple of 4. The two get
  // different errors, and both results may be null at once.
  EXPECT_EQ(zepiMean_StdDev_32f_C1R(pixels, 7, {2, 1}, nullptr, nullptr), zepStsStepErr);
  EXPECT_EQ(zepiMean_StdDev_32f_C1R(pixels, 10, {2, 1}, nullptr, nullptr), zepStsNotEvenStepErr);
}

// Stands for the library's state, so the order and widths of the fields must stay: 16 bytes of
// integers, then the doubles. A kind other than 33 makes the library refuse it, as the end of the
// next test but one shows.
struct MomentState {
  std::int32_t kind = 33, reserved1 = 0, channels = 0, reserved2 = 0;
  double moments[3][16];

  operator ZepiMomentState_64f*() { return reinterpret_cast<ZepiMomentState_64f*>(this); }
};

TEST(Moments, AddInTheOrderOfTheVariant) {
  const Floats image(400 * 250, nearAHundred);
  MomentState state;
  EXPECT_EQ(zepiMoments64f_32f_C1R(image, 1600, {400, 250}, state), zepStsNoErr);
  // This entry is the sum of pixel times x cubed: the cubes from 0 to 399 add up to 79800 squared,
  // and 250 rows of about 100 make roughly 1.592e14. The two listed values are neighbouring
  // doubles.
  EXPECT_EQ(state.moments[0][3], zep::variant < 4 ? 159245743065730.81 : 159245743065730.84);
}

TEST(Moments, CountFromAnyOrigin) {
  const float pixels[9] = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  MomentState state;
  double value = 7;
  // The state still has 0 channels, so even channel 0 is out of range before any moments are
  // counted.
  EXPECT_EQ(zepiGetSpatialMoment_64f(state, 0, 0, 0, {0, 0}, &value), zepStsChannelErr);
  EXPECT_EQ(zepiMoments64f_32f_C1R(pixels, 12, {3, 3}, state), zepStsNoErr);
  for (int y = 0; y <= 3; ++y)
    for (int x = 0; x + y <= 3; ++x)
      for (ZepPoint offset : {ZepPoint{0, 0}, {10, 20}, {-1, 2}}) {
        // The offset is added to the column and row of each pixel, and one state has to answer for
        // every origin. For x = 1, y = 0 and offset 10 this is 51 + 10 * 45 = 501. All values are
        // whole numbers, hence the exact comparison.
        double expected = 0;
        for (int i = 0; i < 9; ++i)
          expected += pixels[i] * std::pow(i % 3 + offset.x, x) * std::pow(i / 3 + offset.y, y);
        EXPECT_EQ(zepiGetSpatialMoment_64f(state, x, y, 0, offset, &value), zepStsNoErr);
        EXPECT_EQ(value, expected) << x << ' ' << y << " from " << offset.x;
      }
  // Orders are limited to x + y <= 3, and 2 + 2 is past that.
  EXPECT_EQ(zepiGetSpatialMoment_64f(state, 2, 2, 0, {0, 0}, &value), zepStsSizeErr);
  EXPECT_EQ(zepiGetSpatialMoment_64f(state, -1, 1, 0, {0, 0}, &value), zepStsSizeErr);
  EXPECT_EQ(zepiGetSpatialMoment_64f(state, 0, 0, 1, {0, 0}, &value), zepStsChannelErr);
  EXPECT_EQ(zepiMoments64f_32f_C1R(pixels, 0, {0, 2}, state), zepStsStepErr);
  EXPECT_EQ(zepiMoments64f_32f_C1R(pixels, 8, {3, 2}, state), zepStsStrideErr);
  // The step and width are as wrong as two calls before, but now the kind is reported, so it is
  // checked ahead of them.
  state.kind = 32;
  EXPECT_EQ(zepiMoments64f_32f_C1R(pixels, 0, {0, 2}, state), zepStsContextMatchErr);
}

// The first pair comes from the separate calls, the second from the combined one. They are kept
// apart because the two ways differ on NaN, zeros and infinity.
struct Extrema {
  float least, greatest, least2, greatest2;
};
Extrema extremaOf(const float* pixels, int step, ZepRoiSize size) {
  Extrema e;
  EXPECT_EQ(zepiMin_32f_C1R(pixels, step, size, &e.least), zepStsNoErr);
  EXPECT_EQ(zepiMax_32f_C1R(pixels, step, size, &e.greatest), zepStsNoErr);
  EXPECT_EQ(zepiMinMax_32f_C1R(pixels, step, size, &e.least2, &e.greatest2), zepStsNoErr);
  return e;
}

TEST(FloatExtrema, AreFoundAtEveryPlace) {
  for (int width = 1; width <= 80; ++width)
    for (int offset : {0, 1, 4, 12, 28, 36, 60})
      for (int place : {0, width / 2, width - 1}) {
        Picture<float> image(width, 2, offset);
        // The maximum is in row 0 and the minimum in row 1 of the same column; the other pixels
        // hold their column number, far from both.
        image.draw([&](int x, int y) { return x == place ? (y ? -5e30f : 7e30f) : float(x); });
        const Extrema e = extremaOf(image.data(), image.step, image.size);
        ASSERT_EQ(e.least, -5e30f) << width << " at " << offset;
        ASSERT_EQ(e.greatest, 7e30f) << width << " at " << offset;
        ASSERT_EQ(e.least2, -5e30f) << width << " at " << offset;
        ASSERT_EQ(e.greatest2, 7e30f) << width << " at " << offset;
      }
}

TEST(FloatExtrema, TreatSpecialPixelsAsTheVariantDoes) {
  const int v = zep::variant;
  // The fourth pixel, 8, lies outside the width of 3, so 7 is the greatest. In variant 4 the 5 in
  // front of the NaN is lost and the minimum is 7.
  const Floats withNan(4, [](int i) { return i == 1 ? kNan : 5.f + i; });
  Extrema e = extremaOf(withNan, 16, {3, 1});
  EXPECT_EQ(e.least, v == 4 ? 7 : 5);
  EXPECT_EQ(e.greatest, 7);
  EXPECT_EQ(e.least2, 5);

  const Floats zeros(2, [](int i) { return i ? -0.f : 0.f; });
  e = extremaOf(zeros, 8, {2, 1});
  // 0 and -0 compare equal, so same() is needed to see which of them was kept.
  EXPECT_TRUE(same(e.least, v == 4 ? -0.f : 0.f));
  EXPECT_TRUE(same(e.greatest, v == 4 ? -0.f : 0.f));
  EXPECT_TRUE(same(e.least2, 0.f));

  const Floats nan(1, [](int) { return kNan; });
  e = extremaOf(nan, 4, {1, 1});
  // Where a NaN is passed over, no pixel replaces the start value, and the greatest float, or its
  // negative for the maximum, comes out.
  EXPECT_TRUE(same(e.least, v < 4 ? kGreatest : kNan));
  EXPECT_TRUE(same(e.greatest2, v < 3 ? -kGreatest : kNan));

  const Floats infinities(11, [](int) { return kInfinity; });
  for (int width : {8, 11}) {
    e = extremaOf(infinities, 44, {width, 1});
    EXPECT_EQ(e.least, v < 4 ? kGreatest : kInfinity);
    // Infinity is not below the greatest float either. From variant 3 on the combined call returns
    // infinity for 8 pixels but the greatest float for 11.
    EXPECT_EQ(e.least2, v < 3 || width == 11 ? kGreatest : kInfinity);
  }
}

}  // namespace
