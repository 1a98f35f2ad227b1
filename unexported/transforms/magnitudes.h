// Magnitudes of complex numbers that stand as pairs. No export reaches them.
#pragma once

#include "core/floating_point.h"
#include "primitives/convert.h"
#include "transforms/dft_pairs.h"

namespace zep::ZEP_VARIANT {

// In doubles, where no square overflows or vanishes
template <class V>
auto magnitudeOf(V re, V im) {
  const auto x = convert<double>(re), y = convert<double>(im);
  return sqrt(x * x + y * y);
}

// The lower half of each of n numbers is its real part, the upper one its imaginary part.
template <class D, class F>
void mapMagnitudes(const s32* src, D* dst, s64 n, F f) {
  const DefaultFloatingPoint environment;
  mapRow<s32>(dst, n, [=](auto at) {
    const auto number = at(src);
    return f(magnitudeOf(number << 16 >> 16, number >> 16));
  });
}
inline void magnitudes(const s32* src, float* dst, s64 n) {
  mapMagnitudes(src, dst, n, [](auto x) { return narrow(x); });
}
// Divided by 2^scaleFactor: to the nearest, ties to even
inline void magnitudes(const s32* src, s16* dst, s64 n, int scaleFactor) {
  mapMagnitudes(src, dst, n, [factor = double(factorOf(scaleFactor))](auto x) {
    return roundTo<s16, Round::toNearest, NanBecomes::zero>(x * factor);
  });
}

inline void magnitudes(const float* src, float* dst, s64 n) {
  constexpr int W = 4;
  const DefaultFloatingPoint environment;
  const auto put = [](const float* from, float* to) {
    const auto z = dft::loadPairs<W>(from);
    store(to, narrow(magnitudeOf(z.re, z.im)));
  };
  s64 i = 0;
  for (; i + W <= n; i += W) put(src + 2 * i, dst + i);
  float rest[2 * W] = {}, ofRest[W];
  __builtin_memcpy(rest, src + 2 * i, 2 * sizeof(float) * (n - i));
  put(rest, ofRest);
  __builtin_memcpy(dst + i, ofRest, sizeof(float) * (n - i));
}

}  // namespace zep::ZEP_VARIANT
