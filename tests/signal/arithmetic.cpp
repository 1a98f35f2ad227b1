// Signals that are added, multiplied and limited in place.
#include <gtest/gtest.h>

#include <cmath>

#include "core/dispatch.h"
#include "support/pictures.h"
#include "zep.h"

namespace {

// `run` brings the exports to one signature, and entries without a second signal ignore `other`.
// `rule` gives the expected result for one element.
struct Case {
  const char* name;
  ZepStatus (*run)(const float* other, float* signal, int len);
  float (*rule)(float x, float other);
};
// Multiplication by zero does not follow the usual arithmetic: the rule is +0 for any element,
// although the constant is -0 and the product with a positive number would be -0.
const Case kCases[] = {
    {"add a constant", [](const float*, float* signal, int len) { return zepsAddC_32f_I(0.1f, signal, len); },
     [](float x, float) { return x + 0.1f; }},
    {"add a signal", zepsAdd_32f_I, [](float x, float other) { return x + other; }},
    {"multiply", [](const float*, float* signal, int len) { return zepsMulC_32f_I(0.1f, signal, len); },
     [](float x, float) { return x * 0.1f; }},
    {"multiply by zero",
     [](const float*, float* signal, int len) { return zepsMulC_32f_I(-0.0f, signal, len); },
     [](float, float) { return 0.0f; }},
    {"at most",
     [](const float*, float* signal, int len) { return zepsThreshold_32f_I(signal, len, 2, zepGreater); },
     [](float x, float) { return x > 2 ? 2 : x; }},
    {"at least",
     [](const float*, float* signal, int len) { return zepsThreshold_32f_I(signal, len, 2, zepLess); },
     [](float x, float) { return x < 2 ? 2 : x; }},
};

TEST(SignalArithmetic, ChangesEachElement) {
  Numbers numbers;
  for (const Case& c : kCases)
    for (int len = 1; len <= 70; ++len) {
      Picture<float> other(len, 1, len % 5), result(len, 1, len % 9), expected(len, 1, len % 9);
      other.draw(numbers);
      result.draw(numbers);
      // The rule must be applied before the call, which overwrites the signal.
      expected.draw([&](int i, int) { return c.rule(result.get(i, 0), other.get(i, 0)); });
      ASSERT_EQ(c.run(other.data(), result.data(), len), zepStsNoErr);
      // Which NaN an operation returns is not compared: where both are NaN, the expected bits are
      // put in, since the comparison of pictures below goes by bits.
      for (int i = 0; i < len; ++i)
        if (std::isnan(expected.get(i, 0)) && std::isnan(result.get(i, 0)))
          result.set(i, 0, expected.get(i, 0));
      ASSERT_TRUE(result == expected) << c.name << ", length " << len;
    }
}

TEST(SignalArithmetic, LeavesTheSignalAloneWhereNothingChanges) {
  const std::uint32_t numbers[] = {0x80000000, 0x7FA00001};  // -0, and a NaN that any operation would quiet
  float signal[2];
  std::memcpy(signal, numbers, sizeof(signal));
  // -0 + 0 is +0, and multiplying by 1 would quiet the signalling NaN. The bits survive only if
  // neither call computes anything.
  EXPECT_EQ(zepsAddC_32f_I(0, signal, 2), zepStsNoErr);
  EXPECT_EQ(zepsMulC_32f_I(1, signal, 2), zepStsNoErr);
  EXPECT_EQ(std::memcmp(signal, numbers, sizeof(signal)), 0);
}

// Up to variant 2, NaN gives way to the threshold, and a threshold that is NaN to nothing.
TEST(SignalArithmetic, LimitsNanAsTheVariantDoes) {
  // Where an element and the threshold cannot be ordered, variants up to 2 yield the threshold and
  // later ones the element. So {NAN, 1} limited by 1 starts with 1 or NaN, and 1 limited by NaN
  // becomes NaN or stays 1.
  const bool isKept = zep::variant >= 3;
  for (const ZepCompareOp op : {zepLess, zepGreater}) {
    float signal[] = {NAN, 1}, other = 1;
    EXPECT_EQ(zepsThreshold_32f_I(signal, 2, 1, op), zepStsNoErr);
    EXPECT_EQ(std::isnan(signal[0]), isKept);
    EXPECT_EQ(zepsThreshold_32f_I(&other, 1, NAN, op), zepStsNoErr);
    EXPECT_EQ(std::isnan(other), !isKept);
  }
}

TEST(SignalArithmetic, RefusesWhatItCannotDo) {
  float signal = 3;
  for (const Case& c : kCases) {
    // With a null pointer and a length of 0 together, the pointer is reported.
    EXPECT_EQ(c.run(&signal, nullptr, 0), zepStsNullPtrErr) << c.name;
    EXPECT_EQ(c.run(&signal, &signal, 0), zepStsSizeErr) << c.name;
  }
  EXPECT_EQ(zepsAdd_32f_I(nullptr, &signal, 1), zepStsNullPtrErr);
  // Of the comparisons tried here, less and greater are accepted; this one is refused and leaves
  // the signal as it was.
  EXPECT_EQ(zepsThreshold_32f_I(&signal, 1, 1, zepGreaterOrEqual), zepStsBadArgErr);
  EXPECT_EQ(signal, 3);
}

}  // namespace
