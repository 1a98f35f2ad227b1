// The Wiener filter for interleaved channels: each of them comes out as it does alone.
#include "unexported/filters/wiener.h"

#include <gtest/gtest.h>

#include "support/guarded.h"
#include "support/numbers.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// Pixels of T from 0 to `range`, with edges and noise. filterAlone is the export for one channel.
template <int kChannels, Fourth kFourth, class T, class FilterAlone>
void testChannels(T range, double squaredRange, FilterAlone filterAlone) {
  constexpr int kHeight = 4;
  // The last mask is far larger than the image it is used on, and the widths run from a single
  // pixel to 40.
  const struct {
    int width;
    ZepRoiSize mask;
  } cases[] = {{1, {3, 3}}, {3, {2, 5}}, {8, {3, 3}}, {13, {5, 4}}, {40, {4, 3}}, {9, {190, 180}}};
  Numbers numbers;
  for (const auto& [width, mask] : cases) {
    // The source has to cover the mask around the outermost pixels too: width 13 with a 5 x 4 mask
    // reads 17 columns and 7 rows.
    const int columns = width + mask.width - 1, rows = kHeight + mask.height - 1;
    const Guarded<T> src(columns * kChannels, rows, Edge::right), alone(columns, rows, Edge::right);
    const Guarded<T> dst(width * kChannels, kHeight, Edge::right), expected(width, kHeight, Edge::right);
    // The first row jumps between 0 and `range` from pixel to pixel. The others change their level
    // after 20 elements: for u8 the unit is 240 / 24 = 10, so they start from 200 or 50 before the
    // noise is added.
    for (int y = 0; y < rows; ++y)
      for (int i = 0; i < src.width; ++i)
        src[y][i] =
            y == 0 ? i / kChannels % 2 * range : range / 24 * (20 - i / 20 % 2 * 15 + numbers.below(4));
    // 7 marks what has not been written; the check of a kept fourth channel relies on it.
    for (int i = 0; i < dst.width * kHeight; ++i) dst[i / dst.width][i % dst.width] = 7;

    float parts[kChannels], noise[kChannels];
    // The export takes the noise as a fraction, the inner function takes it times the squared
    // range and the area of the mask: 0.001 for u8 and 3 x 3 becomes 0.001 * 65025 * 9, about 585.
    // Different fractions reveal channels that are mixed up.
    for (int channel = 0; channel < kChannels; ++channel) {
      parts[channel] = 0.001f + 0.01f * channel;
      noise[channel] = float(parts[channel] * squaredRange * mask.width * mask.height);
    }
    int bytes;
    ASSERT_EQ(ZEP_VARIANT::zepiFilterWienerGetBufferSize({width, kHeight}, mask, kChannels, &bytes), 0);
    const Guarded<u8> buffer(bytes, 1, Edge::right), large(10000, 1, Edge::right);
    const Image<const T> windows{src.data, src.step};
    // The second image begins at the far corner of the first window. With a 5 x 4 mask and 3
    // channels that is 12 elements to the right and 3 rows down.
    filterWienerChannels<kChannels, kFourth>(
        windows, windows.from((mask.width - 1) * kChannels, mask.height - 1), Image<T>{dst.data, dst.step},
        {width, kHeight}, mask, noise, buffer.data);

    for (int channel = 0; channel < kChannels; ++channel) {
      for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) alone[y][x] = src[y][x * kChannels + channel];
      // Starts at that same corner in the extracted channel, so both filters see the same windows.
      ASSERT_EQ(filterAlone(alone[mask.height - 1] + mask.width - 1, alone.step, expected.data, expected.step,
                            {width, kHeight}, mask, {0, 0}, &parts[channel], large.data),
                zepStsNoErr);
      for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < width; ++x) {
          // With Fourth::kept the last channel must still hold the 7 from above.
          const double wanted = kFourth == Fourth::kept && channel == 3 ? 7 : expected[y][x];
          ASSERT_NEAR(dst[y][x * kChannels + channel], wanted, sizeof(T) == 4 ? 0.05 : 1)
              << x << " of " << width << ", channel " << channel << ", mask " << mask.width;
        }
    }
  }
}
template <int kChannels, Fourth kFourth = Fourth::filtered>
void testTypes() {
  testChannels<kChannels, kFourth>(u8(240), 255.0 * 255.0, ZEP_VARIANT::zepiFilterWiener_8u_C1R);
  testChannels<kChannels, kFourth>(s16(24000), 65535.0 * 65535.0, ZEP_VARIANT::zepiFilterWiener_16s_C1R);
  testChannels<kChannels, kFourth>(240.0f, 240.0 * 240.0, ZEP_VARIANT::zepiFilterWiener_32f_C1R);
}
TEST(WienerOfChannels, FiltersEachByItself) {
  testTypes<3>();
  testTypes<4>();
  testTypes<4, Fourth::kept>();
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
