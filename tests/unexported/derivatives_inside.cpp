// Derivatives and gradients that no export reaches, against their masks.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <vector>

#include "support/buffer.h"
#include "support/fraction_image.h"
#include "support/scene.h"
#include "unexported/filters/gradients.h"
#include "unexported/filters/other_derivatives.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

using Mask = std::vector<std::vector<int>>;

// Row i and column j of the mask weigh the pixel at (x + j - side / 2, y + i - side / 2), without
// flipping the mask: in a 3 by 3 mask, mask[0][2] belongs to the pixel at (x + 1, y - 1). Near the
// edges these coordinates are negative or beyond the size, so scene.at has to answer for the
// border as well. Pixels and sums are int, so float scenes must hold whole numbers for the exact
// comparisons made with this sum.
template <class T>
int sumUnder(const Mask& mask, const Scene<T>& scene, int x, int y) {
  const int side = int(mask.size());
  int sum = 0;
  for (int i = 0; i < side; ++i)
    for (int j = 0; j < side; ++j) sum += mask[i][j] * int(scene.at(x + j - side / 2, y + i - side / 2));
  return sum;
}

// The mask that a step along the rows and then one along the columns make.
Mask productOf(const std::vector<int>& alongX, const std::vector<int>& alongY) {
  Mask mask;
  // The outer loop makes the rows, because sumUnder takes mask[i] as row i. {1, 0, -1} along x and
  // {1, 1, 1} along y thus give three equal rows 1 0 -1.
  for (const int row : alongY) {
    mask.emplace_back();
    for (const int column : alongX) mask.back().push_back(row * column);
  }
  return mask;
}

template <class T>
Scene<T> anyScene(int side, Edge edge, Numbers& numbers) {
  const int kinds[] = {zepReplicate, zepMirror, zepConstant};
  // The shift binds tighter than the bitwise or, so the kind of border stays in the low four bits
  // and a random set of four flags lands in bits 4 to 7. A draw of 5 adds 0x50.
  const int border = kinds[numbers.below(3)] | numbers.below(16) << 4;
  // Sizes start at 1, so some images are narrower or lower than the mask and a window can leave
  // them on both sides at once. Braces evaluate from left to right, which draws the width before
  // the height.
  return {{1 + numbers.below(70), 1 + numbers.below(30)}, {side, side}, border, edge, numbers};
}

// Runs the filter on 20 random scenes and compares each pixel with the plain sum under the mask.
// The filter gets its source together with border, reach and border value, and a destination of
// exactly the size of the scene.
template <int kSide, class S, class D, class Filter>
void expectMask(const Mask& mask, Filter filter) {
  Numbers numbers;
  for (int run = 0; run < 20; ++run) {
    const Scene<S> scene = anyScene<S>(kSide, Edge(run % 2), numbers);
    const auto [width, height] = scene.size;
    // Source and destination lie at the same edge, which changes from run to run, so that both
    // ends of the rows get their turn.
    const Guarded<D> dst(width, height, Edge(run % 2));
    filter(BorderedImage<S>({scene.image(), scene.step()}, scene.size, scene.border, reachOf({kSide, kSide}),
                            scene.value),
           Image<D>{dst.data, dst.step});
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        ASSERT_EQ(dst[y][x], sumUnder(mask, scene, x, y))
            << x << ' ' << y << " of " << width << ", border 0x" << std::hex << scene.border;
  }
}

// ---- The frame of the exported derivative takes any step along the rows and any along the columns

template <int kSide = 3, class S = u8, class D = s16, class OfRow, class OfRows>
void testMask(const Mask& mask, OfRow ofRow, OfRows ofRows) {
  // ofRow joins the neighbours within one row, from left to right, and ofRows then joins what
  // ofRow gave for the rows, from top to bottom. The mask has to be the product of the two, with
  // the factor of ofRow first.
  expectMask<kSide, S, D>(mask, [=](const BorderedImage<S>& src, Image<D> dst) {
    filterNeighbours<kSide, D>(src, dst, ofRow, ofRows);
  });
}

TEST(DerivativesOfBytes, HaveAnyMask) {
  // The pack takes three or five taps, so the same lambda serves masks of either side.
  const auto smoothing = [](auto... taps) { return smooth(taps...); };
  // change by itself is left minus right, or upper minus lower, as the case without the minus sign
  // shows with {1, 0, -1}. Negated, it fits change3 and change5, which begin with -1.
  const auto backward = [](auto... taps) { return -change(taps...); };
  const auto sum = [](auto a, auto m, auto b) { return a + m + b; };
  const auto scharr = [](auto a, auto m, auto b) { return (a + b) * 3 + m * 10; };
  const auto curvature = [](auto a, auto m, auto b) { return a + b - (m + m); };
  // The second and the fourth tap have no name because they weigh nothing, which gives 1 0 -2 0 1.
  const auto wideCurvature = [](auto a, auto, auto m, auto, auto e) { return a + e - (m + m); };

  // No result leaves the range of s16, so nothing here depends on saturation. The largest comes
  // from smooth5 with change5: the positive weights add up to 16 * 3 = 48, and 48 * 255 is 12240.
  const std::vector<int> smooth3 = {1, 2, 1}, smooth5 = {1, 4, 6, 4, 1}, change3 = {-1, 0, 1},
                         change5 = {-1, -2, 0, 2, 1}, curvature3 = {1, -2, 1}, curvature5 = {1, 0, -2, 0, 1};
  testMask(productOf(smooth3, change3), smoothing, backward);
  testMask<5>(productOf(smooth5, change5), smoothing, backward);
  testMask(productOf(change3, smooth3), backward, smoothing);
  testMask<5>(productOf(change5, smooth5), backward, smoothing);
  testMask(productOf(change3, {3, 10, 3}), backward, scharr);
  testMask(productOf({3, 10, 3}, change3), scharr, backward);
  testMask(
      productOf({1, 0, -1}, {1, 1, 1}), [](auto... taps) { return change(taps...); }, sum);
  testMask(productOf({1, 1, 1}, change3), sum, backward);
  testMask(productOf(curvature3, smooth3), curvature, smoothing);
  testMask<5>(productOf(curvature5, smooth5), wideCurvature, smoothing);
  testMask(productOf(smooth3, curvature3), smoothing, curvature);
  testMask<5>(productOf(smooth5, curvature5), smoothing, wideCurvature);
}

template <class S, class D>
void testCorners() {
  // The step along a row may return something other than a number. It hands on all three
  // neighbours here, so that the second step can pick single pixels and form masks that are no
  // product of a row and a column.
  const auto corners = [](auto left, auto here, auto right) { return std::array{left, here, right}; };
  // above[0] is the left neighbour in the upper row and here[1] the pixel itself, so this is the
  // pixel minus its upper left neighbour. The second call takes above[2], the upper right one, and
  // so tells left from right.
  testMask<3, S, D>({{-1, 0, 0}, {0, 1, 0}, {0, 0, 0}}, corners,
                    [](auto above, auto here, auto) { return here[1] - above[0]; });
  testMask<3, S, D>({{0, 0, -1}, {0, 1, 0}, {0, 0, 0}}, corners,
                    [](auto above, auto here, auto) { return here[1] - above[2]; });
}
TEST(Derivatives, GoFromCornerToCorner) {
  testCorners<u8, s16>();
  testCorners<float, float>();
}

// ---- 32f

template <class Steps>
void testFloats(const Mask& mask) {
  // The side comes from the derivative itself, so the masks given to this function must have kTaps
  // rows and columns.
  constexpr int kSide = Steps::kTaps;
  expectMask<kSide, float, float>(mask, [](const BorderedImage<float>& src, Image<float> dst) {
    // The workspace has room for kSide rows, each as long as the image and its border of kSide / 2
    // pixels at both ends. A width of 70 with five taps makes 5 * 74 = 370 floats.
    const Guarded<float> buffer(kSide * (int(src.size.width) + kSide - 1), 1, Edge::right);
    filterDerivative<Steps>(src, dst, Workspace(buffer.data));
  });
}

TEST(DerivativesOfFloats, HaveTheirMasks) {
  // The two Prewitt filters differ in sign: the one along x is left minus right, the one along y
  // is lower minus upper.
  testFloats<PrewittX>(productOf({1, 0, -1}, {1, 1, 1}));
  testFloats<PrewittY>(productOf({1, 1, 1}, {-1, 0, 1}));
  testFloats<SecondX<3>>(productOf({1, -2, 1}, {1, 2, 1}));
  testFloats<SecondX<5>>(productOf({1, 0, -2, 0, 1}, {1, 4, 6, 4, 1}));
  testFloats<SecondY<3>>(productOf({1, 2, 1}, {1, -2, 1}));
  testFloats<SecondY<5>>(productOf({1, 4, 6, 4, 1}, {1, 0, -2, 0, 1}));
}

TEST(DerivativesOfFloats, AddInOneOrderInsideAndInAnotherAtTheBorder) {
  // Row 0 has the border above it, while row 3 has a row of zeros on either side within the image.
  // Both hold the same numbers, so a difference between their results comes from the order of the
  // additions alone.
  float image[5][5] = {{0, 0x1p24f, 0.5f, 1}, {}, {}, {0, 0x1p24f, 0.5f, 1}}, results[5][5], buffer[30];
  const BorderedImage<float> src({image[0], 20}, {5, 5}, zepConstant, {1, 1, 1, 1}, 0);
  filterDerivative<SecondX<3>>(src, {results[0], 20}, Workspace(buffer));
  // The exact value is 2 * (0x1p24 - 2 * 0.5 + 1) = 0x1p25. It comes out when 1 is subtracted
  // first, as 0x1p24 - 1 is still a float.
  EXPECT_EQ(results[0][2], 0x1p25f);
  // Adding the outer pixels first loses the 1, because 0x1p24 + 1 rounds to 0x1p24. Subtracting 2
  // * 0.5 then leaves 0x1p24 - 1, and the weight 2 of the middle row makes it 0x1p25 - 2.
  EXPECT_EQ(results[3][2], kVariant == 0 ? 0x1p25f : 0x1p25f - 2);
  // Now source and destination are the same image. Row 2 gets results that aren't zero, since row
  // 3 counts below it, so row 3 comes out as before if the filter still has what row 2 held at
  // first.
  filterDerivative<SecondX<3>>(src, {image[0], 20}, Workspace(buffer));
  EXPECT_EQ(image[0][2], 0x1p25f);
  EXPECT_EQ(image[3][2], kVariant == 0 ? 0x1p25f : 0x1p25f - 2);
}

TEST(FirstDerivativesOfFloats, AddInTheOrderOfTheVariant) {
  struct Case {
    // All these filters have the same signature, so the type of one serves for all.
    decltype(&zepiFilterSobelVertBorder_32f_C1R) filter;
    int mask, width, border;
    u32 hashes[4];  // variant 0, 1 to 3, 4, 5
  };
  const auto leftMinusRight = zepiFilterSobelVertBorder_32f_C1R;
  const auto rightMinusLeft = zepiFilterSobelNegVertBorder_32f_C1R;
  const auto scharrX = zepiFilterScharrVertBorder_32f_C1R, scharrY = zepiFilterScharrHorizBorder_32f_C1R;
  // Maps the variant to a column of the hashes: 0 to 0, 1 to 3 to 1, 4 to 2 and 5 to 3. The arrays
  // further down have the same columns.
  const int column = kVariant < 2 ? kVariant : kVariant < 4 ? 1 : kVariant - 2;
  u8 buffer[10000];
  // The first entry names its type because the loop can't deduce one from bare braces. The last
  // two columns differ just where rightMinusLeft is the filter.
  for (const Case& c : {
           Case{leftMinusRight, 33, 45, 3, {0x39FC7180, 0x28B61249, 0x48D3EE25, 0x48D3EE25}},
           {leftMinusRight, 55, 45, 1, {0xB0B44082, 0xAE37BB2D, 0xDC5616A7, 0xDC5616A7}},
           {leftMinusRight, 55, 45, 3, {0xFDFC9503, 0x770E96A8, 0x95C3EE7F, 0x95C3EE7F}},
           {leftMinusRight, 55, 45, 6, {0x7BFC21D3, 0x554415C4, 0x16A1E7FD, 0x16A1E7FD}},
           {leftMinusRight, 55, 9, 3, {0xBFD2DC4C, 0x0656DDCC, 0x05ADCE6B, 0x05ADCE6B}},
           {rightMinusLeft, 55, 45, 3, {0x7DFC9503, 0xF70E96A8, 0x15C3EE7F, 0xE241E924}},
           {rightMinusLeft, 55, 45, 6, {0xFBFC21D3, 0xD54415C4, 0x9E35FDCF, 0x5F36C2F9}},
           {scharrX, 33, 45, 3, {0x60A9787E, 0x35C05A4F, 0x0963CE47, 0x0963CE47}},
           {scharrY, 33, 45, 1, {0xDE5B3882, 0xBA67C62C, 0xC9BA409F, 0xC9BA409F}},
           {scharrY, 33, 45, 3, {0xDC467985, 0xBCBB9F13, 0x0E6B7B4E, 0x0E6B7B4E}},
       }) {
    // Each case begins with an image of its own, so no results of an earlier case can get into a
    // hash.
    FractionImage image;
    c.filter(image.src(), image.kStep, image.results, image.kStep, {c.width, 7}, c.mask, c.border, 0.7f,
             buffer);
    EXPECT_EQ(image.hash(image.results, c.width, 7), c.hashes[column])
        << c.mask << ", border 0x" << std::hex << c.border;
  }

  // The argument carries nothing but its type, from which the lambda deduces the derivative. No
  // border is passed here, unlike in the cases above.
  const auto hashAmidImage = [&]<class Derivative>(Derivative) {
    FractionImage image;
    filterAmidImage<Derivative>({image.src(), image.kStep}, {image.results, image.kStep}, {45, 7}, buffer);
    return image.hash(image.results, 45, 7);
  };
  const u32 toTheRight3[] = {0x7C206A11, 0x4911EA1C, 0x4911EA1C, 0x55714DE6};
  const u32 toTheRight5[] = {0x36F03197, 0xB777A67D, 0x231FD649, 0xC3F658FE};
  const u32 ofScharrY[] = {0x079B35F7, 0x9C33083C, 0xB4D750C9, 0x039AE52C};
  EXPECT_EQ(hashAmidImage(SobelToTheRightAtOnce<3>()), toTheRight3[column]);
  EXPECT_EQ(hashAmidImage(SobelToTheRightAtOnce<5>()), toTheRight5[column]);
  EXPECT_EQ(hashAmidImage(ScharrYAtOnce()), ofScharrY[column]);
}

TEST(SizesOfBuffers, AreRefusedForWhatIsNotKnown) {
  int32_t size = 0, usual = 0;
  const auto no16s = [](int from, int32_t* size) {
    return zepiFilterDerivBorderGetBufferSizeNo16s({9, 9}, 55, from, zepType16s, 1, size);
  };
  const auto only3x3 = [](int mask, int32_t* size) {
    return zepiFilterDerivBorderGetBufferSize3x3({9, 9}, mask, zepType8u, zepType16s, 1, size);
  };
  // The pointer is null as well, so this also fixes the order of the checks: the type is refused
  // before the pointer. The next line asks the same of the mask.
  EXPECT_EQ(no16s(zepType16s, nullptr), zepStsDataTypeErr);
  EXPECT_EQ(only3x3(55, nullptr), zepStsMaskSizeErr);
  zepiFilterDerivBorderGetBufferSize({9, 9}, 55, zepType8u, zepType16s, 1, &usual);
  EXPECT_EQ(no16s(zepType8u, &size), zepStsNoErr);
  EXPECT_EQ(size, usual);
  EXPECT_EQ(only3x3(33, &size), zepStsNoErr);
  // A function for 3 by 3 masks may ask for less than the general one does for 5 by 5, but not for
  // more.
  EXPECT_LE(size, usual);
}

// ---- Gradients

ZepStatus anglesOf(const float* y, const float* x, float* dst, int len) {
  for (int i = 0; i < len; ++i) dst[i] = std::atan2(y[i], x[i]);
  return zepStsNoErr;
}

template <class S, class D>
void testGradients(ZepDataType source, ZepDataType result) {
  Numbers numbers;
  // Both changes are left minus right, or upper minus lower. The index is side / 4, which is 0 for
  // a side of 3 and 1 for a side of 5.
  const std::vector<int> smooth[] = {{1, 2, 1}, {1, 4, 6, 4, 1}}, change[] = {{1, 0, -1}, {1, 2, 0, -2, -1}};
  for (int run = 0; run < 30; ++run) {
    const int side = run % 2 ? 3 : 5;
    const Scene<S> scene = anyScene<S>(side, Edge::left, numbers);
    const auto [width, height] = scene.size;
    const Guarded<D> x(width, height, Edge::left), y(width, height, Edge::right),
        length(width, height, Edge::left);
    const Guarded<float> direction(width, height, Edge::right);
    const GradientImages<D> images{
        {x.data, x.step}, {y.data, y.step}, {length.data, length.step}, {direction.data, direction.step}};
    int bufferSize = 0;
    ASSERT_EQ(ZEP_VARIANT::zepiFilterSobelGetBufferSize(scene.size, 11 * side, zepNormL1, source, result, 1,
                                                        &bufferSize),
              zepStsNoErr);
    // The buffer has the size that the library told for this image and mask, and findGradients
    // must get by with it.
    Buffer buffer(bufferSize);
    ASSERT_EQ(findGradients(scene.image(), scene.step(), images, scene.size, 11 * side, zepNormL1,
                            scene.border, scene.value, anglesOf, buffer.data()),
              zepStsNoErr);
    const Mask ofX = productOf(change[side / 4], smooth[side / 4]);
    const Mask ofY = productOf(smooth[side / 4], change[side / 4]);
    for (int j = 0; j < height; ++j)
      for (int i = 0; i < width; ++i) {
        // The mask for y is upper minus lower, and the minus sign turns it round. So dx is left
        // minus right while dy is lower minus upper: a lone pixel of 10 straight below gives 20
        // under a 3 by 3 mask.
        const int dx = sumUnder(ofX, scene, i, j), dy = -sumUnder(ofY, scene, i, j);
        ASSERT_EQ(x[j][i], dx);
        ASSERT_EQ(y[j][i], dy);
        ASSERT_EQ(length[j][i], std::abs(dx) + std::abs(dy));
        // The angles must match exactly. A dy of 0 becomes +0 here, so with a negative dx the
        // angle is +pi; a filter that produced -0 would get -pi from atan2 and fail.
        ASSERT_EQ(direction[j][i], std::atan2(float(dy), float(dx))) << dx << ' ' << dy;
      }
  }
}
TEST(WholeGradients, HaveTwoPartsALengthAndADirection) {
  testGradients<u8, s16>(zepType8u, zepType16s);
  testGradients<u16, float>(zepType16u, zepType32f);
  testGradients<float, float>(zepType32f, zepType32f);
}

TEST(WholeGradients, CheckOnlyWhatIsWanted) {
  u16 image[4] = {};
  float results[4] = {7};
  u8 buffer[100];
  // The mask size 34 is wrong in all these calls. Each call has several faults, and the status
  // tells which one is found first; {} stands for a result that isn't wanted.
  const auto find = [&](const GradientImages<float>& to, int srcStep, ZepRoiSize size, int norm, int border) {
    return findGradients<u16, float>(image, srcStep, to, size, 34, norm, border, 0, anglesOf, buffer);
  };
  // A step of 6 bytes is no multiple of the 4 bytes of a float, while 8 is.
  const Image<float> odd{results, 6}, good{results, 8};
  EXPECT_EQ(find({odd, {}, {}, {}}, 0, {0, 1}, 3, 2), zepStsBorderErr);
  EXPECT_EQ(find({odd, {}, {}, {}}, 0, {0, 1}, 3, 3), zepStsStepErr);
  EXPECT_EQ(find({odd, {}, {}, {}}, 3, {0, 1}, 3, 3), zepStsNotEvenStepErr);
  EXPECT_EQ(find({{}, odd, {}, {}}, 4, {0, 1}, 3, 3), zepStsNotEvenStepErr);
  // The unknown norm 3 counts here because lengths are wanted, and it is found before the odd step
  // of the directions. The next call wants no lengths, so the norm goes unnoticed and the step is
  // refused.
  EXPECT_EQ(find({{}, {}, good, odd}, 4, {0, 1}, 3, 3), zepStsBadArgErr);
  EXPECT_EQ(find({{}, {}, {}, odd}, 4, {0, 1}, 3, 3), zepStsNotEvenStepErr);
  EXPECT_EQ(find({good, {}, {}, {}}, 4, {0, 1}, 3, 3), zepStsSizeErr);
  // With steps and size in order, the mask is the last thing left to refuse. The size is checked
  // before it, as the call above shows.
  EXPECT_EQ(find({good, {}, {}, {}}, 4, {2, 1}, 3, 3), zepStsMaskSizeErr);
  EXPECT_EQ(results[0], 7);
}

TEST(WholeGradients, HaveLengthsWithAScaleFactor) {
  struct Case {
    s16 x, y;
    int scaleFactor, length;
  };
  // The length is divided by 2 to the scale factor, rounded and saturated. 1, 3 and 7 with factor
  // 1 give 0.5, 1.5 and 3.5, which go to the even numbers 0, 2 and 4. The root for -32768 twice is
  // about 46340.95: it saturates with factor 0, and is 23170 with 1, 1 with 16 (0.71) and 0 with
  // 17 (0.35). With INT32_MIN a zero must stay zero, while 1 saturates.
  for (const Case& c : {Case{-3, 4, 0, 5},
                        {2, 3, 0, 4},
                        {1, 0, 1, 0},
                        {3, 0, 1, 2},
                        {7, 0, 1, 4},
                        {16385, 0, 15, 1},
                        {-32768, -32768, 0, 32767},
                        {-32768, -32768, 1, 23170},
                        {-32768, -32768, 16, 1},
                        {1, 1, -14, 23170},
                        {0, 0, INT32_MIN, 0},
                        {0, 1, INT32_MIN, 32767},
                        {-32768, -32768, 17, 0}}) {
    // No expected length is negative, so a result that was never written can't pass.
    s16 length = -1;
    EXPECT_EQ(zepsMagnitude_16s_Sfs(&c.x, &c.y, &length, 1, c.scaleFactor), zepStsNoErr);
    EXPECT_EQ(length, c.length) << c.x << ' ' << c.y << ' ' << c.scaleFactor;
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
