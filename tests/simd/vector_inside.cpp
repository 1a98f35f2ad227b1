// Every operation of the vector layer, lane by lane against the same rule for single numbers.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "simd/conversions.h"
#include "support/numbers.h"

namespace zep::ZEP_VARIANT {
namespace {

// Compares the operations on vectors with plain C++ on single numbers. LANEWISE and CONVERTS turn
// two expressions into a vector function and a model; lanewise draws random lanes, applies both
// and hands the results to expectLanes. Masks, moves of lanes and sums across lanes do not fit
// this scheme and have tests of their own with fixed or specially drawn input. The generator is
// shared, so the numbers a test gets depend on which tests ran before it.
Numbers numbers;

// What all calls below share is not inlined: they are many.
template <class T>
[[gnu::noinline]] void draw(T* lanes, int n) {
  for (int i = 0; i < n; ++i) lanes[i] = numbers.any<T>();
}

// The unary + prints one-byte lanes as numbers, not as characters.
template <class T, class R>
[[gnu::noinline]] void expectLanes(const char* name, const T* a, const T* b, const R* results,
                                   const R* expected, int n) {
  for (int i = 0; i < n; ++i)
    ASSERT_TRUE(same(results[i], expected[i]))
        << name << ", lane " << i << ": " << +a[i] << ", " << +b[i] << " -> " << +results[i];
}

// f on vectors of N lanes against model on numbers.
template <int N, class T, class F, class M>
void lanewise(const char* name, F f, M model) {
  // An ASSERT leaves only the function it stands in, expectLanes, so the loop has to look for the
  // failure itself.
  for (int round = 0; round < 500 && !testing::Test::HasFatalFailure(); ++round) {
    T a[N], b[N];
    draw(a, N), draw(b, N);
    // The model decides the type of the result lanes, which is why the models below cast to the
    // type they expect.
    decltype(model(a[0], b[0])) results[N], expected[N];
    store(results, f(load<N>(a), load<N>(b)));
    for (int i = 0; i < N; ++i) expected[i] = model(a[i], b[i]);
    expectLanes(name, a, b, results, expected, N);
  }
}
// The same for halves, single registers and several registers.
#define LANEWISE(T, vectors, expected)                                                  \
  lanewise<16 / sizeof(T), T>(                                                          \
      #vectors " of " #T, [](auto a, [[maybe_unused]] auto b) { return vectors; },      \
      [](T a, [[maybe_unused]] T b) { return expected; });                              \
  lanewise<128 / sizeof(T), T>(                                                         \
      #vectors " of many " #T, [](auto a, [[maybe_unused]] auto b) { return vectors; }, \
      [](T a, [[maybe_unused]] T b) { return expected; })

// Clamps in double, which holds every 32-bit integer exactly, so nothing is rounded before the
// cast: 70000 becomes 32767 as s16, and -5 becomes 0 as u8.
template <class T>
T clampTo(double x) {
  return T(std::clamp(x, double(std::numeric_limits<T>::min()), double(std::numeric_limits<T>::max())));
}

template <class T>
void testIntegers() {
  using Wide = std::conditional_t<sizeof(T) < 4, s32, std::make_unsigned_t<T>>;
  // Vector lanes wrap. Small types are added as s32 and cut off, 200 + 100 = 44 in u8; larger ones
  // are added unsigned, because signed overflow is undefined.
  LANEWISE(T, a + b, T(Wide(a) + Wide(b)));
  LANEWISE(T, a - b, T(Wide(a) - Wide(b)));
  LANEWISE(T, (a ^ (b & T(5))) | T(2), T((a ^ (b & T(5))) | T(2)));
  // Signed lanes must keep their sign: -9 >> 3 is -2 in s8, while the same bits in u8, 247, give
  // 30.
  LANEWISE(T, a >> 3, T(a >> 3));
  LANEWISE(T, a << 3, T(Wide(a) << 3));
  LANEWISE(T, min(a, b), std::min(a, b));
  LANEWISE(T, max(a, b), std::max(a, b));
  // select takes its second argument where the mask is set and its third elsewhere. The next line
  // picks the larger number by way of an inverted mask.
  LANEWISE(T, select((a < b) | (a == T(1)), a, T(7)), (a < b || a == 1) ? a : T(7));
  LANEWISE(T, select(~(a >= b) & (a != b), b, a), (!(a >= b) && a != b) ? b : a);
}

TEST(Vector, CalculatesWithIntegers) {
  testIntegers<u8>();
  testIntegers<s8>();
  testIntegers<u16>();
  testIntegers<s16>();
  testIntegers<u32>();
  testIntegers<s32>();
  testIntegers<s64>();
  LANEWISE(s32, a * b, s32(u32(a) * u32(b)));
  // Without the cast both factors would become int, and 65535 * 65535 overflows it.
  LANEWISE(u16, a * b, u16(u32(a) * b));
}

template <class T>
void testSaturation() {
  // a + b is calculated as int here, so the model sees the true sum before it is clamped: 200 +
  // 100 gives 255 in u8.
  LANEWISE(T, addSaturated(a, b), clampTo<T>(a + b));
  LANEWISE(T, subtractSaturated(a, b), clampTo<T>(a - b));
}

TEST(Vector, HasTheShortcutsOfSmallIntegers) {
  testSaturation<u8>();
  testSaturation<s8>();
  testSaturation<u16>();
  testSaturation<s16>();
  // Halves go up: 1 and 2 give 2.
  LANEWISE(u8, averageUp(a, b), u8((a + b + 1) / 2));
  LANEWISE(u16, averageUp(a, b), u16((a + b + 1) / 2));
  // The upper 16 bits of the full product: 65535 * 65535 gives 65534. For s16, -32768 squared is
  // 2^30 and gives 16384.
  LANEWISE(u16, multiplyHigh(a, b), u16(u32(a) * b >> 16));
  LANEWISE(s16, multiplyHigh(a, b), s16(a * b >> 16));
}

template <class T>
void testFloats() {
  // Numbers::any draws infinities but no NaN. NaNs arise here from cases such as infinity minus
  // infinity, and same() accepts any NaN for another.
  LANEWISE(T, a + b, a + b);
  LANEWISE(T, a - b, a - b);
  LANEWISE(T, a * b, a * b);
  LANEWISE(T, a / b, a / b);
  LANEWISE(T, sqrt(abs(a)), std::sqrt(std::abs(a)));
  LANEWISE(T, min(a, b), a < b ? a : b);
  LANEWISE(T, max(a, b), a > b ? a : b);
  // The comparison is by bits, so 0 has to become -0, which 0 - a would not give.
  LANEWISE(T, -a, -a);
  LANEWISE(T, select(a <= b, a, T(1)), a <= b ? a : T(1));
  // From variant 4 on, the product is not rounded before the addition; below that, product and sum
  // are each rounded.
  LANEWISE(T, multiplyAdd(a, b, a), kVariant >= 4 ? std::fma(a, b, a) : a * b + a);
}

TEST(Vector, CalculatesWithFloatingPointNumbers) {
  testFloats<float>();
  testFloats<double>();
}

TEST(Vector, MinAndMaxReturnTheSecondOperandForNan) {
  const Vec<float> nan = std::numeric_limits<float>::quiet_NaN();
  // a < b and a > b are both false when either side is NaN, so the rule a < b ? a : b ends at b.
  // The order of the arguments therefore matters.
  EXPECT_EQ(min(nan, 1.f).r[0], 1);
  EXPECT_EQ(max(nan, 1.f).r[0], 1);
  EXPECT_NE(min(Vec<float>(1), nan).r[0], 1);
  EXPECT_NE(max(Vec<float>(1), nan).r[0], 1);
}

// To and from a type with N lanes of the source.
#define CONVERTS(N, T, vectors, expected)                                          \
  lanewise<N, T>(                                                                  \
      #vectors " of " #T, [](auto a, [[maybe_unused]] auto b) { return vectors; }, \
      [](T a, [[maybe_unused]] T b) { return expected; })

TEST(Vector, ConvertsToWiderTypes) {
  CONVERTS(16, u8, convert<s16>(a), s16(a));
  CONVERTS(64, s8, convert<s16>(a), s16(a));
  CONVERTS(16, u8, convert<float>(a), float(a));
  CONVERTS(64, s8, convert<float>(a), float(a));
  CONVERTS(8, u16, convert<float>(a), float(a));
  CONVERTS(32, s16, convert<s32>(a), s32(a));
  CONVERTS(4, s32, convert<float>(a), float(a));
  CONVERTS(32, s32, convert<float>(a), float(a));
  CONVERTS(4, s32, convert<double>(a), double(a));
  CONVERTS(32, u16, convert<double>(a), double(a));
  CONVERTS(4, float, convert<double>(a), double(a));
  CONVERTS(32, float, convert<double>(a), double(a));
  CONVERTS(4, u32, convert<s64>(a), s64(a));
  // Unsigned lanes are widened with zeros: 4294967295 stays positive in s64.
  CONVERTS(32, u32, convert<s64>(a), s64(a));
}

TEST(Vector, SaturatesToNarrowerTypes) {
  CONVERTS(16, s16, saturate<u8>(a), clampTo<u8>(a));
  CONVERTS(64, s16, saturate<u8>(a), clampTo<u8>(a));
  CONVERTS(64, s16, saturate<s8>(a), clampTo<s8>(a));
  // Four bytes shrink to one, and no step between may wrap: 70000 must give 255, not its low byte
  // 112.
  CONVERTS(16, s32, saturate<u8>(a), clampTo<u8>(a));
  CONVERTS(64, s32, saturate<u8>(a), clampTo<u8>(a));
  CONVERTS(64, s32, saturate<s8>(a), clampTo<s8>(a));
  CONVERTS(8, s32, saturate<u16>(a), clampTo<u16>(a));
  CONVERTS(64, s32, saturate<u16>(a), clampTo<u16>(a));
  CONVERTS(32, s32, saturate<s16>(a), clampTo<s16>(a));
  CONVERTS(4, double, narrow(a), float(a));
  CONVERTS(32, double, narrow(a), float(a));
}

template <class T>
s32 toInteger(T x) {  // what the processor gives
  // NaN fails both comparisons and, like numbers out of range, gives -2^31. The limits are powers
  // of two, exact in float as well as in double.
  return x >= T(-2147483648.0) && x < T(2147483648.0) ? s32(x) : std::numeric_limits<s32>::min();
}

TEST(Vector, RoundsAndTruncatesToIntegers) {
  // In the default rounding mode nearbyint takes halves to the even neighbour, 2.5 to 2; truncate
  // cuts towards zero, -2.7 to -2.
  CONVERTS(4, float, round(a), toInteger(std::nearbyint(a)));
  CONVERTS(32, float, round(a), toInteger(std::nearbyint(a)));
  CONVERTS(32, float, truncate(a), toInteger(a));
  CONVERTS(4, double, round(a), toInteger(std::nearbyint(a)));
  CONVERTS(32, double, round(a), toInteger(std::nearbyint(a)));
  CONVERTS(32, double, truncate(a), toInteger(a));
}

TEST(Vector, CalculatesInWiderLanes) {
  // The function sees lanes wide enough for 60 * 255 + 255 = 15555, and the way back saturates: 60
  // * 5 + 10 = 310 gives 255.
  CONVERTS(16, u8, inWiderLanes([](auto x, auto y) { return x * 60 + y; }, a, b), clampTo<u8>(60 * a + b));
  CONVERTS(kLanes<u8>, u8, inWiderLanes([](auto x) { return x >> 2; }, a), u8(a >> 2));
  CONVERTS(kLanes<u16>, u16, inWiderLanes([](auto x, auto y) { return x + y; }, a, b), clampTo<u16>(a + b));
}

// A mask of T lanes as bytes, as bits, and as a question; N from half a register to several.
template <class T, int N>
void testMasks() {
  for (int round = 0; round < 200; ++round) {
    T a[N];
    u64 expected = 0;
    for (int i = 0; i < N; ++i) {
      a[i] = numbers.below(4) == 0;
      // Lane i belongs to bit i, the lowest bit to the first lane.
      expected |= u64(a[i] != 0) << i;
    }
    const auto mask = load<N>(a) != 0;
    ASSERT_EQ(laneBits(mask), expected);
    ASSERT_EQ(any(mask), expected != 0);
    // Shifting leaves N low ones, for instance 3 for two lanes. N must be 1 to 64, as a shift by
    // 64 is undefined.
    ASSERT_EQ(all(mask), expected == ~u64{0} >> (64 - N));
    if constexpr (N >= 16) {
      ASSERT_EQ(laneBits(lanesWhere<N>(expected)), expected);
    }
    if constexpr (N >= 16 && sizeof(T) <= 4) {
      u8 results[N];
      store(results, bytes(mask));
      for (int i = 0; i < N; ++i) ASSERT_EQ(results[i], a[i] != 0 ? 255 : 0);
    }
  }
  // With 64 random lanes, masks that are entirely empty or full hardly ever turn up, so both are
  // tested here directly.
  EXPECT_FALSE(any(Vec<T, N>(T(1)) == T(0)));
  EXPECT_TRUE(all(Vec<T, N>(T(1)) == T(1)));
}

template <class T>
void testMasksOfAllSizes() {
  testMasks<T, 16 / sizeof(T)>();
  testMasks<T, 32 / sizeof(T)>();
  testMasks<T, 64 / sizeof(T)>();
  testMasks<T, 64>();
}

TEST(Vector, TurnsMasksIntoBytesAndBits) {
  testMasksOfAllSizes<u8>();
  testMasksOfAllSizes<s16>();
  testMasksOfAllSizes<float>();
  testMasksOfAllSizes<s32>();
  testMasksOfAllSizes<double>();
}

template <class T, int N>
void testPlaces() {
  T a[N], b[N], results[N];
  // The largest case, 128 lanes of u8, reaches 127 in a and 227 in b, so no value wraps and equal
  // places in a and b differ.
  for (int i = 0; i < N; ++i) a[i] = T(i), b[i] = T(i + 100);
  store(results, reverse(load<N>(a)));
  for (int i = 0; i < N; ++i) ASSERT_EQ(results[i], a[N - 1 - i]) << N << " lanes";
  if constexpr (Vec<T, N>::kWhole) {
    // The halves are those of the whole vector, also across registers. Four lanes give a0 b0 a1 b1
    // below and a2 b2 a3 b3 above.
    store(results, zipLower(load<N>(a), load<N>(b)));
    for (int i = 0; i < N; ++i) ASSERT_EQ(results[i], i % 2 ? b[i / 2] : a[i / 2]);
    store(results, zipUpper(load<N>(a), load<N>(b)));
    for (int i = 0; i < N; ++i) ASSERT_EQ(results[i], i % 2 ? b[N / 2 + i / 2] : a[N / 2 + i / 2]);
  }
  // Partial loads and stores touch nothing else.
  for (int count = 0; count <= N; ++count) {
    // A load of 0 lanes gives only zeros, so the OR changes nothing, and lanes from count on are
    // zero.
    const auto part = load<N>(a, count) | load<N>(b, 0);
    store(results, part);
    for (int i = 0; i < N; ++i) ASSERT_EQ(results[i], i < count ? a[i] : T(0));
    // Filled with b first, so that a store of count lanes that writes too far shows.
    std::copy_n(b, N, results);
    store(results, load<N>(a), count);
    for (int i = 0; i < N; ++i) ASSERT_EQ(results[i], i < count ? a[i] : b[i]);
  }
}

template <class T>
void testPlacesOfAllSizes() {
  testPlaces<T, 16 / sizeof(T)>();
  testPlaces<T, 32 / sizeof(T)>();
  testPlaces<T, 64 / sizeof(T)>();
  testPlaces<T, 128 / sizeof(T)>();
}

TEST(Vector, MovesLanes) {
  testPlacesOfAllSizes<u8>();
  testPlacesOfAllSizes<u16>();
  testPlacesOfAllSizes<float>();
  testPlacesOfAllSizes<u64>();
}

TEST(Vector, AddsLanes) {
  // 2^53 swallows a one: the sum tells in which order the lanes were added.
  const double values[8] = {9007199254740992, 1, 1, 0, -9007199254740992, 1, 0, 1};
  // If lane i first meets lane i + 4, the large numbers cancel and 0 + 2 + 1 + 1 = 4 remains. From
  // left to right two ones would be lost.
  EXPECT_EQ(sum(load<8>(values)), 4);
  const s32 more[16] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
  EXPECT_EQ(sum(load<16>(more)), 136);

  const s16 a[16] = {-32768, -32768, 3, 4, 5}, b[16] = {-32768, -32768, 10, -1, 2};
  u32 pairs[8];
  store(pairs, as<u32>(multiplyAddPairs(load<16>(a), load<16>(b))));
  // Twice (-32768)^2 is 2^31, one more than s32 can hold, so the pairs are read as u32. The next
  // pair is 3 * 10 - 4 = 26.
  EXPECT_EQ(pairs[0], 1u << 31);
  EXPECT_EQ(pairs[1], 26u);
  EXPECT_EQ(pairs[2], 10u);
  const u8 c[16] = {255, 255, 255, 255, 255, 255, 255, 255, 7};
  u64 sums[2];
  store(sums, sumDifferences(load<16>(c), 0));
  // Each sum covers eight bytes: 8 * 255 = 2040, then the single 7.
  EXPECT_EQ(sums[0], 2040u);
  EXPECT_EQ(sums[1], 7u);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
