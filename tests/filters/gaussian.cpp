// The Gaussian filter.
#include <gtest/gtest.h>
#include <xmmintrin.h>

#include <cmath>
#include <cstring>
#include <vector>

#include "core/dispatch.h"
#include "support/scene.h"
#include "zep.h"

namespace {

// Compares the blur with a plain computation in doubles, with recorded checksums for each variant,
// and with the sizes, statuses and kernel layout that callers rely on. An Export ties a pixel type
// to its function and the bits of its weights, so one template can test bytes, words and floats. A
// Blur must exist before a filter can run: it asks for the sizes, takes guarded memory of just
// that many bytes and initializes the specification there. Its size, taps and type have to suit
// the later call. Recorded numbers are picked by zep::variant.
template <class T>
struct Export {
  ZepDataType type;
  int weightBits;  // 0: the weights are floats
  ZepStatus (*filter)(const T*, int, T*, int, ZepRoiSize, T, const ZepiFilterGaussianSpec*, uint8_t*);
};
const Export<uint8_t> kBytes{zepType8u, 12, zepiFilterGaussianBorder_8u_C1R};
const Export<uint16_t> kWords{zepType16u, 15, zepiFilterGaussianBorder_16u_C1R};
const Export<float> kFloats{zepType32f, 0, zepiFilterGaussianBorder_32f_C1R};

// Specification and buffer have exactly the bytes that the query asks for, and begin at any byte: unreadable
// pages follow.
class Blur {
 public:
  Blur(ZepRoiSize size, int taps, float sigma, ZepBorderType border, ZepDataType type)
      : bytes(query(size, taps, type)),
        spec(bytes.spec, 1, Edge::right),
        buffer(bytes.buffer, 1, Edge::right),
        status(zepiFilterGaussianInit(size, taps, sigma, border, type, 1, get(), buffer.data)) {}

  ZepiFilterGaussianSpec* get() const { return reinterpret_cast<ZepiFilterGaussianSpec*>(spec.data); }

 private:
  struct Bytes {
    int spec, buffer;
  };
  // Expects rather than asserts, because a fatal assertion of GoogleTest can't stand in a function
  // that returns something. The sizes begin at 0, so they are defined even if the query fails.
  static Bytes query(ZepRoiSize size, int taps, ZepDataType type) {
    Bytes bytes{};
    EXPECT_EQ(zepiFilterGaussianGetBufferSize(size, taps, type, 1, &bytes.spec, &bytes.buffer), zepStsNoErr);
    return bytes;
  }
  // The order of these members counts: spec and buffer are made with the sizes in bytes, and
  // status comes from a call that writes into both. Hence buffer stands below spec, in a second
  // public part.
  const Bytes bytes;
  const Guarded<uint8_t> spec;

 public:
  const Guarded<uint8_t> buffer;
  const ZepStatus status;
};

std::vector<double> weightsOf(int taps, double sigma, int bits) {
  std::vector<double> weights(taps);
  double sum = 0;
  for (int t = 0; t < taps; ++t) {
    const double x = t - taps / 2;
    sum += weights[t] = std::exp(-x * x / (2 * sigma * sigma));
  }
  // Rounding follows the division, and nothing brings the sum back to 1 afterwards. For 3 taps,
  // sigma 0.9 and 12 bits, 0.2595 becomes 1063 / 4096 and 0.4810 becomes 1970 / 4096. With 0 bits
  // the quotients stay as they are.
  for (double& weight : weights) {
    weight /= sum;
    if (bits) weight = std::floor(std::ldexp(weight, bits) + 0.5) / std::ldexp(1, bits);
  }
  return weights;
}

// Rows, then columns. Integers are rounded in between.
template <class T>
void testAgainstDefinition(const Export<T>& gaussian) {
  constexpr int kKinds[] = {zepReplicate, zepMirror, zepConstant};
  const auto rounded = [](double x) { return std::is_integral_v<T> ? std::nearbyint(x) : x; };
  // Words are truncated at some places.
  const double tolerance = sizeof(T) == 1 ? 0 : sizeof(T) == 2 ? 2.1 : 0.002;
  Numbers numbers;
  for (int i = 0; i < 200; ++i) {
    const ZepRoiSize size{1 + numbers.below(i % 4 ? 50 : 200), 1 + numbers.below(20)};
    // Odd rounds stay with 3 or 5 taps, even ones go up to 33.
    const int taps = 3 + 2 * numbers.below(i % 2 ? 2 : 16), reach = taps / 2;
    // Any mix of sides may lie in memory; each ninth round has all of them there and needs no kind
    // of border.
    const int border = i % 9 ? kKinds[numbers.below(3)] | numbers.below(16) << 4 : int(zepMoreAround);
    const float sigma = 0.4f + taps / 6.f;
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Scene<T> scene(size, {taps, taps}, border, edge, numbers);
    const Guarded<T> other(size.width, size.height, edge);
    const bool isInPlace = numbers.below(2);

    const std::vector<double> weights = weightsOf(taps, sigma, gaussian.weightBits);
    std::vector<double> rows, expected;
    // Also blurs the rows above and below the image that the columns will need, so rows begins
    // reach rows before the first one. All this is done before the filter runs, which may
    // overwrite the scene.
    for (int y = -reach; y < size.height + reach; ++y)
      for (int x = 0; x < size.width; ++x) {
        double sum = 0;
        for (int t = 0; t < taps; ++t) sum += weights[t] * scene.at(x + t - reach, y);
        // A row of the constant border counts as the value itself and is not blurred, since
        // rounded weights need not add up to exactly 1. Rows that lie in memory are blurred like
        // the others.
        const bool isOutside =
            (border & 15) == zepConstant &&
            ((y < 0 && !(border & zepMoreAbove)) || (y >= size.height && !(border & zepMoreBelow)));
        rows.push_back(isOutside ? scene.value : rounded(sum));
      }
    for (int i = 0; i < size.width * size.height; ++i) {
      double sum = 0;
      // Because rows begins reach rows early, t = reach meets the pixel's own row. With 10 columns
      // and 3 taps, pixel 23 in row 2 takes rows[23], [33] and [43], which are rows 1, 2 and 3 of
      // the image.
      for (int t = 0; t < taps; ++t) sum += weights[t] * rows[i + t * size.width];
      expected.push_back(rounded(sum));
    }

    const Blur blur(size, taps, sigma, border, gaussian.type);
    T* const dst = isInPlace ? scene.image() : other.data;
    const int step = isInPlace ? scene.step() : other.step;
    ASSERT_EQ(gaussian.filter(scene.image(), scene.step(), dst, step, size, scene.value, blur.get(),
                              blur.buffer.data),
              zepStsNoErr);
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x)
        ASSERT_NEAR(dst[std::ptrdiff_t(step / sizeof(T)) * y + x], expected[y * size.width + x], tolerance)
            << "at " << x << ", " << y << " of " << size.width << " x " << size.height << ", " << taps
            << " taps, border 0x" << std::hex << border << (isInPlace ? ", in place" : "");
  }
}

TEST(Gaussian, BlursRowsThenColumns) {
  testAgainstDefinition(kBytes);
  testAgainstDefinition(kWords);
  testAgainstDefinition(kFloats);
}

// One number for all bits of many results. Some orders of additions depend on the address of a row.
template <class T>
uint32_t checksum(const Export<T>& gaussian) {
  constexpr int kPitch = 256, kHeight = 3;  // some orders hang on whether a row has a next one
  alignas(64) static T src[kPitch * kHeight], dst[kPitch * kHeight];
  Numbers numbers(kSameInEveryRun);
  uint32_t hash = 2166136261;
  for (const int taps : {3, 5, 7, 9, 17, 31, 61})
    for (int width = 1; width < 140; width += width < 50 ? 1 : 13)
      for (const int border : {int(zepReplicate), zepMirror | zepMoreLeft}) {
        for (T& pixel : src) pixel = T(numbers.below(65536));
        const ZepRoiSize size{width, kHeight};
        const Blur blur(size, taps, taps / 5.f, border, gaussian.type);
        // The 32 pixels skipped are those that zepMoreLeft promises; 61 taps reach 30 to the left.
        // The widest row has 128 pixels and ends at 160, inside the pitch of 256.
        gaussian.filter(src + 32, sizeof(T) * kPitch, dst, sizeof(T) * kPitch, size, 0, blur.get(),
                        blur.buffer.data);
        // Only the pixels of the result count, not the rest of the pitch.
        for (int y = 0; y < kHeight; ++y)
          for (std::size_t i = 0; i < width * sizeof(T); ++i)
            hash = (hash ^ reinterpret_cast<const uint8_t*>(dst + y * kPitch)[i]) * 16777619;
      }
  return hash;
}

TEST(Gaussian, AddsInTheOrderOfTheVariant) {
  constexpr uint32_t kWordSums[] = {0x45792B6A, 0x45792B6A, 0xDCF99FEA, 0x40F4CB6A, 0x43753ED5, 0x28A2EFAF};
  constexpr uint32_t kFloatSums[] = {0x68DBD88A, 0xBE880D50, 0xAE9C95BA, 0xCD8EDF6B, 0x17C4BF95, 0x762DA4D9};
  EXPECT_EQ(checksum(kWords), kWordSums[zep::variant]);
  EXPECT_EQ(checksum(kFloats), kFloatSums[zep::variant]);
}

// Where pixels stand at odd addresses none begins at a boundary, however far away that is. The only window in
// each row is that of the middle pixel.
template <class T>
void testOddAddresses(const Export<T>& gaussian, int taps, int rows) {
  const ZepRoiSize size{taps, rows};
  const int step = taps * int(sizeof(T));
  Numbers numbers(kSameInEveryRun);
  std::vector<T> pixels(taps * rows), results[2] = {pixels, pixels};
  for (T& pixel : pixels) pixel = T(numbers.below(65536));
  const Blur blur(size, taps, taps / 5.f, zepReplicate, gaussian.type);
  for (const int i : {0, 1}) {
    std::vector<char> memory(step * rows + 6);
    // Offsets 1 and 5 leave the same remainder when divided by 4, so neither words nor floats ever
    // stand at a multiple of their size. The 6 spare bytes make room for the larger offset.
    char* const src = &memory[1 + 4 * i];
    std::memcpy(src, pixels.data(), step * rows);
    gaussian.filter(reinterpret_cast<const T*>(src), step, results[i].data(), step, size, 0, blur.get(),
                    blur.buffer.data);
  }
  EXPECT_EQ(results[0], results[1]);
}
TEST(Gaussian, TreatsOddAddressesAlike) {
  testOddAddresses(kWords, 21, 5000);
  testOddAddresses(kFloats, 61, 50);
}

// With many taps, sums begin at 0: no result is -0.
TEST(Gaussian, MakesZerosPositive) {
  for (const int taps : {9, 21}) {
    // Products of -0 and positive weights are -0, and so is their sum unless it starts from +0. As
    // -0 == 0 holds, the sign bit has to be looked at.
    std::vector<float> image(50 * 3, -0.f);
    const Blur blur({50, 3}, taps, 2, zepReplicate, zepType32f);
    zepiFilterGaussianBorder_32f_C1R(image.data(), 200, image.data(), 200, {50, 3}, 0, blur.get(),
                                     blur.buffer.data);
    for (const float zero : image) ASSERT_FALSE(std::signbit(zero)) << taps << " taps";
  }
}

// Shows that the rounded weights still add up closely enough. Were their sum short by 9 of 4096,
// 255 would become 254.44 and so 254. At 255 nothing brighter can be stored, so 100 is there to
// show a sum that is too large.
TEST(Gaussian, KeepsFlatImagesFlat) {
  for (const int width : {5, 16, 17, 300})
    for (const int taps : {3, 5, 9})
      for (const int value : {100, 255}) {
        std::vector<uint8_t> pixels(width * 9, uint8_t(value));
        const std::vector<uint8_t> before = pixels;
        const Blur blur({width, 9}, taps, taps / 5.f, zepMirror, zepType8u);
        zepiFilterGaussianBorder_8u_C1R(pixels.data(), width, pixels.data(), width, {width, 9}, 0, blur.get(),
                                        blur.buffer.data);
        EXPECT_EQ(pixels, before) << width << " pixels, " << taps << " taps";
      }
}

// The pixel beside a single bright one, for a specification that was made while the thread rounded like this.
float besideLight(unsigned rounding, float sigma) {
  const float pixels[9] = {0, 0, 0, 0, 1};
  float results[9];
  const unsigned usual = _MM_GET_ROUNDING_MODE();
  // Only the making of the specification runs under this mode. The usual one is back before the
  // filter runs, so a difference in the result can come only from the kernel.
  _MM_SET_ROUNDING_MODE(rounding);
  const Blur blur({3, 3}, 3, sigma, zepReplicate, zepType32f);
  _MM_SET_ROUNDING_MODE(usual);
  zepiFilterGaussianBorder_32f_C1R(pixels, 12, results, 12, {3, 3}, 0, blur.get(), blur.buffer.data);
  // Left of the bright middle: the product of an outer weight along the row and the middle weight
  // down the column.
  return results[3];
}

TEST(Gaussian, MakesTheSameKernelHoweverTheThreadRounds) {
  for (const float sigma : {0.5f, 0.7f, 0.9f, 1.1f, 1.3f})
    for (const unsigned rounding : {_MM_ROUND_UP, _MM_ROUND_DOWN})
      EXPECT_EQ(besideLight(rounding, sigma), besideLight(_MM_ROUND_NEAREST, sigma));
  EXPECT_EQ(besideLight(_MM_ROUND_NEAREST, 1e-30f), 0);  // so narrow a bell is one pixel
}

TEST(Gaussian, AsksForMemory) {
  struct Query {
    ZepRoiSize size;
    uint32_t taps;
    ZepDataType type;
    int channels, spec[6], buffer[6];
  };
  const Query queries[] = {
      {{100, 50}, 5, zepType8u, 1, {192, 192, 216, 256, 256, 256}, {5356, 5356, 5356, 5356, 5300, 5300}},
      {{100, 50}, 5, zepType32f, 1, {204, 204, 256, 336, 336, 336}, {7760, 7760, 7520, 7760, 7760, 7760}},
      {{64, 64}, 5, zepType16u, 1, {192, 192, 216, 256, 256, 256}, {3112, 3112, 3192, 3912, 3912, 3912}}};
  // Both start at 7, so the check for 14 below shows that the first five refusals write nothing.
  // The calls often have several faults, which fixes the order of the checks: size, taps, type,
  // channels.
  int spec = 7, buffer = 7;
  const auto query = [&](ZepRoiSize size, uint32_t taps, ZepDataType type, int channels = 1) {
    return zepiFilterGaussianGetBufferSize(size, taps, type, channels, &spec, &buffer);
  };
  EXPECT_EQ(query({9, 0}, 2, 0), zepStsSizeErr);
  EXPECT_EQ(query({9, 9}, 4, 0), zepStsBadArgErr);
  // Odd, but negative as a signed number.
  EXPECT_EQ(query({9, 9}, 0x80000001, zepType8u), zepStsBadArgErr);
  EXPECT_EQ(query({9, 9}, 3, zepType64f, 2), zepStsDataTypeErr);
  EXPECT_EQ(query({9, 9}, 3, zepType8u, 2), zepStsChannelErr);
  EXPECT_EQ(spec + buffer, 14);  // as they were
  // Unlike the refusals above, this one sets the buffer size to 0.
  EXPECT_EQ(query({INT32_MAX, INT32_MAX}, 426966471, zepType32f, 3), zepStsExceededSizeErr);
  EXPECT_EQ(buffer, 0);
  for (const Query& q : queries) {
    EXPECT_EQ(query(q.size, q.taps, q.type, q.channels), zepStsNoErr);
    EXPECT_EQ(spec, q.spec[zep::variant]);
    EXPECT_EQ(buffer, q.buffer[zep::variant]);
  }
}

// It ends the specification, for programs that filter rows themselves.
TEST(Gaussian, LeavesHalfAKernelToRead) {
  int specSize, bufferSize;
  zepiFilterGaussianGetBufferSize({9, 9}, 5, zepType8u, 1, &specSize, &bufferSize);
  const Blur blur({9, 9}, 5, 1, zepReplicate, zepType8u);
  const auto header = reinterpret_cast<std::uintptr_t>(blur.get()) + specSize - 140;  // for five taps
  // The weights begin at the first multiple of 64 at least 20 bytes behind the header. It depends
  // on the real address, as the specification may begin at any byte: a header at 1000 gives 1083 &
  // -64 = 1024.
  const auto half = reinterpret_cast<const float*>((header + 20 + 63) & -64);
  // From the outermost weight to the middle one. They are kept unrounded even for bytes: 0.0544887
  // is no multiple of 1 / 4096.
  EXPECT_FLOAT_EQ(half[0], 0.054488685f);
  EXPECT_FLOAT_EQ(half[1], 0.24420135f);
  EXPECT_FLOAT_EQ(half[2], 0.40261996f);
}

TEST(Gaussian, RefusesWhatItCannotDo) {
  const auto init = [](float sigma, int border) { return Blur({9, 9}, 3, sigma, border, zepType16u).status; };
  EXPECT_EQ(init(0, 0), zepStsBadArgErr);
  EXPECT_EQ(init(NAN, 0), zepStsBadArgErr);
  // Kind 2 is refused even when all sides lie in memory, and so is any bit above the lowest eight.
  EXPECT_EQ(init(1, 0xF2), zepStsBorderErr);
  EXPECT_EQ(init(1, 0x101), zepStsBorderErr);

  const Blur blur({10, 1}, 3, 1, zepReplicate, zepType16u);
  uint16_t words[30] = {};
  const auto filter = [&](int step, int height, const ZepiFilterGaussianSpec* spec) {
    return zepiFilterGaussianBorder_16u_C1R(words, step, words, step, {10, height}, 0, spec,
                                            blur.buffer.data);
  };
  // Each call mends the fault that was reported before it, which fixes the order: pointers, then a
  // step shorter than the row of 20 bytes, then the size. An odd step of 21 is long enough and has
  // its own status.
  EXPECT_EQ(filter(10, 0, nullptr), zepStsNullPtrErr);
  EXPECT_EQ(filter(10, 0, blur.get()), zepStsStepErr);
  EXPECT_EQ(filter(20, 0, blur.get()), zepStsSizeErr);
  EXPECT_EQ(filter(21, 1, blur.get()), zepStsNotEvenStepErr);
}

template <class T>
ZepStatus blurWith(ZepDataType type, const Export<T>& gaussian) {
  std::vector<T> pixels(30, T(100));
  const Blur blur({30, 1}, 5, 1, zepReplicate, type);
  const ZepStatus status =
      gaussian.filter(pixels.data(), 120, pixels.data(), 120, {30, 1}, 0, blur.get(), blur.buffer.data);
  // Holds for refused calls too, which leave the 100s alone. For accepted ones it guards the
  // scale: weights of 15 bits taken for 12 would give eight times as much.
  EXPECT_NEAR(pixels[15], 100, 2);
  return status;
}
TEST(Gaussian, TakesSpecificationsOfItsKind) {
  for (const ZepDataType type : {zepType8u, zepType16u, zepType16s, zepType32f}) {
    // Bytes and words take the specification of any integer type, also of signed words; integers
    // and floats never take each other's.
    const ZepStatus integers = type == zepType32f ? zepStsContextMatchErr : zepStsNoErr;
    const ZepStatus floats = type == zepType32f ? zepStsNoErr : zepStsContextMatchErr;
    EXPECT_EQ(blurWith(type, kBytes), integers) << type;
    EXPECT_EQ(blurWith(type, kWords), integers) << type;
    EXPECT_EQ(blurWith(type, kFloats), floats) << type;
  }
}

}  // namespace
