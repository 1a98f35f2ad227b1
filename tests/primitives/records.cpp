// Copies of specifications. C++ copies an object with all that is in it, and may destroy the first one: the
// copy works or is refused.
#include <gtest/gtest.h>

#include <cstring>

#include "zep.h"

namespace {

constexpr ZepRoiSize kSize{9, 5};
// 9 times 5 pixels. The rows follow each other without gaps, so the steps below are 9 bytes, 18
// for words and 36 for floats. The transforms fit too: 30 doubles give 16 complex numbers, or 32
// doubles.
constexpr int kPixels = 45;
// The inputs are shared by all kinds and filled once by the test. `buffer` is working memory for
// init and run alike and carries nothing from one to the other that a copy could rely on.
uint8_t bytes[kPixels], buffer[1 << 16];
uint16_t words[kPixels];
float floats[kPixels], taps[25];
double doubles[kPixels];

// What is made of them.
union Result {
  uint8_t bytes[kPixels];
  uint16_t words[kPixels];
  float floats[kPixels];
  double doubles[kPixels];
};

// One kind of specification: `init` builds it for a side of 3 or 5, and `run` applies it to the
// shared inputs. The casts hide the types, so both functions of an entry must belong to the same
// specification.
struct Kind {
  const char* name;
  bool isFound;  // wherever it lies; others only as far from a multiple of 64 as before
  ZepStatus (*init)(void* spec, int side);
  ZepStatus (*run)(const void* spec, Result& result);
};

// Square kernels of side 3 or 5 read the first 9 or all 25 of the taps.
template <ZepDataType kType>
ZepStatus initGeneral(void* spec, int side) {
  return zepiFilterBorderInit_32f(taps, {side, side}, kType, 1, 1, (ZepiFilterBorderSpec*)spec);
}
template <ZepDataType kType>
ZepStatus initGaussian(void* spec, int side) {
  return zepiFilterGaussianInit(kSize, side, 1, zepReplicate, kType, 1, (ZepiFilterGaussianSpec*)spec,
                                buffer);
}

const Kind kinds[] = {
    {"any kernel, words", false, initGeneral<zepType16u>,
     [](const void* spec, Result& result) {
       return zepiFilterBorder_16u_C1R(words, 18, result.words, 18, kSize, zepReplicate, nullptr,
                                       (const ZepiFilterBorderSpec*)spec, buffer);
     }},
    {"any kernel, floats", false, initGeneral<zepType32f>,
     [](const void* spec, Result& result) {
       return zepiFilterBorder_32f_C1R(floats, 36, result.floats, 36, kSize, zepReplicate, nullptr,
                                       (const ZepiFilterBorderSpec*)spec, buffer);
     }},
    {"bilateral, squares", false,
     [](void* spec, int side) {
       return zepiFilterBilateralInit(zepBilateralGauss, kSize, side, zepType8u, 1, zepNormL1, 900, 4,
                                      (ZepiFilterBilateralSpec*)spec);
     },
     [](const void* spec, Result& result) {
       return zepiFilterBilateral_8u_C1R(bytes, 9, result.bytes, 9, kSize, zepReplicate, nullptr,
                                         (const ZepiFilterBilateralSpec*)spec, buffer);
     }},
    {"bilateral, discs", true,
     [](void* spec, int side) {
       // This function takes a radius: sides 3 and 5 become 1 and 2.
       return zepiFilterBilateralBorderInit(zepBilateralGauss, kSize, side / 2, zepType8u, 1, zepNormL1, 900,
                                            4, (ZepiFilterBilateralBorderSpec*)spec);
     },
     [](const void* spec, Result& result) {
       return zepiFilterBilateralBorder_8u_C1R(bytes, 9, result.bytes, 9, kSize, zepReplicate, nullptr,
                                               (const ZepiFilterBilateralBorderSpec*)spec, buffer);
     }},
    {"Gaussian, bytes", true, initGaussian<zepType8u>,
     [](const void* spec, Result& result) {
       return zepiFilterGaussianBorder_8u_C1R(bytes, 9, result.bytes, 9, kSize, 0,
                                              (const ZepiFilterGaussianSpec*)spec, buffer);
     }},
    {"Gaussian, words", true, initGaussian<zepType16u>,
     [](const void* spec, Result& result) {
       return zepiFilterGaussianBorder_16u_C1R(words, 18, result.words, 18, kSize, 0,
                                               (const ZepiFilterGaussianSpec*)spec, buffer);
     }},
    {"Gaussian, floats", true, initGaussian<zepType32f>,
     [](const void* spec, Result& result) {
       return zepiFilterGaussianBorder_32f_C1R(floats, 36, result.floats, 36, kSize, 0,
                                               (const ZepiFilterGaussianSpec*)spec, buffer);
     }},
    {"separable", true,
     [](void* spec, int side) {
       return zepiFilterSeparableInit_32f(taps, taps, {side, side}, zepType32f, 1,
                                          (ZepiFilterSeparableSpec*)spec);
     },
     [](const void* spec, Result& result) {
       return zepiFilterSeparable_32f_C1R(floats, 36, result.floats, 36, kSize, zepReplicate, 0,
                                          (const ZepiFilterSeparableSpec*)spec, buffer);
     }},
    {"DFT of 15 or 25 floats", false,
     [](void* spec, int side) {
       return zepsDFTInit_R_32f(5 * side, zepDivideInverse, 0, (uint8_t*)spec, buffer);
     },
     [](const void* spec, Result& result) {
       return zepsDFTFwd_RToCCS_32f(floats, result.floats, (const ZepsDFTSpec_R_32f*)spec, buffer);
     }},
    {"DFT of 18 or 30 doubles", false,
     [](void* spec, int side) {
       return zepsDFTInit_R_64f(6 * side, zepDivideInverse, 0, (uint8_t*)spec, buffer);
     },
     [](const void* spec, Result& result) {
       return zepsDFTFwd_RToCCS_64f(doubles, result.doubles, (const ZepsDFTSpec_R_64f*)spec, buffer);
     }},
};

// The memory held an older specification before, at another place: who made it anew, as a copy was refused,
// may copy it again.
void copy(const Kind& kind, int side, int from, int to) {
  constexpr int kBytes = 6000;  // more than any of them takes
  // Aligned to 64, so `from` and `to` are the distances from a multiple of 64. The 64 bytes more
  // make room for the largest of them, 44.
  alignas(64) static uint8_t first[kBytes + 64], second[kBytes + 64];
  // The older specification has the other side, so anything left of it after the second init would
  // change the result.
  ASSERT_EQ(kind.init(second + to, side == 3 ? 5 : 3), zepStsNoErr);
  std::memcpy(first + from, second + to, kBytes);
  ASSERT_EQ(kind.init(first + from, side), zepStsNoErr);
  // The result of the original is taken while it is still intact and serves as the reference for
  // the copy.
  Result expected{}, result{};
  ASSERT_EQ(kind.run(first + from, expected), zepStsNoErr);

  std::memcpy(second + to, first + from, kBytes);
  // Wipes the original, so that a copy that still points into it cannot give the right result by
  // chance.
  std::memset(first, 255, sizeof(first));
  // For kinds that are not found everywhere, equal offsets suffice, though the two arrays have
  // different addresses. From 4 to 4 works; from 4 to 16 must be refused with an error rather than
  // give wrong numbers.
  const bool works = kind.isFound || from == to;
  ASSERT_EQ(kind.run(second + to, result), works ? zepStsNoErr : zepStsContextMatchErr);
  if (works) {
    ASSERT_EQ(std::memcmp(&result, &expected, sizeof(result)), 0);
  }
}

TEST(Copies, WorkOrAreRefused) {
  // The values stay below 101 and so fit a byte, and the 45 of them differ: 0, 37, 74, 10 and so
  // on. The four arrays hold the same numbers.
  for (int i = 0; i < kPixels; ++i)
    bytes[i] = words[i] = i * 37 % 101, floats[i] = bytes[i], doubles[i] = bytes[i];
  for (int i = 0; i < 25; ++i) taps[i] = float(1 + i % 7);
  for (const Kind& kind : kinds)
    for (const int side : {3, 5})
      for (const int from : {0, 4, 16, 44})
        for (const int to : {0, 4, 16, 40, 44}) {
          copy(kind, side, from, to);
          // A failed ASSERT in copy() leaves that function alone, so the loop has to ask for it.
          // This also names the case that failed.
          ASSERT_FALSE(HasFatalFailure()) << kind.name << ' ' << side << ", from " << from << " to " << to;
        }
}

}  // namespace
