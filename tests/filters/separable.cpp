#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "support/pictures.h"
#include "support/scene.h"
#include "support/wanted_variant.h"
#include "zep.h"

namespace {

// A specification and a buffer of exactly the sizes that are reported, at odd addresses.
class Separable {
 public:
  Separable(const std::vector<float>& row, const std::vector<float>& column, int offset = 3)
      : kernel{int(row.size()), int(column.size())}, record(sizeOfSpec() + offset, 1, Edge::right) {
    spec = reinterpret_cast<ZepiFilterSeparableSpec*>(record.data + offset);
    EXPECT_EQ(zepiFilterSeparableInit_32f(row.data(), column.data(), kernel, zepType32f, 1, spec),
              zepStsNoErr);
  }
  ZepStatus operator()(const float* src, int srcStep, float* dst, int dstStep, ZepRoiSize size,
                       ZepBorderType border, float value = 0) const {
    int32_t bytes;
    EXPECT_EQ(zepiFilterSeparableGetBufferSize(size, kernel, zepType32f, zepType32f, 1, &bytes), zepStsNoErr);
    const Guarded<uint8_t> buffer(bytes, 1, Edge::right);
    return zepiFilterSeparable_32f_C1R(src, srcStep, dst, dstStep, size, border, value, spec, buffer.data);
  }
  // Of one row.
  std::vector<float> of(const std::vector<float>& row, ZepBorderType border = zepReplicate,
                        float value = 0) const {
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
    const std::vector<float> row = anyTaps(1 + numbers.below(round % 4 ? 9 : 60), numbers);
    const std::vector<float> column = anyTaps(1 + numbers.below(9), numbers);
    const ZepRoiSize size{1 + numbers.below(round % 4 ? 70 : 300), 1 + numbers.below(12)};
    const int border =
        numbers.below(8) ? kinds[numbers.below(3)] | numbers.below(16) << 4 : int(zepMoreAround);
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Separable filter(row, column, numbers.below(5));
    const Scene<float> scene(size, filter.kernel, border, edge, numbers);
    const Guarded<float> dst(size.width, size.height, edge);

    const int left = (filter.kernel.width - 1) / 2, top = (filter.kernel.height - 1) / 2;
    std::vector<float> expected, result, inPlace;
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        float sum = 0;
        for (int j = 0; j < filter.kernel.height; ++j)
          for (int i = 0; i < filter.kernel.width; ++i) {
            // A mirrored row is one of the image, also where there are others in memory.
            int from = y + j - top;
            const bool isInMemory = border & (from < 0 ? zepMoreAbove : zepMoreBelow);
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
                                            << " x " << column.size() << ", border " << border;
    ASSERT_EQ(filter(scene.image(), scene.step(), dst.data, dst.step, size, border, scene.value),
              zepStsNoErr);
    ASSERT_EQ(pixels(dst.data, dst.step), expected) << about;
    ASSERT_EQ(filter(scene.image(), scene.step(), scene.image(), scene.step(), size, border, scene.value),
              zepStsNoErr);
    ASSERT_EQ(pixels(scene.image(), scene.step()), expected) << about << ", in place";
  }
}

}  // namespace
