#include "core/dispatch.h"

#include <gtest/gtest.h>

#include "zep.h"

TEST(Dispatch, RunsTheChosenVariant) { EXPECT_EQ(zepiGetLibVersion()->targetCpu[1], '0' + zep::variant); }
