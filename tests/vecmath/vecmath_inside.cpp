// Vector functions in all accuracies: listed values to the bit, and the largest errors.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "primitives/precise.h"
#include "support/numbers.h"
#include "vecmath/arc_tangent.h"
#include "vecmath/power.h"
#include "vecmath/vecmath.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr Accuracy kFast = Accuracy::fast, kMedium = Accuracy::medium, kHigh = Accuracy::high;
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNan = std::numeric_limits<double>::quiet_NaN();

// Sends one number through the same vector frame that serves whole arrays, so the kernel works on
// an incomplete vector. Further inputs follow x in the order the kernel takes them; for Angle that
// is y, then x.
template <class Kernel, class T, class... S>
T valueOf(const Kernel& kernel, T x, S... others) {
  T value;
  mapVector(kernel, 1, &value, &x, &others...);
  return value;
}
template <Accuracy kAccuracy, class T>
T sine(T x) {
  return valueOf(SineOrCosine<T, kAccuracy, Wave::sine>{}, x);
}
template <Accuracy kAccuracy, class T>
T cosine(T x) {
  return valueOf(SineOrCosine<T, kAccuracy, Wave::cosine>{}, x);
}

template <class T>
struct Case {
  T x, sine, cosine;
};
// The accuracy is given first and T explicitly, since a braced list does not let T be deduced.
template <Accuracy kAccuracy, class T>
void testWaves(std::initializer_list<Case<T>> cases) {
  for (const Case<T>& c : cases) {
    EXPECT_TRUE(same(sine<kAccuracy>(c.x), c.sine)) << "sin " << c.x << ", accuracy " << int(kAccuracy);
    EXPECT_TRUE(same(cosine<kAccuracy>(c.x), c.cosine)) << "cos " << c.x << ", accuracy " << int(kAccuracy);
  }
}

TEST(VectorSine, OfListedFloats) {
  // The float nearest to pi is a little too great, so the cosine of its half is -4.37e-08 and not
  // 0.
  constexpr float kPi = 0x1.921fb6p1f;
  testWaves<kHigh, float>({
      {1, 0.84147096f, 0.54030234f},
      {1e4f, -0.30561438f, -0.95215535f},
      {kPi / 2, 1, -4.37113883e-08f},
      {0x1p-149f, 0x1p-149f, 1},
  });
  // Where kFuses changes the rounding, two neighbouring floats are listed.
  testWaves<kMedium, float>({
      {1, 0.84147096f, 0.5403023f},
      {3, 0.14112f, kFuses ? -0.98999244f : -0.9899925f},
  });
  // The fast results are off in the fourth or fifth decimal, but still fixed to the bit: sin 1 is
  // 0.84154093 here and 0.84147096 in high accuracy.
  testWaves<kFast, float>({
      {1, 0.84154093f, 0.5403335f},
      {1e4f, -0.30559897f, -0.9520774f},
  });
  // Above 10000 the three accuracies must give the same bits, while at 1e4 itself fast and high
  // still differ. Infinities and NaNs give NaN, and -0 keeps its sign.
  const auto testLarge = [&]<Accuracy kAccuracy>() {
    testWaves<kAccuracy, float>({
        {10000.001f, -0.3065441f, -0.95185643f},  // just above 10000
        {-1e10f, 0.48750603f, 0.87311965f},
        {0x1.fffffep127f, -0.5218765f, 0.853021f},
        {-0.f, -0.f, 1},
        {float(kInfinity), float(kNan), float(kNan)},
        {float(kNan), float(kNan), float(kNan)},
    });
  };
  testLarge.operator()<kFast>();
  testLarge.operator()<kMedium>();
  testLarge.operator()<kHigh>();
}

TEST(VectorSine, OfListedDoubles) {
  // 1.5707963267948966 is the double just below half of pi, which leaves the cosine 6.1e-17. The
  // greatest double checks the reduction of an angle by an enormous number of turns.
  testWaves<kHigh, double>({
      {1, 0.8414709848078965, 0.5403023058681398},
      {100, -0.5063656411097588, 0.8623188722876839},
      {1.5707963267948966, 1, 6.123233995736766e-17},
      {2.5e-8, 2.4999999999999996e-08, 0.9999999999999997},
      {5e-324, 5e-324, 1},
      {-0.0, -0.0, 1},
      {65536.0034920659, 0.6895405447305021, -0.7242470829577171},
      {0x1p24, -0.7795636732177778, 0.6263229832915329},
      {1e22, -0.8522008497671888, 0.523214785395139},
      {1.7976931348623157e308, 0.004961954789184062, -0.9999876894265599},
      {-kInfinity, kNan, kNan},
  });
  // For huge angles the lower accuracies are held to the digits listed for high: 1e22 gives the
  // same sine with kFast as above.
  EXPECT_EQ(sine<kMedium>(1.0), 0.8414709848078965);
  EXPECT_EQ(sine<kMedium>(1e300), -0.8178819121159085);
  EXPECT_EQ(cosine<kMedium>(1e300), -0.5753861119575491);
  EXPECT_EQ(sine<kFast>(0x1p24 + 2), 0.8939268335654238);
  EXPECT_EQ(sine<kFast>(1e22), -0.8522008497671888);
  EXPECT_EQ(cosine<kFast>(1.7976931348623157e308), -0.9999876894265599);
  // These values are fixed for the variants below 4 alone. Some differ from high accuracy in the
  // last digit, such as cos 1 with ...397 for ...398.
  if constexpr (kVariant < 4) {
    EXPECT_EQ(cosine<kMedium>(1.0), 0.5403023058681397);
    EXPECT_EQ(sine<kMedium>(0x1p24), -0.7795636732177779);
    EXPECT_EQ(sine<kFast>(1.0), 0.8414709796697977);
    EXPECT_EQ(cosine<kFast>(8388609.570796326), -0.43224820610349796);
    EXPECT_EQ(cosine<kFast>(1e22), 0.5232147853951389);
  }
}

// In units of the last place of the result.
template <class T, Accuracy kAccuracy, Wave kWave>
double largestError(T range) {
  Numbers numbers;
  double largest = 0;
  for (int i = 0; i < 20000; ++i) {
    // Steps of range / 2^23 from -range up to just below range.
    const T x = range * T(numbers.below(1 << 24) - (1 << 23)) / (1 << 23);
    // Takes whole turns off in the precise type, so that the reference works on an angle of about
    // half a turn at most: 10 / 6.283 rounds to 2 turns and leaves about -2.566.
    const precise::Number turn = 2 * precise::kPi, angle = x - std::round(x / double(turn)) * turn;
    const precise::Number exact = kWave == Wave::sine ? precise::sine(angle) : precise::cosine(angle);
    // The unit is the distance from the rounded exact result to the next greater T, so it shrinks
    // with results near zero and makes the measure strict there.
    const T size = std::fabs(T(exact)), unit = std::nextafter(size, T(kInfinity)) - size;
    const T value = valueOf(SineOrCosine<T, kAccuracy, kWave>{}, x);
    // The difference is formed in the precise type and narrowed afterwards; in T the rounding of
    // the reference would already hide errors below one unit.
    largest = std::max(largest, std::fabs(double((value - exact) / unit)));
  }
  return largest;
}

// Perfect rounding gives up to 0.5 units, so 0.61 and 0.56 leave about a tenth or less for the
// computation itself. The medium sine is measured within 3 of zero, where 0 is its one root.
TEST(VectorSine, IsAccurateOverItsRange) {
  EXPECT_LT((largestError<float, kHigh, Wave::sine>(9999)), 0.61);
  EXPECT_LT((largestError<float, kHigh, Wave::cosine>(9999)), 0.61);
  EXPECT_LT((largestError<double, kHigh, Wave::sine>(60000)), 0.56);
  EXPECT_LT((largestError<double, kHigh, Wave::cosine>(60000)), 0.56);
  EXPECT_LT((largestError<float, kMedium, Wave::sine>(3)), 4);
  EXPECT_LT((largestError<double, kMedium, Wave::sine>(3)), 4);
}

TEST(VectorSine, ServesOtherFamilies) {
  float angles[] = {0.5f, 1, 1e4f}, sines[3], cosines[3];
  EXPECT_EQ(zepsVecSin_32f(angles, sines, 3), zepStsNoErr);
  EXPECT_EQ(zepsVecCos_32f(angles, cosines, 3), zepStsNoErr);
  double doubles[] = {0.5, 1, 1e4}, others[3];
  EXPECT_EQ(zepsSin_64f(doubles, others, 3), zepStsNoErr);
  // Runs in place: from here on `doubles` holds cosines, and the loop below compares them as such.
  EXPECT_EQ(zepsCos_64f(doubles, doubles, 3), zepStsNoErr);
  for (int i = 0; i < 3; ++i) {
    EXPECT_FLOAT_EQ(sines[i], float(others[i]));
    EXPECT_FLOAT_EQ(cosines[i], float(doubles[i]));
  }
  // Takes the sine and cosine of 0.5 back to the angle and overwrites the first input. The angle
  // 1e4 could not return this way, as atan2 gives at most pi.
  EXPECT_EQ(zepsAtan2_32f(sines, cosines, angles, 1), zepStsNoErr);
  EXPECT_FLOAT_EQ(angles[0], 0.5f);
  // A length of 0 is reported before the null pointer.
  EXPECT_EQ(zepsSin_64f(nullptr, doubles, 0), zepStsSizeErr);
}

TEST(VectorPower, IsAccurate) {
  Numbers numbers;
  for (int i = 0; i < 20000; ++i) {
    // With exponents from -30 to 29 even the power of 2.7 stays between 2^-81 and 2^81, so the
    // unit computed from the exponent of the result holds for normal floats.
    const float x = std::ldexp(1 + float(numbers.below(1 << 23)) / (1 << 23), numbers.below(60) - 30);
    for (float y : {2.7f, 0.5f, -0.5f, 1.5f, -1.f}) {
      const double expected = std::pow(double(x), double(y));
      const double unit = std::ldexp(1.0, std::ilogb(expected) - 23);
      float power;
      raiseVector<kHigh>(&x, y, &power, 1);
      ASSERT_LT(std::fabs(power - expected) / unit, 1) << x << " to the power of " << y;
    }
  }
}

TEST(VectorPower, OfLowerAccuracy) {
  const auto fast = [](float x, float y) {
    float power;
    raiseVector<kFast>(&x, y, &power, 1);
    return power;
  };
  const auto medium = [](float x, float y) {
    float power;
    raiseVector<kMedium>(&x, y, &power, 1);
    return power;
  };
  EXPECT_EQ(medium(4, 2.5f), 32);
  EXPECT_EQ(medium(2, 10), 1024);
  EXPECT_EQ(medium(1.0565513f, 4), 1.2461274f);
  // The true result 1e-39 is denormal, and medium accuracy gives 0 for it.
  EXPECT_EQ(medium(1e13f, -3), 0);
  if constexpr (!kFuses) {
    // The exact power is 177147; the listed value is the next float above it.
    EXPECT_EQ(medium(3, 11), 177147.02f);
    EXPECT_EQ(medium(1.01f, -300.3f), 0.05038401f);
  }
  EXPECT_EQ(fast(2, 0.25f), 1.189293384552002f);
  EXPECT_EQ(fast(0.5f, -3.5f), kFuses ? 11.312018394470215f : 11.312017440795898f);
  EXPECT_EQ(fast(1.3699552f, 4), 3.5222929f);

  // Cube roots: by a polynomial or a short table, by a long table, by sixteenths.
  constexpr int kWay = kVariant == 5 ? 2 : kVariant == 1 || kVariant == 2 ? 1 : 0;
  // Picks the expected value by kWay: for the cube root of 27, variant 5 takes the third, variants
  // 1 and 2 the exact 3, the others the first.
  const auto oneOf = [](float a, float b, float c) { return kWay == 0 ? a : kWay == 1 ? b : c; };
  constexpr float kThird = 1 / 3.f;
  EXPECT_EQ(fast(27, kThird), oneOf(3.0000281f, 3, 3.0000017f));
  // The float nearest to 1/3 counts as a cube root here, so a negative base has a real result and
  // not a NaN.
  EXPECT_EQ(fast(-8, kThird), oneOf(-2.0000534f, -2, -2));
  EXPECT_EQ(fast(27, -kThird), oneOf(0.33332705f, 0.33333334f, 0.33333296f));
  EXPECT_EQ(fast(27, 2 * kThird), oneOf(kVariant == 4 ? 8.999839f : 8.999837f, 9, 9.000006f));
  // Denormal bases are not taken for 0: the cube root of 2^-149 is about 2^-49.67.
  EXPECT_EQ(fast(0x1p-149f, kThird), 1.1190347e-15f);
  EXPECT_EQ(fast(0x1p-149f, -kThird), 8.9362734e+14f);
  EXPECT_EQ(fast(-0.f, -kThird), -kInfinity);
}

template <Accuracy kAccuracy>
void testAngles() {
  constexpr float kInf = float(kInfinity), kPi = 0x1.921fb6p1f;
  const struct {
    float y, x, angle;
  } cases[] = {
      {0, -0.f, kPi},
      {-0.f, -0.f, -kPi},
      {-0.f, 0, -0.f},
      {5, -0.f, kPi / 2},
      {0, -5, kPi},
      {-3, -kInf, -kPi},
      {kInf, kInf, kPi / 4},
      {-kInf, -kInf, -2.3561945f},
      {1e-39f, 1, 1e-39f},
      {1e-39f, -1, kPi},
      {0x1p-130f, 0x1p-128f, 0.24497867f},
      {0x1p-130f, 0x1p-126f, 0.06241881f},
      {float(kNan), 0, float(kNan)},
  };
  // These points give the same result in the three accuracies. The signs of zeros choose the side,
  // as (0, -0) gives pi and (-0, -0) gives -pi, and two denormals still yield their true quotient:
  // 2^-130 over 2^-128 is the arc tangent of 1/4.
  for (const auto& [y, x, angle] : cases)
    EXPECT_TRUE(same(valueOf(Angle<kAccuracy>{}, y, x), angle))
        << y << ", " << x << ", accuracy " << int(kAccuracy);

  Numbers numbers;
  double largest = 0;
  for (int i = 0; i < 20000; ++i) {
    // Multiples of 1/64 between -16 and 16 are coarse enough for zeros and equal coordinates to
    // turn up among the random points.
    const float y = float(numbers.below(2000) - 1000) / 64, x = float(numbers.below(2000) - 1000) / 64;
    largest =
        std::max(largest, std::fabs(valueOf(Angle<kAccuracy>{}, y, x) - std::atan2(double(y), double(x))));
  }
  // This limits the absolute error. Floats near pi lie about 2.4e-7 apart, so high accuracy may be
  // wrong by hardly more than one such step.
  EXPECT_LT(largest, kAccuracy == kFast ? 6e-4 : kAccuracy == kMedium ? 1e-6 : 2.5e-7);
}

TEST(VectorAngle, OfListedPoints) {
  testAngles<kFast>();
  testAngles<kMedium>();
  testAngles<kHigh>();
  EXPECT_EQ(valueOf(Angle<kMedium>{}, 1.f, 1.f), 0.7853981f);
  EXPECT_EQ(valueOf(Angle<kHigh>{}, 1.f, 1.f), 0.7853982f);
  // Variant 5 rounds to the neighbouring float.
  EXPECT_EQ(valueOf(Angle<kHigh>{}, 1.75f, 1.f), kVariant == 5 ? 1.0516503f : 1.0516502f);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
