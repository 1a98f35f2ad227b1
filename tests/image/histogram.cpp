/*
 * Checks how histograms of 16-bit and float pixels are set up and counted, mostly against a plain
 * search through the levels. A Bins object asks for the sizes, builds a specification in its own
 * memory and reads the levels back. These levels then serve to work out the expected counts and,
 * in some tests, to choose pixels right at the bounds of bins. Its counters have one place more
 * than there are bins, and both the counted and the expected results must end in 7 there. The
 * remaining tests call the library directly for sizes, stored levels and the order of refusals.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "core/dispatch.h"
#include "core/floating_point.h"
#include "support/guarded.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// A specification for one channel, at an odd address.
class Bins {
 public:
  // The parameter hides the member of the same name here, so counts(levels) sizes the counters by
  // the number of levels: one for each bin and one behind them.
  Bins(ZepDataType type, float lower, float upper, int levels) : levels(levels), counts(levels) {
    int specSize = 0, bufferSize = 0;
    zepiHistogramGetBufferSize(type, {1, 1}, &levels, 1, 0, &specSize, &bufferSize);
    // One byte more makes room for the shift in spec(); the counting buffer is shifted in the same
    // way.
    memory.resize(specSize + 1);
    buffer.resize(bufferSize + 1);
    // The status is stored and not checked, because some levels rightly give a warning.
    status = zepiHistogramUniformInit(type, &lower, &upper, &levels, 1, spec());
    float* const arrays[] = {this->levels.data()};
    // Expected counts must use the levels as the library has stored them, since it rounds them for
    // integer types.
    zepiHistogramGetLevels(spec(), const_cast<float**>(arrays));
  }
  // Worked out anew at each call, so that a copied object points into its own memory and not into
  // the first one's.
  ZepiHistogramSpec* spec() { return reinterpret_cast<ZepiHistogramSpec*>(memory.data() + 1); }

  // The counters, and behind them one that must stay 7.
  const std::vector<uint32_t>& count(Picture<uint16_t>& image) { return count(image, buffer.data() + 1); }
  // Returns the object's own counters, which the next count overwrites; a caller that needs them
  // longer has to copy them.
  const std::vector<uint32_t>& count(Picture<uint16_t>& image, uint8_t* buffer) {
    prepare();
    EXPECT_EQ(zepiHistogram_16u_C1R(image.data(), image.step, image.size, counts.data(), spec(), buffer),
              zepStsNoErr);
    return counts;
  }
  const std::vector<uint32_t>& count(Picture<float>& image) {
    prepare();
    EXPECT_EQ(zepiHistogram_32f_C1R(image.data(), image.step, image.size, counts.data(), spec(), nullptr),
              zepStsNoErr);
    return counts;
  }

  // What the counters should be, pixel by pixel.
  template <class T>
  std::vector<uint32_t> expected(const Picture<T>& image) const {
    std::vector<uint32_t> result(levels.size());
    for (int y = 0; y < image.size.height; ++y)
      for (int x = 0; x < image.size.width; ++x) {
        const float pixel = image.get(x, y);
        // The lowest level is inside, the highest outside, and a NaN fails the comparison.
        // upper_bound then finds the first level above the pixel, and the bin is the one before
        // it: with levels 0, 0.25, 0.5 the pixel 0.25 goes to bin 1. Of equal levels the last one
        // counts, so the bins between them stay empty.
        if (pixel >= levels.front() && pixel < levels.back())
          ++result[std::upper_bound(levels.begin(), levels.end(), pixel) - levels.begin() - 1];
      }
    result.back() = 7;
    return result;
  }

  std::vector<float> levels;
  ZepStatus status;

 private:
  // Filling with 7 instead of 0 also shows that the library clears the counters itself.
  void prepare() { std::fill(counts.begin(), counts.end(), 7); }

  std::vector<uint8_t> memory, buffer;
  std::vector<uint32_t> counts;
};

// Small images and large ones are counted in different ways.
TEST(Histogram, CountsIntegers) {
  // The ranges include one bin per value, widths that are no whole numbers, levels below 0 or
  // beyond 65535, bounds that lie between two integers, and a single bin.
  const struct {
    float lower, upper;
    int levels;
  } cases[] = {{0, 65536, 257},     {0, 65536, 65537}, {0, 65535, 257},    {100, 107, 8}, {-100, 100, 5},
               {-2e9, 2e9, 2},      {0.2f, 0.7f, 3},   {60000, 70000, 11}, {0, 65536, 2}, {5, 6, 2},
               {0, 1 << 24, 65537}, {7, 1000, 4},      {0, 4100, 101}};
  Numbers numbers;
  // 255 x 257 is 65535 pixels and 256 x 256 is 65536, one on each side of that number.
  for (ZepRoiSize size : {ZepRoiSize{1, 1}, {100, 70}, {255, 257}, {256, 256}}) {
    Picture<uint16_t> image(size.width, size.height, 1);
    image.draw(numbers);
    for (const auto& c : cases) {
      Bins bins(zepType16u, c.lower, c.upper, c.levels);
      ASSERT_TRUE(bins.count(image) == bins.expected(image))
          << c.levels << " levels from " << c.lower << " to " << c.upper << ", width " << size.width;
    }
  }
}

TEST(Histogram, CountsAMillionEqualPixels) {
  Picture<uint16_t> image(1000, 1000);
  image.draw([](int, int) { return 5; });
  Bins bins(zepType16u, 0, 65536, 257);
  // A counter of 16 bits would overflow on the way to a million.
  EXPECT_EQ(bins.count(image)[0], 1000000u);
}

TEST(Histogram, NeedsNoBufferForSmallImages) {
  const Guarded<uint8_t> pages(1, 1, Edge::right);
  // Just behind the single byte at the right edge, so that a use of the buffer shows.
  uint8_t* const unreadable = pages.data + 1;
  Numbers numbers;
  Picture<uint16_t> image(255, 257);
  image.draw(numbers);
  for (int levels : {4097, 20001}) {
    // The levels are 3 apart: 4097 of them end at 12288, 20001 at 60000.
    Bins bins(zepType16u, 0, 3 * float(levels - 1), levels);
    EXPECT_TRUE(bins.count(image, unreadable) == bins.expected(image)) << levels;
  }
}

TEST(Histogram, CountsFloats) {
  Numbers numbers;
  for (const auto& [lower, upper] : {std::pair{0.f, 256.f}, {-1.f, 1.f}, {0.f, 1.f}, {3.f, 3.5f}})
    for (int levels : {2, 3, 4, 11, 102, 103, 257, 1000}) {
      Bins bins(zepType32f, lower, upper, levels);
      ASSERT_EQ(bins.status, zepStsNoErr);
      for (int width : {1, 7, 130}) {
        Picture<float> image(width, 9, 3);
        image.draw([&](int x, int) {  // levels, their neighbours, what lies between and what lies outside
          const float level = bins.levels[numbers.below(levels)];
          // The float just below a level belongs to the bin before it and the level itself to the
          // next, so an index that is off by one rounding fails here.
          const float pixels[] = {level,   std::nextafter(level, -1e9f), lower + (upper - lower) * x / 130,
                                  NAN,     numbers.any<float>(),         std::nextafter(level, 1e9f),
                                  INFINITY};
          return pixels[numbers.below(7)];
        });
        ASSERT_TRUE(bins.count(image) == bins.expected(image))
            << levels << " levels from " << lower << " to " << upper << ", width " << width;
      }
    }
}

// Bins about as narrow as floats are dense: what is calculated for a pixel must not leave the counters.
TEST(Histogram, CountsInTheNarrowestBins) {
  Bins bins(zepType32f, -1, 1, 23478);
  Picture<float> image(9, 1);
  // The greatest float below 1. Adding 1 to it in floats rounds to 2, the full width of the range,
  // which would give index 23477, one behind the last bin.
  image.draw([](int, int) { return 0.99999994f; });
  EXPECT_TRUE(bins.count(image) == bins.expected(image));

  // Near 1e6 floats are 0.0625 apart but these levels only 0.02, so many coincide. The third range
  // is subnormal, and the width of the last one, 6e38, is no longer a float.
  for (const auto& [lower, upper, levels] : {std::tuple{1e6f, 1e6f + 100, 5000},
                                             {1e30f, 1.0001e30f, 100},
                                             {0.f, 1e-44f, 5},
                                             {-3e38f, 3e38f, 50}}) {
    Bins narrow(zepType32f, lower, upper, levels);
    Picture<float> more(200, 3);
    Numbers numbers;
    // Dividing before subtracting keeps the step finite for the range from -3e38 to 3e38.
    more.draw([&, from = lower, to = upper](int x, int) { return from + (to / 200 - from / 200) * x; });
    const auto counts = narrow.count(more), expected = narrow.expected(more);
    EXPECT_EQ(counts.back(), 7u);
    // Only the totals and the place behind the bins are compared here, not bin by bin.
    EXPECT_EQ(std::accumulate(counts.begin(), counts.end(), 0u),
              std::accumulate(expected.begin(), expected.end(), 0u));
  }
}

TEST(Histogram, SpacesLevelsEvenly) {
  EXPECT_EQ(Bins(zepType32f, 0, 1, 5).levels, (std::vector<float>{0, 0.25, 0.5, 0.75, 1}));
  // The 257 levels have only the 256 integers from 0 to 255 to fall on, so two must be equal.
  const Bins bytes(zepType8u, 0, 255, 257);
  EXPECT_EQ(bytes.status, zepStsSizeWrn);  // two levels are equal
  // The last level is 255, so the second and third add up to 1: 0.996 and 1.992 are cut off to 0
  // and 1.
  EXPECT_EQ(bytes.levels[1] + bytes.levels[2] + bytes.levels[256], 256);
  // Steps of 1.3 give -0.9, 0.4, 1.7 and 3, cut off toward zero; rounding down would make the
  // first level -1.
  EXPECT_EQ(Bins(zepType16s, -0.9f, 3, 4).levels, (std::vector<float>{0, 0, 1, 3}));
  EXPECT_EQ(Bins(zepType16u, -INFINITY, NAN, 2).levels, (std::vector<float>{-2147483648.f, -2147483648.f}));
}

// With rounding up, the pixel next to the upper bound would count behind the last bin.
TEST(Histogram, CountsFloatsWhateverTheCallersRounding) {
  Bins narrow(zepType32f, -1, -0.3f, 4), tenths(zepType32f, 0, 1, 11);
  Picture<float> last(1, 1), levels(11, 1);
  last.set(0, 0, std::nextafter(-0.3f, -1.f));
  levels.draw([&](int x, int) { return tenths.levels[x]; });
  // Down, up and toward zero, in the rounding bits of MXCSR.
  for (std::uint32_t rounding : {0x2000, 0x4000, 0x6000}) {
    zep::loadMxcsr(zep::kDefaultMxcsr | rounding);
    // The results are copied and compared only after the usual rounding is back.
    const std::vector<uint32_t> one = narrow.count(last), each = tenths.count(levels);
    zep::loadMxcsr(zep::kDefaultMxcsr);
    EXPECT_EQ(one, (std::vector<uint32_t>{0, 0, 1, 7})) << rounding;
    // Each level opens its own bin, but the last one, 1, is outside the range, so ten bins hold
    // one pixel each.
    EXPECT_EQ(each, (std::vector<uint32_t>{1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 7})) << rounding;
  }
}

TEST(Histogram, CountsFloatsFromMinusInfinityOn) {
  Picture<float> image(2, 1);
  image.draw([](int x, int) { return x ? -1e30f : 4.f; });
  Bins bins(zepType32f, -INFINITY, 5, 3);
  EXPECT_EQ(bins.count(image), (std::vector<uint32_t>{0, 2, 7}));  // no other level is a number
}

TEST(Histogram, TellsSizes) {
  const int32_t levels[] = {2, 3, 256}, tooMany[] = {1 << 30, 2, 2}, tooFew[] = {2, 1, 2};
  int32_t specSize = 5, bufferSize = 5;
  const auto ask = [&](ZepDataType type, const int32_t* levels, int channels) {
    return zepiHistogramGetBufferSize(type, {1, 1}, levels, channels, 0, &specSize, &bufferSize);
  };
  EXPECT_EQ(ask(zepType16u, nullptr, 2), zepStsNullPtrErr);
  EXPECT_EQ(ask(zepType16u, tooFew, 2), zepStsNumChannelsErr);
  EXPECT_EQ(ask(zepType16u, tooFew, 3), zepStsHistoNofLevelsErr);
  // 2^30 levels of 4 bytes make 2^32 bytes.
  EXPECT_EQ(ask(zepType16u, tooMany, 3), zepStsHistoNofLevelsErr);  // more than an int can tell
  // Both sizes are still 5, so none of the four refusals has written to them.
  EXPECT_EQ(specSize + bufferSize, 10);
  EXPECT_EQ(ask(zepType16u, levels, 3), zepStsNoErr);
  // 80 bytes and 4 for each of the 2 + 3 + 256 levels.
  EXPECT_EQ(specSize, 1124);
  // Three channels of 65536 counters with 4 bytes each; one channel of bytes needs 256 of them, or
  // 1024 bytes.
  EXPECT_EQ(bufferSize, 786432);
  EXPECT_EQ(ask(zepType8u, levels, 1), zepStsNoErr);
  EXPECT_EQ(bufferSize, 1024);
  EXPECT_EQ(ask(2, levels, 1), zepStsDataTypeErr);
  EXPECT_EQ(specSize, 88);
  // Unlike the earlier refusals, this one does write: the buffer size was 1024 before.
  EXPECT_EQ(bufferSize, 0);
}

// C++ copies an object with all that is in it, and may destroy the first one.
TEST(Histogram, CountsWithCopiesOfSpecifications) {
  Numbers numbers;
  Picture<uint16_t> small(100, 70), large(256, 256);
  Picture<float> floats(100, 70);
  const auto below100 = [&](int, int) { return numbers.below(100); };
  small.draw(below100), large.draw(below100), floats.draw(below100);
  for (const ZepDataType type : {zepType16u, zepType32f}) {
    Bins first(type, 10, 90, 9), copy = first;
    // Wipes the whole first specification, 80 bytes and nine levels, so that a copy which still
    // looked into it would count wrongly.
    std::memset(first.spec(), 255, 80 + 4 * 9);
    if (type == zepType32f) {
      EXPECT_EQ(copy.count(floats), copy.expected(floats));
    } else {
      // 7000 and 65536 pixels, as both ways of counting must work with the copy.
      EXPECT_EQ(copy.count(small), copy.expected(small));
      EXPECT_EQ(copy.count(large), copy.expected(large));
    }
  }
}

TEST(Histogram, KeepsTheLevelsOfEveryChannel) {
  const float lower[] = {0, 10, 20, 30}, upper[] = {1, 20, 22, 60};
  const int32_t levels[] = {2, 3, 3, 4};
  constexpr int kSize = 80 + 4 * 12;
  uint8_t memory[kSize], copy[kSize + 3];
  ASSERT_EQ(zepiHistogramUniformInit(zepType8u, lower, upper, levels, 4, (ZepiHistogramSpec*)memory),
            zepStsNoErr);
  const uint8_t* found[4];  // a record tells programs where its levels are
  // The four pointers stand at byte 32 of the record, and the levels of all channels follow one
  // another from byte 80 on. Channel 3 starts behind 2 + 3 + 3 = 8 floats.
  std::memcpy(found, memory + 32, sizeof(found));
  EXPECT_EQ(found[0], memory + 80);
  EXPECT_EQ(found[3], memory + 80 + 4 * 8);

  std::memcpy(copy + 3, memory, kSize);
  // The pointers in the moved record now lead to wiped memory, so the levels must be found from
  // the address that is passed in.
  std::memset(memory, 255, kSize);
  float results[4][4] = {};
  float* channels[] = {results[0], results[1], results[2], results[3]};
  ASSERT_EQ(zepiHistogramGetLevels((ZepiHistogramSpec*)(copy + 3), channels), zepStsNoErr);
  const float expected[4][4] = {{0, 1}, {10, 15, 20}, {20, 21, 22}, {30, 40, 50, 60}};
  // The unused places are zero in both arrays, so comparing all bytes also shows levels written
  // past a channel's count.
  EXPECT_EQ(std::memcmp(results, expected, sizeof(expected)), 0);
}

TEST(Histogram, RefusesInItsOrder) {
  const float lower = 3, upper = 4;
  const int32_t levels = 2, tooFew = 1;
  std::vector<uint8_t> memory(100);
  auto* const spec = reinterpret_cast<ZepiHistogramSpec*>(memory.data());
  // Each call mends the fault reported by the one before and keeps a later one, so the statuses
  // spell out the order: type, pointers, channels, number of levels, range.
  EXPECT_EQ(zepiHistogramUniformInit(2, nullptr, &upper, &levels, 1, spec), zepStsDataTypeErr);
  EXPECT_EQ(zepiHistogramUniformInit(zepType8u, nullptr, &upper, &levels, 2, spec), zepStsNullPtrErr);
  EXPECT_EQ(zepiHistogramUniformInit(zepType8u, &lower, &upper, &tooFew, 2, spec), zepStsNumChannelsErr);
  EXPECT_EQ(zepiHistogramUniformInit(zepType8u, &lower, &lower, &tooFew, 1, spec), zepStsHistoNofLevelsErr);
  EXPECT_EQ(zepiHistogramUniformInit(zepType8u, &lower, &lower, &levels, 1, spec), zepStsRangeErr);

  const uint16_t pixel = 0;
  const float number = 0;
  uint32_t counter = 7;
  uint8_t buffer;
  float* noLevels = nullptr;
  EXPECT_EQ(zepiHistogramGetLevels(spec, &noLevels), zepStsBadArgErr);  // no specification yet
  EXPECT_EQ(zepiHistogram_16u_C1R(&pixel, 1, {1, 1}, &counter, spec, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(zepiHistogram_16u_C1R(&pixel, 1, {1, 1}, &counter, spec, &buffer), zepStsStepErr);
  // A step of 3 covers the 2-byte pixel, so what is refused now is the memory without a
  // specification.
  EXPECT_EQ(zepiHistogram_16u_C1R(&pixel, 3, {1, 1}, &counter, spec, &buffer), zepStsBadArgErr);
  // Height 0 is reported ahead of the step 0.
  EXPECT_EQ(zepiHistogram_32f_C1R(&number, 0, {1, 0}, &counter, spec, nullptr), zepStsSizeErr);
  EXPECT_EQ(zepiHistogram_32f_C1R(&number, 6, {1, 1}, &counter, spec, nullptr), zepStsBadArgErr);
  EXPECT_EQ(counter, 7u);
}

}  // namespace
