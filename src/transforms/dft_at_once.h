// Short even lengths in one go. Passes would wait there for each other's results on their way through memory.
#pragma once

#include "transforms/dft_plan.h"

namespace zep::ZEP_VARIANT::dft {

// The points are 3 to 15 rows of R. One vector has room for the spectrum of a column.
constexpr int lanesAtOnce(int rows) { return rows < 8 ? 4 : 8; }
using RadicesAtOnce = std::integer_sequence<int, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 24>;

// Calls f(R) for one radix after the other until it returns true.
template <class F>
ZEP_INLINE void withRadixAtOnce(F f) {
  [&]<int... R>(std::integer_sequence<int, R...>) { (f(Constant<R>{}) || ...); }
  (RadicesAtOnce{});
}

// R, or 0 where passes are faster. `passes` is their estimate; the numbers bring measured times of both to
// its scale.
template <class T>
int radixAtOnce(int length, s64 passes) {
  int best = 0;
  s64 least = passes + 4 * length + 360;  // the way to the spectrum, and waiting for what is stored
  withRadixAtOnce([&](int radix) {
    const int rows = length / radix, registers = (lanesAtOnce(rows) + kLanes<T> - 1) / kLanes<T>;
    const s64 time = (length + 8 * radix + 2) * (2 + 3 * registers) * (kVariant < 3 ? 7 : 6) / 6;
    const bool isPossible = length % radix == 0 && rows >= 3 && rows <= 15;
    const bool hasRegisters = registers < 4 || radix <= 16;  // or much goes through memory after all
    if (isPossible && hasRegisters && time < least) best = radix, least = time;
    return false;
  });
  return best;
}

// Those of the rows, then those of the columns, with the scale
template <class T>
void addTwiddlesAtOnce(Workspace& tables, DftSpec<T>& spec, double scale) {
  const int rows = spec.length / spec.radix, lanes = lanesAtOnce(rows);
  T* twiddles = tables.take<T>(2 * lanes * (rows / 2 + spec.radix), 64);
  spec.roots = offsetOf(spec, twiddles);
  for (int j = 1; j <= rows / 2; ++j) putTwiddles(twiddles, lanes, 0, j, rows);
  for (int s = 0; s < spec.radix; ++s) putTwiddles(twiddles, lanes, 0, s, spec.length, scale);
}

// The spectra of the columns are added up row by row, and a butterfly joins them. All is read before the
// first result is stored.
template <int R, int W, class T>
[[gnu::flatten]] void transformAtOnce(const T* src, T* dst, int rows, const T* twiddles) {
  using V = Vec<T, W>;
  // In a register: of V(a) + V(b) the compiler would make V(a + b), which takes shuffles.
  const auto spread = [](const T* x) { return kVariant < 3 ? V(*x) : inRegister(V(*x)); };
  alignas(64) T spectra[2 * W * R];
  const T* const turns = twiddles + 2 * W * (rows / 2);
  for (int s = 0; s < R; s += 2) {  // two columns share the twiddles
    V re0 = src[s], re1 = src[s + 1], im0 = T(0), im1 = T(0);
    const T *a = src + s + R, *b = src + s + R * (rows - 1), *w = twiddles;
    for (; a < b; a += R, b -= R, w += 2 * W) {  // rows j and -j have conjugate twiddles
      const V cosine = load<W>(w), sine = load<W>(w + W);
      const V a0 = spread(a), a1 = spread(a + 1), b0 = spread(b), b1 = spread(b + 1);
      re0 = multiplyAdd(a0 + b0, cosine, re0), im0 = multiplyAdd(a0 - b0, sine, im0);
      re1 = multiplyAdd(a1 + b1, cosine, re1), im1 = multiplyAdd(a1 - b1, sine, im1);
    }
    if (a == b) re0 = multiplyAdd(V(a[0]), load<W>(w), re0), re1 = multiplyAdd(V(a[1]), load<W>(w), re1);
    const auto put = [&](int s, Complex<V> column) {
      const Complex<V> z = column * blockAt<W>(turns, s);
      Points<T, W>::storeBlock(spectra + 2 * W * s, z);
    };
    put(s, {re0, im0}), put(s + 1, {re1, im1});
  }
  butterfly<R, V>([&](int s) { return blockAt<W>(spectra, s); },
                  [&](int k, Complex<V> z) {
                    if (2 * k < R)
                      storePairs(dst + 2 * k * rows, z);
                    else  // the conjugates of the mirrored points
                      storePairsBackwards(dst + 2 * ((R - k) * rows - W + 1), Complex<V>{z.re, -z.im});
                  });
  dst[1] = dst[R * rows + 1] = 0;
}

template <class T>
void transformAtOnce(const DftSpec<T>& spec, const T* src, T* dst) {
  const int length = spec.length, radix = spec.radix;
  const T* const twiddles = tableAt(spec, spec.roots);
  withRadixAtOnce([=]<int R>(Constant<R>) {
    const int rows = length / R;
    if (radix == R)
      (rows < 8 ? transformAtOnce<R, 4, T> : transformAtOnce<R, 8, T>)(src, dst, rows, twiddles);
    return radix == R;
  });
}

}  // namespace zep::ZEP_VARIANT::dft
