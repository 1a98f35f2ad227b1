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

// With kBoth each direction divides by the root of that number; with kNeither a round trip
// multiplies the points by it.
constexpr int kForward = 1, kBack = 2, kBoth = 4, kNeither = 8;  // what divides by the number of points

// A transform in memory of exactly the sizes that were asked for. Both kinds have the same shape here.
template <class T>
struct Fft {
  // The three sizes are those of the specification, of the memory for making it and of the memory
  // for running it. The second is needed during initComplexFft alone, so init ends with the
  // constructor.
  explicit Fft(int order, int flag) : sizes(sizesOf(order, flag)), spec(sizes[0]), work(sizes[2]) {
    Buffer init(sizes[1]);
    EXPECT_EQ(initComplexFft(&record, order, flag, 0, spec.data(), init.data()), zepStsNoErr);
    int size = -1;
    EXPECT_EQ(getComplexFftBufferSize(record, &size), zepStsNoErr);
    // Where tellsEarly is set, the record may ask for less working memory than was told before it
    // was made, but not for more.
    EXPECT_TRUE(kComplexFft<T>.tellsEarly ? size <= sizes[2] : size == sizes[2]) << size;
  }
  template <bool kInverse>
  void run(const T* src, T* dst) {
    EXPECT_EQ(complexFft<kInverse>(src, dst, record, work.data()), zepStsNoErr);
  }

  // Declared first, since spec and work are allocated by it.
  const std::array<int, 3> sizes;
  Buffer spec, work;
  // Set by initComplexFft, which is given the memory of spec, so the two belong together.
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
  // Unlike Fft, it has no record: the runs take the memory of the specification itself.
  Dft(int length, int flag) : sizes(sizesOf(length, flag)), spec(sizes[0]), work(sizes[2]) {
    Buffer init(sizes[1]);
    EXPECT_EQ(initComplexDft<T>(length, flag, spec.data(), init.data()), zepStsNoErr);
  }
  template <bool kInverse>
  void run(const T* src, T* dst) {
    EXPECT_EQ(complexDft<kInverse>(src, dst, spec.data(), work.data()), zepStsNoErr);
  }

  const std::array<int, 3> sizes;
  Buffer spec, work;

 private:
  static std::array<int, 3> sizesOf(int length, int flag) {
    std::array<int, 3> sizes{};
    EXPECT_EQ(getComplexDftSize<T>(length, flag, &sizes[0], &sizes[1], &sizes[2]), zepStsNoErr);
    return sizes;
  }
};

template <class T>
std::vector<std::complex<T>> somePoints(int n) {
  Numbers numbers;
  std::vector<std::complex<T>> points(n);
  // Multiples of 1 / 1024 this small are exact in both types, so the points themselves bring no
  // rounding error. The braces fix the order of the two calls, real part first.
  for (auto& x : points) x = {T(numbers.below(2001) - 1000) / 1024, T(numbers.below(2001) - 1000) / 1024};
  return points;
}

// Against the definition, and back again; in place as elsewhere.
template <class T, class Transform>
void expectSpectrum(int n, int flag, Transform transform) {
  SCOPED_TRACE(testing::Message() << n << " points of " << sizeof(T) << " bytes, flag " << flag);
  std::vector<std::complex<T>> points = somePoints<T>(n), spectrum(n), back(n);
  // The direction comes as the type of an argument, which lets the lambda deduce kInverse. The
  // casts below rely on std::complex being laid out as a pair of numbers.
  const auto run = [&]<bool kInverse>(std::bool_constant<kInverse>, const auto& src, auto& dst) {
    transform.template run<kInverse>(reinterpret_cast<const T*>(src.data()),
                                     reinterpret_cast<T*>(dst.data()));
  };
  run(std::false_type{}, points, spectrum);
  run(std::true_type{}, spectrum, back);

  const double root = std::sqrt(n), limit = kSingle<T> ? 1.5e-6 : 3e-15;
  // What the forward transform multiplies by. For 16 points it is 1/16 with kForward, 1/4 with
  // kBoth and 1 otherwise.
  const double scale = flag == kForward ? 1. / n : flag == kBoth ? 1 / root : 1;
  const std::vector<Point> expected = spectrumOf(points);
  long double error = 0, errorBack = 0;
  for (int i = 0; i < n; ++i) {
    error = std::max(error, std::abs(Point(spectrum[i]) / Point(scale) - expected[i]));
    // After both directions the points come back as they were, except with kNeither, where they
    // are n times as large.
    errorBack =
        std::max(errorBack, std::abs(Point(back[i]) / Point(flag == kNeither ? n : 1) - Point(points[i])));
  }
  // The values of a spectrum grow with the root of the number of points, and so does the error
  // allowed here. The round trip is back at the size of the points and gets the plain limit.
  EXPECT_LT(error, limit * root);
  EXPECT_LT(errorBack, limit);

  // This overwrites the points, so it has to follow the comparisons with them. In place the
  // results must be equal to the last bit, not merely close.
  run(std::false_type{}, points, points);
  EXPECT_EQ(points, spectrum);
  run(std::true_type{}, points, points);
  EXPECT_EQ(points, back);
}

constexpr int kFlags[] = {kForward, kBack, kBoth, kNeither};

TEST(ComplexTransforms, OfPowersOfTwo) {
  for (int order = 0; order <= 12; ++order) {
    // The flags take turns, so each is met by small and large transforms without running all of
    // them for each order.
    const int flag = kFlags[order % 4];
    expectSpectrum<float>(1 << order, flag, Fft<float>(order, flag));
    expectSpectrum<double>(1 << order, flag, Fft<double>(order, flag));
  }
}

// All short ones, all kinds of factors, and a convolution of every kind
TEST(ComplexTransforms, OfAnyLength) {
  // Among them are primes (97, 151), powers of primes (343 = 7^3, 1681 = 41^2), mixed factors (105
  // = 3 * 5 * 7, 605 = 5 * 11^2), and large primes times small factors (302 = 2 * 151, 4098 = 2 *
  // 3 * 683).
  std::vector<int> lengths = {97,  105, 106, 128, 149 * 4, 151,  160,  189,
                              302, 343, 512, 605, 867,     1681, 2048, 4098};
  for (int n = 1; n <= 90; ++n) lengths.push_back(n);
  for (const int n : lengths) {
    const int flag = kFlags[n % 4];
    expectSpectrum<float>(n, flag, Dft<float>(n, flag));
    expectSpectrum<double>(n, flag, Dft<double>(n, flag));
  }
}

template <class T>
void testEqualPoints(int n, auto transform) {
  SCOPED_TRACE(testing::Message() << n << " points of " << sizeof(T) << " bytes");
  std::vector<std::complex<T>> points(n, {T(0.3), T(-0.7)}), expected(n);
  // Equal points have a spectrum of n times their value at 0 and zeros elsewhere. As n is a power
  // of two, the product is exact and can be compared without a limit.
  expected[0] = points[0] * T(n);
  transform.template run<false>(reinterpret_cast<T*>(points.data()), reinterpret_cast<T*>(points.data()));
  EXPECT_EQ(points, expected);
}
TEST(ComplexTransforms, MakeExactZerosOfEqualPoints) {
  for (const int order : {0, 1, 2, 3, 4, 5, 6, 9, 11}) {
    const int n = 1 << order;
    testEqualPoints<float>(n, Fft<float>(order, kNeither));
    testEqualPoints<double>(n, Fft<double>(order, kNeither));
    testEqualPoints<float>(n, Dft<float>(n, kNeither)), testEqualPoints<double>(n, Dft<double>(n, kNeither));
  }
}

// ---- Specifications

using ThreeSizes = std::array<int, 3>;

TEST(ComplexTransforms, TellTheirSizes) {
  // The number is passed for its type alone. Fft also makes the specification, so sizes that its
  // constructor finds wrong fail here as well.
  const auto ofOrder = [](auto number, int order) { return Fft<decltype(number)>(order, kForward).sizes; };
  // A specification and nothing else: no memory for making it and none for running it.
  constexpr ThreeSizes kNoTables{208, 0, 0};
  EXPECT_EQ(ofOrder(0.f, 6), kVariant < 3    ? (ThreeSizes{960, 0, 576})
                             : kVariant == 3 ? kNoTables
                                             : (ThreeSizes{3072, 0, 0}));
  EXPECT_EQ(ofOrder(0.f, 11),
            kVariant < 4 ? (ThreeSizes{18816, 2176, 16448}) : (ThreeSizes{20096, 2176, 16512}));
  EXPECT_EQ(ofOrder(0., 6), kVariant < 3 ? (ThreeSizes{1472, 0, 1088}) : kNoTables);
  EXPECT_EQ(Dft<float>(128, kForward).sizes, kVariant < 4    ? (ThreeSizes{2368, 0, 1152})
                                             : kVariant == 4 ? (ThreeSizes{2432, 0, 1152})
                                                             : (ThreeSizes{1152, 0, 0}));
}

// After each of them, the transforms accept the specification only if it was made.
template <class T>
void testFftStatuses(int lastOrder) {
  constexpr ZepStatus kOrder = zepStsFftOrderErr, kFlag = zepStsFftFlagErr, kNull = zepStsNullPtrErr;
  // With both the order and the flag wrong, the two calls may disagree: initComplexFft names the
  // order, while getComplexFftSize does so for floats from variant 4 on and names the flag
  // otherwise.
  const ZepStatus orderOrFlag = kSingle<T> && kVariant >= 4 ? kOrder : kFlag;
  const struct {
    int order, flag;
    ZepStatus ofSizes, ofInit;
  } cases[] = {{-1, 1, kOrder, kOrder},
               {31, 1, kOrder, kOrder},
               {lastOrder + 1, 1, kOrder, kOrder},
               {lastOrder + 1, 3, orderOrFlag, kOrder},
               {lastOrder, 3, kFlag, kFlag},
               {2, 0, kFlag, kFlag},
               {11, 1, zepStsNoErr, kNull},  // without memory to make its tables in
               {2, 1, zepStsNoErr, zepStsNoErr}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, order " << c.order << ", flag " << c.flag);
    ThreeSizes sizes{7, 7, 7};
    EXPECT_EQ(getComplexFftSize<T>(c.order, c.flag, &sizes[0], &sizes[1], &sizes[2]), c.ofSizes);
    // The sevens must survive a refusal and must not survive a success.
    EXPECT_EQ(sizes == (ThreeSizes{7, 7, 7}), c.ofSizes != zepStsNoErr);
    // A missing pointer is reported before a wrong flag: the cases with flags 3 and 0 get kNull
    // here too.
    EXPECT_EQ(getComplexFftSize<T>(2, c.flag, &sizes[0], &sizes[1], nullptr), kNull);

    // Zeroed, so that a refused initComplexFft leaves nothing that could pass for a specification.
    // The one order that succeeds, 2, gets by with the record alone.
    alignas(64) u8 memory[sizeof(FftRecord<T>)] = {};
    FftRecord<T>*const record = reinterpret_cast<FftRecord<T>*>(memory), *made = nullptr;
    EXPECT_EQ(initComplexFft(&made, c.order, c.flag, 0, memory, nullptr), c.ofInit);
    // Order 2 has 4 points, which are 8 numbers. The typed null lets T be deduced, which a plain
    // nullptr would not.
    T x[8] = {1}, *const none = nullptr;
    const ZepStatus ofRun = c.ofInit ? zepStsContextMatchErr : zepStsNoErr;
    EXPECT_EQ(complexFft<false>(x, x, record, nullptr), ofRun);
    // The specification is checked before the pointers, so its error wins where both are wrong.
    EXPECT_EQ(complexFft<true>(x, none, record, nullptr), ofRun ? ofRun : kNull);
    // Spoils a record that may have been good, so it has to come last.
    record->kind = kRealFft<T>.mark;
    EXPECT_EQ(complexFft<false>(x, x, record, nullptr), zepStsContextMatchErr) << "a record of another kind";
  }
  FftRecord<T>* made = nullptr;
  // The missing place for the record is reported before the wrong order.
  EXPECT_EQ(initComplexFft<T>(nullptr, -1, 1, 0, nullptr, nullptr), kNull);
  EXPECT_EQ(initComplexFft<T>(&made, 2, 1, 0, nullptr, nullptr), kNull);
}
TEST(ComplexTransforms, RefusePowersOfTwo) {
  // The arguments are the last orders that pass the check of the order: 28 for floats, and for
  // doubles 27, or 26 in variant 5.
  testFftStatuses<float>(28), testFftStatuses<double>(27 - (kVariant == 5));
  ThreeSizes sizes;
  // In variant 5 this order passes the checks of order and flag, yet the sizes can't be told,
  // which gives the general error.
  EXPECT_EQ(getComplexFftSize<float>(28, 1, &sizes[0], &sizes[1], &sizes[2]),
            kVariant == 5 ? zepStsErr : zepStsNoErr);
}

template <class T>
void testDftStatuses() {
  constexpr ZepStatus kSize = zepStsSizeErr, kFlag = zepStsFftFlagErr, kNull = zepStsNullPtrErr;
  // The length is checked before the flag, as the first case shows. Too large a power of two is an
  // error of order, too large another length one of size.
  const struct {
    int length, flag;
    ZepStatus ofSizes, ofInit;
  } cases[] = {{0, 3, kSize, kSize},
               {5, 3, kFlag, kFlag},
               {1 << 29, 1, zepStsFftOrderErr, zepStsFftOrderErr},
               {(1 << 27) + 1, 1, kSize, kSize},
               {17, 1, zepStsNoErr, kNull},
               {5, 1, zepStsNoErr, zepStsNoErr}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, length " << c.length << ", flag " << c.flag);
    int sizes[3];
    EXPECT_EQ(getComplexDftSize<T>(c.length, c.flag, &sizes[0], &sizes[1], &sizes[2]), c.ofSizes);
    Buffer spec(2048), init(64);
    // Length 17 needs memory to be made in and is denied it; the other cases get some.
    const bool hasInit = c.ofInit != kNull;
    EXPECT_EQ(initComplexDft<T>(c.length, c.flag, spec.data(), hasInit ? init.data() : nullptr), c.ofInit);
    T x[10] = {1};
    const ZepStatus ofRun = c.ofInit ? zepStsContextMatchErr : zepStsNoErr;
    EXPECT_EQ(complexDft<false>(x, x, spec.data(), nullptr), ofRun);
    // A plain nullptr keeps T from being deduced, so it is named. The outer parentheses keep the
    // comma between the template arguments from splitting the macro's.
    EXPECT_EQ((complexDft<false, T>(x, nullptr, spec.data(), nullptr)), ofRun ? ofRun : kNull);
  }
}
TEST(ComplexTransforms, RefuseLengths) { testDftStatuses<float>(), testDftStatuses<double>(); }

// Four phases at a time, from pairs and to pairs or parts, in place as elsewhere
template <bool kInverse, class T>
void expectJoinedPhases(int order) {
  SCOPED_TRACE(testing::Message() << "8 * 2^" << order << " points of " << sizeof(T) << " bytes");
  const int n = 1 << order;
  const Fft<T> fft(order, kNeither);
  // Four phases of n points are 8 * n numbers, and the working memory of the transform comes on
  // top.
  std::vector<T> room(8 * n + fft.sizes[2] / sizeof(T));
  const auto points = somePoints<T>(8 * n);
  std::vector<Point> expected = spectrumOf(points);
  // Without scaling, the inverse transform gives the forward spectrum with its indices negated:
  // value k is value 8 * n - k, and value 0 stays.
  if (kInverse) std::reverse(expected.begin() + 1, expected.end());

  // Eight phases of n pairs, and seven complex twiddles, which are 14 numbers, for each of the n
  // places.
  std::vector<T> spectra(16 * n), twiddles(14 * n), re(8 * n), im(8 * n);
  // Phase p is made of the points p, p + 8, p + 16 and so on. The first pass transforms phases 0
  // to 3, the second 4 to 7.
  for (const int half : {0, 1}) {
    auto others = points;  // that the call has no use for
    for (int i = 0; i < 8 * n; ++i)
      if (i % 8 / 4 != half) others[i] = NAN;
    transformPhases<kInverse>(fft.record, Pairs<T>{reinterpret_cast<T*>(&others[4 * half])},
                              Blocks<T>{&spectra[8 * n * half]}, 4, room.data());
  }
  putJoiningTwiddles(twiddles.data(), s64{n});
  const int first = n / 2;  // in two pieces
  const SeparateParts<T> parts{re.data(), im.data()};
  joinPhases<kInverse>(Blocks<T>{spectra.data()}, parts, n, first, twiddles.data());
  // The second piece moves all three by the same number of places. With n = 8 it starts at place
  // 4, which is number 56 of the twiddles; n itself stays the whole length.
  joinPhases<kInverse>(Blocks<T>{spectra.data()} + first, parts + first, n, n - first, &twiddles[14 * first]);
  // Has to be the last of the three, since it overwrites the spectra that the others read.
  joinPhases<kInverse>(Blocks<T>{spectra.data()}, Pairs<T>{spectra.data()}, n, n, twiddles.data());

  long double error = 0;
  for (int k = 0; k < 8 * n; ++k) {
    error = std::max(error, std::abs(Point(re[k], im[k]) - expected[k]));
    // Pairs and parts must agree exactly. This also catches a NAN, which equals nothing, while
    // std::max above would keep the old error.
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
