/*
 * Checks the separable float filter through a small wrapper that owns an initialised specification
 * and gives each call a new work buffer of the reported size. Sums are compared with a direct
 * double loop over the kernel, using integer taps. Other tests fix the rounding of each variant,
 * by chosen large numbers and by hashes of result bits, so a changed order of additions fails even
 * if it is as accurate. The rest cover a copied specification, tight buffers, reported sizes and
 * the order in which arguments are refused.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "support/hash.h"
#include "support/pictures.h"
#include "support/scene.h"
#include "support/wanted_variant.h"
#include "zep.h"

namespace {

// A specification so many bytes behind a boundary of 64, and a buffer of exactly the smallest size that is
// reported for a kernel: that for taps of 16 bits.
class Separable {
 public:
  // The size of record comes from sizeOfSpec(), which reads kernel. Members are initialised in the
  // order of their declaration, so kernel must stay declared before record.
  Separable(const std::vector<float>& row, const std::vector<float>& column, int offset = 0)
      : kernel{int(row.size()), int(column.size())}, record(sizeOfSpec() + offset, 1, Edge::left) {
    spec = reinterpret_cast<ZepiFilterSeparableSpec*>(record.data + offset);
    EXPECT_EQ(zepiFilterSeparableInit_32f(row.data(), column.data(), kernel, zepType32f, 1, spec),
              zepStsNoErr);
  }
  // Asks for the size with 16-bit taps although the specification holds floats, and lets the
  // buffer end at the guarded side, so that use of more than this smallest size is caught.
  ZepStatus operator()(const float* src, int srcStep, float* dst, int dstStep, ZepRoiSize size,
                       ZepBorderType border, float value = 0) const {
    int32_t bytes;
    EXPECT_EQ(zepiFilterSeparableGetBufferSize(size, kernel, zepType32f, zepType16s, 1, &bytes), zepStsNoErr);
    const Guarded<uint8_t> buffer(bytes, 1, Edge::right);
    return zepiFilterSeparable_32f_C1R(src, srcStep, dst, dstStep, size, border, value, spec, buffer.data);
  }
  // Of one row.
  std::vector<float> of(const std::vector<float>& row, ZepBorderType border = zepReplicate,
                        float value = 0) const {
    // Meant for a column of one tap: the image has one row, and its step is just the width.
    std::vector<float> result(row.size());
    const int width = int(row.size());
    EXPECT_EQ((*this)(row.data(), 4 * width, result.data(), 4 * width, {width, 1}, border, value),
              zepStsNoErr);
    return result;
  }

  const ZepRoiSize kernel;
  ZepiFilterSeparableSpec* spec;

 private:
  int sizeOfSpec() const {
    int32_t size;
    EXPECT_EQ(zepiFilterSeparableGetSpecSize(kernel, zepType32f, 1, &size), zepStsNoErr);
    return size;
  }
  const Guarded<uint8_t> record;
};

std::vector<float> anyTaps(int count, Numbers& numbers) {
  std::vector<float> taps(count);
  for (float& tap : taps) tap = float(numbers.below(9) - 4);
  return taps;
}

// Integers, so that every order of additions gives the same.
TEST(Separable, SumsTheProductsOfAllTaps) {
  Numbers numbers;
  constexpr int kinds[] = {zepReplicate, zepMirror, zepConstant};
  for (int round = 0; round < 400; ++round) {
    // Three rounds in four keep to short kernels and rows; the fourth allows up to 60 taps and 300
    // pixels.
    const std::vector<float> row = anyTaps(1 + numbers.below(round % 4 ? 9 : 60), numbers);
    const std::vector<float> column = anyTaps(1 + numbers.below(9), numbers);
    const ZepRoiSize size{1 + numbers.below(round % 4 ? 70 : 300), 1 + numbers.below(12)};
    const int border =
        numbers.below(8) ? kinds[numbers.below(3)] | numbers.below(16) << 4 : int(zepMoreAround);
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Separable filter(row, column, numbers.below(5));
    const Scene<float> scene(size, filter.kernel, border, edge, numbers);
    const Guarded<float> dst(size.width, size.height, edge);

    // Of an even number of taps the extra one lies to the right or below: four taps reach one
    // pixel left and two right.
    const int left = (filter.kernel.width - 1) / 2, top = (filter.kernel.height - 1) / 2;
    std::vector<float> expected, result, inPlace;
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        float sum = 0;
        for (int j = 0; j < filter.kernel.height; ++j)
          for (int i = 0; i < filter.kernel.width; ++i) {
            // A mirrored row is one of the image, also where there are others in memory.
            int from = y + j - top;
            // Only matters for rows outside the image, as the loop below leaves the others alone.
            // A row above asks for one flag, a row below for the other.
            const bool isInMemory = border & (from < 0 ? zepMoreAbove : zepMoreBelow);
            // Reflects without repeating the edge row: with 4 rows, -1 becomes 1 and 4 becomes 2.
            // A tall kernel may need several turns: with 2 rows, -4 goes to 4, -2, 2 and then 0. A
            // single row is taken apart, since there the formula would swap -1 and 1 for ever.
            if ((border & 15) == zepMirror && !isInMemory)
              while (from < 0 || from >= size.height)
                from = size.height == 1 ? 0 : from < 0 ? -from : 2 * size.height - 2 - from;
            sum += row[i] * column[j] * scene.at(x + i - left, from);
          }
        expected.push_back(sum);
      }
    const auto pixels = [&](const float* first, int step) {
      std::vector<float> all;
      for (int y = 0; y < size.height; ++y, first += step / 4)
        all.insert(all.end(), first, first + size.width);
      return all;
    };
    const auto about = ::testing::Message() << size.width << " x " << size.height << ", taps " << row.size()
                                            << " x " << column.size() << ", border 0x" << std::hex << border;
    // The call with a separate destination goes first, as the one in place destroys the image that
    // both read.
    ASSERT_EQ(filter(scene.image(), scene.step(), dst.data, dst.step, size, border, scene.value),
              zepStsNoErr);
    ASSERT_EQ(pixels(dst.data, dst.step), expected) << about;
    ASSERT_EQ(filter(scene.image(), scene.step(), scene.image(), scene.step(), size, border, scene.value),
              zepStsNoErr);
    ASSERT_EQ(pixels(scene.image(), scene.step()), expected) << about << ", in place";
  }
}

// Where the products are large, the order of additions decides what is left of the small ones.
TEST(Separable, AddsInTheOrderOfItsVariant) {
  // Floats near 1e8 are 8 apart, so k + 1 is k again. A 1 survives only if it is added after k and
  // -k have cancelled.
  constexpr float k = 1e8f;
  constexpr struct {
    float inMiddle, atEnd;             // of five taps
    float onBoundary, behindBoundary;  // of twenty, by their address
  } expected[] = {{2, 2, 3, 5}, {2, 2, 3, 5}, {1, 1, 3, 5}, {0, 1, 3, 11}, {0, 2, 3, 3}, {0, 2, 0, 0}};
  // One line for each variant, by number: a further variant needs a line of its own.
  const auto& sums = expected[zep::variant];

  // Results 5 and 10 both see k, 1, -k, 1, 1, whose exact sum is 3. From left to right the first 1
  // is lost and 2 remains. Adding k + 1, then 1 + 1, then -k leaves 0. Index 10 is the last whose
  // window ends within the 13 pixels.
  const std::vector<float> five =
      Separable(std::vector<float>(5, 1), {1}).of({0, 0, 0, k, 1, -k, 1, 1, k, 1, -k, 1, 1});
  EXPECT_EQ(five[5], sums.inMiddle);
  EXPECT_EQ(five[10], sums.atEnd);

  const std::vector<float> row = {k, -k, 1, k, -k, 1, 1, k, 1, -k, 1, 1, 1, 1, 1, -k, k, 1, 1, 1},
                           taps(20, 1);
  // Twenty taps reach nine to the left, so result 9 sums the whole row, exactly 12. The two calls
  // differ only in the address of the specification.
  EXPECT_EQ(Separable(taps, {1}).of(row)[9], sums.onBoundary);
  EXPECT_EQ(Separable(taps, {1}, 4).of(row)[9], sums.behindBoundary);
}

// For all of a few numbers of taps: one number for the bits of every result. The rows are short and long, and
// have blocks and single pixels.
std::uint32_t hashOfResults(const std::vector<int>& rowTaps, const std::vector<int>& columnTaps) {
  // Image, row taps and column taps are drawn in turn from one fixed sequence, so another order of
  // loops or draws changes every hash that follows.
  Numbers numbers(kSameInEveryRun);
  const auto fractions = [&](int count) {  // of which every sum rounds
    std::vector<float> all(count);
    // The integer is below 2^24 and the divisor a power of two, so the inputs themselves are
    // exact; rounding starts in the filter.
    for (float& x : all) x = float(numbers.below(1 << 24)) / float(1 << numbers.below(8));
    return all;
  };
  std::uint32_t hash = 0;
  for (const int row : rowTaps)
    for (const int column : columnTaps)
      for (const int width : {7, 45, 200}) {
        const std::vector<float> image = fractions(4 * width), taps = fractions(row);
        const Separable filter(taps, fractions(column));
        std::vector<float> result(image.size());
        filter(image.data(), 4 * width, result.data(), 4 * width, {width, 4}, zepMirror);
        hash = hashOf(result, hash);
      }
  return hash;
}

// Programs compare results bit by bit, so no order of additions may change.
TEST(Separable, KeepsTheLastBits) {
  constexpr std::uint32_t expected[6][3] = {
      {2491584289, 1472909535, 2857215458}, {2491584289, 1472909535, 2857215458},
      {1157179012, 1472909535, 2857215458}, {4097156313, 740890373, 2857215458},
      {1787887605, 3056738539, 3122811264}, {1787887605, 1281333401, 381588989}};
  // Each line belongs to a variant, and its three numbers to the calls below: short rows, longer
  // rows, and columns alone.
  const auto& hashes = expected[zep::variant];
  EXPECT_EQ(hashOfResults({3, 5}, {1}), hashes[0]);
  EXPECT_EQ(hashOfResults({2, 9, 20, 60}, {1}), hashes[1]);
  EXPECT_EQ(hashOfResults({1}, {3, 5, 4, 9}), hashes[2]);
}

// Which has no room here for rows that lie to the lines of the cache as those of dst do, wherever they begin.
TEST(Separable, KeepsToItsBufferUnderTallKernels) {
  constexpr int kWidth = 11, kHeight = 50, kStep = kWidth * sizeof(float);
  const Separable filter(std::vector<float>(40, 1), std::vector<float>(89, 1));
  alignas(64) static float image[kWidth * kHeight], result[kWidth * kHeight + 16];
  // Sixteen offsets of one float each put the destination at every float position within 64 bytes.
  // The image is all zeros and no sums are compared; what counts is that the call stays within the
  // guarded buffer.
  for (int offset = 0; offset < 16; ++offset)
    EXPECT_EQ(filter(image, kStep, result + offset, kStep, {kWidth, kHeight}, zepReplicate), zepStsNoErr);
}

TEST(Separable, UsesACopiedSpecification) {
  std::vector<uint8_t> copy(200);
  {
    const Separable filter({1, 2, 3}, {1});
    std::memcpy(copy.data(), filter.spec, 64 + 4 * 4);
    // The original is wiped and then destroyed, so a copy that still pointed into it could not
    // give the right sums.
    std::memset(static_cast<void*>(filter.spec), 0, 64 + 4 * 4);
  }
  const float row[] = {1, 10, 100};
  float result[3];
  uint8_t buffer[2000];
  EXPECT_EQ(zepiFilterSeparable_32f_C1R(row, 12, result, 12, {3, 1}, zepConstant, 1000,
                                        reinterpret_cast<ZepiFilterSeparableSpec*>(copy.data()), buffer),
            zepStsNoErr);
  // The first is 1 * 1000 + 2 * 1 + 3 * 10 = 1032, the last 1 * 10 + 2 * 100 + 3 * 1000 = 3210:
  // taps are applied in their given order, not reversed.
  EXPECT_EQ(std::vector(result, result + 3), (std::vector<float>{1032, 321, 3210}));
}

TEST(Separable, ReportsSizes) {
  const auto bufferSize = [](ZepRoiSize roi, ZepRoiSize kernel, int type, int taps, int channels) {
    int32_t size = 7;
    const ZepStatus status = zepiFilterSeparableGetBufferSize(roi, kernel, type, taps, channels, &size);
    return status ? status : size;
  };
  EXPECT_EQ(bufferSize({640, 480}, {5, 5}, zepType32f, zepType32f, 1), zep::variant < 2 ? 13064 : 14280);
  // Several arguments are wrong at once, to show the order: the kernel's size is refused before
  // types, and types before channels.
  EXPECT_EQ(bufferSize({640, 480}, {5, -5}, 99, 99, 2), zepStsSizeErr);
  EXPECT_EQ(bufferSize({640, 480}, {5, 5}, 2, zepType32f, 2), zepStsDataTypeErr);
  EXPECT_EQ(bufferSize({640, 480}, {5, 5}, zepType16s, zepType16u, 2), zepStsDataTypeErr);
  EXPECT_EQ(bufferSize({640, 480}, {5, 5}, zepType16s, zepType16s, 2), zepStsChannelErr);
  EXPECT_EQ(bufferSize({640, 480}, {INT32_MAX, INT32_MAX}, zepType32f, zepType32f, 4), zepStsExceededSizeErr);

  int32_t size = 7;
  EXPECT_EQ(zepiFilterSeparableGetSpecSize({0, 5}, zepType32f, 1, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(zepiFilterSeparableGetSpecSize({5, 5}, zepType32f, 1, &size), zepStsNoErr);
  EXPECT_EQ(size, 207);
}

TEST(Separable, ChecksItsArgumentsInOrder) {
  const Separable filter({1, 2, 1}, {1, 2, 1});
  // The 7 is there to show, after all the refusals, that none of them wrote to dst.
  float src[8] = {}, dst[8] = {7};
  uint8_t buffer[2000];
  const auto call = [&](int srcStep, int dstStep, ZepRoiSize size, ZepBorderType border) {
    return zepiFilterSeparable_32f_C1R(src, srcStep, dst, dstStep, size, border, 0, filter.spec, buffer);
  };
  EXPECT_EQ(zepiFilterSeparable_32f_C1R(src, 8, dst, 8, {0, 2}, 1, 0, nullptr, buffer), zepStsNullPtrErr);
  EXPECT_EQ(call(7, 8, {2, 0}, 1), zepStsSizeErr);
  // The destination step of 4 bytes is shorter than two pixels, and is reported before the source
  // step of 10, which is no whole number of floats.
  EXPECT_EQ(call(10, 4, {2, 2}, 1), zepStsStepErr);
  EXPECT_EQ(call(8, 10, {2, 2}, 2), zepStsNotEvenStepErr);
  for (const int border : {0, 2, 0x30, 256, -1}) EXPECT_EQ(call(8, 8, {2, 2}, border), zepStsBorderErr);
  EXPECT_EQ(dst[0], 7);

  const auto init = [&](ZepRoiSize kernel, int type, int channels) {
    return zepiFilterSeparableInit_32f(src, src, kernel, type, channels, filter.spec);
  };
  EXPECT_EQ(zepiFilterSeparableInit_32f(src, nullptr, {0, 1}, zepType32f, 1, filter.spec), zepStsNullPtrErr);
  EXPECT_EQ(init({1, 0}, zepType16s, 2), zepStsSizeErr);
  EXPECT_EQ(init({1, 1}, zepType16s, 2), zepStsDataTypeErr);  // though its buffer has a size
  EXPECT_EQ(init({1, 1}, zepType8u, 2), zepStsChannelErr);
}

}  // namespace
