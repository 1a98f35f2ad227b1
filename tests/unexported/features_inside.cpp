// Features of the processor that a caller chooses.
#include "unexported/core/features.h"

#include <gtest/gtest.h>

namespace zep {
namespace {

TEST(Features, AreThoseOfTheLastChoice) {
  std::int32_t chosen = -1;
  EXPECT_EQ(zepChooseVariant(0x7, &chosen), zepStsNoErr);
  EXPECT_EQ(chosen, 0);
  EXPECT_TRUE(zepFeaturesEnabled(0x7));
  EXPECT_FALSE(zepFeaturesEnabled(0xF));

  EXPECT_EQ(zepChooseVariant(0xDF | kUnchecked, &chosen), zepStsNoErr);
  EXPECT_EQ(chosen, 2);
  EXPECT_TRUE(zepFeaturesEnabled(0xDF));
  EXPECT_EQ(detectedFeatures(), 0x7u);

  zepSetEnabledFeatures(detectFeatures(kThisProcessor));  // for other tests
  zepAdoptEnabledFeatures();
}

}  // namespace
}  // namespace zep
