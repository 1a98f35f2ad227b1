/*
 * Works out the tables while compiling, in the extended numbers of precise.h, and rounds to double
 * only at the end. As they are constinit, no code has to run before their first use.
 */
#include "core/math_tables.h"

#include "core/precise.h"

namespace zep {

using precise::Number;

template <class T, int N>
static consteval Table<T, N> tableOf(T (*row)(int)) {
  Table<T, N> table{};
  for (int i = 0; i < N; ++i) table.rows[i] = row(i);
  return table;
}

// What rounding to double loses, so that a pair of doubles holds more of x than one.
static constexpr double restOf(Number x) { return double(x - Number(double(x))); }

// Starts at 1 and only halves, which suffices for sines and cosines: 0.7 gives 0.5, 0.8 gives 1.
// Negative numbers are mirrored first, or the loop would not end.
static constexpr double nearestPowerOfTwo(Number x) {
  if (x == 0) return 0;
  if (x < 0) return -nearestPowerOfTwo(-x);
  double power = 1;
  while (power > x) power /= 2;
  return x < 1.5 * power ? power : 2 * power;
}

constinit const Table<SplitAngle, 64> kSplitAngles = tableOf<SplitAngle, 64>([](int i) -> SplitAngle {
  const Number sine = precise::sineOfTurn(i, 64), cosine = precise::cosineOfTurn(i, 64);
  const double power = nearestPowerOfTwo(cosine);
  return {double(cosine - power), double(sine), restOf(sine), power};
});

constinit const Table<FineAngle, 128> kFineAngles = tableOf<FineAngle, 128>([](int i) -> FineAngle {
  const Number sine = precise::sineOfTurn(i, 128), cosine = precise::cosineOfTurn(i, 128);
  return {double(cosine), double(sine), restOf(sine), restOf(cosine)};
});

// The product comes first, since i / n alone would be an integer division.
static constexpr Number powerOf2(int i, int n) { return precise::exponential(precise::kLogOf2 * i / n); }

constinit const Table<Power, 64> kPowers = tableOf<Power, 64>([](int i) -> Power {
  constexpr Number kUnit = std::uint64_t{1} << 52;
  const Number power = powerOf2(i, 64);
  // The conversion cuts off instead of rounding, so the fraction is never above the power and the
  // other field makes up the difference.
  const std::uint64_t fraction = i ? std::uint64_t((power - 1) * kUnit) : 0;
  return {i ? double(power / (1 + fraction / kUnit) - 1) : 0, fraction};
});

constinit const Table<double, 256> kPowers256 =
    tableOf<double, 256>([](int i) { return double(powerOf2(i, 256)); });
constinit const Table<double, 32> kPowers32 =
    tableOf<double, 32>([](int i) { return double(powerOf2(i, 32)); });

constinit const Table<double, 513> kLogarithms = tableOf<double, 513>([](int i) {
  const int reciprocal = 512 + i;
  // The switch after 724 keeps the argument between 725 / 1024 and 724 / 512, about 0.708 to
  // 1.414, so the logarithms stay near 0; both ends of the table stand for 1.
  return double(-precise::logarithm(Number(reciprocal) / (reciprocal <= 724 ? 512 : 1024)));
});

// A line between two neighbours lies above the curve: the lower ends halve its error.
constinit const Table<double, 2048> kPowers2048 =
    tableOf<double, 2048>([](int i) { return double(powerOf2(i, 2048)) * 0.9999999928394805; });

constinit const Table<std::uint64_t, 20> kBitsOfTurn =
    tableOf<std::uint64_t, 20>([](int i) { return precise::kBitsOfTurn[i]; });

}  // namespace zep
