// Fills with pixels of several numbers, which no export offers.
#include "primitives/memory.h"

#include <gtest/gtest.h>

#include "support/pictures.h"

namespace zep::ZEP_VARIANT {
namespace {

// The K numbers differ, so a pattern that loses its place shows. With K = 3 and bytes, 16 bytes
// hold five pixels and one number more, and the next 16 must go on with the second number.
template <class T, int K>
void testPixels() {
  T pixel[K];
  for (int i = 0; i < K; ++i) pixel[i] = T(100 + i);
  for (int width : {1, 2, 5, 11, 50, 333}) {
    Picture<T> result(width * K, 2, 3), expected(width * K, 2, 3);
    expected.draw([&](int x, int) { return pixel[x % K]; });
    // fillImage counts whole pixels here, while Picture counts single numbers, hence width * K
    // above.
    fillImage({width, 2}, Cycle<T, K>(pixel), Image<T>{result.data(), result.step});
    ASSERT_TRUE(result == expected) << width << " pixels of " << K << " numbers of " << sizeof(T) << " bytes";
  }
}

TEST(FillImage, RepeatsPixelsOfSeveralNumbers) {
  testPixels<u8, 3>();
  testPixels<s16, 3>();
  testPixels<s32, 3>();
  testPixels<u8, 4>();
  testPixels<s32, 2>();
  testPixels<s32, 4>();
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
