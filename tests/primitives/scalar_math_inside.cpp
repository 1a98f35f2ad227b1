// The scalar functions: listed values, the same in all variants, and their error against long double.
#include "primitives/scalar_math.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/floating_point.h"
#include "core/precise.h"
#include "simd/vector.h"
#include "support/numbers.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNan = std::numeric_limits<double>::quiet_NaN();

TEST(ScalarMath, SineAndCosineOfListedValues) {
  struct Case {
    double x, sine, cosine;
  };
  // Among them are -0, whose sign the sine keeps, a subnormal, the double just below a quarter
  // turn, whose cosine is therefore not 0, both sides of 2 to the power 30, the greatest double,
  // and infinity, which gives NaN.
  const Case cases[] = {
      {0, 0, 1},
      {-0.0, -0.0, 1},
      {5e-320, 5e-320, 1},
      {1.5707963267948966, 1, 6.123233995736766e-17},
      {90112, -0.9919310313346132, 0.1267786617512996},
      {-90112, 0.9919310313346132, 0.1267786617512996},
      {1e6, -0.3499935021712983, 0.9367521275331427},
      {std::nextafter(0x1p30, 0), -0.6173265088735332, 0.7867070493150645},
      {0x1p30, -0.6173264150460421, 0.7867071229411882},
      {1e22, -0.8522008497671888, 0.523214785395139},
      {1.7976931348623157e308, 0.004961954789184062, -0.9999876894265599},
      {kInfinity, kNan, kNan},
      {kNan, kNan, kNan},
  };
  // 0x37F computes with 64 bits of precision. The results must be the same under both settings,
  // and the functions must leave the control word as they found it.
  for (std::uint16_t control : {0x37F, 0x27F}) {  // also where the process runs with 53 bits
    loadX87Control(control);
    for (const Case& c : cases) {
      EXPECT_TRUE(same(zepsScalarSin_64f(c.x), c.sine)) << "sin " << c.x << " = " << zepsScalarSin_64f(c.x);
      EXPECT_TRUE(same(zepsScalarCos_64f(c.x), c.cosine)) << "cos " << c.x << " = " << zepsScalarCos_64f(c.x);
    }
    EXPECT_EQ(getX87Control(), control);
  }
  // The loop ends with 53 bits, and the setting would otherwise stay for the tests that follow on
  // this thread.
  loadX87Control(0x37F);
}

TEST(ScalarMath, ExponentialOfListedValues) {
  // Several pairs enclose a limit: between 709.78 and 709.79 the result overflows to infinity, and
  // between -745.13 and -745.14 it falls from the least subnormal to 0. From -708.4 down the
  // results are subnormal.
  const double doubles[][2] = {
      {0, 1},
      {1e-300, 1},
      {1, 2.718281828459045},
      {0.5, 1.6487212707001282},
      {10, 22026.465794806718},
      {600, 3.7730203009299397e260},
      {-600, 2.6503965530043108e-261},
      {709.78, 1.7928227943945155e308},
      {709.79, kInfinity},
      {-708.4, 2.217119081664265e-308},
      {-720, 2.0322308024e-313},
      {-745.13, 4.9406564584124654e-324},
      {-745.14, 0},
      {1000, kInfinity},
      {-kInfinity, 0},
      {kInfinity, kInfinity},
      {kNan, kNan},
  };
  for (const auto& [x, expected] : doubles)
    EXPECT_TRUE(same(zepsScalarExpDouble_64f(x), expected))
        << "exp " << x << " = " << zepsScalarExpDouble_64f(x);

  // The arguments carry an f, so that they pass through double unchanged. The limits lie between
  // 88.72 and 88.73 above, and between -103.9 and -104 below.
  const double floats[][2] = {
      {0, 1},
      {1e-9f, 1},
      {1, 2.7182817459106445},
      {0.5, 1.6487212181091309},
      {-1, 0.3678794503211975},
      {80, 5.540622484676759e34},
      {88.72f, 3.3931806003874245e38},
      {88.73f, kInfinity},
      {-87.33f, 1.1832107409459385e-38},
      {-100, 3.783505853677006e-44},
      {-103.9f, 1.401298464324817e-45},
      {-104, 0},
      {128, kInfinity},
      {-128, 0},
  };
  for (const auto& [x, expected] : floats)
    EXPECT_EQ(zepsScalarExpSingle_32f(float(x)), float(expected)) << "exp " << x;
}

// In units of the last place of the exact result.
double error(double result, precise::Number exact) {
  const double rounded = std::abs(double(exact));
  // The unit is the distance to the next double away from zero, 2 to the power -52 for a result of
  // 1. The difference is taken in the wider type first; in double it would be lost.
  return std::abs(double((result - exact) / (std::nextafter(rounded, kInfinity) - rounded)));
}

TEST(ScalarMath, IsRightToAboutHalfAUnit) {
  Numbers numbers;
  double worstAngle = 0, worstExponential = 0;
  for (int i = 0; i < 5000; ++i) {
    // Odd rounds stay below 3, within half a turn, and even ones reach up to 90000, where
    // thousands of turns have to be taken off.
    const double x = numbers.below(1 << 30) * 0x1p-30 * (i % 2 ? 3 : 90000);
    // Brings the angle within half a turn of 0 in the wider type. For 90000 that takes off 14324
    // turns.
    const precise::Number turn = 2 * precise::kPi, angle = x - std::round(x / double(turn)) * turn;
    worstAngle = std::max(worstAngle, error(zepsScalarSin_64f(x), precise::sine(angle)));
    worstAngle = std::max(worstAngle, error(zepsScalarCos_64f(x), precise::cosine(angle)));

    // From -700 to 700 the exponential neither overflows nor becomes subnormal, so the unit of
    // error() keeps its full precision.
    const double y = numbers.below(1 << 30) * 0x1p-30 * 1400 - 700;
    // Splits off the nearest power of two, which leaves at most half the logarithm of 2 for the
    // reference. For y = 10 the power is 14 and the rest about 0.296: 1.344 times 16384 is about
    // 22026.
    const int power = int(std::round(y / double(precise::kLogOf2)));
    const precise::Number exact =
        precise::exponential(y - power * precise::kLogOf2) * precise::powerOfTwo(power);
    worstExponential = std::max(worstExponential, error(zepsScalarExpDouble_64f(y), exact));
  }
  // Perfect rounding is off by up to 0.5, so 0.03 remains for the calculation itself.
  EXPECT_LT(worstAngle, 0.53);
  EXPECT_LT(worstExponential, 0.53);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
