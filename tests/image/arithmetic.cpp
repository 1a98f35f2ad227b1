// All scaled integer operations against one rule: the exact result over 2^scaleFactor, to the nearest, ties
// to even, saturated. The floating-point ones against the processor's.
#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cmath>

#include "support/guarded.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// Calls the image operations in their various forms and compares the pixels with a slow, simple
// model. For integers, scaled() turns an exact 64-bit result into the expected pixel, and
// testScaled() takes each form from a table of function pointers: two images, in place, with a
// constant, or both. Float operations go the same way through FloatOperation, without scaling. An
// in-place call overwrites its second operand, so that operand is copied into the result afresh
// before each one.
template <class T>
T scaled(std::int64_t exact, int scaleFactor) {
  const std::int64_t most = std::numeric_limits<T>::max();
  // Exact results here stay below 2^32, so over more than 2^40 they round to 0. Leaving early also
  // avoids a shift by INT_MAX, which would be undefined.
  if (exact <= 0 || scaleFactor > 40) return 0;
  // From a factor of 2^17 on, even an exact result of 1 exceeds 65535 and saturates. Deciding this
  // first keeps INT_MIN from being negated.
  if (scaleFactor < 0) return T(scaleFactor < -16 ? most : std::min(exact << -scaleFactor, most));
  const std::int64_t whole = exact >> scaleFactor, rest = exact - (whole << scaleFactor);
  const std::int64_t twice = 2 * rest, one = std::int64_t{1} << scaleFactor;
  // 10 over 4 has whole 2 and a rest of 2, a tie that stays at the even 2, while 14 over 4 is a
  // tie that goes from the odd 3 to 4.
  return T(std::min(whole + (twice > one || (twice == one && whole % 2)), most));
}

const int kScaleFactors[] = {INT_MIN, -16, -15, -8, -7, -1, 0,  1,  2,  3,  7,
                             8,       9,   10,  16, 17, 18, 24, 31, 32, 33, INT_MAX};

// A null pointer marks a form that testScaled() skips. In the constant forms the constant is the
// first operand and the image the second.
template <class T>
struct Operation {
  const char* name;
  std::int64_t (*exact)(std::int64_t first, std::int64_t second);
  ZepStatus (*images)(const T*, int, const T*, int, T*, int, ZepRoiSize, int);
  ZepStatus (*inPlace)(const T*, int, T*, int, ZepRoiSize, int);
  ZepStatus (*constant)(const T*, int, T, T*, int, ZepRoiSize, int);
  ZepStatus (*constantInPlace)(T, T*, int, ZepRoiSize, int);
};
std::int64_t sum(std::int64_t first, std::int64_t second) { return first + second; }
// The first operand is the one taken away, so with a constant the result is the pixel less the
// constant. scaled() turns a negative difference into 0.
std::int64_t difference(std::int64_t first, std::int64_t second) { return second - first; }
std::int64_t product(std::int64_t first, std::int64_t second) { return first * second; }

const Operation<uint8_t> k8u[] = {
    {"add", sum, zepiAdd_8u_C1RSfs, zepiAdd_8u_C1IRSfs, zepiAddC_8u_C1RSfs, zepiAddC_8u_C1IRSfs},
    {"subtract", difference, zepiSub_8u_C1RSfs, zepiSub_8u_C1IRSfs, zepiSubC_8u_C1RSfs, zepiSubC_8u_C1IRSfs},
    {"multiply", product, nullptr, nullptr, zepiMulC_8u_C1RSfs, nullptr},
};
const Operation<uint16_t> k16u[] = {
    {"add", sum, zepiAdd_16u_C1RSfs, zepiAdd_16u_C1IRSfs, zepiAddC_16u_C1RSfs, zepiAddC_16u_C1IRSfs},
    {"subtract", difference, zepiSub_16u_C1RSfs, zepiSub_16u_C1IRSfs, zepiSubC_16u_C1RSfs,
     zepiSubC_16u_C1IRSfs},
    {"multiply", product, nullptr, zepiMul_16u_C1IRSfs, nullptr, nullptr},
};

template <class T>
void testScaled(const Operation<T>& operation) {
  Numbers numbers;
  for (int scaleFactor : kScaleFactors)
    for (int width : {1, 2, 7, 15, 16, 17, 31, 33, 64, 100, 150}) {
      // Over the widths listed, this takes each value from 0 to 4.
      const int offset = width % 5;
      Picture<T> first(width, 2, offset), second(width, 2), result(width, 2, offset),
          expected(width, 2, offset);
      first.draw(numbers);
      second.draw(numbers);
      const auto at = [&](auto...) {
        return ::testing::Message() << operation.name << " at scale " << scaleFactor << ", width " << width;
      };
      // Only the first operand varies between the forms: an image or a constant. The second is the
      // same picture throughout, so expected must be filled again for each constant.
      const auto expect = [&](auto firstAt) {
        expected.draw([&](int x, int y) {
          return scaled<T>(operation.exact(firstAt(x, y), second.get(x, y)), scaleFactor);
        });
      };
      const auto copyOfSecond = [&] { result.draw([&](int x, int y) { return second.get(x, y); }); };

      expect([&](int x, int y) { return first.get(x, y); });
      if (operation.images) {
        ASSERT_EQ(operation.images(first.data(), first.step, second.data(), second.step, result.data(),
                                   result.step, result.size, scaleFactor),
                  0);
        ASSERT_TRUE(result == expected) << at();
      }
      if (operation.inPlace) {
        copyOfSecond();
        ASSERT_EQ(
            operation.inPlace(first.data(), first.step, result.data(), result.step, result.size, scaleFactor),
            0);
        ASSERT_TRUE(result == expected) << at() << " in place";
      }
      // Adding 0 or multiplying by 1 changes no pixel, yet the result must still be scaled.
      for (T value : {T(0), T(1), numbers.any<T>()}) {
        expect([&](int, int) { return value; });
        if (operation.constant) {
          ASSERT_EQ(operation.constant(second.data(), second.step, value, result.data(), result.step,
                                       result.size, scaleFactor),
                    0);
          // The plus promotes value to int, without which a uint8_t would be printed as a
          // character.
          ASSERT_TRUE(result == expected) << at() << " with the constant " << +value;
        }
        if (operation.constantInPlace) {
          copyOfSecond();
          ASSERT_EQ(operation.constantInPlace(value, result.data(), result.step, result.size, scaleFactor),
                    0);
          ASSERT_TRUE(result == expected) << at() << " in place with the constant " << +value;
        }
      }
    }
}

TEST(Arithmetic, ScalesIntegersExactly) {
  // A failed ASSERT ends testScaled() for one operation only, and the next ones still run.
  for (const auto& operation : k8u) testScaled(operation);
  for (const auto& operation : k16u) testScaled(operation);
}

TEST(Arithmetic, ReadsNoSourceThatDoesNotMatter) {
  const Guarded<uint8_t> source(1, 1, Edge::left);
  // Both pixels of the row lie before the single byte that was allocated.
  uint8_t* const unreadable = source.data - 2;
  uint8_t results[2];
  // At scale -8 even the least sum, 0 + 1, becomes 256 and saturates, so both results are 255
  // whatever the source holds. Below, a factor of 0 settles them in the same way.
  EXPECT_EQ(zepiAddC_8u_C1RSfs(unreadable, 0, 1, results, 0, {2, 1}, -8), zepStsNoErr);
  EXPECT_EQ(results[0] + results[1], 510);
  EXPECT_EQ(zepiMulC_8u_C1RSfs(unreadable, 0, 0, results, 0, {2, 1}, -3), zepStsNoErr);
  EXPECT_EQ(results[0] + results[1], 0);
}

// Every product of the highest numbers, whose sums with a half no longer fit 32 bits.
TEST(Arithmetic, RoundsTheLargestProducts) {
  for (int scaleFactor : {17, 18, 31, 32})
    for (int a : {65535, 65534, 46341, 46340, 32768}) {
      const uint16_t first[1] = {uint16_t(a)};
      for (int b : {65535, 65534, 46341, 46340, 32768}) {
        // Set anew for each pair, since the call writes its result here.
        uint16_t second[1] = {uint16_t(b)};
        EXPECT_EQ(zepiMul_16u_C1IRSfs(first, 2, second, 2, {1, 1}, scaleFactor), 0);
        EXPECT_EQ(second[0], scaled<uint16_t>(std::int64_t{a} * b, scaleFactor)) << a << " * " << b;
      }
    }
}

// The floating-point forms of an operation.
struct FloatOperation {
  float (*exact)(float first, float second);
  ZepStatus (*images)(const float*, int, const float*, int, float*, int, ZepRoiSize);
  ZepStatus (*inPlace)(const float*, int, float*, int, ZepRoiSize);
  ZepStatus (*constant)(const float*, int, float, float*, int, ZepRoiSize);
  ZepStatus (*constantInPlace)(float, float*, int, ZepRoiSize);
};
const FloatOperation k32f[] = {
    {[](float a, float b) { return a + b; }, zepiAdd_32f_C1R, zepiAdd_32f_C1IR, zepiAddC_32f_C1R,
     zepiAddC_32f_C1IR},
    {[](float a, float b) { return b - a; }, zepiSub_32f_C1R, zepiSub_32f_C1IR, zepiSubC_32f_C1R,
     zepiSubC_32f_C1IR},
    {[](float a, float b) { return a * b; }, zepiMul_32f_C1R, zepiMul_32f_C1IR, zepiMulC_32f_C1R,
     zepiMulC_32f_C1IR},
};

TEST(Arithmetic, CalculatesWithFloats) {
  Numbers numbers;
  // A reference is needed, because the failure message finds the index from the address within
  // k32f.
  for (const FloatOperation& operation : k32f)
    for (int width : {1, 3, 4, 15, 16, 17, 40, 100}) {
      Picture<float> first(width, 2, 1), second(width, 2), result(width, 2, 2);
      first.draw(numbers);
      second.draw(numbers);
      // Reads result as it is now, so it has to be called after an operation and before result is
      // filled again. A failed ASSERT leaves only this lambda.
      const auto expect = [&](auto firstAt) {
        for (int y = 0; y < 2; ++y)
          for (int x = 0; x < width; ++x)
            ASSERT_TRUE(same(result.get(x, y), operation.exact(firstAt(x, y), second.get(x, y))))
                << "operation " << &operation - k32f << ", pixel " << x << " of " << width;
      };
      const auto firstAt = [&](int x, int y) { return first.get(x, y); };
      operation.images(first.data(), first.step, second.data(), second.step, result.data(), result.step,
                       result.size);
      expect(firstAt);
      result.draw([&](int x, int y) { return second.get(x, y); });
      operation.inPlace(first.data(), first.step, result.data(), result.step, result.size);
      expect(firstAt);
      for (float value : {0.f, 1.f, -2.5f}) {  // no constant is a shortcut: -0 + 0 is 0, inf * 0 is no number
        operation.constant(second.data(), second.step, value, result.data(), result.step, result.size);
        expect([=](int, int) { return value; });
        result.draw([&](int x, int y) { return second.get(x, y); });
        operation.constantInPlace(value, result.data(), result.step, result.size);
        expect([=](int, int) { return value; });
      }
    }
}

TEST(Arithmetic, ChecksItsArgumentsInOrder) {
  uint8_t a[4] = {10, 20, 30, 40}, b[4] = {1, 2, 3, 4};
  // The width is 0 in this call and the next, but the null pointer is reported first.
  EXPECT_EQ(zepiAdd_8u_C1RSfs(nullptr, 1, a, 1, b, 1, {0, 1}, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepiAdd_8u_C1RSfs(a, 1, a, 1, b, 1, {0, 1}, 0), zepStsSizeErr);
  // From the last byte, step -1 reads 40, 30, 20 and 10, and each gets 1 added.
  EXPECT_EQ(zepiAddC_8u_C1RSfs(a + 3, -1, 1, b, 1, {1, 4}, 0), zepStsNoErr);  // upward
  EXPECT_EQ(b[0], 41);
  EXPECT_EQ(b[3], 11);

  uint16_t c[2] = {0xF0F0, 1};
  // The negative step is reported before the empty width. Had a refused call changed c, the values
  // checked at the end would differ.
  EXPECT_EQ(zepiXorC_16u_C1R(c, -1, 1, c, 2, {0, 1}), zepStsStepErr);
  EXPECT_EQ(zepiXorC_16u_C1R(c, 4, 1, c, 4, {0, 1}), zepStsSizeErr);
  EXPECT_EQ(zepiXorC_16u_C1R(c, 4, 0xFFFF, c, 4, {2, 1}), zepStsNoErr);
  EXPECT_EQ(c[0], 0x0F0F);
  EXPECT_EQ(c[1], 0xFFFE);
}

}  // namespace
