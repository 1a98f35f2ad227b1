// Results against what is expected. Which of them are wrong tells where to look: every eighth one is a lane,
// or the output of a butterfly; the last few are the end of a row.
#pragma once

#include <gtest/gtest.h>

#include <cmath>

template <class Results, class Expected>
testing::AssertionResult areNear(const Results& results, const Expected& expected, double tolerance = 0) {
  testing::AssertionResult wrong = testing::AssertionFailure();
  int count = 0;
  for (std::size_t i = 0; i < expected.size(); ++i) {
    if (std::fabs(double(results[i]) - double(expected[i])) <= tolerance) continue;
    if (count == 0)
      wrong << "number " << i << " is " << +results[i] << ", not " << +expected[i] << "; wrong:";
    if (count++ < 12) wrong << ' ' << i;
  }
  if (count == 0) return testing::AssertionSuccess();
  return wrong << (count > 12 ? " ..." : "") << ", " << count << " of " << expected.size();
}
