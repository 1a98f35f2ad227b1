// The filters with any kernel.
#include <gtest/gtest.h>

#include <cmath>
#include <optional>
#include <vector>

#include "core/dispatch.h"
#include "core/floating_point.h"
#include "support/hash.h"
#include "support/pictures.h"
#include "support/scene.h"
#include "zep.h"

namespace {

// A specification and a work buffer of exactly the reported sizes, in front of unreadable pages.
template <class T>
class Filter {
 public:
  // The pixel type follows from its size: 4 bytes are floats, anything else is words. The sizes
  // are known only after the query, so both memories are optional and made here. Kernel and image
  // sizes must be those of the later call.
  Filter(const std::vector<float>& kernel, ZepRoiSize kernelSize, ZepRoiSize size, ZepRoundMode mode = 1) {
    constexpr ZepDataType kType = sizeof(T) == 4 ? zepType32f : zepType16u;
    int32_t specSize, bufferSize;
    EXPECT_EQ(zepiFilterBorderGetSize(kernelSize, size, kType, zepType32f, 1, &specSize, &bufferSize), 0);
    spec.emplace(specSize, 1, Edge::right);
    buffer.emplace(bufferSize, 1, Edge::right);
    EXPECT_EQ(zepiFilterBorderInit_32f(kernel.data(), kernelSize, kType, 1, mode, pSpec()), 0);
  }
  ZepStatus operator()(const T* src, int srcStep, Picture<T>& dst, ZepBorderType border, T value) const {
    // The two functions have different types, so a conditional expression could not choose between
    // them; if constexpr leaves just one return for each T.
    const auto filter = [] {
      if constexpr (sizeof(T) == 4)
        return zepiFilterBorder_32f_C1R;
      else
        return zepiFilterBorder_16u_C1R;
    }();
    return filter(src, srcStep, dst.data(), dst.step, dst.size, border, &value, pSpec(), buffer->data);
  }

 private:
  ZepiFilterBorderSpec* pSpec() const { return reinterpret_cast<ZepiFilterBorderSpec*>(spec->data); }
  std::optional<Guarded<uint8_t>> spec, buffer;
};

// Small whole numbers, whose sums are exact in any order.
template <class T>
void expectWeightedSums(ZepRoiSize size, ZepRoiSize kernelSize, ZepBorderType border, Numbers& numbers) {
  std::vector<float> kernel(kernelSize.width * kernelSize.height);
  for (float& weight : kernel) weight = float(numbers.below(9) - 3);
  const Filter<T> filter(kernel, kernelSize, size);
  // An even kernel reaches further right and down than left and up: 4 columns cover 1 pixel to the
  // left and 2 to the right.
  const int left = (kernelSize.width - 1) / 2, top = (kernelSize.height - 1) / 2;
  for (const Edge edge : {Edge::left, Edge::right}) {
    const Scene<T> scene(size, kernelSize, border, edge, numbers);
    Picture<T> result(size.width, size.height, 1), expected(size.width, size.height, 1);
    expected.draw([&](int x, int y) {
      double sum = 0;
      for (int i = 0; i < int(kernel.size()); ++i)
        sum += kernel[i] * double(scene.at(x - left + i % kernelSize.width, y - top + i / kernelSize.width));
      // Words stop at 0 and 65535. Negative weights do lead below 0, so both the filter and this
      // sum have to be clamped.
      return sizeof(T) == 4 ? T(sum) : T(std::clamp(sum, 0., 65535.));
    });
    ASSERT_EQ(filter(scene.image(), scene.step(), result, border, scene.value), zepStsNoErr);
    result.draw([&](int x, int y) { return T(result.get(x, y) + 0); });  // -0 is 0 here
    ASSERT_EQ(result, expected) << kernelSize.width << " x " << kernelSize.height << " weights, border "
                                << border;
  }
}

TEST(General, SumsWhatTheKernelCovers) {
  Numbers numbers;
  const ZepRoiSize sizes[] = {{1, 1}, {3, 9}, {6, 4}, {20, 13}, {75, 11}, {600, 1}};
  const ZepRoiSize kernels[] = {{1, 1}, {3, 3}, {2, 2}, {5, 3}, {1, 5}, {9, 1}, {4, 9}, {17, 7}, {60, 40}};
  const ZepBorderType borders[] = {zepReplicate,
                                   zepMirror,
                                   zepConstant,
                                   zepMoreAround,
                                   zepMirror | zepMoreLeft,
                                   zepConstant | zepMoreAbove | zepMoreRight};
  for (const ZepRoiSize size : sizes)
    for (const ZepRoiSize kernel : kernels)
      for (const ZepBorderType border : borders) {
        expectWeightedSums<float>(size, kernel, border, numbers);
        expectWeightedSums<uint16_t>(size, kernel, border, numbers);
        // A fatal failure in expectWeightedSums ends only that call. Without this line one fault
        // could be reported for each of the 324 combinations.
        if (HasFatalFailure()) return;
      }
}

// A narrow image obeys the caller's rounding, a wide one goes to the nearest even number. Nor does it matter
// how the thread rounds, except for wide images from variant 3 on.
TEST(General, RoundsNarrowImagesAsAsked) {
  // The bits of MXCSR that make the thread round up.
  constexpr uint32_t kUp = 0x4000;
  const int halves[] = {5, 7, 9, 1};  // 2.5, 3.5, 4.5, 0.5
  const struct {
    int width;
    ZepRoundMode mode;
    uint16_t expected[4];
  } cases[] = {{4, zepTowardZero, {2, 3, 4, 0}},
               {4, zepToNearestEven, {2, 4, 4, 0}},
               {4, zepToNearest, {3, 4, 5, 1}},
               {40, zepTowardZero, {2, 4, 4, 0}},
               {40, zepToNearest, {2, 4, 4, 0}}};
  for (const auto& c : cases)
    for (const uint32_t rounding : {uint32_t{0}, kUp}) {
      if (rounding && c.width > 4 && zep::variant >= 3) continue;
      Picture<uint16_t> source(c.width, 5), result(c.width, 5);
      source.draw([&](int x, int) { return uint16_t(halves[x % 4]); });
      // Three columns and a small weight keep clear of the special kernels in the next test, so
      // only width and variant matter. The single weight of 0.5 turns the odd numbers into exact
      // halves.
      const std::vector<float> middle{0, 0, 0, 0, 0.5f, 0, 0, 0, 0};
      const Filter<uint16_t> filter(middle, {3, 3}, source.size, c.mode);
      // The mode is changed for the filter alone; the specification is made before and the
      // comparison comes after the usual mode is back.
      zep::loadMxcsr(zep::kDefaultMxcsr | rounding);
      filter(source.data(), source.step, result, zepReplicate, 0);
      zep::loadMxcsr(zep::kDefaultMxcsr);
      // Leaves out the outer columns. For width 4 that leaves 3.5 and 4.5, enough to tell the
      // modes apart: 3 and 4 toward zero, 4 and 4 to even, 4 and 5 to nearest.
      for (int x = 1; x < c.width - 1; ++x)
        EXPECT_EQ(result.get(x, 2), c.expected[x % 4]) << c.width << ' ' << c.mode;
    }
}

// Up to variant 2, wide images obey the caller's rounding too, if the kernel has one or two columns or large
// weights.
TEST(General, RoundsAsAskedUnderSomeKernels) {
  const struct {
    std::vector<float> kernel;
    bool isSpecial;
  } cases[] = {{{0.5f, 0}, true}, {{0.5f, 0, 0}, false}, {{0.5f, 0, 0, 40000, -40000}, true}};
  // On a flat image of 3s each kernel gives exactly 1.5, as the two large weights cancel out.
  // Rounded toward zero, as asked, that is 1; rounded to the nearest even number it is 2. So 1
  // shows that the caller's mode was obeyed.
  for (const auto& c : cases) {
    Picture<uint16_t> source(40, 5), result(40, 5);
    source.draw([](int, int) { return 3; });
    const Filter<uint16_t> filter(c.kernel, {int(c.kernel.size()), 1}, source.size, zepTowardZero);
    EXPECT_EQ(filter(source.data(), source.step, result, zepReplicate, 0), zepStsNoErr);
    EXPECT_EQ(result.get(20, 2), c.isSpecial && zep::variant < 3 ? 1 : 2) << c.kernel.size();
  }
}

// Programs compare results bit by bit, so no order of additions may change, nor whether sums begin with 0 or
// with their first product, which shows in the sign of zeros.
TEST(General, KeepsTheLastBitsOfFloats) {
  constexpr uint32_t expected[] = {2197983423, 2197983423, 2197983423, 2197983423, 3640749459, 3269963374};
  uint32_t hash = 0;
  Numbers numbers(kSameInEveryRun);
  for (const ZepRoiSize kernel : {ZepRoiSize{3, 3}, {2, 2}, {11, 2}, {20, 2}, {1, 5}})
    for (const int width : {7, 40})
      for (const float scale : {1.f, 0.f}) {
        std::vector<float> weights(kernel.width * kernel.height), image(5 * width);
        // Sevenths here and thirds below are not exact in binary, so the order of additions
        // reaches the last bits.
        for (float& weight : weights) weight = float(-1 - numbers.below(1000)) / 7;
        for (float& pixel : image) pixel = float(numbers.below(1 << 20)) / 3 * scale;
        Picture<float> result(width, 5);
        const Filter<float> filter(weights, kernel, result.size);
        EXPECT_EQ(filter(image.data(), 4 * width, result, zepReplicate, 0), zepStsNoErr);
        for (int i = 0; i < 5 * width; ++i)
          hash = hashOf(std::vector{result.get(i % width, i / width)}, hash);
      }
  EXPECT_EQ(hash, expected[zep::variant]);
}

TEST(General, ReportsSizes) {
  const struct {
    ZepRoiSize kernel;
    ZepDataType type, kernelType;
    int32_t spec[3], buffer[3];  // of variants 0 to 2, 3 and 4, 5
  } cases[] = {{{3, 3}, zepType32f, zepType32f, {1407, 1215, 1791}, {8255, 8255, 8255}},
               {{3, 3}, zepType16u, zepType32f, {1407, 1215, 1215}, {14527, 6719, 6719}},
               {{3, 3}, zepType16u, zepType16s, {1407, 1215, 1215}, {14527, 6719, 6719}}};
  const int level = zep::variant < 3 ? 0 : zep::variant < 5 ? 1 : 2;
  int32_t spec, buffer;
  for (const auto& c : cases) {
    EXPECT_EQ(zepiFilterBorderGetSize(c.kernel, {640, 480}, c.type, c.kernelType, 1, &spec, &buffer),
              zepStsNoErr);
    EXPECT_EQ(spec, c.spec[level]);
    EXPECT_EQ(buffer, c.buffer[level]);
  }
  // This refusal leaves the specification size at 7 but sets the buffer size to 0.
  spec = 7;
  const ZepRoiSize huge{1 << 30, 1 << 30};
  EXPECT_EQ(zepiFilterBorderGetSize(huge, huge, zepType32f, zepType32f, 4, &spec, &buffer),
            zepStsExceededSizeErr);
  EXPECT_EQ(spec, 7);
  EXPECT_EQ(buffer, 0);

  // One size for each variant. Variants 0, 3 and 4 need no buffer for 3 x 3 weights, while a
  // single column takes one in all variants but 0.
  const int32_t doubles[] = {0, 243, 243, 0, 0, 704}, column[] = {0, 160, 160, 160, 160, 448};
  EXPECT_EQ(zepiFilterGetBufSize_64f_C1R({3, 3}, 100, &buffer), zepStsNoErr);
  EXPECT_EQ(buffer, doubles[zep::variant]);
  EXPECT_EQ(zepiFilterGetBufSize_64f_C1R({1, 5}, 16, &buffer), zepStsNoErr);
  EXPECT_EQ(buffer, column[zep::variant]);
}

TEST(General, ChecksItsArguments) {
  Picture<float> a(9, 9), b(9, 9);
  const std::vector<float> kernel(9, 1);
  const Filter<float> filter(kernel, {3, 3}, a.size);
  // The first two calls have several faults each and so fix the order: pointers before steps,
  // steps before the border.
  EXPECT_EQ(filter(nullptr, 0, b, zepReplicate, 0), zepStsNullPtrErr);
  EXPECT_EQ(filter(a.data(), 0, b, 2, 0), zepStsStepErr);
  // A kind is needed unless all sides lie in memory, 2 is none, and bits above the lowest eight
  // are refused.
  for (const int border : {0, 2, 256 + zepMirror, -1})
    EXPECT_EQ(filter(a.data(), a.step, b, border, 0), zepStsBorderErr);

  char memory[4096];
  auto* const spec = reinterpret_cast<ZepiFilterBorderSpec*>(memory);
  const auto init = [&](ZepRoundMode mode) {
    return zepiFilterBorderInit_32f(kernel.data(), {3, 3}, zepType16u, 1, mode, spec);
  };
  EXPECT_EQ(init(3), zepStsRoundModeNotSupportedErr);
  // The flag for accurate results has a status of its own, apart from that of an unknown mode.
  EXPECT_EQ(init(0x10 + zepToNearest), zepStsAccurateModeNotSupported);
}

// A specification turns its kernel round, also one that the caller has written to its final place.
TEST(General, TakesAKernelThatLiesInItsPlace) {
  // The kernel starts 128 bytes into aligned memory, where the specification will keep it. Source
  // and destination of the turning are then the same, and a weight must not be overwritten before
  // it was read.
  alignas(64) float memory[512], *const kernel = memory + 32;
  auto* const spec = reinterpret_cast<ZepiFilterBorderSpec*>(memory);
  // Powers of ten show each weight's partner as a digit: 3 * 1 + 4 * 10 + 5 * 100 + 6 * 1000 + 7 *
  // 10000 = 76543. A lost or doubled weight would change a digit.
  for (int i = 0; i < 5; ++i) kernel[i] = float(std::pow(10, i));
  ASSERT_EQ(zepiFilterBorderInit_32f(kernel, {5, 1}, zepType32f, 1, 1, spec), zepStsNoErr);
  const float digits[] = {3, 4, 5, 6, 7};
  float sum;
  uint8_t buffer[1000];
  // The one pixel is the middle of the five digits, and zepMoreAround allows the two on either
  // side to be read. No constant is needed then, so its pointer may be null.
  zepiFilterBorder_32f_C1R(digits + 2, 20, &sum, 4, {1, 1}, zepMoreAround, nullptr, spec, buffer);
  EXPECT_EQ(sum, 76543);
}

// ---- Doubles

// Rows of doubles that begin at multiples of 64 bytes, or so many numbers behind.
struct Doubles {
  alignas(64) double numbers[64 * 80];
  static constexpr int kStep = 64 * sizeof(double);
};

// Numbers whose sums round at every step.
void draw(double* numbers, int n) {
  // Unsigned arithmetic wraps, so each run gives the same numbers. The top four bits of the state
  // choose a divisor from 2^30 to 2^45; the mixed magnitudes and full mantissas make sums round.
  uint64_t state = 1;
  for (int i = 0; i < n; ++i) {
    state = state * 6364136223846793005 + 1442695040888963407;
    numbers[i] = double(int64_t(state) >> 4) * (1.0 / (uint64_t{1} << (30 + (state >> 60))));
  }
}

TEST(General, ConvolvesDoubles) {
  static Doubles source;
  const Guarded<double> result(21, 5, Edge::left);
  // Whole numbers below 97 keep all sums exact, so here the order of additions does not matter.
  for (int i = 0; i < int(std::size(source.numbers)); ++i) source.numbers[i] = i * i % 97;
  const double kernel[] = {1, 2, 3, 40, 50, 60};
  uint8_t buffer[4096];
  for (const ZepPoint anchor : {ZepPoint{0, 0}, {2, 1}, {-1, 5}}) {
    // Row 10, column 10 leaves room on all sides. The anchors and the kernel lead from one row
    // above to nine rows below, and from 2 columns left to 22 right.
    const double* const first = source.numbers + 64 * 10 + 10;
    ASSERT_EQ(zepiFilter_64f_C1R(first, Doubles::kStep, result.data, result.step, {21, 5}, kernel, {3, 2},
                                 anchor, buffer),
              zepStsNoErr);
    for (int y = 0; y < 5; ++y)
      for (int x = 0; x < 21; ++x) {
        double sum = 0;
        // Unlike the filters above, this one runs through its kernel backwards: kernel[0] meets
        // the pixel at the anchor, and kernel[5] the one two columns left of it and one row up.
        for (int i = 0; i < 6; ++i)
          sum += kernel[i] * first[64 * (y + anchor.y - i / 3) + x + anchor.x - i % 3];
        ASSERT_EQ(result[y][x], sum) << x << ' ' << y;
      }
  }
  const auto status = [&](int srcStep, uint8_t* buffer) {
    return zepiFilter_64f_C1R(source.numbers, srcStep, result.data, 80, {10, 2}, kernel, {3, 2}, {2, 1},
                              buffer);
  };
  // Rows of 10 results under 3 columns read 12 doubles, or 96 bytes, so 95 is too short. The step
  // is checked before the buffer, and only variants 1 and 2 insist on a buffer for this kernel.
  EXPECT_EQ(status(96, buffer), zepStsNoErr);
  EXPECT_EQ(status(95, nullptr), zepStsStepErr);
  EXPECT_EQ(status(96, nullptr), zep::variant == 1 || zep::variant == 2 ? zepStsNullPtrErr : zepStsNoErr);
}

// Programs compare results bit by bit, so no order of additions may change. One number stands for all results
// of a few kernels.
TEST(General, KeepsTheLastBits) {
  static Doubles source, result;
  static uint8_t buffer[8192];
  draw(source.numbers, int(std::size(source.numbers)));
  const struct {
    const char* what;
    ZepRoiSize from, to;
    uint32_t expected[6];
  } cases[] = {
      {"short rows",
       {2, 1},
       {16, 1},
       {0xFC3388D3, 0x63DC36D6, 0x63DC36D6, 0xF0445BA3, 0xA385ED4E, 0x68A67635}},
      {"long rows",
       {17, 1},
       {35, 1},
       {0xC176206D, 0x3F3A8AEC, 0x3F3A8AEC, 0x6B41287D, 0xF9F2D6D6, 0x3B4BFABA}},
      {"columns", {1, 1}, {1, 12}, {0xAA5AAEF3, 0x116C4490, 0x0166BA31, 0x382B7C0F, 0x4FC42268, 0xE64A6C8A}},
      {"narrow", {2, 2}, {6, 4}, {0x9A73BEDA, 0x3CA917FF, 0x3CA917FF, 0x0A9E166E, 0xC3798104, 0x8C3C56DD}},
      {"wide", {7, 2}, {20, 3}, {0x906808E8, 0x518F9D77, 0x518F9D77, 0x518F9D77, 0x0695B892, 0xA0B6BAB5}},
  };
  for (const auto& c : cases) {
    uint32_t hash = 0;
    // Goes through all kernel sizes between from and to; the width starts anew for each height.
    for (ZepRoiSize kernel = c.from; kernel.height <= c.to.height; ++kernel.height)
      for (kernel.width = c.from.width; kernel.width <= c.to.width; ++kernel.width)
        for (int width = 13; width <= 24; width += 11) {
          // Results begin 8 bytes behind a multiple of 64, while source rows stand right on one.
          // The anchor in the last column and row makes each window begin at its own pixel, so
          // nothing before the source is read. The longest row needs 24 + 35 - 1 = 58 of the 64
          // numbers.
          ASSERT_EQ(zepiFilter_64f_C1R(source.numbers, Doubles::kStep, result.numbers + 1, Doubles::kStep,
                                       {width, 6}, source.numbers + 99, kernel,
                                       {kernel.width - 1, kernel.height - 1}, buffer),
                    zepStsNoErr);
          for (int i = 0; i < 6 * width; ++i) {
            const auto bits = __builtin_bit_cast(uint64_t, result.numbers[1 + i / width * 64 + i % width]);
            // Folds the upper half of the bits onto the lower one, so that sign and exponent count
            // as well as the last bits.
            hash = (hash ^ uint32_t(bits ^ bits >> 32)) * 16777619;
          }
        }
    EXPECT_EQ(hash, c.expected[zep::variant]) << c.what;
  }
}

}  // namespace
