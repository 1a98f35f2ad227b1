#include "core/dispatch.h"

#include <gtest/gtest.h>

#include <vector>

#include "zep.h"

namespace {

TEST(Dispatch, RunsTheChosenVariant) { EXPECT_EQ(zepiGetLibVersion()->targetCpu[1], '0' + zep::variant); }

// Calls f as if the library had not been brought up yet.
void callFirst(auto f) {
  const int chosen = zep::variant;
  zep::variant = -1;
  f();
  EXPECT_GE(zep::variant, 0);
  zep::variant = chosen;
}

TEST(Dispatch, FirstCallKeepsAllArguments) {
  const ZepRoiSize size{2, 1};

  std::vector<float> numbers(3);
  callFirst([&] { EXPECT_EQ(zepsSet_32f(1.5f, numbers.data(), 2), zepStsNoErr); });
  EXPECT_EQ(numbers, (std::vector<float>{1.5f, 1.5f, 0}));

  // Eight arguments, the last of them on the stack.
  const std::vector<uint8_t> a{10, 200}, b{30, 100};
  std::vector<uint8_t> sum(2);
  callFirst(
      [&] { EXPECT_EQ(zepiAdd_8u_C1RSfs(a.data(), 2, b.data(), 2, sum.data(), 2, size, 1), zepStsNoErr); });
  EXPECT_EQ(sum, (std::vector<uint8_t>{20, 150}));

  // Four numbers in floating-point registers among them.
  const std::vector<float> source{-5, 5};
  callFirst([&] {
    EXPECT_EQ(zepiThreshold_LTValGTVal_32f_C1R(source.data(), 8, numbers.data(), 8, size, -1, -2, 3, 4),
              zepStsNoErr);
  });
  EXPECT_EQ(numbers, (std::vector<float>{-2, 4, 0}));

  // The pointer that is returned.
  callFirst([] { EXPECT_TRUE(zepsGetLibVersion()); });
}

}  // namespace
