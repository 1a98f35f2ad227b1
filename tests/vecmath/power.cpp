#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "support/guarded.h"
#include "support/numbers.h"
#include "zep.h"

namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity(),
                kNan = std::numeric_limits<float>::quiet_NaN();
constexpr float kGreatest = std::numeric_limits<float>::max(),
                kLeast = std::numeric_limits<float>::denorm_min();

TEST(Power, OfSingleNumbers) {
  struct Case {
    float x, exponent, power;
    ZepStatus status = zepStsNoErr;
  };
  const Case cases[] = {
      {kNan, 0, 1},
      {0x1p64f, 2, kInfinity},

      {3, -1, 1 / 3.f},
      {0, -1, kInfinity, zepStsSingularity},
      {-0.f, -1, -kInfinity, zepStsSingularity},
      {0x1p-130f, -1, kInfinity},
      {-kInfinity, -1, -0.f},

      {-0.f, 0.5f, -0.f},
      {kLeast, 0.5f, 0x1.6a09e6p-75f},
      {kGreatest, 0.5f, 0x1.fffffep+63f},
      {-1, 0.5f, kNan, zepStsDomain},

      {0x1.fffffcp-127f, -0.5f, 0x1.000002p+63f},
      {kLeast, -0.5f, 0x1.6a09e6p+74f},
      {kInfinity, -0.5f, 0},
      {-0.f, -0.5f, -kInfinity, zepStsSingularity},
      {-2, -0.5f, kNan, zepStsDomain},

      {0x1.428a2ep+85f, 1.5f, 0x1.fffffcp+127f},
      {0x1.428a30p+85f, 1.5f, kInfinity},
      {0x1p-99f, 1.5f, kLeast},
      {-0.f, 1.5f, 0},
      {-1, 1.5f, kNan, zepStsDomain},

      {3, 2.5f, 15.588457f},
      {2, 150, kInfinity},
      {2, -149, kLeast},
      {kLeast, 3.5f, 0},
      {0x1p-130f, -0.25f, 0x1.6a09e6p+32f},
      {-2, 3, -8},
      {-301, 3, -27270900},  // halfway between two floats
      {-2, 0.3f, kNan, zepStsDomain},
      {1, kNan, 1},
      {-1, kInfinity, 1},
      {0.5f, -kInfinity, kInfinity},
      {-kInfinity, 2.5f, kInfinity},
      {-kInfinity, -3, -0.f},
      {-0.f, -3, -kInfinity, zepStsDomain},
      {-0.f, 3, -0.f},
      {kNan, 2.5f, kNan},
  };
  for (const Case& c : cases) {
    float power;
    EXPECT_EQ(zepsPowx_32f_A24(&c.x, c.exponent, &power, 1), c.status) << c.x << "^" << c.exponent;
    EXPECT_TRUE(same(power, c.power)) << c.x << "^" << c.exponent << " = " << power;
  }
}

// Of all sizes and lengths, in place.
TEST(Power, IsRightToOneUnitInTheLastPlace) {
  Numbers numbers;
  for (float exponent : {1.f, 2.f, -1.f, 0.5f, -0.5f, 1.5f, 2.7f, -0.1f, 31.f})
    for (int n = 1; n < 100; ++n) {
      Guarded<float> row(n, 1, n % 2 ? Edge::left : Edge::right);
      std::vector<double> exact;
      for (int i = 0; i < n; ++i) {
        row.data[i] = std::ldexp(1 + numbers.below(1 << 23) * 0x1p-23f, numbers.below(254) - 126);
        exact.push_back(std::pow(double(row.data[i]), double(exponent)));
      }
      ASSERT_EQ(zepsPowx_32f_A24(row.data, exponent, row.data, n), zepStsNoErr);
      for (int i = 0; i < n; ++i) {
        const float nearest = float(exact[i]);
        ASSERT_LE(row.data[i], std::nextafter(nearest, kInfinity)) << exponent << ", " << i << " of " << n;
        ASSERT_GE(row.data[i], std::nextafter(nearest, 0)) << exponent << ", " << i << " of " << n;
      }
    }
}

TEST(Power, ReturnsTheLastWarning) {
  float result[40];
  std::vector<float> x(40, 4);
  x[3] = 0, x[30] = -1;
  EXPECT_EQ(zepsPowx_32f_A24(x.data(), -0.5f, result, 40), zepStsDomain);
  EXPECT_EQ(zepsPowx_32f_A24(x.data(), -0.5f, result, 30), zepStsSingularity);
  EXPECT_EQ(result[3], kInfinity);
  EXPECT_EQ(result[4], 0.5f);
}

TEST(Power, RefusesWhatIsNotThere) {
  float x = 3;
  for (float exponent : {0.f, 1.f, -1.f, 2.5f}) {
    EXPECT_EQ(zepsPowx_32f_A24(nullptr, exponent, nullptr, 0), zepStsSizeErr);
    EXPECT_EQ(zepsPowx_32f_A24(nullptr, exponent, &x, 1), zepStsNullPtrErr);
    EXPECT_EQ(zepsPowx_32f_A24(&x, exponent, nullptr, 1), zepStsNullPtrErr);
  }
  EXPECT_EQ(x, 3);
}

}  // namespace
