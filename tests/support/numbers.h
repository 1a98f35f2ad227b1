// Numbers to test with.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <random>
#include <type_traits>

// For tests that compare hashes. All others work with any numbers: ZEP_SEED gives them another sequence.
inline constexpr std::uint32_t kSameInEveryRun = 7;

class Numbers {
 public:
  explicit Numbers(std::uint32_t seed = wantedSeed()) : generator(seed) {}

  // Of all sizes, with the extremes and the special ones among them.
  template <class T>
  T any() {
    using Limits = std::numeric_limits<T>;
    const T special[] = {0, 1, Limits::lowest(), Limits::max(), T(-1), Limits::infinity()};
    if (const std::uint32_t x = generator(); x % 16 == 0)
      return special[x / 16 % (std::is_integral_v<T> ? 5 : 6)];
    if constexpr (std::is_floating_point_v<T>)
      return T(std::int32_t(generator())) * T(1.0 / (std::uint64_t{1} << generator() % 48));
    else
      return T((std::uint64_t{generator()} << 32 | generator()) >> generator() % (8 * sizeof(T)));
  }
  int below(int n) { return int(generator() % n); }

 private:
  static std::uint32_t wantedSeed() {
    const char* const seed = std::getenv("ZEP_SEED");
    return seed ? std::uint32_t(std::atoi(seed)) : kSameInEveryRun;
  }
  std::mt19937 generator;
};

// Equal to the bit, or both not a number.
template <class T>
bool same(T a, T b) {
  return std::memcmp(&a, &b, sizeof(T)) == 0 || (a != a && b != b);
}

// a * b + c, rounded once, on a processor that can: not every C library has it right.
[[gnu::target("fma")]] inline double fused(double a, double b, double c) { return __builtin_fma(a, b, c); }
