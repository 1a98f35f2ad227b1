// Medians of interleaved channels and the order of numbers, against sorted windows.
#include "members/filters/median.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "members/filters/sort.h"
#include "support/guarded.h"
#include "support/numbers.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// Compares medians of interleaved channels with the middle of sorted windows, and the sorting
// helpers with orders written by hand. The source extends two pixels beyond the result on each
// side, enough for the largest window, so the filter can read around its first pixel without a
// border. Window::at lists the pixels to gather, each kChannels numbers from the next along a row,
// so channels never mix. A result filled with 7 beforehand reveals whether a kept fourth channel
// was left alone.
template <class Window, class T, int kChannels, Fourth kFourth = Fourth::filtered>
void testMedians() {
  constexpr int kReach = 2, kHeight = 2;
  Numbers numbers;
  for (const int width : {1, 2, 7, 30}) {
    const Guarded<T> src((width + 2 * kReach) * kChannels, kHeight + 2 * kReach, Edge::right);
    const Guarded<T> dst(width * kChannels, kHeight, Edge::right);
    for (int y = 0; y < src.height; ++y)
      for (int i = 0; i < src.width; ++i) src[y][i] = numbers.any<T>();
    for (int y = 0; y < kHeight; ++y) std::fill_n(dst[y], dst.width, T(7));
    const T* const first = src[kReach] + kReach * kChannels;
    filterMedianOfChannels<Window, kChannels, kFourth>(Image<const T>{first, src.step},
                                                       Image<T>{dst.data, dst.step}, {width, kHeight});
    for (int y = 0; y < kHeight; ++y)
      for (int i = 0; i < dst.width; ++i) {
        std::vector<T> window;
        for (int k = 0; k < Window::kPixels; ++k) {
          const Place place = Window::at(k);
          window.push_back(src[y + kReach + place.y][i + (kReach + place.x) * kChannels]);
        }
        std::sort(window.begin(), window.end());
        const bool isKept = kFourth == Fourth::kept && i % 4 == 3;
        // Each window tested has an odd number of pixels, so there is one middle: index 4 of 9.
        ASSERT_EQ(dst[y][i], isKept ? 7 : window[window.size() / 2]) << i << " of " << width << " pixels";
      }
  }
}
template <class Window>
void testMediansOfChannels() {
  testMedians<Window, u16, 3>();
  testMedians<Window, s16, 4>();
  testMedians<Window, u16, 4, Fourth::kept>();
}
TEST(MedianOfChannels, IsTheMiddleOfEachWindow) {
  testMediansOfChannels<Rectangle<3, 1>>();
  testMediansOfChannels<Rectangle<5, 1>>();
  testMediansOfChannels<Rectangle<1, 3>>();
  testMediansOfChannels<Rectangle<1, 5>>();
  testMediansOfChannels<Rectangle<3, 3>>();
  testMediansOfChannels<Rectangle<5, 5>>();
  testMediansOfChannels<Cross<1>>();
  testMediansOfChannels<Cross<2>>();
}
// The row comes first and ends at index 4; the column follows without y = 0, so the centre counts
// once.
static_assert(Cross<2>::at(4).x == 2 && Cross<2>::at(5).y == -2 && Cross<2>::at(6).y == -1 &&
              Cross<2>::at(7).y == 1 && Cross<2>::at(8).y == 2);

TEST(Sort, HasAPlaceForEveryNumber) {
  float numbers[] = {NAN, 3, 0.0f, -INFINITY, -1, -0.0f, INFINITY, 3, -NAN};
  const float sorted[] = {-NAN, -INFINITY, -1, -0.0f, 0.0f, 3, 3, INFINITY, NAN};
  sortNumbers(std::begin(numbers), std::end(numbers));
  // Bytes are compared because == takes both zeros as equal and NaN as unequal to itself.
  EXPECT_EQ(std::memcmp(numbers, sorted, sizeof(numbers)), 0);

  const s16 row[] = {3, 1, 2, 1};
  const auto find = [&](auto isBetter) { return findBest(std::begin(row), std::end(row), isBetter) - row; };
  // The smallest value, 1, stands at 1 and 3, and the first one wins.
  EXPECT_EQ(find(std::less<>()), 1);
  EXPECT_EQ(find(std::greater<>()), 0);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
