// The vector functions that no export reaches. Their last bits are part of what they promise: the values
// below are for the variants 0 to 3, and for 4 and 5, which multiply and add in one step.
#include "unexported/vecmath/vecmath.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "support/hash.h"
#include "support/numbers.h"
#include "unexported/vecmath/fast_power.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr float kNan = std::numeric_limits<float>::quiet_NaN(), kGreatest = std::numeric_limits<float>::max();

template <class T>
T valueOf(auto kernel, ZepStatus expected, T x) {
  T value;
  EXPECT_EQ(mapElements(kernel, &value, 1, &x), expected) << x;
  return value;
}

template <class T>
struct Case {
  T x, sine, cosine;
  ZepStatus status = zepStsNoErr;
};

template <Accuracy kAccuracy, class T>
void check(std::vector<Case<T>> cases) {
  for (const auto& [x, sine, cosine, status] : cases) {
    // Sine and cosine of one x must report the same status.
    const T sineNow = valueOf(SineOrCosine<kAccuracy, false>(), status, x);
    const T cosineNow = valueOf(SineOrCosine<kAccuracy, true>(), status, x);
    EXPECT_TRUE(same(sineNow, sine)) << "sin " << x << " = " << sineNow << ", accuracy " << int(kAccuracy);
    EXPECT_TRUE(same(cosineNow, cosine))
        << "cos " << x << " = " << cosineNow << ", accuracy " << int(kAccuracy);
  }
}

TEST(VectorSine, ListedValuesOfFloats) {
  // This float lies a little above pi, so its sine is slightly negative, and so is the cosine of
  // its half.
  constexpr float kPi = 0x1.921fb6p1f;
  // These values hold for every accuracy and variant. Infinity is outside the domain and is
  // reported, while a NaN passes through without a report.
  const std::vector<Case<float>> ofAll = {
      {0, 0, 1},
      {-0.f, -0.f, 1},
      {1e-45f, 1e-45f, 1},
      {10000.001f, -0x1.39e6b2p-2f, -0x1.e759bap-1f},  // the first large one
      {-1e10f, 0x1.f334c8p-2f, 0x1.bf098ap-1f},
      {kGreatest, -0x1.0b3366p-1f, 0x1.b4bf2cp-1f},
      {kInfinity, kNan, kNan, zepStsDomain},
      {kNan, kNan, kNan}};
  check<Accuracy::accurate>(ofAll);
  check<Accuracy::medium>(ofAll);
  check<Accuracy::fast>(ofAll);

  check<Accuracy::accurate, float>({{1, 0x1.aed548p-1f, 0x1.14a282p-1f},
                                    {-1, -0x1.aed548p-1f, 0x1.14a282p-1f},
                                    {kPi / 2, 1, -0x1.777a5cp-25f},
                                    {10000, -0x1.38f2fap-2f, -0x1.e780e8p-1f}});
  // Results may differ in the last bit where products and sums are fused, so kFuses picks between
  // the two.
  check<Accuracy::medium, float>({{1, 0x1.aed548p-1f, 0x1.14a28p-1f},
                                  {3, 0x1.210386p-3f, kFuses ? -0x1.fae04ap-1f : -0x1.fae04cp-1f},
                                  {kPi, -0x1.777a5cp-24f, kFuses ? -0x1.fffffep-1f : -1},
                                  {0x1p-24f, 0x1p-24f, kFuses ? 1 : 0x1.fffffep-1f}});
  check<Accuracy::fast, float>({{1, 0x1.aede74p-1f, 0x1.14a698p-1f},
                                {1e-30f, 0x1.447b3ap-100f, 1},
                                {10000, -0x1.38eefp-2f, -0x1.e776bp-1f},
                                {kPi, -8.74127508e-08f, kFuses ? -0x1.ffffa6p-1f : -0x1.ffffa4p-1f}});
}

TEST(VectorSine, ListedValuesOfDoubles) {
  constexpr double kInf = kInfinity;
  const std::vector<Case<double>> ofAll = {
      {0, 0, 1},
      {-0., -0., 1},
      {5e-324, 5e-324, 1},
      {1.7976931348623157e308, 0.004961954789184062, -0.9999876894265599},
      {-kInf, kNan, kNan, zepStsDomain},
      {kNan, kNan, kNan}};
  check<Accuracy::accurate>(ofAll);
  check<Accuracy::medium>(ofAll);
  check<Accuracy::fast>(ofAll);

  // The double nearest to half of pi is a little less than it, and its cosine must show the
  // difference: 6.1e-17.
  check<Accuracy::accurate, double>({{1, 0.8414709848078965, 0.5403023058681398},
                                     {-100, 0.5063656411097588, 0.8623188722876839},
                                     {1.5707963267948966, 1, 6.123233995736766e-17},
                                     {65536.0034920659, 0.6895405447305021, -0.7242470829577171},
                                     {65536.04, 0.6626461841990661, -0.7489325968112333},
                                     {0x1p24, -0.7795636732177778, 0.6263229832915329},
                                     {1e22, -0.8522008497671888, 0.523214785395139},
                                     {1e300, -0.8178819121159085, -0.5753861119575491}});
  // For variant 0 and those from 4 on no medium values are listed; their last bits are covered by
  // the hashes in KeepTheirLastBits.
  if (kVariant > 0 && kVariant < 4)
    check<Accuracy::medium, double>({{1, 0.8414709848078965, 0.5403023058681397},
                                     {3.141592653589793, 1.2246467991473532e-16, -0.9999999999999999}});
  if (kVariant < 4)
    check<Accuracy::fast, double>(
        {{1, 0.8414709796697977, 0.5403023086701383}, {1e22, -0.8522008497671888, 0.5232147853951389}});
  EXPECT_EQ(fastSineOfElement(0x1p24 + 2, false), 0.8939268335654238);
  EXPECT_EQ(fastSineOfElement(-1, false), -0.8414709848078965);
}

// The greatest difference from the scalar functions, for angles up to 9000.
template <class T, Accuracy kAccuracy, bool kCosine>
double greatestError() {
  Numbers numbers;
  std::vector<T> x(20000), result(x.size());
  for (T& angle : x) angle = T(numbers.below(1 << 30) * 0x1p-30 * 9000);
  mapElements(SineOrCosine<kAccuracy, kCosine>(), result.data(), int(x.size()), x.data());
  double greatest = 0;
  for (std::size_t i = 0; i < x.size(); ++i) {
    // The reference is computed in double from the very x that was drawn, after its rounding to T,
    // so only the error of the result counts.
    const double exact = kCosine ? zepsScalarCos_64f(x[i]) : zepsScalarSin_64f(x[i]);
    greatest = std::max(greatest, std::abs(result[i] - exact));
  }
  return greatest;
}

template <class T, Accuracy kAccuracy>
void expectErrorsBelow(double limit) {
  EXPECT_LT((greatestError<T, kAccuracy, false>()), limit);
  EXPECT_LT((greatestError<T, kAccuracy, true>()), limit);
}

TEST(VectorSine, IsAsAccurateAsItsName) {
  // Limits are absolute errors. 2^-24 is the spacing of floats from 0.5 to 1, and 2^-53 that of
  // doubles, so accurate floats stay within 0.7 of a step there.
  expectErrorsBelow<float, Accuracy::accurate>(0.7 * 0x1p-24);
  expectErrorsBelow<float, Accuracy::medium>(4 * 0x1p-24);
  expectErrorsBelow<float, Accuracy::fast>(0x1p-12);
  expectErrorsBelow<double, Accuracy::accurate>(0x1.01p-53);
  expectErrorsBelow<double, Accuracy::medium>(4 * 0x1p-53);
  expectErrorsBelow<double, Accuracy::fast>(0x1p-24);
}

// y comes first, as for atan2, and no pair of arguments may give an error status, not even two
// zeros or a NaN.
template <Accuracy kAccuracy>
float angleOf(float y, float x) {
  float angle;
  EXPECT_EQ(mapElements(ArcTangent<kAccuracy>(), &angle, 1, &y, &x), zepStsNoErr);
  return angle;
}

template <Accuracy kAccuracy>
void testAngles(double limit) {
  constexpr float kInf = kInfinity;
  // Signs of zeros choose the side: with y a zero, x = -0 counts as negative and gives pi with the
  // sign of y. Two infinities act like equal numbers, so {kInf, kInf} gives an eighth of a turn.
  // The pairs of 2^124 and of numbers below 2^-126 check that no step in between overflows or
  // loses a small number: 2^-130 over 2^-128 is still 1/4.
  const struct {
    float y, x, angle;
  } cases[] = {
      {0, -0.f, kPi},
      {-0.f, -0.f, -kPi},
      {-0.f, 0, -0.f},
      {5, -0.f, kPi / 2},
      {0, -5, kPi},
      {-3, -kInf, -kPi},
      {-3, kInf, -0.f},
      {kInf, kInf, kPi / 4},
      {-kInf, -kInf, -2.3561945f},
      {0x1p124f, 0x1p124f, kPi / 4},
      {0x1p-130f, 0x1p-128f, 0x1.f5b76p-3f},
      {1e-39f, 1, 1e-39f},
      {1e-39f, -1, kPi},
      {1, kNan, kNan},
      {kNan, 0, kNan},
  };
  for (const auto& [y, x, angle] : cases)
    EXPECT_TRUE(same(angleOf<kAccuracy>(y, x), angle)) << y << ", " << x << ", accuracy " << int(kAccuracy);

  Numbers numbers;
  for (int i = 0; i < 20000; ++i) {
    const float y = float(numbers.below(2000) - 1000) / 64, x = float(numbers.below(2000) - 1000) / 64;
    ASSERT_NEAR(angleOf<kAccuracy>(y, x), std::atan2(double(y), double(x)), limit) << y << ", " << x;
  }
}

TEST(VectorAngle, IsAsAccurateAsItsName) {
  testAngles<Accuracy::accurate>(2e-7);
  testAngles<Accuracy::medium>(5e-7);
  testAngles<Accuracy::fast>(2e-4);
}

TEST(VectorAngle, ListedValues) {
  EXPECT_EQ(angleOf<Accuracy::medium>(1, 1), 0x1.921fb4p-1f);
  EXPECT_EQ(angleOf<Accuracy::medium>(-1, -1), -0x1.2d97c8p1f);
  EXPECT_EQ(angleOf<Accuracy::accurate>(0.375f, 1), 0x1.6f6194p-2f);
  EXPECT_EQ(angleOf<Accuracy::accurate>(1.75f, 1), kVariant == 5 ? 0x1.0d38f4p0f : 0x1.0d38f2p0f);
  EXPECT_EQ(angleOf<Accuracy::accurate>(-2, 1), -0x1.1b6e1ap0f);
}

template <Accuracy kAccuracy>
void testErrorsOfPowers(double limit) {
  Numbers numbers;
  std::vector<float> x(20000), power(x.size());
  // Mantissas from 1 to 2 with exponents from -30 to 29. To the power 2.7 that stays below 2^81,
  // so nothing overflows.
  for (float& number : x)
    number = std::ldexp(1 + float(numbers.below(1 << 23)) / (1 << 23), numbers.below(60) - 30);
  for (float exponent : {2.7f, -0.3f}) {
    EXPECT_EQ(raiseElements<kAccuracy>(x.data(), exponent, power.data(), int(x.size())), zepStsNoErr);
    // The powers span many magnitudes, so the quotient is held against 1: the limit is a relative
    // error.
    for (std::size_t i = 0; i < x.size(); ++i)
      ASSERT_NEAR(power[i] / std::pow(double(x[i]), double(exponent)), 1, limit) << x[i] << "^" << exponent;
  }
}

TEST(VectorPower, IsAsAccurateAsItsName) {
  testErrorsOfPowers<Accuracy::medium>(5e-7);
  testErrorsOfPowers<Accuracy::fast>(2e-4);
}

// Cube roots differ more: there are values for the variants 0 and 3, 1 and 2, 4, and 5.
float ofVariant(float first, float second, float third, float fourth) {
  // Once 5 and 4 are decided, 0 to 3 remain, and the remainder by 3 is 0 just for 0 and 3.
  return kVariant == 5 ? fourth : kVariant == 4 ? third : kVariant % 3 ? second : first;
}

TEST(VectorPower, ListedValues) {
  constexpr float kThird = 1 / 3.f;
  const auto medium = raiseElements<Accuracy::medium>, fast = raiseElements<Accuracy::fast>;
  // Any number to the power 0 is 1, a NaN too. 1e13^-3 would be 1e-39, below the normal floats,
  // and is expected as 0 without a report. A zero to a negative power is infinite and reported,
  // with the sign of -0 kept for -3 and for -1/3. A power too great for a float, as 1e-30^-2,
  // reports the same singularity. Of -8, medium refuses the power 1/3, while fast finds the cube
  // root, about -2.
  const struct {
    ZepStatus (*raise)(const float*, float, float*, int);
    float x, exponent, power;
    ZepStatus status = zepStsNoErr;
  } cases[] = {
      {medium, kNan, -0.f, 1},
      {medium, 0x1.0e7a26p0f, 4, 0x1.3f0234p0f},  // three products
      {medium, 0, -2, kInfinity, zepStsSingularity},
      {medium, -0.f, -3, -kInfinity, zepStsSingularity},
      {medium, 1e13f, -3, 0},
      {medium, 2, 10, 1024},
      {medium, 2, 94, 0x1p94f},
      {medium, -8, kThird, kNan, zepStsDomain},
      {fast, -2, 9, -512},
      {fast, 1e-30f, -2, kInfinity, zepStsSingularity},
      {fast, 0.5f, -3.5f, kFuses ? 0x1.69fc0ep3f : 0x1.69fc0cp3f},
      {fast, 10, 2.5f, 316.25140380859375f},
      {fast, -8, kThird, ofVariant(-0x1.0001cp1f, -2, -0x1.0001cp1f, -2)},
      {fast, 27, kThird, ofVariant(0x1.8000ecp1f, 3, 0x1.8000ecp1f, 0x1.80000ep1f)},
      {fast, 8, -kThird, ofVariant(0x1.fff90ep-2f, 0.5f, 0x1.fff90ep-2f, 0.5f)},
      {fast, 27, -kThird, ofVariant(0x1.5553bp-2f, kThird, 0x1.5553bp-2f, 0x1.55553cp-2f)},
      {fast, 27, 2 * kThird, ofVariant(0x1.1ffeaap3f, 9, 0x1.1ffeaep3f, 0x1.20000cp3f)},
      {fast, -8, 2 * kThird, ofVariant(0x1.00036p2f, 4, 0x1.00036p2f, 4)},
      {fast, 0x1p-149f, kThird, 0x1.428a3p-50f},
      {fast, -0.f, kThird, -0.f},
      {fast, -kInfinity, 2 * kThird, kInfinity},
      {fast, -0.f, -kThird, -kInfinity, zepStsSingularity},
  };
  for (const auto& [raise, x, exponent, power, status] : cases) {
    float result;
    EXPECT_EQ(raise(&x, exponent, &result, 1), status) << x << "^" << exponent;
    EXPECT_TRUE(same(result, power)) << x << "^" << exponent << " = " << result
                                     << (raise == fast ? ", fast" : "");
  }
  // 3^11 is 177147; the medium power of these variants ends one float step, 1/64, above it.
  if (kVariant < 4) {
    const float three = 3;
    float power;
    medium(&three, 11, &power, 1);
    EXPECT_EQ(power, 177147.015625f);
  }
}

// From 2^-octaves to 2^octaves
template <class T>
std::vector<T> manyNumbers(int octaves) {
  // A fixed start for the numbers, since the expected hashes hold only for the same input.
  Numbers numbers(kSameInEveryRun);
  std::vector<T> x(5000);
  for (T& number : x) {
    const T mantissa = 1 + T(numbers.below(1 << 30)) / (1 << 30);
    number = std::ldexp(mantissa, numbers.below(2 * octaves) - octaves);
  }
  return x;
}

template <class T>
void addResults(u32& hash, auto kernel, const std::vector<T>& x, const auto&... others) {
  std::vector<T> results(x.size());
  mapElements(kernel, results.data(), int(x.size()), x.data(), others.data()...);
  // The hash so far goes into the next one, so it depends on the order of the calls as well as on
  // the bits.
  hash = hashOf(results, hash);
}

struct Hashes {
  u32 sines, sinesOfDoubles, angles, powers, cubeRoots;

  template <Accuracy kAccuracy>
  void add(const std::vector<float>& x, const std::vector<float>& y, const std::vector<double>& doubles) {
    addResults(sines, SineOrCosine<kAccuracy, false>(), x);
    addResults(sines, SineOrCosine<kAccuracy, true>(), x);
    addResults(sinesOfDoubles, SineOrCosine<kAccuracy, false>(), doubles);
    addResults(sinesOfDoubles, SineOrCosine<kAccuracy, true>(), doubles);
    addResults(angles, ArcTangent<kAccuracy>(), y, x);
  }
};

TEST(VectorFunctions, KeepTheirLastBits) {
  // One row for each variant from 0 to 5, in the order of the fields. Rows 1 and 2 are equal; row
  // 3 differs from them only in the cube roots, which it shares with row 0.
  constexpr Hashes kExpected[] = {{0x431BF976, 0xAD71C824, 0xC91B3DF3, 0xBBF1A63A, 0x50F960EE},
                                  {0x431BF976, 0x824A4FE5, 0xC91B3DF3, 0xBBF1A63A, 0xD456C5A2},
                                  {0x431BF976, 0x824A4FE5, 0xC91B3DF3, 0xBBF1A63A, 0xD456C5A2},
                                  {0x431BF976, 0x824A4FE5, 0xC91B3DF3, 0xBBF1A63A, 0x50F960EE},
                                  {0x021A349C, 0x0CCCB665, 0x93FE7928, 0xA6B8ECEB, 0x52BAA7E5},
                                  {0x021A349C, 0x2835E1CE, 0x93FE7928, 0xA6B8ECEB, 0xB48F6D4D}};
  const std::vector<float> positive = manyNumbers<float>(20);
  // Reversed, so that an angle's x and y come from different draws, with every second number
  // negative. Of the powers, only the cube roots take x with its signs; the others get the
  // positive numbers.
  std::vector<float> x(positive.rbegin(), positive.rend());
  for (std::size_t i = 0; i < x.size(); i += 2) x[i] = -x[i];
  const std::vector<double> doubles = manyNumbers<double>(60);

  Hashes hashes{};
  hashes.add<Accuracy::accurate>(x, positive, doubles);
  hashes.add<Accuracy::medium>(x, positive, doubles);
  hashes.add<Accuracy::fast>(x, positive, doubles);
  // 31.7 drives the large numbers beyond the range of a float, so results that overflow are hashed
  // too.
  for (const float exponent : {-0.1f, 31.7f}) {
    addResults(hashes.powers, MediumPower{exponent}, positive);
    addResults(hashes.powers, FastPower{exponent}, positive);
  }
  addResults(hashes.cubeRoots, PowerOfCubeRoot<1>(), x);
  addResults(hashes.cubeRoots, PowerOfCubeRoot<-1>(), x);
  addResults(hashes.cubeRoots, PowerOfCubeRoot<2>(), x);

  const Hashes& expected = kExpected[kVariant];
  EXPECT_EQ(hashes.sines, expected.sines);
  EXPECT_EQ(hashes.sinesOfDoubles, expected.sinesOfDoubles);
  EXPECT_EQ(hashes.angles, expected.angles);
  EXPECT_EQ(hashes.powers, expected.powers);
  EXPECT_EQ(hashes.cubeRoots, expected.cubeRoots);
}

TEST(VectorFunctions, CheckTheLengthThenThePointers) {
  float x = 1;
  for (const auto function : {zepsVecSin_32f, zepsVecCos_32f}) {
    EXPECT_EQ(function(nullptr, nullptr, 0), zepStsSizeErr);
    EXPECT_EQ(function(nullptr, &x, 1), zepStsNullPtrErr);
    EXPECT_EQ(function(&x, nullptr, 1), zepStsNullPtrErr);
  }
  EXPECT_EQ(zepsAtan2_32f(&x, nullptr, &x, 1), zepStsNullPtrErr);
  // Whole, half, third and other exponents: whichever is given, the same checks must come first.
  for (const float exponent : {3.f, -2.f, 0.5f, 1 / 3.f, 2.7f}) {
    EXPECT_EQ(raiseElements<Accuracy::fast>(nullptr, exponent, nullptr, 0), zepStsSizeErr);
    EXPECT_EQ(raiseElements<Accuracy::fast>(nullptr, exponent, &x, 1), zepStsNullPtrErr);
  }
  // Calls that were refused may not write to their destination, which was x in some.
  EXPECT_EQ(x, 1);
}

TEST(VectorFunctions, HaveTheFloatingPointEnvironmentToThemselves) {
  constexpr std::uint32_t kFlags = 0x3F, kFlushAndTruncate = 0xFFC0;
  // The first number is subnormal and would count as 0 if the caller's flushing held inside; the
  // infinity would raise the flag for invalid operations.
  const double x[] = {1e-310, 1, 1e22, double(kInfinity)};
  double expected[4], result[4];
  zepsSin_64f(x, expected, 4);

  // The caller's state: small numbers flushed to zero, rounding towards zero, and one flag, 0x10,
  // already set.
  loadMxcsr(kFlushAndTruncate | 0x10);
  loadX87Control(0x27E);  // with traps
  zepsSin_64f(x, result, 4);
  // States are read right after the calls, and the usual ones are back before the checks, so that
  // gtest does not run under the odd modes.
  const std::uint32_t callers = getMxcsr();
  const std::uint16_t control = getX87Control();
  loadMxcsr(kDefaultMxcsr | kFlags);
  loadX87Control(0x37F);
  // Overwrites the fourth result, which is not compared: 24 bytes are three doubles.
  zepsCos_64f(x, result + 3, 1);
  const std::uint32_t cleaned = getMxcsr();
  loadMxcsr(kDefaultMxcsr);

  EXPECT_EQ(std::memcmp(result, expected, 24), 0);
  // The caller gets its modes and its one flag back exactly, with none added for the infinity.
  EXPECT_EQ(callers, kFlushAndTruncate | 0x10);
  EXPECT_EQ(control, 0x27E);
  // With the default modes, flags set before are cleared instead, and only 0x20, for an inexact
  // result, remains.
  EXPECT_EQ(cleaned, kDefaultMxcsr | 0x20);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
