// Thresholds and comparisons with a constant.
#include <gtest/gtest.h>

#include <cmath>

#include "core/dispatch.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// Checks thresholds and comparisons of float images against plain rules for a single pixel. Each
// entry of kCases pairs a library call with such a rule, and the list is run over random pictures,
// in place and from a source, and then over NaNs. The constants here are shared by calls and
// rules, which need kThreshold to lie below kUpper. The other tests use small inputs with known
// answers for NaN bounds, odd steps and the order of refusals, and zep::variant selects the
// expected answer where variants differ.
const float kThreshold = 0.75f, kValue = -3, kUpper = 20, kUpperValue = 9;

// A routine for a source and a destination, which may be the same, and what it makes of a pixel.
struct Case {
  const char* name;
  // Steps are in bytes. Cases that exist only in place ignore the source, so the destination must
  // already hold their input.
  ZepStatus (*run)(const float*, int, float*, int, ZepRoiSize);
  float (*rule)(float);
};
const Case kCases[] = {
    {"at most",
     [](const float* src, int srcStep, float* dst, int dstStep, ZepRoiSize size) {
       return zepiThreshold_32f_C1R(src, srcStep, dst, dstStep, size, kThreshold, zepGreater);
     },
     [](float x) { return x > kThreshold ? kThreshold : x; }},
    {"at least",
     [](const float* src, int srcStep, float* dst, int dstStep, ZepRoiSize size) {
       // Equal pointers select the in-place routine, so this one case covers both routines.
       return src == dst ? zepiThreshold_32f_C1IR(dst, dstStep, size, kThreshold, zepLess)
                         : zepiThreshold_32f_C1R(src, srcStep, dst, dstStep, size, kThreshold, zepLess);
     },
     [](float x) { return x < kThreshold ? kThreshold : x; }},
    {"a value for each side",
     [](const float* src, int srcStep, float* dst, int dstStep, ZepRoiSize size) {
       return zepiThreshold_LTValGTVal_32f_C1R(src, srcStep, dst, dstStep, size, kThreshold, kValue, kUpper,
                                               kUpperValue);
     },
     [](float x) { return x < kThreshold ? kValue
                          : x > kUpper   ? kUpperValue
                                         : x; }},
    {"a value above",
     [](const float*, int, float* dst, int dstStep, ZepRoiSize size) {
       return zepiThreshold_GTVal_32f_C1IR(dst, dstStep, size, kThreshold, kValue);
     },
     [](float x) { return x > kThreshold ? kValue : x; }},
    {"a value below",
     [](const float*, int, float* dst, int dstStep, ZepRoiSize size) {
       return zepiThreshold_Val_32f_C1IR(dst, dstStep, size, kThreshold, kValue, zepLess);
     },
     [](float x) { return x < kThreshold ? kValue : x; }},
};

TEST(Threshold, ReplacesWhatLiesBeyond) {
  Numbers numbers;
  for (const Case& c : kCases)
    for (int width = 1; width <= 70; ++width) {
      Picture<float> source(width, 2, 4, 8), result(width, 2, width % 9, 8), expected(width, 2, width % 9, 8);
      source.draw(numbers);
      // The result starts as a copy of the source, which stays intact for the rules and for the
      // second run.
      result.draw([&](int x, int y) { return source.get(x, y); });
      expected.draw([&](int x, int y) { return c.rule(source.get(x, y)); });
      ASSERT_EQ(c.run(result.data(), result.step, result.data(), result.step, result.size), zepStsNoErr);
      ASSERT_TRUE(result == expected) << c.name << ", in place, width " << width;
      // Cases that ignore the source now process their own earlier output. That still gives the
      // expected picture, because a replaced pixel becomes -3, which is not above 0.75 and, if
      // below it, becomes -3 again.
      ASSERT_EQ(c.run(source.data(), source.step, result.data(), result.step, result.size), zepStsNoErr);
      ASSERT_TRUE(result == expected) << c.name << ", width " << width;
    }
}

// The variants differ: up to 3 a pixel that is not a number counts as beyond, except above a value's
// threshold.
TEST(Threshold, TreatsNanAsTheVariantDoes) {
  const bool isKept = zep::variant >= 4;
  for (const Case& c : kCases) {
    Picture<float> image(40, 1, 0, 0);
    image.draw([](int, int) { return NAN; });
    c.run(image.data(), image.step, image.data(), image.step, image.size);
    const std::string name = c.name;
    // The rules in kCases can't serve here, as their comparisons are false for NaN and would keep
    // it. Two thresholds replace it in each variant, and a value above keeps it in each.
    const float expected = name == "a value for each side"     ? kValue
                           : isKept || name == "a value above" ? NAN
                           : name == "a value below"           ? kValue
                                                               : kThreshold;
    // NaN differs from itself, so a plain == would fail where it is kept.
    for (int x : {0, 20, 39}) EXPECT_TRUE(same(image.get(x, 0), expected)) << c.name;
  }
}

// Everything lies beyond such a bound; what lies beyond the other one, too, gets the bits of both values.
TEST(Threshold, TakesNanForALowerBound) {
  const float pixels[] = {-5, 0, 5, NAN};
  float results[4];
  // 5 is beyond both bounds and gets the bits of 1 and 2, 0x3F800000 | 0x40000000 = 0x7F800000,
  // which is infinity. NaN is not above 3 and gets just the 1.
  zepiThreshold_LTValGTVal_32f_C1R(pixels, 16, results, 16, {4, 1}, NAN, 1, 3, 2);
  EXPECT_EQ(std::vector(results, results + 4), (std::vector<float>{1, 1, INFINITY, 1}));
}

// From variant 4 on a step counts as whole pixels, except with two thresholds.
TEST(Threshold, TakesOddStepsAsTheVariantDoes) {
  const float zeros[8] = {};
  float pixels[8] = {};
  // A step of 18 bytes is four whole floats and a half, so the second row starts at byte 16 or 18.
  zepiThreshold_32f_C1R(zeros, 4, pixels, 18, {1, 2}, 1, zepLess);
  float second;
  // Byte 18 is not aligned for a float, hence the copy.
  std::memcpy(&second, reinterpret_cast<char*>(pixels) + (zep::variant >= 4 ? 16 : 18), 4);
  EXPECT_EQ(second, 1);
  // Equal bounds are accepted, and 22 is used as it is, not cut to 20.
  zepiThreshold_LTValGTVal_32f_C1R(zeros, 4, pixels, 22, {1, 2}, 1, 5, 1, 5);
  std::memcpy(&second, reinterpret_cast<char*>(pixels) + 22, 4);
  EXPECT_EQ(second, 5);
}

TEST(Threshold, RefusesInItsOrder) {
  float p[4] = {1, 2, 3, 4};
  const ZepRoiSize size = {2, 2}, empty = {0, 1};
  EXPECT_EQ(zepiThreshold_32f_C1R(nullptr, 8, p, 8, empty, 0, 0), zepStsNullPtrErr);
  EXPECT_EQ(zepiThreshold_32f_C1R(p, 0, p, 8, empty, 0, 0), zepStsSizeErr);
  // The comparison 1 is unsupported too, but the step is reported first.
  EXPECT_EQ(zepiThreshold_32f_C1R(p, 8, p, -8, size, 0, 1), zepStsStepErr);
  // Thresholds take just zepLess and zepGreater; these are values between and around them.
  for (ZepCompareOp cmpOp : {-1, 1, 2, 3, 5}) {
    EXPECT_EQ(zepiThreshold_32f_C1IR(p, 8, size, 0, cmpOp), zepStsNotSupportedModeErr);
    EXPECT_EQ(zepiThreshold_Val_32f_C1IR(p, 8, size, 0, 0, cmpOp), zepStsNotSupportedModeErr);
  }
  // Two errors at once show which check comes first.
  EXPECT_EQ(zepiThreshold_Val_32f_C1IR(nullptr, 8, size, 0, 0, 2),
            zep::variant < 4 ? zepStsNotSupportedModeErr : zepStsNullPtrErr);
  EXPECT_EQ(zepiThreshold_GTVal_32f_C1IR(p, 0, size, 0, 0), zepStsStepErr);
  // The bounds are in the wrong order, 6 above 5, in both calls, and the bad step hides that in
  // the first.
  EXPECT_EQ(zepiThreshold_LTValGTVal_32f_C1R(p, 8, p, 0, size, 6, 0, 5, 0), zepStsStepErr);
  EXPECT_EQ(zepiThreshold_LTValGTVal_32f_C1R(p, 8, p, 8, size, 6, 0, 5, 0), zepStsThresholdErr);
  // Each pixel is one decimal digit, so a single number shows that none has changed.
  EXPECT_EQ(p[0] + 10 * p[1] + 100 * p[2] + 1000 * p[3], 4321);
}

TEST(Compare, MarksWhatHolds) {
  const float value = 3;
  const auto holds = [=](float x, ZepCompareOp cmpOp) {
    // From variant 4 on NaN is marked by the last two comparisons, as if it were greater than the
    // value.
    if (std::isnan(x)) return zep::variant >= 4 && cmpOp >= zepGreaterOrEqual;
    // The order must be that of the comparison codes, which index this array.
    const bool results[] = {x<value, x <= value, x == value, x >= value, x> value};
    return results[cmpOp];
  };
  const float pixels[] = {3, 2.9f, NAN, 3.1f, -INFINITY, INFINITY, 0};
  for (ZepCompareOp cmpOp = zepLess; cmpOp <= zepGreater; ++cmpOp)
    for (int width = 1; width <= 140; ++width) {
      Picture<float> source(width, 2, 1);
      Picture<uint8_t> result(width, 2, width % 5), expected(width, 2, width % 5);
      // Seven values share no factor with a power of two, so along a wide row each value meets
      // each lane of a vector.
      source.draw([&](int x, int y) { return pixels[(x + y) % 7]; });
      expected.draw([&](int x, int y) { return holds(source.get(x, y), cmpOp) ? 255 : 0; });
      ASSERT_EQ(zepiCompareC_32f_C1R(source.data(), source.step, value, result.data(), result.step,
                                     result.size, cmpOp),
                zepStsNoErr);
      ASSERT_TRUE(result == expected) << "comparison " << cmpOp << ", width " << width;
    }
}

TEST(Compare, RefusesInItsOrder) {
  const float pixel = 1;
  uint8_t result = 7;
  EXPECT_EQ(zepiCompareC_32f_C1R(&pixel, 0, 1, nullptr, 1, {1, 1}, 0), zepStsNullPtrErr);
  // The width is empty as well, so the step is checked before the size, and the next call shows
  // the size before the comparison.
  EXPECT_EQ(zepiCompareC_32f_C1R(&pixel, 0, 1, &result, 1, {0, 1}, 0), zepStsStepErr);
  EXPECT_EQ(zepiCompareC_32f_C1R(&pixel, 4, 1, &result, 1, {0, 1}, 9), zepStsSizeErr);
  for (ZepCompareOp cmpOp : {-1, 5})
    EXPECT_EQ(zepiCompareC_32f_C1R(&pixel, 4, 1, &result, 1, {1, 1}, cmpOp), zepStsNotSupportedModeErr);
  EXPECT_EQ(result, 7);
}

}  // namespace
