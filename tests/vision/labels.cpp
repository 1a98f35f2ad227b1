// Regions of an image.
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "support/guarded.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// Tests the labelling of connected regions, which overwrites an image with region numbers. The
// overloads of label choose the library function by pixel type, so that templates can test 8 and
// 16 bits with the same code. Small pictures drawn as text fix the order of the numbers, and
// random ones are compared with spread, which finds the regions by repetition. The last tests hold
// down how much buffer a joined picture needs and which arguments are refused without a change to
// image or count.
ZepStatus label(std::uint8_t* image, int step, ZepRoiSize size, int min, int max, ZepNeighbours neighbours,
                std::int32_t* count, std::uint8_t* buffer) {
  return zepiLabelMarkers_8u_C1IR(image, step, size, min, max, neighbours, count, buffer);
}
// The step counts bytes here too: four of these pixels need a step of at least 8.
ZepStatus label(std::uint16_t* image, int step, ZepRoiSize size, int min, int max, ZepNeighbours neighbours,
                std::int32_t* count, std::uint8_t* buffer) {
  return zepiLabelMarkers_16u_C1IR(image, step, size, min, max, neighbours, count, buffer);
}

// A buffer as large as users are told, which has to be enough.
std::vector<std::uint8_t> bufferFor(ZepRoiSize size) {
  // Runs of set pixels need a gap between them, so a row has at most (width + 1) / 2 of them. For
  // 7 x 4 pixels that is 4 runs in each of 4 rows, or 7 + 24 * 16 = 391 bytes.
  return std::vector<std::uint8_t>(7 + 24 * size.height * ((size.width + 1) / 2));
}

// Labels a picture of letters, and gives it back with its labels as digits.
std::string labelled(std::string picture, int width, int maxLabel, ZepNeighbours neighbours, int& count) {
  std::vector<std::uint8_t> image(picture.begin(), picture.end());
  // Dots become background. The letters only have to be nonzero: different ones that touch form
  // one region.
  for (auto& pixel : image) pixel = pixel == '.' ? 0 : pixel;
  const ZepRoiSize size{width, int(picture.size()) / width};
  // The temporary buffer lives until the whole expression ends, so its pointer holds for the call.
  EXPECT_EQ(label(image.data(), width, size, 1, maxLabel, neighbours, &count, bufferFor(size).data()),
            zepStsNoErr);
  // One digit shows a label only up to 9, so maxLabel must not be larger.
  for (std::size_t i = 0; i < image.size(); ++i) picture[i] = image[i] ? char('0' + image[i]) : '.';
  return picture;
}

TEST(Labels, NumberRegionsFromTheTop) {
  const char* const picture =
      "a...b.x"
      "a...b.."
      "acccc.."
      ".....z.";
  int count;
  // The arms a and b only meet in the third row, yet x gets 2, so joining regions leaves no gap in
  // the numbers.
  EXPECT_EQ(labelled(picture, 7, 9, zepFourNeighbours, count),
            "1...1.2"
            "1...1.."
            "11111.."
            ".....3.");
  EXPECT_EQ(count, 3);
  // The last c and z touch at a corner, which now makes them one region.
  EXPECT_EQ(labelled(picture, 7, 9, zepEightNeighbours, count),
            "1...1.2"
            "1...1.."
            "11111.."
            ".....1.");
  EXPECT_EQ(count, 2);
  EXPECT_EQ(labelled("a.b.c", 5, 2, zepFourNeighbours, count),
            "1.2.1");  // labels come back, the count does not
  EXPECT_EQ(count, 3);
}

// Gives the label of each pixel to its neighbours until nothing changes: slow, but plain.
template <class T>
void spread(Picture<T>& labels, bool atCorners) {
  const auto [width, height] = labels.size;
  // Ends because labels only ever shrink, and a pass without a change means that all touching
  // pixels agree.
  for (bool changes = true; changes;) {
    changes = false;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        for (const auto& [dx, dy] : {std::pair{1, 0}, {0, 1}, {1, 1}, {-1, 1}}) {
          const int x2 = x + dx, y2 = y + dy;
          if ((dx && dy && !atCorners) || x2 < 0 || x2 >= width || y2 >= height) continue;
          const T a = labels.get(x, y), b = labels.get(x2, y2);
          if (!a || !b || a == b) continue;
          labels.set(x, y, std::min(a, b));
          labels.set(x2, y2, std::min(a, b));
          changes = true;
        }
  }
}

template <class T>
void testAgainstSpreading() {
  Numbers numbers;
  for (int i = 0; i < 200; ++i) {
    const bool hasBars = i % 8 > 5;  // long rows of pixels, joined here and there
    const int width = 1 + numbers.below(hasBars ? 300 : 70), height = 1 + numbers.below(12);
    const int density = 2 + numbers.below(8);
    const auto isSet = [&](int y) {
      // With bars, even rows are set but for about one pixel in 100, and odd rows are empty but
      // for about one in 100, which joins the bars. Otherwise between 1/2 and 8/9 of the pixels
      // are set.
      return hasBars ? (numbers.below(100) == 0) == (y % 2 != 0) : numbers.below(density) > 0;
    };
    Picture<T> image(width, height, i % 3, 4), expected(width, height, i % 3, 4);
    image.draw([&](int, int y) { return isSet(y) ? T(1 + numbers.below(255)) : T(0); });
    // Each region takes its smallest number: that of its first pixel.
    Picture<std::uint16_t> first(width, height);
    // Numbers start at 1 because 0 is background. The largest picture has 300 * 12 = 3600 pixels,
    // too many for 8 bits but not for 16.
    first.draw([&](int x, int y) { return image.get(x, y) ? y * width + x + 1 : 0; });
    spread(first, i % 2);
    std::vector<int> labels(width * height + 1);
    int expectedCount = 0, count;
    expected.draw([&](int x, int y) {
      const int region = first.get(x, y);
      // Only the first pixel of a region still has its own number, and it has to be drawn before
      // the others, which look its label up. Labels run from 3 to 252 and start again, so region
      // 251 gets 3, while the count goes on.
      if (region == y * width + x + 1) labels[region] = 3 + expectedCount++ % 250;
      return T(labels[region]);
    });
    ASSERT_EQ(label(image.data(), image.step, image.size, 3, 252,
                    i % 2 ? zepEightNeighbours : zepFourNeighbours, &count, bufferFor(image.size).data()),
              zepStsNoErr);
    ASSERT_TRUE(image == expected) << width << " x " << height;
    ASSERT_EQ(count, expectedCount);
  }
}
TEST(Labels, SpreadOverAllThatTouches) {
  testAgainstSpreading<std::uint8_t>();
  testAgainstSpreading<std::uint16_t>();
}

// No size query tells how much of the buffer a picture needs, so users measured it. Many combs that hang
// together need no more than one of them: a run for each tooth.
TEST(Labels, NeedAShortBufferForCombs) {
  Picture<std::uint8_t> combs(60, 31);
  // Full rows alternate with a single joining pixel and a row of 30 teeth at odd x, so everything
  // is one region.
  combs.draw([](int x, int y) { return y % 3 == 0 || (y % 3 == 1 ? x == 5 : x % 2); });
  // Room for 30 runs, 727 bytes, where bufferFor would give 22327.
  const Guarded<std::uint8_t> buffer(7 + 24 * 30, 1, Edge::right);
  int count;
  EXPECT_EQ(label(combs.data(), combs.step, combs.size, 1, 9, zepFourNeighbours, &count, buffer.data),
            zepStsNoErr);
  EXPECT_EQ(count, 1);
}

TEST(Labels, RefuseWhatCannotBe) {
  std::uint8_t image[16] = {1}, buffer[64];
  std::uint16_t wide[8] = {1};
  std::int32_t count = 5;
  EXPECT_EQ(label(image, 4, {4, 1}, 1, 2, 0, &count, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(label(image, 4, {0, 1}, 1, 2, 0, &count, buffer), zepStsSizeErr);
  EXPECT_EQ(label(image, 3, {4, 1}, 1, 2, 0, &count, buffer), zepStsStepErr);
  // Four pixels need 8 bytes. A step of 7 is also odd, but being too short is reported first; 9 is
  // long enough and only odd.
  EXPECT_EQ(label(wide, 7, {4, 1}, 1, 2, 0, &count, buffer), zepStsStepErr);
  EXPECT_EQ(label(wide, 9, {4, 1}, 1, 2, 0, &count, buffer), zepStsNotEvenStepErr);
  EXPECT_EQ(label(image, 4, {4, 1}, 0, 2, 0, &count, buffer), zepStsBadArgErr);
  EXPECT_EQ(label(image, 4, {4, 1}, 3, 2, 0, &count, buffer), zepStsBadArgErr);
  // The largest value of the pixel type is refused as a label, here and for 16 bits below.
  EXPECT_EQ(label(image, 4, {4, 1}, 1, 255, 0, &count, buffer), zepStsBadArgErr);
  EXPECT_EQ(label(wide, 8, {4, 1}, 1, 65535, 0, &count, buffer), zepStsBadArgErr);
  EXPECT_EQ(label(image, 4, {4, 1}, 1, 2, 2, &count, buffer), zepStsBadArgErr);
  EXPECT_EQ(image[0], 1);
  EXPECT_EQ(count, 5);
}

}  // namespace
