// Conversion of images and signals.
#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <limits>
#include <vector>

#include "core/dispatch.h"
#include "core/floating_point.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

const float kInfinity = std::numeric_limits<float>::infinity(),
            kNan = std::numeric_limits<float>::quiet_NaN();

// Widths from 1 to 140 make a routine that works in blocks get every number of leftover pixels
// right too. The expected image comes from calling expectedOf on each source pixel. A failed
// ASSERT leaves only this helper, so the calling test goes on with its next routine.
template <class S, class D, class F>
void testImages(ZepStatus (*routine)(const S*, int, D*, int, ZepRoiSize), F expectedOf) {
  Numbers numbers;
  for (int width = 1; width <= 140; ++width) {
    Picture<S> source(width, 2, 1);
    Picture<D> result(width, 2, 3), expected(width, 2, 3);
    source.draw(numbers);
    expected.draw([&](int x, int y) { return expectedOf(source.get(x, y)); });
    ASSERT_EQ(routine(source.data(), source.step, result.data(), result.step, result.size), zepStsNoErr);
    ASSERT_TRUE(result == expected) << width;
  }
}

TEST(Convert, KeepsOrSaturatesIntegers) {
  testImages(zepiConvert_8u16u_C1R, [](uint8_t x) { return uint16_t(x); });
  testImages(zepiConvert_8u32f_C1R, [](uint8_t x) { return float(x); });
  testImages(zepiConvert_16u32f_C1R, [](uint16_t x) { return float(x); });
  // 300 has to become 255; the cast alone would keep the low byte and give 44.
  testImages(zepiConvert_16u8u_C1R, [](uint16_t x) { return uint8_t(std::min<int>(x, 255)); });
  // -5 has to become 0, where a bare cast would wrap round to 65531.
  testImages(zepiConvert_16s16u_C1Rs, [](int16_t x) { return uint16_t(std::max<int>(x, 0)); });

  const int8_t bytes[] = {-128, -1, 127};
  int16_t words[3];
  EXPECT_EQ(zepsConvert_8s16s(bytes, words, 3), zepStsNoErr);
  EXPECT_EQ(words[0], -128);
  EXPECT_EQ(words[2], 127);
  const uint16_t numbers[] = {0, 65535};
  float floats[2];
  EXPECT_EQ(zepsConvert_16u32f(numbers, floats, 2), zepStsNoErr);
  EXPECT_EQ(floats[1], 65535);
  // The null pointer and the length 0 break two rules at once, and the null pointer is what gets
  // reported.
  EXPECT_EQ(zepsConvert_8u32f(nullptr, floats, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepsConvert_16u32f(numbers, floats, 0), zepStsSizeErr);
}

// Several rules are broken together in the first calls, so the status shows which check comes
// first: pointers, then size, then steps.
TEST(Convert, ChecksItsArgumentsInOrder) {
  uint8_t byte = 0;
  uint16_t word = 5;
  int16_t negative = -5;
  EXPECT_EQ(zepiConvert_16u8u_C1R(nullptr, 0, &byte, 0, {0, 1}), zepStsNullPtrErr);
  EXPECT_EQ(zepiConvert_16u8u_C1R(&word, 0, &byte, 0, {0, 1}), zepStsSizeErr);
  EXPECT_EQ(zepiConvert_16u8u_C1R(&word, 2, &byte, 0, {1, 1}), zepStsStepErr);
  // This routine takes steps of 0 for a single row, unlike the one above, and must still write: -5
  // turns the old 5 into 0.
  EXPECT_EQ(zepiConvert_16s16u_C1Rs(&negative, 0, &word, 0, {1, 1}), zepStsNoErr);
  EXPECT_EQ(word, 0);
}

// Results at the rounding modes 0, 1 and any other.
struct Rounding {
  float x;
  int results[3];
};
template <class D>
std::vector<Rounding> roundings() {
  const int top = std::numeric_limits<D>::max();
  // Mode 0 cuts off, mode 1 rounds halves to even, the others round halves up: 2.5 gives 2, 2, 3
  // and 3.5 gives 3, 4, 4. 0.49999997f is the float just below a half; adding 0.5 to it in floats
  // gives 1, so rounding that way would fail here. 3e9f and -1e10f lie outside the range of a
  // 32-bit int.
  return {{2.5f, {2, 2, 3}},
          {3.5f, {3, 4, 4}},
          {0.49999997f, {0, 0, 0}},
          {0.5f, {0, 0, 1}},
          {-0.9f, {0, 0, 0}},
          {-1, {0, 0, 0}},
          {top - 0.5f, {top - 1, top - 1, top}},
          {top + 0.4f, {top, top, top}},
          {3e9f, {top, top, top}},
          {-1e10f, {0, 0, 0}},
          {kInfinity, {top, top, top}},
          {-kInfinity, {0, 0, 0}}};
}
const int kModes[] = {0, 1, 2, 17, -1};

template <class D>
void testRounding(ZepStatus (*image)(const float*, int, D*, int, ZepRoiSize, ZepRoundMode),
                  ZepStatus (*signal)(const float*, D*, int, ZepRoundMode, int), const int (&nanOfImage)[3],
                  const int (&nanOfSignal)[3]) {
  for (int mode : kModes) {
    // Modes 2, 17 and -1 share the last column.
    const int column = mode == 0 || mode == 1 ? mode : 2;
    for (const Rounding& r : roundings<D>())
      for (int n : {1, 20}) {  // NaN beside it changes nothing
        std::vector<float> source(n, kNan);
        // For n = 20 the value stands at index 10 among NaNs; for n = 1 it replaces the only NaN,
        // which is why the NaN checks below ask for n > 1.
        source[n / 2] = r.x;
        std::vector<D> result(n);
        ASSERT_EQ(image(source.data(), 4 * n, result.data(), int(sizeof(D)) * n, {n, 1}, mode), zepStsNoErr);
        EXPECT_EQ(result[n / 2], r.results[column]) << r.x << " in mode " << mode;
        if (n > 1) {
          EXPECT_EQ(result[0], nanOfImage[column]) << "NaN in mode " << mode;
        }
        ASSERT_EQ(signal(source.data(), result.data(), n, mode, 0), zepStsNoErr);
        EXPECT_EQ(result[n / 2], r.results[column]) << r.x << " in mode " << mode;
        if (n > 1) {
          EXPECT_EQ(result[0], nanOfSignal[column]) << "NaN in mode " << mode;
        }
      }
  }
}

TEST(Convert, RoundsFloats) {
  // What a NaN becomes depends on the variant only for images in modes 0 and 1; signals give 0
  // there.
  const int byteOfNan = zep::variant < 4 ? 255 : 0, wordOfNan = zep::variant < 3 ? 65535 : 0;
  testRounding(zepiConvert_32f8u_C1R, zepsConvert_32f8u_Sfs, {byteOfNan, byteOfNan, 255}, {0, 0, 255});
  testRounding(zepiConvert_32f16u_C1R, zepsConvert_32f16u_Sfs, {wordOfNan, wordOfNan, 0}, {0, 0, 0});
}

TEST(Convert, ScalesBeforeItRounds) {
  struct Case {
    float x;
    int scaleFactor, mode, result;
  };
  // The value is x divided by two to the scale factor, rounded afterwards: 5 at scale 1 is 2.5,
  // and 1.3 at scale -2 is 5.2. Two to the 200 is infinite as a float, yet 0 at scale -200 must
  // stay 0 and not turn into NaN. INT_MIN cannot be negated in an int.
  const Case cases[] = {{5, 1, 0, 2},
                        {5, 1, 1, 2},
                        {5, 1, 2, 3},
                        {1.3f, -2, 1, 5},
                        {1, 200, 1, 0},
                        {1e30f, 200, 2, 0},
                        {kInfinity, 200, 0, 255},
                        {0, -200, 1, 0},
                        {1, -200, 0, 255},
                        {1, INT_MAX, 1, 0},
                        {1, INT_MIN, 1, 255},
                        {0, INT_MIN, 2, 0},
                        {3, -126, 1, 255},
                        {0x1p127f, 127, 1, 1}};
  for (const Case& c : cases) {
    // No case expects 99, so an output left unwritten shows.
    uint8_t result = 99;
    EXPECT_EQ(zepsConvert_32f8u_Sfs(&c.x, &result, 1, c.mode, c.scaleFactor), zepStsNoErr);
    EXPECT_EQ(result, c.result) << c.x << " at scale " << c.scaleFactor << " in mode " << c.mode;
  }
}

TEST(Convert, RoundsTheSameInAnyEnvironment) {
  const float source[4] = {2.5f, 3.7f, kNan, 1e-40f};
  uint8_t result[4];
  const std::uint32_t ours = zep::getMxcsr(), callers = 0x6040;  // toward zero, every exception would trap
  zep::loadMxcsr(callers);
  const ZepStatus status = zepiConvert_32f8u_C1R(source, 16, result, 4, {4, 1}, zepToNearestEven);
  const std::uint32_t after = zep::getMxcsr();
  // The old state comes back before the checks, so that the test framework does not run with
  // exceptions unmasked.
  zep::loadMxcsr(ours);
  EXPECT_EQ(status, zepStsNoErr);
  EXPECT_EQ(after, callers);
  EXPECT_EQ(result[0], 2);
  // Rounding toward zero, as the caller has set it, would give 3.
  EXPECT_EQ(result[1], 4);
}

}  // namespace
