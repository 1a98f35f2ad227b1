// Packings of real spectra that no export has.
#include "unexported/transforms/packed_spectra.h"

#include <gtest/gtest.h>

#include "support/numbers.h"
#include "support/spectrum.h"

namespace zep::ZEP_VARIANT {
namespace {

TEST(PackedSpectra, GoAndComeBack) {
  Numbers numbers;
  for (const int n : {1, 2, 3, 4, 5, 8, 15, 30}) {
    // Replaces n numbers by the n / 2 + 1 points of half the spectrum. That takes up to n + 2
    // numbers, as the room has: 10 for n = 8. The spectrum is computed from a copy, so writing
    // over x is harmless.
    const auto forward = [n](double* x) {
      const std::vector<Point> spectrum = spectrumOf(std::vector<double>(x, x + n));
      for (int k = 0; 2 * k <= n; ++k) x[2 * k] = spectrum[k].real(), x[2 * k + 1] = spectrum[k].imag();
    };
    std::vector<double> samples(n), room(n + 2);
    for (double& x : samples) x = numbers.below(100);
    for (const Packing packing : {Packing::ccs, Packing::nyqLast, Packing::dcNyq}) {
      std::vector<double> x = samples;
      // Only ccs stores the imaginary parts that are zero, so it needs 6 numbers for n = 5 and 10
      // for n = 8. The others fit into n.
      x.resize(packing == Packing::ccs ? n / 2 * 2 + 2 : n);
      toPacked(x.data(), x.data(), n, packing, 1., room.data(), forward);
      // The way back is given the same forward transform, and 1 / n undoes the growth of the
      // unscaled round trip.
      fromPacked(x.data(), x.data(), n, packing, 1. / n, room.data(), forward);
      for (int i = 0; i < n; ++i) EXPECT_NEAR(x[i], samples[i], 1e-12) << n << ' ' << int(packing);
    }
  }
}

// The parts of X(k) are 10k + 1 and 10k + 2.
TEST(PackedSpectra, HaveTheirOrders) {
  const auto packed = [](int n, Packing packing) {
    std::vector<float> x(n), room(n + 2), spectrum(n);
    toPacked(x.data(), spectrum.data(), n, packing, 1.f, room.data(), [n](float* y) {
      for (int k = 0; 2 * k <= n; ++k) y[2 * k] = float(10 * k + 1), y[2 * k + 1] = float(10 * k + 2);
    });
    return spectrum;
  };
  // For n = 4 the points X(0) and X(2) are real, so their second parts, 2 and 22, are dropped.
  // Only the place of 21 differs between the two packings.
  EXPECT_EQ(packed(4, Packing::nyqLast), (std::vector<float>{1, 11, 12, 21}));
  EXPECT_EQ(packed(4, Packing::dcNyq), (std::vector<float>{1, 21, 11, 12}));
  // An odd length has no real point at the end, so X(2) keeps both parts and the two orders agree.
  EXPECT_EQ(packed(5, Packing::nyqLast), (std::vector<float>{1, 11, 12, 21, 22}));
  EXPECT_EQ(packed(5, Packing::dcNyq), (std::vector<float>{1, 11, 12, 21, 22}));
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
