// Means over windows.
#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <vector>

#include "core/dispatch.h"
#include "support/hash.h"
#include "support/scene.h"
#include "zep.h"

namespace {

// Checks the box filter exports against means summed pixel by pixel, then covers what such sums
// leave open: halves, huge windows, infinities, the order of additions, buffer sizes and the
// statuses for bad arguments. An export travels with its name and data type in one record, so that
// the shared templates can get a buffer of the matching type from bufferFor, run the filter and
// name it in a failure. Where variants differ, zep::variant picks the expected value. The export
// for doubles takes an anchor instead of a border and a buffer, so it has tests of its own.
template <class T>
struct Export {
  const char* name;
  // Must be the data type of T, because bufferFor asks for the size with it while the filter is
  // called with T.
  ZepDataType type;
  ZepStatus (*filter)(const T*, int, T*, int, ZepRoiSize, ZepRoiSize, ZepBorderType, const T*, uint8_t*);
};
const Export<uint8_t> kBytes{"8u", zepType8u, zepiFilterBoxBorder_8u_C1R};
const Export<uint16_t> kWords{"16u", zepType16u, zepiFilterBoxBorder_16u_C1R};
const Export<int16_t> kSigned{"16s", zepType16s, zepiFilterBoxBorder_16s_C1R};
const Export<float> kFloats{"32f", zepType32f, zepiFilterBoxBorder_32f_C1R};

// Exactly the memory that the query asks for, before an unreadable page and so at any byte.
Guarded<uint8_t> bufferFor(ZepRoiSize size, ZepRoiSize mask, ZepDataType type) {
  int bytes = 0;
  // ASSERT_EQ cannot be used in a function that returns a value, so a failed query is reported and
  // the test goes on.
  EXPECT_EQ(zepiFilterBoxBorderGetBufferSize(size, mask, type, 1, &bytes), zepStsNoErr);
  return {bytes, 1, Edge::right};
}

// Draws 250 cases, works out the exact sum of every window from the scene, runs the export and
// compares each pixel with its sum divided by n.
template <class T>
void testMeans(const Export<T>& box) {
  constexpr int kKinds[] = {zepReplicate, zepMirror, zepConstant};
  Numbers numbers;
  for (int i = 0; i < 250; ++i) {
    // Ten of the 250 cases are 1000 pixels wide. Of the others, those with i divisible by 4 may
    // reach 150 and the rest 40.
    const int width = i % 25 ? 1 + numbers.below(i % 4 ? 40 : 150) : 1000;
    const ZepRoiSize size{width, 1 + numbers.below(30)};
    // Large masks are kept to some cases: up to 40 wide when i is divisible by 3, up to 20 high
    // when it is divisible by 5. Even sides occur too.
    const ZepRoiSize mask{1 + numbers.below(i % 3 ? 9 : 40), 1 + numbers.below(i % 5 ? 9 : 20)};
    // The shift binds tighter than the or, so a draw of 3 adds 0x30 and leaves the low four bits
    // to the kind. The upper four say for which sides the filter reads real pixels beyond the
    // image.
    const int border = kKinds[numbers.below(3)] | numbers.below(16) << 4, n = mask.width * mask.height;
    const bool isInPlace = numbers.below(2);
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Scene<T> scene(size, mask, border, edge, numbers);
    const Guarded<T> other(size.width, size.height, edge);
    std::vector<double> sums;
    // The sums must be complete before the filter runs, as a run in place writes over the image of
    // the scene.
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        double sum = 0;
        // k walks the window row by row. The halves of the mask are rounded down, so an even mask
        // reaches further right and down: a width of 4 covers x - 1 to x + 2.
        for (int k = 0; k < n; ++k)
          sum +=
              scene.at(x + k % mask.width - (mask.width - 1) / 2, y + k / mask.width - (mask.height - 1) / 2);
        sums.push_back(sum);
      }

    T* const dst = isInPlace ? scene.image() : other.data;
    const int step = isInPlace ? scene.step() : other.step;
    const Guarded<uint8_t> buffer = bufferFor(size, mask, box.type);
    ASSERT_EQ(
        box.filter(scene.image(), scene.step(), dst, step, size, mask, border, &scene.value, buffer.data),
        zepStsNoErr);
    // Means of 16-bit pixels are rounded to floats first, and so are the sums of large windows. How halves
    // are rounded is a test of its own.
    const double tolerance = std::is_floating_point_v<T> ? 1e-3
                             : sizeof(T) == 1            ? 0.5
                             : n > 256                   ? 1.5
                                                         : 0.504;
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        // Steps count bytes, so they are divided by the pixel size before they index dst, which
        // may be either image.
        const T result = dst[std::ptrdiff_t(step / sizeof(T)) * y + x];
        // Up to 256 pixels of 16 bits add up to at most 16776960, which is below 2^24 and so exact
        // in a float; larger windows get the wider tolerance. Floats just below 65536 lie 1/256
        // apart, which is about the 0.004 that 0.504 allows beyond a half.
        ASSERT_LE(std::abs(result - sums[y * size.width + x] / n), tolerance + 1e-9)
            << box.name << " at " << x << ", " << y << " of " << size.width << " x " << size.height
            << ", mask " << mask.width << " x " << mask.height << ", border 0x" << std::hex << border
            << (isInPlace ? ", in place" : "");
      }
  }
}

// A fatal failure leaves only the testMeans call it happens in, so the other pixel types still
// run.
TEST(Box, GivesTheMeanOfEveryWindow) {
  testMeans(kBytes);
  testMeans(kWords);
  testMeans(kSigned);
  testMeans(kFloats);
}

// The first result of a 2 x 2 mask in an image of 8 x 8 pixels that all have this value but the first one.
template <class T>
int firstMean(const Export<T>& box, int first, int others, bool isInPlace) {
  // The window of a 2 x 2 mask begins at its own pixel, so the first result needs no border and is
  // (first + 3 * others) / 4.
  T pixels[64], results[64];
  std::fill_n(pixels, 64, T(others));
  pixels[0] = T(first);
  const Guarded<uint8_t> buffer = bufferFor({8, 8}, {2, 2}, box.type);
  T* const dst = isInPlace ? pixels : results;
  box.filter(pixels, 8 * sizeof(T), dst, 8 * sizeof(T), {8, 8}, {2, 2}, zepReplicate, nullptr, buffer.data);
  return dst[0];
}

// The means are 0.5, 2.5 and -2.5. Halves go away from zero in variants 0 and 1 and to the even
// neighbour from 2 on, but bytes filtered in place only change over at variant 4.
TEST(Box, RoundsHalvesAsTheVariantDoes) {
  const bool goesAway = zep::variant < 2, goesAwayInPlace = zep::variant < 4;
  EXPECT_EQ(firstMean(kBytes, 2, 0, false), goesAway ? 1 : 0);
  EXPECT_EQ(firstMean(kBytes, 4, 2, false), goesAway ? 3 : 2);
  EXPECT_EQ(firstMean(kBytes, 2, 0, true), goesAwayInPlace ? 1 : 0);
  EXPECT_EQ(firstMean(kWords, 4, 2, true), goesAway ? 3 : 2);
  // -10 / 4 is -2.5. A result of -3 tells rounding away from zero apart from rounding up, which
  // would give -2.
  EXPECT_EQ(firstMean(kSigned, -4, -2, false), goesAway ? -3 : -2);
}

// Other masks may change it by one.
TEST(Box, KeepsGreyUnderTwoMasksHoweverTheThreadRounds) {
  const auto meanOfGrey = [](int side, int rounding) {
    const std::vector<uint16_t> grey(64, 1000);
    std::vector<uint16_t> means(64);
    const Guarded<uint8_t> buffer = bufferFor({8, 8}, {side, side}, zepType16u);
    // The mode belongs to the whole thread, so it is set after the buffer query and put back
    // before the result is compared, or later tests would inherit it.
    std::fesetround(rounding);
    zepiFilterBoxBorder_16u_C1R(grey.data(), 16, means.data(), 16, {8, 8}, {side, side}, zepReplicate,
                                nullptr, buffer.data);
    std::fesetround(FE_TONEAREST);
    return means[0];
  };
  // The sums are 9000 and 25000. If the direction of rounding reached the result, it would show as
  // 999 or 1001.
  EXPECT_EQ(meanOfGrey(3, FE_DOWNWARD), 1000);
  EXPECT_EQ(meanOfGrey(5, FE_UPWARD), 1000);
}

// Images of one colour keep it.
TEST(Box, AddsHugeWindows) {
  // 509 x 509 white pixels add up to 16978873335, almost four times what 32 bits hold.
  const std::vector<uint16_t> white(9, 0xFFFF);
  std::vector<uint16_t> results(9);
  const Guarded<uint8_t> buffer = bufferFor({3, 3}, {509, 509}, zepType16u);
  zepiFilterBoxBorder_16u_C1R(white.data(), 6, results.data(), 6, {3, 3}, {509, 509}, zepReplicate, nullptr,
                              buffer.data);
  EXPECT_EQ(results, white);

  const uint8_t grey = 250;  // the sums need all of 32 bits
  // 9100000 pixels of 250 make 2275000000, which is too much for a signed 32-bit sum but fits an
  // unsigned one. The long side lies once across and once down, and all but one pixel of each
  // window come from the border.
  for (const ZepRoiSize mask : {ZepRoiSize{1300000, 7}, {7, 1300000}}) {
    uint8_t mean = 0;
    const Guarded<uint8_t> buffer = bufferFor({1, 1}, mask, zepType8u);
    zepiFilterBoxBorder_8u_C1R(&grey, 1, &mean, 1, {1, 1}, mask, zepReplicate, nullptr, buffer.data);
    EXPECT_EQ(mean, grey) << mask.width << " x " << mask.height;
  }
}

// Variant 5 begins new sums every 35 rows, and where windows begin or end to need a border.
TEST(Box, ForgetsAnInfinityOnlyInVariant5) {
  constexpr int kWidth = 12, kHeight = 82, kStep = kWidth * sizeof(float);
  const Guarded<uint8_t> buffer = bufferFor({kWidth, kHeight}, {3, 3}, zepType32f);
  for (const bool isInPlace : {false, true})
    for (const int sides : {0, int(zepMoreAbove)}) {
      // The extra row in front gives zepMoreAbove real pixels to read above the image.
      std::vector<float> image(kWidth * (kHeight + 1), 1), others(image.size());
      float* const first = &image[kWidth];
      // Once an infinity is in a running sum, taking it out again leaves NaN, so later rows stay
      // spoiled until a sum begins anew. The second one comes after the last restart at row 70 or
      // 71, so the last row has to shed it by its own fresh start.
      first[kWidth * 4 + 5] = first[kWidth * 75 + 5] = INFINITY;
      float* const means = isInPlace ? first : others.data();
      zepiFilterBoxBorder_32f_C1R(first, kStep, means, kStep, {kWidth, kHeight}, {3, 3}, zepReplicate | sides,
                                  nullptr, buffer.data);
      // With a border above, row 0 is summed by itself and 35 rows follow, so new sums begin at
      // row 36. With real pixels above, the count starts at row 0 and they begin at row 35.
      const int fresh = sides ? 35 : 36;
      EXPECT_FLOAT_EQ(means[kWidth * 2 + 5], 1);
      // This window lies far below the infinity in row 4, yet no variant has dropped it by now.
      EXPECT_FALSE(std::isfinite(means[kWidth * (fresh - 1) + 5]));
      EXPECT_EQ(std::isfinite(means[kWidth * fresh + 5]), zep::variant == 5);
      // The last window needs the border below, so it is summed afresh in every variant.
      EXPECT_FLOAT_EQ(means[kWidth * (kHeight - 1) + 5], 1);
    }
}

// It shows in the last bits, and each variant has its own.
TEST(Box, KeepsTheOrderOfItsAdditions) {
  std::vector<uint8_t> buffer(1 << 20);
  // All three hashes draw from this one generator and are compared with constants. The numbers
  // must therefore repeat, and adding, removing or moving a draw changes every hash after it.
  Numbers numbers(kSameInEveryRun);
  // Runs the filter on ten new images per mask and feeds each hash into the next, so the order of
  // the masks counts as well.
  const auto hashOfMeans = [&](auto pixel, std::initializer_list<ZepRoiSize> masks, auto filter) {
    uint32_t hash = 0;
    for (const ZepRoiSize mask : masks)
      for (int i = 0; i < 10; ++i) {
        std::vector<decltype(pixel())> image(30 * 20);
        std::generate(image.begin(), image.end(), pixel);
        // The results start as a copy of the image. That gives a filter in place its input, and
        // pixels outside the filtered region have a defined value when all 600 are hashed.
        auto means = image;
        filter(image.data(), means.data(), mask);
        hash = hashOf(std::vector<double>(means.begin(), means.end()), hash);
      }
    return hash;
  };
  // 24-bit whole numbers, negative ones included, scaled by 1 down to 1/256. Each fits a float
  // exactly, but sums of them must be rounded, which makes the order visible.
  const auto anyNumber = [&] {
    const int digits = numbers.below(1 << 24) - (1 << 23);
    return std::ldexp(digits, -numbers.below(9));
  };

  // The smallest window adds 3120 pixels to about 202800000, where floats lie 16 apart, so float
  // sums depend on their order.
  const uint32_t words = hashOfMeans(
      [&] { return uint16_t(65000 + numbers.below(2)); },  // the means are near halves
      {{24, 130}, {25, 130}, {26, 130}, {27, 130}},
      [&](const uint16_t* src, uint16_t* dst, ZepRoiSize mask) {
        zepiFilterBoxBorder_16u_C1R(src, 60, dst, 60, {30, 20}, mask, zepReplicate, nullptr, buffer.data());
      });
  const uint32_t floatsInPlace =
      hashOfMeans([&] { return float(anyNumber()); }, {{7, 1}, {13, 1}, {7, 2}, {7, 3}, {7, 4}},
                  [&](const float*, float* dst, ZepRoiSize mask) {
                    // The region of 11 x 7 begins at row 2, column 9, far enough inside for
                    // zepMoreAround: a mask 13 wide reads columns 3 to 25 of 30.
                    float* const first = dst + 30 * 2 + 9;
                    zepiFilterBoxBorder_32f_C1R(first, 120, first, 120, {11, 7}, mask, zepMoreAround, nullptr,
                                                buffer.data());
                  });
  // Most thirds have no end in binary, so they fill all bits of a double and the sums must be
  // rounded.
  const uint32_t doubles = hashOfMeans([&] { return anyNumber() / 3; }, {{3, 5}, {5, 7}, {7, 2}, {8, 3}},
                                       [](const double* src, double* dst, ZepRoiSize mask) {
                                         zepiFilterBox_64f_C1R(src, 240, dst, 240, {7, 6}, mask, {0, 0});
                                       });

  const struct {
    uint32_t words, floatsInPlace, doubles;
  } wanted[] = {
      {348833280, 2162769922, 2447350931},  {348833280, 1221638729, 2526465696},
      {4235030624, 1221638729, 2526465696}, {4235030624, 61322598, 2526465696},
      {736867072, 239268782, 526616585},    {736867072, floatsInPlace, 526616585}};  // any order will do
  EXPECT_EQ(words, wanted[zep::variant].words);
  EXPECT_EQ(floatsInPlace, wanted[zep::variant].floatsInPlace);
  EXPECT_EQ(doubles, wanted[zep::variant].doubles);
}

TEST(Box, AsksForABuffer) {
  const int kWordBytes[] = {5904, 5904, 6512, 6512, 6512, 8192};
  // A value that no query returns here; it must still be there after all the refusals below.
  int bytes = 7;
  const auto query = [&](ZepRoiSize size, ZepRoiSize mask, int type, int channels = 1) {
    return zepiFilterBoxBorderGetBufferSize(size, mask, type, channels, &bytes);
  };
  EXPECT_EQ(query({40000, 40000}, {40000, 40000}, zepType8u), zepStsExceededSizeErr);
  EXPECT_EQ(query({INT32_MAX, INT32_MAX}, {INT32_MAX, INT32_MAX}, zepType32f, 4), zepStsExceededSizeErr);
  // Each of these four calls shows which check comes first. A bad size wins over a bad mask, the
  // mask over the data type, and the type over the number of channels.
  EXPECT_EQ(query({0, 9}, {0, 9}, zepType8u), zepStsSizeErr);
  EXPECT_EQ(query({9, 9}, {0, 9}, zepType64f), zepStsMaskSizeErr);
  EXPECT_EQ(query({9, 9}, {3, 3}, zepType64f, 2), zepStsDataTypeErr);
  EXPECT_EQ(query({9, 9}, {3, 3}, zepType8u, 2), zepStsNumChannelsErr);
  EXPECT_EQ(bytes, 7);
  EXPECT_EQ(query({100, 50}, {5, 3}, zepType16s), zepStsNoErr);
  EXPECT_EQ(bytes, kWordBytes[zep::variant]);
}

TEST(Box, RefusesWhatItCannotDo) {
  uint8_t byte = 0, buffer[4096];
  uint16_t word = 0;
  const auto bytes = [&](uint8_t* src, int step, ZepRoiSize size, ZepRoiSize mask, int border) {
    return zepiFilterBoxBorder_8u_C1R(src, step, &byte, 1, size, mask, border, nullptr, buffer);
  };
  // Each call mends what the one before was refused for, which fixes the order of the checks:
  // pointers, step, size, mask, border.
  EXPECT_EQ(bytes(nullptr, 0, {0, 1}, {0, 1}, 0x100), zepStsNullPtrErr);
  EXPECT_EQ(bytes(&byte, 0, {0, 1}, {0, 1}, 0x100), zepStsStepErr);
  EXPECT_EQ(bytes(&byte, 1, {0, 1}, {0, 1}, 0x100), zepStsSizeErr);
  EXPECT_EQ(bytes(&byte, 1, {1, 1}, {0, 1}, 0x100), zepStsMaskSizeErr);
  // 0 names no kind although sides need one; with zepMoreAround, below, no kind is needed.
  for (const int border : {0x101, -1, 0, 4, 0xF2})
    EXPECT_EQ(bytes(&byte, 1, {1, 1}, {1, 1}, border), zepStsBorderErr);
  // The constant's value must be given even when all sides have real pixels and it would not be
  // used.
  EXPECT_EQ(bytes(&byte, 1, {1, 1}, {1, 1}, zepConstant | zepMoreAround), zepStsNullPtrErr);
  EXPECT_EQ(bytes(&byte, 1, {1, 1}, {1, 1}, zepMoreAround), zepStsNoErr);
  // Everything is wrong in this call, and the 16-bit export reports the border first, unlike the
  // one for bytes.
  EXPECT_EQ(zepiFilterBoxBorder_16u_C1R(nullptr, 0, &word, 0, {0, 0}, {0, 0}, 0x101, nullptr, nullptr),
            zepStsBorderErr);
}

TEST(BoxOfDoubles, GivesTheMeanOfEveryWindow) {
  Numbers numbers;
  for (int i = 0; i < 200; ++i) {
    const ZepRoiSize size{1 + numbers.below(30), 1 + numbers.below(20)};
    const ZepRoiSize mask{1 + numbers.below(12), 1 + numbers.below(9)};
    // Anchors from -2 to 2 may lie outside the mask.
    const ZepPoint anchor{numbers.below(5) - 2, numbers.below(5) - 2};
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Guarded<double> src(size.width + mask.width - 1, size.height + mask.height - 1, edge);
    const Guarded<double> dst(size.width, size.height, edge);
    for (int y = 0; y < src.height; ++y)
      std::generate_n(src[y], src.width, [&] { return numbers.below(1000); });
    // The pointer is moved by the anchor and the filter moves back by it, so the first window
    // begins at the first pixel of src whatever the anchor is. That is why the sums below leave it
    // out.
    ASSERT_EQ(zepiFilterBox_64f_C1R(src.data + src.step / 8 * anchor.y + anchor.x, src.step, dst.data,
                                    dst.step, size, mask, anchor),
              zepStsNoErr);
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        double sum = 0;
        for (int k = 0; k < mask.width * mask.height; ++k) sum += src[y + k / mask.width][x + k % mask.width];
        ASSERT_NEAR(dst[y][x], sum / (mask.width * mask.height), 1e-9) << mask.width << " x " << mask.height;
      }
  }
}

TEST(BoxOfDoubles, RefusesRowsThatAreTooShort) {
  // Two results per row under a mask 3 wide need 2 + 3 - 1 = 4 doubles, or 32 bytes, and three
  // such rows make the 12. A row of results takes 16 bytes.
  double src[12] = {}, dst[4];
  const auto filter = [&](int srcStep, int dstStep, ZepRoiSize mask) {
    return zepiFilterBox_64f_C1R(src, srcStep, dst, dstStep, {2, 2}, mask, {0, 0});
  };
  EXPECT_EQ(filter(32, 16, {3, 2}), zepStsNoErr);
  EXPECT_EQ(filter(31, 16, {3, 2}), zepStsStepErr);
  EXPECT_EQ(filter(32, 15, {3, 2}), zepStsStepErr);
  // The bytes needed for a row no longer fit an int here, and a wrapped number could pass as short
  // enough.
  EXPECT_EQ(filter(32, 16, {INT32_MAX, 2}), zepStsStepErr);
  // An empty mask is a size error in this export, not a mask size error, and it comes before the
  // steps.
  EXPECT_EQ(filter(0, 0, {0, 2}), zepStsSizeErr);
}

}  // namespace
