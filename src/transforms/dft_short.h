// The spectrum of 3 to 15 real numbers, for powers of two see short.h. Callers know these results to the last
// bit: every sum stands as it is bracketed here, and no product is fused with a sum.
#pragma once

#include "transforms/dft_butterflies.h"

namespace zep::ZEP_VARIANT::dft {

template <class T>
struct Bin {  // of real numbers: bin 0 has no imaginary part
  T re, im;
};

// u(0) ... u(Q - 1) for a prime Q. kLate: the number without a partner is added last.
template <int Q, bool kScaled, bool kLate, class T, class U>
ZEP_INLINE void primeBins(U u, T scale, Bin<T>* g) {
  constexpr int M = Q / 2;
  const auto scaled = [&](T x) { return kScaled ? x * scale : x; };
  const T x = scaled(u(0));
  T a[M + 1], b[M + 1];
#pragma GCC unroll 8
  for (int j = 1; j <= M; ++j) a[j] = scaled(u(j) + u(Q - j)), b[j] = scaled(u(j) - u(Q - j));
#pragma GCC unroll 8
  for (int k = 0; k <= M; ++k) {
    const auto term = [&](int j) { return k ? a[j] * T(cosine<Q>(j * k)) : a[j]; };
    T sum = kLate ? term(1) : x + term(1), odd = b[1] * T(-sine<Q>(k));
#pragma GCC unroll 8
    for (int j = 2; j <= M; ++j) sum = sum + term(j), odd = odd + b[j] * T(-sine<Q>(j * k));
    g[k] = {kLate ? sum + x : sum, odd};
  }
}

// Calls out(k, re, im) for k = 0 to N / 2.
template <int N, bool kScaled, class T, class Out>
[[gnu::flatten]] void shortDft(const T* x, T scale, Out out) {
  constexpr T c = T(-0.5), s = T(-0.8660254037844386);
  if constexpr (N == 3 || N == 5 || N == 7 || N == 11 || N == 13) {
    Bin<T> g[N / 2 + 1];
    primeBins<N, kScaled, false>([&](int j) { return x[j]; }, scale, g);
    out(0, g[0].re, T(0));
#pragma GCC unroll 8
    for (int k = 1; k <= N / 2; ++k) out(k, g[k].re, g[k].im);
  } else {
    constexpr int Q = N % 5 == 0 ? 5 : N == 14 ? 7 : 3, P = N / Q;  // P groups of Q
    Bin<T> g[P][Q / 2 + 1];
    const auto group = [&]<int R>(std::integral_constant<int, R>) {
      constexpr bool kLast = kScaled && Q > 3 && R > 0;
      primeBins<Q, kScaled, kLast>([&](int m) { return x[N == 9 ? R + 3 * m : (Q * R + P * m) % N]; }, scale,
                                   g[R]);
    };
    [&]<int... R>(std::integer_sequence<int, R...>) { (group(std::integral_constant<int, R>{}), ...); }
    (std::make_integer_sequence<int, P>{});
    // Bin i of three complex numbers, and its conjugate
    const auto sum3 = [&](int i, const Bin<T>& a, const Bin<T>& b, const Bin<T>& d) -> Bin<T> {
      const Bin<T> t{b.re + d.re, b.im + d.im}, u{b.re - d.re, b.im - d.im};
      if (i == 0) return {t.re + a.re, t.im + a.im};
      const T p = t.re * c + a.re, q = t.im * c + a.im;
      return i == 1 ? Bin<T>{p - u.im * s, q + u.re * s} : Bin<T>{p + u.im * s, q - u.re * s};
    };
    const auto mirrored3 = [&](int i, const Bin<T>& a, const Bin<T>& b, const Bin<T>& d) -> Bin<T> {
      const Bin<T> t{b.re + d.re, b.im + d.im}, u{b.re - d.re, b.im - d.im};
      if (i == 0) return {t.re + a.re, -(t.im + a.im)};
      return {t.re * c + a.re + u.im * s, u.re * s - (t.im * c + a.im)};  // i = 2
    };
    if constexpr (N == 9) {
      const auto turned = [](Bin<T> v, T wc, T ws) {
        return Bin<T>{wc * v.re - ws * v.im, wc * v.im + ws * v.re};
      };
      const Bin<T> b = turned(g[1][1], T(0.766044443118978), T(-0.6427876096865394)),
                   d = turned(g[2][1], T(0.17364817766693036), T(-0.984807753012208));
      const T t = g[1][0].re + g[2][0].re;
      out(0, t + g[0][0].re, T(0)), out(3, t * c + g[0][0].re, (g[1][0].re - g[2][0].re) * s);
      const Bin<T> x1 = sum3(0, g[0][1], b, d), x4 = sum3(1, g[0][1], b, d), x2 = mirrored3(2, g[0][1], b, d);
      out(1, x1.re, x1.im), out(4, x4.re, x4.im), out(2, x2.re, x2.im);
    } else {
      const auto bin = [&]<int K>(std::integral_constant<int, K>) {
        constexpr int k1 = K % P, k2 = K % Q;
        constexpr bool mirrored = k2 > Q / 2, real = k2 == 0;
        const auto at = [&](int r) {
          const Bin<T> v = g[r][mirrored ? Q - k2 : k2];
          return Bin<T>{v.re, mirrored ? -v.im : v.im};
        };
        if constexpr (P == 2) {
          const Bin<T> a = at(0), b = at(1);
          out(K, k1 ? a.re - b.re : a.re + b.re, real ? T(0) : k1 ? a.im - b.im : a.im + b.im);
        } else if constexpr (P == 3) {
          if constexpr (real) {
            const T t = g[1][0].re + g[2][0].re;
            if constexpr (k1 == 0)
              out(K, t + g[0][0].re, T(0));
            else
              out(K, t * c + g[0][0].re, -((g[1][0].re - g[2][0].re) * s));  // k = 5
          } else {
            const Bin<T> v = mirrored ? mirrored3((3 - k1) % 3, g[0][Q - k2], g[1][Q - k2], g[2][Q - k2])
                                      : sum3(k1, g[0][k2], g[1][k2], g[2][k2]);
            out(K, v.re, v.im);
          }
        } else {
          const Bin<T> a = at(0), b = at(1), e = at(2), f = at(3);
          const Bin<T> t0{a.re + e.re, a.im + e.im}, t1{a.re - e.re, a.im - e.im},
              t2{b.re + f.re, b.im + f.im}, t3{b.re - f.re, b.im - f.im};
          if constexpr (real)
            out(K, k1 == 0 ? t0.re + t2.re : k1 == 2 ? t0.re - t2.re : t1.re, k1 == 3 ? t3.re : T(0));
          else if constexpr (k1 % 2 == 0)
            out(K, k1 ? t0.re - t2.re : t0.re + t2.re, k1 ? t0.im - t2.im : t0.im + t2.im);
          else
            out(K, k1 == 1 ? t1.re + t3.im : t1.re - t3.im, k1 == 1 ? t1.im - t3.re : t1.im + t3.re);
        }
      };
      [&]<int... K>(std::integer_sequence<int, K...>) { (bin(std::integral_constant<int, K>{}), ...); }
      (std::make_integer_sequence<int, N / 2 + 1>{});
    }
  }
}

// X(0) to X(length / 2); src and dst may be the same.
template <bool kScaled, class T>
void shortDft(int length, const T* src, T* dst, T scale) {
  const auto put = [=](int k, T re, T im) { dst[2 * k] = re, dst[2 * k + 1] = im; };  // after all is read
  [&]<int... I>(std::integer_sequence<int, I...>) {
    ((length == I && (shortDft<I, kScaled>(src, scale, put), true)) || ...);
  }
  (std::integer_sequence<int, 3, 5, 6, 7, 9, 10, 11, 12, 13, 14, 15>{});
}

}  // namespace zep::ZEP_VARIANT::dft
