/*
 * Checks the vector exponential in its two forms, the plain one and the one by table, with a
 * single interesting lane among zeros. Listed inputs are compared by their bits, random ones with
 * the double result in units of the last place. The form by table exists here from variant 5 on;
 * below that, asking for it runs the plain form again.
 */
#include "vecmath/exponential.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/numbers.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr float kInfinity = __builtin_inff(), kNan = __builtin_nanf("");

// One special lane must not change the others.
float exponentialOf(float x, bool byTable) {
  using V = Vec<float>;
  // Lane 1 gets x and the others 0, whose exponential is exactly 1. The checks of lanes 0 and 2
  // need vectors of at least three lanes.
  const V v = select(laneNumbers<V>() == 1, x, 0);
  float results[V::kCount];
  if constexpr (kVariant >= 5)
    store(results, byTable ? exponentialByTable(v) : exponential(v));
  else
    store(results, exponential(v));
  EXPECT_EQ(results[0], 1);
  EXPECT_EQ(results[2], 1);
  return results[1];
}

TEST(Exponential, ListedValues) {
  struct Case {
    float x;
    u32 result, byTable;  // 0 beside another result: not fixed
  };
  const Case cases[] = {
      {0, 0x3F800000, 0x3F800000},
      {-0.f, 0x3F800000, 0x3F800000},
      {1, 0x402DF855, 0x402DF855},
      {-1, 0x3EBC5AB3, 0x3EBC5AB3},
      {0x1.62e42ep6f, 0x7F7FFF86, 0x7F7FFF82},  // the greatest with a finite result
      {0x1.62e43p6f, 0x7F800000, 0x7F800000},
      {-0x1.5d589ep6f, 0x00800026, 0},
      {-0x1.5d58ap6f, 0x007FFFE7, 0},
      {-0x1.9fe368p6f, 1, 1},
      {-0x1.9fe36ap6f, 0, 0},
      {kInfinity, 0x7F800000, 0x7F800000},
      {-kInfinity, 0, 0},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(__builtin_bit_cast(u32, exponentialOf(c.x, false)), c.result) << c.x;
    // Skips -0x1.5d589ep6f, for instance, where 0 stands beside the result 0x00800026.
    if (kVariant >= 5 && (c.byTable || c.result == 0)) {
      EXPECT_EQ(__builtin_bit_cast(u32, exponentialOf(c.x, true)), c.byTable) << c.x;
    }
  }
  for (const bool byTable : {false, true}) EXPECT_TRUE(std::isnan(exponentialOf(kNan, byTable)));
}

TEST(Exponential, IsAccurate) {
  Numbers numbers;
  for (int i = 0; i < 20000; ++i) {
    // From -85 to just below 85 the results are finite and not denormal, so the unit below is the
    // true spacing of floats: for x = 1 the result 2.718 has the exponent 1 and the unit 2^-22.
    const float x = float(numbers.below(1 << 24)) * (170.f / (1 << 24)) - 85;
    const double expected = std::exp(double(x)), unit = std::ldexp(1, std::ilogb(expected) - 23);
    ASSERT_NEAR(exponentialOf(x, false), expected, 3 * unit) << x;
    ASSERT_NEAR(exponentialOf(x, true), expected, 4 * unit) << x;
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
