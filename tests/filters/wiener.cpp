// The Wiener filter.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "core/floating_point.h"
#include "support/compare.h"
#include "support/hash.h"
#include "support/pictures.h"
#include "support/scene.h"
#include "zep.h"

namespace {

// Compares the filter with a plain model in double precision and tries it on extreme pixels. The
// overloads of filter() let the templates choose the entry point by pixel type. Surrounded holds
// the source with its border, asks for the buffer size, allocates exactly that and runs the
// filter, and its at() supplies the mean and variance for the model. Noise goes in and out through
// one float: 0 asks for an estimate, which is written back, and a given value is left as it is.
ZepStatus filter(const uint8_t* src, int srcStep, Picture<uint8_t>& dst, ZepRoiSize mask, ZepPoint anchor,
                 float* noise, uint8_t* buffer) {
  return zepiFilterWiener_8u_C1R(src, srcStep, dst.data(), dst.step, dst.size, mask, anchor, noise, buffer);
}
ZepStatus filter(const int16_t* src, int srcStep, Picture<int16_t>& dst, ZepRoiSize mask, ZepPoint anchor,
                 float* noise, uint8_t* buffer) {
  return zepiFilterWiener_16s_C1R(src, srcStep, dst.data(), dst.step, dst.size, mask, anchor, noise, buffer);
}
ZepStatus filter(const float* src, int srcStep, Picture<float>& dst, ZepRoiSize mask, ZepPoint anchor,
                 float* noise, uint8_t* buffer) {
  return zepiFilterWiener_32f_C1R(src, srcStep, dst.data(), dst.step, dst.size, mask, anchor, noise, buffer);
}

// A picture with all the pixels that masks around it need, and not one more.
template <class T>
struct Surrounded {
  ZepRoiSize size, mask;
  ZepPoint anchor;
  // Must stay below size and mask, because members are initialised in the order they are declared.
  // A 7x4 result under a 5x4 mask needs 11x7 pixels.
  Guarded<T> pixels{size.width + mask.width - 1, size.height + mask.height - 1, Edge::right};

  template <class F>
  void draw(F f) {
    for (int y = 0; y < pixels.height; ++y)
      for (int x = 0; x < pixels.width; ++x) pixels[y][x] = f(x, y);
  }
  ZepStatus run(Picture<T>& result, float& noise) const {
    int32_t bytes;
    EXPECT_EQ(zepiFilterWienerGetBufferSize(size, mask, 1, &bytes), zepStsNoErr);
    const Guarded<uint8_t> buffer(bytes, 1, Edge::right);
    // Whatever the anchor, the mask of result (0, 0) covers the top left corner of pixels, so
    // at(x, y) can start at pixels[y][x]. A 5x4 mask with anchor (2, 0) makes the first pixel row
    // 3, column 2.
    const T* const first = pixels[mask.height - 1 - anchor.y] + mask.width - 1 - anchor.x;
    return filter(first, pixels.step, result, mask, anchor, &noise, buffer.data);
  }
  // The mean under the mask of a pixel, and the variance.
  struct Statistics {
    double mean, variance;
  };
  Statistics at(int x, int y) const {
    const double n = mask.width * mask.height;
    double sum = 0, squares = 0;
    for (int i = 0; i < n; ++i) {
      const double pixel = pixels[y + i / mask.width][x + i % mask.width];
      sum += pixel;
      squares += pixel * pixel;
    }
    // The mean of the squares less the square of the mean: for the pixels 1 and 3 that is 10 / 2 -
    // 4 / 2 * 4 / 2 = 1.
    return {sum / n, squares / n - sum / n * sum / n};
  }
};

template <class T>
void expectWiener(ZepRoiSize size, ZepRoiSize mask, float given, Numbers& numbers) {
  Surrounded<T> source{size, mask, {mask.width / 2, 0}};
  // Stripes of five columns, 100 apart, give masks across an edge a high variance and masks within
  // a stripe a low one.
  source.draw([&](int x, int) { return T(numbers.below(20) + x / 5 % 2 * 100); });
  Picture<T> result(size.width, size.height, 1);
  float noise = given;
  ASSERT_EQ(source.run(result, noise), zepStsNoErr);

  double range = sizeof(T) == 1 ? 255 : 65535, mean = 0;
  // Noise is a fraction of the squared range. Integers use the range of their type, floats that of
  // the pixels present, border included. The starting values below suit only pixels from 0 to
  // 1000.
  if (sizeof(T) == 4) {
    float least = 1000, greatest = 0;
    for (int y = 0; y < source.pixels.height; ++y)
      for (int x = 0; x < source.pixels.width; ++x) {
        least = std::min(least, float(source.pixels[y][x]));
        greatest = std::max(greatest, float(source.pixels[y][x]));
      }
    range = greatest - least;
  }
  for (int y = 0; y < size.height; ++y)
    for (int x = 0; x < size.width; ++x) mean += source.at(x, y).variance / (size.width * size.height);
  if (given == 0)
    EXPECT_NEAR(noise * range * range, mean, mean * 1e-4);
  else
    EXPECT_EQ(noise, given);

  const double power = noise * range * range;
  for (int y = 0; y < size.height; ++y)
    for (int x = 0; x < size.width; ++x) {
      const auto [mean, variance] = source.at(x, y);
      const double pixel = source.pixels[y + mask.height - 1][x + mask.width - 1 - mask.width / 2];
      // With mean 50, variance 800, power 200 and a pixel of 70 this is 50 + 600 / 800 * 20 = 65.
      // Both branches give the mean where variance equals power, so a slightly different estimate
      // causes no jump, and a variance of 0 is never a divisor.
      const double expected = variance > power ? mean + (variance - power) / variance * (pixel - mean) : mean;
      ASSERT_NEAR(result.get(x, y), expected, sizeof(T) == 4 ? 0.01 : 0.51)
          << x << ' ' << y << " of " << size.width;
    }
}

TEST(Wiener, SmoothsWhatVariesNoMoreThanNoise) {
  Numbers numbers;
  for (const ZepRoiSize size : {ZepRoiSize{1, 1}, {3, 5}, {7, 4}, {8, 4}, {45, 12}})
    for (const ZepRoiSize mask : {ZepRoiSize{2, 2}, {3, 3}, {5, 4}, {6, 3}, {11, 9}})
      for (const float noise : {0.f, 0.01f}) {
        expectWiener<uint8_t>(size, mask, noise, numbers);
        expectWiener<int16_t>(size, mask, noise / 1000, numbers);
        expectWiener<float>(size, mask, noise, numbers);
        // A failed ASSERT leaves only expectWiener(), so the loops need their own way out.
        if (HasFatalFailure()) return;
      }
}

std::vector<float> pixelsOf(const Picture<float>& picture) {  // row by row
  std::vector<float> pixels;
  for (int i = 0; i < picture.size.width * picture.size.height; ++i)
    pixels.push_back(picture.get(i % picture.size.width, i / picture.size.width));
  return pixels;
}

// Where all is noise, a result is the mean under the mask, to the last bit on every processor. Others depend
// on an estimate of the processor's, but in rows of less than eight pixels.
TEST(Wiener, AddsInOneOrder) {
  uint32_t hash = 0;
  const struct {
    int width;
    float noise;
  } cases[] = {{3, 0.9f}, {45, 0.9f}, {3, 0.001f}, {7, 0.001f}};
  // No variance exceeds a quarter of the squared range, so noise 0.9 turns every result into the
  // mean at both widths. Noise 0.001 is used only with widths below eight.
  for (const auto& c : cases)
    for (const int side : {2, 3, 5, 7}) {
      Surrounded<float> source{{c.width, 3}, {side, 4}, {0, 0}};
      source.draw([](int x, int y) { return float((7919 * x + 3571 * y) % 10007) / 97; });
      Picture<float> result(c.width, 3);
      float noise = c.noise;
      ASSERT_EQ(source.run(result, noise), zepStsNoErr);
      // Each hash seeds the next, so the order of the cases and sides is part of the expected
      // value.
      hash = hashOf(pixelsOf(result), hash);
    }
  EXPECT_EQ(hash, 0xFC6A0ECEu);
}

// Pixels that mark missing data are no numbers, or cannot be squared. All others are filtered as without
// them.
TEST(Wiener, LosesOnlyWhatIsUnderOneMaskWithMarkedPixels) {
  constexpr int kWidth = 40, kHeight = 20, kX = 20, kY = 9;
  for (const ZepRoiSize mask : {ZepRoiSize{3, 3}, {5, 5}, {6, 2}})
    for (const float given : {0.f, 0.01f})
      for (const float marker : {NAN, INFINITY, -3.4e38f, 1e20f}) {
        Surrounded<float> source{{kWidth, kHeight}, mask, {0, 0}};
        source.draw([](int x, int y) { return float(100 + x * y % 17); });
        Picture<float> result(kWidth, kHeight), expected(kWidth, kHeight);
        float noise = given, usual = given;
        ASSERT_EQ(source.run(expected, usual), zepStsNoErr);
        source.pixels[0][0] = source.pixels[kY][kX] = marker;
        source.pixels[kY][kX - 1] = -marker;  // some masks have both, others one
        ASSERT_EQ(source.run(result, noise), zepStsNoErr);
        // At most 31 of the 800 masks touch a mark, so an estimate moves little, provided that
        // marks count neither in the average nor in the range.
        EXPECT_NEAR(noise, usual, usual / 20);
        // Replaces what the marks may spoil. With a 3x3 mask the pair in row 9 reaches columns 17
        // to 20 of rows 7 to 9, and the mark in the corner only result (0, 0).
        result.set(0, 0, expected.get(0, 0));
        for (int y = kY - mask.height + 1; y <= kY; ++y)
          for (int x = kX - mask.width; x <= kX; ++x) result.set(x, y, expected.get(x, y));
        EXPECT_TRUE(areNear(pixelsOf(result), pixelsOf(expected), 0.5)) << marker << ", mask " << mask.width;
      }
}

TEST(Wiener, TakesNoiseBeyondAllNumbers) {
  Surrounded<float> source{{20, 9}, {3, 3}, {1, 1}};
  // The square of 1e19 fits a float, but the squared range, 4e38, does not, nor does the sum of
  // nine squares.
  source.draw([](int x, int) { return x % 2 ? 1e19f : -1e19f; });
  Picture<float> result(20, 9);
  for (float noise : {0.f, 0.5f}) {
    EXPECT_EQ(source.run(result, noise), zepStsNoErr);
    EXPECT_LT(noise, 1);
    for (const float pixel : pixelsOf(result)) EXPECT_TRUE(std::isfinite(pixel));
  }
}

// Each pixel can be squared, but the squares of two have no sum.
TEST(Wiener, ForgetsSquaresBeyondAllNumbers) {
  Surrounded<float> source{{20, 9}, {3, 3}, {1, 1}};
  source.draw([](int, int) { return 3.f; });
  // Both pixels lie in row 0, which the masks of result row 1 no longer cover. Sums carried on
  // from row to row must therefore keep no trace of them.
  source.pixels[0][10] = 1.5e19f, source.pixels[0][11] = -1.5e19f;
  Picture<float> result(20, 9);
  for (float noise : {0.f, 0.5f}) {
    EXPECT_EQ(source.run(result, noise), zepStsNoErr);
    for (int x = 0; x < 20; ++x) EXPECT_FLOAT_EQ(result.get(x, 1), 3) << x;
  }
}

// Nothing varies: there is no noise to be found, and nothing to be divided by it.
TEST(Wiener, LeavesEvenPicturesAlone) {
  Surrounded<float> source{{20, 9}, {3, 3}, {1, 1}};
  source.draw([](int, int) { return 3.f; });
  Picture<float> result(20, 9), expected(20, 9);
  expected.draw([](int, int) { return 3.f; });
  float noise = 0;
  EXPECT_EQ(source.run(result, noise), zepStsNoErr);
  EXPECT_EQ(noise, 0);
  EXPECT_EQ(result, expected);
}

// The squares of so many bright pixels have a sum beyond 32 bits.
TEST(Wiener, KeepsEdgesUnderLargeMasks) {
  Surrounded<uint8_t> source{{20, 3}, {200, 200}, {100, 100}};
  source.draw([](int x, int) { return uint8_t(x / 3 % 2 ? 255 : 230); });
  Picture<uint8_t> result(20, 3);
  // The 40000 squares add up to about 2.4e9, more than a signed 32-bit number holds. The power is
  // 1e-4 * 65025 = 6.5 against a variance near 156, so about 96 % of the contrast stays.
  float noise = 1e-4f;
  EXPECT_EQ(source.run(result, noise), zepStsNoErr);
  for (int x = 0; x < 20; ++x) EXPECT_NEAR(result.get(x, 2), source.pixels[101][x + 99], 2);
}

// Short rows leave lanes without a pixel, which must not divide for a caller whom that would stop.
TEST(Wiener, NeverTraps) {
  Surrounded<uint8_t> source{{19, 3}, {3, 3}, {1, 1}};
  source.draw([](int x, int y) { return uint8_t(x * y * 7); });
  Picture<uint8_t> result(19, 3), expected(19, 3);
  float noise = 0.01f;
  EXPECT_EQ(source.run(expected, noise), zepStsNoErr);
  // Bit 0x200 of MXCSR masks the exception for division by zero. With it cleared, such a division
  // traps instead of giving infinity.
  constexpr std::uint32_t kStopsAtDivisionByZero = zep::kDefaultMxcsr & ~0x200;
  zep::loadMxcsr(kStopsAtDivisionByZero);
  const ZepStatus status = source.run(result, noise);
  const std::uint32_t after = zep::getMxcsr();
  // The default returns before the comparisons, so that they do not run with the trap enabled.
  zep::loadMxcsr(zep::kDefaultMxcsr);
  EXPECT_EQ(status, zepStsNoErr);
  EXPECT_EQ(after & zep::kMxcsrControl, kStopsAtDivisionByZero);
  EXPECT_EQ(result, expected);
}

TEST(Wiener, ChecksItsArguments) {
  int32_t bytes;
  const struct { int channels, bytes; } sizes[] = {{1, 1743}, {3, 4879}, {4, 6479}};
  for (const auto& s : sizes) {
    EXPECT_EQ(zepiFilterWienerGetBufferSize({100, 9}, {3, 3}, s.channels, &bytes), zepStsNoErr);
    EXPECT_EQ(bytes, s.bytes);
  }
  EXPECT_EQ(zepiFilterWienerGetBufferSize({100, 9}, {3, 3}, 2, &bytes), zepStsNumChannelsErr);
  // At just 8 bytes a column, 2^28 columns would need 2^31 bytes, one more than int32_t can hold.
  EXPECT_EQ(zepiFilterWienerGetBufferSize({1 << 28, 9}, {3, 3}, 1, &bytes), zepStsExceededSizeErr);

  Picture<uint8_t> picture(9, 9), result(3, 3);
  uint8_t buffer[1000];
  const auto run = [&](ZepRoiSize mask, ZepPoint anchor, float noise) {
    return filter(picture.data(), picture.step, result, mask, anchor, &noise, buffer);
  };
  EXPECT_EQ(run({1, 5}, {0, 0}, 0.5f), zepStsMaskSizeErr);
  // Noise 1 is out of range too, but the anchor is reported first. Anchor (2, 2) is the last one
  // inside the mask, so the next two calls get as far as the noise.
  EXPECT_EQ(run({3, 3}, {3, 0}, 1), zepStsAnchorErr);
  EXPECT_EQ(run({3, 3}, {2, 2}, 1), zepStsNoiseRangeErr);
  EXPECT_EQ(run({3, 3}, {2, 2}, NAN), zepStsNoiseRangeErr);
}

}  // namespace
