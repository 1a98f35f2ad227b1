// Constants for interleaved channels, which no export has.
#pragma once

#include "simd/rows.h"

namespace zep::ZEP_VARIANT {

// A row of K numbers over and over, such as one constant for each of the interleaved channels. cycle(at) is
// what stands at `at`, as at(row) is for a row in memory.
template <class T, int K>
struct Cycle {
  T row[K + 64 / sizeof(T)];  // whole vectors from every one of the numbers on
  explicit Cycle(const T* numbers) {
    __builtin_memcpy(row, numbers, K * sizeof(T));
    for (int i = K; i < int(sizeof(row) / sizeof(T)); ++i) row[i] = row[i - K];
  }
  template <class At>
  ZEP_INLINE auto operator()(At at) const {
    return load<At::kCount>(row + std::size_t(at.i) % K);
  }
};

}  // namespace zep::ZEP_VARIANT
