/*
 * Checks copyRowEnds, which gathers the pixels that filter windows see at both ends of a row. Each
 * case runs on pixels whose value is their own place, so the expected lists read as places. Places
 * outside the row show where real neighbours were taken instead of a border made from the row or
 * the constant.
 */
#include "unexported/filters/row_ends.h"

#include <gtest/gtest.h>

#include <vector>

namespace zep::ZEP_VARIANT {
namespace {

TEST(RowEnds, ShowWhatTheWindowsThereSee) {
  struct Case {
    int width, taps, border, right;
    std::vector<int> ends;  // the places of the pixels
  };
  constexpr int kConstant = 99;
  // Rows narrower than the taps give one unbroken run; the others give two halves, the second
  // starting at the returned place.
  const Case cases[] = {{10, 3, zepMirror, 3, {1, 0, 1, 8, 9, 8}},
                        {3, 3, zepMirror, 3, {1, 0, 1, 1, 2, 1}},
                        {10, 3, zepConstant | zepMoreAbove, 3, {kConstant, 0, 1, 8, 9, kConstant}},
                        {10, 3, zepMoreAround, 3, {-1, 0, 1, 8, 9, 10}},
                        {2, 3, zepMirror | zepMoreLeft, 1, {-1, 0, 1, 0}},
                        {1, 3, zepMirror | zepMoreRight, 1, {1, 0, 1}},
                        {12, 5, zepMirror, 6, {2, 1, 0, 1, 2, 3, 8, 9, 10, 11, 10, 9}},
                        {5, 5, zepReplicate, 6, {0, 0, 0, 1, 2, 3, 1, 2, 3, 4, 4, 4}},
                        {2, 5, zepMirror, 2, {0, 1, 0, 1, 0, 1}},
                        {2, 5, zepConstant | zepMoreRight, 2, {kConstant, kConstant, 0, 1, 2, 3}},
                        {1, 5, zepMirror | zepMoreLeft, 2, {-2, -1, 0, -1, -2}}};
  int places[30];
  // places + 10 is pixel 0 of the row, so neighbours from -10 on can be read.
  for (int i = 0; i < 30; ++i) places[i] = i - 10;
  for (const Case& c : cases) {
    std::vector<int> ends(c.ends.size());
    EXPECT_EQ(copyRowEnds(places + 10, c.width, c.taps, c.taps / 2, c.border, kConstant, ends.data()),
              c.right);
    EXPECT_EQ(ends, c.ends) << c.width << " pixels, " << c.taps << " taps, border 0x" << std::hex << c.border;
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
