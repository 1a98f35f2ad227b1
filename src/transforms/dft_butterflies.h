// Transforms of a few points: in(j) gives input j, out(k, z) takes output k. The points are numbers or
// vectors. From 16 points on the butterflies of the FFT are others: the last bit of its results tells their
// order of additions.
#pragma once

#include "transforms/dft_pairs.h"
#include "transforms/fft_tables.h"

namespace zep::ZEP_VARIANT::dft {

// cos and sin of 2 pi j / R, j < R
template <int R>
struct Circle {
  double cosines[R], sines[R];
  constexpr Circle() : cosines(), sines() {
    for (int j = 0; j <= R / 2; ++j) {
      const precise::Number angle = j * kTwoPi / R;
      cosines[j] = cosines[(R - j) % R] = R == 3 && j ? -0.5 : double(precise::cosine(angle));
      sines[j] = R == 3 && j ? 0.8660254037844386 : double(precise::sine(angle));
      sines[(R - j) % R] = -sines[j];
    }
  }
};
template <int R>
inline constexpr Circle<R> kCircle;

template <int R>
constexpr double cosine(int j) {
  return kCircle<R>.cosines[j % R];
}
template <int R>
constexpr double sine(int j) {
  return kCircle<R>.sines[j % R];
}

template <int R, class V, class In, class Out>
ZEP_INLINE void butterfly(In in, Out out);

// A prime number of points: the inputs j and R - j have the same cosines, and opposite sines.
template <int R, class V, class In, class Out>
ZEP_INLINE void primeButterfly(In in, Out out) {
  using C = Complex<V>;
  constexpr int M = R / 2;
  const C x = in(0);
  C s[M + 1], d[M + 1], sum = x;
#pragma GCC unroll 8
  for (int j = 1; j <= M; ++j) {
    const C a = in(j), b = in(R - j);
    s[j] = a + b, d[j] = a - b, sum = sum + s[j];
  }
  out(0, sum);
#pragma GCC unroll 8
  for (int k = 1; k <= M; ++k) {
    C a = x, b = V(sine<R>(k)) * d[1];
#pragma GCC unroll 8
    for (int j = 1; j <= M; ++j) a = multiplyAdd(V(cosine<R>(j * k)), s[j], a);
#pragma GCC unroll 8
    for (int j = 2; j <= M; ++j) b = multiplyAdd(V(sine<R>(j * k)), d[j], b);
    out(k, subtractI(a, b)), out(R - k, addI(a, b));
  }
}

// x e^(-2 pi i t / R)
template <int R, class V>
ZEP_INLINE Complex<V> turned(Complex<V> x, int t) {
  const V h(0.7071067811865476);
  if (t == 0) return x;
  if (8 * t == R) return h * subtractI(x, x);
  if (4 * t == R) return {x.im, -x.re};
  if (8 * t == 3 * R) return -h * addI(x, x);
  return x * Complex<V>{V(cosine<R>(t)), V(-sine<R>(t))};
}

// A x A points, turned in between. The parts have arrays of their own: pairs of 64-byte registers are copied
// by halves, and the next load waits for both.
template <int A, class V, class In, class Out>
ZEP_INLINE void squareButterfly(In in, Out out) {
  using C = Complex<V>;
  V re[A * A], im[A * A];
#pragma GCC unroll 4
  for (int s = 0; s < A; ++s)
    butterfly<A, V>([&](int j) { return in(s + A * j); },
                    [&](int k, C x) {
                      const C y = turned<A * A>(x, s * k);
                      re[s + A * k] = y.re, im[s + A * k] = y.im;
                    });
#pragma GCC unroll 4
  for (int k = 0; k < A; ++k)
    butterfly<A, V>(
        [&](int s) {
          return C{re[s + A * k], im[s + A * k]};
        },
        [&](int q, C x) { out(k + A * q, x); });
}

// The number below A * B that is 1 mod A and 0 mod B
template <int A, int B>
constexpr int unit() {
  int k = B;
  while (k % A != 1) k += B;
  return k;
}

// A x B points without common factors need no turning: their order does it, as Good and Thomas found.
template <int A, int B, class V, class In, class Out>
ZEP_INLINE void productButterfly(In in, Out out) {
  using C = Complex<V>;
  constexpr int R = A * B, P = unit<A, B>(), Q = unit<B, A>();
  C z[R];
#pragma GCC unroll 8
  for (int b = 0; b < B; ++b)
    butterfly<A, V>([&](int a) { return in((B * a + A * b) % R); }, [&](int k, C x) { z[b + B * k] = x; });
#pragma GCC unroll 8
  for (int k = 0; k < A; ++k)
    butterfly<B, V>([&](int b) { return z[b + B * k]; }, [&](int l, C x) { out((P * k + Q * l) % R, x); });
}

template <int R, class V, class In, class Out>
ZEP_INLINE void butterfly(In in, Out out) {
  using C = Complex<V>;
  const auto pair = [&](int j, int k, C& sum, C& difference) {
    const C a = in(j), b = in(k);
    sum = a + b, difference = a - b;
  };
  if constexpr (R == 1) {
    out(0, in(0));
  } else if constexpr (R == 2) {
    C s, d;
    pair(0, 1, s, d);
    out(0, s), out(1, d);
  } else if constexpr (R == 3) {
    const C x = in(0);
    C s, d;
    pair(1, 2, s, d);
    const C a = multiplySubtract(V(0.5f), s, x), b = V(sine<3>(1)) * d;
    out(0, x + s), out(1, subtractI(a, b)), out(2, addI(a, b));
  } else if constexpr (R == 4) {
    C s0, d0, s1, d1;
    pair(0, 2, s0, d0), pair(1, 3, s1, d1);
    out(0, s0 + s1), out(1, subtractI(d0, d1)), out(2, s0 - s1), out(3, addI(d0, d1));
  } else if constexpr (R == 5) {
    const C x = in(0);
    C s1, d1, s2, d2;
    pair(1, 4, s1, d1), pair(2, 3, s2, d2);
    const C sum = s1 + s2, a = multiplySubtract(V(0.25f), sum, x);
    out(0, x + sum);
    const V root5(0.5590169943749475);  // sqrt(5) / 4
    const C u = s1 - s2, a1 = multiplyAdd(root5, u, a), a2 = multiplySubtract(root5, u, a);
    const V c1(sine<5>(1)), c2(sine<5>(2));
    const C b1 = multiplyAdd(c1, d1, c2 * d2), b2 = multiplySubtract(c1, d2, c2 * d1);
    out(1, subtractI(a1, b1)), out(4, addI(a1, b1)), out(2, subtractI(a2, b2)), out(3, addI(a2, b2));
  } else if constexpr (R == 8) {
    C s0, d0, s1, d1, s2, d2, s3, d3;
    pair(0, 4, s0, d0), pair(2, 6, s2, d2);
    const C e0 = s0 + s2, e1 = s0 - s2, g0 = subtractI(d0, d2), g1 = addI(d0, d2);
    pair(1, 5, s1, d1), pair(3, 7, s3, d3);
    const C f0 = s1 + s3, f1 = s1 - s3, u = subtractI(d1, d3), v = addI(d1, d3);
    out(0, e0 + f0), out(4, e0 - f0), out(2, subtractI(e1, f1)), out(6, addI(e1, f1));
    const V h(0.7071067811865476);
    const C p = subtractI(u, u), q = addI(v, v);  // u (1 - i), v (1 + i)
    out(1, multiplyAdd(h, p, g0)), out(5, multiplySubtract(h, p, g0));
    out(3, multiplySubtract(h, q, g1)), out(7, multiplyAdd(h, q, g1));
  } else if constexpr (R == 7 || R == 11 || R == 13) {
    primeButterfly<R, V>(in, out);
  } else if constexpr (R == 9 || R == 16) {
    squareButterfly<R == 9 ? 3 : 4, V>(in, out);
  } else {
    constexpr int A = R % 5 == 0 ? 5 : R % 7 == 0 ? 7 : R % 9 == 0 ? 9 : 3;
    productButterfly<A, R / A, V>(in, out);
  }
}

// How many points a butterfly has: known to the compiler, or any odd number with a table of its roots.
template <int R>
struct Radix {
  static constexpr int kMost = R, n = R;
  template <class V, class In, class Out>
  ZEP_INLINE void transform(In in, Out out) const {
    butterfly<R, V>(in, out);
  }
};

template <class T>
struct AnyRadix {
  static constexpr int kMost = 149;
  int n;
  const T* roots;  // cos and sin of 2 pi j / n in turn

  template <class V, class In, class Out>
  ZEP_INLINE void transform(In in, Out out) const {
    using C = Complex<V>;
    const int m = n / 2;
    const C x = in(0);
    struct Pair {
      C s, d;
    } memory[kMost / 2 + 1];
    Pair* const pairs = hidden(memory);  // or a pass that calls this twice has two of them on the stack
    C sum = x;
    for (int j = 1; j <= m; ++j) {
      const C a = in(j), b = in(n - j);
      pairs[j] = {a + b, a - b}, sum = sum + pairs[j].s;
    }
    out(0, sum);
    for (int k = 1; k <= m; k += 2) {  // two outputs share the loads
      const int l = k < m ? k + 1 : k;
      C a = x, b{0, 0}, c = x, e = b;
      for (s64 j = 1, t = 2 * k, u = 2 * l; j <= m; ++j) {
        const auto [s, d] = pairs[j];
        a = multiplyAdd(V(roots[t]), s, a), b = multiplyAdd(V(roots[t + 1]), d, b);
        c = multiplyAdd(V(roots[u]), s, c), e = multiplyAdd(V(roots[u + 1]), d, e);
        t += 2 * k, t -= t >= 2 * n ? 2 * n : 0;
        u += 2 * l, u -= u >= 2 * n ? 2 * n : 0;
      }
      out(k, subtractI(a, b)), out(n - k, addI(a, b));
      out(l, subtractI(c, e)), out(n - l, addI(c, e));
    }
  }
};

}  // namespace zep::ZEP_VARIANT::dft
