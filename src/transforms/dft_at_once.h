// Short even lengths in one go. Passes would wait there for each other's results on their way through memory.
#pragma once

#include "transforms/dft_plan.h"

namespace zep::ZEP_VARIANT::dft {

// The points are up to 15 rows of R. One vector has room for the spectrum of a column.
constexpr int lanesAtOnce(int rows) { return rows < 8 ? 4 : 8; }
using RadicesAtOnce = std::integer_sequence<int, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 24>;

// R, or 0 where passes are faster. `passes` is their estimate; the numbers bring measured times of both to
// its scale.
template <class T>
int radixAtOnce(int length, s64 passes) {
  int best = 0;
  s64 least = passes + 4 * length + 160;  // the way to the spectrum, and waiting for what is stored
  const auto look = [&](int radix) {
    const int rows = length / radix, registers = (lanesAtOnce(rows) + kLanes<T> - 1) / kLanes<T>;
    const s64 time = (length + 8 * radix + 2) * (2 + 3 * registers) * (kVariant < 3 ? 4 : 3) / 3;
    if (length % radix == 0 && rows >= 3 && rows <= 15 && time < least) best = radix, least = time;
  };
  [&]<int... R>(std::integer_sequence<int, R...>) { (look(R), ...); }
  (RadicesAtOnce{});
  return best;
}

template <class T>
T* addFactorsAtOnce(Tables<T>& tables, int length, int radix, double scale) {
  const int rows = length / radix, lanes = lanesAtOnce(rows);
  T *const factors = tables.add(2 * lanes * (rows / 2 + radix)), *to = factors;
  for (int j = 1; j <= rows / 2; ++j) putFactors(to, lanes, 0, j, rows);
  for (int s = 0; s < radix; ++s) putFactors(to, lanes, 0, s, length, scale);
  return factors;
}

// A number in every lane, straight from memory: of V(a) + V(b) the compiler makes V(a + b), which takes
// shuffles.
template <int W, class T>
ZEP_INLINE Vec<T, W> spread(const T* from) {
  using V = Vec<T, W>;
  if constexpr (!V::kWhole)
    return {spread<W / 2>(from), spread<W / 2>(from)};
  else if constexpr (V::kBytes != 32)
    return V(*from);
  else if constexpr (sizeof(T) == 4)
    return V(_mm256_broadcast_ss(from));
  else
    return V(_mm256_broadcast_sd(from));
}

// The spectra of the columns are added up row by row, and a butterfly joins them. All is read before the
// first result is stored.
template <class T, int W, int R>
[[gnu::flatten]] void transformAtOnce(const T* src, T* dst, int rows, const T* factors) {
  using V = Vec<T, W>;
  alignas(64) T spectra[2 * W * R];
  for (int s = 0; s < R; s += 2) {  // two columns share the factors
    V re0 = src[s], re1 = src[s + 1], im0 = T(0), im1 = T(0);
    const T *a = src + s + R, *b = src + s + R * (rows - 1), *w = factors;
    for (; a < b; a += R, b -= R, w += 2 * W) {  // rows j and -j have conjugate factors
      const V cosine = load<W>(w), sine = load<W>(w + W);
      const V a0 = spread<W>(a), a1 = spread<W>(a + 1), b0 = spread<W>(b), b1 = spread<W>(b + 1);
      re0 = multiplyAdd(a0 + b0, cosine, re0), im0 = multiplyAdd(a0 - b0, sine, im0);
      re1 = multiplyAdd(a1 + b1, cosine, re1), im1 = multiplyAdd(a1 - b1, sine, im1);
    }
    if (a == b) re0 = multiplyAdd(V(a[0]), load<W>(w), re0), re1 = multiplyAdd(V(a[1]), load<W>(w), re1);
    w = factors + 2 * W * (rows / 2 + s);
    const auto put = [&](int s, Z<V> z) {
      store(spectra + 2 * W * s, z.re), store(spectra + 2 * W * s + W, z.im);
    };
    put(s, turn(Z<V>{re0, im0}, factor<W>(w, 1))), put(s + 1, turn(Z<V>{re1, im1}, factor<W>(w, 2)));
  }
  butterfly<R, V>([&](int s) { return factor<W>(spectra, s + 1); },
                  [&](int k, Z<V> z) {
                    if (2 * k < R)
                      storePairs(dst + 2 * k * rows, z);
                    else  // the conjugates of the mirrored points
                      storePairsBackwards(dst + 2 * ((R - k) * rows - W + 1), Z<V>{z.re, -z.im});
                  });
  dst[1] = dst[R * rows + 1] = 0;
}

template <class T>
void transformAtOnce(const T* src, T* dst, int length, int radix, const T* factors) {
  const auto with = [&]<int R>(Constant<R>) {
    const int rows = length / R;
    if (radix == R) (rows < 8 ? transformAtOnce<T, 4, R> : transformAtOnce<T, 8, R>)(src, dst, rows, factors);
    return radix == R;
  };
  [&]<int... R>(std::integer_sequence<int, R...>) { (with(Constant<R>{}) || ...); }
  (RadicesAtOnce{});
}

}  // namespace zep::ZEP_VARIANT::dft
