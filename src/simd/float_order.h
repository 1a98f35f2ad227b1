// The order in which floats are added.
//
// Sums of floats round, so their order shows in the last bits of a result, and every variant has an order of
// its own. All of them walk along a row and hand its pixels to accumulators in a few ways:
//
//   take<2>(row, a)      two neighbouring vectors, joined before a takes them
//   deal(row, a, b, c)   one vector to each accumulator in turn
//   part(row, a, 3)      three pixels to the first lanes of a; the other lanes gain nothing
//   singles(row, a, 3)   three pixels, one after the other, to the first lane of a
//
// take and deal say whether there were enough pixels: `while (take<2>(row, a));` goes on while there are.
#pragma once

#include "simd/images.h"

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

// What is left of a row.
struct FloatRow {
  const float* next;
  std::ptrdiff_t left;

  // The bytes from the last multiple of `boundary` to the next pixel.
  int offset(int boundary) const { return int(reinterpret_cast<std::uintptr_t>(next) % boundary); }
  float first() const { return firstLane(load<4>(next, 1)); }
  void skip(std::ptrdiff_t pixels) { next += pixels, left -= pixels; }
};

template <int kJoined, class A>
ZEP_INLINE bool take(FloatRow& row, A& sum) {
  using V = typename A::V;
  constexpr int kN = V::kCount;
  if (row.left < kJoined * kN) return false;
  const auto next = [&](int i) { return loadFloats<V>(row.next + i * kN); };
  if constexpr (kJoined == 1)
    sum.add(next(0));
  else if constexpr (kJoined == 2)
    sum.add(next(0), next(1));
  else
    sum.add(next(0) + next(1), next(2) + next(3));
  row.skip(kJoined * kN);
  return true;
}

template <class... A>
ZEP_INLINE bool deal(FloatRow& row, A&... sums) {
  if (row.left < (A::V::kCount + ...)) return false;
  (take<1>(row, sums), ...);
  return true;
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
  ZEP_INLINE void add(V x, V y) { value += x + y; }
  ZEP_INLINE void addPart(V x, int) { value += x; }
};

}  // namespace zep::ZEP_VARIANT
