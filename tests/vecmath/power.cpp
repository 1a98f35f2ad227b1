/*
 * Tests zepsPowx_32f_A24, which raises a vector of floats to one common exponent, through the
 * exported function. Tables of single values fix results and statuses at zeros, infinities, NaNs
 * and the ends of the float range. Whole vectors are then compared with calls for one element, and
 * random numbers with the power in double precision. The rest covers the order of the argument
 * checks and the processor's floating-point control register, which a test that changes it must
 * set back before it compares anything.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "core/floating_point.h"
#include "support/guarded.h"
#include "support/numbers.h"
#include "zep.h"

namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity();
constexpr float kNan = std::numeric_limits<float>::quiet_NaN();

struct Case {
  float x, y, power;
  int status = zepStsNoErr;
};

void testCases(std::initializer_list<Case> cases) {
  for (const Case& c : cases) {
    float power;
    // The result is checked even where an error status is expected, since the function still
    // writes one then. `same` has to accept a NaN where a NaN is listed, which a plain comparison
    // would not.
    EXPECT_EQ(zepsPowx_32f_A24(&c.x, c.y, &power, 1), c.status) << c.x << " to the power of " << c.y;
    EXPECT_TRUE(same(power, c.power)) << c.x << " to the power of " << c.y << " = " << power;
  }
}

TEST(Power, OfAnyExponent) {
  // A negative base needs a whole exponent: -2 to the power of 3 keeps the sign, 0.3 is a domain
  // error. 2 to the power of -149 is the smallest denormal, and -151 falls below half of it and
  // gives 0. The cube of 259 is 17373979, between the floats 17373978 and 17373980, and the tie
  // goes to the even one.
  testCases({
      {3, 2.5f, 15.588457f},
      {0x1.fffffep127f, 0.25f, 4294967296.f},
      {0x1.fffffep127f, 0.879184544f, 0x1.7316ccp112f},
      {2, 150, kInfinity},
      {2, -149, 0x1p-149f},
      {2, -151, 0},
      {0x1p-130f, -0.25f, 0x1.6a09e6p32f},
      {-2, 3, -8},
      {-2, -2.f, 0.25f},
      {-259, 3, -17373980},  // the exact product lies halfway between two floats
      {1.0000001f, 1e-20f, 1},
      {-2, 0.3f, kNan, zepStsDomain},
      {0, -2.5f, kInfinity, zepStsDomain},
      {-0.f, -3, -kInfinity, zepStsDomain},
      {-0.f, 3, -0.f},
      {-0.f, 2.5f, 0},
      {-kInfinity, 3, -kInfinity},
      {-kInfinity, -3, -0.f},
      {-kInfinity, 0.7f, kInfinity},
      {1, kNan, 1},
      {-1, kInfinity, 1},
      {0.5f, kInfinity, 0},
      {0.5f, -kInfinity, kInfinity},
      {kNan, 2.5f, kNan},
      {3, kNan, kNan},
  });
}

TEST(Power, OfExponentsWithFormulasOfTheirOwn) {
  // A zero base with exponent -1 or -0.5 reports a singularity, unlike the domain error that -2.5
  // and -3 give in the table above. Overflow is no error: 2^-130 to the power of -1 is infinite
  // with zepStsNoErr.
  testCases({
      {kNan, -0.f, 1},
      {0x1p64f, 2, kInfinity},
      {3, -1, 1 / 3.f},
      {-0.f, -1, -kInfinity, zepStsSingularity},
      {-0.f, 0.5f, -0.f},
      {-1, 0.5f, kNan, zepStsDomain},
      {0x1p-149f, 0.5f, 0x1.6a09e6p-75f},
      {0x1p-130f, -1, kInfinity},
      {16, -0.5f, 0.25f},
      {-0.f, -0.5f, -kInfinity, zepStsSingularity},
      {-2, -0.5f, kNan, zepStsDomain},
      {0x1p-149f, -0.5f, 0x1.6a09e6p74f},
      {0x1.fffffep127f, -0.5f, 0x1p-64f},
      {kInfinity, -0.5f, 0},
      {-0.f, 1.5f, 0},
      {-1, 1.5f, kNan, zepStsDomain},
      {0x1p-99f, 1.5f, 0x1p-149f},
  });
  const float signalling = std::numeric_limits<float>::signaling_NaN();
  std::uint32_t before, after;
  // The signalling NaN is handled as an integer, because loading it as a float could make it
  // quiet, and because a NaN equals nothing, not even itself.
  std::memcpy(&before, &signalling, 4);
  for (float exponent : {1.f, 1.5f}) {
    zepsPowx_32f_A24(reinterpret_cast<const float*>(&before), exponent, reinterpret_cast<float*>(&after), 1);
    EXPECT_EQ(before, after) << "copied as it is";
  }
}

// Every element as if it were alone, in place, with nothing read or written beyond; the last status counts.
TEST(Power, OfVectorsOfAnyLength) {
  for (float exponent : {2.7f, -0.5f, 1.5f, 0.5f, -1.f, 2.f, 0.f})
    for (int length = 1; length < 100; ++length) {
      const Guarded<float> vector(length, 1, Edge::right);
      std::vector<float> expected(length);
      ZepStatus status = zepStsNoErr;
      for (int i = 0; i < length; ++i) {
        // Puts -1 at 5, 18, 31 and so on, and 0 at 3, 20, 37, so that different errors meet in one
        // vector at changing places. For exponent -0.5 and length 6 the status of element 5 has to
        // win over that of element 3.
        const float x = i % 13 == 5 ? -1 : i % 17 == 3 ? 0 : 0.37f * float(i);
        vector.data[i] = x;
        if (const ZepStatus other = zepsPowx_32f_A24(&x, exponent, &expected[i], 1)) status = other;
      }
      EXPECT_EQ(zepsPowx_32f_A24(vector.data, exponent, vector.data, length), status);
      for (int i = 0; i < length; ++i)
        ASSERT_TRUE(same(vector.data[i], expected[i])) << i << " of " << length;
    }
}

TEST(Power, IsRightToOneUnitInTheLastPlace) {
  Numbers numbers;
  std::vector<float> x(5000), power(x.size());
  // Spreads the numbers over the normal floats, with exponents from -126 to 127.
  for (float& number : x)
    number = std::ldexp(1 + float(numbers.below(1 << 23)) / (1 << 23), numbers.below(254) - 126);
  for (float exponent : {2.7f, -0.1f, 31.f, 0.5f, -0.5f, 1.5f, -1.f}) {
    ASSERT_EQ(zepsPowx_32f_A24(x.data(), exponent, power.data(), int(x.size())), zepStsNoErr);
    for (std::size_t i = 0; i < x.size(); ++i) {
      // One float to either side of the rounded double result is allowed. This also works at the
      // ends: an infinite `nearest` admits infinity and the greatest finite float, and a zero
      // admits 0 and the smallest denormal.
      const float nearest = float(std::pow(double(x[i]), double(exponent)));
      ASSERT_LE(power[i], std::nextafter(nearest, kInfinity)) << x[i] << " to the power of " << exponent;
      ASSERT_GE(power[i], std::nextafter(nearest, 0.f)) << x[i] << " to the power of " << exponent;
    }
  }
}

TEST(Power, ChecksItsArgumentsInOrder) {
  float x = 2;
  // The length is checked before the pointers, whichever formula the exponent selects.
  for (float exponent : {0.f, 1.f, 0.5f, 2.7f}) {
    EXPECT_EQ(zepsPowx_32f_A24(nullptr, exponent, nullptr, 0), zepStsSizeErr);
    EXPECT_EQ(zepsPowx_32f_A24(nullptr, exponent, &x, 1), zepStsNullPtrErr);
    EXPECT_EQ(zepsPowx_32f_A24(&x, exponent, nullptr, 1), zepStsNullPtrErr);
  }
  EXPECT_EQ(x, 2);
}

TEST(Power, DoesNotDependOnTheCallersSettings) {
  using namespace zep;
  constexpr std::uint32_t kRoundUp = 0x4000, kFlushToZero = 0x8000, kDenormalFlag = 2, kOverflowFlag = 8,
                          kDenormalsAreZero = 0x40;
  const float x = 3;
  float expected, power;
  zepsPowx_32f_A24(&x, -80.1f, &expected, 1);
  // Unusual settings with a flag already raised. They must come back unchanged, although a
  // signalling exponent and a denormal result, 3^-80.1 being just below 2^-126, would normally
  // raise further flags.
  const std::uint32_t settings = kDefaultMxcsr | kRoundUp | kFlushToZero | kDenormalFlag;
  loadMxcsr(settings);
  zepsPowx_32f_A24(&x, std::numeric_limits<float>::signaling_NaN(), &power, 1);
  zepsPowx_32f_A24(&x, -80.1f, &power, 1);
  const std::uint32_t after = getMxcsr();
  // In this mode the processor reads 1e-45f as 0, and anything to the power of 0 is 1 without an
  // error. The expected domain error shows that the exponent is not taken for 0.
  loadMxcsr(kDefaultMxcsr | kDenormalsAreZero);
  const float negative = -2;
  float root;
  const int status = zepsPowx_32f_A24(&negative, 1e-45f, &root, 1);
  // Here a flag is raised on top of the default settings, and the call is expected to leave the
  // plain defaults, without the flag.
  loadMxcsr(kDefaultMxcsr | kOverflowFlag);
  zepsPowx_32f_A24(&x, 0, &root, 1);
  const std::uint32_t afterDefaults = getMxcsr();
  // The comparisons wait until the defaults are back, so that the test framework does not run
  // under the changed settings.
  loadMxcsr(kDefaultMxcsr);
  EXPECT_EQ(after, settings);
  EXPECT_EQ(afterDefaults, kDefaultMxcsr);
  EXPECT_EQ(status, zepStsDomain) << "a denormal exponent is not 0";
}

}  // namespace
