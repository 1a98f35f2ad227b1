// Numbers to test with.
#pragma once

#include <cstdint>
#include <cstring>
#include <limits>
#include <random>
#include <type_traits>

// The same sequence in every run.
class Numbers {
 public:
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
  std::mt19937 generator{7};
};

// Equal to the bit, or both not a number.
template <class T>
bool same(T a, T b) {
  return std::memcmp(&a, &b, sizeof(T)) == 0 || (a != a && b != b);
}

// a * b + c, rounded once, on a processor that can: not every C library has it right.
[[gnu::target("fma")]] inline double fused(double a, double b, double c) { return __builtin_fma(a, b, c); }
