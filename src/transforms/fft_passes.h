// What transforms of 2^m points consist of: butterflies, which transform a few points, and passes, which take
// all points through them once. For any precision and number of lanes.
#pragma once

#include "simd/constants.h"
#include "transforms/fft_radices.h"

namespace zep::ZEP_VARIANT {

// ---- Butterflies: in(j) gives point j, out(k, z) takes result k

// Points half the transform apart are added and subtracted first; `scale` is that of these results.
template <class V>
struct SumAndDifference {
  Complex<V> sum, difference;
  ZEP_INLINE SumAndDifference(V scale, Complex<V> a, Complex<V> b)
      : sum(scale * (a + b)), difference(scale * (a - b)) {}
};

template <class V, class In, class Out>
ZEP_INLINE void butterflyOf4(In in, Out out, V scale) {
  const SumAndDifference<V> a(scale, in(0), in(2)), b(scale, in(1), in(3));
  out(0, a.sum + b.sum), out(1, subtractI(a.difference, b.difference));
  out(2, a.sum - b.sum), out(3, addI(a.difference, b.difference));
}

template <bool kShort, class V, class In, class Out>
ZEP_INLINE void butterflyOf8(In in, Out out, V scale) {
  using T = typename V::Lane;
  const SumAndDifference<V> a(scale, in(0), in(4)), c(scale, in(2), in(6));
  const Complex<V> e0 = a.sum + c.sum, e1 = a.sum - c.sum;
  const SumAndDifference<V> b(scale, in(1), in(5)), d(scale, in(3), in(7));
  const Complex<V> f0 = b.sum + d.sum, f1 = b.sum - d.sum;
  out(0, e0 + f0), out(4, e0 - f0), out(2, subtractI(e1, f1)), out(6, addI(e1, f1));
  if constexpr (kShort) {
    const V root(T(0x1.6a09e667f3bcdp-1));  // of 1/2
    const Complex<V> p = root * b.difference, q = root * d.difference, u = p - q, v = p + q;
    const Complex<V> g0 = a.difference + u, g1 = a.difference - u, h0 = c.difference + v,
                     h1 = c.difference - v;
    out(1, subtractI(g0, h0)), out(7, addI(g0, h0)), out(5, subtractI(g1, h1)), out(3, addI(g1, h1));
  } else {
    const V root(kSingle<T> ? T(0x1.6a09e8p-1) : T(0x1.6a09e667f3bcdp-1));  // results of floats keep theirs
    const Complex<V> g0 = subtractI(a.difference, c.difference), g1 = addI(a.difference, c.difference);
    const Complex<V> u = root * subtractI(b.difference, d.difference),
                     v = root * addI(b.difference, d.difference);
    const Complex<V> u1{u.re + u.im, u.im - u.re}, v1{v.im - v.re, -(v.re + v.im)};
    out(1, g0 + u1), out(5, g0 - u1), out(3, g1 + v1), out(7, g1 - v1);
  }
}

template <class V, class In, class Out>
ZEP_INLINE void butterflyOf16(In in, Out out, V scale) {  // 4 x 4 points, turned in between
  using T = typename V::Lane;
  constexpr T c = T(0x1.d906bcf328d46p-1), s = T(0x1.87de2a6aea963p-2), h = T(0x1.6a09e667f3bcdp-1);
  const Complex<V> roots[10] = {{1, 0}, {c, -s}, {h, -h}, {s, -c}, {0, -1}, {}, {-h, -h}, {}, {}, {-c, s}};
  Complex<V> z[16];
  repeat<4>([&](int i) ZEP_INLINE_LAMBDA {
    butterflyOf4<V>([&](int j) { return in(i + 4 * j); },
                    [&](int k, Complex<V> x) { z[i + 4 * k] = i && k ? x * roots[i * k] : x; }, scale);
  });
  repeat<4>([&](int k) ZEP_INLINE_LAMBDA {
    butterflyOf4<V>([&](int i) { return z[i + 4 * k]; }, [&](int q, Complex<V> x) { out(k + 4 * q, x); }, 1);
  });
}

template <int R, class V, class In, class Out>
ZEP_INLINE void butterfly(In in, Out out, V scale = 1) {
  if constexpr (R == 4)
    butterflyOf4(in, out, scale);
  else if constexpr (R == 16)
    butterflyOf16(in, out, scale);
  else
    butterflyOf8<R == kShortEight>(in, out, scale);
}

// ---- Passes over n points. Between them the points stand in blocks, those of a column in reversed order.

constexpr int reversed(int i, int r) {  // the bits of i < r <= 16; without a loop, so that it folds
  return ((i & 1) << 3 | (i & 2) << 1 | (i & 4) >> 1 | (i & 8) >> 3) / (16 / r);
}
// For loops over i < n: from i with its bits reversed to i + 1 with its bits reversed
constexpr s64 nextReversed(s64 reversed, s64 i, s64 n) {
  return reversed ^ (n - (n >> (__builtin_ctzll(i + 1) + 1)));
}

// The R-point transforms of the columns: column c has the points c, c + columns ... Its results go to the
// place that c with its bits reversed names, so that no pass has to put points in order. in(k, upper) gives W
// points from k on, `upper` if they belong to the second half.
template <class T, int W, int R, class In>
[[gnu::flatten]] void firstPass(In in, T* buf, s64 n) {
  using P = Points<T, W>;
  constexpr int S = sizeOf(R);
  const s64 columns = n / S, blocks = columns / W;
  for (s64 i = 0, c = 0; i < blocks; c = nextReversed(c, i++, columns)) {
    Complex<Vec<T, W>> z[S];
    butterfly<R, Vec<T, W>>([&](int j) { return in(c + j * columns, j >= S / 2); },
                            [&](int k, auto x) { z[k] = x; });
#pragma GCC unroll 16
    for (int g = 0; g < S; g += W) {  // from W results of W columns to those of each column
      Vec<T, W> re[W], im[W];
#pragma GCC unroll 16
      for (int l = 0; l < W; ++l) re[l] = z[g + P::pointIn(l)].re, im[l] = z[g + P::pointIn(l)].im;
      P::transpose(re), P::transpose(im);
#pragma GCC unroll 16
      for (int l = 0; l < W; ++l)
        P::storeBlock(buf + 2 * ((i + reversed(P::pointIn(l), W) * blocks) * S + g), {re[l], im[l]});
    }
  }
}

// The inputs of a butterfly that makes one transform of R: their columns k on, `span` points apart. The
// twiddles w(k)^s turn them: twiddles(k, s - 1, R - 1).
template <class T, int W, int R, class F>
ZEP_INLINE auto turned(const T* buf, s64 span, s64 k, F twiddles) {
  return [=](int s) {
    const auto z = Points<T, W>::loadBlock(buf + 2 * (k + reversed(s, sizeOf(R)) * span));
    return s ? z * twiddles(k, s - 1, sizeOf(R) - 1) : z;
  };
}

// Every R transforms of `span` points become one.
template <class T, int W, int R, class F>
[[gnu::flatten]] void middlePass(T* buf, s64 n, s64 span, F twiddles) {
  for (T* end = buf + 2 * n; buf < end; buf += 2 * R * span)
    for (s64 k = 0; k < span; k += W)
      butterfly<R, Vec<T, W>>(turned<T, W, R>(buf, span, k, twiddles),
                              [&](int s, auto z) { Points<T, W>::storeBlock(buf + 2 * (k + s * span), z); });
}

// What the last pass multiplies by the scale
enum class Scaled { results, firstSums };

template <Scaled kScaled, class V>
struct Scales {  // of both, in registers
  V firstSums, results;
  ZEP_INLINE explicit Scales(typename V::Lane scale)
      : firstSums(kScaled == Scaled::firstSums ? scale : 1),
        results(kScaled == Scaled::results ? scale : 1) {}
};

// W columns of the last pass: out(s, z) takes the results from k + s * span on.
template <class T, int W, int R, class F, class S, class Out>
ZEP_INLINE void lastColumns(const T* buf, s64 span, s64 k, F twiddles, const S& scales, Out out) {
  butterfly<R, Vec<T, W>>(
      turned<T, W, R>(buf, span, k, twiddles), [&](int s, auto z) { out(s, scales.results * z); },
      scales.firstSums);
}

// out(k, z) takes W points of the result from k on.
template <class T, int W, int R, Scaled kScaled = Scaled::results, class F, class Out>
[[gnu::flatten]] void lastPass(const T* buf, s64 n, F twiddles, T scale, Out out) {
  const s64 span = n / sizeOf(R);
  const Scales<kScaled, Vec<T, W>> scales(scale);
  for (s64 k = 0; k < span; k += W)
    lastColumns<T, W, R>(buf, span, k, twiddles, scales, [&](int s, auto z) { out(k + s * span, z); });
}

// ---- The step from the transform Z of n points to the spectrum X of the 2n samples that they are made of.
// w = e^(-pi i k / n)

// X(k) and the conjugate of X(n - k) from Z(k) and Z(n - k)
template <class V>
ZEP_INLINE void toSpectrum(Complex<V> z, Complex<V> mirrored, Complex<V> w, Complex<V>& x, Complex<V>& y) {
  const V e = w.re * V(0.5f), f = multiplyAdd(w.im, V(0.5f), V(0.5f));
  const V t = z.im + mirrored.im, u = z.re - mirrored.re;
  const V v = multiplyAdd(t, e, u * f), s = multiplySubtract(e, u, f * t);
  x = {mirrored.re + v, s - mirrored.im}, y = {z.re - v, s - z.im};
}

// 2 Z(k) from X(k) and X(n - k)
template <class V>
ZEP_INLINE Complex<V> fromSpectrum(Complex<V> x, Complex<V> mirrored, Complex<V> w) {
  const V r = x.re - mirrored.re, i = x.im + mirrored.im;
  return {(x.re + mirrored.re) + multiplySubtract(i, w.re, r * w.im),
          (x.im - mirrored.im) + multiplyAdd(w.im, i, w.re * r)};
}

// The last pass and that step in one: writes X(0) to X(n). Z(k) meets Z(n - k), so columns k and span - k are
// done together. halfRoots(k, 0, 1) are W of the numbers w from k < n / 2 on. kOneBlock: span is W.
template <class T, int W, int R, Scaled kScaled = Scaled::results, bool kOneBlock = false, class F, class H>
[[gnu::flatten]] void lastPassToSpectrum(const T* buf, T* dst, s64 n, F twiddles, H halfRoots, T scale) {
  using P = Points<T, W>;
  using C = Complex<Vec<T, W>>;
  constexpr int S = sizeOf(R);
  const s64 span = n / S;
  const Scales<kScaled, Vec<T, W>> scales(scale);
  const auto columns = [&](s64 k, auto out) { lastColumns<T, W, R>(buf, span, k, twiddles, scales, out); };
  const auto rootAt = [&](s64 k, int s) {
    const C w = halfRoots(k + s % (S / 2) * span, 0, 1);
    return s < S / 2 ? w : C{w.im, -w.re};
  };
  const auto put = [&](s64 k, int s, C z, C mirrored) {
    C x, y;
    toSpectrum(z, mirrored, rootAt(k, s), x, y);
    P::storePairs(dst + 2 * (k + s * span), x);
    P::storePairs(dst + 2 * (n - k - s * span - W + 1), P::backwards(y));
  };
  const auto one = [](C z) { return Complex<T>{firstLane(z.re), firstLane(z.im)}; };
  // Mirrored vectors begin with the first point of the columns behind them, which are kept for that.
  C next[S], mirrored[S];
  if constexpr (kOneBlock) {
    columns(0, [&](int s, C z) { next[s] = z; });
    repeat<S / 2>([&](int s) { put(0, s, next[s], P::backwards(next[S - 1 - s], next[(S - s) % S])); });
    dst[n] = one(next[S / 2]).re, dst[n + 1] = -one(next[S / 2]).im;
  } else {
    columns(0, [&](int s, C z) { next[(s + S - 1) % S] = z; });  // column `span` is column 0, a row up
    for (s64 k = 0; k < span / 2; k += W) {
      columns(span - W - k, [&](int s, C z) { mirrored[S - 1 - s] = P::backwards(z, next[s]), next[s] = z; });
      columns(k, [&](int s, C z) { put(k, s, z, mirrored[s]); });
    }
    repeat<S / 2>([&](int s) {  // column span / 2 is its own mirror
      const s64 k = span / 2 + s * span;
      Complex<T> x, y;
      toSpectrum(one(next[s]), one(next[S - 1 - s]), one(rootAt(span / 2, s)), x, y);
      dst[2 * k] = x.re, dst[2 * k + 1] = x.im, dst[2 * (n - k)] = y.re, dst[2 * (n - k) + 1] = y.im;
    });
  }
  dst[1] = dst[2 * n + 1] = 0;
}

}  // namespace zep::ZEP_VARIANT
