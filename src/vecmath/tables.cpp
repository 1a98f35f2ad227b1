/*
 * Calculates the lookup tables at compile time: constinit admits no start-up code, so other static
 * initializers may read them. Values are worked out in Number and only then rounded to float or
 * double. Where that loses too much, a second field keeps the rest.
 */
#include "vecmath/tables.h"

#include <bit>

#include "primitives/table.h"

namespace zep {

// ---- Steps of a turn

// By distance for doubles, by ratio for floats.
template <class T>
static constexpr Number powerOfTwoNear(Number x) {
  if (x == 0) return 0;
  if (x < 0) return -powerOfTwoNear<T>(-x);
  // Starts at 1 and only halves, so x must lie within -1 and 1, as a cosine does.
  Number power = 1;
  while (power > x) power /= 2;
  // An eighth of a turn has the slope sqrt(1/2), right on the limit for floats: the tiny margin
  // takes it up to 1 however its last digit fell. A double gets 0.5, as 0.707 < 0.75.
  const bool isNearerToNext =
      sizeof(T) == 4 ? x * x >= 2 * power * power * (1 - Number(1e-30)) : x >= 1.5 * power;
  return isNearerToNext ? 2 * power : power;
}

// What a double lacks, in 24 bits.
static constexpr double shortRestOf(Number x, bool rounded) {
  constexpr std::uint64_t kLowBits = (std::uint64_t{1} << 29) - 1;
  const double rest = restOf(x);
  return rounded ? double(float(rest))
                 : std::bit_cast<double>(std::bit_cast<std::uint64_t>(rest) & ~kLowBits);
}

template <class T, int N>
static consteval Table<TurnStep<T>, N> turn() {
  return tableOf<TurnStep<T>, N>([](int i) -> TurnStep<T> {
    const Number value = precise::sineOfTurn(i, N), slope = precise::cosineOfTurn(i, N);
    const Number power = powerOfTwoNear<T>(slope);
    const T rest = sizeof(T) == 4 ? T(value - Number(T(value))) : T(shortRestOf(value, N == 64));
    return {T(slope - power), T(power), T(value), rest};
  });
}
constinit const Table<TurnStep<float>, 256> kTurn256 = turn<float, 256>();
constinit const Table<TurnStep<double>, 512> kTurn512 = turn<double, 512>();
constinit const Table<TurnStep<double>, 64> kTurn64 = turn<double, 64>();

// ---- Powers

constinit const Table<double, 513> kLogarithms = tableOf<double, 513>([](int i) {
  const int r = 512 + i;
  // Changing the numerator near 1024 / sqrt(2) keeps the logarithms within about 0.347 of 0, and
  // exactly 0 at both ends.
  return double(-precise::logarithm(Number(r) / (r <= 724 ? 512 : 1024)));
});

constinit const Table<double, 2048> kPowers2048 = [] {
  constexpr double kScale = 0x1.ffffffc27dd9ep-1;
  const Number step = precise::exponential(precise::kLogOf2 / 2048);
  Table<double, 2048> powers{};
  Number power = 1;
  for (double& row : powers.rows) {
    row = double(power) * kScale;
    power *= step;
  }
  return powers;
}();

constinit const Table<ShortLogarithm, 65> kShortLogarithms = tableOf<ShortLogarithm, 65>([](int i) {
  // Rounded to the nearest: i = 1 gives 504, then 252, for 252.06.
  const int r = (2 * 16384 / (64 + i) + 1) / 2;  // in 1/256
  // The cast cuts, so low is never negative: ln(2) * 16384 = 11356.5 leaves high = 11356 / 16384.
  const Number log = -precise::logarithm(Number(r) / 256), high = Number(int(log * 16384)) / 16384;
  return ShortLogarithm{float(high), float(log - high), float(r) / 256};
});

// ---- Cube roots

static constexpr Number toThirds(Number x, int power) {
  Number root = 1.3;
  for (int i = 0; i < 12; ++i) root = (2 * root + x / (root * root)) / 3;
  return power == 1 ? root : power == 2 ? root * root : 1 / root;
}

static consteval CubeRoots cubeRoots(int power) {
  CubeRoots roots{};
  for (int i = 0; i < 96; ++i) {
    const Number root = toThirds(Number(1 << i / 32) * (65 + 2 * (i % 32)) / 64, power);
    float high = float(root);
    // One less in the bits is the next smaller float, so low is not negative except for squares.
    if (power != 2 && high > root) high = std::bit_cast<float>(std::bit_cast<std::uint32_t>(high) - 1);
    roots.middles.rows[i] = {high, float(root - high)};
  }
  for (int i = 0; i <= 16; ++i) roots.sixteenths.rows[i] = float(toThirds(Number(32) / (16 + i), power));
  // Squares keep plain roots here: 4 gives 1.587, not 2.52.
  for (int i = 0; i < 3; ++i) roots.octaves.rows[i] = float(toThirds(1 << i, power == 2 ? 1 : power));
  return roots;
}
constinit const CubeRoots kCubeRoots = cubeRoots(1);
constinit const CubeRoots kReciprocalCubeRoots = cubeRoots(-1);
constinit const CubeRoots kSquaredCubeRoots = cubeRoots(2);

}  // namespace zep
