// Arithmetic for the compiler: pi, and the elementary functions in 113 bits, for tables that follow from
// their definitions.
#pragma once

#include <array>
#include <cstdint>

namespace zep::precise {

using Number = __float128;

// ---- pi, in numbers of 64-bit words, the first of which stands before the point

struct Long {
  static constexpr int kWords = 24;
  std::uint64_t words[kWords]{};

  constexpr Long dividedBy(std::uint64_t divisor) const {
    Long result;
    unsigned __int128 rest = 0;
    for (int i = 0; i < kWords; ++i) {
      rest = rest << 64 | words[i];
      result.words[i] = std::uint64_t(rest / divisor);
      rest %= divisor;
    }
    return result;
  }
  constexpr Long minus(const Long& other) const { return combined(other, true); }
  constexpr Long plus(const Long& other) const { return combined(other, false); }
  constexpr bool isNegative() const { return words[0] >> 63; }
  constexpr bool isZero() const {
    for (std::uint64_t word : words)
      if (word) return false;
    return true;
  }

 private:
  constexpr Long combined(const Long& other, bool subtract) const {
    Long result;
    unsigned __int128 carry = subtract;
    for (int i = kWords; i--;) {
      carry += words[i];
      carry += subtract ? ~other.words[i] : other.words[i];
      result.words[i] = std::uint64_t(carry);
      carry >>= 64;
    }
    return result;
  }
};

// times * atan(1 / n)
constexpr Long arcTangent(std::uint64_t n, std::uint64_t times) {
  Long power, sum;
  power.words[0] = times;
  power = power.dividedBy(n);
  for (std::uint64_t k = 1; !power.isZero(); k += 2, power = power.dividedBy(n * n))
    sum = k % 4 == 1 ? sum.plus(power.dividedBy(k)) : sum.minus(power.dividedBy(k));
  return sum;
}
inline constexpr Long kTwoPi = arcTangent(5, 32).minus(arcTangent(239, 8));  // Machin's formula

// The bits of 1 / (2 pi) behind the point, by long division: enough for every double.
inline constexpr auto kBitsOfTurn = [] {
  std::array<std::uint64_t, 20> bits{};
  Long rest;
  rest.words[0] = 1;
  for (int i = 0; i < 64 * int(bits.size()); ++i) {
    rest = rest.plus(rest);
    if (const Long next = rest.minus(kTwoPi); !next.isNegative()) {
      rest = next;
      bits[i / 64] |= std::uint64_t{1} << (63 - i % 64);
    }
  }
  return bits;
}();

constexpr Number powerOfTwo(int exponent) {
  Number power = 1;
  for (; exponent < 0; ++exponent) power /= 2;
  for (; exponent > 0; --exponent) power *= 2;
  return power;
}
inline constexpr Number kPi =
    (kTwoPi.words[0] + kTwoPi.words[1] * powerOfTwo(-64)) / 2 + kTwoPi.words[2] * powerOfTwo(-129);

// ---- Functions, by their series

constexpr Number sine(Number x) {
  Number term = x, sum = x;
  for (int k = 2; k < 50; k += 2) sum += term *= -x * x / (k * (k + 1));
  return sum;
}
constexpr Number cosine(Number x) {
  Number term = 1, sum = 1;
  for (int k = 1; k < 50; k += 2) sum += term *= -x * x / (k * (k + 1));
  return sum;
}
constexpr Number exponential(Number x) {
  Number term = 1, sum = 1;
  for (int k = 1; k < 40; ++k) sum += term *= x / k;
  return sum;
}
constexpr Number logarithm(Number x) {  // for x near 1
  const Number ratio = (x - 1) / (x + 1);
  Number power = ratio, sum = 0;
  for (int k = 1; k < 120; k += 2, power *= ratio * ratio) sum += power / k;
  return 2 * sum;
}
inline constexpr Number kLogOf2 = logarithm(2);

// sin(2 pi step / steps) and cos, exact where they are 0 or 1; steps is a power of two.
constexpr Number sineOfTurn(int step, int steps) {
  step &= steps - 1;
  if (step >= steps / 2) return 0 - sineOfTurn(step - steps / 2, steps);
  if (step > steps / 4) step = steps / 2 - step;
  return 8 * step <= steps ? sine(2 * kPi * step / steps) : cosine(2 * kPi * (steps / 4 - step) / steps);
}
constexpr Number cosineOfTurn(int step, int steps) { return sineOfTurn(step + steps / 4, steps); }

}  // namespace zep::precise
