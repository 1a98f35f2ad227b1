// Sums of float signals in variants 3 to 5.
#pragma once

#include "simd/float_order.h"

namespace zep::ZEP_VARIANT {

using FourDoubles = Sum<Vec<double, 4>>;

inline std::ptrdiff_t floatsToBoundary(const FloatRow& row) {
  return row.offset(32) ? (32 - row.offset(32)) / 4 : 0;
}

// Sixteen at a time: four vectors, each with a sum of its own.
inline void addSixteens(FloatRow& row, FourDoubles& sums) {
  FourDoubles b, c, d;
  while (deal(row, sums, b, c, d))
    ;
  sums.value = (sums.value + b.value) + (c.value + d.value);
}

// In doubles.
inline double sumAccurately(FloatRow row) {
  const bool isAligned = row.offset(4) == 0;
  const std::ptrdiff_t head = isAligned ? floatsToBoundary(row) : 0;
  if constexpr (kVariant == 5) {
    FourDoubles sums;
    const auto addAll = [&](FloatRow part) {
      while (take<1>(part, sums))
        ;
      zep::ZEP_VARIANT::part(part, sums, part.left);
    };
    if (row.left >= 16) {
      addAll({row.next, head});
      row.skip(head);
      addSixteens(row, sums);
    }
    addAll(row);
    return sum(sums.value);
  } else {
    double total = 0;
    const auto addSingles = [&](std::ptrdiff_t n) {
      for (; n > 0; --n, row.skip(1)) total += row.first();
    };
    const bool isLong = isAligned && row.left >= head + 16;
    if (isLong) {
      addSingles(head);
      FourDoubles sums{load<4>(&total, 1)};
      addSixteens(row, sums);
      total = sum(sums.value);
    }
    if (row.left >= 4 && (isLong || kVariant == 4)) {
      FourDoubles sums{load<4>(&total, 1)};
      while (take<1>(row, sums))
        ;
      total = sum(sums.value);
    }
    addSingles(row.left);
    return total;
  }
}

// In floats, of which no more than 256 are added before the sums go on as doubles.
inline double sumFast(FloatRow row) {
  using EightFloats = Sum<Vec<float, 8>>;
  constexpr std::ptrdiff_t kBlock = 8192;
  if (row.offset(4) != 0) return sumAccurately(row);

  Sum<Vec<float, 4>> head;
  singles(row, head, smallest(floatsToBoundary(row), row.left));
  Vec<double, 4> total = widen(head.value);
  const auto addToTotal = [&](Vec<float, 8> sums) { total += widen(lower(sums)) + widen(upper(sums)); };
  while (row.left >= kBlock) {
    EightFloats a, b, c, d;
    for (int i = 0; i < 256; ++i) deal(row, a, b, c, d);
    addToTotal((a.value + c.value) + (b.value + d.value));
  }

  EightFloats a, b, c, d;
  while (deal(row, a, b, c, d))
    ;
  a.value += c.value;
  b.value += d.value;
  deal(row, a, b);
  a.value += b.value;
  for (int count = 8; count > 0; count /= 2) part(row, a, row.left & count);
  addToTotal(a.value);
  double lanes[4];
  store(lanes, total);
  return (lanes[0] + lanes[1]) + (lanes[2] + lanes[3]);
}

}  // namespace zep::ZEP_VARIANT
