// Sums, means and deviations that no export reaches: of complex numbers, doubles and 16-bit integers, and a
// deviation in floats. Where they round, the order of additions is fixed.
#pragma once

#include "signal/deviation.h"
#include "signal/sum.h"

namespace zep::ZEP_VARIANT {

inline Vec<double, 2> swapped(Vec<double, 2> v) {
  return shuffle(v, v, [](int i) { return 1 - i; });
}

// ---- Complex floats, as rows of twice as many: the sums of the real and of the imaginary parts

inline Vec<double, 2> sumComplexAccurately(FloatRow row) {
  Sum<Vec<double, 8>> eight;
  take(row, eight);
  FourDoubles four{lower(eight.value) + upper(eight.value)};
  takeOnce(row, four);
  part(row, four, row.left);
  return lower(four.value) + upper(four.value);
}

inline Vec<double, 2> sumComplexFast(FloatRow row) {
  const std::ptrdiff_t head = smallest((4 - row.offset(16) / 4) % 4, row.left);
  Sum<Vec<double, 2>> sums;
  for (std::ptrdiff_t i = 0; i < head; ++i) {
    part(row, sums, 1);
    sums.value = swapped(sums.value);
  }
  addInFourLanes(row, sums);
  return head % 2 ? swapped(sums.value) : sums.value;
}

// ---- Doubles

// What is left of a row.
struct DoubleRow {
  const double* next;
  std::ptrdiff_t left;

  bool isOdd() const { return reinterpret_cast<std::uintptr_t>(next) % 16 == 8; }

  template <int N>
  Vec<double, N> take(std::ptrdiff_t count = N) {
    const auto numbers = load<N>(next, int(count));
    next += count, left -= count;
    return numbers;
  }
};

inline double sumDoubles(DoubleRow row) {
  Vec<double, 8> eight = row.take<8>(row.isOdd());
  while (row.left >= 8) eight += row.take<8>();
  const auto first = lower(eight), second = upper(eight);
  Vec<double, 2> two = (lower(first) + upper(first)) + (lower(second) + upper(second));
  while (row.left > 0) two += row.take<2>(smallest(row.left, 2));
  return sum(two);
}

// The sums of the real and of the imaginary parts, which the row holds in turn.
inline Vec<double, 2> sumComplexDoubles(DoubleRow row) {
  const bool isOdd = row.isOdd();  // then the numbers lie across the boundaries of the vectors
  Vec<double, 2> two = swapped(row.take<2>(isOdd));
  Vec<double, 8> eight = 0;
  while (row.left >= 8) eight += row.take<8>();
  const auto four = lower(eight) + upper(eight);
  two += lower(four) + upper(four);
  while (row.left > 0) two += row.take<2>(smallest(row.left, 2));
  return isOdd ? swapped(two) : two;
}

inline Sample describeDoubles(DoubleRow row) {
  using Pair = SumAndSquares<Vec<double, 2>>;
  const double n = double(row.left);
  Pair first, second;
  first.add(row.take<2>(row.isOdd()));
  while (row.left >= 8) {
    const auto add = [&](Vec<double, 2>& squares) {
      const auto a = row.take<2>(), b = row.take<2>();
      first.value += a;
      second.value += b;
      squares += a * a + b * b;
    };
    add(first.squares);
    add(second.squares);
  }
  while (row.left > 0) first.add(row.take<2>(smallest(row.left, 2)));
  return describeSample(n, sum(first.value + second.value), sum(first.squares + second.squares));
}

// ---- Floats, of which no more than 256 are added before the sums go on as doubles

inline Sample describeFast(FloatRow row) {
  const double n = double(row.left);
  constexpr std::ptrdiff_t kBlock = 1024;
  SumAndSquares<Vec<double, 2>> total;
  singles(row, total, row.offset(4) ? row.left : smallest((4 - row.offset(16) / 4) % 4, row.left));
  while (row.left > 0) {
    FloatRow block = row.cut(smallest(row.left, kBlock));
    SumAndSquares<Vec<float, 4>> a, b;
    deal(block, a, b);
    for (int count = 4; count > 0; count /= 2) part(block, a, block.left & count);
    const auto neighbours = [](Vec<float, 4> v) {
      float x[4];
      store(x, v);
      return double((x[0] + x[1]) + (x[2] + x[3]));
    };
    const auto sums = [&](Vec<float, 4> ofA, Vec<float, 4> ofB) {
      const double both[] = {neighbours(ofA), neighbours(ofB)};
      return load<2>(both);
    };
    total.value += sums(a.value, b.value);
    total.squares += sums(a.squares, b.squares);
  }
  return describeSample(n, sum(total.value), sum(total.squares));
}

// ---- Integers, exactly

struct ExactSums {
  s64 value = 0, squares = 0;
};

// Of every `stride`-th number; the parts of complex numbers are two apart.
inline ExactSums sumIntegers(const s16* row, std::ptrdiff_t n, std::ptrdiff_t stride = 1) {
  ExactSums sums;
  for (std::ptrdiff_t i = 0; i < n; ++i) {
    const int number = Element{i * stride}(row);
    sums.value += number;
    sums.squares += number * number;
  }
  return sums;
}

inline Sample describeIntegers(const s16* row, std::ptrdiff_t n) {
  const ExactSums sums = sumIntegers(row, n);
  return describeSample(double(n), double(sums.value), double(sums.squares));
}

// x / 2^scaleFactor, rounded as the caller's thread does it and saturated; INT_MIN for NaN.
inline s32 scaledInteger(double x, int scaleFactor) {
  const Vec<double, 4> scaled = __builtin_ldexp(x, scaleFactor < -2000 ? 2000 : -scaleFactor);
  return firstLane(round(min(Vec<double, 4>(INT32_MAX), scaled)));
}

}  // namespace zep::ZEP_VARIANT
