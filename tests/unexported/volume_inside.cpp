// Filters of volumes, against plain loops over the pixels under a mask.
#include "unexported/filters/volume.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "support/compare.h"
#include "support/guarded.h"
#include "support/numbers.h"
#include "unexported/filters/volume_median.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// A side of a volume: n pixels, and as many more in memory as masks reach, where the border argument says so.
struct Side {
  // before and behind count the pixels in memory beyond the n of the region; they are 0 where the
  // border has to supply them.
  int n, before, behind;

  int inMemory() const { return before + n + behind; }

  // The pixel in memory that stands at i; -1: the constant.
  int place(int i, int border) const {
    // A border begins where memory ends, not where the region does. Mirroring leaves the edge
    // pixel single and repeats until the index is inside, since a mask may reach further than the
    // side is long: with last = 1, 5 goes to -3, 3, -1 and 1. With last = 0 that would never end,
    // so this case is kept out of the loop.
    const int last = inMemory() - 1;
    i += before;
    if (i >= 0 && i <= last) return i;
    if (border == zepConstant) return -1;
    if (border == zepReplicate) return i < 0 ? 0 : last;
    while (last > 0 && (i < 0 || i > last)) i = i < 0 ? -i : 2 * last - i;
    return last > 0 ? i : 0;
  }
};

// Filters random volumes, and compares with expected(pixels under the mask).
template <class T, class Filter, class Expected>
void testVolumes(bool hasAnchor, Filter filter, Expected expected) {
  constexpr T kValue = 3;
  Numbers numbers;
  for (int round = 0; round < 40; ++round) {
    const auto odd = [&](int n) { return 1 + 2 * numbers.below(n); };
    const int border = round % 3 == 0 ? zepReplicate : round % 3 == 1 ? zepMirror : zepConstant;
    // The first five rounds have pixels in memory on all six sides. Later rounds draw the flag of
    // each side at random.
    const int flags = round < 5 ? kMoreBefore | kMoreBehind | zepMoreAround
                                : numbers.below(4) << 12 | numbers.below(16) << 4;
    VolumeMask mask({odd(3), odd(3), odd(3)});
    if (hasAnchor)
      mask = {mask.size, numbers.below(int(mask.size.width)), numbers.below(int(mask.size.height)),
              numbers.below(int(mask.size.depth))};
    // The anchor counts from the far end: a mask of width 5 with x = 1 reaches 3 pixels to the
    // left and 1 to the right.
    const int left = int(mask.size.width - 1 - mask.x), above = int(mask.size.height - 1 - mask.y),
              inFront = int(mask.size.depth - 1 - mask.z);
    const auto side = [=](int n, int before, int hasBefore, std::ptrdiff_t behind, int hasBehind) {
      return Side{n, flags & hasBefore ? before : 0, flags & hasBehind ? int(behind) : 0};
    };
    const Side x = side(1 + numbers.below(70), left, zepMoreLeft, mask.x, zepMoreRight);
    const Side y = side(1 + numbers.below(4), above, zepMoreAbove, mask.y, zepMoreBelow);
    const Side z = side(1 + numbers.below(4), inFront, kMoreBefore, mask.z, kMoreBehind);
    // Planes lie one below the other in a single picture, so a plane step is the row step times
    // the rows that a plane has in memory.
    const Guarded<T> src(x.inMemory(), y.inMemory() * z.inMemory(), Edge::right);
    const Guarded<T> dst(x.n, y.n * z.n, Edge::right);
    for (int i = 0; i < src.height; ++i)
      for (int j = 0; j < src.width; ++j) src[i][j] = T(numbers.below(sizeof(T) == 1 ? 256 : 30000));

    // The first pixel of the region lies behind the planes, rows and pixels that memory holds
    // before it.
    filter(Volume<const T>{src[z.before * y.inMemory() + y.before] + x.before, src.step,
                           std::ptrdiff_t(src.step) * y.inMemory()},
           Volume<T>{dst.data, dst.step, std::ptrdiff_t(dst.step) * y.n}, VolumeSize{x.n, y.n, z.n}, mask,
           border | flags, kValue);
    for (int row = 0; row < y.n * z.n; ++row) {
      std::vector<T> results;
      for (int column = 0; column < x.n; ++column) {
        std::vector<T> window;
        // Collects the window with x running fastest, then y, then z. A median does not depend on
        // this order, but testSums does, as it pairs window[i] with kernel[i].
        for (int k = 0; k < inFront + 1 + mask.z; ++k)
          for (int j = 0; j < above + 1 + mask.y; ++j)
            for (int i = 0; i < left + 1 + mask.x; ++i) {
              const int px = x.place(column + i - left, border), py = y.place(row % y.n + j - above, border),
                        pz = z.place(row / y.n + k - inFront, border);
              window.push_back(px < 0 || py < 0 || pz < 0 ? kValue : src[pz * y.inMemory() + py][px]);
            }
        results.push_back(expected(window));
      }
      ASSERT_TRUE(areNear(dst[row], results))
          << "row " << row << ", flags " << flags << ", border 0x" << std::hex << border;
    }
  }
}

// With a buffer that ends at an unreadable page, so it may begin at any byte.
template <class T>
void testMedian(ZepDataType type) {
  // Makes the calls in the order that a caller needs: sizes, state, filter. The buffer has exactly
  // the bytes that were reported, so touching one more hits the unreadable page.
  const auto filter = [=](Volume<const T> src, Volume<T> dst, VolumeSize size, VolumeMask mask, int border,
                          T value) {
    const auto told = [](VolumeSize s) { return ZepVolumeSize{int(s.width), int(s.height), int(s.depth)}; };
    const ZepVolumeSize maskSize = told(mask.size), roiSize = told(size);
    int stateBytes, bytes;
    ASSERT_EQ(zepiFilterMedianVolumeGetSize(&maskSize, &roiSize, type, 1, &stateBytes, &bytes), zepStsNoErr);
    const Guarded<u8> buffer(bytes, 1, Edge::right);
    ZepMedianVolumeState state{};
    ASSERT_EQ(zepiFilterMedianVolumeInit(&maskSize, type, 1, &state), zepStsNoErr);
    ASSERT_EQ(zepiFilterMedianVolume_C1R(src.first, int(src.rowStep), int(src.planeStep), dst.first,
                                         int(dst.rowStep), int(dst.planeStep), &roiSize, border, &value,
                                         &state, buffer.data),
              zepStsNoErr);
  };
  // All sides of a mask are odd, so the window has an odd number of pixels and a single middle
  // one.
  testVolumes<T>(false, filter, [](std::vector<T>& window) {
    std::sort(window.begin(), window.end());
    return window[window.size() / 2];
  });
}
TEST(Volume, HasMedians) {
  testMedian<u8>(zepType8u);
  testMedian<u16>(zepType16u);
  testMedian<s16>(zepType16s);
  testMedian<float>(zepType32f);
  testMedian<double>(zepType64f);
}

TEST(Volume, MediansHaveASizeAndAState) {
  // Returns the status of a failure, or else the size of the buffer. After a failure the state
  // size must be 0.
  const auto size = [](ZepVolumeSize mask, ZepVolumeSize size, int type, int channels) {
    int stateBytes = 0, bytes = 0;
    const ZepStatus status = zepiFilterMedianVolumeGetSize(&mask, &size, type, channels, &stateBytes, &bytes);
    EXPECT_EQ(stateBytes, status ? 0 : 80);
    return status ? status : bytes;
  };
  const ZepVolumeSize image{100, 100, 1};
  EXPECT_EQ(size({7, 7, 1}, image, zepType16s, 1), 55776);
  EXPECT_EQ(size({15, 15, 1}, image, zepType16s, 1), 159008);
  EXPECT_EQ(size({1, 15, 1}, image, zepType16s, 1), 31200);
  EXPECT_EQ(size({1, 15, 1}, {1, 1, 1}, zepType16s, 1), 128 + 8192 + 96);
  // Several faults at once fix the order of the checks: empty image, even mask, data type,
  // channels, and only then a mask side below 1. As -1 is odd, it passes the check for even sides.
  EXPECT_EQ(size({2, 1, 1}, {1, 1, 0}, 2, 2), zepStsSizeErr);
  EXPECT_EQ(size({2, 1, 1}, image, 2, 2), zepStsMaskSizeErr);
  EXPECT_EQ(size({-1, 1, 1}, image, 2, 2), zepStsDataTypeErr);
  EXPECT_EQ(size({-1, 1, 1}, image, zepType16s, 2), zepStsChannelErr);
  EXPECT_EQ(size({-1, 1, 1}, image, zepType16s, 1), zepStsSizeErr);
  EXPECT_EQ(size({9999, 9999, 9999}, image, zepType64f, 1), zepStsExceededSizeErr);

  const ZepVolumeSize mask{15, 1, 1}, even{15, 2, 1}, empty{15, 2, 0};
  ZepMedianVolumeState state{};
  // Unlike the size query, this reports an empty mask first, and then even sides, data type and
  // channels.
  EXPECT_EQ(zepiFilterMedianVolumeInit(&empty, 2, 2, &state), zepStsSizeErr);
  EXPECT_EQ(zepiFilterMedianVolumeInit(&even, 2, 2, &state), zepStsMaskSizeErr);
  EXPECT_EQ(zepiFilterMedianVolumeInit(&mask, 2, 2, &state), zepStsDataTypeErr);
  EXPECT_EQ(zepiFilterMedianVolumeInit(&mask, zepType16s, 2, &state), zepStsChannelErr);
  EXPECT_EQ(zepiFilterMedianVolumeInit(&mask, zepType16s, 1, &state), zepStsNoErr);
  EXPECT_EQ(state.tag, 10);
  EXPECT_EQ(state.width, 15);
  EXPECT_EQ(state.halfWidth, 7);
  EXPECT_EQ(state.halfHeight, 0);

  const s16 pixel = 5;
  s16 median = 0;
  u8 buffer[9000];
  const auto filter = [&](int planeStep, ZepVolumeSize size, int border, const s16* value) {
    return zepiFilterMedianVolume_C1R(&pixel, 2, planeStep, &median, 2, 2, &size, border, value, &state,
                                      buffer);
  };
  // Here the order is plane step, size, border, value. The value may be null unless the border is
  // constant. With a replicated border, all 15 pixels under the mask are the same 5.
  EXPECT_EQ(filter(0, {0, 1, 1}, 4, nullptr), zepStsStepErr);
  EXPECT_EQ(filter(2, {0, 1, 1}, 4, nullptr), zepStsSizeErr);
  EXPECT_EQ(filter(2, {1, 1, 1}, 4, nullptr), zepStsBorderErr);
  EXPECT_EQ(filter(2, {1, 1, 1}, zepConstant, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(filter(2, {1, 1, 1}, zepReplicate, nullptr), zepStsNoErr);
  EXPECT_EQ(median, 5);
}

// Weights whose sums are exact, and fit.
template <class T, class W, class MakeFilter>
void testSums(double factor, MakeFilter makeFilter) {
  // Room for the largest mask, 5 x 5 x 5. Weights run from -2 to 4, and the positive ones add up
  // to 176. With pixels below 30000 a sum stays under 5.28 million, less than 2^24, so float holds
  // it exactly.
  static W kernel[125];
  for (int i = 0; i < 125; ++i) kernel[i] = W(i % 7 - 2);
  const auto filter = [=](Volume<const T> src, Volume<T> dst, VolumeSize size, VolumeMask mask, int border,
                          T value) {
    const Guarded<T> buffer(int(mask.pixelsFor(size).count()), 1, Edge::right);
    filterVolume(src, dst, size, mask, border, value, buffer.data, makeFilter(mask.size, kernel));
  };
  testVolumes<T>(true, filter, [=](const std::vector<T>& window) {
    double sum = 0;
    for (std::size_t i = 0; i < window.size(); ++i) sum += double(window[i]) * kernel[i];
    if (std::is_floating_point_v<T>) return T(sum);
    using Limits = std::numeric_limits<T>;
    // nearbyint takes halves to the even neighbour in the default rounding mode: sums of 96 and
    // 160 over 64 are 1.5 and 2.5, and both give 2.
    return T(std::clamp<double>(std::nearbyint(sum * factor), Limits::min(), Limits::max()));
  });
}
TEST(Volume, HasWeightedSums) {
  const auto real = []<class W>(VolumeSize mask, const W* kernel) { return VolumeSum<W>{mask, kernel}; };
  testSums<u8, float>(1, real);
  testSums<u16, float>(1, real);
  testSums<s16, float>(1, real);
  testSums<float, float>(1, real);
  testSums<double, double>(1, real);

  // The divisor is a power of two, so the factor 1 / 64.0 that testSums multiplies by is exact.
  const auto quotient = [](VolumeSize mask, const s16* kernel) {
    return VolumeQuotient<double>{mask, kernel, 64};
  };
  testSums<u8, s16>(1 / 64.0, quotient);
  testSums<u16, s16>(1 / 64.0, quotient);
  testSums<s16, s16>(1 / 64.0, quotient);
}

// The only result of a filter whose mask covers a row of pixels.
template <class T, class Filter>
T resultFor(const T* pixels, Filter filter) {
  T result;
  filter(Volume<const T>{pixels, 0, 0}, &result, 1);
  return result;
}

TEST(Volume, CountsInfinities) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  // Five of nine pixels are infinite, so the fifth in order, after 1, 2, 3 and 4, is infinity.
  const float pixels[] = {1, kInfinity, 2, kInfinity, kInfinity, 3, kInfinity, 4, kInfinity};
  alignas(64) char memory[9 * 64];
  EXPECT_EQ(resultFor(pixels, VolumeMedian<float>{{9, 1, 1}, memory}), kInfinity);
}

TEST(Volume, SaturatesSumsOfAnySize) {
  const float weight = 1e9f;
  const u8 white = 255;
  EXPECT_EQ(resultFor(&white, VolumeSum<float>{{1, 1, 1}, &weight}), 255);

  // These serve as pixels and as weights. Their sum 2 x 2^30 = 2^31 is one more than a 32-bit int
  // holds. Over 2^15 it is 65536, which saturates to 32767.
  const s16 least[] = {-32768, -32768};
  EXPECT_EQ(resultFor(least, VolumeQuotient<float>{{2, 1, 1}, least, 1 << 15}), 32767);
}

TEST(Volume, AddsInTheOrderAndPrecisionOfItsKernel) {
  // In float, 1e8 + 1 is 1e8 again, so adding from left to right gives 0, while double keeps the
  // 1. The type of the kernel decides this, not the type of the pixels.
  const float singles[] = {1e8f, 1, -1e8f}, ones[] = {1, 1, 1};
  const double doubles[] = {1e8, 1, -1e8}, doubleOnes[] = {1, 1, 1};
  const s16 words[] = {1, 1, 1};
  EXPECT_EQ(resultFor(ones, VolumeSum<float>{{3, 1, 1}, singles}), 0);
  EXPECT_EQ(resultFor(words, VolumeSum<float>{{3, 1, 1}, singles}), 0);
  EXPECT_EQ(resultFor(doubleOnes, VolumeSum<double>{{3, 1, 1}, doubles}), 1);

  // The sum 16778751 is odd and above 2^24, where float has even integers only. It becomes
  // 16778752, which is 16385.5 after the division and rounds to the even 16386. Double keeps the
  // fraction below one half.
  const s16 weights[] = {32767, 2047}, pixels[] = {512, 1};  // 16385 and 511 / 1024
  EXPECT_EQ(resultFor(pixels, VolumeQuotient<float>{{2, 1, 1}, weights, 1024}), 16386);
  EXPECT_EQ(resultFor(pixels, VolumeQuotient<double>{{2, 1, 1}, weights, 1024}), 16385);
}

TEST(Volume, CopyHasABorderOnSixSides) {
  const u16 box[] = {1, 2, 3, 4, 5, 6, 7, 8};  // 2 x 2 x 2
  const Volume<const u16> src{box, 4, 8};
  // The margins are 1 on the left, 0 above and 1 in front. The others follow from the two sizes: 4
  // - 2 - 1 = 1 on the right, 3 - 2 - 0 = 1 below and 4 - 2 - 1 = 1 behind.
  const VolumeFrame frame{{2, 2, 2}, {4, 3, 4}, 1, 0, 1};
  u16 copy[4 * 3 * 4];
  const Volume<u16> dst{copy, 8, 24};
  EXPECT_EQ((copyVolumeWithBorder<Border::replicate>(frame, src, dst)), zepStsNoErr);
  const u16 replicated[] = {1, 1, 2, 2, 3, 3, 4, 4, 3, 3, 4, 4, 1, 1, 2, 2, 3, 3, 4, 4, 3, 3, 4, 4,
                            5, 5, 6, 6, 7, 7, 8, 8, 7, 7, 8, 8, 5, 5, 6, 6, 7, 7, 8, 8, 7, 7, 8, 8};
  EXPECT_TRUE(areNear(copy, std::vector<u16>(std::begin(replicated), std::end(replicated))));
  const u16 value = 9;
  EXPECT_EQ(copyVolumeWithBorder<Border::constant>(frame, src, dst, &value), zepStsNoErr);
  const u16 constant[] = {9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 1, 2, 9, 9, 3, 4, 9, 9, 9, 9, 9,
                          9, 5, 6, 9, 9, 7, 8, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9};
  EXPECT_TRUE(areNear(copy, std::vector<u16>(std::begin(constant), std::end(constant))));

  const auto refuse = [&](VolumeFrame f, std::ptrdiff_t planeStep, const u16* value) {
    return copyVolumeWithBorder<Border::constant>(f, Volume<const u16>{box, 4, planeStep}, dst, value);
  };
  // The order of the checks is sizes, steps, negative margins, null value, and last a margin that
  // does not fit: 3 + 2 pixels exceed a row of 4.
  EXPECT_EQ(refuse({{2, 2, 0}, {4, 3, 4}, -1, 0, 1}, 2, nullptr), zepStsSizeErr);
  EXPECT_EQ(refuse({{2, 2, 2}, {4, 3, 4}, -1, 0, 1}, 2, nullptr), zepStsStepErr);
  EXPECT_EQ(refuse({{2, 2, 2}, {4, 3, 4}, -1, 0, 1}, 8, nullptr), zepStsSizeErr);
  EXPECT_EQ(refuse({{2, 2, 2}, {4, 3, 4}, 3, 0, 1}, 8, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(refuse({{2, 2, 2}, {4, 3, 4}, 3, 0, 1}, 8, &value), zepStsSizeErr);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
