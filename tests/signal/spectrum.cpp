// The second half of the spectrum of a real signal.
#include <gtest/gtest.h>

#include "support/pictures.h"
#include "zep.h"

namespace {

// T: the bits of the real or the imaginary part, some of them signalling NaNs.
template <class T, class Complex>
void testSpectrum(ZepStatus (*complete)(Complex*, int)) {
  constexpr T kSign = T(1) << (8 * sizeof(T) - 1);
  Numbers numbers;
  for (int len = 1; len <= 50; ++len) {
    const int offset = len % 9;
    Picture<T> spectrum(2 * len, 1, offset), expected(2 * len, 1, offset);
    spectrum.draw([&](int, int) { return numbers.any<T>() | numbers.any<T>() << 7 * sizeof(T); });
    expected.draw([&](int i, int) {
      const int k = i / 2, part = i % 2;
      return k <= len / 2 ? spectrum.get(i, 0) : spectrum.get(2 * (len - k) + part, 0) ^ (part ? kSign : 0);
    });
    ASSERT_EQ(complete(reinterpret_cast<Complex*>(spectrum.data()), len), zepStsNoErr);
    ASSERT_TRUE(spectrum == expected) << "length " << len;
  }
  Complex number{};
  EXPECT_EQ(complete(nullptr, 0), zepStsNullPtrErr);
  EXPECT_EQ(complete(&number, 0), zepStsSizeErr);
}

TEST(Spectrum, MirrorsItsFirstHalf) {
  testSpectrum<std::uint32_t>(zepsConjCcs_32fc_I);
  testSpectrum<std::uint64_t>(zepsConjCcs_64fc_I);
}

}  // namespace
