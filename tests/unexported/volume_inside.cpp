// Filters of volumes, against plain loops over the pixels under a mask.
#include "unexported/filters/volume.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "support/guarded.h"
#include "support/numbers.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// A side of a volume: n pixels, and some more in memory where the border argument says so.
struct Side {
  int n, before, behind;
  Side(int n, int mask, bool hasBefore, bool hasBehind)
      : n(n), before(hasBefore ? mask / 2 : 0), behind(hasBehind ? mask / 2 : 0) {}
  int inMemory() const { return before + n + behind; }

  // The pixel in memory that stands at i; -1: the constant.
  int place(int i, int border) const {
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
template <class T, class MakeFilter, class Expected>
void testVolumes(MakeFilter makeFilter, Expected expected) {
  constexpr T kValue = 3;
  Numbers numbers;
  for (int round = 0; round < 30; ++round) {
    const auto odd = [&](int n) { return 1 + 2 * numbers.below(n); };
    const int border = round % 3 == 0 ? zepReplicate : round % 3 == 1 ? zepMirror : zepConstant;
    const int flags = numbers.below(4) << 12 | numbers.below(16) << 4;
    const VolumeSize mask{odd(3), odd(3), odd(3)};
    const Side x(1 + numbers.below(70), int(mask.width), flags & zepMoreLeft, flags & zepMoreRight);
    const Side y(1 + numbers.below(4), int(mask.height), flags & zepMoreAbove, flags & zepMoreBelow);
    const Side z(1 + numbers.below(4), int(mask.depth), flags & kMoreBefore, flags & kMoreBehind);
    const Guarded<T> src(x.inMemory(), y.inMemory() * z.inMemory(), Edge::right);
    const Guarded<T> dst(x.n, y.n * z.n, Edge::right);
    for (int i = 0; i < src.height; ++i)
      for (int j = 0; j < src.width; ++j) src[i][j] = T(numbers.below(sizeof(T) == 1 ? 256 : 30000));

    const Guarded<T> buffer(int(pixelsInBuffer(mask, x.n)), 1, Edge::right);
    const std::ptrdiff_t planeStep = std::ptrdiff_t(src.step) * y.inMemory();
    filterVolume(Volume<const T>{src[z.before * y.inMemory() + y.before] + x.before, src.step, planeStep},
                 Volume<T>{dst.data, dst.step, std::ptrdiff_t(dst.step) * y.n}, {x.n, y.n, z.n}, mask,
                 border | flags, kValue, buffer.data, makeFilter(mask));
    for (int i = 0; i < x.n * y.n * z.n; ++i) {
      const int column = i % x.n, row = i / x.n % y.n, plane = i / x.n / y.n;
      std::vector<T> window;
      for (int k = 0; k < mask.width * mask.height * mask.depth; ++k) {
        const int px = x.place(column + int(k % mask.width - mask.width / 2), border);
        const int py = y.place(row + int(k / mask.width % mask.height - mask.height / 2), border);
        const int pz = z.place(plane + int(k / mask.width / mask.height - mask.depth / 2), border);
        window.push_back(px < 0 || py < 0 || pz < 0 ? kValue : src[pz * y.inMemory() + py][px]);
      }
      ASSERT_EQ(dst[plane * y.n + row][column], expected(window))
          << column << ' ' << row << ' ' << plane << ", border " << border << ", flags " << flags;
    }
  }
}

template <class T>
void testMedian() {
  alignas(64) static char memory[125 * 64];
  testVolumes<T>(
      [](VolumeSize mask) {
        return VolumeMedian<T>{mask, memory};
      },
      [](std::vector<T> window) {
        std::sort(window.begin(), window.end());
        return window[window.size() / 2];
      });
}
TEST(Volume, HasMedians) {
  testMedian<u8>();
  testMedian<u16>();
  testMedian<s16>();
  testMedian<float>();
  testMedian<double>();
}

// Weights whose sums are exact, and fit.
template <class T, class W, class Filter>
void testSums(double factor, Filter filter) {
  static W kernel[125];
  for (int i = 0; i < 125; ++i) kernel[i] = W(i % 7 - 2);
  testVolumes<T>([=](VolumeSize mask) { return filter(mask, kernel); },
                 [=](const std::vector<T>& window) {
                   double sum = 0;
                   for (std::size_t i = 0; i < window.size(); ++i) sum += double(window[i]) * kernel[i];
                   if (std::is_floating_point_v<T>) return T(sum);
                   using Limits = std::numeric_limits<T>;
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

  const auto quotient = [](VolumeSize mask, const s16* kernel) {
    return VolumeQuotient<double>{mask, kernel, 64};
  };
  testSums<u8, s16>(1 / 64.0, quotient);
  testSums<u16, s16>(1 / 64.0, quotient);
  testSums<s16, s16>(1 / 64.0, quotient);
}

TEST(Volume, CountsInfinities) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const float pixels[] = {1, kInfinity, 2, kInfinity, kInfinity, 3, kInfinity, 4, kInfinity};
  alignas(64) char memory[9 * 64];
  float median;
  VolumeMedian<float>{{9, 1, 1}, memory}(Image<const float>{pixels, 0}, &median, 1);
  EXPECT_EQ(median, kInfinity);
}

TEST(Volume, SaturatesSumsOfAnySize) {
  const float weight = 1e9f;
  const u8 white = 255;
  u8 result;
  VolumeSum<float>{{1, 1, 1}, &weight}(Image<const u8>{&white, 0}, &result, 1);
  EXPECT_EQ(result, 255);

  const s16 least[] = {-32768, -32768};
  s16 quotient;
  VolumeQuotient<float>{{2, 1, 1}, least, 1 << 15}(Image<const s16>{least, 0}, &quotient, 1);
  EXPECT_EQ(quotient, 32767);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
