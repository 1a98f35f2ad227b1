// The passes that transforms of 2^m points consist of, for any precision and number of lanes.
#pragma once

#include "transforms/complex.h"

namespace zep::ZEP_VARIANT {

// Where a lambda is called several times, [[gnu::flatten]] alone may leave calls, which cost half the speed.
#define ZEP_INLINE_LAMBDA __attribute__((always_inline))

// f(0) ... f(N - 1), every index a constant
template <int N, class F>
ZEP_INLINE void repeat(F f) {
  [&]<int... I>(std::integer_sequence<int, I...>) { (f(std::integral_constant<int, I>{}), ...); }
  (std::make_integer_sequence<int, N>{});
}

// ---- Butterflies: in(j) gives input j, out(k, z) takes output k

constexpr int kShortEight = 9;  // radix 8 as the short transforms add it up
constexpr int sizeOf(int radix) { return radix == kShortEight ? 8 : radix; }

constexpr int reversed(int i, int r) {  // the bits of i < r <= 16; without a loop, so that it folds
  return ((i & 1) << 3 | (i & 2) << 1 | (i & 4) >> 1 | (i & 8) >> 3) / (16 / r);
}

// scale: of the sums and differences that it begins with
template <int R, class V, class In, class Out>
ZEP_INLINE void butterfly(In in, Out out, V scale = 1) {
  using T = typename V::Lane;
  constexpr T c = T(0x1.d906bcf328d46p-1), s = T(0x1.87de2a6aea963p-2), h = T(0x1.6a09e667f3bcdp-1);
  const auto pair = [&](int j, int k, Z<V>& sum, Z<V>& difference) {
    const Z<V> a = in(j), b = in(k);
    sum = scale * (a + b), difference = scale * (a - b);
  };
  Z<V> a0, d0, a1, d1, a2, d2, a3, d3;
  if constexpr (R == 4) {
    pair(0, 2, a0, d0), pair(1, 3, a1, d1);
    out(0, a0 + a1), out(1, subtractI(d0, d1)), out(2, a0 - a1), out(3, addI(d0, d1));
  } else if constexpr (sizeOf(R) == 8) {
    pair(0, 4, a0, d0), pair(2, 6, a2, d2);
    const auto e0 = a0 + a2, e1 = a0 - a2;
    pair(1, 5, a1, d1), pair(3, 7, a3, d3);
    const auto f0 = a1 + a3, f1 = a1 - a3;
    out(0, e0 + f0), out(4, e0 - f0), out(2, subtractI(e1, f1)), out(6, addI(e1, f1));
    if constexpr (R == 8) {
      const V root(sizeof(T) == 4 ? T(0x1.6a09e8p-1)
                                  : h);  // of 1/2; results of float have always had this one
      const auto g0 = subtractI(d0, d2), g1 = addI(d0, d2);
      const Z<V> u = root * subtractI(d1, d3), v = root * addI(d1, d3);
      const Z<V> u1{u.re + u.im, u.im - u.re}, v1{v.im - v.re, -(v.re + v.im)};
      out(1, g0 + u1), out(5, g0 - u1), out(3, g1 + v1), out(7, g1 - v1);
    } else {
      const auto p = V(h) * d1, q = V(h) * d3, u = p - q, v = p + q;
      const auto a = d0 + u, b = d0 - u, f = d2 + v, g = d2 - v;
      out(1, subtractI(a, f)), out(7, addI(a, f)), out(5, subtractI(b, g)), out(3, addI(b, g));
    }
  } else {  // 4 x 4
    const Z<V> w[10] = {{1, 0}, {c, -s}, {h, -h}, {s, -c}, {0, -1}, {}, {-h, -h}, {}, {}, {-c, s}};
    Z<V> z[16];
    repeat<4>([&](int i) ZEP_INLINE_LAMBDA {
      butterfly<4, V>([&](int j) { return in(i + 4 * j); },
                      [&](int k, Z<V> x) { z[i + 4 * k] = i && k ? turn(x, w[i * k]) : x; });
    });
    repeat<4>([&](int k) ZEP_INLINE_LAMBDA {
      butterfly<4, V>([&](int i) { return z[i + 4 * k]; }, [&](int q, Z<V> x) { out(k + 4 * q, x); });
    });
  }
}

// ---- Passes over n points. Between them the points stand in blocks.

// R-point transforms of the columns. in(k, upper) gives W points from k on, `upper` if they belong to the
// second half. The results of column c go to place c with its bits reversed.
template <class T, int W, int R, class In>
[[gnu::flatten]] void firstPass(In in, T* buf, s64 n) {
  using P = Points<T, W>;
  constexpr int S = sizeOf(R);
  const s64 columns = n / S, far = columns / W;
  for (s64 i = 0, c = 0; i < far; ++i) {
    Z<Vec<T, W>> z[S];
    butterfly<R, Vec<T, W>>([&](int j) { return in(c + j * columns, j >= S / 2); },
                            [&](int k, auto x) { z[k] = x; });
#pragma GCC unroll 16
    for (int g = 0; g < S; g += W) {
      Vec<T, W> re[W], im[W];
#pragma GCC unroll 16
      for (int l = 0; l < W; ++l) re[l] = z[g + P::slot(l)].re, im[l] = z[g + P::slot(l)].im;
      P::transpose(re), P::transpose(im);
#pragma GCC unroll 16
      for (int l = 0; l < W; ++l)
        P::storeBlock(buf + 2 * ((i + reversed(P::slot(l), W) * far) * S + g), {re[l], im[l]});
    }
    c ^= columns - (columns >> (__builtin_ctzll(i + 1) + 1));  // W times i + 1 with its bits reversed
  }
}

constexpr int kRun = 16;  // columns that share a pair where factors are made

// The factors of the columns of a pass, `count` each: stored as blocks, or made of a pair for every kRun
// columns and of blocks that all runs share.
template <class T, int W, bool kMade>
struct Factors {
  const T* w;
  ZEP_INLINE auto operator()(s64 k, int i, int count) const {
    using P = Points<T, W>;
    if constexpr (!kMade) {
      return P::loadBlock(w + 2 * (k * count + W * i));
    } else {
      const T* pair = w + 2 * (kRun + k / kRun) * count + 2 * i;
      return turn(typename P::C{pair[0], pair[1]}, P::loadBlock(w + 2 * (k % kRun * count + W * i)));
    }
  }
};

constexpr s64 factorsLength(int count, s64 span, bool made) {
  return 2 * count * (made ? kRun + span / kRun : span);
}

// The inputs of a butterfly: columns k on of R groups that are `span` points apart, turned
template <class T, int W, int R, class F>
ZEP_INLINE auto turned(const T* buf, s64 span, s64 k, F factors) {
  return [=](int s) {
    const auto z = Points<T, W>::loadBlock(buf + 2 * (k + reversed(s, sizeOf(R)) * span));
    return s ? turn(z, factors(k, s - 1, sizeOf(R) - 1)) : z;
  };
}

template <class T, int W, int R, class F>
[[gnu::flatten]] void middlePass(T* buf, s64 n, s64 span, F factors) {
  for (T* end = buf + 2 * n; buf < end; buf += 2 * R * span)
    for (s64 k = 0; k < span; k += W)
      butterfly<R, Vec<T, W>>(turned<T, W, R>(buf, span, k, factors),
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

// One column of W points of the last pass: out(s, z) takes its points s * span on.
template <class T, int W, int R, class F, class S, class Out>
ZEP_INLINE void lastColumn(const T* buf, s64 span, s64 k, F factors, const S& scales, Out out) {
  butterfly<R, Vec<T, W>>(
      turned<T, W, R>(buf, span, k, factors), [&](int s, auto z) { out(s, scales.results * z); },
      scales.firstSums);
}

// The last pass: out(k, z) takes W points of the result from k on.
template <class T, int W, int R, Scaled kScaled = Scaled::results, class F, class Out>
[[gnu::flatten]] void lastPass(const T* buf, s64 n, F factors, T scale, Out out) {
  const s64 span = n / sizeOf(R);
  const Scales<kScaled, Vec<T, W>> scales(scale);
  for (s64 k = 0; k < span; k += W)
    lastColumn<T, W, R>(buf, span, k, factors, scales, [&](int s, auto z) { out(k + s * span, z); });
}

// ---- The step between n complex points Z and the spectrum X of the 2n real ones; w = e^(-pi i k / n)

// X(k) and the conjugate of X(n - k) from Z(k) and Z(n - k)
template <class V>
ZEP_INLINE void split(Z<V> h, Z<V> g, Z<V> w, Z<V>& x, Z<V>& y) {
  const V e = w.re * V(0.5f), f = multiplyAdd(w.im, V(0.5f), V(0.5f));
  const V t = h.im + g.im, u = h.re - g.re;
  const V v = multiplyAdd(t, e, u * f), s = multiplySubtract(e, u, f * t);
  x = {g.re + v, s - g.im}, y = {h.re - v, s - h.im};
}

// 2 Z(k) from X(k) and X(n - k)
template <class V>
ZEP_INLINE Z<V> merge(Z<V> x, Z<V> y, Z<V> w) {
  const V r = x.re - y.re, i = x.im + y.im;
  return {(x.re + y.re) + multiplySubtract(i, w.re, r * w.im),
          (x.im - y.im) + multiplyAdd(w.im, i, w.re * r)};
}

// The last pass and the split in one; writes X(0) to X(n). Columns k and span - k meet.
template <class T, int W, int R, Scaled kScaled = Scaled::results, bool kOneBlock = false, class F, class H>
[[gnu::flatten]] void lastPassSplit(const T* buf, T* dst, s64 n, F factors, H half, T scale) {
  using P = Points<T, W>;
  using C = Z<Vec<T, W>>;
  constexpr int S = sizeOf(R);
  const s64 span = n / S;
  const Scales<kScaled, Vec<T, W>> scales(scale);
  const auto column = [&](s64 k, auto out) { lastColumn<T, W, R>(buf, span, k, factors, scales, out); };
  const auto root = [&](s64 k, int s) {
    const C w = half(k + s % (S / 2) * span, 0, 1);
    return s < S / 2 ? w : C{w.im, -w.re};
  };
  const auto put = [&](s64 k, int s, C z, C mirrored) {
    C x, y;
    split(z, mirrored, root(k, s), x, y);
    P::storePairs(dst + 2 * (k + s * span), x);
    P::storePairs(dst + 2 * (n - k - s * span - W + 1), P::backwards(y));
  };
  const auto one = [](C z) { return Z<T>{firstLane(z.re), firstLane(z.im)}; };
  C next[S], mirrored[S];
  if constexpr (kOneBlock) {  // span is W
    column(0, [&](int s, C z) { next[s] = z; });
    repeat<S / 2>([&](int s) { put(0, s, next[s], P::mirror(next[S - 1 - s], next[(S - s) % S])); });
    dst[n] = one(next[S / 2]).re, dst[n + 1] = -one(next[S / 2]).im;
  } else {
    column(0, [&](int s, C z) { next[(s + S - 1) % S] = z; });  // column `span` is column 0, a row up
    for (s64 k = 0; k < span / 2; k += W) {
      column(span - W - k, [&](int s, C z) { mirrored[S - 1 - s] = P::mirror(z, next[s]), next[s] = z; });
      column(k, [&](int s, C z) { put(k, s, z, mirrored[s]); });
    }
    repeat<S / 2>([&](int s) {  // column span / 2 is its own mirror
      const s64 k = span / 2 + s * span;
      Z<T> x, y;
      split(one(next[s]), one(next[S - 1 - s]), one(root(span / 2, s)), x, y);
      dst[2 * k] = x.re, dst[2 * k + 1] = x.im, dst[2 * (n - k)] = y.re, dst[2 * (n - k) + 1] = y.im;
    });
  }
  dst[1] = dst[2 * n + 1] = 0;
}

}  // namespace zep::ZEP_VARIANT
