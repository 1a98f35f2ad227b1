// Medians, against a sorted window.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "core/dispatch.h"
#include "core/floating_point.h"
#include "support/compare.h"
#include "support/scene.h"
#include "support/stack.h"
#include "zep.h"

namespace {

// Checks the median filters by working out expected pixels the slow way, from a copy of each
// window, and comparing. The helpers build an image with the surroundings a mask needs, ask for
// the size of the work buffer, run the filter and look at its results. The tests choose types,
// masks and borders for them, or cover what random images would miss: counts too large for small
// types, NaNs, denormal numbers, weights, stack use, exact buffer sizes and the order of refusals.
// Where a filter may overwrite its source, the expected values are gathered first.
template <class T, class Less = std::less<>>
T middle(std::vector<T> values, Less less = {}) {
  // An odd count has a true middle: of 9 values it is index 4, with four on either side. An even
  // count would give the upper of the two middle ones. The vector is a copy, which nth_element is
  // free to reorder.
  const auto median = values.begin() + values.size() / 2;
  std::nth_element(values.begin(), median, values.end(), less);
  return *median;
}

// Filters a random image, and compares the corners and some other results. The buffer ends at an unreadable
// page, so it may begin at any byte.
template <class T, class Filter>
void testImage(Filter filter, ZepDataType type, ZepRoiSize size, ZepRoiSize mask, int border, bool inPlace,
               Numbers& numbers) {
  // Scene and results share the chosen side, and both sides come up over the rounds.
  const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
  const Scene<T> scene(size, mask, border, edge, numbers);
  int bytes;
  ASSERT_EQ(zepiFilterMedianBorderGetBufferSize(size, mask, type, 1, &bytes), zepStsNoErr);
  const Guarded<uint8_t> buffer(bytes, 1, Edge::right);

  // The first and the last pixel have windows that reach out of the image at two sides. The other
  // thirty are drawn, and may repeat, because sorting a window at every pixel would take too long:
  // one of 201 x 199 has 39999 values.
  std::vector<ZepPoint> places{{0, 0}, {size.width - 1, size.height - 1}};
  for (int k = 0; k < 30; ++k) places.push_back({numbers.below(size.width), numbers.below(size.height)});
  std::vector<T> expected, results;
  // This has to come before the call of the filter, which in place replaces the very pixels that
  // the windows read.
  for (const ZepPoint p : places) {
    std::vector<T> window;
    // Right for odd masks only: a height of 5 gives rows -2 to 2, but a height of 4 would give the
    // same five rows.
    for (int y = -(mask.height / 2); y <= mask.height / 2; ++y)
      for (int x = -(mask.width / 2); x <= mask.width / 2; ++x) window.push_back(scene.at(p.x + x, p.y + y));
    expected.push_back(middle(window));
  }
  const Guarded<T> other(size.width, size.height, edge);
  T* const dst = inPlace ? scene.image() : other.data;
  const int step = inPlace ? scene.step() : other.step;
  ASSERT_EQ(filter(scene.image(), scene.step(), dst, step, size, mask, border, scene.value, buffer.data),
            zepStsNoErr);
  // Steps are in bytes and the pointer counts pixels, so a step of 128 bytes is 32 floats. The
  // results are read in the order of places, to match expected one by one.
  for (const ZepPoint p : places) results.push_back(dst[step / int(sizeof(T)) * std::ptrdiff_t{p.y} + p.x]);
  ASSERT_TRUE(areNear(results, expected))
      << "type " << type << ", " << mask.width << " x " << mask.height << " on " << size.width << " x "
      << size.height << ", border 0x" << std::hex << border << (inPlace ? ", in place" : "");
}

template <class T, class Filter>
void testBorderFilter(Filter filter, ZepDataType type) {
  // After the first 150 rounds the index i % 23 goes round this list, so each mask gets eight or
  // nine of the other 200 rounds.
  const ZepRoiSize masks[] = {{3, 3},  {5, 5},  {1, 1},  {3, 1},   {1, 15},  {5, 3},   {3, 5},    {7, 7},
                              {9, 9},  {3, 11}, {21, 1}, {11, 13}, {15, 15}, {19, 19}, {99, 1},   {1, 135},
                              {31, 5}, {7, 51}, {41, 3}, {27, 23}, {255, 1}, {257, 7}, {201, 199}};
  Numbers numbers;
  for (int i = 0; i < 350; ++i) {
    // The first ones have every width: there, 5 x 5 pixels have filters of their own for the ends of rows.
    const ZepRoiSize mask = i < 150 ? ZepRoiSize{5, 5} : masks[i % std::size(masks)];
    // The mask of 201 x 199 gets images at most 9 pixels wide, to keep the test short. Every
    // eighth round may be up to 1500 wide. As 8 and 23 have no common divisor, the 25 such rounds
    // from 152 to 344 come to every mask in the list.
    const int widest = mask.height > 150 ? 9 : i % 8 ? 150 : 1500;
    const ZepRoiSize size{1 + (i < 150 ? i : numbers.below(widest)), 1 + numbers.below(60)};
    // The low four bits hold the kind of border. The four above them are flags for sides where the
    // neighbours are read from memory instead.
    const int border = (numbers.below(2) ? zepReplicate : zepConstant) | numbers.below(16) << 4;
    testImage<T>(filter, type, size, mask, border, numbers.below(2), numbers);
    // A failed ASSERT leaves only the function it stands in, so without this line the remaining
    // rounds would go on after a failure.
    if (testing::Test::HasFatalFailure()) return;
  }
}
TEST(Median, IsTheMiddleOfAWindow) {
  testBorderFilter<uint8_t>(zepiFilterMedianBorder_8u_C1R, zepType8u);
  testBorderFilter<uint16_t>(zepiFilterMedianBorder_16u_C1R, zepType16u);
  testBorderFilter<int16_t>(zepiFilterMedianBorder_16s_C1R, zepType16s);
  testBorderFilter<float>(zepiFilterMedianBorder_32f_C1R, zepType32f);
}

// Each window misses either the lowest or the highest pixels of the others: their medians are as far apart as
// they can be.
template <class T, class Filter>
void testRisingPixels(Filter filter, ZepDataType type) {
  // The image has a single row, so the filter only ever moves its window to the right, by 200
  // places under a mask of 999 columns.
  const ZepRoiSize size{200, 1}, mask{999, 31};
  const Guarded<T> pixels(size.width + mask.width - 1, mask.height, Edge::right);
  // Values rise down each column and then on to the next, with no duplicates. The largest is 1197
  // * 31 + 30 = 37137, which fits 16 bits and is exact in a float.
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 0; x < pixels.width; ++x) pixels[y][x] = T(x * mask.height + y);
  int bytes;
  ASSERT_EQ(zepiFilterMedianBorderGetBufferSize(size, mask, type, 1, &bytes), zepStsNoErr);
  const Guarded<uint8_t> buffer(bytes, 1, Edge::right);
  // The window of result x starts at column x and holds 999 * 31 = 30969 consecutive values from
  // 31x. Their middle is 31x + 15484, which is (x + 499) * 31 + 15: the pixel in row 15 and column
  // x + 499, so the source pixels are also the expected results.
  const T* const middles = pixels[mask.height / 2] + mask.width / 2;
  std::vector<T> results(size.width);
  ASSERT_EQ(filter(middles, pixels.step, results.data(), size.width * int(sizeof(T)), size, mask,
                   zepMoreAround, 0, buffer.data),
            zepStsNoErr);
  EXPECT_EQ(results, std::vector<T>(middles, middles + size.width));
}
TEST(Median, OfRisingPixelsIsTheCentre) {
  testRisingPixels<uint16_t>(zepiFilterMedianBorder_16u_C1R, zepType16u);
  testRisingPixels<float>(zepiFilterMedianBorder_32f_C1R, zepType32f);
}

// Their counts and places of pixels no longer fit the smallest types.
TEST(Median, OfLongMasks) {
  const ZepRoiSize size{20, 3};
  // With a replicated border every window holds nothing but 250, so any other result comes from a
  // count or a position that went wrong.
  const std::vector<uint8_t> bright(size.width * size.height, 250);
  // 257 rows are more than a byte can count, and 32769 columns go past 32767, the largest signed
  // number of 16 bits.
  for (const ZepRoiSize mask : {ZepRoiSize{7, 257}, {32769, 1}}) {
    int bytes;
    ASSERT_EQ(zepiFilterMedianBorderGetBufferSize(size, mask, zepType8u, 1, &bytes), zepStsNoErr);
    const Guarded<uint8_t> buffer(bytes, 1, Edge::right);
    std::vector<uint8_t> results(bright.size());
    ASSERT_EQ(zepiFilterMedianBorder_8u_C1R(bright.data(), size.width, results.data(), size.width, size, mask,
                                            zepReplicate, 0, buffer.data),
              zepStsNoErr);
    EXPECT_EQ(results, bright) << mask.width << " x " << mask.height;
  }
}

// A few masks take a mirrored border, in the variants that always did.
TEST(Median, OfFourMasksKnowsAMirroredBorder) {
  if (zep::variant < 4) return;
  Numbers numbers;
  // The first five images of each mask are at most 9 wide, little or nothing beside a reach of 7.
  // Drawing below 15 leaves out the value with all four flags set, so at least one flag stays
  // clear. In place is off, since a mirrored border is refused there.
  for (const ZepRoiSize mask : {ZepRoiSize{7, 7}, {15, 15}, {1, 15}, {15, 1}})
    for (int i = 0; i < 20; ++i)
      testImage<int16_t>(zepiFilterMedianBorder_16s_C1R, zepType16s,
                         {1 + numbers.below(i < 5 ? 9 : 100), 1 + numbers.below(30)}, mask,
                         zepMirror | numbers.below(15) << 4, false, numbers);
}

TEST(Median, OfDoublesHasAPlaceForEveryBitPattern) {
  const double kinds[] = {0.0, -0.0, NAN, -NAN, INFINITY, -INFINITY, 1, -1, 2};
  // Turns the bits into an integer that sorts as the filter must: flipping the lower 63 bits of
  // negative numbers puts larger magnitudes first. So -0.0 becomes -1, just below 0.0 at 0, and
  // the NaNs lie outside the infinities, each on the side of its sign.
  const auto order = [](double x) {
    const auto bits = __builtin_bit_cast(int64_t, x);
    return bits < 0 ? bits ^ INT64_MAX : bits;
  };
  const ZepRoiSize size{19, 11};
  Numbers numbers;
  for (const ZepRoiSize mask : {ZepRoiSize{3, 3}, {5, 5}, {1, 1}, {7, 1}, {1, 5}, {3, 5}, {7, 9}, {31, 25}}) {
    // The anchor is the place of the result's pixel within the mask. The source pointer is moved
    // by the same amount, so the window of result (x, y) starts at pixels[y][x] whatever the
    // anchor is.
    const ZepPoint anchor{numbers.below(mask.width), numbers.below(mask.height)};
    const int width = size.width + mask.width - 1, height = size.height + mask.height - 1;
    const Guarded<double> pixels(width, height, Edge::right), results(size.width, size.height, Edge::left);
    for (int y = 0; y < height; ++y)
      std::generate_n(pixels[y], width, [&] { return kinds[numbers.below(std::size(kinds))]; });
    int bytes;
    ASSERT_EQ(zepiFilterMedianGetBufferSize_64f(size, mask, 1, &bytes), zepStsNoErr);
    const Guarded<uint8_t> buffer(bytes, 1, Edge::right);
    ASSERT_EQ(zepiFilterMedian_64f_C1R(pixels[anchor.y] + anchor.x, pixels.step + 3, results.data,
                                       results.step, size, mask, anchor, buffer.data),
              zepStsNoErr);  // a step is cut to whole pixels
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        std::vector<int64_t> window;
        for (int j = 0; j < mask.height; ++j)
          for (int i = 0; i < mask.width; ++i) window.push_back(order(pixels[y + j][x + i]));
        // Compared as integers, because a NaN never equals itself and 0.0 == -0.0 would hide a
        // wrong sign.
        ASSERT_EQ(order(results[y][x]), middle(window)) << mask.width << " x " << mask.height;
      }
  }
}

// Results that are the middle one of these points around each pixel.
template <class T, class Call>
void testPoints(int reach, Call call, const std::vector<ZepPoint>& points) {
  Numbers numbers;
  for (int width = 1; width < 140; width += 1 + numbers.below(5)) {
    // The mask only tells the scene how many pixels to provide around the image; what counts for
    // the result is the list of points, which needs an odd length to have a middle.
    const ZepRoiSize size{width, 1 + numbers.below(4)}, mask{2 * reach + 1, 2 * reach + 1};
    const Scene<T> scene(size, mask, zepMoreAround, Edge::right, numbers);
    const Guarded<T> results(size.width, size.height, Edge::right);
    call(scene.image(), scene.step(), results.data, results.step, size);
    for (int y = 0; y < size.height; ++y) {
      std::vector<T> expected;
      for (int x = 0; x < width; ++x) {
        std::vector<T> window;
        for (const ZepPoint p : points) window.push_back(scene.at(x + p.x, y + p.y));
        expected.push_back(middle(window));
      }
      ASSERT_TRUE(areNear(results[y], expected)) << "row " << y << ", " << points.size() << " points";
    }
  }
}

template <class T, class Filter>
void testCross(Filter filter) {
  std::vector<ZepPoint> points{{0, 0}};
  for (int reach = 1; reach <= 2; ++reach) {
    // The points add up over the rounds: five for a reach of 1, then nine, as the longer cross
    // contains the shorter one.
    points.insert(points.end(), {{-reach, 0}, {reach, 0}, {0, -reach}, {0, reach}});
    const auto call = [=](auto... arguments) {
      ASSERT_EQ(filter(arguments..., reach == 1 ? zepMask3x3 : zepMask5x5), zepStsNoErr);
    };
    testPoints<T>(reach, call, points);
  }
}
TEST(Median, OfACrossKnowsNoCorners) {
  testCross<uint8_t>(zepiFilterMedianCross_8u_C1R);
  testCross<uint16_t>(zepiFilterMedianCross_16u_C1R);
  testCross<int16_t>(zepiFilterMedianCross_16s_C1R);
}

TEST(Median, CountsAWeightedCentreSeveralTimes) {
  for (int weight = 1; weight <= 12; ++weight) {
    // An even weight counts as the odd one below it: 3 and 4 both give three centres, 12 gives
    // eleven. With the eight neighbours the total is always odd. Even weights return a status of
    // their own, yet their results are checked like the others.
    std::vector<ZepPoint> points((weight - 1) | 1, {0, 0});
    for (int i = 0; i < 9; ++i)
      if (i != 4) points.push_back({i % 3 - 1, i / 3 - 1});
    const auto call = [=](auto... arguments) {
      ASSERT_EQ(zepiFilterMedianWeightedCenter3x3_8u_C1R(arguments..., weight),
                weight % 2 ? zepStsNoErr : zepStsEvenMedianWeight);
    };
    testPoints<uint8_t>(1, call, points);
  }
}

TEST(Median, DoesNotTrapOnWhatLiesInTheBuffer) {
  const ZepRoiSize size{1, 4000};
  std::vector<float> pixels(size.height, 1.5f), results(size.height);
  for (const ZepRoiSize mask : {ZepRoiSize{5, 5}, {7, 7}, {9, 3}}) {
    int bytes;
    ASSERT_EQ(zepiFilterMedianBorderGetBufferSize(size, mask, zepType32f, 1, &bytes), zepStsNoErr);
    std::vector<uint32_t> buffer(bytes / 4 + 1, 0x7FA00000);  // signalling NaNs
    // Nothing between the two loads may leave the function or do other floating-point work, since
    // exceptions are unmasked there. That is why the status is kept and checked only after the old
    // register is back.
    const std::uint32_t ours = zep::getMxcsr();
    zep::loadMxcsr(0);  // every exception would trap
    const ZepStatus status =
        zepiFilterMedianBorder_32f_C1R(pixels.data(), 4, results.data(), 4, size, mask, zepReplicate, 0,
                                       reinterpret_cast<uint8_t*>(buffer.data()));
    const std::uint32_t after = zep::getMxcsr();
    zep::loadMxcsr(ours);
    EXPECT_EQ(status, zepStsNoErr);
    // The register was loaded with 0, so a control bit set now would mean the filter left its own
    // settings behind, and the flag would mean it computed with one of the signalling NaNs.
    EXPECT_EQ(after & (zep::kMxcsrControl | zep::kInvalidFlag), 0u);
    EXPECT_EQ(results, pixels);
  }
}

TEST(Median, KeepsDenormalNumbers) {
  const ZepRoiSize size{70, 9};
  std::vector<float> pixels(size.width * size.height), usual(pixels.size()), results(pixels.size());
  // The factors run from 1 to 13, so even the largest value, 1.3e-39, is below the smallest normal
  // float of about 1.18e-38.
  for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = 1e-40f * float(1 + i * i % 13);
  for (const ZepRoiSize mask : {ZepRoiSize{3, 3}, {5, 5}, {5, 3}, {1, 3}, {7, 7}, {25, 25}}) {
    int bytes;
    ASSERT_EQ(zepiFilterMedianBorderGetBufferSize(size, mask, zepType32f, 1, &bytes), zepStsNoErr);
    std::vector<uint8_t> buffer(bytes);
    const auto filter = [&](float* dst) {
      zepiFilterMedianBorder_32f_C1R(pixels.data(), 4 * size.width, dst, 4 * size.width, size, mask,
                                     zepReplicate, 0, buffer.data());
    };
    filter(usual.data());
    const std::uint32_t ours = zep::getMxcsr();
    // Sets flush-to-zero (0x8000) and denormals-are-zero (0x40) on top of the thread's settings.
    zep::loadMxcsr(ours | 0x8040);  // the thread loses them
    filter(results.data());
    // Has to come before the comparison: with denormals read as zero, any two of these results
    // would compare equal.
    zep::loadMxcsr(ours);
    EXPECT_EQ(results, usual) << mask.width << " x " << mask.height;
  }
}

void filterWithSmallMasks() {
  constexpr int kStep = 160 * sizeof(double);
  constexpr ZepRoiSize kSize{150, 70};
  // Static, so that the arrays do not count towards the stack that is measured. They have room for
  // doubles and serve the smaller types too, with the same step of 1280 bytes.
  static double pixels[160 * 80], results[160 * 80];
  static uint8_t buffer[1 << 16];
  for (const ZepRoiSize mask : {ZepRoiSize{3, 3}, {5, 5}, {5, 3}, {3, 5}, {1, 5}, {5, 1}}) {
    const auto call = [=]<class T>(auto filter, T value) {
      filter(reinterpret_cast<T*>(pixels), kStep, reinterpret_cast<T*>(results), kStep, kSize, mask,
             zepConstant, value, buffer);
    };
    call(zepiFilterMedianBorder_8u_C1R, uint8_t());
    call(zepiFilterMedianBorder_16u_C1R, uint16_t());
    call(zepiFilterMedianBorder_16s_C1R, int16_t());
    call(zepiFilterMedianBorder_32f_C1R, float());
    // With the anchor at the first pixel, windows reach right and down only, at most to 154 x 74,
    // which the 160 x 80 pixels hold.
    zepiFilterMedian_64f_C1R(pixels, kStep, results, kStep, kSize, mask, {0, 0}, buffer);
  }
}
TEST(Median, OfSmallMasksNeedsLittleStack) { EXPECT_LT(stackFor(filterWithSmallMasks), 32 << 10); }

TEST(Median, TellsTheSizeOfItsBuffer) {
  const int variant = zep::variant;
  const auto size = [](ZepRoiSize image, ZepRoiSize mask, ZepDataType type, int channels) {
    // The start value of -1 tells a size that was never written from the 0 that goes with a
    // refused one.
    int bytes = -1;
    const ZepStatus status = zepiFilterMedianBorderGetBufferSize(image, mask, type, channels, &bytes);
    EXPECT_EQ(status, bytes > 0 ? zepStsNoErr : zepStsExceededSizeErr);
    return bytes;
  };
  EXPECT_EQ(size({3, 3}, {5, 5}, zepType8u, 1), 64);
  EXPECT_EQ(size({64, 48}, {3, 3}, zepType16s, 1), 1760);
  EXPECT_EQ(size({64, 48}, {7, 7}, zepType16u, 1), variant < 1 ? 4768 : 4960);
  EXPECT_EQ(size({64, 48}, {9, 9}, zepType32f, 1), variant < 2 ? 12288 : variant < 3 ? 33984 : 34080);
  EXPECT_EQ(size({64, 48}, {25, 25}, zepType32f, 1), variant < 2 ? 39104 : 70368);
  EXPECT_EQ(size({64, 48}, {7, 7}, zepType16u, 4), 5448);
  EXPECT_EQ(size({100, 100}, {15, 15}, zepType16s, 1), variant < 1 ? 18304 : variant < 4 ? 19200 : 159088);
  EXPECT_EQ(size({30000, 30000}, {30001, 1}, zepType32f, 1), 0);
  EXPECT_EQ(size({INT32_MAX, INT32_MAX}, {INT32_MAX, INT32_MAX}, zepType16u, 4), 0);
}

TEST(Median, RefusesInAFixedOrder) {
  int16_t pixels[15 * 15] = {}, result;
  uint8_t buffer[4096];
  const auto filter = [&](int step, ZepRoiSize mask, int border, int16_t* dst) {
    // The source is the centre of the 15 x 15 pixels, with seven more on every side for the
    // neighbours that flags allow to be read.
    return zepiFilterMedianBorder_16s_C1R(pixels + 7 * 15 + 7, step, dst, 2, {1, 1}, mask, border, 0, buffer);
  };
  // Each call mends one fault of the call before, so the status shows which check comes first:
  // pointers, then steps, the mask, and last the border.
  EXPECT_EQ(filter(31, {2, 3}, 0, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(filter(31, {2, 3}, 0, &result), zepStsNotEvenStepErr);
  EXPECT_EQ(filter(30, {2, 3}, 0, &result), zepStsMaskSizeErr);
  // Kind 0 passes only with all four flags: 0xF0 is accepted below, while 0x70 lacks one. 0x101
  // has a bit above the flags.
  for (const int border : {0, 3, 0xF3, 0x70, 0x101, -1})
    EXPECT_EQ(filter(30, {3, 3}, border, &result), zepStsBorderErr) << border;
  for (const int border : {0xF0, 0xF1, 0xF6, 0x16})
    EXPECT_EQ(filter(30, {3, 3}, border, &result), zepStsNoErr);

  const ZepStatus mirrored = zep::variant >= 4 ? zepStsNoErr : zepStsBorderErr;
  EXPECT_EQ(filter(30, {7, 7}, zepMirror, &result), mirrored);
  // Source and destination are the same pixel here, and a mirrored border is then refused in every
  // variant.
  EXPECT_EQ(filter(30, {7, 7}, zepMirror, pixels + 7 * 15 + 7), zepStsBorderErr);

  int bytes = 5;
  EXPECT_EQ(zepiFilterMedianBorderGetBufferSize({1, 1}, {3, 3}, zepType64f, 2, &bytes), zepStsNumChannelsErr);
  EXPECT_EQ(zepiFilterMedianBorderGetBufferSize({1, 1}, {3, 3}, zepType32f, 3, &bytes), zepStsDataTypeErr);
  // A refused query leaves the caller's number as it was.
  EXPECT_EQ(bytes, 5);
}

}  // namespace
