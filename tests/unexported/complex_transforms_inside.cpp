// Transforms of complex points that no export reaches.
#include "unexported/transforms/complex_dft.h"

#include <gtest/gtest.h>

#include <array>

#include "support/buffer.h"
#include "support/numbers.h"
#include "support/spectrum.h"
#include "unexported/transforms/phases.h"

namespace zep::ZEP_VARIANT::dft {
namespace {

constexpr int kForward = 1, kBack = 2, kBoth = 4, kNeither = 8;  // what divides by the number of points

// A transform in memory of exactly the sizes that were asked for. Both kinds have the same shape here.
template <class T>
struct Fft {
  explicit Fft(int order, int flag) : sizes(sizesOf(order, flag)), spec(sizes[0]), work(sizes[2]) {
    Buffer init(sizes[1]);
    EXPECT_EQ(initComplexFft(&record, order, flag, 0, spec.data(), init.data()), zepStsNoErr);
    int size = -1;
    EXPECT_EQ(getComplexFftBufferSize(record, &size), zepStsNoErr);
    EXPECT_TRUE(kComplexFft<T>.tellsEarly ? size <= sizes[2] : size == sizes[2]) << size;
  }
  template <bool kInverse>
  void run(const T* src, T* dst) {
    EXPECT_EQ(complexFft<kInverse>(src, dst, record, work.data()), zepStsNoErr);
  }

  const std::array<int, 3> sizes;
  Buffer spec, work;
  FftRecord<T>* record = nullptr;

 private:
  static std::array<int, 3> sizesOf(int order, int flag) {
    std::array<int, 3> sizes{};
    EXPECT_EQ(getComplexFftSize<T>(order, flag, &sizes[0], &sizes[1], &sizes[2]), zepStsNoErr);
    return sizes;
  }
};

template <class T>
struct Dft {
  Dft(int length, int flag) : sizes(sizesOf(length, flag)), spec(sizes[0]), work(sizes[2]) {
    Buffer init(sizes[1]);
    EXPECT_EQ(initComplexDft<T>(length, flag, spec.data(), init.data()), zepStsNoErr);
  }
  template <bool kInverse>
  void run(const T* src, T* dst) {
    EXPECT_EQ(complexDft<kInverse>(src, dst, spec.data(), work.data()), zepStsNoErr);
  }

 private:
  static std::array<int, 3> sizesOf(int length, int flag) {
    std::array<int, 3> sizes{};
    EXPECT_EQ(getComplexDftSize<T>(length, flag, &sizes[0], &sizes[1], &sizes[2]), zepStsNoErr);
    return sizes;
  }
  const std::array<int, 3> sizes;
  Buffer spec, work;
};

template <class T>
std::vector<std::complex<T>> somePoints(int n) {
  Numbers numbers;
  std::vector<std::complex<T>> points(n);
  for (auto& x : points) x = {T(numbers.below(2001) - 1000) / 1024, T(numbers.below(2001) - 1000) / 1024};
  return points;
}

// Against the definition, and back again; in place as elsewhere.
template <class T, class Transform>
void expectSpectrum(int n, int flag, Transform transform) {
  SCOPED_TRACE(testing::Message() << n << " points of " << sizeof(T) << " bytes, flag " << flag);
  std::vector<std::complex<T>> points = somePoints<T>(n), spectrum(n), back(n);
  const auto run = [&]<bool kInverse>(std::bool_constant<kInverse>, const auto& src, auto& dst) {
    transform.template run<kInverse>(reinterpret_cast<const T*>(src.data()),
                                     reinterpret_cast<T*>(dst.data()));
  };
  run(std::false_type{}, points, spectrum);
  run(std::true_type{}, spectrum, back);

  const double root = std::sqrt(n), limit = kSingle<T> ? 1.5e-6 : 3e-15;
  const double scale = flag == kForward ? 1. / n : flag == kBoth ? 1 / root : 1;
  const std::vector<Point> expected = spectrumOf(points);
  long double error = 0, errorBack = 0;
  for (int i = 0; i < n; ++i) {
    error = std::max(error, std::abs(Point(spectrum[i]) / Point(scale) - expected[i]));
    errorBack =
        std::max(errorBack, std::abs(Point(back[i]) / Point(flag == kNeither ? n : 1) - Point(points[i])));
  }
  EXPECT_LT(error, limit * root);
  EXPECT_LT(errorBack, limit);

  run(std::false_type{}, points, points);
  EXPECT_EQ(points, spectrum);
  run(std::true_type{}, points, points);
  EXPECT_EQ(points, back);
}

constexpr int kFlags[] = {kForward, kBack, kBoth, kNeither};

TEST(ComplexTransforms, OfPowersOfTwo) {
  for (int order = 0; order <= 12; ++order) {
    const int flag = kFlags[order % 4];
    expectSpectrum<float>(1 << order, flag, Fft<float>(order, flag));
    expectSpectrum<double>(1 << order, flag, Fft<double>(order, flag));
  }
}

// All short ones, all kinds of factors, and a convolution of every kind
TEST(ComplexTransforms, OfAnyLength) {
  std::vector<int> lengths = {97,  105, 106, 128, 149 * 4, 151,  160,  189,
                              302, 343, 512, 605, 867,     1681, 2048, 4098};
  for (int n = 1; n <= 90; ++n) lengths.push_back(n);
  for (const int n : lengths) {
    const int flag = kFlags[n % 4];
    expectSpectrum<float>(n, flag, Dft<float>(n, flag));
    expectSpectrum<double>(n, flag, Dft<double>(n, flag));
  }
}

// Four phases at a time, from pairs and to pairs or parts, in place as elsewhere
template <bool kInverse, class T>
void expectJoinedPhases(int order) {
  SCOPED_TRACE(testing::Message() << "8 * 2^" << order << " points of " << sizeof(T) << " bytes");
  const int n = 1 << order;
  const Fft<T> fft(order, kNeither);
  std::vector<T> room(8 * n + fft.sizes[2] / sizeof(T));
  const auto points = somePoints<T>(8 * n);
  std::vector<Point> expected = spectrumOf(points);
  if (kInverse) std::reverse(expected.begin() + 1, expected.end());

  std::vector<T> spectra(16 * n), factors(14 * n), re(8 * n), im(8 * n);
  for (const int half : {0, 1}) {
    auto others = points;  // that the call has no use for
    for (int i = 0; i < 8 * n; ++i)
      if (i % 8 / 4 != half) others[i] = NAN;
    transformPhases<kInverse>(fft.record, Pairs<T>{reinterpret_cast<T*>(&others[4 * half])},
                              Blocks<T>{&spectra[8 * n * half]}, 4, room.data());
  }
  putJoiningFactors(factors.data(), s64{n});
  const int first = n / 2;  // in two pieces
  const SeparateParts<T> parts{re.data(), im.data()};
  joinPhases<kInverse>(Blocks<T>{spectra.data()}, parts, n, first, factors.data());
  joinPhases<kInverse>(Blocks<T>{spectra.data()} + first, parts + first, n, n - first, &factors[14 * first]);
  joinPhases<kInverse>(Blocks<T>{spectra.data()}, Pairs<T>{spectra.data()}, n, n, factors.data());

  long double error = 0;
  for (int k = 0; k < 8 * n; ++k) {
    error = std::max(error, std::abs(Point(re[k], im[k]) - expected[k]));
    ASSERT_TRUE(spectra[2 * k] == re[k] && spectra[2 * k + 1] == im[k]) << k;
  }
  EXPECT_LT(error, (kSingle<T> ? 1.5e-6 : 3e-15) * std::sqrt(8. * n));
}
TEST(Phases, JoinToTheWhole) {
  for (const int order : {3, 4, 6, 7, 11}) {
    expectJoinedPhases<false, float>(order), expectJoinedPhases<true, float>(order);
    expectJoinedPhases<false, double>(order), expectJoinedPhases<true, double>(order);
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT::dft
