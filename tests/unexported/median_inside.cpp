// Medians of interleaved channels and the order of numbers, against sorted windows.
#include "unexported/filters/median.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "support/guarded.h"
#include "support/numbers.h"
#include "unexported/filters/sort.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

template <int kChannels, Fourth kFourth, class T>
void testMedians(Size mask, MaskShape shape) {
  // The reach is half of the widest mask, 5 / 2 = 2. The source has that many more pixels on each
  // side, so windows at the edges are full.
  constexpr int kReach = 2, kHeight = 2;
  Numbers numbers;
  for (const int width : {1, 2, 7, 30}) {
    const Guarded<T> src((width + 2 * kReach) * kChannels, kHeight + 2 * kReach, Edge::right);
    const Guarded<T> dst(width * kChannels, kHeight, Edge::right);
    for (int y = 0; y < src.height; ++y)
      for (int i = 0; i < src.width; ++i) src[y][i] = numbers.any<T>();
    for (int y = 0; y < kHeight; ++y) std::fill_n(dst[y], dst.width, T(7));
    // The pixel that belongs to the first result, two rows down and two pixels in. The filter
    // reads before it as well as after it.
    const T* const first = src[kReach] + kReach * kChannels;
    filterMedianOfChannels<kChannels, kFourth>(Image<const T>{first, src.step}, Image<T>{dst.data, dst.step},
                                               {width, kHeight}, mask, shape);
    for (int y = 0; y < kHeight; ++y)
      for (int i = 0; i < dst.width; ++i) {
        std::vector<T> window;
        // Goes through the mask row by row and turns k into offsets from its middle: with 5 x 5, k
        // = 0 is 2 to the left and 2 up, k = 12 is the middle.
        for (int k = 0; k < mask.width * mask.height; ++k) {
          const int right = int(k % mask.width - mask.width / 2),
                    down = int(k / mask.width - mask.height / 2);
          // A cross keeps only the middle row and the middle column, where one of the offsets is
          // 0: 5 of 9 pixels, or 9 of 25. The horizontal step is a whole pixel, so channels stay
          // apart.
          if (shape == MaskShape::rectangle || right * down == 0)
            window.push_back(src[y + kReach + down][i + (kReach + right) * kChannels]);
        }
        std::sort(window.begin(), window.end());
        // A kept fourth channel must still have the 7 from the start.
        const bool isKept = kFourth == Fourth::kept && i % 4 == 3;
        // Masks here have odd sides, so each window has an odd count and a true middle: place 4 of
        // 9.
        ASSERT_EQ(dst[y][i], isKept ? 7 : window[window.size() / 2]) << i << " of " << width << " pixels";
      }
  }
}
template <int kChannels, Fourth kFourth, class T>
void testMasks() {
  for (const Size mask : {Size{3, 1}, {5, 1}, {1, 3}, {1, 5}, {3, 3}, {5, 5}})
    testMedians<kChannels, kFourth, T>(mask, MaskShape::rectangle);
  // Crosses are only tried with square masks.
  for (const Size mask : {Size{3, 3}, {5, 5}}) testMedians<kChannels, kFourth, T>(mask, MaskShape::cross);
}
TEST(MedianOfChannels, IsTheMiddleOfEachWindow) {
  testMasks<3, Fourth::filtered, s16>();
  testMasks<3, Fourth::filtered, u16>();
  testMasks<4, Fourth::filtered, u16>();
  testMasks<4, Fourth::kept, u16>();
}

TEST(Sort, HasAPlaceForEveryNumber) {
  // Signs count even where numbers compare as equal or not at all: a negative NaN goes before
  // minus infinity, -0 before 0, and a positive NaN to the end.
  float numbers[] = {NAN, 3, 0.0f, -INFINITY, -1, -0.0f, INFINITY, 3, -NAN};
  const float sorted[] = {-NAN, -INFINITY, -1, -0.0f, 0.0f, 3, 3, INFINITY, NAN};
  EXPECT_EQ(sortNumbers(numbers, int(std::size(numbers))), zepStsNoErr);
  // Bytes are compared, since NaN differs from itself and -0 equals 0, so a comparison of floats
  // could not check this order.
  EXPECT_EQ(std::memcmp(numbers, sorted, sizeof(numbers)), 0);
  EXPECT_EQ(sortNumbers(numbers, 0), zepStsSizeErr);
}
TEST(Sort, FindsTheFirstOfTheBest) {
  // The smallest number is there twice, at 1 and 3, and the first place must be told.
  const s16 row[] = {3, 1, 2, 1};
  s16 best;
  int index;
  EXPECT_EQ(findBest(row, 4, std::less<>(), &best, &index), zepStsNoErr);
  EXPECT_EQ(best, 1);
  EXPECT_EQ(index, 1);
  // The index may be left out.
  EXPECT_EQ(findBest(row, 4, std::greater<>(), &best), zepStsNoErr);
  EXPECT_EQ(best, 3);
}
TEST(Sort, TellsTheSizeOfItsMemory) {
  const auto size = [](int len, int dataType) {
    // Starts at -1, so that the zeros expected below prove that a failing call sets the size to 0
    // and does not leave it alone.
    int bytes = -1;
    const ZepStatus status = zepsRadixSortWorkSize(len, dataType, &bytes);
    EXPECT_EQ(status, bytes > 0 ? zepStsNoErr : dataType == 2 ? zepStsDataTypeErr : zepStsExceededSizeErr);
    return bytes;
  };
  // The size depends on the variant as well as on the length and the type, so a change of the
  // memory's layout must change these numbers too.
  EXPECT_EQ(size(100, zepType16u), kVariant < 3 ? 2248 : 2312);
  EXPECT_EQ(size(100, zepType32f), kVariant < 3 ? 20880 : 20976);
  EXPECT_EQ(size(100, zepType64f), kVariant < 3 ? 41760 : 41952);
  EXPECT_EQ(size(100, 2), 0);
  // So many numbers of four bytes have no size that an int could hold.
  EXPECT_EQ(size(INT32_MAX, zepType32f), 0);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
