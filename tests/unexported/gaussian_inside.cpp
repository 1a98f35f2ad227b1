// Filters of rows that belong to the Gaussian filter.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "support/guarded.h"
#include "support/hash.h"
#include "support/numbers.h"
#include "unexported/filters/bordered_rows.h"
#include "unexported/filters/row_kernels.h"
#include "unexported/filters/symmetric_rows.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr float kHalfBit = 0x1p-24f;  // 1 + kHalfBit is 1, but 1 + (kHalfBit + kHalfBit) is not
// Between 1 and this there is no other float. 1 + kHalfBit lies halfway and goes to the even
// neighbour, 1. Whether small terms meet each other before they meet the 1 therefore decides the
// result, which is how the tests below tell orders of addition apart.
constexpr float kNextToOne = 1 + 0x1p-23f;

// Whole numbers, whose sums don't depend on their order.
template <class T, int kChannels>
void testSymmetricRows(const RowFilters& filters) {
  Numbers numbers;
  // The weights add up to at most 2 * (2 + 1 + 3 + 1) + 4 = 18 in size. With pixels up to 65535 a
  // sum stays below 0x1p24, where floats hold whole numbers exactly.
  const float weights[] = {2, -1, 3, 1, 4};  // the last one is for the middle
  for (int form = 0; form < 4; ++form)
    for (const int length : {1, 2, 7, 30, 150}) {
      const int taps = form == 3 ? 9 : 3 + 2 * form, reach = taps / 2, n = length * kChannels;
      // The filter reads `reach` pixels before and behind the row, so the source is longer by that
      // much at both ends, and src.data itself is not the first pixel.
      const Guarded<T> src(n + 2 * reach * kChannels, 1, numbers.below(2) ? Edge::left : Edge::right);
      const Guarded<float> dst(n, 1, numbers.below(2) ? Edge::left : Edge::right);
      for (int i = 0; i < src.width; ++i) src.data[i] = T(numbers.below(60000) - 30000);
      const T* const middle = src.data + reach * kChannels;
      // Weights go from the outermost tap to the middle, so shorter filters take the end of the
      // list: five taps get 3, 1, 4. In the sum below, t = 0 finds the 4 and t = 2 or -2 finds the
      // 3.
      const float* const half = weights + 4 - reach;
      filters.byTaps[form](middle, dst.data, length, half, taps);
      for (int i = 0; i < n; ++i) {
        float sum = 0;
        for (int t = -reach; t <= reach; ++t) sum += half[reach - std::abs(t)] * middle[i + t * kChannels];
        ASSERT_EQ(dst.data[i], sum) << taps << " taps, element " << i << " of " << n;
      }
    }
}

TEST(SymmetricRows, AddWhatIsAtTheSameDistance) {
  // The table goes by type and then by channels: even places are for one channel and odd ones for
  // three, a pair each for u8, u16, s16 and float.
  testSymmetricRows<u8, 1>(kSymmetricRowFilters[0]);
  testSymmetricRows<u8, 3>(kSymmetricRowFilters[1]);
  testSymmetricRows<u16, 1>(kSymmetricRowFilters[2]);
  testSymmetricRows<u16, 3>(kSymmetricRowFilters[3]);
  testSymmetricRows<s16, 1>(kSymmetricRowFilters[4]);
  testSymmetricRows<s16, 3>(kSymmetricRowFilters[5]);
  testSymmetricRows<float, 1>(kSymmetricRowFilters[6]);
  testSymmetricRows<float, 3>(kSymmetricRowFilters[7]);
}

// The result in a row of `length` where the window is `pixels`, and nothing is elsewhere.
template <class T>
float filtered(const RowFilters& filters, std::array<T, 7> pixels, int length) {
  // The outermost pixels weigh 1 and the others, with the middle, half a bit. Under the window 1 1
  // 1 1 0 0 0 the sum is 1 and three half bits: 1 if they are added to it one by one, more if two
  // of them meet first.
  const float weights[] = {1, kHalfBit, kHalfBit, kHalfBit};
  T row[70] = {};
  alignas(32) float results[64];
  const int at = length / 2;
  std::copy(pixels.begin(), pixels.end(), row + at);
  // The source begins three pixels in, so the result at `at` sees row[at] to row[at + 6], just
  // where the window was copied. For 64 results the last pixel read is row[69], the end of the
  // array.
  filters.byTaps[2](row + 3, results, length, weights, 7);
  return results[at];
}
TEST(SymmetricRows, HaveAnOrderOfTheirOwnAtTheEnds) {
  // One value for each variant, 0 to 5. In a row of one pixel that pixel is at an end; in a row of
  // 64, the result is taken from the middle, where all variants give 1.
  constexpr float kBytes[] = {1, 1, kNextToOne, kNextToOne, kNextToOne, 1};
  constexpr float kFloats[] = {1, 1, kNextToOne, kNextToOne, 1, 1};
  EXPECT_EQ(filtered<u8>(kSymmetricRowFilters[0], {1, 1, 1, 1}, 1), kBytes[kVariant]);
  EXPECT_EQ(filtered<float>(kSymmetricRowFilters[6], {1, 1, 1, 1}, 1), kFloats[kVariant]);
  EXPECT_EQ(filtered<u8>(kSymmetricRowFilters[0], {1, 1, 1, 1}, 64), 1);
  EXPECT_EQ(filtered<float>(kSymmetricRowFilters[6], {1, 1, 1, 1}, 64), 1);
}

// At several lengths and addresses, as blocks, ends and long rows have orders of their own.
TEST(SymmetricRows, AddInTheOrderOfTheVariant) {
  constexpr std::uint32_t kExpected[] = {0x43FD0480, 0x43FD0480, 0xDACF2BA3,
                                         0x141A76A4, 0x2A3BCABC, 0xDF3909CD};
  constexpr float kWeights[] = {0.11f, 0.23f, 0.31f, 0.07f, 0.19f};
  // The numbers must be the same in all runs, since the hashes are fixed.
  Numbers numbers(kSameInEveryRun);
  u16 words[450];
  float floats[450];
  for (u16& word : words) word = u16(numbers.below(65536));
  // Whole numbers below 0x1p24 are exact in float, so rounding begins with the weights.
  for (float& x : floats) x = float(numbers.below(1 << 24));
  std::vector<float> all;
  for (int type = 0; type < 8; ++type)
    for (int form = 0; form < 4; ++form)
      for (const int length : {5, 100, 133})
        for (const int offset : {0, 3}) {
          // The longest results are 133 pixels of three channels from offset 3 on, which makes 402
          // floats.
          alignas(32) float results[410];
          // The first six types read the same memory as bytes, unsigned or signed words. Twelve
          // elements are left in front because nine taps reach four pixels back, with three
          // channels each.
          const void* const src = type < 6 ? static_cast<const void*>(words + 12) : floats + 12;
          kSymmetricRowFilters[type].byTaps[form](src, results + offset, length, kWeights, 9);
          all.insert(all.end(), results + offset, results + offset + length * (type % 2 ? 3 : 1));
        }
  EXPECT_EQ(hashOf(all), kExpected[kVariant]);
}

// Each digit of a result is a pixel that was seen, the last digit the first one.
using Ends = std::array<int, 4>;
template <BeyondRow kBeyond>
Ends endsOfRow(int borderType = 0) {
  // The row itself begins at the third number: 1, 2, eight zeros, 1, 2. The two ones on either
  // side are memory beyond it, which may be seen just where the border type says that there is
  // more on that side.
  const u8 pixels[] = {1, 1, 1, 2, 0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 1, 1};
  s16 results[12];
  filterRowByMask<kBeyond, 1, 10, 100, 1000, 10000>(pixels + 2, results, 12, borderType);
  return {results[0], results[1], results[10], results[11]};
}
TEST(BorderedRows, GoOnAsTheirBorderSays) {
  EXPECT_EQ(endsOfRow<BeyondRow::constant>(), (Ends{2100, 210, 2100, 210}));
  EXPECT_EQ(endsOfRow<BeyondRow::edge>(), (Ends{2111, 211, 22100, 22210}));
  EXPECT_EQ(endsOfRow<BeyondRow::otherEnd>(), (Ends{2121, 212, 12100, 21210}));
  // Mirrored without its edge, the row goes on to the left with 2 and then 0, so the first window
  // is 0 2 1 2 0. Weighed with 1, 10, 100, 1000 and 10000 it gives 2120.
  EXPECT_EQ(endsOfRow<BeyondRow::mirror>(), (Ends{2120, 212, 12100, 1210}));
  EXPECT_EQ(endsOfRow<BeyondRow::mirrorWithEdge>(), (Ends{2112, 211, 22100, 12210}));
  EXPECT_EQ(endsOfRow<BeyondRow::edge>(zepMoreLeft), (Ends{2111, 211, 22100, 22210}));
  // To the right the pixels in memory count instead of the constant 0, so the last window is 0 1 2
  // 1 1 and gives 11210. The left end still sees zeros.
  EXPECT_EQ(endsOfRow<BeyondRow::constant>(zepMoreRight), (Ends{2100, 210, 12100, 11210}));
}

TEST(BorderedRows, TakeSixteenths) {
  const s16 row[] = {16, 32, 32, 32, 32, 32, 32, 32, 32, 48};
  // The weights are 1 4 6 4 1 over 16, and the edge pixel is repeated beyond the row. The first
  // result is (16 + 4 * 16 + 6 * 16 + 4 * 32 + 32) / 16 = 21.
  const std::array<s16, 10> expected = {21, 27, 31, 32, 32, 32, 32, 33, 37, 43};
  std::array<s16, 10> results;
  filterRowBySixteenths(row, results.data(), 10, 1, 4, 6);
  EXPECT_EQ(results, expected);
  filterRowBySixteenths(row, results.data(), 2, 1, 4, 6);  // both ends overlap
  // Repeated to the left, 16 has the weights 1, 4 and 6, and 32, repeated to the right, has 4 and
  // 1. That is five sixteenths of both and six more of the pixel itself.
  EXPECT_EQ(results[0], (5 * (16 + 32) + 6 * 16) / 16);
  EXPECT_EQ(results[1], (5 * (16 + 32) + 6 * 32) / 16);

  const s16 rows[] = {16, 16, -1, 32, 32, -1, 48, 48};  // with a gap between them
  s16 first[2], third[2] = {7, 7};
  // The second list has no destination for the middle row. The call then returns 1: the first row
  // is done, and the third keeps its 7s.
  s16* const lists[][3] = {{first, results.data(), third}, {first, nullptr, third}};
  EXPECT_EQ(filterRowsBySixteenths(rows, lists[1], 2, 3, 2, 1, 4, 6), 1);
  EXPECT_EQ(first[1], 16);
  EXPECT_EQ(third[1], 7);
  EXPECT_EQ(filterRowsBySixteenths(rows, lists[0], 2, 3, 2, 1, 4, 6), 0);
  EXPECT_EQ(results[0], 32);
  EXPECT_EQ(third[1], 48);
}

// Rows of whole vectors and of single pixels, none of which reads beyond its ends.
template <BeyondRow kBeyond, int... kMask>
void testMask() {
  constexpr int kWeights[] = {kMask...}, kReach = sizeof...(kMask) / 2;
  Numbers numbers;
  for (const int width : {17, 24, 100}) {
    const Guarded<u8> row(width, 1, numbers.below(2) ? Edge::left : Edge::right);
    const Guarded<s16> results(width, 1, Edge::right);
    for (int i = 0; i < width; ++i) row.data[i] = u8(numbers.below(256));
    // A plain model of the border, to which the fast rows are compared. It knows constant, edge
    // and otherEnd; whatever else kBeyond may be is treated like otherEnd, so a test of a mirror
    // needs a case of its own here.
    const auto pixel = [&](int i) {
      if (i >= 0 && i < width) return int(row.data[i]);
      if (kBeyond == BeyondRow::constant) return 200;
      if (kBeyond == BeyondRow::edge) return int(row.data[i < 0 ? 0 : width - 1]);
      // Adding the width first keeps the index from going negative: -1 becomes width - 1.
      return int(row.data[(i + width) % width]);
    };
    // The last argument is the pixel beyond a constant border and must be the same 200 as in the
    // model above.
    filterRowByMask<kBeyond, kMask...>(row.data, results.data, width, 0, 200);
    for (int i = 0; i < width; ++i) {
      int sum = 0;
      for (int t = -kReach; t <= kReach; ++t) sum += kWeights[t + kReach] * pixel(i + t);
      ASSERT_EQ(results.data[i], sum) << "pixel " << i << " of " << width;
    }
  }
}
TEST(BorderedRows, AddUnderAnyMask) {
  testMask<BeyondRow::constant, 3, 10, 3>();
  testMask<BeyondRow::edge, -1, 0, 1>();
  testMask<BeyondRow::otherEnd, 1, -2, 1>();
  testMask<BeyondRow::edge, 1, 4, 6, 4, 1>();
}

TEST(BorderedRows, AddFloatsInTheirOrder) {
  // All pixels are 1, and so is the constant border, so the 20 results must be alike at the ends
  // and in the middle, and the weights alone decide the rounding.
  const std::array<float, 20> ones = [] {
    std::array<float, 20> row;
    row.fill(1);
    return row;
  }();
  const auto test = [&](auto filter, std::array<float, 5> weights, float expected) {
    std::array<float, 20> results, all;
    all.fill(expected);
    filter(ones.data(), results.data(), 20, weights.data(), 1.f);
    EXPECT_EQ(results, all);
  };
  // From left to right, both half bits are lost against the 1 in turn.
  test(filterRowOfFloats<BeyondRow::constant, Taps::three>, {1, kHalfBit, kHalfBit}, 1);
  // The exact sum is 1 + 0x1p-22, two floats above 1, and adding from left to right would give 1.
  // The expected value lies between them, so it depends on which of the small terms meet first.
  test(filterRowOfFloats<BeyondRow::edge, Taps::five>, {1, kHalfBit, kHalfBit, kHalfBit, kHalfBit},
       kNextToOne);
  // The weights run from the outermost to the middle. The outer pair gives two half bits, which
  // together survive being added to 1; from left to right they would not.
  test(filterRowOfFloats<BeyondRow::mirror, Taps::symmetricFive>, {kHalfBit, 0, 1}, kNextToOne);
}

// Gives the first result of a row with three taps. Nine elements are enough for three pixels of
// three channels; with one channel, just the first three count.
template <int kChannels = 1, class T, class Finish>
int firstOf(std::array<T, 9> src, std::array<s16, 3> weights, Finish finish) {
  s16 result;
  // Hidden from g++ 14, which warns of stores to elements that are never written.
  filterRow<kChannels>(src.data(), hidden(&result), 1, weights.data(), 3, finish);
  return result;
}
TEST(RowKernels, FinishTheirSums) {
  using Bytes = std::array<u8, 9>;
  using Words = std::array<s16, 9>;
  // The sum is 3 * 255 * 32767 = 25066755, far beyond s16.
  EXPECT_EQ(firstOf(Bytes{255, 255, 255}, {32767, 32767, 32767}, Saturated()), 32767);
  EXPECT_EQ(firstOf(Bytes{3}, {1}, ScaledSum{0.5f}), 2);  // halves go to even numbers
  EXPECT_EQ(firstOf(Bytes{5}, {1}, ScaledSum{0.5f}), 2);
  // Taps are kChannels elements apart, so the first result sees 10, 30 and 50: (10 + 2 * 30 + 50)
  // / 4 = 30.
  EXPECT_EQ(firstOf<3>(Bytes{10, 20, 30, 30, 40, 50, 50, 60, 70}, {1, 2, 1}, ScaledSum{0.25f}), 30);
  // The sum 3 * 32767 * 32767 = 3221028867 doesn't fit 32 bits and wraps to -1073938429 before it
  // is scaled. Divided by 65536 that rounds to -16387.
  EXPECT_EQ(firstOf(Words{32767, 32767, 32767}, {32767, 32767, 32767}, ScaledSum{0x1p-16f}), -16387);
  // The sum is 60000, whose lower 16 bits read as a signed number are 60000 - 65536 = -5536.
  EXPECT_EQ(firstOf(Words{20000, 20000, 20000}, {1, 1, 1}, LowerHalf()), -5536);
  EXPECT_EQ(firstOf(Words{-1}, {1}, ScaledLowerHalf{1}), -1);
  EXPECT_EQ(firstOf(Words{32767}, {1}, ScaledLowerHalf{32767}), 32767);
}

// Whole vectors and single results, which are all alike.
template <int kChannels, class T>
void testRows(int taps) {
  Numbers numbers;
  const s16 weights[] = {3, -7, 20, 5, 1};
  for (const int length : {15, 16, 23, 90}) {
    const int n = length * kChannels;
    // The window begins at the result's own place, not around it, so the source is longer by taps
    // - 1 pixels behind the row.
    const Guarded<T> src(n + (taps - 1) * kChannels, 1, Edge::right);
    const Guarded<s16> dst(n, 1, Edge::right);
    for (int i = 0; i < src.width; ++i) src.data[i] = T(numbers.below(256));
    // The length counts elements, not pixels, so it includes the channels.
    filterRow<kChannels>(src.data, dst.data, n, weights, taps, ScaledSum{0.25f});
    for (int i = 0; i < n; ++i) {
      int sum = 0;
      for (int t = 0; t < taps; ++t) sum += weights[t] * src.data[i + t * kChannels];
      // Sums are small enough to be exact, and nearbyint sends halves to even numbers by default,
      // as ScaledSum does.
      ASSERT_EQ(dst.data[i], std::nearbyint(sum / 4.0)) << taps << " taps, element " << i << " of " << n;
    }
  }
}
TEST(RowKernels, FilterWholeRows) {
  for (const int taps : {3, 5}) {
    testRows<1, u8>(taps);
    testRows<1, s16>(taps);
    testRows<3, u8>(taps);
  }
}

TEST(RowKernels, AddInTheOrderOfTheirPlace) {
  s16 words[19], weights[] = {32767, 32767, 32767, 32767}, results[16];
  std::fill_n(words, 19, s16(32767));
  // Four products of 32767 by itself make 4294705156, which wraps to -262140 in 32 bits, and that
  // over 65536 rounds to -4. From the ninth result on the sum isn't wrapped and saturates instead.
  filterLongRow(words, results, 16, weights, 4, 0x1p-16f);
  EXPECT_EQ(results[7], -4);  // the sum of four products was too large for an integer
  EXPECT_EQ(results[8], 32767);

  float ones[17], sums[13];
  std::fill_n(ones, 17, 1.f);
  // With five weights the half bits stand on both sides of the 1. Added from left to right each is
  // lost, but where they meet first they count. So the results at 7 and 8 show where blocks of
  // eight end and single results begin.
  const float five[] = {kHalfBit, 0, 1, kHalfBit, 0}, four[] = {1, kHalfBit, kHalfBit, 0};
  filterRowOfFew<5>(ones, sums, 13, five, true);
  EXPECT_EQ(sums[7], kNextToOne);
  EXPECT_EQ(sums[8], 1);
  const float three[] = {kHalfBit, 1, kHalfBit};
  filterRowOfFew<3>(ones, sums, 13, three, true);
  EXPECT_EQ(sums[7], kNextToOne);
  EXPECT_EQ(sums[8], 1);
  filterRowOfFew<3>(ones, sums, 11, three, true);
  EXPECT_EQ(sums[3], 1);  // too short for blocks
  // With 1 and two half bits in front, the expected value needs the half bits to be added to each
  // other before the 1.
  filterRowInThrees(ones, sums, 13, four, 4);
  EXPECT_EQ(sums[12], kNextToOne);
}

TEST(RowKernels, SeeRowsThatAreNotAligned) {
  alignas(32) static char memory[64];
  // The third row is 16 bytes beyond a multiple of 32, so it is unaligned for 32 but not for 16.
  // With a count of 2 it must not be looked at.
  const void* const rows[] = {memory, memory + 32, memory + 16};
  EXPECT_FALSE(hasUnalignedRow<32>(rows, 2));
  EXPECT_TRUE(hasUnalignedRow<32>(rows, 3));
  EXPECT_FALSE(hasUnalignedRow<16>(rows, 3));
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
