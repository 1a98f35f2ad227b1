// How tables come from their definitions: the compiler calculates them in 113 bits.
#pragma once

#include "primitives/math_tables.h"
#include "primitives/precise.h"

namespace zep {

using precise::Number;

template <class T, int N>
consteval Table<T, N> tableOf(T (*row)(int)) {
  Table<T, N> table{};
  for (int i = 0; i < N; ++i) table.rows[i] = row(i);
  return table;
}

constexpr double restOf(Number x) { return double(x - Number(double(x))); }

}  // namespace zep
