// The real FFT of images.
#include "unexported/transforms/image_fft.h"

#include <gtest/gtest.h>

#include "support/buffer.h"
#include "support/pictures.h"
#include "support/spectrum.h"

namespace zep::ZEP_VARIANT {
namespace {

// In memory of exactly the sizes that are told
struct TestedFft {
  // The buffer for the initialization lives only as long as the constructor. The runs have just
  // the spec and the work memory, so the spec must not depend on it later.
  TestedFft(int orderX, int orderY, int flag)
      : sizes(sizesOf(orderX, orderY, flag)), spec(sizes[0]), work(sizes[2]) {
    Buffer init(sizes[1]);
    EXPECT_EQ(initImageFft(orderX, orderY, flag, spec.data(), init.data()), zepStsNoErr);
  }
  template <bool kInverse>
  void run(Picture<float>& src, Picture<float>& dst) {
    EXPECT_EQ(imageFft<kInverse>(src.data(), src.step, dst.data(), dst.step, spec.data(), work.data()),
              zepStsNoErr);
  }

 private:
  static std::vector<int> sizesOf(int orderX, int orderY, int flag) {
    std::vector<int> sizes(3);
    EXPECT_EQ(getImageFftSize(orderX, orderY, flag, &sizes[0], &sizes[1], &sizes[2]), zepStsNoErr);
    return sizes;
  }
  // Must stay declared before the buffers: members are initialized in this order, and the buffers
  // take their lengths from here.
  const std::vector<int> sizes;
  Buffer spec, work;
};

// Column after column of the spectrum, by the definition
std::vector<std::vector<Point>> spectrumOf(const Picture<float>& image) {
  const auto [width, height] = image.size;
  std::vector<std::vector<Point>> columns(width, std::vector<Point>(height));
  for (int y = 0; y < height; ++y) {
    std::vector<float> row(width);
    for (int x = 0; x < width; ++x) row[x] = image.get(x, y);
    // The colons are needed, as the function of the same name around this line hides the one for a
    // single row.
    const auto spectrum = ::spectrumOf(row);
    // The spectrum of row y is spread over the columns, so that the second pass can transform each
    // column as one vector.
    for (int k = 0; k < width; ++k) columns[k][y] = spectrum[k];
  }
  for (auto& column : columns) column = ::spectrumOf(column);
  return columns;
}

void testImage(int orderX, int orderY, int flag) {
  SCOPED_TRACE(testing::Message() << "orders " << orderX << ", " << orderY << ", flag " << flag);
  // The gap takes the values 0, 4 and 8: orders 1 and 1 give 8, orders 1 and 2 give 12 % 12 = 0.
  const int width = 1 << orderX, height = 1 << orderY, gap = 4 * (orderX + orderY) % 12;
  // Flag 1 divides the forward transform by n and flag 4 by the root of n. With flags 2 and 8 it
  // is not scaled.
  const double n = width * height, forward = flag == 1 ? 1 / n : flag == 4 ? 1 / std::sqrt(n) : 1;
  Numbers numbers;
  Picture<float> image(width, height, 0, gap), spectrum(width, height, 4, 4), back(width, height, 0, 0);
  image.draw([&](int, int) { return float(numbers.below(2001) - 1000) / 1024; });
  const Picture<float> before = image;
  TestedFft fft(orderX, orderY, flag);
  fft.run<false>(image, spectrum);

  const auto columns = spectrumOf(image);
  // Values of a spectrum of random pixels grow like the root of n, and so does the error allowed,
  // scaled as the transform is.
  const double limit = 2e-6 * std::sqrt(n) * forward;
  // Compares X(k, l) with the number at x, y and its imaginary part with the one dx, dy further.
  // If both are 0 the point is real and has no place for an imaginary part.
  const auto expectPoint = [&](int k, int l, int x, int y, int dx,
                               int dy) {  // the imaginary part is beside it
    const Point z = columns[k][l] * Point(forward);
    EXPECT_NEAR(spectrum.get(x, y), double(z.real()), limit) << k << ", " << l;
    if (!dx && !dy) return;
    EXPECT_NEAR(spectrum.get(x + dx, y + dy), double(z.imag()), limit) << k << ", " << l;
  };
  // Inner columns k keep their real parts in column 2k - 1 and the imaginary ones in 2k, for all
  // rows. Columns 0 and width / 2 are spectra of real numbers, so half of their points suffice,
  // packed downwards in the first and last column. With 8 x 8 pixels X(1, l) is in columns 1 and
  // 2, X(4, 0) in row 0 of column 7, X(4, 1) in its rows 1 and 2, and X(4, 4) in its row 7.
  for (int k = 0; 2 * k <= width; ++k)
    if (k && 2 * k < width)
      for (int l = 0; l < height; ++l) expectPoint(k, l, 2 * k - 1, l, 1, 0);
    else
      for (int l = 0; 2 * l <= height; ++l)
        expectPoint(k, l, k ? width - 1 : 0, l ? 2 * l - 1 : 0, 0, l && 2 * l < height);

  // This copy shows whether the inverse leaves its source alone, and serves again for the
  // transform in place.
  const Picture<float> packed = spectrum;
  fft.run<true>(spectrum, back);
  EXPECT_TRUE(spectrum == packed && image == before) << "a source has changed";
  // Flag 8 scales neither direction, so there and back multiplies by n.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      ASSERT_NEAR(back.get(x, y) / (flag == 8 ? n : 1), image.get(x, y), 2e-6) << x << ", " << y;

  // Comes last, as it overwrites the image. The results must equal those of the separate
  // destination, not just be near them.
  fft.run<false>(image, image);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) ASSERT_EQ(image.get(x, y), packed.get(x, y)) << "in place";
}

TEST(ImageFft, GoesThereAndBack) {
  // The flags 1, 2, 4 and 8 take turns: orders 2 and 3 use 1 << 5 % 4 = 2.
  for (int x = 0; x <= 5; ++x)
    for (int y = 0; y <= 5; ++y) testImage(x, y, 1 << (x + y) % 4);
  testImage(11, 2, 2), testImage(1, 11, 1), testImage(7, 8, 4);
}

TEST(ImageFft, MakesExactZerosOfEqualPixels) {
  for (const int order : {0, 1, 2, 3, 4, 6}) {
    Picture<float> image(1 << order, 8, 0, 4), expected = image;
    image.draw([](int, int) { return 0.3f; });
    // Without scaling, the first number is the sum of 8 << order equal pixels. That is a product
    // with a power of two, which float holds exactly, and the rest must be zero without any
    // rounding error.
    expected.draw([=](int x, int y) { return x || y ? 0 : 0.3f * float(8 << order); });
    TestedFft(order, 3, 8).run<false>(image, image);
    for (int y = 0; y < 8; ++y)
      for (int x = 0; x < 1 << order; ++x) ASSERT_EQ(image.get(x, y), expected.get(x, y)) << order;
  }
}

TEST(ImageFft, Refuses) {
  int a = 0, b = 0, c = 0;
  EXPECT_EQ(getImageFftSize(2, 2, 2, &a, nullptr, &c), zepStsNullPtrErr);
  EXPECT_EQ(getImageFftSize(2, -1, 2, &a, &b, &c), zepStsFftOrderErr);
  EXPECT_EQ(getImageFftSize(2, 25, 2, &a, &b, &c), zepStsFftOrderErr) << "no size of 32 bits";
  EXPECT_EQ(getImageFftSize(2, 2, 3, &a, &b, &c), zepStsFftFlagErr);
  ASSERT_EQ(getImageFftSize(11, 2, 2, &a, &b, &c), zepStsNoErr);
  Buffer spec(a), init(b), work(c);
  // Exactly 2048 x 4 numbers, which serve as source and destination with steps of 4 << 11 = 8192
  // bytes.
  float x[1 << 13] = {};
  const auto run = [&](float* src, int step, u8* buffer) {
    return imageFft<true>(src, step, x, 4 << 11, spec.data(), buffer);
  };
  // Both pointers are null here too, so the order has to be checked before them.
  EXPECT_EQ(initImageFft(31, 2, 2, nullptr, nullptr), zepStsFftOrderErr);
  EXPECT_EQ(initImageFft(11, 2, 2, nullptr, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(initImageFft(11, 2, 2, spec.data(), init.data()), zepStsNoErr);
  // Several arguments are wrong at once in these calls, which fixes the order of the checks: the
  // null image comes before the step of 0, and the step before the null buffer.
  EXPECT_EQ(run(nullptr, 0, work.data()), zepStsNullPtrErr);
  EXPECT_EQ(run(x, 0, nullptr), zepStsStepErr);
  EXPECT_EQ(run(x, 4 << 11, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(run(x, 4 << 11, work.data()), zepStsNoErr);
  // The spec was good until here. A failed initialization must leave it unusable, which the next
  // run tells by its status.
  EXPECT_EQ(initImageFft(11, 2, 2, spec.data(), nullptr), zepStsNullPtrErr);
  EXPECT_EQ(run(x, 4 << 11, work.data()), zepStsContextMatchErr) << "after a failed init";
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
