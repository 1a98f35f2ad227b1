// Pixels that no export moves: of several numbers, of eight bytes and more.
#include "unexported/primitives/copies.h"

#include <gtest/gtest.h>

#include "image/mirror.h"
#include "image/transpose.h"
#include "support/pictures.h"
#include "unexported/primitives/bit_reversal.h"

namespace zep::ZEP_VARIANT {
namespace {

// A pixel that has a size but no arithmetic, so that code for it can only move it. An array of
// bytes adds no padding: Opaque<3> has exactly 3 bytes.
template <int kBytes>
struct Opaque {
  u8 bytes[kBytes];
};

// Each byte tells its place.
template <class Pixel>
Pixel pixelAt(int x, int y) {
  Pixel pixel;
  // Written bytewise, which works for numbers and opaque pixels alike. Pixel (5, 5) starts with
  // 185 + 55 = 240, then 241 and so on, so bytes that are swapped or come from a neighbour show
  // up.
  for (std::size_t i = 0; i < sizeof(Pixel); ++i) reinterpret_cast<u8*>(&pixel)[i] = u8(37 * x + 11 * y + i);
  return pixel;
}

template <class Pixel>
class Pixels : public Picture<Pixel> {
 public:
  using Picture<Pixel>::Picture;
  // These conversions let a picture be passed where an image is expected. They only apply if the
  // pixel type is given in the call, as template deduction does not look at conversions.
  operator Image<Pixel>() { return {this->data(), this->step}; }
  operator Image<const Pixel>() { return {this->data(), this->step}; }
};

// Calls f<Pixel>() for pixels of all sizes.
template <class F>
void forAllPixels(F f) {
  // The pixel type appears in no argument and cannot be deduced, so the call operator has to be
  // named with it.
  f.template operator()<u8>(), f.template operator()<u16>(), f.template operator()<float>();
  f.template operator()<double>(), f.template operator()<Opaque<3>>(), f.template operator()<Opaque<6>>();
  f.template operator()<Opaque<12>>(), f.template operator()<Opaque<16>>();
}

TEST(Masks, SelectPixelsOfAllSizes) {
  forAllPixels([]<class Pixel>() {
    constexpr int kWidth = 19, kHeight = 3;
    Pixels<Pixel> src(kWidth, kHeight), copied(kWidth, kHeight, 1), set(kWidth, kHeight, 1),
        expectedCopy(kWidth, kHeight, 1), expectedSet(kWidth, kHeight, 1);
    Pixels<u8> mask(kWidth, kHeight);
    // Selecting bytes such as 64 and 128 show that a mask need not be 255. The last row is all
    // zero and must leave its pixels alone.
    mask.draw([](int x, int y) { return y == 2 ? 0 : (x * x + y) % 5 * 64; });
    src.draw(pixelAt<Pixel>);
    // What the destinations hold before the calls, which is expected wherever the mask is 0.
    const Pixel value = pixelAt<Pixel>(5, 5), before = copied.get(0, 0);
    expectedCopy.draw([&](int x, int y) { return mask.get(x, y) ? src.get(x, y) : before; });
    expectedSet.draw([&](int x, int y) { return mask.get(x, y) ? value : before; });
    copyUnderMask<Pixel>(src.size, src, copied, mask);
    setUnderMask<Pixel>(src.size, value, set, mask);
    EXPECT_TRUE(copied == expectedCopy) << sizeof(Pixel) << " bytes";
    EXPECT_TRUE(set == expectedSet) << sizeof(Pixel) << " bytes";
  });
}

template <class T, int K>
void testPixels() {
  T pixel[K];
  for (int i = 0; i < K; ++i) pixel[i] = T(100 + i);
  for (int width : {1, 2, 5, 11, 50, 333}) {
    Picture<T> result(width * K, 2, 3), expected(width * K, 2, 3);
    // The pattern starts anew in each row, with the first number of the pixel at x = 0.
    expected.draw([&](int x, int) { return pixel[x % K]; });
    setPixels<K>(pixel, result.data(), result.step, {width, 2});
    ASSERT_TRUE(result == expected) << width << " pixels of " << K << " numbers of " << sizeof(T) << " bytes";
  }
}

TEST(Set, RepeatsPixelsOfSeveralNumbers) {
  testPixels<u8, 3>();
  testPixels<s16, 3>();
  testPixels<s32, 3>();
  testPixels<u8, 4>();
  testPixels<s32, 2>();
  testPixels<s32, 4>();
}

TEST(Set, ChecksPixelsOfSeveralNumbers) {
  const u16 pixel[] = {1, 2, 3, 4}, *const none = nullptr;
  // Rows are 8 bytes or four numbers apart but a pixel has three. So image[3] is in the gap and
  // stays 0, which makes the sum below 3 + 0, and the second row ends at image[6].
  u16 image[9] = {};
  EXPECT_EQ(setPixels<3>(pixel, image, 8, {1, 2}), zepStsNoErr);
  EXPECT_EQ(image[2] + image[3], 3);
  EXPECT_EQ(image[6], 3);
  EXPECT_EQ(setPixels<4>(pixel, image, 8, {1, 0}), zepStsSizeErr);
  // The height is 0 here as well, so null pointers are reported before sizes.
  EXPECT_EQ(setPixels<4>(none, image, 8, {1, 0}), zepStsNullPtrErr);
}

TEST(Mirror, FlipsPixelsOfAllSizes) {
  forAllPixels([]<class Pixel>() {
    for (const ZepRoiSize size : {ZepRoiSize{1, 1}, {1, 4}, {6, 1}, {7, 3}, {40, 4}})
      for (int flip = zepUpsideDown; flip <= zepHalfTurn; ++flip) {
        Pixels<Pixel> src(size.width, size.height, 1), dst(size.width, size.height, 3),
            expected(size.width, size.height, 3);
        src.draw(pixelAt<Pixel>);
        // Upside down keeps x, left to right keeps y, and the half turn reverses both.
        expected.draw([&](int x, int y) {
          return src.get(flip == zepUpsideDown ? x : size.width - 1 - x,
                         flip == zepLeftToRight ? y : size.height - 1 - y);
        });
        const auto mirror = [&](auto& from, int flip) {
          return mirrorAboutAxes<Pixel>(from.data(), from.step, dst.data(), dst.step, size, flip);
        };
        // Diagonals would exchange width and height, so this function must refuse them.
        ASSERT_EQ(mirror(src, zepMainDiagonal), zepStsMirrorFlipErr);
        ASSERT_EQ(mirror(src, flip), zepStsNoErr);
        ASSERT_TRUE(dst == expected) << sizeof(Pixel) << " bytes, flip " << flip << ", width " << size.width;
        // The same flip a second time, now with one picture as source and destination, has to
        // restore the pixels of the source.
        ASSERT_EQ(mirror(dst, flip), zepStsNoErr);
        expected.draw(pixelAt<Pixel>);
        ASSERT_TRUE(dst == expected) << sizeof(Pixel) << " bytes in place, flip " << flip;
      }
  });
}

// Pixels of eight bytes are moved in tiles, larger ones on their own.
template <class Pixel>
void testTransposition(auto transpose, auto transposeSquare) {
  // Only 19 x 19 gets to the part in place below, since other sizes change their shape when
  // transposed.
  for (const ZepRoiSize size : {ZepRoiSize{1, 5}, {3, 2}, {13, 20}, {40, 17}, {19, 19}}) {
    Pixels<Pixel> src(size.width, size.height, 1), dst(size.height, size.width, 3),
        expected(size.height, size.width, 3);
    src.draw(pixelAt<Pixel>);
    expected.draw([](int x, int y) { return pixelAt<Pixel>(y, x); });
    transpose(Size(size), Image<const Pixel>(src), Image<Pixel>(dst));
    ASSERT_TRUE(dst == expected) << sizeof(Pixel) << " bytes, " << size.width << " x " << size.height;
    if (size.width != size.height) continue;
    // The result is already transposed, so doing it again must bring back the source.
    transposeSquare(size.width, Image<Pixel>(dst));
    expected.draw(pixelAt<Pixel>);
    ASSERT_TRUE(dst == expected) << sizeof(Pixel) << " bytes in place";
  }
}

TEST(Transpose, MovesPixelsOfFourNumbers) {
  // Function templates cannot be passed on as they are, so lambdas wrap them. The larger pixels go
  // through the general block functions, with blocks of one pixel and a function that copies it.
  testTransposition<s64>([](auto... image) { transposeImage(image...); },
                         [](auto... image) { transposeSquare(image...); });
  testTransposition<Opaque<16>>([](auto... image) { transposeBlocks<1>(image..., kCopyPixel); },
                                [](int side, auto image) { exchangeBlocks<1>(0, side, image, kCopyPixel); });
}

// One channel of four is an image that is one pixel wide.
TEST(Copy, TakesSingleChannels) {
  const u8 channel[] = {1, 2, 3}, pixels[] = {10, 11, 12, 13, 20, 21, 22, 23, 30, 31, 32, 33};
  u8 copy[12], extracted[3];
  std::memcpy(copy, pixels, 12);
  // A width of 1 and a step of 4 bytes make each row one channel of one pixel. This call writes
  // the third channel and the next one reads the second, while the bytes between stay as they are.
  copyImage<u8>({1, 3}, {channel, 1}, {copy + 2, 4});
  copyImage<u8>({1, 3}, {pixels + 1, 4}, {extracted, 1});
  EXPECT_EQ(std::vector(copy, copy + 12), (std::vector<u8>{10, 11, 1, 13, 20, 21, 2, 23, 30, 31, 3, 33}));
  EXPECT_EQ(std::vector(extracted, extracted + 3), (std::vector<u8>{11, 21, 31}));
}

template <class Point>
void testReversedBits() {
  for (int order = 0; order <= 12; ++order) {
    const int n = 1 << order;
    std::vector<Point> points(n), copy(n), expected = {0};
    // Each point holds its own index, so the result shows where it came from.
    for (int i = 0; i < n; ++i) points[i] = Point(i);
    // For n = 8 the list grows from 0 to 0 4, then 0 4 2 6, then 0 4 2 6 1 5 3 7. The length is
    // taken before the inner loop, because the loop itself makes the list longer.
    for (int bit = n / 2; bit; bit /= 2)  // the second half has what the first one has, and one bit more
      for (int i = 0, half = int(expected.size()); i < half; ++i)
        expected.push_back(expected[i] + Point(bit));
    // The copy has to be made first, as the second call overwrites the points.
    reverseBits(points.data(), copy.data(), order);
    reverseBits(points.data(), points.data(), order);
    EXPECT_EQ(copy, expected) << "order " << order;
    EXPECT_EQ(points, expected) << "order " << order << " in place";
  }
}

TEST(ReversedBits, OrderPoints) {
  testReversedBits<float>();
  testReversedBits<double>();
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
