// The spectrum of any number of points against its definition, in memory of exactly the reported sizes.

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <memory>
#include <vector>

#include "transforms/dft_short.h"

namespace zep::ZEP_VARIANT {
namespace {

// Checks the transforms from within namespace zep::ZEP_VARIANT, where names declared for this
// variant are found before global ones. Dft maps a sample type to its functions and tolerance. For
// a length, pointsOf makes reproducible samples, define computes the expected bins slowly in long
// double, and check runs getSize, init and forward in buffers of just the reported sizes, for
// float and double. The remaining tests pin status codes, what getSize writes before it fails, and
// the exact bits of some short results.
template <class T>
struct Dft;
template <>
struct Dft<float> {
  using Spec = ZepsDFTSpec_R_32f;
  static constexpr auto getSize = zepsDFTGetSize_R_32f;
  static constexpr auto init = zepsDFTInit_R_32f;
  static constexpr auto forward = zepsDFTFwd_RToCCS_32f;
  static constexpr double kError = 1e-6;
};
template <>
struct Dft<double> {
  using Spec = ZepsDFTSpec_R_64f;
  static constexpr auto getSize = zepsDFTGetSize_R_64f;
  static constexpr auto init = zepsDFTInit_R_64f;
  static constexpr auto forward = zepsDFTFwd_RToCCS_64f;
  static constexpr double kError = 2e-15;
};

// Bytes at an odd address, with nothing behind them
struct Bytes {
  // One byte more than asked for, so that get() can skip the first and still end where the
  // allocation ends; a tool such as AddressSanitizer then notices a single byte too many. The fill
  // keeps code from relying on zeroed memory.
  explicit Bytes(int size) : memory(new u8[size + 1]) { std::memset(memory.get(), 0x55, size + 1); }
  // For a size of 0 this points just behind the allocation and must not be read.
  u8* get() const { return memory.get() + 1; }
  std::unique_ptr<u8[]> memory;
};

// The expected value of bin k before any scale; check applies the scale of the flag.
struct Bin {
  int k;
  long double re, im;
};

// The length is the seed, so a failing length gives the same points again. The unsigned product
// wraps as intended; the low 8 bits, the weakest of such a generator, are dropped, and the rest
// becomes a number from -1 to 1 in steps of 0.001.
std::vector<float> pointsOf(int n) {
  std::vector<float> x(n);
  unsigned z = n;
  for (float& y : x) z = z * 1664525u + 1013904223u, y = float(int(z >> 8) % 2001 - 1000) / 1000;
  return x;
}

// All bins of short spectra, and some of long ones
std::vector<Bin> define(const std::vector<float>& x) {
  const int n = int(x.size());
  std::vector<long double> c(n), s(n);
  for (int i = 0; i < n; ++i) c[i] = cosl(2 * M_PIl * i / n), s[i] = sinl(2 * M_PIl * i / n);
  std::vector<Bin> bins;
  // A bin costs n additions, so long spectra are only sampled: 1155 points give a step of 48 and
  // the 13 bins 0, 48, up to 576.
  const int step = n <= 1100 ? 1 : n / 24;
  for (int k = 0; k <= n / 2; k += step) {
    long double re = 0, im = 0;
    // t is i * k modulo n, kept by addition, so the angle is looked up exactly in the tables and
    // no product can grow large. The minus in im gives the forward direction.
    for (s64 i = 0, t = 0; i < n; ++i, t = (t + k) % n) re += x[i] * c[t], im -= x[i] * s[t];
    bins.push_back({k, re, im});
  }
  return bins;
}

// An ASSERT that fails leaves only this function, so the caller goes on with the other precision
// and the next length.
template <class T>
void check(const std::vector<float>& x, const std::vector<Bin>& bins, int flag) {
  const int n = int(x.size()), length = n + 2 - n % 2;
  SCOPED_TRACE(testing::Message() << n << " points of " << 8 * sizeof(T) << " bits, flag " << flag);
  int specSize, initSize, workSize;
  ASSERT_EQ(Dft<T>::getSize(n, flag, 0, &specSize, &initSize, &workSize), 0);
  const Bytes memory(specSize), work(workSize);
  {
    // The scratch memory ends with this block, before forward runs, so a specification must not
    // keep pointers into it. A reported size of 0 must mean that null is accepted, which the calls
    // of forward check in the same way for the work buffer.
    const Bytes scratch(initSize);
    ASSERT_EQ(Dft<T>::init(n, flag, 0, memory.get(), initSize ? scratch.get() : nullptr), 0);
  }
  const auto* spec = reinterpret_cast<const typename Dft<T>::Spec*>(memory.get());
  // Left uninitialised: forward has to write all the numbers of dst itself.
  const std::unique_ptr<T[]> src(new T[n]), dst(new T[length]), both(new T[length]);
  for (int i = 0; i < n; ++i) src[i] = both[i] = x[i];
  ASSERT_EQ(Dft<T>::forward(src.get(), dst.get(), spec, workSize ? work.get() : nullptr), 0);
  ASSERT_EQ(Dft<T>::forward(both.get(), both.get(), spec, workSize ? work.get() : nullptr), 0);
  // Compares bytes, so even the sign of a zero must agree between the two ways.
  ASSERT_EQ(std::memcmp(dst.get(), both.get(), length * sizeof(T)), 0) << "in place";

  // Flags 2 and 8 both leave the result unscaled.
  const double scale = flag == 1 ? 1.0 / n : flag == 4 ? 1 / std::sqrt(n) : 1;
  long double energy = 0, expected = 0;
  for (float y : x) expected += double(y) * y;
  // By Parseval's theorem the squares of all n bins add up to n times those of the samples. Bins k
  // and n - k are equally large but only one is stored, so it counts twice, except bin 0 and, for
  // even n, bin n / 2: the weights are 1, 2, 2, 1 for 6 points and 1, 2, 2 for 5. This covers the
  // bins that define left out.
  for (int k = 0; k <= n / 2; ++k)
    energy += (k && 2 * k < n ? 2 : 1) *
              (dst[2 * k] * (long double)dst[2 * k] + dst[2 * k + 1] * (long double)dst[2 * k + 1]);
  EXPECT_NEAR(double(energy / (expected * n * scale * scale)), 1, Dft<T>::kError * 4);
  // The bound grows with the root of the samples' energy, as a typical bin does.
  const double most = Dft<T>::kError * scale * std::sqrt(double(expected)) * 2;
  for (const Bin& bin : bins) {
    EXPECT_NEAR(dst[2 * bin.k], double(bin.re * scale), most) << bin.k;
    EXPECT_NEAR(dst[2 * bin.k + 1], double(bin.im * scale), most) << bin.k;
  }
  EXPECT_EQ(dst[1], 0);
  // With an odd n the array ends at index n, so dst[n + 1] is read only for an even one.
  EXPECT_EQ(n % 2 ? 0 : dst[n + 1], 0);
}

// Points and bins are computed once and serve both precisions, as define takes long. The flag goes
// through 1, 2, 4 and 8 with n % 4: length 6 gets 4.
void check(int n) {
  const auto x = pointsOf(n);
  const auto bins = define(x);
  const int flag = 1 << n % 4;
  check<float>(x, bins, flag), check<double>(x, bins, flag);
}

// Ends at 1100, the last length for which define gives all bins.
TEST(Dft, ShortLengths) {
  for (int n = 1; n <= 1100; ++n) check(n);
}

// Among them those whose tables leave the least room
TEST(Dft, LongerLengths) {
  for (int n :
       {1155,   1280,   1331,   1849,   2048,   2187,   2491,   2528,   3125,    3600,    4093,   4096,
        4098,   4913,   5040,   6561,   8186,   8192,   8194,   10007,  16381,   16384,   20011,  22472,
        30030,  32768,  44100,  48000,  59049,  65521,  65537,  99999,  100000,  131042,  131071, 131072,
        177147, 196608, 262142, 262147, 491540, 524286, 531441, 983392, 1000000, 1000003, 1048576})
    check(n);
}

// The order of the checks, and what is written before one fails
template <class T>
void checkStatuses() {
  constexpr bool kDouble = sizeof(T) == 8;
  constexpr int kHeader = kDouble ? 896 : 832, kTop = kDouble ? 1 << 29 : 1 << 30;
  constexpr int kLongest = kDouble ? 0x3FFFFFF : 0x7FFFFFF, kPair = 2 * sizeof(T);
  constexpr bool kIsEngine = kVariant >= 4;  // these variants refuse in their own way
  // The sizes are those after the call, where 7 means not written. The same calls in
  // tests/transforms/dft.cpp name the codes: -6 is zepStsSizeErr, -18 zepStsFftFlagErr, -17
  // zepStsFftOrderErr, -8 zepStsNullPtrErr, -13 zepStsContextMatchErr and -2 zepStsErr.
  struct Case {
    int length, flag, status, spec, init, work;
  };
  // The header size is written once the length is known to be positive, so it stands there even
  // when the flag is refused. The flag comes before the limit for powers of two: kTop with flag 0
  // gives -18, with flag 8 it gives -17.
  const Case early[] = {
      {0, 3, -6, 7, 7, 7},
      {5, 3, -18, kHeader, 0, 0},
      {16, 4, 0, kHeader, 0, 0},
      {kTop, 0, -18, kHeader, 0, 0},
      {kTop, 8, -17, kHeader, 0, 0},
      {kLongest + 3, 8, -6, kHeader, 0, 0},
      {kLongest, 8, -6, kHeader, (kPair * kLongest + 63) / 64 * 64 + 64, 0},
      {kLongest / 2 + 3, 8, -6, kHeader, 0, 0},  // would need more than 2^31 bytes
  };
  const Case late[] = {
      {0, 3, -6, 7, 7, 7},      {5, 3, -18, 7, 7, 7},           {16, 4, 0, 1600, 0, 0},
      {kTop, 0, -18, 7, 7, 7},  {kTop, 8, -2, 64, 0, 0},        {kLongest + 3, 8, -6, 7, 7, 7},
      {kLongest, 8, -2, 64, 0, 0}, {kLongest / 2 + 3, 8, -2, 64, 0, 0},
  };
  // Both arrays must have the same number of cases. Only then are they one type and the choice
  // stays an array; otherwise it decays to a pointer, and the loop doesn't compile.
  for (const Case& c : kIsEngine ? late : early) {
    int spec = 7, init = 7, work = 7;
    EXPECT_EQ(Dft<T>::getSize(c.length, c.flag, 0, &spec, &init, &work), c.status) << c.length;
    EXPECT_TRUE(spec == c.spec && init == c.init && work == c.work)
        << c.length << ": " << spec << " " << init << " " << work;
  }
  int size;
  EXPECT_EQ(Dft<T>::getSize(0, 3, 0, &size, nullptr, &size), -8);

  const Bytes memory(1 << 15), scratch(1 << 10);
  u8 *const m = memory.get(), *const i = scratch.get();
  const auto* spec = reinterpret_cast<const typename Dft<T>::Spec*>(m);
  T x[40] = {1};
  const auto init = [&](int length, int flag, u8* buffer) {
    return Dft<T>::init(length, flag, 0, m, buffer);
  };
  EXPECT_EQ(Dft<T>::init(0, 3, 0, nullptr, nullptr), -8);
  EXPECT_EQ(init(0, 3, nullptr), -6);
  EXPECT_EQ(init(kTop, 3, nullptr), -18);
  EXPECT_EQ(init(kTop, 8, nullptr), kIsEngine ? -2 : -17);
  EXPECT_EQ(init(kLongest + 3, 8, nullptr), -6);
  // Without a buffer the variants below 4 report the null pointer; with one, in the next call, the
  // length that can't be split up.
  EXPECT_EQ(init(kLongest, 8, nullptr), kIsEngine ? -2 : -8);
  EXPECT_EQ(init(kLongest, 8, i), kIsEngine ? -2 : -6);
  EXPECT_EQ(init(2048, 8, nullptr), -8);
  // Must stay before the first init that succeeds: up to here all have failed, so the memory holds
  // no valid specification.
  EXPECT_EQ(Dft<T>::forward(x, x, spec, i), -13) << "a specification whose making failed";
  EXPECT_EQ(init(17, 8, i), 0);
  EXPECT_EQ(Dft<T>::forward(nullptr, x, nullptr, i), -8);
  EXPECT_EQ(Dft<T>::forward(nullptr, x, spec, i), -8);
  EXPECT_EQ(Dft<T>::forward(x, x, spec, nullptr), -8);
  // Overwrites the specification for 17 points, which needs a work buffer, with one that needs
  // none.
  EXPECT_EQ(init(30, 8, i), 0);
  EXPECT_EQ(Dft<T>::forward(x, x, spec, nullptr), 0) << "needs no buffer";
}
TEST(Dft, Statuses) { checkStatuses<float>(), checkStatuses<double>(); }

// Callers know the results of short transforms to the last bit.
TEST(Dft, BitsOfShortLengths) {
  struct Case {
    int length, flag;
    double first, step;  // of the points
    std::vector<double> results;
  };
  // NaN marks a result that isn't compared; it is the only value unequal to itself, which the test
  // below uses.
  constexpr double kAny = NAN;
  const Case cases[] = {
      {4, 8, 1, 0, {4, 0, 0, 0, 0, 0}},
      {3, 8, 1, 1, {6, 0, -1.5, 0.8660254037844386}},
      {5, 8, 1, 1, {15, 0, -2.499999999999999, 3.440954801177934, -2.499999999999999, 0.8122992405822661}},
      {6, 8, 1, 1, {21, 0, -3, 5.196152422706632, -3, 1.7320508075688772, -3, 0}},
      {9,
       8,
       0,
       1,
       {36, 0, -4.5, 12.363648387545801, -4.500000000000001, 5.362891166673945, -4.5, 2.598076211353316,
        -4.499999999999999, 0.7934714131880916}},
      {12,
       8,
       0,
       1,
       {66, 0, -6, 22.392304845413264, -6, 10.392304845413264, -6, 6, -6, 3.4641016151377544, -6,
        1.607695154586736, -6, 0}},
      {15, 8, 0, 1, {105, 0, -7.500000000000002, 35.2847258210884, kAny, kAny, -7.499999999999994}},
  };
  for (const Case& c : cases) {
    // These lengths are made and run with null for both buffers. Each x has room for 18 numbers;
    // the longest case, 15 points, needs 16.
    const Bytes memory(896);
    double x[18];
    for (int i = 0; i < c.length; ++i) x[i] = c.first + i * c.step;
    ASSERT_EQ(zepsDFTInit_R_64f(c.length, c.flag, 0, memory.get(), nullptr), 0);
    zepsDFTFwd_RToCCS_64f(x, x, reinterpret_cast<const ZepsDFTSpec_R_64f*>(memory.get()), nullptr);
    // Stops at the end of the list, so for 15 points only the first 7 of 16 numbers are looked at.
    // As 0 == -0.0 holds, the sign is compared separately.
    for (std::size_t i = 0; i < c.results.size(); ++i)
      EXPECT_TRUE(c.results[i] != c.results[i] ||
                  (x[i] == c.results[i] && std::signbit(x[i]) == std::signbit(c.results[i])))
          << c.length << " points, " << i << ": " << x[i];
  }
  double x[16];  // with a scale, 15 points are added up in another order
  for (int i = 0; i < 15; ++i) x[i] = i;
  // The scale of 1.0 changes no value, so the last digits differ from the case of 15 points above
  // only through the order of the sums: x[2] ends in 1 instead of 2, x[6] in 5 instead of 4.
  dft::shortDft<true>(15, x, x, 1.0);
  EXPECT_TRUE(x[2] == -7.500000000000001 && x[6] == -7.499999999999995) << x[2] << " " << x[6];
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
