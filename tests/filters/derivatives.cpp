// Sobel derivatives and gradients, against the masks that define them.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <vector>

#include "core/dispatch.h"
#include "support/fraction_image.h"
#include "support/scene.h"
#include "zep.h"

namespace {

// Checks Sobel derivatives and gradient lengths by comparing the exports with sums formed directly
// from the masks. testFilter draws scenes, runs the export that a caller wraps in one lambda, and
// turns the sums from gradientAt into the expected pixel through another. Those comparisons are
// exact, without a tolerance. The later tests cover float behaviour that depends on zep::variant,
// shown by hashes and by overflow, and then buffer sizes and the order in which arguments are
// checked.
struct Gradient {
  double x, y;  // left minus right, below minus above
};

// Multiplies a smoothing row by a difference row to get each weight of the mask, so the pixel left
// of the centre in a 3 x 3 mask counts 2 * 1 towards x. side must be 3 or 5.
template <class T>
Gradient gradientAt(const Scene<T>& scene, int x, int y, int side) {
  static constexpr int kSmooth[2][5] = {{1, 2, 1}, {1, 4, 6, 4, 1}},
                       kChange[2][5] = {{1, 0, -1}, {1, 2, 0, -2, -1}};
  // 3 / 4 is 0 and 5 / 4 is 1, which picks the row of the tables.
  const int* const smooth = kSmooth[side / 4];
  const int* const change = kChange[side / 4];
  Gradient sum{0, 0};
  for (int i = 0; i < side; ++i)
    for (int j = 0; j < side; ++j) {
      const double pixel = scene.at(x + j - side / 2, y + i - side / 2);
      sum.x += smooth[i] * change[j] * pixel;
      // kChange begins with its positive weights, which suits left minus right. Subtracting turns
      // it round for y, where the rows below count as positive.
      sum.y -= change[i] * smooth[j] * pixel;
    }
  return sum;
}

// call(scene, mask, dst, dstStep, buffer) runs an export, result(gradient) is what it should give.
template <class S, class D, class BufferSize, class Call, class Result>
void testFilter(std::vector<int> kinds, BufferSize bufferSize, Call call, Result result) {
  Numbers numbers;
  // Every width from 1 to 140 occurs once, so for any smaller group of columns that an export
  // handles at a time, all remainders turn up. The rest of the case is random.
  for (int width = 1; width <= 140; ++width) {
    const int side = numbers.below(2) ? 5 : 3, mask = side == 5 ? zepMask5x5 : zepMask3x3;
    const ZepRoiSize size{width, 1 + numbers.below(40)};
    // The caller lists the kinds because not every export takes them all. The upper four bits mark
    // sides with real pixels beyond the image.
    const int border = kinds[numbers.below(int(kinds.size()))] | numbers.below(16) << 4;
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Scene<S> scene(size, {side, side}, border, edge, numbers);
    const Guarded<D> dst(width, size.height, edge);
    // Stays 1 when bufferSize does not set it, as in the test along x, and the export then gets a
    // buffer of a single byte.
    int32_t bytes = 1;
    ASSERT_EQ(bufferSize(size, mask, &bytes), zepStsNoErr);
    const Guarded<uint8_t> buffer(bytes, 1, Edge::right);  // as a rule it begins at an odd address

    ASSERT_EQ(call(scene, mask, dst.data, dst.step, buffer.data), zepStsNoErr);
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < width; ++x)
        ASSERT_EQ(dst[y][x], D(result(gradientAt(scene, x, y, side))))
            << "pixel " << x << ", " << y << " of " << width << " x " << size.height << ", mask " << mask
            << ", border 0x" << std::hex << border;
  }
}

// The export named Vert gives the derivative along x and the one named Horiz that along y. The
// largest sum from bytes is 16 * 3 * 255 = 12240, so 16 bits hold it.
TEST(Sobel, IsTheDerivativeAlongX) {
  testFilter<uint8_t, int16_t>(
      {zepReplicate, zepMirror, zepConstant}, [](auto...) { return zepStsNoErr; },
      [](const Scene<uint8_t>& s, int mask, int16_t* dst, int step, uint8_t* buffer) {
        return zepiFilterSobelVertBorder_8u16s_C1R(s.image(), s.step(), dst, step, s.size, mask, s.border,
                                                   s.value, buffer);
      },
      [](Gradient g) { return g.x; });
}

TEST(Sobel, IsTheDerivativeAlongY) {
  testFilter<float, float>(
      {zepReplicate, zepMirror, zepConstant},
      [](ZepRoiSize size, int mask, int32_t* bytes) {
        return zepiFilterSobelHorizBorderGetBufferSize(size, mask, zepType32f, zepType32f, 1, bytes);
      },
      [](const Scene<float>& s, int mask, float* dst, int step, uint8_t* buffer) {
        return zepiFilterSobelHorizBorder_32f_C1R(s.image(), s.step(), dst, step, s.size, mask, s.border,
                                                  s.value, buffer);
      },
      [](Gradient g) { return g.y; });
}

template <class S, class D, class Export>
void testLengths(Export filter, ZepDataType srcType, ZepDataType dstType) {
  // The buffer query takes the norm as well, so both lambdas use the same one. Mirror is missing
  // from the kinds because a gradient export answers it with zepStsBorderErr.
  for (const ZepNormType norm : {zepNormL1, zepNormL2})
    testFilter<S, D>(
        {zepReplicate, zepConstant},
        [=](ZepRoiSize size, int mask, int32_t* bytes) {
          return zepiFilterSobelGetBufferSize(size, mask, norm, srcType, dstType, 1, bytes);
        },
        [=](const Scene<S>& s, int mask, D* dst, int step, uint8_t* buffer) {
          return filter(s.image(), s.step(), dst, step, s.size, mask, norm, s.border, s.value, buffer);
        },
        [=](Gradient g) -> double {
          if (norm == zepNormL1) return std::abs(g.x) + std::abs(g.y);
          // The square root of a whole number is never exactly halfway between two others, so how
          // halves are rounded does not matter here.
          if (std::is_same_v<D, int16_t>) return double(std::lround(std::hypot(g.x, g.y)));
          // Float results are compared exactly, so the expected length has to be rounded at the
          // same steps as in the export.
          const float x = float(g.x), y = float(g.y);
          // Up to variant 3 both squares and their sum are rounded to floats. From 4 on, x * x
          // enters the sum unrounded and only y * y is rounded first, much as in a fused
          // multiply-add.
          const float squares = zep::variant >= 4 ? float(double(x) * x + double(y * y)) : x * x + y * y;
          return std::sqrt(squares);
        });
}
TEST(Sobel, IsTheLengthOfTheGradient) {
  testLengths<uint8_t, int16_t>(zepiFilterSobel_8u16s_C1R, zepType8u, zepType16s);
  testLengths<uint16_t, float>(zepiFilterSobel_16u32f_C1R, zepType16u, zepType32f);
  testLengths<float, float>(zepiFilterSobel_32f_C1R, zepType32f, zepType32f);
}

TEST(Sobel, AddsFloatsInTheOrderOfTheVariant) {
  struct Case {
    int mask, width, border;
    bool inPlace;
    uint32_t hashes[4];  // variant 0, 1 to 3, 4, 5
  };
  // Width, border and running in place can each change the order. With mask 33 and border 0xF0,
  // variants 1 to 3 give the hash of variant 0 only in place; at 9 columns, variants 4 and 5 agree
  // though they differ at 45.
  const Case cases[] = {
      {33, 45, 0x01, false, {0x43B2931F, 0x4B2252FA, 0x6DF726A0, 0x71E5B5AC}},
      {33, 45, 0x06, false, {0x329A5AE4, 0xF21CD4A5, 0xC4FEAF7F, 0x8A2124F7}},
      {33, 45, 0x41, false, {0x5D58111B, 0x503D5A14, 0xD0B45104, 0x7B4518E4}},
      {33, 45, 0xC1, false, {0xF499DE9C, 0x3BF34F07, 0xE018ED1C, 0xF499DE9C}},
      {33, 45, 0xF0, false, {0xBB2B6A71, 0x7838FDF0, 0x57CEA502, 0xCAEF9BE4}},
      {33, 45, 0xF0, true, {0xBB2B6A71, 0xBB2B6A71, 0xF4D13ADA, 0xBB2B6A71}},
      {33, 9, 0x01, false, {0x3C6A03DE, 0xC3554BE5, 0xFFF397B4, 0xFFF397B4}},
      {55, 45, 0x01, false, {0x4E619EB8, 0xD2924390, 0xED2B644F, 0xD27F38B5}},
      {55, 45, 0x03, false, {0xEB3596F5, 0xA5FEB2CD, 0x849BF40E, 0xE310CB69}},
      {55, 45, 0x06, false, {0x18589763, 0x0C21525B, 0xCB290626, 0x96F51907}},
      {55, 45, 0x46, false, {0xB66E234B, 0xFB34A4FF, 0x00C88C24, 0xC6478963}},
      {55, 45, 0x81, false, {0x283E4FFC, 0x01D760E3, 0x0E87BD55, 0x20852A37}},
      {55, 45, 0xC1, false, {0x1AAC8B60, 0x4637A463, 0x260D1D99, 0x3BFAC8C2}},
      {55, 45, 0xF0, false, {0xA4F99C16, 0x9192921B, 0x153D5D6A, 0x8F1EE9FE}},
      {55, 45, 0xF0, true, {0xA4F99C16, 0x8789BA26, 0x0861AA95, 0xCE62F955}},
      {55, 9, 0x01, false, {0x47BE2CF2, 0xF4D6D6B4, 0x8FAE38AC, 0x8FAE38AC}},
  };
  // Variants 0 to 5 map to columns 0, 1, 1, 1, 2 and 3.
  const int column = zep::variant < 2 ? zep::variant : zep::variant < 4 ? 1 : zep::variant - 2;
  uint8_t buffer[10000];
  for (const Case& c : cases) {
    // A new image for each case, since a run in place overwrites its pixels.
    FractionImage image;
    float* const dst = c.inPlace ? image.src() : image.results;
    ASSERT_EQ(zepiFilterSobelHorizBorder_32f_C1R(image.src(), image.kStep, dst, image.kStep, {c.width, 7},
                                                 c.mask, c.border, 0.7f, buffer),
              zepStsNoErr);
    EXPECT_EQ(image.hash(dst, c.width, 7), c.hashes[column])
        << c.mask << ", " << c.width << " columns, border 0x" << std::hex << c.border
        << (c.inPlace ? ", in place" : "");
  }

  // One row for each mask, 33 then 55, and one column for each variant.
  const uint32_t lengths[2][6] = {{0xA6C2E16B, 0x71ADC28A, 0xFC0F118E, 0x61C36F8F, 0x3CA3EA56, 0x3B2D5611},
                                  {0xB692F5ED, 0x8C0683B2, 0x190A1AEA, 0x190A1AEA, 0x6E94083F, 0x6E94083F}};
  for (const int mask : {33, 55}) {
    FractionImage image;
    zepiFilterSobel_32f_C1R(image.src(), image.kStep, image.results, image.kStep, {45, 9}, mask, zepNormL1,
                            zepReplicate, 0, buffer);
    EXPECT_EQ(image.hash(image.results, 45, 9), lengths[mask == 55][zep::variant]) << mask;
  }
}

// Twice a large pixel may be beyond all numbers where the whole sum is not. From variant 4 on, derivatives
// stay finite there; gradients never do.
TEST(Sobel, DoublesLargePixelsAsTheVariantDoes) {
  float image[9][40] = {}, results[9][40];
  uint8_t buffer[10000];
  // Row 3 sees these pixels below it, so its sum is -1e38 + 2 * 2e38 - 1e38 = 2e38. The doubled
  // middle pixel alone is 4e38, and floats end near 3.4e38.
  image[4][9] = image[4][11] = -1e38f, image[4][10] = 2e38f;
  zepiFilterSobelHorizBorder_32f_C1R(image[0], 160, results[0], 160, {40, 9}, 33, zepReplicate, 0, buffer);
  EXPECT_EQ(results[3][10], zep::variant < 4 ? INFINITY : 2e38f);

  // For the result at column 30 these are the two left columns of the mask: 6 * (-4e37 + 2 * 4e37)
  // = 2.4e38 would fit a float, but 6 * 2 * 4e37 = 4.8e38 does not. The pixels around column 10
  // are out of reach.
  image[4][28] = -4e37f, image[4][29] = 4e37f;
  zepiFilterSobel_32f_C1R(image[0], 160, results[0], 160, {40, 9}, 55, zepNormL1, zepReplicate, 0, buffer);
  EXPECT_EQ(results[4][30], INFINITY);
}

TEST(Sobel, ReportsTheSizeOfItsBuffer) {
  int32_t size = 0;
  const auto sizeOf = [&](ZepRoiSize roi, int mask, int from, int to) {
    EXPECT_EQ(zepiFilterSobelGetBufferSize(roi, mask, zepNormL1, from, to, 1, &size), zepStsNoErr);
    return size;
  };
  EXPECT_EQ(sizeOf({3, 3}, zepMask3x3, zepType8u, zepType16s), 37);
  EXPECT_EQ(sizeOf({8, 10}, zepMask5x5, zepType16u, zepType32f), 232);
  EXPECT_EQ(sizeOf({640, 480}, zepMask5x5, zepType32f, zepType32f), 20576);
  // The mask is checked before the empty size, the types and the null pointer.
  EXPECT_EQ(zepiFilterSobelGetBufferSize({0, 0}, 44, zepNormL1, 0, 0, 1, nullptr), zepStsMaskSizeErr);

  const auto derivative = [&](ZepRoiSize roi, int mask) {
    return zepiFilterSobelHorizBorderGetBufferSize(roi, mask, zepType32f, zepType32f, 1, &size);
  };
  EXPECT_EQ(derivative({640, 480}, zepMask3x3), zepStsNoErr);
  EXPECT_EQ(size, zep::variant < 4 ? 21824 : 7712);
  EXPECT_EQ(derivative({INT32_MAX, 1}, zepMask5x5), zepStsExceededSizeErr);  // and no size that wrapped
  // A failed query writes 0 over the earlier size here, whereas the query of the box filter leaves
  // its output alone.
  EXPECT_EQ(size, 0);
}

TEST(Sobel, ChecksItsArgumentsInOrder) {
  float pixels[25] = {}, results[25];
  uint8_t buffer[1000];
  const auto filter = [&](int srcStep, int dstStep, int width, int mask, int norm, int border) {
    // Pixel 12 is the centre of 5 x 5, so a mask of 5 x 5 has real pixels on all sides when the
    // step is 20.
    return zepiFilterSobel_32f_C1R(pixels + 12, srcStep, results, dstStep, {width, 1}, mask, norm, border, 0,
                                   buffer);
  };
  // Each call keeps a later mistake in place to show which is reported first: size, steps that are
  // no multiple of 4, mask, norm, border. A negative step that is a multiple of 4 is only refused
  // after all of these.
  EXPECT_EQ(filter(6, 6, 0, 0, 0, 0), zepStsSizeErr);
  EXPECT_EQ(filter(-6, 20, 1, 0, 0, 0), zepStsNotEvenStepErr);
  EXPECT_EQ(filter(-20, 20, 1, 44, 0, 0), zepStsMaskSizeErr);
  EXPECT_EQ(filter(-20, 20, 1, 33, 3, 0), zepStsBadArgErr);
  EXPECT_EQ(filter(-20, 20, 1, 33, 2, zepMirror), zepStsBorderErr);
  EXPECT_EQ(filter(-20, 20, 1, 33, 2, zepReplicate), zepStsStepErr);
  // No kind of border is given, and none is needed as all four sides have real pixels.
  EXPECT_EQ(filter(20, 20, 1, 55, 4, zepMoreAround), zepStsNoErr);
}

}  // namespace
