// Lengths that have a large prime factor, for which there are no passes: primes up to 89 directly, in the
// order of Rader; all others by way of a convolution, with the chirp of Bluestein.
#pragma once

#include "transforms/dft_plan.h"

namespace zep::ZEP_VARIANT::dft {

// ---- A prime number p of points, directly. The powers g^a of a generator g are all numbers from 1 to p - 1,
// so with j = g^a and k = g^b the twiddle of x(j) in X(k) is a matter of a + b: those of W results stand side
// by side in one table of cos and sin of 2 pi g^i / p. The points j and p - j share their twiddles.

// Two vectors of results are made at a time: 32 bytes each, as there are few.
template <class T>
inline constexpr int kResults = kVariant >= 3 ? 32 / sizeof(T) : 16 / sizeof(T);

template <class T>
constexpr int rootsOf(int p) {
  return p - 1 + 2 * kResults<T>;
}

inline int generatorOf(int p) {
  for (int g = 2;; ++g) {
    int order = 1;
    for (int x = g; x != 1; x = x * g % p) ++order;
    if (order == p - 1) return g;
  }
}

template <class T>
void addDirectTables(Workspace& tables, DftSpec<T>& spec) {
  const int p = spec.points, g = generatorOf(p), length = rootsOf<T>(p);
  u8* const powers = tables.take<u8>(p / 2, 64);
  T *const cosines = tables.take<T>(2 * length, 64), *const sines = cosines + length;
  spec.powers = offsetOf(spec, powers), spec.roots = offsetOf(spec, cosines);
  for (int i = 0, x = 1; i < length; ++i, x = x * g % p) {
    if (i < p / 2) powers[i] = u8(x);
    const auto z = onCircle(x, p);
    cosines[i] = T(z.re), sines[i] = T(z.im);
  }
}

// The points are real, or pairs; out(k, re, im) takes the results, of real points those up to p / 2.
template <bool kReal, class T, class Out>
[[gnu::flatten]] void transformDirectly(const DftSpec<T>& spec, const T* x, Out out) {
  constexpr int W = kResults<T>, kParts = kReal ? 1 : 2, kMost = longestDirect<double>(true);
  using V = Vec<T, W>;
  const int p = spec.points, m = p / 2;
  const auto* powers = reinterpret_cast<const u8*>(tableAt(spec, spec.powers));
  const T *cosines = tableAt(spec, spec.roots), *sines = cosines + rootsOf<T>(p);
  T sums[kParts][kMost / 2], differences[kParts][kMost / 2], first[2] = {x[0], kReal ? 0 : x[1]};
  for (int a = 0; a < m; ++a)
    for (int c = 0; c < kParts; ++c) {
      const T u = x[kParts * powers[a] + c], v = x[kParts * (p - powers[a]) + c];
      sums[c][a] = u + v, differences[c][a] = u - v, first[c] += u + v;
    }
  for (int b = 0; b < m; b += 2 * W) {  // two vectors of results at a time
    V even[kParts][2], odd[kParts][2];
    for (int c = 0; c < kParts; ++c) even[c][0] = even[c][1] = x[c], odd[c][0] = odd[c][1] = 0;
    for (int a = 0; a < m; ++a)
#pragma GCC unroll 4
      for (int i = 0; i < 2 * kParts; ++i) {
        const int c = i / 2, at = a + b + i % 2 * W;
        even[c][i % 2] = multiplyAdd(V(sums[c][a]), load<W>(cosines + at), even[c][i % 2]);
        odd[c][i % 2] = multiplyAdd(V(differences[c][a]), load<W>(sines + at), odd[c][i % 2]);
      }
    T e[2][2 * W], o[2][2 * W];
    for (int c = 0; c < kParts; ++c)
      for (int i = 0; i < 2; ++i) store(e[c] + i * W, even[c][i]), store(o[c] + i * W, odd[c][i]);
    for (int i = 0; i < 2 * W && b + i < m; ++i) {
      const int k = powers[b + i];
      if constexpr (!kReal)
        out(k, e[0][i] + o[1][i], e[1][i] - o[0][i]), out(p - k, e[0][i] - o[1][i], e[1][i] + o[0][i]);
      else if (k <= m)
        out(k, e[0][i], -o[0][i]);
      else
        out(p - k, e[0][i], o[0][i]);
    }
  }
  out(0, first[0], first[1]);
}

// ---- Any number n of points: with the chirp c(k) = e^(-pi i k^2 / n), the spectrum is c times the
// convolution of c x with the conjugate of c.

// How many results are needed; the convolution is that much longer than the points.
constexpr int wantedOf(int length) { return length % 2 ? length / 2 + 1 : length / 2; }

// Passes for the convolution, of 8 to 15 times a power of two points. Of large powers of two the points that
// meet fall on the same lines of the cache: they serve only where there is no room for a longer one.
template <class T>
Plan planConvolution(s64 points, s64 wanted, const Sizes& sizes) {
  const auto fits = [&](s64 length) {
    return 4 * length + 3 * points / 2 + 512 <= sizes.spec / s64(sizeof(T)) &&
           2 * length + 64 <= sizes.work / s64(sizeof(T));
  };
  for (s64 unit = kWide<T>;; unit *= 2)
    for (int m : {8, 9, 10, 12, 14, 15}) {
      const s64 length = unit * m;
      if (length < points + wanted - 1 || length % (8 * kWide<T>)) continue;
      if (m == 8 && length * s64(sizeof(T)) >= 32768 && fits(unit * 9)) continue;
      return planFrom<T>(length % (16 * kWide<T>) ? 8 : 16, int(length), false, kWide<T>);
    }
}

// The cyclic convolution of the points with the filter, by the passes up to `last`: to the spectrum, and back
// with both parts exchanged, which is the way there once more. The results come out exchanged, too. Without a
// filter the spectrum goes to `spectrum`.
template <class T>
void convolve(const DftSpec<T>& spec, int last, Planes<T> p, const T* filter, T* spectrum = nullptr) {
  constexpr int W = kWide<T>;
  const s64 n = spec.plan.points;
  const Pass& pass = spec.plan.passes[last];
  if (last == 0)
    return (pass.radix == 8 ? turningPass<T, W, 8> : turningPass<T, W, 16>)(p, n, filter, spectrum);
  const auto withRadix = [&](auto f) {
    withPass<false, false>(LaterRadices<T>{}, pass, tableAt(spec, pass.table),
                           [&]<int L, class R>(Constant<L>, R radix, const T* twiddles) {
                             if constexpr (L == W && R::kMost <= 9) f(radix, twiddles);
                           });
  };
  withRadix([&](auto radix, const T* twiddles) { passBackwards<T, W>(radix, p, n, pass.span, twiddles); });
  convolve(spec, last - 1, p, filter, spectrum);
  if (filter)
    withRadix(
        [&](auto radix, const T* twiddles) { laterPass<T, W, false>(radix, p, n, pass.span, twiddles); });
}

// The filter is the spectrum of the chirp's conjugate, divided by the length of the convolution.
template <class T>
void addChirpTables(Workspace& tables, DftSpec<T>& spec, Planes<T> p) {
  const s64 n = spec.points, half = n / 2 + kWide<T>, length = spec.plan.points;
  addTwiddles(tables, spec);
  T *chirp = tables.take<T>(2 * half, 64), *filter = tables.take<T>(2 * length, 64);
  spec.chirp = offsetOf(spec, chirp), spec.filter = offsetOf(spec, filter);
  for (s64 k = 0; k < length; ++k) p.re[k] = p.im[k] = 0;
  const auto put = [&](s64 k, Complex<double> z) {
    p.re[k] = T(z.re / double(length)), p.im[k] = T(z.im / double(length));
  };
  for (s64 k = 0; k < n; ++k) {
    const auto z = onCircle(k * k % (2 * n), 2 * n);
    if (k < half) chirp[k] = T(z.re), chirp[half + k] = T(-z.im);
    if (k < wantedOf(spec.length)) put(k, z);
    if (k) put(length - k, z);
  }
  convolve<T>(spec, spec.plan.count - 1, p, nullptr, filter);
}

// W numbers of the chirp from k on. c(n - k) is c(k) or, for odd n, -c(k): the table has half of them.
template <int W, class T>
ZEP_INLINE Complex<Vec<T, W>> chirpAt(const T* table, s64 n, s64 k) {
  const s64 half = n / 2 + W;
  if (k <= n / 2) return {load<W>(table + k), load<W>(table + half + k)};
  const s64 m = n - k - W + 1;
  return Vec<T, W>(n % 2 ? -1 : 1) *
         reverse(Complex<Vec<T, W>>{load<W>(table + m), load<W>(table + half + m)});
}

// Calls put(k, f(k)) for W of the numbers k < n at a time. What f reads may be what put writes.
template <int W, class F, class Put>
ZEP_INLINE void eachVector(s64 n, F f, Put put) {
  const auto last = f(n - W);
  for (s64 k = 0; k + W <= n; k += W) put(k, f(k));
  put(n - W, last);
}

// Leaves the spectrum of real points in dst, that of complex ones in the planes.
template <bool kReal, class T>
void transformWithChirp(const DftSpec<T>& spec, const T* src, T* dst, Planes<T> p) {
  constexpr int W = kWide<T>;
  using V = Vec<T, W>;
  using C = Complex<V>;
  const s64 n = spec.points, length = spec.plan.points;
  const T* chirp = tableAt(spec, spec.chirp);
  const auto turnedPoints = [&](s64 k) {
    const C c = chirpAt<W>(chirp, n, k);
    if constexpr (kReal)
      return load<W>(src + k) * c;
    else
      return loadPairs<W>(src + 2 * k) * c;
  };
  eachVector<W>(n, turnedPoints, [&](s64 k, C z) { p.template put<W>(k, z); });
  for (s64 k = n; k < length; ++k) p.re[k] = p.im[k] = 0;
  convolve(spec, spec.plan.count - 1, p, tableAt(spec, spec.filter));
  eachVector<W>(
      wantedOf(spec.length), [&](s64 k) { return swap(p.template get<W>(k)) * chirpAt<W>(chirp, n, k); },
      [&](s64 k, C z) {
        if constexpr (kReal)
          storePairs(dst + 2 * k, V(spec.scale) * z);
        else
          p.template put<W>(k, z);
      });
  if (kReal) dst[1] = 0;
}

}  // namespace zep::ZEP_VARIANT::dft
