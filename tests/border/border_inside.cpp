// Images in frames: every kind of border and every size of pixel, against the rule for one pixel.
#include "border/border.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "support/pictures.h"

namespace zep::ZEP_VARIANT {
namespace {

// Stands for a pixel of K channels. Together with the integers it gives sizes of 1, 2, 3, 4, 6, 8,
// 12, 16 and 24 bytes.
template <class T, int K>
struct Several {
  T numbers[K];
};

// Where a mirror shows position i of n: thrown back from the edges until it is inside.
int thrownBack(int i, int n) {
  while (n > 1 && (i < 0 || i >= n)) i = i < 0 ? -i : 2 * n - 2 - i;
  // With n = 1 the loop would swing between 1 and -1 for ever, so it is skipped and the one pixel
  // is shown everywhere. With n = 4, position -7 goes to 7, to -1 and to 1.
  return n > 1 ? i : 0;
}

struct Shape {
  int width, height, left, right, top, bottom;
};
// Among them are borders wider than the image, in which a mirror turns back more than once, images
// of one column or one row, and frames that add nothing on some sides or on all.
const Shape kShapes[] = {{5, 4, 2, 3, 2, 3}, {4, 4, 7, 7, 7, 7}, {1, 3, 2, 2, 1, 1},  {3, 1, 1, 1, 2, 2},
                         {2, 2, 3, 3, 3, 2}, {3, 2, 0, 5, 0, 0}, {40, 3, 0, 0, 0, 0}, {90, 2, 1, 70, 3, 1}};

template <Border kBorder, class T>
void testBorder() {
  T value;
  std::memset(&value, 0x77, sizeof(T));
  for (const Shape& s : kShapes) {
    const int frameWidth = s.left + s.width + s.right, frameHeight = s.top + s.height + s.bottom;
    // The frame takes the top before the left, unlike Shape.
    const Frame frame{{s.width, s.height}, {frameWidth, frameHeight}, s.top, s.left};
    Picture<T> image(s.width, s.height, 1), result(frameWidth, frameHeight, 3),
        expected(frameWidth, frameHeight, 3);
    // 37 is odd, so the first bytes of the pixels in a row repeat only after 256 of them, and a
    // column taken from the wrong place shows.
    image.draw([&](int x, int y) {
      T pixel;
      for (int i = 0; i < int(sizeof(T)); ++i) reinterpret_cast<u8*>(&pixel)[i] = u8(37 * x + 11 * y + i);
      return pixel;
    });
    expected.draw([&](int x, int y) {
      const int column = x - s.left, row = y - s.top;
      const bool isInside = column >= 0 && column < s.width && row >= 0 && row < s.height;
      if (kBorder == Border::constant) return isInside ? image.get(column, row) : value;
      if (kBorder == Border::mirror) return image.get(thrownBack(column, s.width), thrownBack(row, s.height));
      return image.get(std::clamp(column, 0, s.width - 1), std::clamp(row, 0, s.height - 1));
    });
    const Image<T> to{result.data(), result.step};
    const Image<const T> from{image.data(), image.step};
    ASSERT_EQ(copyWithBorder<kBorder>(frame, from, to, &value), zepStsNoErr);
    ASSERT_TRUE(result == expected) << sizeof(T) << " bytes, " << s.width << " x " << s.height << " in "
                                    << frameWidth << " x " << frameHeight << ", kind " << int(kBorder);
    if (kBorder == Border::constant) continue;
    // The frame still holds the right answer from the copy. Drawn anew with 0x77 around the image,
    // it shows whether addBorderInPlace has written the border itself.
    result.draw([&](int x, int y) {
      const int column = x - s.left, row = y - s.top;
      const bool isInside = column >= 0 && column < s.width && row >= 0 && row < s.height;
      return isInside ? image.get(column, row) : value;
    });
    ASSERT_EQ(addBorderInPlace<kBorder>(frame, to.from(s.left, s.top)), zepStsNoErr);
    ASSERT_TRUE(result == expected) << "in place";
  }
}

template <class T>
void testBorders() {
  testBorder<Border::replicate, T>();
  testBorder<Border::mirror, T>();
  testBorder<Border::constant, T>();
}

TEST(Border, SurroundsImagesOfAllPixels) {
  testBorders<u8>();
  testBorders<s16>();
  testBorders<Several<u8, 3>>();
  testBorders<s32>();
  testBorders<Several<u16, 3>>();
  testBorders<s64>();
  testBorders<Several<float, 3>>();
  testBorders<Several<float, 4>>();
  testBorders<Several<double, 3>>();
}

TEST(Border, ChecksItsArgumentsInOrder) {
  u8 pixels[100] = {}, others[100] = {}, value = 1;
  const Image<const u8> image{others, 10}, nothing{nullptr, 0}, stepless{others, 0};
  const Image<u8> dst{pixels, 10};
  // In wide, 2 + 4 = 6 columns exceed the 5 of the frame. In huge, left + width would overflow
  // ptrdiff_t.
  const Frame good{{2, 2}, {5, 5}, 1, 1}, wide{{4, 2}, {5, 5}, 1, 2}, huge{{2, 2}, {5, 5}, 1, PTRDIFF_MAX};
  // The first calls pass several wrong arguments at once, so the status tells which is checked
  // first: pointers, then steps, then sizes.
  EXPECT_EQ(copyWithBorder<Border::mirror>(wide, nothing, dst), zepStsNullPtrErr);
  EXPECT_EQ(copyWithBorder<Border::mirror>(wide, stepless, dst), zepStsStepErr);
  EXPECT_EQ(copyWithBorder<Border::mirror>(wide, image, dst), zepStsSizeErr);
  EXPECT_EQ(copyWithBorder<Border::mirror>(huge, image, dst), zepStsSizeErr);
  // The border value is missing as well, but sizes are checked before it.
  EXPECT_EQ(copyWithBorder<Border::constant>(wide, image, dst), zepStsSizeErr);
  EXPECT_EQ(copyWithBorder<Border::constant>(good, image, dst), zepStsNullPtrErr);
  EXPECT_EQ(copyWithBorder<Border::constant>(good, image, dst, &value), zepStsNoErr);
  // In place the source step counts for nothing.
  EXPECT_EQ(copyWithBorder<Border::mirror>(good, Image<const u8>{pixels + 11, -3}, dst.from(1, 1)),
            zepStsNoErr);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
