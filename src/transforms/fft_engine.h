// Transforms of 2^order real samples, and of half as many complex points: the algorithm of Cooley and Tukey,
// decimation in time, with the radices of fft_radices.h.
//
// Two samples are a point. The points go through passes: firstPass() transforms some that are far apart and
// puts all in bit-reversed order, each middlePass() joins transforms to larger ones, and lastPassToSpectrum()
// makes the spectrum of the samples on the way. The way back begins with that step, and is a forward
// transform whose real and imaginary parts have changed places.
//
// Up to 16 samples fft_short.h has formulas, and up to 8 points dft_butterflies.h. Some more have two passes,
// whose sizes are constants.
#pragma once

#include "transforms/dft_butterflies.h"
#include "transforms/fft.h"
#include "transforms/fft_passes.h"
#include "transforms/fft_short.h"

namespace zep::ZEP_VARIANT {

// ---- How firstPass() reads points, and lastPass() writes them: on the way back their parts change places

template <bool kInverse, class T, int W>
auto pointsFrom(const T* src) {
  return [=](s64 k, bool) {
    const auto z = Points<T, W>::loadPairs(src + 2 * k);
    return kInverse ? swap(z) : z;
  };
}
template <bool kInverse, class T, int W>
auto pointsTo(T* dst) {
  return [=](s64 k, auto z) { Points<T, W>::storePairs(dst + 2 * k, kInverse ? swap(z) : z); };
}

// ---- From the spectrum back to points

// Reads, for firstPass(), the points 2 Z(k), parts exchanged, from the spectrum at src.
template <class T, int W, class H>
auto pointsOfSpectrum(const T* src, s64 n, H halfRoots) {
  return [=](s64 k, bool upper) {
    using P = Points<T, W>;
    using V = Vec<T, W>;
    Complex<V> x = P::loadPairs(src + 2 * k), y = P::backwards(P::loadPairs(src + 2 * (n - k - W + 1)));
    if (!upper && k == 0) x.im.r[0] = y.im.r[0] = 0;  // X(0) and X(n) are real, whatever is stored
    const Complex<V> w = halfRoots(upper ? k - n / 2 : k, 0, 1);
    return swap(fromSpectrum(x, y, upper ? Complex<V>{w.im, -w.re} : w));
  };
}

// Puts all of them, parts in order, in the place of the spectrum. They end where X(n) stands, which stays.
template <class T, int W, class H>
void putPointsOfSpectrum(T* x, s64 n, H halfRoots) {
  using P = Points<T, W>;
  const T last[2] = {x[2 * n], x[2 * n + 1]};
  x[1] = x[2 * n + 1] = 0;
  Complex<Vec<T, W>> behind = halfRoots(0, 0, 1);
  for (s64 k = 0; k < n / 2; k += W) {
    T *const low = x + 2 * k, *const high = x + 2 * (n - k - W + 1);
    const Complex<Vec<T, W>> a = P::loadPairs(low), b = P::backwards(P::loadPairs(high));
    P::storePairs(low, fromSpectrum(a, b, halfRoots(k, 0, 1)));
    // The upper points take their roots from the same places as above, or the last bits would be others.
    const Complex<Vec<T, W>> roots = halfRoots(n / 2 - k - W, 0, 1), w = P::backwards(roots, behind);
    P::storePairs(high, P::backwards(fromSpectrum(b, a, {w.im, -w.re})));
    behind = roots;
  }
  x[n] *= 2, x[n + 1] *= -2;
  x[2 * n] = last[0], x[2 * n + 1] = last[1];
}

// ---- Two passes: no plan to follow, and points that stay in the first-level cache

// Up to 2^7 samples of floats the place of the scale decides the last bit in variants 0 to 3.
template <class T, int M>
struct TwoPasses {
  static constexpr int W = lanesFor<T>(M), A = kRadices<T>.rows[M].r[0], B = kRadices<T>.rows[M].r[1];
  static constexpr s64 n = 1 << M;
  static constexpr bool kScaledInput = kSingle<T> && kVariant == 3 && (M == 5 || M == 6);
  static constexpr Scaled kScaled =
      kSingle<T> && kVariant < 3 && M == 4 ? Scaled::firstSums : Scaled::results;
  using F = Twiddles<T, W, false>;
  static constexpr F halfRoots{kConstants<T, M>.table},
      twiddles{halfRoots.table + twiddlesLength(1, n / 2, false)};

  [[gnu::flatten]] static void forward(const T* src, T* dst, T scale) {
    alignas(64) T buf[2 * n];
    const Vec<T, W> s(kScaledInput ? scale : 1);
    firstPass<T, W, A>([=](s64 k, bool) { return s * Points<T, W>::loadPairs(src + 2 * k); }, buf, n);
    lastPassToSpectrum<T, W, B, kScaled, sizeOf(A) == W>(buf, dst, n, twiddles, halfRoots,
                                                         kScaledInput ? 1 : scale);
  }
  [[gnu::flatten]] static void inverse(const T* src, T* dst, T scale) {
    run<true>(pointsOfSpectrum<T, W>(src, n, halfRoots), dst, scale);
  }
  template <bool kInverse>
  [[gnu::flatten]] static void transformPoints(const T* src, T* dst, T scale) {
    run<kInverse>(pointsFrom<kInverse, T, W>(src), dst, scale);
  }

 private:
  template <bool kInverse, class In>
  static void run(In in, T* dst, T scale) {
    alignas(64) T buf[2 * n];
    const Vec<T, W> s(kScaledInput ? scale : 1);
    firstPass<T, W, A>([=](s64 k, bool upper) { return s * in(k, upper); }, buf, n);
    lastPass<T, W, B, kScaled>(buf, n, twiddles, kScaledInput ? 1 : scale, pointsTo<kInverse, T, W>(dst));
  }
};

template <class T>
inline constexpr int kMostTwoPasses = [] {  // the largest m whose transforms have two
  int m = 4;
  while (kRadices<T>.rows[m + 1].count == 2) ++m;
  return m;
}();

// ---- Any number of passes

// The passes of one transform of the 2^m points that a record is for: three or more, which fill whole vectors
template <class T>
class Passes {
 public:
  static constexpr int W = kLanes<T>;

  explicit Passes(const FftRecord<T>* record)
      : order(record->order), madeFrom(record->madeFrom), halfRoots(record->tables()), table(halfRoots) {}

  // Runs all but the last one, with `in` as for firstPass(). Returns where the points are then: in dst if
  // that may serve, else in the caller's buffer or, if there are few, in here.
  template <class In>
  const T* runAllButLast(In in, const T* src, T* dst, void* work) {
    const bool isBuffered = m <= kMostBuffered<T>,
               isAligned = reinterpret_cast<std::uintptr_t>(dst) % 64 == 0;
    T* points = order <= kBufferless<T> ? few : up64(static_cast<T*>(work));
    if (src == dst && !isBuffered) {
      firstInTiles(in, dst, points);
      points = dst;
    } else {
      if (order > kBufferless<T> && src != dst && (isAligned || !isBuffered)) points = dst;
      first(in, points, n);
    }
    middle(points, n, n / plan.r[plan.count - 1]);
    return points;
  }

  template <class F>
  void last(F f) {  // f(radix, twiddles, halfRoots) runs it
    next([&](auto radix, auto twiddles) { f(radix, twiddles, decltype(twiddles){halfRoots}); });
  }
  template <bool kInverse>
  void lastToPoints(const T* points, T* dst, T scale) {
    next([=, n = n]<int R>(std::integral_constant<int, R>, auto twiddles) {
      lastPass<T, W, R>(points, n, twiddles, scale, pointsTo<kInverse, T, W>(dst));
    });
  }

  template <class F>
  void withHalfRoots(F f) const {
    withTwiddles(halfRoots, n / 2, f);
  }

 private:
  template <class In>
  void first(In in, T* points, s64 count) {
    pass = 1, columns = plan.r[0], table = halfRoots + twiddlesLength(1, n / 2, n / 2 >= madeFrom);
    firstPass<T, W, W <= 4 ? 4 : kSingle<T> ? 16 : 8>(in, points, count);
  }

  void middle(T* points, s64 count, s64 end) {  // until transforms of `end` points are done
    while (columns < end)
      next([&]<int R>(std::integral_constant<int, R>, auto twiddles) {
        middlePass<T, W, R>(points, count, columns, twiddles);
      });
  }

  // The passes up to transforms of kSquareSide points where not all have room in the work buffer. A tile is a
  // square of rows far apart; its results belong to the tile with the reversed number, so those two go
  // together, and dst may be the source.
  template <class In>
  void firstInTiles(In in, T* dst, T* work) {
    constexpr s64 side = kSquareSide<T>, points = side * side;
    const s64 row = n / side, count = row / side;
    const auto make = [&](s64 tile, T* to) {
      first([=](s64 k, bool upper) { return in(k / side * row + tile * side + k % side, upper); }, to,
            points);
      middle(to, points, side);
    };
    const auto put = [&](s64 tile, const T* from) {
      for (s64 i = 0; i < side; ++i)
        __builtin_memcpy(dst + 2 * (i * row + tile * side), from + 2 * i * side, 2 * side * sizeof(T));
    };
    for (s64 tile = 0, partner = 0; tile < count; partner = nextReversed(partner, tile++, count))
      if (tile <= partner) {
        make(tile, work);
        if (tile < partner) make(partner, work + 2 * points), put(tile, work + 2 * points);
        put(partner, work);
      }
  }

  template <class F>
  void next(F f) {  // f(radix, twiddles) runs the next pass
    const int radix = plan.r[pass++];
    withTwiddles(table, columns, [&](auto twiddles) {
      if (radix == 4)
        f(std::integral_constant<int, 4>{}, twiddles);
      else
        f(std::integral_constant<int, 8>{}, twiddles);
    });
    table += twiddlesLength(radix - 1, columns, columns >= madeFrom), columns *= radix;
  }

  template <class F>
  void withTwiddles(const T* from, s64 columns, F f) const {
    if (columns >= madeFrom) return f(Twiddles<T, W, true>{from});
    f(Twiddles<T, W, false>{from});
  }

  const int order, m = order - 1, madeFrom;
  const s64 n = s64{1} << m;
  const Radices& plan = kRadices<T>.rows[m];
  const T *const halfRoots, *table;  // of the next pass
  int pass = 0;
  s64 columns = 1;  // of the next pass: the points of the transforms that it joins
  alignas(64) T few[1 << kBufferless<T>];
};

template <class T>
[[gnu::noinline]] void forwardInPasses(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  constexpr int W = kLanes<T>;
  const s64 n = s64{1} << (record->order - 1);
  Passes<T> passes(record);
  const T* const points = passes.runAllButLast(pointsFrom<false, T, W>(src), src, dst, work);
  passes.last([=]<int R>(std::integral_constant<int, R>, auto twiddles, auto halfRoots) {
    lastPassToSpectrum<T, W, R>(points, dst, n, twiddles, halfRoots, record->scales.forward);
  });
}

template <class T>
[[gnu::noinline]] void inverseInPasses(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  constexpr int W = kLanes<T>;
  const s64 n = s64{1} << (record->order - 1);
  Passes<T> passes(record);
  const T* points = nullptr;
  passes.withHalfRoots([&](auto halfRoots) {
    if (src == dst && n > s64{1} << kMostBuffered<T>) {  // tiles would overwrite what others still read
      putPointsOfSpectrum<T, W>(dst, n, halfRoots);
      points = passes.runAllButLast(pointsFrom<true, T, W>(src), src, dst, work);
    } else {
      points = passes.runAllButLast(pointsOfSpectrum<T, W>(src, n, halfRoots), src, dst, work);
    }
  });
  passes.template lastToPoints<true>(points, dst, record->scales.inverse);
}

template <bool kInverse, class T>
[[gnu::noinline]] void transformInPasses(const FftRecord<T>* record, const T* src, T* dst, void* work,
                                         T scale) {
  Passes<T> passes(record);
  const auto in = pointsFrom<kInverse, T, kLanes<T>>(src);
  passes.template lastToPoints<kInverse>(passes.runAllButLast(in, src, dst, work), dst, scale);
}

// ---- Real samples

template <class T>
void forward(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const int order = record->order;
  const T scale = record->scales.forward;
  const auto isShort = withConstant<0, kMostShort>(order, [=](auto o) { forwardShort<o>(src, dst, scale); });
  if (isShort) return;
  const auto hasTwoPasses = withConstant<4, kMostTwoPasses<T>>(
      order - 1, [=](auto m) { TwoPasses<T, m>::forward(src, dst, scale); });
  if (!hasTwoPasses) forwardInPasses(record, src, dst, work);
}

template <class T>
void inverse(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const int order = record->order;
  const T scale = record->scales.inverse;
  const auto isShort = withConstant<0, kMostShort>(order, [=](auto o) { inverseShort<o>(src, dst, scale); });
  if (isShort) return;
  const auto hasTwoPasses = withConstant<4, kMostTwoPasses<T>>(
      order - 1, [=](auto m) { TwoPasses<T, m>::inverse(src, dst, scale); });
  if (!hasTwoPasses) inverseInPasses(record, src, dst, work);
}

// ---- Complex points, for transforms that stand on these

template <bool kInverse, int n, class T>
void transformFew(const T* src, T* dst, T scale) {
  const auto in = [=](int j) { return Complex<T>{src[2 * j], src[2 * j + 1]}; };
  dft::butterfly<n, T>(in, [=](int k, Complex<T> z) {
    T* const to = dst + 2 * (kInverse ? (n - k) % n : k);
    to[0] = scale * z.re, to[1] = scale * z.im;
  });
}

template <bool kInverse, class T>
void transformPoints(const FftRecord<T>* record, const T* src, T* dst, void* work, T scale) {
  const int order = record->order - 1;
  const auto areFew =
      withConstant<0, 3>(order, [=](auto m) { transformFew<kInverse, 1 << m>(src, dst, scale); });
  if (areFew) return;
  const auto hasTwoPasses = withConstant<4, kMostTwoPasses<T>>(
      order, [=](auto m) { TwoPasses<T, m>::template transformPoints<kInverse>(src, dst, scale); });
  if (!hasTwoPasses) transformInPasses<kInverse>(record, src, dst, work, scale);
}

}  // namespace zep::ZEP_VARIANT
