// Copy and set, of whole regions and under a mask.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>

#include "core/cache.h"
#include "support/guarded.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// The exponent bits are all set and the top bit of the fraction is clear, which makes this NaN
// signalling. Arithmetic would set that bit and give 0x7FE00001, so the value survives only where
// pixels are moved as bits.
const float kSignallingNan = std::bit_cast<float>(0x7FA00001);

// What one family of exports does with pixels of T.
template <class T>
struct Routines {
  ZepStatus (*copy)(const T*, int, T*, int, ZepRoiSize);
  ZepStatus (*set)(T, T*, int, ZepRoiSize);
  ZepStatus (*setMasked)(T, T*, int, ZepRoiSize, const uint8_t*, int);
  T value;
};
// The two bytes of 0xABCD differ, so a fill that repeats or swaps one of them is noticed.
const Routines<uint8_t> k8u = {zepiCopy_8u_C1R, zepiSet_8u_C1R, zepiSet_8u_C1MR, 200};
const Routines<uint16_t> k16u = {zepiCopy_16u_C1R, zepiSet_16u_C1R, zepiSet_16u_C1MR, 0xABCD};
const Routines<float> k32f = {zepiCopy_32f_C1R, zepiSet_32f_C1R, zepiSet_32f_C1MR, kSignallingNan};

// Every width, at every kind of address: the pixels are right, and no other byte has changed.
template <class T>
void testRegions(const Routines<T>& routines, int height) {
  Numbers numbers;
  // The limit is in bytes: up to 300 pixels of uint8_t, 150 of uint16_t or 75 floats.
  for (int width = 1; width * sizeof(T) <= 300; ++width)
    for (int offset : {0, 1, 3, 4, 13, 32}) {
      Picture<T> source(width, height, 7), result(width, height, offset), expected(width, height, offset);
      source.draw(numbers);
      // The three checks build on each other: `expected` holds the copied pixels here, then the
      // masked ones replaced, then the value everywhere, while `result` goes through the same
      // states without being reset.
      expected.draw([&](int x, int y) { return source.get(x, y); });
      ASSERT_EQ(routines.copy(source.data(), source.step, result.data(), result.step, result.size),
                zepStsNoErr);
      ASSERT_TRUE(result == expected) << "copy " << width << " to " << offset;

      Picture<uint8_t> mask(width, height, 1);
      // Half of the mask is 0 and the rest lies between 1 and 255, since any number but 0 chooses
      // a pixel. Adding 1 to at most 254 cannot wrap around to 0.
      mask.draw([&](int, int) { return uint8_t(numbers.below(2) * (1 + numbers.below(255))); });
      expected.draw([&](int x, int y) { return mask.get(x, y) ? routines.value : expected.get(x, y); });
      ASSERT_EQ(
          routines.setMasked(routines.value, result.data(), result.step, result.size, mask.data(), mask.step),
          zepStsNoErr);
      ASSERT_TRUE(result == expected) << "masked set " << width << " to " << offset;

      expected.draw([&](int, int) { return routines.value; });
      ASSERT_EQ(routines.set(routines.value, result.data(), result.step, result.size), zepStsNoErr);
      ASSERT_TRUE(result == expected) << "set " << width << " to " << offset;
    }
}

TEST(Memory, MovesPixelsAsTheyAre) {
  for (int height : {1, 2}) {
    testRegions(k8u, height);
    testRegions(k16u, height);
    testRegions(k32f, height);
  }
}

// The rows lie against guarded memory, on the left and then on the right, so that an access beyond
// them fails at once. The widths lie around multiples of vector lengths, where the rest of a row
// is handled.
TEST(Memory, StaysInsideTheRows) {
  for (Edge edge : {Edge::left, Edge::right})
    for (int width : {1, 3, 7, 15, 17, 31, 33, 63, 65, 130}) {
      Guarded<float> source(width, 2, edge), result(width, 2, edge);
      Guarded<uint8_t> mask(width, 2, edge);
      const ZepRoiSize size = {width, 2};
      // The one chosen pixel is the last of the last row, the likeliest to be missed or overrun.
      mask[1][width - 1] = 1;
      source[1][width - 1] = 5;
      // The four calls leave 5, 6, 5 and 7, so a call that did nothing would be seen by the value
      // of the one before.
      zepiCopy_32f_C1MR(source.data, source.step, result.data, result.step, size, mask.data, mask.step);
      EXPECT_EQ(result[1][width - 1], 5);
      zepiSet_32f_C1MR(6, result.data, result.step, size, mask.data, mask.step);
      EXPECT_EQ(result[1][width - 1], 6);
      zepiCopy_32f_C1R(source.data, source.step, result.data, result.step, size);
      EXPECT_EQ(result[1][width - 1], 5);
      zepiSet_32f_C1R(7, result.data, result.step, size);
      EXPECT_EQ(result[1][width - 1], 7);
    }
}

TEST(Memory, TakesAnySteps) {
  const uint8_t source[] = {1, 2, 3, 4, 5, 6};
  std::vector<uint8_t> upward(6);
  // Starts at the last row and goes up by two bytes: the rows arrive as 5 6, then 3 4, then 1 2.
  EXPECT_EQ(zepiCopy_8u_C1R(source + 4, -2, upward.data(), 2, {2, 3}), zepStsNoErr);
  EXPECT_EQ(upward, (std::vector<uint8_t>{5, 6, 3, 4, 1, 2}));

  // All rows of the mask choose pixels of the same row, and the last one that does wins.
  const float rows[] = {1, 2, 3, 4, 5, 6};
  const uint8_t mask[] = {1, 0, 0, 1, 1, 0};
  std::vector<float> row(3);
  // A step of 12 bytes is three floats, and the destination step of 0 puts both rows in one place.
  // The first row writes 1 into column 0, the second 4 and 5 into columns 0 and 1, and column 2
  // stays 0. This holds only if rows are taken in order.
  EXPECT_EQ(zepiCopy_32f_C1MR(rows, 12, row.data(), 0, {3, 2}, mask, 3), zepStsNoErr);
  EXPECT_EQ(row, (std::vector<float>{4, 5, 0}));
}

TEST(Memory, CopiesUnderAMask) {
  Numbers numbers;
  for (int width = 1; width <= 70; ++width) {
    Picture<float> source(width, 3), result(width, 3, 2), expected(width, 3, 2);
    Picture<uint8_t> mask(width, 3);
    source.draw(numbers);
    // 0x80 is negative as a signed byte and has its lowest bit clear, so a test for more than zero
    // or for bit 0 would miss it. The chosen columns shift from row to row.
    mask.draw([&](int x, int y) { return uint8_t((x + y) % 3 ? 0 : 0x80); });
    // The destination holds its column numbers, so a pixel that should have been left alone is
    // recognised when it changes.
    result.draw([](int x, int) { return float(x); });
    expected.draw([&](int x, int y) { return mask.get(x, y) ? source.get(x, y) : float(x); });
    ASSERT_EQ(zepiCopy_32f_C1MR(source.data(), source.step, result.data(), result.step, result.size,
                                mask.data(), mask.step),
              zepStsNoErr);
    ASSERT_TRUE(result == expected) << width;
  }
}

// The first half of the row lies in an unreadable page.
TEST(Memory, TouchesNothingWhereTheMaskIsEmpty) {
  // The calls below start 64 floats before these rows, so columns 0 to 63 are out of reach, and
  // column 64 is the first pixel here. The mask is 0 for the unreachable ones, which must be
  // neither read nor written.
  const Guarded<float> image(64, 1, Edge::left), source(64, 1, Edge::left);
  uint8_t mask[128] = {};
  mask[64] = mask[127] = 1;
  source[0][0] = source[0][63] = 5;
  EXPECT_EQ(zepiCopy_32f_C1MR(source[0] - 64, 0, image[0] - 64, 0, {128, 1}, mask, 0), zepStsNoErr);
  // Columns 64 and 127 received 5 each, and their unchosen neighbour 126 still counts 0.
  EXPECT_EQ(image[0][0] + image[0][62] + image[0][63], 10);
  mask[64] = 0;
  EXPECT_EQ(zepiSet_32f_C1MR(7, image[0] - 64, 0, {128, 1}, mask, 0), zepStsNoErr);
  // Now column 127 alone is chosen: 5 + 0 + 7.
  EXPECT_EQ(image[0][0] + image[0][62] + image[0][63], 12);
}

TEST(Memory, SetsAVector) {
  float values[5] = {1, 1, 1, 1, 1};
  EXPECT_EQ(zepsSet_32f(-0.f, values, 4), zepStsNoErr);
  // Compared with same(), as == takes -0 and 0 for equal.
  EXPECT_TRUE(same(values[3], -0.f));
  EXPECT_EQ(values[4], 1);
  // A length of 0 is an error, but a null pointer is reported first when both are wrong.
  EXPECT_EQ(zepsSet_32f(2, values, 0), zepStsSizeErr);
  EXPECT_EQ(zepsSet_32f(2, nullptr, 0), zepStsNullPtrErr);
}

// The order of the checks is part of the behaviour: a call with a null pointer and an empty size
// reports the pointer. After a refusal the pixel keeps its 5.
TEST(Memory, RefusesNullPointersBeforeEmptyImages) {
  uint8_t pixel = 5;
  EXPECT_EQ(zepiCopy_8u_C1R(nullptr, 1, &pixel, 1, {0, 1}), zepStsNullPtrErr);
  EXPECT_EQ(zepiCopy_8u_C1R(&pixel, 1, &pixel, 1, {1, -1}), zepStsSizeErr);
  EXPECT_EQ(zepiSet_8u_C1R(9, &pixel, 1, {0, 1}), zepStsSizeErr);
  EXPECT_EQ(zepiSet_8u_C1MR(9, &pixel, 1, {0, 1}, nullptr, 1), zepStsNullPtrErr);
  EXPECT_EQ(pixel, 5);
}

// Larger than the caches, so that the data go past them.
TEST(Memory, MovesLargeImages) {  // past the caches: a fill does so from twice their size on
  // A row takes 16382 bytes, and the 1 added rounds the height up, so that the image exceeds twice
  // the largest cache. With a cache of 8 MiB that makes 1025 rows, or 16791550 bytes.
  const ZepRoiSize size = {8191, int(2 * zep::cacheInfo.largest / (8191 * sizeof(uint16_t)) + 1)};
  // The extra element behind the result keeps its 7 unless the copy runs too far. It is removed
  // before the vectors are compared.
  std::vector<uint16_t> source(std::size_t(size.width) * size.height), result(source.size() + 1, 7);
  for (std::size_t i = 0; i < source.size(); ++i) source[i] = uint16_t(i * 3);
  EXPECT_EQ(zepiCopy_16u_C1R(source.data(), size.width * 2, result.data(), size.width * 2, size),
            zepStsNoErr);
  EXPECT_EQ(result.back(), 7);
  result.pop_back();
  EXPECT_TRUE(source == result);
  EXPECT_EQ(zepiSet_16u_C1R(9, result.data(), size.width * 2, size), zepStsNoErr);
  EXPECT_EQ(std::count(result.begin(), result.end(), 9), std::ptrdiff_t(result.size()));
}

}  // namespace
