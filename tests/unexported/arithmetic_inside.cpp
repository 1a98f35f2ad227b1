// Squares, quotients and roots of rows: integers against exact ones, the others against known results.
#include "unexported/image/quotients_and_roots.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "support/pictures.h"
#include "unexported/image/channels.h"
#include "unexported/signal/constants.h"

namespace zep::ZEP_VARIANT {
namespace {

// Drives the row functions for squares, quotients, roots, table look-ups and bit operations,
// mostly directly and not through exported functions. Integer squares and quotients of random rows
// are compared with exactly, which computes in 128 bits; roots, complex numbers and floating-point
// rows have their expected values written out. Operations that can meet a zero divisor or a
// negative number report it through a bool captured by the lambda, which the tests check along
// with the results. The bit tests compare whole pictures, gaps between the rows included.
template <class T>
std::vector<T> anyNumbers(int n) {
  // Static, so each element type goes on with its own generator from call to call, and two rows
  // drawn one after the other, such as dividends and divisors, aren't the start of one sequence
  // twice.
  static Numbers numbers;
  std::vector<T> result(n);
  for (T& x : result) x = numbers.any<T>();
  return result;
}

// a / b / 2^scaleFactor, to the nearest integer, ties to even, saturated; by zero, the limit on a's side.
template <class D>
D exactly(s64 a, s64 b, int scaleFactor) {
  constexpr s64 kLeast = std::numeric_limits<D>::min(), kGreatest = std::numeric_limits<D>::max();
  // Comes before the test for a zero divisor, so 0 / 0 is 0 and not a limit.
  if (a == 0) return 0;
  if (b == 0) return D(a < 0 ? kLeast : kGreatest);
  // With the sign moved to a, the rounding below has to deal with a positive divisor only.
  if (b < 0) a = -a, b = -b;
  // Shifts stop at 90 to stay within 128 bits: the numbers here are at most about 2^32, which
  // makes 2^122. Further shifting changes nothing, as a nonzero a is already far beyond the
  // limits, and a divisor shifted this far already gives 0.
  const __int128 above = __int128{a} << (scaleFactor < 0 ? std::min(-scaleFactor, 90) : 0);
  const __int128 below = __int128{b} << (scaleFactor > 0 ? std::min(scaleFactor, 90) : 0);
  // Division in C++ cuts towards zero, so a negative remainder means one less: -7 / 2 gives -3
  // with remainder -1, and the floor is -4.
  __int128 floor = above / below - (above % below < 0);
  const __int128 twiceTheRest = 2 * (above - floor * below);
  // Rounds up above the half, and at the half only from an odd floor: 5 / 2 stays 2, 7 / 2 becomes
  // 4, and -7 / 2 stays -4.
  floor += twiceTheRest > below || (twiceTheRest == below && floor % 2 != 0);
  // Clamped while still in 128 bits, since narrowing first could bring a large value back into the
  // range of D.
  return D(floor < kLeast ? kLeast : floor > kGreatest ? kGreatest : s64(floor));
}

// Includes the neighbours of 16 and 32 bits, where shifts by the width of a type go wrong, and
// -400 and 2000, far beyond any width.
const int kScaleFactors[] = {-400, -16, -15, -7, -1, 0, 1, 2, 3, 4, 9, 15, 16, 17, 31, 32, 33, 2000};

template <class T>
void testSquares() {
  for (const int scaleFactor : kScaleFactors) {
    // 77 is odd, so a row is no whole number of vectors of 2, 4, 8 or more lanes, and the rest at
    // its end is tested too.
    const auto x = anyNumbers<T>(77);
    std::vector<T> squares(x.size());
    calculateScaledRow(
        squares.data(), x.size(), scaleFactor, [](auto x) { return x * x; }, x.data());
    // Widened before multiplying: 65535 * 65535 is 4294836225, too much for the int that u16 is
    // promoted to.
    for (std::size_t i = 0; i < x.size(); ++i)
      ASSERT_EQ(squares[i], exactly<T>(s64{x[i]} * x[i], 1, scaleFactor))
          << x[i] << " at scale " << scaleFactor;
  }
}

TEST(Squares, OfIntegersAreExact) {
  testSquares<u8>();
  testSquares<u16>();
  testSquares<s16>();
}

// D is the type of the results, T of the dividends and S of the divisors.
template <class D, class T, class S>
void testQuotients() {
  for (const int scaleFactor : kScaleFactors) {
    const auto x = anyNumbers<T>(77);
    const auto by = anyNumbers<S>(77);
    std::vector<D> quotients(x.size());
    // Fresh for each scale factor, as divide is expected to report only the zeros of this row.
    bool metZero = false;
    const auto f = [&](auto x, auto by) { return divide(x, by, metZero); };
    calculateScaledRow(quotients.data(), x.size(), scaleFactor, f, x.data(), by.data());
    for (std::size_t i = 0; i < x.size(); ++i)
      ASSERT_EQ(quotients[i], exactly<D>(x[i], by[i], scaleFactor))
          << +x[i] << " / " << +by[i] << " at scale " << scaleFactor;
    // Must hold in both directions: a zero divisor is reported even under a zero dividend, and
    // nothing that isn't in the row, such as unused lanes at its end, may count.
    EXPECT_EQ(metZero, std::ranges::count(by, 0) > 0);
  }
}

TEST(Quotients, OfIntegersAreExact) {
  testQuotients<u8, u8, u8>();
  testQuotients<u16, u16, u16>();
  testQuotients<s16, s16, s16>();
  // Includes the one quotient that leaves the type at scale 0: the least s32 divided by -1 is
  // 2^31, which saturates to 2^31 - 1.
  testQuotients<s32, s32, s32>();
  testQuotients<s16, s32, s16>();
}

// By a constant, floats are multiplied with its reciprocal: 75 / 30 rounds up then.
TEST(Quotients, WithAConstant) {
  // 75 / 30 is exactly 2.5 and would go to the even 2. The nearest float to 1 / 30 lies slightly
  // above it, so the product lands just above 2.5 and becomes 3.
  const float reciprocal = factorOf(0) / 30;
  const auto rounded =
      roundTo<u8, Round::toNearest, NanBecomes::zero>(convert<float>(Vec<u8, 16>(75)) * reciprocal);
  EXPECT_EQ(firstLane(rounded), 3);

  bool metZero = false;
  const u16 divisors[] = {2, 1, 0, 3};
  std::vector<u16> quotients(4);
  // The constant takes the type of by, whatever the row function passes. 50001 / 2 is 25000.5 and
  // goes to the even 25000, the zero gives the limit 65535, and 50001 / 3 is exactly 16667.
  const auto divideConstant = [&](auto by) { return divide(decltype(by)(50001), by, metZero); };
  calculateScaledRow(quotients.data(), 4, 0, divideConstant, divisors);
  EXPECT_EQ(quotients, (std::vector<u16>{25000, 50001, 65535, 16667}));
  EXPECT_TRUE(metZero);
}

// ---- Rows of six floating-point numbers, which may be three complex ones

template <class C, class D, class F, class... T>
void expectRow(const std::vector<D>& expected, F f, const std::vector<T>&... sources) {
  // The size counts single numbers, so three complex values make a row of 6. C is handed to
  // calculateRow as the type to calculate in, and may be wider than the data.
  std::vector<D> results(expected.size());
  calculateRow<C>(results.data(), results.size(), f, sources.data()...);
  for (std::size_t i = 0; i < results.size(); ++i)
    EXPECT_TRUE(same(results[i], expected[i])) << i << ": " << results[i];
}
using Doubles = std::vector<double>;
using Floats = std::vector<float>;

TEST(Squares, OfFloatingPointNumbers) {
  // 2^512 squared is 2^1024, just beyond the largest double, while 2^511 still fits; 1e-300
  // squared is too small for any double and gives 0.
  expectRow<double>(
      Doubles{9, INFINITY, 0, 0x1p1022, NAN, 0}, [](auto x) { return x * x; },
      Doubles{-3, 0x1p512, -0.0, 0x1p511, NAN, 1e-300});
  const auto square = [](auto z) { return squareComplex(z); };
  // (3 + 4i)^2 is 9 - 16 + 24i, so -7 and 24; (1 + i)^2 is 2i, and i^2 is -1.
  expectRow<double>(Doubles{-7, 24, 0, 2, -1, 0}, square, Doubles{3, 4, 1, 1, 0, 1});
  // Rounded as floats, so that the variants differ.
  expectRow<float>(Floats{kVariant == 1 ? 519.17212f : 519.171875f, -10162.736f, 0, 2, -1, 0}, square,
                   Floats{-73.12715f, 69.48675f, 1, 1, 0, 1});
}

TEST(Quotients, OfFloatingPointNumbers) {
  bool metZero = false;
  const auto quotient = [&](auto x, auto by) { return divide(x, by, metZero); };
  expectRow<double>(Doubles{1. / 3, 2, -5e99, 0, INFINITY, NAN}, quotient, Doubles{1, 6, 5, 0, INFINITY, NAN},
                    Doubles{3, 3, -1e-99, 1, 7, 1});
  EXPECT_FALSE(metZero);
  // The sign comes from the dividend alone: 5 / -0.0 is expected to be +infinity, where IEEE
  // division gives -infinity. Zero and NaN divided by zero give NaN.
  expectRow<double>(Doubles{INFINITY, -INFINITY, NAN, INFINITY, NAN, 1}, quotient,
                    Doubles{5, -5, 0, 5, NAN, 1}, Doubles{0, 0, 0, -0.0, 0, 1});
  EXPECT_TRUE(metZero);
}

template <class T>
void testComplexQuotients() {
  bool metZero = false;
  const auto quotient = [&](auto x, auto by) { return divideComplex(x, by, metZero); };
  using Row = std::vector<T>;
  // (-7 + 24i) / (3 + 4i) is (75 + 100i) / 25, so 3 + 4i; 1 / i is -i.
  expectRow<double>(Row{3, 4, 0, -1, 0.5, 0}, quotient, Row{-7, 24, 1, 0, 1, 1}, Row{3, 4, 0, 1, 2, 2});
  EXPECT_FALSE(metZero);
  // A divisor counts as zero when both parts are, whatever their signs. Both parts of that
  // quotient become NaN, and the pair beside it stays correct.
  expectRow<double>(Row{NAN, NAN, 1, 0}, quotient, Row{1, 2, 3, 4}, Row{0, -0.0, 3, 4});
  EXPECT_TRUE(metZero);
}

TEST(Quotients, OfComplexNumbers) {
  testComplexQuotients<float>();
  testComplexQuotients<double>();
}

TEST(Roots, OfFloatingPointNumbers) {
  bool metNegative = false;
  const auto f = [&](auto x) { return root(x, metNegative); };
  // Neither -0.0 nor NaN counts as negative. 2^-1060 is a subnormal double, whose root 2^-530 must
  // still be exact.
  expectRow<double>(Doubles{3, -0.0, INFINITY, 0x1p-530, NAN}, f, Doubles{9, -0.0, INFINITY, 0x1p-1060, NAN});
  EXPECT_FALSE(metNegative);
  expectRow<double>(Doubles{NAN, 2}, f, Doubles{-1, 4});
  EXPECT_TRUE(metNegative);

  const auto complex = [](auto z) { return rootOfComplex(z); };
  // The root with a real part of at least 0 is expected: 3i for -9, and 2 - 2i for -8i.
  expectRow<double>(Doubles{0, 3, 2, -2, 0, 0}, complex, Doubles{-9, 0, 0, -8, 0, 0});
  expectRow<double>(Floats{3, 4, 4, -3, 3, 0}, complex, Floats{-7, 24, 7, -24, 9, -0.0f});
  // 24 * 2^122 is a float, but its square isn't. Calculated in double it doesn't overflow, and the
  // root is (3 + 4i) * 2^61.
  expectRow<double>(Floats{0x3p61f, 0x4p61f}, complex, Floats{-0x7p122f, 0x18p122f});
}

// ---- Integers with a scale factor

template <class D, class S>
void expectRoots(const std::vector<S>& numbers, int scaleFactor, const std::vector<D>& expected) {
  bool metNegative = false;
  std::vector<D> results(numbers.size());
  const auto f = [&](auto x) { return root(x, metNegative); };
  calculateScaledRow(results.data(), results.size(), scaleFactor, f, numbers.data());
  EXPECT_EQ(results, expected) << "at scale " << scaleFactor;
  // Negative numbers give 0 and must be reported; a row without any must leave the flag alone.
  EXPECT_EQ(metNegative, std::ranges::min(numbers) < 0);
}

TEST(Roots, OfIntegersAreRounded) {
  expectRoots<s16, s16>({0, 2, 3, 32767}, 0, {0, 1, 2, 181});
  expectRoots<s16, s16>({-5, 9}, 0, {0, 3});
  // The roots are halved before rounding: 2, 3, 5 and 7 become 1, 1.5, 2.5 and 3.5, which round to
  // 1, 2, 2 and 4.
  expectRoots<s16, s16>({4, 9, 25, 49}, 1, {1, 2, 2, 4});  // ties go to even numbers
  expectRoots<s16, s16>({1, 32767}, -8, {256, 32767});
  expectRoots<u16, u16>({0, 1, 65535}, 0, {0, 1, 256});
  expectRoots<u16, u16>({0, 1}, -16, {0, 65535});
  // The root is 255.998, and over 512 just below a half, so 0. Rounding the root to 256 first
  // would give exactly a half.
  expectRoots<u16, u16>({65535}, 9, {0});
  expectRoots<s16, s32>({INT32_MAX, 100}, 0, {32767, 10});
  // The root is about 46340.95 and must be halved before it is limited to 32767: that gives 23170,
  // and not 16384.
  expectRoots<s16, s32>({INT32_MAX}, 1, {23170});
}

// The order and adjacency of the parts matter: expectPair hands the address of re to the row
// function as a row of two numbers.
struct Pair {
  s16 re, im;
};
template <class F, class... P>
void expectPair(Pair expected, int scaleFactor, F f, P... sources) {
  Pair result;
  calculateScaledRow(&result.re, 2, scaleFactor, f, &sources.re...);
  EXPECT_EQ(result.re, expected.re) << "at scale " << scaleFactor;
  EXPECT_EQ(result.im, expected.im) << "at scale " << scaleFactor;
}

TEST(ComplexIntegers, AreRoundedPartByPart) {
  const auto square = [](auto z) { return squareComplex(z); };
  // The square is -7 + 24i. At scale 1 the half -3.5 goes to the even -4. For -32768 in both parts
  // the real part cancels out, and the imaginary one, 2^31, is limited.
  expectPair({-7, 24}, 0, square, Pair{3, 4});
  expectPair({-4, 12}, 1, square, Pair{3, 4});
  expectPair({0, 32767}, 0, square, Pair{-32768, -32768});
  expectPair({32767, 0}, -20, square, Pair{1, 0});

  bool metZero = false;
  const auto quotient = [&](auto x, auto by) { return divideComplex(x, by, metZero); };
  // A scale factor of -1 doubles the quotient 3 + 4i. In the next call the quotient is 32768, one
  // too many for s16.
  expectPair({6, 8}, -1, quotient, Pair{-7, 24}, Pair{3, 4});
  expectPair({32767, 0}, 0, quotient, Pair{-32768, -32768}, Pair{-1, -1});
  EXPECT_FALSE(metZero);
  // Integers have no NaN, so both parts become 0 here, unlike in the floating-point rows.
  expectPair({0, 0}, 0, quotient, Pair{5, 6}, Pair{0, 0});
  EXPECT_TRUE(metZero);

  const auto root = [](auto z) { return rootOfComplex(z); };
  expectPair({0, 2}, 0, root, Pair{-4, 0});
  expectPair({2, -2}, 0, root, Pair{0, -8});
  expectPair({6, 8}, -1, root, Pair{-7, 24});
}

TEST(Bytes, AreLookedUp) {
  u8 table[256];
  // The reversed table makes an entry differ from its index: 7 gives 248.
  for (int i = 0; i < 256; ++i) table[i] = u8(255 - i);
  const u8 src[] = {0, 255, 7};
  u8 dst[3];
  lookUpRow(dst, 3, table, src);
  EXPECT_EQ(std::vector(dst, dst + 3), (std::vector<u8>{255, 0, 248}));
}

// ---- Bits, channel by channel

template <class F>
void testBits(F f) {
  // 21 pixels of four channels are 84 numbers, which are also 28 pixels of three. A new width must
  // stay divisible by 3, or the three-channel call leaves the end of the row undone.
  constexpr int kWidth = 21;
  const u16 constants[] = {0x0FF0, 0xFFFF, 0, 0x1234};
  Numbers numbers;
  // The last two start 2 bytes further on than the sources, and must be made alike, since ==
  // compares all their memory. The default gap of 5 makes the step 173 bytes, so the second row
  // begins at an address of other parity than the first.
  Picture<u16> x(4 * kWidth, 2), y(4 * kWidth, 2), result(4 * kWidth, 2, 2), expected(4 * kWidth, 2, 2);
  const Image<const u16> from{x.draw(numbers).data(), x.step};
  const Image<u16> to{result.data(), result.step};
  y.draw(numbers);
  // value computes the expected number at column i of row j, counted in channels and not in
  // pixels.
  const auto expect = [&](const char* what, auto value) {
    expected.draw(value);
    EXPECT_TRUE(result == expected) << what;
  };
  mapChannels({4 * kWidth / 3, 2}, f, to, from, Cycle<u16, 3>(constants));
  expect("three channels", [&](int i, int j) { return u16(f(x.get(i, j), constants[i % 3])); });
  mapChannels({kWidth, 2}, f, to, from, Cycle<u16, 4>(constants));
  expect("four channels", [&](int i, int j) { return u16(f(x.get(i, j), constants[i % 4])); });

  // New random content, so that a fourth channel that was overwritten shows; before keeps it for
  // both comparisons below, as neither call may change it.
  result.draw(numbers);
  const Picture<u16> before = result;
  mapThreeOfFour({kWidth, 2}, f, to, from, Cycle<u16, 4>(constants));
  expect("three of four channels",
         [&](int i, int j) { return i % 4 == 3 ? before.get(i, j) : u16(f(x.get(i, j), constants[i % 4])); });

  // Two images: a pixel is one number, whose upper 16 bits stay.
  constexpr s64 kFourth = s64(0xFFFF) << 48;
  // Views four u16 as one s64 and keeps the step, which is in bytes. In little-endian order the
  // fourth channel is the upper 16 bits.
  const auto asPixels = [](auto& picture) {
    return Image<s64>{reinterpret_cast<s64*>(picture.data()), picture.step};
  };
  // The result is a source as well, which is where the old fourth channel comes from.
  mapImage(
      {kWidth, 2}, [=](auto old, auto a, auto b) { return (old & kFourth) | (f(a, b) & ~kFourth); },
      asPixels(result), asPixels(result), asPixels(x), asPixels(y));
  expect("three of four channels of two images",
         [&](int i, int j) { return i % 4 == 3 ? before.get(i, j) : u16(f(x.get(i, j), y.get(i, j))); });
}

TEST(Bits, AreCombinedChannelByChannel) {
  testBits([](auto a, auto b) { return a & b; });
  testBits([](auto a, auto b) { return a | b; });
  testBits([](auto a, auto b) { return a ^ b; });
}

TEST(Signals, AreScaledByConstants) {
  // A NaN with a payload, so that a copy can be told from a calculated NaN.
  const float payload = __builtin_nanf("5");
  const float signal[] = {5, -INFINITY, payload};
  float result[3];
  EXPECT_EQ(zepsDivC_32f(signal, 3, result, 3), zepStsNoErr);
  // 1 / 3 rounds up as a float, and 5 times that rounds to this value, one unit in the last place
  // above 5 / 3 rounded directly.
  EXPECT_EQ(result[0], 0x1.aaaaacp0f);  // the reciprocal is rounded first
  EXPECT_EQ(zepsDivC_32f(signal, 1, result, 3), zepStsNoErr);
  // Divided by one, the numbers must come through bit for bit, the payload of the NaN included.
  EXPECT_EQ(std::memcmp(result, signal, sizeof(signal)), 0);
  // A zero factor is expected to clear the signal, infinity and NaN included, where IEEE
  // multiplication would give NaN for both.
  EXPECT_EQ(zepsMulC_32f(signal, -0.0f, result, 3), zepStsNoErr);
  for (const float x : result) EXPECT_TRUE(same(x, 0.f));
  EXPECT_EQ(zepsDivC_32f(signal, -0.0f, result, 3), zepStsDivByZeroErr);
  // Together with the next call this shows the order of the checks: null pointers, then the
  // length, then the divisor.
  EXPECT_EQ(zepsDivC_32f(signal, 0, result, 0), zepStsSizeErr);
  EXPECT_EQ(zepsDivC_32f(signal, 0, nullptr, 0), zepStsNullPtrErr);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
