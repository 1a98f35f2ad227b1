#include "vecmath/elements.h"

#include <gtest/gtest.h>

#include "support/guarded.h"

namespace zep::ZEP_VARIANT {
namespace {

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

}  // namespace
}  // namespace zep::ZEP_VARIANT
