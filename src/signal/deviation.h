// Mean and standard deviation of a signal, from the sums of its numbers and of their squares.
#pragma once

#include "simd/float_order.h"

namespace zep::ZEP_VARIANT {

template <class Lanes>
struct SumAndSquares {
  using V = Lanes;
  V value = 0, squares = 0;

  ZEP_INLINE void add(V x) {
    value += x;
    squares += x * x;
  }
  ZEP_INLINE void addPart(V x, int) { add(x); }
};

struct Sample {
  double mean, deviation;
};

inline Sample describeSample(double n, double total, double squares) {
  const double spread = squares * n - total * total;  // a little below 0 at the worst
  return {total / n, __builtin_sqrt((spread > 0 ? spread : 0) / ((n - 1) * n))};
}

}  // namespace zep::ZEP_VARIANT
