// The vector functions in all accuracies, and the frame that they share.
#include "vecmath/vecmath.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "support/guarded.h"
#include "support/numbers.h"
#include "vecmath/arc_tangent.h"
#include "vecmath/power.h"
#include "vecmath/sine.h"

namespace zep::ZEP_VARIANT {
namespace {

template <class T>
constexpr T kInfinity = std::numeric_limits<T>::infinity();
template <class T>
constexpr T kNan = std::numeric_limits<T>::quiet_NaN();
constexpr float kGreatest = std::numeric_limits<float>::max();

template <class T>
struct Case {
  T x, sine, cosine;
  ZepStatus status = zepStsNoErr;
};

template <class T>
void check(std::vector<Case<T>> cases, ZepStatus (*sineOf)(const T*, T*, int),
           ZepStatus (*cosineOf)(const T*, T*, int)) {
  for (const Case<T>& c : cases) {
    T sine, cosine;
    EXPECT_EQ(sineOf(&c.x, &sine, 1), c.status) << c.x;
    EXPECT_EQ(cosineOf(&c.x, &cosine, 1), c.status) << c.x;
    EXPECT_TRUE(same(sine, c.sine)) << "sin " << c.x << " = " << sine;
    EXPECT_TRUE(same(cosine, c.cosine)) << "cos " << c.x << " = " << cosine;
  }
}

TEST(VectorSine, ListedValues) {
  check<float>({{0, 0, 1},
                {-0.f, -0.f, 1},
                {1e-45f, 1e-45f, 1},
                {1, 0x1.aed548p-1f, 0x1.14a282p-1f},
                {-1, -0x1.aed548p-1f, 0x1.14a282p-1f},
                {0x1.921fb6p+0f, 1, -0x1.777a5cp-25f},
                {10000, -0x1.38f2fap-2f, -0x1.e780e8p-1f},
                {10000.001f, -0x1.39e6b2p-2f, -0x1.e759bap-1f},
                {kGreatest, -0x1.0b3366p-1f, 0x1.b4bf2cp-1f},
                {kInfinity<float>, kNan<float>, kNan<float>, zepStsDomain},
                {kNan<float>, kNan<float>, kNan<float>}},
               zepsVecSin_32f, zepsVecCos_32f);
  check<double>({{0, 0, 1},
                 {-0., -0., 1},
                 {5e-324, 5e-324, 1},
                 {1, 0.8414709848078965, 0.5403023058681398},
                 {100, -0.5063656411097588, 0.8623188722876839},
                 {1.5707963267948966, 1, 6.123233995736766e-17},
                 {0x1p24, -0.7795636732177778, 0.6263229832915329},
                 {1e22, -0.8522008497671888, 0.523214785395139},
                 {1.7976931348623157e308, 0.004961954789184062, -0.9999876894265599},
                 {-kInfinity<double>, kNan<double>, kNan<double>, zepStsDomain},
                 {kNan<double>, kNan<double>, kNan<double>}},
                zepsSin_64f, zepsCos_64f);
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
  expectErrorsBelow<float, Accuracy::accurate>(0.7 * 0x1p-24);
  expectErrorsBelow<float, Accuracy::medium>(4 * 0x1p-24);
  expectErrorsBelow<float, Accuracy::fast>(0x1p-12);
  expectErrorsBelow<double, Accuracy::accurate>(0x1p-53);
  expectErrorsBelow<double, Accuracy::medium>(4 * 0x1p-53);
  expectErrorsBelow<double, Accuracy::fast>(0x1p-24);
}

template <Accuracy kAccuracy>
void testAngles(double limit) {
  constexpr float kInf = kInfinity<float>, kPi = 0x1.921fb6p1f;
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
      {1e-39f, 1, 1e-39f},
      {1e-39f, -1, kPi},
      {1, kNan<float>, kNan<float>},
      {kNan<float>, 0, kNan<float>},
  };
  const auto angleOf = [](float y, float x) {
    float angle;
    EXPECT_EQ(mapElements(ArcTangent<kAccuracy>(), &angle, 1, &y, &x), zepStsNoErr);
    return angle;
  };
  for (const auto& [y, x, angle] : cases)
    EXPECT_TRUE(same(angleOf(y, x), angle)) << y << ", " << x << ", accuracy " << int(kAccuracy);

  Numbers numbers;
  for (int i = 0; i < 20000; ++i) {
    const float y = float(numbers.below(2000) - 1000) / 64, x = float(numbers.below(2000) - 1000) / 64;
    ASSERT_NEAR(angleOf(y, x), std::atan2(double(y), double(x)), limit) << y << ", " << x;
  }
}

TEST(VectorAngle, IsAsAccurateAsItsName) {
  testAngles<Accuracy::accurate>(1.3e-7);
  testAngles<Accuracy::medium>(5e-7);
  testAngles<Accuracy::fast>(2e-4);
}

TEST(VectorPower, InLowerAccuracy) {
  const auto fast = [](float x, float exponent) {
    float power;
    raiseElements<Accuracy::fast>(&x, exponent, &power, 1);
    return power;
  };
  Numbers numbers;
  for (int i = 0; i < 20000; ++i) {
    const float x = std::ldexp(1 + float(numbers.below(1 << 23)) / (1 << 23), numbers.below(60) - 30);
    for (float exponent : {2.7f, -0.3f}) {
      const double exact = std::pow(double(x), double(exponent));
      ASSERT_NEAR(fast(x, exponent) / exact, 1, 2e-4) << x << "^" << exponent;
    }
  }
  EXPECT_EQ(fast(-8, 3), -512);

  constexpr float kThird = 1 / 3.f;
  EXPECT_EQ(fast(-27, kThird), -3);
  EXPECT_EQ(fast(-8, -kThird), -0.5f);
  EXPECT_EQ(fast(-8, 2 * kThird), 4);
  EXPECT_EQ(fast(0x1p-149f, kThird), 0x1.428a3p-50f);
  float x[] = {-0.f, 8}, power[2];
  EXPECT_EQ(raiseElements<Accuracy::fast>(x, -kThird, power, 2), zepStsSingularity);
  EXPECT_EQ(power[0], -kInfinity<float>);
  EXPECT_EQ(power[1], 0.5f);
}

// A kernel that finishes every third number, with the status that the number says.
struct Thirds {
  template <int N>
  Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    return {x * 2, x * (1.f / 3) != convert<float>(truncate(x * (1.f / 3)))};
  }
  ZepStatus finish(float x, float& result) const {
    result = -x;
    return ZepStatus(x);
  }
};

TEST(VectorFrame, FinishesWhatTheFormulaLeavesAndKeepsTheLastStatus) {
  for (int n = 1; n <= 100; ++n) {
    Guarded<float> row(n, 1, n % 2 ? Edge::left : Edge::right);
    for (int i = 0; i < n; ++i) row.data[i] = float(i);
    EXPECT_EQ(mapElements(Thirds(), row.data, n, row.data), (n - 1) / 3 * 3);
    for (int i = 0; i < n; ++i) ASSERT_EQ(row.data[i], i % 3 ? 2 * i : -i) << n;
  }
}

TEST(VectorFrame, ChecksTheLengthThenThePointers) {
  float x = 1;
  EXPECT_EQ(zepsVecSin_32f(nullptr, nullptr, 0), zepStsSizeErr);
  EXPECT_EQ(zepsVecSin_32f(nullptr, &x, 1), zepStsNullPtrErr);
  EXPECT_EQ(zepsVecSin_32f(&x, nullptr, 1), zepStsNullPtrErr);
  EXPECT_EQ(x, 1);
}

TEST(VectorFrame, HasTheFloatingPointEnvironmentToItself) {
  constexpr std::uint32_t kFlags = 0x3F, kFlushAndTruncate = 0xFFC0;
  const double x[] = {1e-310, 1, 1e22, kInfinity<double>};
  double expected[4], result[4];
  zepsSin_64f(x, expected, 4);

  loadMxcsr(kFlushAndTruncate | 0x10);
  loadX87Control(0x27E);  // with traps
  zepsSin_64f(x, result, 4);
  const std::uint32_t callers = getMxcsr();
  const std::uint16_t control = getX87Control();
  loadMxcsr(kDefaultMxcsr | kFlags);
  loadX87Control(0x37F);
  zepsSin_64f(x, result, 1);
  const std::uint32_t cleaned = getMxcsr();
  loadMxcsr(kDefaultMxcsr);

  EXPECT_EQ(std::memcmp(result, expected, 8), 0);
  EXPECT_EQ(callers, kFlushAndTruncate | 0x10);
  EXPECT_EQ(control, 0x27E);
  EXPECT_EQ(cleaned, kDefaultMxcsr | 0x20);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
