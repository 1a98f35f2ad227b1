// Images flipped and transposed, against the definition of each flip.
#include <gtest/gtest.h>

#include "core/dispatch.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// Gathers the routines for one pixel type, so that the tests below are written once for all three.
// Steps are in bytes, whatever T is.
template <class T>
struct Routines {
  ZepStatus (*mirror)(const T*, int, T*, int, ZepRoiSize, int);
  ZepStatus (*mirrorInPlace)(T*, int, ZepRoiSize, int);
  ZepStatus (*transpose)(const T*, int, T*, int, ZepRoiSize);
};
const Routines<uint8_t> k8u = {zepiMirror_8u_C1R, zepiMirror_8u_C1IR, zepiTranspose_8u_C1R};
const Routines<uint16_t> k16u = {zepiMirror_16u_C1R, zepiMirror_16u_C1IR, zepiTranspose_16u_C1R};
const Routines<float> k32f = {zepiMirror_32f_C1R, zepiMirror_32f_C1IR, zepiTranspose_32f_C1R};

// The pixel of the source that stands at (x, y) of a flipped image of this size.
template <class T>
T flipped(const Picture<T>& source, int x, int y, ZepRoiSize size, int flip) {
  // The size is that of the flipped image. For flips 3 and 4 the source has its sides swapped, so
  // fromBelow is a valid column there.
  const int fromRight = size.width - 1 - x, fromBelow = size.height - 1 - y;
  switch (flip) {
    case 0:
      return source.get(x, fromBelow);
    case 1:
      return source.get(fromRight, y);
    case 2:
      return source.get(fromRight, fromBelow);
    case 3:
      return source.get(y, x);
    default:
      // Mirrors at the other diagonal: in a result of 3 x 2 the pixel (0, 0) comes from (1, 2),
      // the last one of the 2 x 3 source.
      return source.get(fromBelow, fromRight);
  }
}

template <class T>
void testFlips(const Routines<T>& routines) {
  Numbers numbers;
  // Sides just below, at and just above 8, 16, 32 and 64 leave few or many pixels over when a
  // routine works in blocks.
  const int sides[] = {1, 2, 3, 7, 8, 15, 16, 17, 31, 33, 64, 70, 130};
  for (int width : sides)
    for (int height : sides)
      for (int flip = 0; flip < 5; ++flip) {
        const bool isDiagonal = flip >= 3;
        const int offset = isDiagonal ? 0 : 1;
        // The routine is given the size of the result, so for the diagonal flips the source is
        // made with width and height exchanged.
        Picture<T> source(isDiagonal ? height : width, isDiagonal ? width : height, offset, sizeof(T));
        Picture<T> result(width, height, offset, sizeof(T)), expected(width, height, offset, sizeof(T));
        source.draw(numbers);
        expected.draw([&](int x, int y) { return flipped(source, x, y, expected.size, flip); });
        ASSERT_EQ(routines.mirror(source.data(), source.step, result.data(), result.step, result.size, flip),
                  0);
        ASSERT_TRUE(result == expected) << width << " x " << height << ", flip " << flip;
        // The call in place takes no diagonal flips. For the others it overwrites the source, so
        // it must come after the comparison above, while expected still holds the right pixels.
        if (isDiagonal) continue;
        ASSERT_EQ(routines.mirrorInPlace(source.data(), source.step, source.size, flip), 0);
        ASSERT_TRUE(source == expected) << width << " x " << height << " in place, flip " << flip;
      }
}

TEST(Mirror, FlipsEverySize) {
  testFlips(k8u);
  testFlips(k16u);
  testFlips(k32f);
}

// Here the size passed is that of the source, unlike in the diagonal flips of the mirror routine,
// and the result has the sides exchanged.
template <class T>
void testTransposition(const Routines<T>& routines) {
  Numbers numbers;
  for (ZepRoiSize size :
       {ZepRoiSize{1, 100}, {3, 2}, {1100, 3}, {17, 16}, {64, 64}, {65, 130}, {600, 300}, {300, 1100}}) {
    Picture<T> source(size.width, size.height, 1);
    Picture<T> result(size.height, size.width, 3), expected(size.height, size.width, 3);
    source.draw(numbers);
    expected.draw([&](int x, int y) { return source.get(y, x); });
    ASSERT_EQ(routines.transpose(source.data(), source.step, result.data(), result.step, size), 0);
    ASSERT_TRUE(result == expected) << size.width << " x " << size.height;
  }
  for (int side : {1, 2, 15, 16, 17, 33, 100}) {
    Picture<T> image(side, side, 1), expected(side, side, 1);
    image.draw(numbers);
    // Drawn before the call, because the image is its own destination and its old pixels are gone
    // afterwards.
    expected.draw([&](int x, int y) { return image.get(y, x); });
    ASSERT_EQ(routines.transpose(image.data(), image.step, image.data(), image.step, image.size), 0);
    ASSERT_TRUE(image == expected) << side << " in place";
  }
}

TEST(Transpose, TurnsRowsIntoColumns) {
  testTransposition(k8u);
  testTransposition(k16u);
  testTransposition(k32f);
}

// Large enough to go past the caches, but for the last columns.
TEST(Transpose, TurnsLargeImages) {
  // About 21 megabytes for each image. 2045 leaves 5 columns over when divided by 8.
  const int width = 2045, height = 2560;
  auto* const source = zepsMalloc_32f(width * height);
  auto* const result = zepsMalloc_32f(width * height);
  ASSERT_TRUE(source && result);
  // The greatest index, 5235199, is below 2^24, so every pixel is a different exact float and a
  // misplaced one cannot go unseen.
  for (int i = 0; i < width * height; ++i) source[i] = float(i);
  EXPECT_EQ(zepiTranspose_32f_C1R(source, width * 4, result, height * 4, {width, height}), 0);
  // Mismatches are counted and checked once, instead of one check for each of five million pixels.
  int wrong = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) wrong += result[x * height + y] != source[y * width + x];
  EXPECT_EQ(wrong, 0);
  zepsFree(source);
  zepsFree(result);
}

TEST(Mirror, ChecksItsArgumentsInOrder) {
  uint16_t a[16] = {}, b[16] = {};
  struct Case {
    const uint16_t* src;
    int srcStep;
    uint16_t* dst;
    int dstStep;
    ZepRoiSize size;
    int flip;
    ZepStatus status;
  };
  // Most cases break more than one rule to show the order. Flips 3 and 4 check pointers, steps,
  // size and then overlap, and the others let steps of 0 pass. In the third case the source is 4
  // pixels wide, since the size is the result's, so 7 bytes are less than the 8 of a row. Overlap
  // means shared pixels: a 2 x 2 source covers words 0, 1, 4, 5 and a result from a + 5 shares
  // word 5, while one from a + 2 covers 2, 3, 6, 7 and is accepted.
  const Case cases[] = {
      {nullptr, 0, b, 8, {0, 4}, 3, zepStsNullPtrErr},
      {a, 0, b, 8, {0, 4}, 3, zepStsStepErr},
      {a, 7, b, 8, {2, 4}, 4, zepStsStepErr},
      {a, 8, b, 8, {0, 4}, 3, zepStsSizeErr},
      {a, 8, a, 4, {2, 4}, 3, zepStsNotSupportedModeErr},
      {a, 8, a + 5, 8, {2, 2}, 4, zepStsNotSupportedModeErr},
      {a + 5, 8, a, 8, {2, 2}, 4, zepStsNotSupportedModeErr},
      {a + 1, 10, a, 16, {3, 1}, 3, zepStsNotSupportedModeErr},  // one column through the middle of a row
      {a, 16, a + 1, 10, {1, 3}, 3, zepStsNotSupportedModeErr},
      {a, 8, a + 2, 8, {2, 2}, 3, zepStsNoErr},  // side by side in the same rows
      {a, 8, a + 15, 8, {1, 1}, 4, zepStsNoErr},
      {nullptr, 8, b, 8, {0, 4}, 1, zepStsNullPtrErr},
      {a, 8, b, 8, {0, 4}, 5, zepStsSizeErr},
      {a, 8, b, 8, {2, 2}, 5, zepStsMirrorFlipErr},
      {a, 0, b, 0, {2, 2}, 1, zepStsNoErr},
      {a, 8, a, 8, {0, 2}, 1, zepStsSizeErr},
      {a, 8, a, 8, {2, 2}, 1, zepStsNoErr},
  };
  for (const Case& c : cases)
    EXPECT_EQ(zepiMirror_16u_C1R(c.src, c.srcStep, c.dst, c.dstStep, c.size, c.flip), c.status)
        << "case " << &c - cases;
  // Even a square is refused for a diagonal flip in place; the transpose routine does that.
  EXPECT_EQ(zepiMirror_16u_C1IR(a, 4, {2, 2}, 3), zepStsMirrorFlipErr);
}

TEST(Transpose, InPlaceNeedsASquare) {
  uint8_t image[64] = {};
  // The same address and step mean in place, where 3 x 2 pixels would need another shape
  // afterwards.
  EXPECT_EQ(zepiTranspose_8u_C1R(image, 8, image, 8, {3, 2}), zepStsSizeErr);
  // Two null pointers are equal as well, but they are reported as null before the shape is looked
  // at.
  EXPECT_EQ(zepiTranspose_8u_C1R(nullptr, 8, nullptr, 8, {3, 2}), zepStsNullPtrErr);
  // With another step it is an image of its own, to the lower variants.
  EXPECT_EQ(zepiTranspose_8u_C1R(image, 8, image, 9, {3, 2}),
            zep::variant >= 4 ? zepStsSizeErr : zepStsNoErr);
}

}  // namespace
