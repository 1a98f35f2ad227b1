// The spectra of any number of samples, against their definition.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cfenv>
#include <cmath>
#include <vector>

#include "core/dispatch.h"
#include "support/buffer.h"
#include "support/guarded.h"
#include "support/hash.h"
#include "support/numbers.h"
#include "support/spectrum.h"
#include "support/stack.h"
#include "zep.h"

namespace {

// Runs the exported forward transforms of real samples in float and in double, with the same tests
// for both through the traits Single and Double. Transform makes the calls in the order they need:
// getSize, init with a scratch buffer, then forward with a work buffer. Values are compared with
// the definition from spectrumOf, and short ones also with stored hashes. Further tests pin the
// stack use, the reported sizes and the status codes. Which sizes and codes are right depends on
// zep::variant, so expectReports and the lambda either pick the expectation by it.
constexpr int kByLength = 1, kByRoot = 4, kNotAtAll = 8;  // what the results are divided by

// Traits that let the typed tests be written once: Double has the same members, and a member added
// for a test must be added to both.
struct Single {
  using Sample = float;
  using Spec = ZepsDFTSpec_R_32f;
  static constexpr auto getSize = zepsDFTGetSize_R_32f;
  static constexpr auto init = zepsDFTInit_R_32f;
  static constexpr auto forward = zepsDFTFwd_RToCCS_32f;
  // Relative to scale * sqrt(n), the usual size of a bin here. IsTheSpectrum takes
  // kErrorOfLongOnes from 10000 samples on, which in kLengths means 22472 and 30728.
  static constexpr double kError = 1e-6, kErrorOfLongOnes = 1e-6;
  // Entry n - 1 belongs to n samples, and KeepsItsBits compares the whole vector, so it must hold
  // exactly 16 entries in this order.
  static inline const std::vector<std::uint32_t> kHashes{
      0x00000000, 0x9e29d010, 0xd0692a30, 0xad000000, 0xa9146030, 0x48810a28, 0x4a0edeab, 0x87ad1fd0,
      0x1f88d786, 0x1d25a8ff, 0x28c45dc7, 0xfd411e04, 0xaaa36ac5, 0x32680dc0, 0x5301e445, 0xe3529f60};
  // Limits that RefusesLengthsAndFlags builds its lengths from. kHeader is the size of the
  // specification that the variants 0 to 3 report even when they then refuse the flag or the
  // length.
  static constexpr int kLongest = 0x7FFFFFF, kTooLargePower = 1 << 30, kHeader = 832;
};
struct Double {
  using Sample = double;
  using Spec = ZepsDFTSpec_R_64f;
  static constexpr auto getSize = zepsDFTGetSize_R_64f;
  static constexpr auto init = zepsDFTInit_R_64f;
  static constexpr auto forward = zepsDFTFwd_RToCCS_64f;
  static constexpr double kError = 2e-15, kErrorOfLongOnes = 3e-15;
  static inline const std::vector<std::uint32_t> kHashes{
      0x00000000, 0xa9ebd290, 0xc46ae348, 0xb4800000, 0x1659a492, 0xc92bd544, 0x3d3473d6, 0xa64069e0,
      0x39b170cb, 0x5a54a4f5, 0x1a7b50b6, 0xfa2e8f2c, 0x3ee8d3de, 0x1560ec95, 0x0df47ce9, 0xd2b5c0d8};
  static constexpr int kLongest = 0x3FFFFFF, kTooLargePower = 1 << 29, kHeader = 896;
};

template <class T>
class Dft : public testing::Test {};
using Precisions = testing::Types<Single, Double>;
// Instantiates each TYPED_TEST of Dft twice, with TypeParam as Single and as Double.
TYPED_TEST_SUITE(Dft, Precisions);

// A specification and a work buffer of exactly the sizes that were asked for
template <class T>
class Transform {
 public:
  using Sample = typename T::Sample;
  // Relies on sizes being declared before spec and work: members are initialised in the order of
  // declaration, and both buffers take their length from it. The scratch buffer for init ends with
  // the constructor, so a specification that still pointed into it would be used after its end.
  Transform(int length, int flag) : sizes(sizesOf(length, flag)), spec(sizes[0]), work(sizes[2]) {
    Buffer init(sizes[1]);
    EXPECT_EQ(T::init(length, flag, 0, spec.data(), init.data()), zepStsNoErr);
  }
  // Passing the same pointer as src and dst transforms in place; the array then needs room for the
  // result, which is longer than the samples.
  void operator()(const Sample* src, Sample* dst) {
    const auto* const s = reinterpret_cast<const typename T::Spec*>(spec.data());
    EXPECT_EQ(T::forward(src, dst, s, work.data()), zepStsNoErr);
  }
  // Bytes for the specification, for init and for forward, in this order.
  const std::array<int, 3> sizes;

 private:
  // Static, because it runs while the object's first member is still being made.
  static std::array<int, 3> sizesOf(int length, int flag) {
    std::array<int, 3> sizes{};
    EXPECT_EQ(T::getSize(length, flag, 0, &sizes[0], &sizes[1], &sizes[2]), zepStsNoErr);
    return sizes;
  }
  Buffer spec, work;
};

// Every way to transform, and every radix in every place that it can have, in one variant or another.
// The last ones have little room in their specifications.
const int kLengths[] = {
    1,   2,   3,   4,   5,   6,   7,   8,   9,   10,  11,  12,   13,   14,   15,   16,   17,    18,
    19,  20,  21,  22,  25,  27,  30,  34,  35,  36,  38,  40,   42,   44,   45,   49,   51,    54,
    55,  56,  63,  66,  68,  70,  72,  75,  77,  84,  88,  90,   98,   105,  110,  112,  120,   121,
    125, 126, 131, 132, 136, 140, 144, 147, 151, 160, 162, 165,  170,  182,  187,  189,  193,   196,
    198, 204, 208, 220, 242, 243, 245, 250, 257, 272, 294, 312,  320,  324,  326,  330,  342,   347,
    352, 384, 392, 402, 416, 420, 440, 441, 448, 475, 484, 500,  504,  512,  560,  576,  588,   600,
    605, 640, 675, 686, 720, 728, 768, 784, 800, 847, 968, 1071, 1176, 1248, 2312, 4098, 22472, 30728};

TYPED_TEST(Dft, IsTheSpectrum) {
  using T = typename TypeParam::Sample;
  Numbers numbers;
  for (const int n : kLengths) {
    SCOPED_TRACE(n);
    std::vector<double> samples(n);
    // Whole numbers this small over 1024 fit a float exactly, so the float samples equal the
    // doubles from which the expected spectrum is computed.
    for (double& x : samples) x = (numbers.below(2001) - 1000) / 1024.;
    // The result has n / 2 + 1 complex bins: 5 samples give 6 numbers, 6 samples give 8. The flag
    // goes round with n % 3, so that neighbouring lengths are scaled differently: 3 by its length,
    // 4 by its root, 5 not at all.
    const int length = n / 2 * 2 + 2, flag = n % 3 == 0 ? kByLength : n % 3 == 1 ? kByRoot : kNotAtAll;
    const Guarded<T> src(n, 1, Edge::right), dst(length, 1, Edge::right);
    std::copy(samples.begin(), samples.end(), src.data);
    Transform<TypeParam> transform(n, flag);
    transform(src.data, dst.data);

    const double root = std::sqrt(n), scale = flag == kByLength ? 1. / n : flag == kByRoot ? 1 / root : 1;
    const std::vector<Point> expected = spectrumOf(samples);
    double error = 0;
    // Real samples make bin n - k the conjugate of bin k, so only bins up to n / 2 are stored, the
    // real part at 2k and the imaginary one at 2k + 1.
    for (int k = 0; k <= n / 2; ++k)
      error = std::max({error, std::fabs(double(dst.data[2 * k] - scale * expected[k].real())),
                        std::fabs(double(dst.data[2 * k + 1] - scale * expected[k].imag()))});
    // The bins of random samples grow with sqrt(n) and shrink with the scale, so the bound follows
    // both.
    EXPECT_LT(error, (n < 10000 ? TypeParam::kError : TypeParam::kErrorOfLongOnes) * scale * root);
    // Bin 0 is a plain sum of real samples, so its imaginary part must be exactly zero, not merely
    // small.
    EXPECT_EQ(dst.data[1], 0);
    // Only an even n has a bin at n / 2, a sum with alternating signs, which is real too. With an
    // odd n the index n + 1 would lie behind the array: 5 samples fill 6 numbers.
    if (n % 2 == 0) {
      EXPECT_EQ(dst.data[n + 1], 0);
    }

    // The vector is made from the n samples and then grown, as the result overwrites them and
    // needs one or two numbers more.
    std::vector<T> inPlace(samples.begin(), samples.end());
    inPlace.resize(length);
    transform(inPlace.data(), inPlace.data());
    EXPECT_TRUE(std::equal(inPlace.begin(), inPlace.end(), dst.data));
  }
}

// A specification outlasts the settings of the thread that made it.
TYPED_TEST(Dft, IsMadeAlikeWhateverTheRounding) {
  using T = typename TypeParam::Sample;
  // The samples are whole numbers below n, and the root scale adds a factor that has to be
  // rounded, 1 / sqrt(12) for instance.
  for (const int n : {12, 60, 105, 127, 2048}) {
    std::vector<T> x(n), usual(n + 2), other(n + 2);
    for (int i = 0; i < n; ++i) x[i] = T(i * 5 % n);
    Transform<TypeParam>(n, kByRoot)(x.data(), usual.data());
    // Upward rounding holds only while the specification is made. It must be back at nearest
    // before the transform runs, or the sums themselves would round differently and the comparison
    // would say nothing about init.
    std::fesetround(FE_UPWARD);
    Transform<TypeParam> transform(n, kByRoot);
    std::fesetround(FE_TONEAREST);
    transform(x.data(), other.data());
    EXPECT_EQ(usual, other) << n;
  }
}

// These lengths have the factors that take the most, in one variant or another.
TYPED_TEST(Dft, NeedsLittleStack) {
  // The specification is made outside the lambda, so only forward counts. The bound is 61440 bytes
  // of the 262144 that stackFor provides. If its thread can't start, stackFor returns PTRDIFF_MAX
  // and the test fails; where it can't measure, it returns 0 and the test passes.
  for (const int n : {55, 77, 99, 165, 242, 341}) {
    std::vector<typename TypeParam::Sample> x(n + 2);
    Transform<TypeParam> transform(n, kNotAtAll);
    EXPECT_LT(stackFor([&] { transform(x.data(), x.data()); }), 60 << 10) << n;
  }
}

// Bit v stands for variant v: the old ones are 0 to 3, the new ones 4 and 5.
constexpr int kOldVariants = 0b001111, kNewVariants = 0b110000;  // a bit for each

// What getSize should answer to one length and flag in the variants whose bits are set, with the
// three sizes as they stand after the call.
struct Reported {
  int variants, length, flag;
  ZepStatus status;
  std::array<int, 3> sizes;
};

template <class T>
void expectReports(const std::vector<Reported>& reports) {
  for (const Reported& r : reports) {
    // The shift binds tighter than the &. In variant 4, 0b110000 >> 4 is 0b11, whose lowest bit is
    // set, so the row is checked; 0b001111 >> 4 is 0, so it is skipped.
    if (!(r.variants >> zep::variant & 1)) continue;
    // Starts from 7, so that a size which getSize never wrote can be told from one set to 0.
    std::array<int, 3> sizes{7, 7, 7};
    EXPECT_EQ(T::getSize(r.length, r.flag, 0, &sizes[0], &sizes[1], &sizes[2]), r.status) << r.length;
    EXPECT_EQ(sizes, r.sizes) << r.length;
  }
}

// A zero among the sizes means that no such buffer is needed: 1024 floats need none for init, but
// 4224 bytes for forward in the old variants. Rows with 1 << 4 or 1 << 5 hold for that one
// variant, as the new ones differ from each other.
TEST(DftSizes, OfFloats) {
  expectReports<Single>({{kOldVariants, 17, 8, zepStsNoErr, {1152, 256, 192}},
                         {kOldVariants, 1024, 1, zepStsNoErr, {9920, 0, 4224}},
                         {kOldVariants, 94, 8, zepStsNoErr, {1984, 832, 448}},
                         {kOldVariants, 106, 8, zepStsNoErr, {5184, 3328, 3456}},
                         {kOldVariants, 2528, 2, zepStsNoErr, {22400, 20288, 12864}},
                         {kNewVariants, 10, 8, zepStsNoErr, {2240, 0, 0}},
                         {1 << 4, 105, 8, zepStsNoErr, {3520, 960, 1088}},
                         {1 << 4, 1024, 8, zepStsNoErr, {10432, 0, 4160}},
                         {1 << 5, 32, 8, zepStsNoErr, {1600, 0, 0}}});
}
TEST(DftSizes, OfDoubles) {
  expectReports<Double>({{kOldVariants, 17, 8, zepStsNoErr, {1344, 384, 256}},
                         {kOldVariants, 105, 4, zepStsNoErr, {3264, 1792, 1920}},
                         {kOldVariants, 181, 8, zepStsNoErr, {19008, 22144, 18944}},
                         {kNewVariants, 10, 8, zepStsNoErr, {2240, 0, 0}},
                         {1 << 4, 105, 8, zepStsNoErr, {4608, 1792, 1920}},
                         {1 << 4, 1024, 8, zepStsNoErr, {18624, 0, 8256}}});
}

// The rows with two mistakes at once fix the order of the checks. Old variants refuse a length of
// 0 first, then write the header size, then look at the flag, and only then at the size of the
// length. New variants leave the sizes alone when they refuse a flag, and refuse kLongest + 3 even
// before a wrong flag.
TYPED_TEST(Dft, RefusesLengthsAndFlags) {
  using T = TypeParam;
  constexpr int kWithoutRoad = T::kLongest;           // odd, and its factors are too large
  constexpr int kTooManyBytes = T::kLongest / 2 + 3;  // whose buffers would take more than 2 GB
  // Two samples' worth of bytes for each point, rounded up to 64, and 64 more. For floats 8 *
  // 0x7FFFFFF is 2^30 - 8, which rounds up to 2^30 and gives 1073741888; doubles come to the same
  // number.
  constexpr int kRoots = (2 * sizeof(typename T::Sample) * std::int64_t{T::kLongest} + 63) / 64 * 64 + 64;
  // The three ways the sizes may look after a refusal: only the header of the old variants,
  // nothing written, or the 64 bytes that the new variants report along with zepStsErr.
  const std::array<int, 3> header{T::kHeader, 0, 0}, untouched{7, 7, 7}, engine{64, 0, 0};
  expectReports<T>({{kOldVariants, 0, 3, zepStsSizeErr, untouched},
                    {kOldVariants, 5, 3, zepStsFftFlagErr, header},
                    {kOldVariants, T::kTooLargePower, 3, zepStsFftFlagErr, header},
                    {kOldVariants, T::kTooLargePower, 8, zepStsFftOrderErr, header},
                    {kOldVariants, T::kLongest + 3, 8, zepStsSizeErr, header},
                    {kOldVariants, kWithoutRoad, 8, zepStsSizeErr, {T::kHeader, kRoots, 0}},
                    {kOldVariants, kTooManyBytes, 8, zepStsSizeErr, header},
                    {kNewVariants, 0, 3, zepStsSizeErr, untouched},
                    {kNewVariants, 5, 3, zepStsFftFlagErr, untouched},
                    {kNewVariants, T::kTooLargePower, 3, zepStsFftFlagErr, untouched},
                    {kNewVariants, T::kTooLargePower, 8, zepStsErr, engine},
                    {kNewVariants, T::kLongest + 3, 3, zepStsSizeErr, untouched},
                    {kNewVariants, kWithoutRoad, 8, zepStsErr, engine},
                    {kNewVariants, kTooManyBytes, 8, zepStsErr, engine}});
  int size;
  // Length and flag are wrong as well, so this shows that null pointers are looked for first.
  EXPECT_EQ(T::getSize(0, 3, 0, &size, nullptr, &size), zepStsNullPtrErr);

  Buffer memory(1 << 15), scratch(1 << 10);
  const auto init = [&](int length, int flag, std::uint8_t* buffer) {
    return T::init(length, flag, 0, memory.data(), buffer);
  };
  // Chooses the expected status by the variant that runs: old for 0 to 3, engine for 4 and 5.
  const auto either = [](ZepStatus old, ZepStatus engine) { return zep::variant < 4 ? old : engine; };
  EXPECT_EQ(T::init(0, 3, 0, nullptr, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(init(0, 3, nullptr), zepStsSizeErr);
  EXPECT_EQ(init(T::kTooLargePower, 3, nullptr), zepStsFftFlagErr);
  EXPECT_EQ(init(T::kTooLargePower, 8, nullptr), either(zepStsFftOrderErr, zepStsErr));
  EXPECT_EQ(init(T::kLongest + 3, 8, nullptr), zepStsSizeErr);
  // Old variants miss the scratch buffer before they find that the length can't be split up; with
  // a buffer, in the next call, they report the size.
  EXPECT_EQ(init(kWithoutRoad, 8, nullptr), either(zepStsNullPtrErr, zepStsErr));
  EXPECT_EQ(init(kWithoutRoad, 8, scratch.data()), either(zepStsSizeErr, zepStsErr));
  EXPECT_EQ(init(2048, 8, nullptr), zepStsNullPtrErr);
}

TYPED_TEST(Dft, NeedsItsArguments) {
  using T = TypeParam;
  Buffer memory(1 << 15), scratch(1 << 10);
  const auto* const spec = reinterpret_cast<const typename T::Spec*>(memory.data());
  typename T::Sample x[40] = {};
  // 17 samples need a work buffer, so leaving it out below must be an error. The array x has room
  // for the longest result here, 32 numbers for 30 samples.
  EXPECT_EQ(T::init(17, 8, 0, memory.data(), scratch.data()), zepStsNoErr);
  EXPECT_EQ(T::forward(nullptr, x, nullptr, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(T::forward(nullptr, x, spec, scratch.data()), zepStsNullPtrErr);
  EXPECT_EQ(T::forward(x, x, spec, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(T::init(30, 8, 0, memory.data(), scratch.data()), zepStsNoErr);
  EXPECT_EQ(T::forward(x, x, spec, nullptr), zepStsNoErr);  // needs no buffer
  // Overwrites the valid specification for 30 samples with a failed one, which forward must then
  // recognise. It does so before it looks at src, which is null as well.
  EXPECT_EQ(T::init(17, 3, 0, memory.data(), scratch.data()), zepStsFftFlagErr);
  EXPECT_EQ(T::forward(nullptr, x, spec, nullptr), zepStsContextMatchErr);  // what could not be made
}

// The results of 1 to 16 samples never change, not even in the last bit or the sign of a zero.
TYPED_TEST(Dft, KeepsItsBits) {
  std::vector<std::uint32_t> hashes;
  for (int n = 1; n <= 16; ++n) {
    std::uint32_t hash = 0;
    // The hash of one result seeds the next, so the value for n covers two scales and two orders
    // of the samples, and a change in any of the four shows.
    for (const int flag : {kByRoot, kNotAtAll})
      for (const int step : {1, 5}) {
        std::vector<typename TypeParam::Sample> x(n / 2 * 2 + 2);
        // Step 5 visits the numbers in another order, for 8 samples 0, 5, 2, 7, 4, 1, 6, 3. Where
        // n is 5, 10 or 15 it repeats some instead: for 5 samples all are 0.
        for (int i = 0; i < n; ++i) x[i] = i * step % n;
        Transform<TypeParam>(n, flag)(x.data(), x.data());
        hash = hashOf(x, hash);
      }
    hashes.push_back(hash);
  }
  // Compared once at the end, so that a failure prints the hashes of all 16 lengths together.
  EXPECT_EQ(hashes, TypeParam::kHashes);
}

}  // namespace
