// The loop of all vector functions.
//
// A kernel is plain arithmetic on one element, without branches, so that the compiler makes vectors of it:
//
//   Result<T> operator()(T x) const;          the value, and a mark where the formula does not hold
//   ZepStatus finish(T x, T& value) const;    does a marked element by itself
#pragma once

#include "core/floating_point.h"
#include "primitives/numbers.h"
#include "zep.h"

namespace zep::ZEP_VARIANT {

template <class T>
struct Result {
  T value;
  Pattern<T> mark;  // as wide as the value, which keeps both in vectors; join conditions with |, not ||
};

// Not inlined, so that no calculation moves out of the settings around it.
template <class Kernel, class T, class... S>
[[gnu::noinline]] ZepStatus mapElements(const Kernel& kernel, std::ptrdiff_t n, T* dst, const S*... src) {
  constexpr int kBlock = 32;
  ZepStatus status = zepStsNoErr;
  const auto mapBlock = [&](T * to, std::ptrdiff_t count, const S*... from) __attribute__((always_inline)) {
    T values[kBlock];
    Pattern<T> marks[kBlock], anyMark = 0;
    for (int i = 0; i < kBlock; ++i) {
      const Result<T> result = kernel(from[i]...);
      values[i] = result.value;
      marks[i] = result.mark;
      anyMark |= result.mark;
    }
    for (std::ptrdiff_t i = 0; anyMark && i < count; ++i)
      if (marks[i])
        if (const ZepStatus other = kernel.finish(from[i]..., values[i])) status = other;
    __builtin_memcpy(to, values, count * sizeof(T));
  };

  std::ptrdiff_t i = 0;
  for (; i + kBlock <= n; i += kBlock) mapBlock(dst + i, kBlock, src + i...);
  if (i == n) return status;
  struct Filled {  // the last elements, and others that no kernel marks
    T elements[kBlock];
    Filled(const T* from, std::ptrdiff_t count) {
      for (T& element : elements) element = T(0.75);
      __builtin_memcpy(elements, from, count * sizeof(T));
    }
  };
  mapBlock(dst + i, n - i, Filled(src + i, n - i).elements...);
  return status;
}

// The length counts before the pointers here.
template <class... T>
ZepStatus checkVectors(int n, const T*... vectors) {
  if (n <= 0) return zepStsSizeErr;
  return (vectors && ...) ? zepStsNoErr : zepStsNullPtrErr;
}

// dst = kernel(src), element by element; dst may be src. The status is that of the last element that has one.
template <class Kernel, class T, class... S>
ZepStatus mapVector(const Kernel& kernel, int n, T* dst, const S*... src) {
  if (const ZepStatus error = checkVectors(n, src..., dst)) return error;
  const PrivateFloatingPoint environment;
  return mapElements(kernel, n, dst, src...);
}

}  // namespace zep::ZEP_VARIANT
