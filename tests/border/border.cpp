/*
 * Puts a 2 x 2 image into a frame 4 wide and 5 high, two rows down and one column in, and repeats
 * its edges: first by a copy, then in place, where wrong arguments are refused too.
 */
#include <gtest/gtest.h>

#include <vector>

#include "zep.h"

TEST(ReplicateBorder, RepeatsTheEdges) {
  const uint16_t image[] = {1, 2, 3, 4};
  const std::vector<uint16_t> expected = {1, 1, 2, 2, 1, 1, 2, 2, 1, 1, 2, 2, 3, 3, 4, 4, 3, 3, 4, 4};
  std::vector<uint16_t> frame(20);
  EXPECT_EQ(zepiCopyReplicateBorder_16u_C1R(image, 4, {2, 2}, frame.data(), 8, {4, 5}, 2, 1), zepStsNoErr);
  EXPECT_EQ(frame, expected);

  std::vector<float> floats(20);
  // Row 2, column 1, in rows of four: 2 * 4 + 1 = 9.
  floats[9] = 1, floats[10] = 2, floats[13] = 3, floats[14] = 4;
  EXPECT_EQ(zepiCopyReplicateBorder_32f_C1IR(floats.data() + 9, 16, {2, 2}, {4, 5}, 2, 1), zepStsNoErr);
  EXPECT_EQ(floats, std::vector<float>(expected.begin(), expected.end()));
  EXPECT_EQ(zepiCopyReplicateBorder_32f_C1IR(nullptr, 0, {2, 2}, {4, 5}, 2, 1), zepStsNullPtrErr);
  EXPECT_EQ(zepiCopyReplicateBorder_32f_C1IR(floats.data(), 16, {2, 2}, {4, 5}, 2147483647, 1),
            zepStsSizeErr);
}
