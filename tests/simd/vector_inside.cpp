#include <gtest/gtest.h>
TEST(Vector, Compiles) { EXPECT_EQ(ZEP_LEVEL, ZEP_LEVEL); }
