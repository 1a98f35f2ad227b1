// The Wiener filter for interleaved channels: each of them comes out as it does alone.
#include "members/filters/wiener.h"

#include <gtest/gtest.h>

#include "support/guarded.h"
#include "support/numbers.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// These overloads let testChannels reach the export for its pixel type under one name. With the
// anchor at {0, 0} the window of a pixel ends at that pixel, so `first` must have mask.width - 1
// columns and mask.height - 1 rows of readable pixels before it.
ZepStatus filterAlone(const Guarded<u8>& src, const u8* first, const Guarded<u8>& dst, ZepRoiSize mask,
                      float* noise, u8* buffer) {
  return ZEP_VARIANT::zepiFilterWiener_8u_C1R(first, src.step, dst.data, dst.step, {dst.width, dst.height},
                                              mask, {0, 0}, noise, buffer);
}
ZepStatus filterAlone(const Guarded<s16>& src, const s16* first, const Guarded<s16>& dst, ZepRoiSize mask,
                      float* noise, u8* buffer) {
  return ZEP_VARIANT::zepiFilterWiener_16s_C1R(first, src.step, dst.data, dst.step, {dst.width, dst.height},
                                               mask, {0, 0}, noise, buffer);
}
ZepStatus filterAlone(const Guarded<float>& src, const float* first, const Guarded<float>& dst,
                      ZepRoiSize mask, float* noise, u8* buffer) {
  return ZEP_VARIANT::zepiFilterWiener_32f_C1R(first, src.step, dst.data, dst.step, {dst.width, dst.height},
                                               mask, {0, 0}, noise, buffer);
}

// Filters an interleaved image in one call, then takes it apart and runs the channels through the
// single-channel export, whose results are the reference. With Fourth::kept the last channel must
// stay as it was.
template <class T, int kChannels, Fourth kFourth = Fourth::filtered>
void testChannels() {
  Numbers numbers;
  constexpr int kScale = sizeof(T) == 2 ? 100 : 1;
  const double range = sizeof(T) == 1 ? 255 : sizeof(T) == 2 ? 65535 : 240;
  for (const int width : {1, 3, 8, 13, 40})
    for (const ZepRoiSize mask : {ZepRoiSize{3, 3}, {2, 5}, {190, 180}}) {
      constexpr int kHeight = 4;
      // The source is larger than the result by the mask less one: a width of 3 under a 3 by 3
      // mask needs 5 columns and 6 rows.
      const int columns = width + mask.width - 1, rows = kHeight + mask.height - 1;
      const Guarded<T> src(columns * kChannels, rows, Edge::right), alone(columns, rows, Edge::right);
      const Guarded<T> dst(width * kChannels, kHeight, Edge::right), expected(width, kHeight, Edge::right);
      // The first row swings between 0 and 240, and the others are nearly flat with a step of 150.
      // Values of 0 to 9 have a variance of 8.25, below the least noise of 10, while windows
      // across a step lie far above it, so both sides of the filter's decision occur.
      for (int y = 0; y < rows; ++y)
        for (int i = 0; i < src.width; ++i)
          src[y][i] =
              T(kScale * (y == 0 ? i / kChannels % 2 * 240 : 200 + numbers.below(10) - i / 20 % 2 * 150));
      for (int y = 0; y < kHeight; ++y)
        for (int i = 0; i < dst.width; ++i) dst[y][i] = 7;

      float noise[kChannels], parts[kChannels];
      // The two functions take the noise in different units: the exports as a part of the squared
      // range, filterWienerChannels as the variance times the pixels of the mask. For u8, channel
      // 1 and a 3 by 3 mask, a variance of 310 becomes about 0.0048 and 2790. It differs by
      // channel, so that a mix-up shows.
      for (int channel = 0; channel < kChannels; ++channel) {
        const double variance = kScale * kScale * (10 + 300 * channel);
        parts[channel] = float(variance / (range * range));
        noise[channel] = float(variance * mask.width * mask.height);
      }
      int bytes;
      ASSERT_EQ(ZEP_VARIANT::zepiFilterWienerGetBufferSize({width, kHeight}, mask, kChannels, &bytes), 0);
      // This buffer has exactly the size asked for, so a size that is too small shows as an access
      // beyond it.
      const Guarded<u8> buffer(bytes, 1, Edge::right), large(10000, 1, Edge::right);
      const Image<const T> windows{src.data, src.step};
      // The first source image starts at the top left of the first window, the second at the last
      // pixel of that window.
      filterWienerChannels<kChannels, kFourth>(
          windows, windows.from((mask.width - 1) * kChannels, mask.height - 1), Image<T>{dst.data, dst.step},
          {width, kHeight}, mask, noise, buffer.data);

      for (int channel = 0; channel < kChannels; ++channel) {
        for (int y = 0; y < rows; ++y)
          for (int x = 0; x < columns; ++x) alone[y][x] = src[y][x * kChannels + channel];
        const T* const first = alone[mask.height - 1] + mask.width - 1;
        ASSERT_EQ(filterAlone(alone, first, expected, mask, &parts[channel], large.data), zepStsNoErr);
        for (int y = 0; y < kHeight; ++y)
          for (int x = 0; x < width; ++x) {
            const double wanted = kFourth == Fourth::kept && channel == 3 ? 7 : expected[y][x];
            // The two noise levels are rounded to float separately, so the results need not agree
            // to the last digit.
            ASSERT_NEAR(dst[y][x * kChannels + channel], wanted, sizeof(T) == 4 ? 0.05 : 1)
                << x << " of " << width << ", channel " << channel << ", mask " << mask.width;
          }
      }
    }
}
TEST(WienerOfChannels, FiltersEachByItself) {
  testChannels<u8, 3>();
  testChannels<u8, 4>();
  testChannels<s16, 3>();
  testChannels<s16, 4, Fourth::kept>();
  testChannels<float, 3>();
  testChannels<float, 4>();
  testChannels<float, 4, Fourth::kept>();
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
