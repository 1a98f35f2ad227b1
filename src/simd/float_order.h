// Orders in which the floats of a row are added, for statistics.
//
// The lanes of a vector are running sums here. All variants walk along a row and hand its pixels to
// accumulators in a few ways:
//
//   take(row, a)             vector after vector, as long as there are enough pixels
//   take<"Ab+">(row, a)      the same in groups, which are added as the text says (simd/ordered_sums.h)
//   deal(row, a, b, c)       one vector to each accumulator in turn, likewise
//   takeOnce, dealOnce       no more than one round of that; they say whether there were enough pixels
//   part(row, a, 3)          three pixels to the first lanes of a; the other lanes gain nothing
//   singles(row, a, 3)       three pixels, one after the other, to the first lane of a
//
// An accumulator, such as Sum, has add(vector), addPart(vector, pixels), and for groups add<"Ab+">(vectors).
#pragma once

#include "simd/images.h"
#include "simd/ordered_sums.h"

namespace zep::ZEP_VARIANT {

// `count` floats as the first lanes of V, which may be of doubles; the other lanes are zero.
template <class V>
ZEP_INLINE V loadFloats(const float* from, int count = V::kCount) {
  constexpr int kN = V::kCount < 4 ? 4 : V::kCount;
  const auto floats = count == kN ? load<kN>(from) : load<kN>(from, count);
  if constexpr (V::kCount < kN)
    return lower(widen(floats));
  else
    return convert<typename V::Lane>(floats);
}

using FloatImage = Image<const float>;

// What is left of a row.
struct FloatRow {
  const float* next;
  std::ptrdiff_t left;

  // The bytes from the last multiple of `boundary` to the next pixel.
  int offset(int boundary) const { return int(reinterpret_cast<std::uintptr_t>(next) % boundary); }
  float first() const { return firstLane(load<4>(next, 1)); }
  void skip(std::ptrdiff_t pixels) { next += pixels, left -= pixels; }
  // The first pixels as a row of their own.
  FloatRow cut(std::ptrdiff_t pixels) {
    const FloatRow first{next, pixels};
    skip(pixels);
    return first;
  }
};

template <SumOrder kOrder = "a", class A>
ZEP_INLINE bool takeOnce(FloatRow& row, A& sum) {
  using V = typename A::V;
  constexpr int kPixels = kOrder.terms() * V::kCount;
  if (row.left < kPixels) return false;
  const auto vector = [&](std::ptrdiff_t i) { return loadFloats<V>(row.next + i * V::kCount); };
  if constexpr (kOrder.terms() == 1)
    sum.add(vector(0));
  else
    sum.template add<kOrder>(vector);
  row.skip(kPixels);
  return true;
}
template <SumOrder kOrder = "a", class A>
ZEP_INLINE void take(auto&& row, A& sum) {
  while (takeOnce<kOrder>(row, sum))
    ;
}

template <class... A>
ZEP_INLINE bool dealOnce(FloatRow& row, A&... sums) {
  if (row.left < (A::V::kCount + ...)) return false;
  (takeOnce(row, sums), ...);
  return true;
}
template <class... A>
ZEP_INLINE void deal(auto&& row, A&... sums) {
  while (dealOnce(row, sums...))
    ;
}

template <class A>
ZEP_INLINE void part(FloatRow& row, A& sum, std::ptrdiff_t pixels) {
  if (pixels <= 0) return;
  sum.addPart(loadFloats<typename A::V>(row.next, int(pixels)), int(pixels));
  row.skip(pixels);
}

template <class A>
ZEP_INLINE void singles(FloatRow& row, A& sum, std::ptrdiff_t pixels) {
  while (pixels-- > 0) part(row, sum, 1);
}

template <class Lanes>
struct Sum {
  using V = Lanes;
  V value = 0;

  ZEP_INLINE void add(V x) { value += x; }
  template <SumOrder kOrder>
  ZEP_INLINE void add(const auto& vectors) {
    value = sumInOrder<kOrder>(vectors, value);
  }
  ZEP_INLINE void addPart(V x, int) { value += x; }
};
using FourDoubles = Sum<Vec<double, 4>>;

}  // namespace zep::ZEP_VARIANT
