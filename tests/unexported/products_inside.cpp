// Products and conjugates of complex numbers, and products of packed spectra.

// Unlike other tests, as the library is compiled: else nothing would fuse what must be rounded.
#pragma GCC optimize "tree-vectorize"

#include "unexported/transforms/products.h"

#include <gtest/gtest.h>

#include <complex>
#include <vector>

#include "support/numbers.h"
#include "support/pictures.h"
#include "unexported/signal/constants.h"
#include "unexported/signal/spectrum.h"

namespace zep::ZEP_VARIANT::dft {
namespace {

// Small integers, whose products are exact
template <class T>
std::vector<T> someNumbers(int n, int seed) {
  // Steps of 37 modulo 101 repeat only after 101 numbers, and all values lie from -50 to 50.
  // Either part of a complex product is then at most 5000 in size, which a float holds exactly.
  std::vector<T> x(n);
  for (int i = 0; i < n; ++i) x[i] = T((i * 37 + seed) % 101 - 50);
  return x;
}

// Lengths from 1 to 20 also meet whatever a vector loop leaves over at the end. One complex number
// beyond the n must keep its old value.
template <class T>
void testProducts() {
  for (int n = 1; n <= 20; ++n) {
    const std::vector<T> a = someNumbers<T>(2 * n + 2, 1), b = someNumbers<T>(2 * n + 2, 60);
    std::vector<T> products = a, inPlace = a, conjugates = a, zeros = a;
    EXPECT_EQ(multiply(a.data(), b.data(), products.data(), n), zepStsNoErr);
    EXPECT_EQ(multiply(b.data(), inPlace.data(), n), zepStsNoErr);
    EXPECT_EQ(conjugate(b.data(), conjugates.data(), n), zepStsNoErr);
    EXPECT_EQ(setZero(zeros.data(), n), zepStsNoErr);
    for (int i = 0; i <= n; ++i) {
      const auto at = [i](const std::vector<T>& x) { return std::complex<T>(x[2 * i], x[2 * i + 1]); };
      const bool isLast = i == n;  // which is not theirs
      EXPECT_EQ(at(products), isLast ? at(a) : at(a) * at(b)) << i << " of " << n;
      EXPECT_EQ(at(inPlace), at(products)) << i << " of " << n;
      EXPECT_EQ(at(conjugates), isLast ? at(a) : std::conj(at(b))) << i << " of " << n;
      EXPECT_EQ(at(zeros), isLast ? at(a) : 0) << i << " of " << n;
    }
  }
  // A null pointer is reported before a bad length: each of these calls has both.
  T x[4] = {1, 2, 3, 4}, *const none = nullptr;
  for (const ZepStatus status :
       {multiply(x, x, none, 0), multiply(none, x, 0), conjugate(x, none, 0), setZero(none, 0)})
    EXPECT_EQ(status, zepStsNullPtrErr);
  for (const ZepStatus status : {multiply(x, x, x, 0), multiply(x, x, -1), conjugate(x, x, 0), setZero(x, 0)})
    EXPECT_EQ(status, zepStsSizeErr);
}
TEST(ComplexVectors, AreMultiplied) { testProducts<float>(), testProducts<double>(); }

template <class T>
void testSigns() {
  // The NaN is made in T's own width, as conversion between float and double would move its
  // payload or lose it.
  const T payload = sizeof(T) == 4 ? T(__builtin_nanf("5")) : T(__builtin_nan("5"));
  T x[] = {payload, payload, T(-0.0), 0, -INFINITY, INFINITY};
  const T expected[] = {payload, -payload, T(-0.0), T(-0.0), -INFINITY, -INFINITY};
  EXPECT_EQ(conjugate(x, x, 3), zepStsNoErr);
  // Bytes are compared, since a NaN equals nothing and -0 equals 0, so that == could not see the
  // signs.
  EXPECT_EQ(std::memcmp(x, expected, sizeof(x)), 0);
}
TEST(Conjugates, DifferInOneSign) {
  testSigns<float>(), testSigns<double>();
  for (int n = 1; n <= 40; ++n) {
    std::vector<s16> numbers, expected;
    for (int i = 0; i < n; ++i) {
      const s16 re = s16(i * 3001), im = s16(i % 3 ? i * 5003 : -32768);
      // -32768 has no positive counterpart in 16 bits, so its conjugate must saturate to 32767
      // rather than wrap back.
      numbers.insert(numbers.end(), {re, im}),
          expected.insert(expected.end(), {re, s16(i % 3 ? -im : 32767)});
    }
    auto* const data = reinterpret_cast<s32*>(numbers.data());
    ZEP_VARIANT::conjugate(data, data, n);
    ASSERT_EQ(numbers, expected) << n;
  }
}

// (1 + 2^-12)^2 - 1 loses its last bit where both products are rounded.
TEST(ComplexVectors, RoundAsTheirVariantDoes) {
  // x * x is 1 + 2^-11 + 2^-24, half way between two floats, and rounds to the even one, 1 +
  // 2^-11; minus 1 that leaves 2^-11. Where the variants from 4 on fuse, one product stays
  // unrounded and 2^-24 survives: 0x1.0008p-11.
  const float x = 1 + 0x1p-12f, fused = kVariant >= 4 ? 0x1.0008p-11f : 0x1p-11f;
  for (const int n : {1, 3, 9}) {
    std::vector<float> a, products(2 * n + 1);
    for (int i = 0; i < n; ++i) a.insert(a.end(), {x, 1});
    multiply(a.data(), a.data(), products.data(), n);
    for (int i = 0; i < n; ++i) EXPECT_EQ(products[2 * i], fused) << i << " of " << n;
    a.insert(a.begin(), 1);
    multiplyPacked(a.data(), a.data(), products.data(), 2 * n + 1);
    // Packed products are expected to round both products in every variant, so this value does not
    // depend on kVariant.
    for (int i = 0; i < n; ++i) EXPECT_EQ(products[2 * i + 1], 0x1p-11f) << i << " of " << n;
  }
}

template <class T>
void testPackedProducts() {
  for (int n = 1; n <= 19; ++n) {
    const std::vector<T> a = someNumbers<T>(n, 1), b = someNumbers<T>(n, 60);
    std::vector<T> products(n + 1, 7), inPlace = a;
    EXPECT_EQ(multiplyPacked(a.data(), b.data(), products.data(), n), zepStsNoErr);
    EXPECT_EQ(multiplyPacked(inPlace.data(), b.data(), inPlace.data(), n), zepStsNoErr);
    for (int k = 0; 2 * k <= n; ++k) {
      const auto at = [=](const std::vector<T>& x) {
        const auto place = placeOf(k, n, Packing::dcNyq);
        // The numbers for k = 0 and, if n is even, for k = n / 2 are real and have no imaginary
        // part stored. For n = 6, k = 0 and 3 take one place each, k = 1 and 2 take two: six in
        // all.
        return std::complex<T>(x[place], k && 2 * k < n ? x[place + 1] : 0);
      };
      EXPECT_EQ(at(products), at(a) * at(b)) << k << " of " << n;
      EXPECT_EQ(at(inPlace), at(products)) << k << " of " << n;
    }
    EXPECT_EQ(products[n], 7);
  }
  T x[1] = {}, *const none = nullptr;
  EXPECT_EQ(multiplyPacked(none, x, x, 0), zepStsNullPtrErr);
  EXPECT_EQ(multiplyPacked(x, x, x, 0), zepStsSizeErr);
}
TEST(PackedSpectra, AreMultiplied) { testPackedProducts<float>(), testPackedProducts<double>(); }

TEST(PackedSpectra, OfImagesAreMultiplied) {
  const auto isReal = [](int i, int n) { return i == 0 || (n % 2 == 0 && i == n - 1); };
  for (int width = 1; width <= 12; ++width)
    for (int height = 1; height <= 6; ++height) {
      Picture<float> a(width, height, 0, 4), b(width, height, 4, 8), products = a, expected = a;
      a.draw([](int x, int y) { return float(7 * x - 11 * y + 5); });
      b.draw([](int x, int y) { return float(3 * x + 13 * y - 20); });
      expected.draw([&](int x, int y) {
        const bool inColumn = isReal(x, width);
        if (inColumn && isReal(y, height)) return a.get(x, y) * b.get(x, y);
        // In the first column, and the last of an even width, pairs run downwards; elsewhere they
        // run to the right. Place 0 being alone, real parts have odd places and imaginary parts
        // even ones.
        const bool isImaginary = (inColumn ? y : x) % 2 == 0;
        // Goes back to the real part of the pair. In width 5, place (4, 2) is imaginary and its
        // pair starts at (3, 2); in width 4, (3, 2) lies in the last column and its pair starts at
        // (3, 1).
        const int left = x - (isImaginary && !inColumn), top = y - (isImaginary && inColumn);
        const auto at = [=](const Picture<float>& p) {
          return std::complex(p.get(left, top), p.get(left + !inColumn, top + inColumn));
        };
        const auto z = at(a) * at(b);
        return isImaginary ? z.imag() : z.real();
      });
      const auto multiplyTo = [&](Picture<float>& dst) {
        return multiplyPacked(a.data(), a.step, b.data(), b.step, dst.data(), dst.step, a.size);
      };
      ASSERT_EQ(multiplyTo(products), zepStsNoErr);
      ASSERT_TRUE(products == expected) << width << " x " << height;
      // Comes last, as it overwrites a, a source of the products before.
      ASSERT_EQ(multiplyTo(a), zepStsNoErr);
      ASSERT_TRUE(a == expected) << width << " x " << height << " in place";
    }
  float x[1] = {};
  // Checks go from pointers to steps to size: the width is 0 in all three calls, and one step is 0
  // in the first two.
  EXPECT_EQ(multiplyPacked(x, 4, x, 0, nullptr, 4, {0, 1}), zepStsNullPtrErr);
  EXPECT_EQ(multiplyPacked(x, 4, x, 0, x, 4, {0, 1}), zepStsStepErr);
  EXPECT_EQ(multiplyPacked(x, 4, x, 4, x, 4, {0, 1}), zepStsSizeErr);
}

TEST(Doubles, AreScaledInPlace) {
  const double payload = __builtin_nan("5");
  for (const double factor : {1., -1., 0., -0., 3.})
    for (int n = 1; n <= 20; ++n) {
      std::vector<double> x(n + 1, 5);
      x[0] = payload;
      EXPECT_EQ(zepsMulC_64f_I(factor, x.data(), n), zepStsNoErr);
      // A factor of 0, of either sign, must fill with 0, as multiplying would keep the NaN. For
      // other factors the NaN stays.
      EXPECT_TRUE(same(x[0], factor ? payload : 0)) << factor;
      for (int i = 1; i < n; ++i) EXPECT_TRUE(same(x[i], factor ? 5 * factor : 0)) << factor << ' ' << i;
      EXPECT_EQ(x[n], 5);
    }
  double x = 1;
  EXPECT_EQ(zepsMulC_64f_I(1, nullptr, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepsMulC_64f_I(1, &x, 0), zepStsSizeErr);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT::dft
