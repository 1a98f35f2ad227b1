// The frame of all vector functions. A kernel is a formula for vectors, and a finish() for the few elements
// that the formula does not hold for.
#pragma once

#include "core/floating_point.h"
#include "simd/images.h"

namespace zep::ZEP_VARIANT {

template <class V>
struct Result {
  V values;
  typename V::M areRight;
};

// The status of the last element that has one; the elements may come in any order.
struct LastStatus {
  std::ptrdiff_t element = -1;
  ZepStatus status = zepStsNoErr;

  void add(std::ptrdiff_t newElement, ZepStatus newStatus) {
    if (newStatus != zepStsNoErr && newElement >= element) *this = {newElement, newStatus};
  }
};

template <class V>
struct InMemory {
  typename V::Lane lanes[V::kCount];
  explicit InMemory(V v) { store(lanes, v); }
};

// `first` is the number of the element in the first lane.
template <class K, class V, class... S>
[[gnu::noinline]] V finishLanes(const K& kernel, Result<V> result, std::ptrdiff_t first, LastStatus& last,
                                const InMemory<S>&... sources) {
  InMemory<V> values(result.values);
  for (u64 wrong = laneBits(~result.areRight); wrong; wrong &= wrong - 1) {
    const int i = __builtin_ctzll(wrong);
    last.add(first + i, kernel.finish(sources.lanes[i]..., values.lanes[i]));
  }
  return load<V::kCount>(values.lanes);
}

inline ZepStatus checkElements(int len, const auto*... arrays) {
  if (len < 1) return zepStsSizeErr;
  return (arrays && ...) ? zepStsNoErr : zepStsNullPtrErr;
}

// dst[i] = kernel(src[i]...); dst may be one of the sources. A kernel without a finish() returns the values
// alone.
template <class K, class T, class... S>
ZepStatus mapElements(K kernel, T* dst, int len, const S*... src) {
  if (const ZepStatus error = checkElements(len, src..., dst)) return error;
  // With one source, the loops are handed a reference to this and a pointer: two registers. Anything more
  // goes over memory, which takes as long as a short vector.
  struct {
    const K kernel;
    LastStatus last;
  } call{kernel, {}};
  const auto onVectors = [&call](std::ptrdiff_t first, auto... x) {
    const auto result = call.kernel(x...);
    if constexpr (requires { result.areRight; })
      return all(result.areRight)
                 ? result.values
                 : finishLanes(call.kernel, result, first, call.last, InMemory<decltype(x)>(x)...);
    else
      return result;
  };
  {
    const DefaultFloatingPoint environment;
    constexpr T kHarmless = 0.75;
    mapRows<S...>(
        {len, 1},
        [=](std::ptrdiff_t) { return [=](auto at) { return onVectors(at.i, at(src, kHarmless)...); }; },
        Image<T>{dst, 0}, passOver({len, 1}, Image<T>{dst, 0}, Image<const S>{src, 0}...).how);
  }
  forgetExceptions();
  return call.last.status;
}

}  // namespace zep::ZEP_VARIANT
