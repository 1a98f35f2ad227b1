// The frame for a pixel and its neighbours, proved by small filters against their definitions.
#include "filters/neighbours.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "support/compare.h"
#include "support/scene.h"

namespace zep::ZEP_VARIANT {
namespace {

template <int K, class T>
using Window = std::array<T, K * K>;  // row by row

template <int K, class T>
Window<K, T> windowOf(const Scene<T>& scene, int x, int y) {
  Window<K, T> window;
  for (int i = 0; i < K * K; ++i) window[i] = scene.at(x + i % K - K / 2, y + i / K - K / 2);
  return window;
}

// filter(src, dst, buffer) runs the frame, result(window) is the definition. In place there is a
// buffer of twelve rows, which is less than any size query says.
template <int K, class S, class D, class Filter, class Result>
void testFilter(Filter filter, Result result, bool worksInPlace = false) {
  constexpr int kinds[] = {zepReplicate, zepMirror, zepConstant};
  Numbers numbers;
  for (int i = 0; i < 240; ++i) {
    const int width = i < 100 ? 1 + i % 20 : i - 99;  // narrow ones have the most ways through the frame
    const ZepRoiSize size{width, 1 + numbers.below(40)};
    const int border = kinds[numbers.below(3)] | numbers.below(16) << 4;
    const bool inPlace = worksInPlace && numbers.below(2);
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Scene<S> scene(size, {K, K}, border, edge, numbers);
    const Guarded<D> other(width, size.height, edge);
    const Guarded<D> buffer(width * smallest(size.height, 12), 1, Edge::right);
    std::vector<D> expected, results;
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < width; ++x) expected.push_back(result(windowOf<K>(scene, x, y)));

    D* const dst = inPlace ? reinterpret_cast<D*>(scene.image()) : other.data;
    const int step = inPlace ? scene.step() : other.step;
    const BorderedImage<S> src({scene.image(), scene.step()}, size, border, reachOf({K, K}), scene.value);
    filter(src, Image<D>{dst, step}, inPlace ? buffer.data : nullptr);
    for (int y = 0; y < size.height; ++y) {
      const D* const row = dst + step / int(sizeof(D)) * y;
      results.insert(results.end(), row, row + width);
    }
    ASSERT_TRUE(areNear(results, expected)) << width << " x " << size.height << ", border 0x" << std::hex
                                            << border << (inPlace ? ", in place" : "");
  }
}

// Every pixel has a weight of its own, so that none can stand for another one.
template <int K, class T>
void testWeights() {
  const auto ofRow = [](auto sum, auto... others) {
    ((sum = sum + sum + others), ...);
    return sum;
  };
  const auto ofRows = [](auto sum, auto... others) {
    ((sum = sum + sum + sum + others), ...);
    return sum;
  };
  const auto result = [](const Window<K, T>& window) {
    T all = 0;
    for (int y = 0; y < K; ++y) {
      T row = 0;
      for (int x = 0; x < K; ++x) row = T(2 * row + window[y * K + x]);
      all = T(3 * all + row);
    }
    return all;
  };
  testFilter<K, T, T>([=](const BorderedImage<T>& src, Image<T> dst,
                          void* buffer) { filterNeighbours<K, T>(src, dst, ofRow, ofRows, buffer); },
                      result, true);
}
TEST(Neighbours, AreAllInTheirPlaces) {
  testWeights<3, u8>();
  testWeights<3, u16>();
  testWeights<3, float>();
  testWeights<5, u8>();
  testWeights<5, float>();
  testWeights<5, double>();
  testWeights<7, u16>();
  testWeights<7, float>();
}

TEST(Neighbours, GiveOtherTypesThanTheirs) {
  const auto filter = [](const BorderedImage<u8>& src, Image<s16> dst, void*) {
    filterNeighbours<3, s16>(
        src, dst, [](auto left, auto, auto right) { return left - right; },
        [](auto above, auto here, auto below) { return (above + here) + (here + below); });
  };
  testFilter<3, u8, s16>(
      filter, [](const Window<3, u8>& w) { return s16(w[0] - w[2] + 2 * (w[3] - w[5]) + w[6] - w[8]); });
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
