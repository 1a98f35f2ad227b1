// Sums of signals. Their last bits depend on the variant and on where the signal lies.
#include "signal/sum.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace zep::ZEP_VARIANT {
namespace {

// Numbers of so many sizes that every other order of additions gives another sum.
std::vector<float> unequalNumbers(int n) {
  std::vector<float> numbers;
  for (std::uint32_t random = 1; int(numbers.size()) < n;) {
    // Unsigned arithmetic wraps at 2^32, so the sequence is the same everywhere, as the fixed sums
    // below require.
    random = random * 69069 + 1;
    // The first factor lies in -2^23 to 2^23 - 1 and fits a float exactly; the exponent is 0 to
    // 59. The first number, from random = 69070, is (269 - 2^23) * 2^53.
    numbers.push_back(std::ldexp(float(int(random >> 8) - (1 << 23)), int(random >> 3) % 60));
  }
  return numbers;
}

TEST(SignalSum, AddsInTheOrderOfTheVariant) {
  struct Case {
    int offset;  // bytes from a boundary of 32
    std::vector<float> signal;
    double accurately[4];  // in variants 0 to 2, 3, 4 and 5
    double fast[2];        // in variants 0 to 2, and in the others
  };
  // In the second case 2^53 + (1 + 1) - 2^53 gives 2, but adding the ones singly loses both and
  // gives 0. In the third, the fast 2^24 + 1 has lost a one; as no float holds that number, even
  // the fast sum must end in doubles.
  const Case cases[] = {
      {0, {}, {0, 0, 0, 0}, {0, 0}},
      {0, {0x1p53f, 1, 1, 0, -0x1p53f}, {2, 0, 0, 2}, {2, 2}},
      {0, {0x1p24f, 1, 1}, {0x1p24 + 2, 0x1p24 + 2, 0x1p24 + 2, 0x1p24 + 2}, {0x1p24 + 1, 0x1p24 + 1}},
      {2, {0x1p24f, 1, 1}, {0x1p24 + 2, 0x1p24 + 2, 0x1p24 + 2, 0x1p24 + 2}, {0x1p24 + 1, 0x1p24 + 2}},
      {8,
       unequalNumbers(20),
       {-0x1.9b61aed9b9bf0p+79, -0x1.9b61aed9b9bf1p+79, -0x1.9b61aed9b9bf0p+79, -0x1.9b61aed9b9bf0p+79},
       {-0x1.9b61ae7000000p+79, -0x1.9b61aee011c49p+79}},
      {8,
       unequalNumbers(77),
       {-0x1.0b21f65b3350ep+81, -0x1.0b21f65b3350ep+81, -0x1.0b21f65b3350ep+81, -0x1.0b21f65b3350ep+81},
       {-0x1.0b21f5ffa0000p+81, -0x1.0b21f5ea00000p+81}},
      {2,
       unequalNumbers(77),
       {-0x1.0b21f65b3350ep+81, -0x1.0b21f65b3350ep+81, -0x1.0b21f65b3350dp+81, -0x1.0b21f65b3350ep+81},
       {-0x1.0b21f50000000p+81, kVariant == 4 ? -0x1.0b21f65b3350dp+81 : -0x1.0b21f65b3350ep+81}},
      {0,
       unequalNumbers(2 * 8192 + 300),
       {0x1.a611c57bba940p+85, 0x1.a611c57bba93ap+85, 0x1.a611c57bba93ap+85, 0x1.a611c57bba939p+85},
       {0x1.a611bb0000000p+85, 0x1.a611c39800000p+85}},
      {4,
       unequalNumbers(40000),
       {0x1.0579e2bbc1722p+87, 0x1.0579e2bbc1724p+87, 0x1.0579e2bbc1724p+87, 0x1.0579e2bbc1724p+87},
       {0x1.0579e3b001801p+87, 0x1.0579e262e0000p+87}},
  };
  for (const Case& c : cases) {
    // The longest signal takes 160000 bytes after its offset of 4. The alignment to 32 makes the
    // offset the true distance from a boundary.
    alignas(32) static char memory[200000];
    auto* const signal = reinterpret_cast<float*>(memory + c.offset);
    // Copied as bytes, because at offset 2 no float is aligned.
    std::copy_n(reinterpret_cast<const char*>(c.signal.data()), c.signal.size() * sizeof(float),
                memory + c.offset);
    const FloatRow row{signal, std::ptrdiff_t(c.signal.size())};
    // Variants 0 to 2 share the first entry; 3, 4 and 5 use entries 1, 2 and 3. The comparison is
    // exact, to the last bit of a double.
    EXPECT_EQ(sumAccurately(row), c.accurately[kVariant < 3 ? 0 : kVariant - 2])
        << row.left << " floats at " << c.offset;
    EXPECT_EQ(sumFast(row), c.fast[kVariant >= 3]) << row.left << " floats at " << c.offset;
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
