// Rows of pixels that have no export: of eight bytes, and of several numbers.
#include "primitives/mirror.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace zep::ZEP_VARIANT {
namespace {

// A pixel of K numbers: the tests make it 3 and 16 bytes large. The defaulted comparison lets
// whole vectors of pixels be compared.
template <class T, int K>
struct Numbered {
  T numbers[K];
  bool operator==(const Numbered&) const = default;
};

template <class Pixel>
void testReversal(auto pixel) {
  for (int n = 1; n <= 70; ++n) {
    std::vector<Pixel> row(n), result(n);
    for (int i = 0; i < n; ++i) row[i] = pixel(i);
    reverseRow(row.data(), result.data(), n);
    std::reverse(row.begin(), row.end());
    ASSERT_TRUE(result == row) << n << " pixels of " << sizeof(Pixel) << " bytes";
    // Reverses in place by exchanging the two halves. For n = 5 the second half starts at 3:
    // pixels 0 and 1 change places with 4 and 3, and the middle one stays. As `result` was
    // reversed already, this restores the first order.
    exchangeRows<Order::reversed>(result.data(), result.data() + n - n / 2, n / 2);
    std::reverse(row.begin(), row.end());
    ASSERT_TRUE(result == row) << n << " pixels of " << sizeof(Pixel) << " bytes in place";
  }
}

TEST(ReverseRow, KeepsPixelsWhole) {
  // The number sits in both 32-bit halves, so halves that are swapped or come from different
  // pixels are noticed.
  testReversal<s64>([](int i) { return s64{i} << 40 | i; });
  testReversal<Numbered<u8, 3>>([](int i) { return Numbered<u8, 3>{{u8(i), u8(i + 1), u8(i + 2)}}; });
  testReversal<Numbered<float, 4>>([](int i) { return Numbered<float, 4>{{float(i), 1, 2, 3}}; });
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
