// The loops over rows and images: every length, nothing outside, in place, past the caches.
#include <gtest/gtest.h>

#include <vector>

#include "simd/images.h"
#include "support/guarded.h"
#include "support/numbers.h"

namespace zep::ZEP_VARIANT {
namespace {

// Runs mapImage, mapRow and scanRow on rows of many lengths and addresses and compares each
// element with a calculation on single numbers. testImages puts its pixels beside unreadable
// pages, so a stray access faults; the tests on plain vectors compare the bytes around the row as
// well. The functions passed in work on whole vectors, their models on one pixel.
template <class T>
Image<T> imageOf(const Guarded<std::remove_const_t<T>>& pixels) {
  return {pixels.data, pixels.step};
}

template <class S, class D, class F, class M>
void testImages(F f, M model) {
  Numbers numbers;
  // Both edges are needed: one catches accesses before a row, the other those behind it. The
  // widths go through every remainder that whole vectors can leave.
  for (Edge edge : {Edge::left, Edge::right})
    for (int width = 1; width <= 200; ++width) {
      const Guarded<S> a(width, 2, edge), b(width, 2, edge);
      const Guarded<D> result(width, 2, edge);
      for (int y = 0; y < 2; ++y)
        for (int x = 0; x < width; ++x) a[y][x] = numbers.any<S>(), b[y][x] = numbers.any<S>();
      mapImage({width, 2}, f, imageOf<D>(result), imageOf<const S>(a), imageOf<const S>(b));
      for (int y = 0; y < 2; ++y)
        for (int x = 0; x < width; ++x)
          ASSERT_TRUE(same(result[y][x], model(a[y][x], b[y][x]))) << "pixel " << x << " of " << width;
    }
}

TEST(MapImage, ReachesEveryPixelAndNoOther) {
  testImages<u8, u8>([](auto a, auto b) { return addSaturated(a, b); },
                     [](int a, int b) { return u8(a + b > 255 ? 255 : a + b); });
  testImages<float, float>([](auto a, auto b) { return a - b; }, [](float a, float b) { return a - b; });
  // Here a pixel grows from one byte to four, and in the next call it shrinks from four to one, so
  // source and result advance at different speeds.
  testImages<u8, float>([](auto a, auto b) { return convert<float>(a) - convert<float>(b); },
                        [](int a, int b) { return float(a - b); });
  testImages<s32, u8>([](auto a, auto b) { return saturate<u8>(max(a, b)); },
                      [](s32 a, s32 b) {
                        const s32 most = a > b ? a : b;
                        return u8(most < 0 ? 0 : most > 255 ? 255 : most);
                      });
}

TEST(MapImage, WorksInPlaceAtEveryAddress) {
  // 65 offsets cover each position within 64 bytes and the next boundary. The furthest row ends at
  // 364 of 500 bytes.
  for (int offset = 0; offset < 65; ++offset)
    for (int width : {1, 15, 16, 17, 33, 64, 65, 130, 300}) {
      std::vector<u8> pixels(500);
      for (int i = 0; i < 500; ++i) pixels[i] = u8(i * 7);
      const Image<u8> image{pixels.data() + offset, 0};
      // Source and result are the same pixels, so none may be read again after it was written.
      // Bytes wrap: pixel 73 holds 511 - 256 = 255 and becomes 0.
      mapImage(
          {width, 1}, [](auto x) { return x + 1; }, image, Image<const u8>{image.first, 0});
      for (int i = 0; i < 500; ++i)
        ASSERT_EQ(pixels[i], u8(i * 7 + (i >= offset && i < offset + width)))
            << offset << ' ' << width << ' ' << i;
    }
}

TEST(MapImage, TakesAnyStep) {
  std::vector<float> pixels(12);
  for (int i = 0; i < 12; ++i) pixels[i] = float(i);
  const auto same = [](auto x) { return x; };
  std::vector<float> result(12);
  // Steps are in bytes, 16 for four floats. The result begins at its last row and moves up, which
  // reverses the rows.
  mapImage({4, 3}, same, Image<float>{result.data() + 8, -16},
           Image<const float>{pixels.data(), 16});  // upward
  EXPECT_EQ(result, (std::vector<float>{8, 9, 10, 11, 4, 5, 6, 7, 0, 1, 2, 3}));
  // A step of 0 reads the first row again for each row of the result.
  mapImage({4, 3}, same, Image<float>{result.data(), 16}, Image<const float>{pixels.data(), 0});
  EXPECT_EQ(result, (std::vector<float>{0, 1, 2, 3, 0, 1, 2, 3, 0, 1, 2, 3}));
}

TEST(MapRow, GivesTheSamePastTheCaches) {
  for (int offset : {0, 1, 4, 60, 64}) {
    std::vector<u8> from(1000), to(1000, 9);
    for (int i = 0; i < 1000; ++i) from[i] = u8(i * 11);
    auto* const source = reinterpret_cast<const float*>(from.data() + 3);
    auto* const row = reinterpret_cast<float*>(to.data() + offset);  // also where a float does not belong
    // 201 floats are 804 bytes, an odd number of elements that leaves a rest after whole vectors.
    mapRow<kLanes<float>, 4>(
        row, 201, [=](auto at) { return at(source); }, Store::streamed);
    // Streamed stores are weakly ordered; the fence completes them before any store that follows.
    _mm_sfence();
    for (int i = 0; i < 1000; ++i)
      ASSERT_EQ(to[i], i >= offset && i < offset + 804 ? from[i - offset + 3] : 9) << offset << ' ' << i;
  }
}

TEST(ScanRow, VisitsEveryElementOnce) {
  for (int n = 0; n <= 70; ++n) {
    // One element more than n, so that there is memory even for n = 0. The row ends at the
    // unreadable page.
    const Guarded<s32> row(n + 1, 1, Edge::right);
    s32 expected = 0;
    for (int i = 1; i <= n; ++i) expected += row.data[i] = i * i;
    const s32* const first = row.data + 1;
    Vec<s32, 16> total = 0;
    // All 16 lanes are summed at the end, so a last group that is not full must bring zeros in its
    // spare lanes: n = 3 gives 1 + 4 + 9 = 14.
    scanRow<16>(n, [&](auto at) { total += at(first); });
    ASSERT_EQ(sum(total), expected);
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
