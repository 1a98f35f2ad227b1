// What no export of the signal families reaches.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "support/numbers.h"
#include "unexported/signal/spectrum.h"
#include "unexported/signal/statistics.h"
#include "unexported/signal/threshold.h"

namespace zep::ZEP_VARIANT {
namespace {

TEST(UnexportedSignals, MirrorSpectraOfIntegers) {
  for (int n = 1; n <= 40; ++n) {
    std::vector<s16> numbers, expected, result(2 * n);
    for (int i = 0; i < n; ++i)
      numbers.insert(numbers.end(), {s16(i * 3001), s16(i % 3 ? i * 5003 : -32768)});
    // Expected are the complex numbers in reverse order, each conjugated; -32768 becomes 32767, as
    // 32768 has no place in 16 bits.
    for (int i = n; i-- > 0;)
      expected.insert(expected.end(), {numbers[2 * i], s16(i % 3 ? -numbers[2 * i + 1] : 32767)});
    conjugateBackward(reinterpret_cast<const s32*>(numbers.data()), reinterpret_cast<s32*>(result.data()), n);
    ASSERT_EQ(result, expected) << n;
  }
}

// ---- Thresholds by size

template <Beyond kBeyond, class T>
std::vector<T> limited(std::vector<T> row, T level) {
  mapRow<>(row.data(), std::ptrdiff_t(row.size()),
           [&](auto at) { return limitSize<kBeyond>(at(row.data()), level); });
  return row;
}

template <class T>
void testSizes() {
  constexpr auto kAbove = Beyond::above, kBelow = Beyond::below;
  // The lowest integer is among them because its size does not fit its own type: s16 has -32768
  // but no 32768.
  const std::vector<T> row = {
      0, 1, -1, 4, -4, 5, -5, 6, -6, std::numeric_limits<T>::max(), std::numeric_limits<T>::lowest()};
  EXPECT_EQ(limited<kAbove>(row, T(5)), (std::vector<T>{0, 1, -1, 4, -4, 5, -5, 5, -5, 5, -5}));
  // Small numbers move away from zero to the level and keep their sign, and 0 counts as positive.
  EXPECT_EQ(limited<kBelow>(row, T(5)), (std::vector<T>{5, 5, -5, 5, -5, 5, -5, 6, -6, row[9], row[10]}));
  EXPECT_EQ(limited<kAbove>(row, T(0)), std::vector<T>(row.size()));
  EXPECT_EQ(limited<kBelow>(row, T(0)), row);
}

TEST(UnexportedSignals, LimitSizes) {
  testSizes<s16>();
  testSizes<s32>();
  testSizes<float>();
  testSizes<double>();
  const std::vector<float> special = {-0.0f, NAN, -3};
  // Below the level, the sign of -0 is kept and a NaN becomes the positive level; with level 0 as
  // upper bound, all three become 0.
  const auto least = limited<Beyond::below>(special, 2.0f), none = limited<Beyond::above>(special, 0.0f);
  EXPECT_EQ(least, (std::vector<float>{-2, 2, -3}));
  for (const float x : none) EXPECT_TRUE(same(x, 0.0f));
}

// f of each number.
template <class T, class F>
void expectEach(std::vector<ComplexNumber<T>> numbers, std::vector<ComplexNumber<T>> expected, F f) {
  const double error = std::is_integral_v<T> ? 0 : 1e-6;
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    const ComplexNumber<T> x = f(numbers[i]);
    EXPECT_NEAR(x.re, expected[i].re, error) << i;
    EXPECT_NEAR(x.im, expected[i].im, error) << i;
  }
}

template <class T>
void testComplex() {
  const auto atMost = [](ComplexNumber<T> x) { return limit<Beyond::above>(x, T(5)); };
  const auto atLeast = [](ComplexNumber<T> x) { return limit<Beyond::below>(x, T(5)); };
  const auto valueAbove = [](ComplexNumber<T> x) { return replace<Beyond::above>(x, T(5), {1, 2}); };
  const auto valueBelow = [](ComplexNumber<T> x) { return replace<Beyond::below>(x, T(5), {1, 2}); };
  // Sizes are absolute values: {6, 8} has 10 and is halved to keep its direction, while {3, 4} has
  // just 5 and stays, here and in each test below.
  expectEach<T>({{3, 4}, {6, 8}, {-6, 8}, {0, 7}}, {{3, 4}, {3, 4}, {-3, 4}, {0, 5}}, atMost);
  // Zero has no direction and is put on the real axis, at {5, 0}.
  expectEach<T>({{0, 0}, {1, 0}, {0, -2}, {3, 4}}, {{5, 0}, {5, 0}, {0, -5}, {3, 4}}, atLeast);
  expectEach<T>({{3, 4}, {-5, 1}}, {{3, 4}, {1, 2}}, valueAbove);
  expectEach<T>({{3, 4}, {-5, 1}, {4, 0}}, {{3, 4}, {-5, 1}, {1, 2}}, valueBelow);
}

TEST(UnexportedSignals, LimitComplexNumbers) {
  testComplex<s16>();
  testComplex<float>();
  testComplex<double>();
  const ComplexNumber<s16> greatest{-32768, -32768};  // its square has 32 bits
  // 32768^2 twice is 2^31, one more than an s32 holds; the size, about 46341, must still be found
  // to exceed 32767.
  expectEach<s16>({greatest, greatest}, {{1, 2}, {1, 2}}, [](auto x) {
    return replace<Beyond::above>(x, s16(32767), {1, 2});
  });
  // {1, 2} grows by 32767 / sqrt(5), which is about 14653.8, and both parts are rounded to
  // nearest: 14654 and 29308.
  expectEach<s16>({greatest, {1, 2}}, {greatest, {14654, 29308}},
                  [](auto x) { return limit<Beyond::below>(x, s16(32767)); });
  // The squares of these parts overflow a float, so the size 5e30 cannot be found by squaring them
  // in that type.
  expectEach<float>({{3e30f, 4e30f}}, {{3, 4}}, [](auto x) { return limit<Beyond::above>(x, 5.0f); });
}

// ---- Statistics

// At every place in a vector: numbers of which no sum rounds.
template <class T, class F>
void atEveryPlace(F test) {
  alignas(32) T memory[3000];
  // Rows start at eight distances from a 32-byte boundary. n starts at 2, since the deviation
  // divides by n - 1.
  for (int offset = 0; offset < 8; ++offset)
    for (int n : {2, 3, 4, 7, 8, 9, 15, 16, 17, 31, 40, 1023, 1026, 2500}) {
      T* const row = memory + offset;
      double sums[2] = {}, squares = 0;
      for (int i = 0; i < n; ++i) {
        row[i] = T(i * i % 23 - 5);
        // Even and odd places are summed apart: they are real and imaginary parts for the complex
        // sums, and together give the plain sum.
        sums[i % 2] += row[i];
        squares += double(row[i]) * row[i];
      }
      const double mean = (sums[0] + sums[1]) / n;
      test(row, n, sums, Sample{mean, std::sqrt((squares - mean * mean * n) / (n - 1))});
    }
}

void expectSums(Vec<double, 2> found, const double* sums) {
  double parts[2];
  store(parts, found);
  EXPECT_EQ(parts[0], sums[0]);
  EXPECT_EQ(parts[1], sums[1]);
}
void expectSample(Sample found, Sample expected) {
  EXPECT_DOUBLE_EQ(found.mean, expected.mean);
  EXPECT_NEAR(found.deviation, expected.deviation, 1e-12);
}

TEST(UnexportedSignals, DescribeSamples) {
  atEveryPlace<float>([](const float* row, int n, const double* sums, Sample expected) {
    expectSample(describeFast({row, n}), expected);
    if (n % 2) return;
    expectSums(sumComplexAccurately({row, n}), sums);
    expectSums(sumComplexFast({row, n}), sums);
  });
  atEveryPlace<double>([](const double* row, int n, const double* sums, Sample expected) {
    expectSample(describeDoubles({row, n}), expected);
    EXPECT_EQ(sumDoubles({row, n}), sums[0] + sums[1]);
    if (n % 2 == 0) expectSums(sumComplexDoubles({row, n}), sums);
  });
  atEveryPlace<s16>([](const s16* row, int n, const double* sums, Sample expected) {
    expectSample(describeIntegers(row, n), expected);
    for (int part = 0; part < 2; ++part)
      EXPECT_EQ(sumIntegers(row + part, (n + 1 - part) / 2, 2).value, sums[part]);
  });
}

TEST(UnexportedSignals, ScaleIntegers) {
  struct Case {
    double x;
    int scaleFactor;
    s32 result;
  };
  // The result is x / 2^scaleFactor, rounded to nearest with halves to even and limited to 32
  // bits: 5 / 2 gives 2, -7 / 2 gives -4, and 3 * 2^40 gives the greatest. A scale factor of
  // INT32_MIN, which has no negative in an int, must still saturate, and a NaN gives INT32_MIN.
  for (const Case& c : {Case{2.5, 0, 2},
                        {5, 1, 2},
                        {-7, 1, -4},
                        {3, -2, 12},
                        {3, -40, INT32_MAX},
                        {-3, INT32_MIN, INT32_MIN},
                        {1e300, 2000, 0},
                        {1e300, 1000, 0},
                        {NAN, 0, INT32_MIN}})
    EXPECT_EQ(scaledInteger(c.x, c.scaleFactor), c.result) << c.x;
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
