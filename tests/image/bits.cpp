// Images of bits, to and from gray.
#include <gtest/gtest.h>

#include <cmath>

#include "core/dispatch.h"
#include "support/guarded.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// Converts packed bits to gray and back, and compares each row with a model that handles one bit
// at a time. Pixel 0 is the lowest bit of its byte, and a row is given only the bytes that its
// bits touch. Bit offsets are combined with every width up to 200, so rows start and end at many
// places within a byte.
bool bitAt(const uint8_t* row, int i) { return row[i / 8] >> i % 8 & 1; }
// Only offset % 8 counts, so 9 is the same as 1. Offset 7 with width 2 touches (7 + 2 + 7) / 8 = 2
// bytes.
int bytesOf(int bitOffset, int width) { return (bitOffset % 8 + width + 7) / 8; }

TEST(Bits, BecomeGray) {
  Numbers numbers;
  for (int offset : {0, 1, 6, 7, 9})
    for (int width = 1; width <= 200; ++width)
      for (Edge edge : {Edge::left, Edge::right}) {
        const Guarded<uint8_t> bits(bytesOf(offset, width), 2, edge);
        for (int y = 0; y < 2; ++y)
          for (int i = 0; i < bits.width; ++i) bits[y][i] = numbers.any<uint8_t>();
        Picture<uint8_t> result(width, 2, width % 3), expected(width, 2, width % 3);
        expected.draw([&](int x, int y) { return bitAt(bits[y], offset % 8 + x) ? 200 : 11; });
        ASSERT_EQ(zepiBinToGray_1u8u_C1R(bits.data, bits.step, offset, result.data(), result.step,
                                         result.size, 11, 200),
                  zepStsNoErr);
        ASSERT_TRUE(result == expected) << "offset " << offset << ", width " << width;
      }
}

// The other bits of the first and the last byte stay. In variants 3 and 4 NaN is set in rows of whole bytes.
TEST(Bits, ComeFromGray) {
  // A bit is set only above the threshold, so 5 clears it and the next float sets it. Seven values
  // repeated over eight bits bring each value to each bit position in long rows.
  const float pixels[] = {5, std::nextafter(5.f, 6.f), NAN, 4, 100, -INFINITY, INFINITY};
  for (int offset : {0, 3, 7, 8, 13})
    for (int width = 1; width <= 200; ++width) {
      const bool nanIsSet = offset % 8 == 0 && (zep::variant == 3 || zep::variant == 4);
      const Guarded<float> gray(width, 2, Edge::right);
      // The check of untouched bits relies on both pictures starting with the same content.
      Picture<uint8_t> result(bytesOf(offset, width), 2), expected(bytesOf(offset, width), 2);
      for (int y = 0; y < 2; ++y)
        for (int x = 0; x < width; ++x) {
          const float pixel = gray[y][x] = pixels[(x + y) % 7];
          const int i = offset % 8 + x, bit = 1 << i % 8;
          const bool isSet = std::isnan(pixel) ? nanIsSet : pixel > 5;
          expected.set(i / 8, y,
                       uint8_t(isSet ? expected.get(i / 8, y) | bit : expected.get(i / 8, y) & ~bit));
        }
      ASSERT_EQ(
          zepiGrayToBin_32f1u_C1R(gray.data, gray.step, result.data(), result.step, offset, {width, 2}, 5),
          zepStsNoErr);
      ASSERT_TRUE(result == expected) << "offset " << offset << ", width " << width;
    }
}

TEST(Bits, RefuseInTheirOrder) {
  uint8_t byte = 0xFF;
  const float pixel = 0;
  EXPECT_EQ(zepiBinToGray_1u8u_C1R(&byte, 1, -1, nullptr, 1, {1, 1}, 0, 1), zepStsNullPtrErr);
  EXPECT_EQ(zepiBinToGray_1u8u_C1R(&byte, 0, 0, &byte, 1, {1, 1}, 0, 1), zepStsStepErr);
  // A negative bit offset counts as a size error, and null pointers and bad steps are reported
  // before it.
  EXPECT_EQ(zepiBinToGray_1u8u_C1R(&byte, 1, -1, &byte, 1, {1, 1}, 0, 1), zepStsSizeErr);
  EXPECT_EQ(zepiGrayToBin_32f1u_C1R(&pixel, 0, &byte, 1, 0, {1, 0}, 0), zepStsSizeErr);
  EXPECT_EQ(zepiGrayToBin_32f1u_C1R(&pixel, 4, &byte, -1, -1, {1, 1}, 0), zepStsStepErr);
  EXPECT_EQ(zepiGrayToBin_32f1u_C1R(&pixel, 4, &byte, 1, -1, {1, 1}, 0), zepStsSizeErr);
  EXPECT_EQ(byte, 0xFF);
}

}  // namespace
