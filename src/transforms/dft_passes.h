// The passes of a transform of any length: the algorithm of Cooley and Tukey with mixed radices. The points
// stand in two planes, real and imaginary parts apart: a pass may start at any of them and take any number at
// a time, where those of the FFT take whole blocks.
//
// Some say that they are not inlined: clang would make one function of all, which takes the stack of each.
#pragma once

#include "transforms/dft_butterflies.h"

namespace zep::ZEP_VARIANT::dft {

template <class T>
struct Planes {
  T *re, *im;
  template <int W>
  ZEP_INLINE Complex<Vec<T, W>> get(s64 k) const {
    return {load<W>(re + k), load<W>(im + k)};
  }
  template <int W>
  ZEP_INLINE void put(s64 k, Complex<Vec<T, W>> z) const {
    store(re + k, z.re), store(im + k, z.im);
  }
};

// ---- Points in any order to transforms of a few points

// Stores the first `wanted` of r results for W columns, from i on: those of lane l at the points from
// place(l) on, no more than r of them.
template <int W, class T, class In, class F>
ZEP_INLINE void putColumns(In result, int r, int wanted, Planes<T> to, F place, int i = 0) {
  constexpr bool hasHalves = W * sizeof(T) > 16;
  const int end = !hasHalves ? wanted : r < W ? 0 : wanted - W / 2;
#pragma GCC unroll 16
  for (; i < end; i += W) {
    const int k = i + W > r ? r - W : i;
    Vec<T, W> re[W], im[W];
#pragma GCC unroll 8
    for (int l = 0; l < W; ++l) re[l] = result(k + l).re, im[l] = result(k + l).im;
    Points<T, W>::transpose(re), Points<T, W>::transpose(im);
#pragma GCC unroll 8
    for (int l = 0; l < W; ++l) to.template put<W>(place(l) + k, {re[l], im[l]});
  }
  if constexpr (hasHalves)
    if (i < wanted) {  // few are left: one half of the columns after the other
      putColumns<W / 2>([&](int k) { return lower(result(k)); }, r, wanted, to, place, i);
      putColumns<W / 2>([&](int k) { return upper(result(k)); }, r, wanted, to,
                        [&](int lane) { return place(lane + W / 2); }, i);
    }
}

// Column c < columns has the points c, c + columns ... of src. Where there are fewer than W, src goes on
// after its end, and `place` leads the others past the n points.
template <class T, int W, class R>
[[gnu::flatten]] void firstPass(R radix, const T* src, Planes<T> to, s64 columns, const int* place) {
  using P = Points<T, W>;
  using C = Complex<Vec<T, W>>;
  for (s64 i = 0; i < columns; i += W) {
    const s64 c = i && i + W > columns ? columns - W : i;
    const T* const from = hidden(src + 2 * c);  // or an address for each row is counted up in memory
    C z[R::kMost];
    radix.template transform<Vec<T, W>>([&](int j) { return P::loadPairs(from + 2 * j * columns); },
                                        [&](int k, C x) { z[k] = x; });
    putColumns<W>([&](int k) { return z[k]; }, radix.n, radix.n, to,
                  [=](int lane) { return place[c + P::pointIn(lane)]; });
  }
}

// The same for real numbers and an odd radix. Two columns are the parts of complex numbers.
template <class T, int W, class R>
[[gnu::flatten, gnu::noinline]] void firstPassOfReal(R radix, const T* src, Planes<T> to, s64 columns,
                                                     const int* place) {
  using V = Vec<T, W>;
  using C = Complex<V>;
  const s64 last = columns > W ? columns - W : 0;
  for (s64 i = 0; i < columns; i += 2 * W) {
    const s64 c = i < last ? i : last, d = i + W < last ? i + W : last;
    C z[R::kMost + 1];
    radix.template transform<V>(
        [&](int j) {
          return C{load<W>(src + c + j * columns), load<W>(src + d + j * columns)};
        },
        [&](int k, C x) { z[k] = V(0.5f) * x; });
    z[radix.n] = z[0];
    const auto put = [&](s64 column, auto part) {
      putColumns<W>([&](int k) { return part(z[k], z[radix.n - k]); }, radix.n, radix.n / 2 + 1, to,
                    [=](int lane) { return place[column + lane]; });
    };
    put(c, [](C a, C b) { return C{a.re + b.re, a.im - b.im}; });
    put(d, [](C a, C b) { return C{a.im + b.im, b.re - a.re}; });
  }
}

// ---- Groups of transforms to larger ones. Every pass has a table of twiddle factors: r - 1 blocks for
// every W columns.

// How many of the columns a pass computes: the transforms of real numbers have mirrored halves.
constexpr s64 columnsOf(s64 span, int lanes, bool real) {
  return !real ? span : span / 2 + 1 < lanes ? lanes : span / 2 + 1;
}

// Every r transforms of `span` points become one. The columns that fill no vector are read first and written
// last. The others fill one at least: a loop that might not run has g++ 14 warn of `rest`.
template <class T, int W, bool kReal, class R>
[[gnu::flatten, gnu::noinline]] void laterPass(R radix, Planes<T> p, s64 n, s64 span, const T* twiddles) {
  using C = Complex<Vec<T, W>>;
  const s64 columns = columnsOf(span, W, kReal), step = 2 * W * (radix.n - 1);
  for (s64 g = 0; g < n; g += radix.n * span) {
    const T* w = twiddles;
    const auto transform = [&](s64 k, auto out) {
      radix.template transform<Vec<T, W>>(
          [&](int s) {
            const C z = p.template get<W>(g + k + s * span);
            return s ? z * blockAt<W>(w, s - 1) : z;
          },
          out);
      w += step;
    };
    const auto put = [&](s64 k, int s, C z) {
      if (kReal && 2 * s > radix.n)  // the conjugates of the mirrored points
        p.template put<W>(g + (radix.n - s) * span - k - W + 1, {reverse(z.re), -reverse(z.im)});
      else
        p.template put<W>(g + k + s * span, z);
    };
    C rest[R::kMost];
    if (columns % W) transform(columns - W, [&](int s, C z) { rest[s] = z; });
    s64 k = 0;
    do transform(k, [&](int s, C z) { put(k, s, z); });
    while ((k += W) + W <= columns);
    if (columns % W)
#pragma GCC unroll 16
      for (int s = 0; s < radix.n; ++s) put(columns - W, s, rest[s]);
  }
}

// ---- Convolution. The way to the spectrum takes the passes backwards, with the twiddles behind the
// butterflies, and leaves the points as the way back begins: nothing has to be put in order.

template <class T, int W, class R>  // span is a multiple of W
[[gnu::flatten]] void passBackwards(R radix, Planes<T> p, s64 n, s64 span, const T* twiddles) {
  using C = Complex<Vec<T, W>>;
  for (s64 g = 0; g < n; g += radix.n * span) {
    const T* w = twiddles;
    for (s64 k = g; k < g + span; k += W, w += 2 * W * (radix.n - 1))
      radix.template transform<Vec<T, W>>(
          [&](int s) { return p.template get<W>(k + s * span); },
          [&](int s, C z) { p.template put<W>(k + s * span, s ? z * blockAt<W>(w, s - 1) : z); });
  }
}

// Between the two ways: runs of R points, W at a time, are transformed, multiplied by the filter and
// transformed back. Without a filter the spectrum goes to `spectrum`, which makes it one. n is a multiple of
// R * W, R one of W.
template <class T, int W, int R>
[[gnu::flatten]] void turningPass(Planes<T> p, s64 n, const T* filter, T* spectrum) {
  using V = Vec<T, W>;
  using C = Complex<V>;
  const auto across = [](V* v) {
#pragma GCC unroll 4
    for (int i = 0; i < R; i += W) Points<T, W>::transpose(v + i);
  };
  for (s64 k = 0; k < n; k += R * W) {
    const auto place = [k](int j) { return k + j % W * R + j / W * W; };
    V re[R], im[R];
#pragma GCC unroll 16
    for (int j = 0; j < R; ++j) re[j] = load<W>(p.re + place(j)), im[j] = load<W>(p.im + place(j));
    across(re), across(im);
    // Both ways share this code: twice as much would drive other passes out of the cache of instructions.
    for (bool isBack = false;; isBack = true) {
      butterfly<R, V>(
          [&](int j) {
            return C{re[j], im[j]};
          },
          [&](int j, C x) { re[j] = x.re, im[j] = x.im; });
      if (isBack || !filter) break;
#pragma GCC unroll 16
      for (int j = 0; j < R; ++j, filter += 2 * W) {
        const C z = C{re[j], im[j]} * blockAt<W>(filter, 0);
        re[j] = z.im, im[j] = z.re;
      }
    }
    if (!filter) {
      for (int j = 0; j < R; ++j, spectrum += 2 * W) store(spectrum, re[j]), store(spectrum + W, im[j]);
      continue;
    }
    across(re), across(im);
#pragma GCC unroll 16
    for (int j = 0; j < R; ++j) p.template put<W>(place(j), {re[j], im[j]});
  }
}

}  // namespace zep::ZEP_VARIANT::dft
