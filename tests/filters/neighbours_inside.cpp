// The frame for a pixel and its eight neighbours, proved by two small filters against their definitions.
#include "filters/neighbours.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <vector>

#include "support/scene.h"

namespace zep::ZEP_VARIANT {
namespace {

template <class T>
using Window = std::array<T, 9>;  // row by row

template <class T>
Window<T> windowOf(const Scene<T>& scene, int x, int y) {
  Window<T> window;
  for (int i = 0; i < 9; ++i) window[i] = scene.at(x + i % 3 - 1, y + i / 3 - 1);
  return window;
}

// filter(src, dst, buffer) runs the frame, result(window) is the definition. In place there is a
// buffer of twelve rows, which is less than any size query says.
template <class S, class D, class Filter, class Result>
void testFilter(Filter filter, Result result, bool worksInPlace = false) {
  constexpr int kinds[] = {zepReplicate, zepMirror, zepConstant};
  Numbers numbers;
  for (int width = 1; width <= 140; ++width) {
    const ZepRoiSize size{width, 1 + numbers.below(40)};
    const int border = kinds[numbers.below(3)] | numbers.below(16) << 4;
    const bool inPlace = worksInPlace && numbers.below(2);
    const Edge edge = numbers.below(2) ? Edge::left : Edge::right;
    const Scene<S> scene(size, {3, 3}, border, edge, numbers);
    const Guarded<D> other(width, size.height, edge);
    const Guarded<D> buffer(width * smallest(size.height, 12), 1, Edge::right);
    std::vector<D> expected, results;
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < width; ++x) expected.push_back(result(windowOf(scene, x, y)));

    D* const dst = inPlace ? reinterpret_cast<D*>(scene.image()) : other.data;
    const int step = inPlace ? scene.step() : other.step;
    const BorderedImage<S> src({scene.image(), scene.step()}, size, border, reachOf({3, 3}), scene.value);
    filter(src, Image<D>{dst, step}, inPlace ? buffer.data : nullptr);
    for (int y = 0; y < size.height; ++y) {
      const D* const row = dst + step / int(sizeof(D)) * y;
      results.insert(results.end(), row, row + width);
    }
    ASSERT_EQ(results, expected) << width << " x " << size.height << ", border " << border
                                 << (inPlace ? ", in place" : "");
  }
}

template <class T>
void testGreatest() {
  const auto filter = [](const BorderedImage<T>& src, Image<T> dst, void* buffer) {
    filterNeighbours<T>(
        src, dst, [](auto left, auto here, auto right) { return max(max(left, here), right); },
        [](auto above, auto here, auto below) { return max(max(above, here), below); }, buffer);
  };
  testFilter<T, T>(
      filter, [](const Window<T>& w) { return *std::max_element(w.begin(), w.end()); }, true);
}
TEST(Neighbours, GiveTheGreatest) {
  testGreatest<u8>();
  testGreatest<u16>();
  testGreatest<float>();
}

TEST(Neighbours, GiveOtherTypesThanTheirs) {
  const auto filter = [](const BorderedImage<u8>& src, Image<s16> dst, void*) {
    filterNeighbours<s16>(
        src, dst, [](auto left, auto, auto right) { return left - right; },
        [](auto above, auto here, auto below) { return (above + here) + (here + below); });
  };
  testFilter<u8, s16>(filter,
                      [](const Window<u8>& w) { return s16(w[0] - w[2] + 2 * (w[3] - w[5]) + w[6] - w[8]); });
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
