/*
 * Computes the tables while compiling, as constinit demands, so code that runs early finds them
 * filled. Angles and powers are worked out as Number and narrowed last.
 */
#include "primitives/table.h"

namespace zep {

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

static constexpr Number powerOf2(int i, int n) { return precise::exponential(precise::kLogOf2 * i / n); }

constinit const Table<Power, 64> kPowers = tableOf<Power, 64>([](int i) -> Power {
  constexpr Number kUnit = std::uint64_t{1} << 52;
  const Number power = powerOf2(i, 64);
  // Cut, not rounded, so what is lacking is not negative. Entry 0 is exactly 1 and gets zeros
  // outright.
  const std::uint64_t fraction = i ? std::uint64_t((power - 1) * kUnit) : 0;
  return {i ? double(power / (1 + fraction / kUnit) - 1) : 0, fraction};
});

constinit const Table<double, 256> kPowers256 =
    tableOf<double, 256>([](int i) { return double(powerOf2(i, 256)); });
constinit const Table<double, 32> kPowers32 =
    tableOf<double, 32>([](int i) { return double(powerOf2(i, 32)); });

// Enough for the largest double: its exponent is 971, and 64 bits from 971 + 128 = 1099 on end in
// word 18.
constinit const Table<std::uint64_t, 20> kBitsOfTurn =
    tableOf<std::uint64_t, 20>([](int i) { return precise::kBitsOfTurn[i]; });

}  // namespace zep
