/*
 * Checks zepiBorderStrip, which copies the pixels that a mask sees along one side of an image into
 * a strip of their own, border included. The main test draws the source planes and the expected
 * strip from one Scene, so that both follow the same rule for what stands at a place, and compares
 * whole strips byte by byte. It goes through the sides, borders, neighbours in memory and pixel
 * formats. Two smaller tests spell out strips for masks of even width and the formats and borders
 * that are refused.
 */
#include "unexported/filters/border_strips.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/scene.h"

namespace zep::ZEP_VARIANT {
namespace {

// The mask reaches 2 pixels to either side and 1 up and down, so an image with all its
// surroundings is 13 by 10 pixels.
constexpr ZepRoiSize kSize{9, 8}, kMask{5, 3};
// Indexed by format. Format 11 has no pixels and is refused; those from 12 on have three planes,
// and these are the bytes in one plane.
constexpr int kPixelBytes[] = {1, 3, 4, 2, 6, 8, 4, 12, 16, 8, 24, 0, 1, 4, 8};

struct Strip {
  StripAt side;
  // In coordinates of the image, so negative ones lie before its first pixel.
  int x, y, width, height;  // of what is in it
};

// A scene of bytes says what stands where. Each byte of each plane differs from it by a number of its own.
void expectStrip(const Strip& strip, unsigned format, int border, int inMemory) {
  Numbers numbers;
  const bool isRow = strip.side == StripAt::top || strip.side == StripAt::bottom;
  // Strips at the left and right run from row -1 to row 8, and the scene takes the rows above and
  // below as lying in memory whatever inMemory says.
  const int others = isRow ? inMemory : zepMoreAbove | zepMoreBelow;
  const Scene<u8> scene(kSize, kMask, border | others, Edge::left, numbers);
  const int planes = format < 12 ? 1 : 3, pixel = kPixelBytes[format];
  const auto draw = [&](std::vector<u8>& image, int plane, int x, int y, int width, int height) {
    // Counts bytes. With 4 bytes a pixel and a width of 13, byte 54 is in pixel 13, which is
    // column 0 of row 1, and is byte 2 of it.
    for (int i = 0; i < width * height * pixel; ++i)
      image.push_back(u8(scene.at(x + i / pixel % width, y + i / pixel / width) + i % pixel + 50 * plane));
  };

  std::vector<u8> images[3], strips[3], expected[3], value;
  const void* from[3];
  void* to[3];
  const std::ptrdiff_t step = 13 * pixel, steps[] = {step, step, step};
  for (int i = 0; i < planes; ++i) {
    draw(images[i], i, -2, -1, 13, 10);
    draw(expected[i], i, strip.x, strip.y, strip.width, strip.height);
    strips[i].resize(expected[i].size());
    // Skips one row and two pixels to reach the image's own first pixel.
    from[i] = &images[i][step + 2 * pixel];
    to[i] = strips[i].data();
    // The constant's bytes lie plane after plane without gaps and carry the same offsets as the
    // drawn pixels.
    for (int k = 0; k < pixel; ++k) value.push_back(u8(scene.value + k + 50 * i));
  }
  EXPECT_EQ(
      zepiBorderStrip(strip.side, from, steps, to, kSize, kMask, value.data(), inMemory, border, format),
      zepStsNoErr);
  for (int i = 0; i < planes; ++i)
    ASSERT_EQ(strips[i], expected[i]) << "plane " << i << ", format " << format << ", side "
                                      << int(strip.side) << ", border 0x" << std::hex << border;
}

TEST(BorderStrips, HoldWhatWindowsSee) {
  // A strip holds what the windows that cross its side see. At the left these are the windows of
  // columns 0 and 1, which see columns -2 to 3: 6 pixels.
  for (const Strip& strip : {Strip{StripAt::top, -2, -1, 13, 3},
                             {StripAt::bottom, -2, 6, 13, 3},
                             {StripAt::left, -2, -1, 6, 10},
                             {StripAt::right, 5, -1, 6, 10}})
    for (const int border : {zepReplicate, zepMirror, zepConstant})
      for (const int inMemory : {0, int(zepMoreLeft), zepMoreLeft | zepMoreRight})
        for (unsigned format = 0; format < 15; ++format)
          if (format != 11) expectStrip(strip, format, border, inMemory);
}

// They reach further to the right, and a mirrored window of two needs two pixels.
TEST(BorderStrips, ServeEvenMasks) {
  const u8 row[] = {1, 2, 3, 4};
  const void* const from[] = {row};
  const std::ptrdiff_t step = 4;
  const auto strip = [&](StripAt side, int border, std::ptrdiff_t taps) {
    // Zeros that remain after the call show where the strip ends.
    u8 pixels[6] = {};
    void* const to[] = {pixels};
    EXPECT_EQ(zepiBorderStrip(side, from, &step, to, {4, 1}, {taps, 1}, nullptr, 0, border, 0), zepStsNoErr);
    return std::vector<u8>(pixels, pixels + 6);
  };
  EXPECT_EQ(strip(StripAt::right, zepReplicate, 2), (std::vector<u8>{4, 4, 0, 0, 0, 0}));
  EXPECT_EQ(strip(StripAt::right, zepMirror, 2), (std::vector<u8>{3, 4, 3, 0, 0, 0}));
  // A mask of 4 reaches 1 to the left and 2 to the right. The windows of columns 2 and 3 see
  // columns 1 to 5, and the mirror gives columns 4 and 5 the values of columns 2 and 1.
  EXPECT_EQ(strip(StripAt::right, zepMirror, 4), (std::vector<u8>{2, 3, 4, 3, 2, 0}));
  EXPECT_EQ(strip(StripAt::left, zepMirror, 4), (std::vector<u8>{2, 1, 2, 3, 0, 0}));
}

TEST(BorderStrips, RefuseUnknownFormats) {
  u8 pixel = 0;
  const void* const from[] = {&pixel, &pixel, &pixel};
  void* const to[] = {&pixel, &pixel, &pixel};
  const std::ptrdiff_t steps[] = {1, 1, 1};
  const auto copy = [&](int border, unsigned format) {
    return zepiBorderStrip(StripAt::top, from, steps, to, {1, 1}, {1, 1}, nullptr, 0, border, format);
  };
  for (const unsigned format : {11u, 15u, ~0u})
    EXPECT_EQ(copy(zepReplicate, format), zepStsNotSupportedModeErr);
  // The neighbours in memory have an argument of their own, so a border with such a flag in it is
  // refused too.
  for (const int border : {0, 2, zepReplicate | zepMoreLeft})
    EXPECT_EQ(copy(border, 0), zepStsNotSupportedModeErr);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
