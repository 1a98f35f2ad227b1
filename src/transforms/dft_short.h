// The spectrum of 3 to 15 real numbers, by the algorithm of Good and Thomas where two factors have nothing in
// common; for powers of two see fft_short.h. Callers know these results to the last bit and to the sign of a
// zero: every sum stands as it is bracketed here, and no product is fused with a sum.
#pragma once

#include "simd/constants.h"
#include "transforms/dft_butterflies.h"

namespace zep::ZEP_VARIANT::dft {

template <class T>
struct Point {  // point 0 of real numbers has no imaginary part
  T re, im;
};

// Points 0 to Q / 2 of u(0) ... u(Q - 1) for a prime Q. kLate: the number without a partner is added last.
template <int Q, bool kScaled, bool kLate, class T, class U>
ZEP_INLINE void transformPrime(U u, T scale, Point<T>* points) {
  constexpr int M = Q / 2;
  const auto scaled = [&](T x) { return kScaled ? x * scale : x; };
  const T x = scaled(u(0));
  T a[M + 1], b[M + 1];
#pragma GCC unroll 8
  for (int j = 1; j <= M; ++j) a[j] = scaled(u(j) + u(Q - j)), b[j] = scaled(u(j) - u(Q - j));
#pragma GCC unroll 8
  for (int k = 0; k <= M; ++k) {
    const auto term = [&](int j) { return k ? a[j] * T(cosine<Q>(j * k)) : a[j]; };
    T even = kLate ? term(1) : x + term(1), odd = b[1] * T(-sine<Q>(k));
#pragma GCC unroll 8
    for (int j = 2; j <= M; ++j) even = even + term(j), odd = odd + b[j] * T(-sine<Q>(j * k));
    points[k] = {kLate ? even + x : even, odd};
  }
}

// ---- Point k of a few complex numbers, or its conjugate

template <class T>
inline constexpr T kThirdCosine = T(-0.5);
template <class T>
inline constexpr T kThirdSine = T(-0.8660254037844386);

template <class T>
ZEP_INLINE Point<T> ofThree(int k, Point<T> a, Point<T> b, Point<T> c) {
  const Point<T> s{b.re + c.re, b.im + c.im}, d{b.re - c.re, b.im - c.im};
  if (k == 0) return {s.re + a.re, s.im + a.im};
  const T re = s.re * kThirdCosine<T> + a.re, im = s.im * kThirdCosine<T> + a.im;
  return k == 1 ? Point<T>{re - d.im * kThirdSine<T>, im + d.re * kThirdSine<T>}
                : Point<T>{re + d.im * kThirdSine<T>, im - d.re * kThirdSine<T>};
}
template <class T>
ZEP_INLINE Point<T> conjugateOfThree(int k, Point<T> a, Point<T> b, Point<T> c) {  // k is 0 or 2
  const Point<T> s{b.re + c.re, b.im + c.im}, d{b.re - c.re, b.im - c.im};
  if (k == 0) return {s.re + a.re, -(s.im + a.im)};
  return {s.re * kThirdCosine<T> + a.re + d.im * kThirdSine<T>,
          d.re * kThirdSine<T> - (s.im * kThirdCosine<T> + a.im)};
}

template <class T>
ZEP_INLINE Point<T> ofFour(int k, Point<T> a, Point<T> b, Point<T> c, Point<T> d) {
  const Point<T> s0{a.re + c.re, a.im + c.im}, d0{a.re - c.re, a.im - c.im};
  const Point<T> s1{b.re + d.re, b.im + d.im}, d1{b.re - d.re, b.im - d.im};
  return k == 0   ? Point<T>{s0.re + s1.re, s0.im + s1.im}
         : k == 1 ? Point<T>{d0.re + d1.im, d0.im - d1.re}
         : k == 2 ? Point<T>{s0.re - s1.re, s0.im - s1.im}
                  : Point<T>{d0.re - d1.im, d0.im + d1.re};
}

// ---- Composite lengths: P groups of Q numbers are transformed, then the points of all groups.

// Point K of N = P * Q, which have no common factor. The groups know their points 0 to Q / 2; the others are
// conjugates of these.
template <int K, int P, int Q, class T>
ZEP_INLINE Point<T> joinGroups(const Point<T> (&groups)[P][Q / 2 + 1]) {
  constexpr int k = K % P, q = K % Q;
  constexpr bool isMirrored = q > Q / 2, isReal = q == 0;
  const auto stored = [&](int r) { return groups[r][isMirrored ? Q - q : q]; };
  const auto of = [&](int r) {
    const Point<T> point = stored(r);
    return Point<T>{point.re, isMirrored ? -point.im : point.im};
  };
  if constexpr (P == 2) {
    const Point<T> a = of(0), b = of(1);
    return {k ? a.re - b.re : a.re + b.re, isReal ? T(0) : k ? a.im - b.im : a.im + b.im};
  } else if constexpr (P == 3 && isReal) {  // k is 0 or 2
    const T a = of(0).re, b = of(1).re, c = of(2).re;
    if (k == 0) return {b + c + a, T(0)};
    return {(b + c) * kThirdCosine<T> + a, -((b - c) * kThirdSine<T>)};
  } else if constexpr (P == 3) {
    return isMirrored ? conjugateOfThree((3 - k) % 3, stored(0), stored(1), stored(2))
                      : ofThree(k, stored(0), stored(1), stored(2));
  } else if constexpr (isReal) {
    const T a = of(0).re, b = of(1).re, c = of(2).re, d = of(3).re;
    return {k == 0 ? (a + c) + (b + d) : k == 2 ? (a + c) - (b + d) : a - c, k == 3 ? b - d : T(0)};
  } else {
    return ofFour(k, of(0), of(1), of(2), of(3));
  }
}

// 3 x 3 numbers, whose points are turned in between
template <class T, class Out>
ZEP_INLINE void joinNine(const Point<T> (&groups)[3][2], Out out) {
  const auto turned = [](Point<T> z, T cosine, T sine) {
    return Point<T>{cosine * z.re - sine * z.im, cosine * z.im + sine * z.re};
  };
  const Point<T> a = groups[0][1], b = turned(groups[1][1], T(0.766044443118978), T(-0.6427876096865394)),
                 c = turned(groups[2][1], T(0.17364817766693036), T(-0.984807753012208));
  const T first = groups[0][0].re, sum = groups[1][0].re + groups[2][0].re;
  out(0, {sum + first, T(0)});
  out(3, {sum * kThirdCosine<T> + first, (groups[1][0].re - groups[2][0].re) * kThirdSine<T>});
  out(1, ofThree(0, a, b, c)), out(4, ofThree(1, a, b, c)), out(2, conjugateOfThree(2, a, b, c));
}

// Calls out(k, point) for k = 0 to N / 2, when all of x is read.
template <int N, bool kScaled, class T, class Out>
[[gnu::flatten]] void shortDft(const T* x, T scale, Out out) {
  if constexpr (N == 3 || N == 5 || N == 7 || N == 11 || N == 13) {
    Point<T> points[N / 2 + 1];
    transformPrime<N, kScaled, false>([&](int j) { return x[j]; }, scale, points);
    points[0].im = 0;
    repeat<N / 2 + 1>([&](int k) { out(k, points[k]); });
  } else {
    constexpr int Q = N % 5 == 0 ? 5 : N == 14 ? 7 : 3, P = N / Q;
    Point<T> groups[P][Q / 2 + 1];
    repeat<P>([&]<int R>(std::integral_constant<int, R>) {
      constexpr bool kLate = kScaled && Q > 3 && R > 0;
      transformPrime<Q, kScaled, kLate>([&](int m) { return x[N == 9 ? R + 3 * m : (Q * R + P * m) % N]; },
                                        scale, groups[R]);
    });
    if constexpr (N == 9)
      joinNine(groups, out);
    else
      repeat<N / 2 + 1>([&]<int K>(std::integral_constant<int, K>) { out(K, joinGroups<K, P, Q>(groups)); });
  }
}

// X(0) to X(length / 2); src and dst may be the same.
template <bool kScaled, class T>
void shortDft(int length, const T* src, T* dst, T scale) {
  const auto put = [=](int k, Point<T> point) { dst[2 * k] = point.re, dst[2 * k + 1] = point.im; };
  [&]<int... N>(std::integer_sequence<int, N...>) {
    (void)((length == N && (shortDft<N, kScaled>(src, scale, put), true)) || ...);
  }
  (std::integer_sequence<int, 3, 5, 6, 7, 9, 10, 11, 12, 13, 14, 15>{});
}

}  // namespace zep::ZEP_VARIANT::dft
