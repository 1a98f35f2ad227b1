// Straight lines.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>
#include <vector>

#include "support/pictures.h"
#include "zep.h"

namespace {

// Checks the line finder against a plain count of votes. linesOf asks for the buffer size, calls
// one of the two library functions and checks that nothing outside the buffer or behind the last
// line was written. expectedLines votes in a full grid and picks its peaks, and the first test
// compares both results line by line, in order and with exact floats. The other tests pin down
// clamped regions, the buffer size, and which status comes first when several arguments are bad.
const float kDegree = 0.017453292f;

// Finds lines with a buffer of exactly the size that is asked for, at an odd address.
std::vector<ZepRhoTheta> linesOf(Picture<std::uint8_t>& image, ZepRhoTheta delta, int threshold, int capacity,
                                 ZepRhoTheta* region = nullptr) {
  std::int32_t size, count = -1;
  EXPECT_EQ(zepiHoughLineGetSize_8u_C1R(image.size, delta, capacity, &size), zepStsNoErr);
  Picture<std::uint8_t> buffer(size, 1, 1);
  const Picture<std::uint8_t> untouched = buffer;
  // An entry the call does not write keeps rho -1, which is what the loop over the rest looks for
  // after the call.
  std::vector<ZepRhoTheta> lines(capacity, {-1, -1});
  // The two functions take their arguments in different orders. The region is passed writable, and
  // its angles can come back clamped, so a caller sees the changed values afterwards.
  EXPECT_EQ(region ? zepiHoughLine_Region_8u32f_C1R(image.data(), image.step, image.size, lines.data(),
                                                    region, capacity, &count, delta, threshold, buffer.data())
                   : zepiHoughLine_8u32f_C1R(image.data(), image.step, image.size, delta, threshold,
                                             lines.data(), capacity, &count, buffer.data()),
            zepStsNoErr);
  // Puts back the old bytes inside the buffer, so that the comparison can only fail for bytes
  // around it.
  buffer.draw([&](int x, int) { return untouched.get(x, 0); });
  EXPECT_TRUE(buffer == untouched);
  for (int i = count; i < capacity; ++i) EXPECT_EQ(lines[i].rho, -1) << "beyond the last line";
  lines.resize(count);
  return lines;
}

// The whole grid of votes at once.
std::vector<ZepRhoTheta> expectedLines(const Picture<std::uint8_t>& image, ZepRhoTheta delta, int threshold,
                                       int capacity, const ZepRhoTheta* region) {
  const auto [width, height] = image.size;
  // A rounded distance lies between -(width + height) and width + height. For 50 x 40 pixels and
  // steps of 1 and one degree, that makes 181 cells with the middle at 90, and int(179.9998) + 1 =
  // 180 angles.
  const int cells = int((2 * (width + height) + 1) / delta.rho), angles = int(3.14159 / delta.theta) + 1;
  const int middle = (cells - 1) / 2;
  const auto within = [&](int angle, int cell) {
    // Multiplied here but summed up in the voting loop. The two can differ in their last bits, so
    // exchanging one for the other could move an angle across the border of a region.
    const float theta = float(angle) * delta.theta;
    return !region || (theta >= region[0].theta && theta <= region[1].theta &&
                       cell >= int(region[0].rho / delta.rho + middle) &&
                       cell <= int(region[1].rho / delta.rho + middle));
  };
  std::vector<std::vector<int>> votes(angles + 2, std::vector<int>(cells + 2));  // in a frame of zeros
  float theta = 0;
  for (int angle = 0; angle < angles; ++angle, theta += delta.theta) {
    // Sines and cosines become integers with 10 fraction bits, already divided by the step of rho,
    // and the casts cut towards zero. Exact comparison with the library depends on this rounding.
    const double scale = 1024.0 * (1 / delta.rho);
    const int cosine = int(std::cos(double(theta)) * scale), sine = int(std::sin(double(theta)) * scale);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        // Adding 512 before the shift rounds to the nearest cell. At angle 0 with a step of 1 the
        // cosine is 1024, so x = 30 gives (30720 + 512) >> 10 = 30, which is cell 120 when the
        // middle is 90.
        const int cell = ((x * cosine + y * sine + 512) >> 10) + middle;
        if (image.get(x, y) && cell >= 0 && cell < cells && within(angle, cell)) ++votes[angle + 1][cell + 1];
      }
  }
  std::multimap<int, ZepRhoTheta, std::greater<>> found;  // by votes; equal ones keep their order
  for (int a = 1; a <= angles; ++a)
    for (int c = 1; c <= cells; ++c) {
      const int n = votes[a][c];
      // Strict towards the earlier neighbours but not towards the later ones, so two equal cells
      // side by side give one line, the first. A cell with just threshold votes gives none.
      if (n > threshold && n > votes[a][c - 1] && n >= votes[a][c + 1] && n > votes[a - 1][c] &&
          n >= votes[a + 1][c])
        found.insert({n, {float(c - 1 - middle) * delta.rho, float(a - 1) * delta.theta}});
    }
  std::vector<ZepRhoTheta> lines;
  // The map runs from most votes to fewest, so a small capacity drops the weakest lines.
  for (const auto& [votes, line] : found)
    if (int(lines.size()) < capacity) lines.push_back(line);
  return lines;
}

TEST(HoughLines, AreTheStrongestOfTheirNeighbours) {
  Numbers numbers;
  int total = 0;
  for (int i = 0; i < 300; ++i) {
    Picture<std::uint8_t> image(2 + numbers.below(60), 2 + numbers.below(40), i % 4);
    const int density = 1 + numbers.below(12), threshold = 1 + numbers.below(6),
              capacity = 1 + numbers.below(30);
    // A density of 1 sets every pixel, one of 12 about every twelfth.
    image.draw([&](int, int) { return numbers.below(density) ? 0 : 1 + numbers.below(255); });
    const ZepRhoTheta delta{0.5f * float(1 + numbers.below(6)), kDegree * float(1 + numbers.below(9))};
    // The lower angle ends at 1.4 and the upper one starts at 1.5, and rho is at most 0 below and
    // at least 0 above, so no region is refused for its order.
    ZepRhoTheta region[] = {{float(-numbers.below(40)), float(numbers.below(15)) / 10},
                            {float(numbers.below(60)), float(15 + numbers.below(16)) / 10}};
    ZepRhoTheta* const used = i % 2 ? region : nullptr;

    const auto lines = linesOf(image, delta, threshold, capacity, used);
    const auto expected = expectedLines(image, delta, threshold, capacity, used);
    ASSERT_EQ(lines.size(), expected.size());
    for (std::size_t k = 0; k < lines.size(); ++k) {
      ASSERT_EQ(lines[k].rho, expected[k].rho) << "line " << k << " of image " << i;
      ASSERT_EQ(lines[k].theta, expected[k].theta) << "line " << k << " of image " << i;
    }
    total += int(lines.size());
  }
  // Keeps the comparison from passing on pictures that hold hardly any lines.
  EXPECT_GT(total, 300);
}

TEST(HoughLines, InARegionWithoutBoundsAreAllLines) {
  Picture<std::uint8_t> image(50, 40);
  image.draw([](int x, int y) { return x == 30 || y == 2 * x; });
  ZepRhoTheta region[] = {{-1e30f, -1}, {1e30f, 4}};
  const auto all = linesOf(image, {1, kDegree}, 15, 9), lines = linesOf(image, {1, kDegree}, 15, 9, region);
  ASSERT_GE(all.size(), 2u);
  EXPECT_EQ(all[0].rho, 30);
  EXPECT_EQ(all[0].theta, 0);
  ASSERT_EQ(lines.size(), all.size());
  for (std::size_t i = 0; i < all.size(); ++i) EXPECT_EQ(lines[i].rho, all[i].rho);
  // The call has clamped the angles in place, from -1 and 4.
  EXPECT_EQ(region[0].theta, 0);
  EXPECT_EQ(region[1].theta, 3.14159f);
}

TEST(HoughLines, TellTheSizeOfTheirBuffer) {
  // The 5 shows whether a call wrote the size: the picture that is too large sets it to 0, while
  // the refusals after it leave it alone.
  std::int32_t size = 5;
  EXPECT_EQ(zepiHoughLineGetSize_8u_C1R({100, 1}, {10, 0.01f}, 10, &size), zepStsNoErr);
  EXPECT_EQ(size, 3752);
  EXPECT_EQ(zepiHoughLineGetSize_8u_C1R({32768, 32768}, {1, kDegree}, 10, &size), zepStsExceededSizeErr);
  EXPECT_EQ(size, 0);
  size = 5;
  EXPECT_EQ(zepiHoughLineGetSize_8u_C1R({0, 1}, {1, 1}, 1, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(zepiHoughLineGetSize_8u_C1R({0, 1}, {1, 1}, 1, &size), zepStsSizeErr);
  for (const ZepRhoTheta delta : {ZepRhoTheta{0, 1}, {1, 0}, {NAN, 1}, {1, NAN}, {1e-30f, 1}, {1, 1e-30f}})
    EXPECT_EQ(zepiHoughLineGetSize_8u_C1R({9, 9}, delta, 1, &size), zepStsBadArgErr);
  EXPECT_EQ(size, 5);
}

TEST(HoughLines, RefuseWhatCannotBe) {
  std::uint8_t image[16] = {}, buffer[2000];
  ZepRhoTheta line;
  std::int32_t count = 5;
  // Runs the same arguments through both functions and expects one status. A range error is left
  // out because the plain function has no region to refuse.
  const auto find = [&](int step, ZepRoiSize size, ZepRhoTheta delta, int threshold, int capacity,
                        ZepRhoTheta low = {0, 0}, ZepRhoTheta high = {1, 1}) {
    ZepRhoTheta region[] = {low, high};
    const ZepStatus status = zepiHoughLine_Region_8u32f_C1R(image, step, size, &line, region, capacity,
                                                            &count, delta, threshold, buffer);
    if (status != zepStsRangeErr) {
      EXPECT_EQ(zepiHoughLine_8u32f_C1R(image, step, size, delta, threshold, &line, capacity, &count, buffer),
                status);
    }
    return status;
  };
  EXPECT_EQ(zepiHoughLine_8u32f_C1R(image, 0, {4, 4}, {1, 1}, 1, &line, 1, &count, nullptr),
            zepStsNullPtrErr);
  // The step is checked before the size, since both are bad here.
  EXPECT_EQ(find(0, {0, 4}, {1, 1}, 1, 1), zepStsStepErr);
  EXPECT_EQ(find(4, {0, 4}, {1, 1}, 1, 1), zepStsSizeErr);
  EXPECT_EQ(find(4, {4, 4}, {1, 1}, 1, 0), zepStsSizeErr);
  EXPECT_EQ(find(4, {4, 4}, {1, 1}, 0, 1), zepStsBadArgErr);
  // 8.5 is just more than the width and height of 4 x 4 pixels together.
  for (const ZepRhoTheta delta : {ZepRhoTheta{0, 1}, {8.5f, 1}, {NAN, 1}, {1, 0}, {1, 3.14159f}, {1, NAN}})
    EXPECT_EQ(find(4, {4, 4}, delta, 1, 1), zepStsBadArgErr);
  EXPECT_EQ(count, 5);
  // The angles are in the wrong order. Unlike the refusals before, this one sets the count to 0.
  EXPECT_EQ(find(4, {4, 4}, {1, 1}, 1, 1, {0, 1}, {1, 0}), zepStsRangeErr);
  EXPECT_EQ(count, 0);
  EXPECT_EQ(find(4, {4, 4}, {1, 1}, 1, 1, {0, 0}, {NAN, 1}), zepStsRangeErr);
}

}  // namespace
