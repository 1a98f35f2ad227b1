// Sums of float signals.
#pragma once

#include "simd/float_order.h"

namespace zep::ZEP_VARIANT {

// How many floats stand before the next whole vector in memory.
inline std::ptrdiff_t floatsToBoundary(const FloatRow& row) {
  constexpr int kFloats = kVariant < 3 ? 4 : 8;
  return (kFloats - row.offset(4 * kFloats) / 4) % kFloats;
}

// Sixteen at a time: four vectors, each with a sum of its own.
inline void addSixteens(FloatRow& row, FourDoubles& sums) {
  FourDoubles b, c, d;
  deal(row, sums, b, c, d);
  sums.value = (sums.value + b.value) + (c.value + d.value);
}

// In doubles.
inline double sumAccurately(FloatRow row) {
  const bool isAligned = row.offset(4) == 0;
  const std::ptrdiff_t head = isAligned ? floatsToBoundary(row) : 0;
  if constexpr (kVariant < 3) {
    FourDoubles sums, others;
    singles(row, sums, row.offset(8) / 4);
    deal(row, sums, others);
    sums.value += others.value;
    takeOnce(row, sums);
    part(row, sums, row.left & 2);
    part(row, sums, row.left);
    return sum(sums.value);
  } else if constexpr (kVariant == 5) {
    FourDoubles sums;
    const auto addAll = [&](FloatRow some) {
      take(some, sums);
      part(some, sums, some.left);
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
      take(row, sums);
      total = sum(sums.value);
    }
    addSingles(row.left);
    return total;
  }
}

// Adds what stands at even places to the first number and the rest to the second: in floats, of which no more
// than 2048 are added before the sums go on as doubles.
inline void addInFourLanes(FloatRow row, Sum<Vec<double, 2>>& total) {
  using FourFloats = Sum<Vec<float, 4>>;
  constexpr std::ptrdiff_t kBlock = 32768;
  while (row.left > 0) {
    FloatRow block = row.cut(smallest(row.left, kBlock));
    FourFloats a, b, c, d;
    deal(block, a, b, c, d);
    a.value = (a.value + c.value) + (b.value + d.value);
    take(block, a);
    part(block, a, block.left & 2);
    part(block, a, block.left);
    const auto otherHalf = shuffle(a.value, a.value, [](int i) { return i ^ 2; });
    total.value += lower(widen(a.value + otherHalf));
  }
}

// For variants 0 to 2.
inline double sumFastInFourLanes(FloatRow row) {
  Sum<Vec<double, 2>> total;
  singles(row, total, smallest(floatsToBoundary(row), row.left));
  addInFourLanes(row, total);
  return sum(total.value);
}

// The same with no more than 256 floats, from variant 3 on.
inline double sumFastInEightLanes(FloatRow row) {
  using EightFloats = Sum<Vec<float, 8>>;
  constexpr std::ptrdiff_t kBlock = 8192;
  if (row.offset(4) != 0) return sumAccurately(row);

  Sum<Vec<float, 4>> head;
  singles(row, head, smallest(floatsToBoundary(row), row.left));
  Vec<double, 4> total = widen(head.value);
  const auto addToTotal = [&](Vec<float, 8> sums) { total += widen(lower(sums)) + widen(upper(sums)); };
  while (row.left >= kBlock) {
    EightFloats a, b, c, d;
    deal(row.cut(kBlock), a, b, c, d);
    addToTotal((a.value + c.value) + (b.value + d.value));
  }

  EightFloats a, b, c, d;
  deal(row, a, b, c, d);
  a.value += c.value;
  b.value += d.value;
  dealOnce(row, a, b);
  a.value += b.value;
  for (int count = 8; count > 0; count /= 2) part(row, a, row.left & count);
  addToTotal(a.value);
  double lanes[4];
  store(lanes, total);
  return (lanes[0] + lanes[1]) + (lanes[2] + lanes[3]);
}

inline double sumFast(FloatRow row) {
  return kVariant < 3 ? sumFastInFourLanes(row) : sumFastInEightLanes(row);
}

}  // namespace zep::ZEP_VARIANT
