// Transforms of 2^order real samples, and of half as many complex points: the algorithm of Cooley and Tukey,
// decimation in time, with the radices of fft_radices.h.
//
// Two samples are a point. The points go through passes: firstPass() transforms some that are far apart and
// puts all in bit-reversed order, each middlePass() joins transforms to larger ones, and lastPassToSpectrum()
// makes the spectrum of the samples on the way. The way back begins with that step, and is a forward
// transform whose real and imaginary parts have changed places.
//
// Up to 16 samples fft_short.h has formulas. Some more have two passes, whose sizes are constants.
#pragma once

#include "transforms/fft.h"
#include "transforms/fft_passes.h"
#include "transforms/fft_short.h"

namespace zep::ZEP_VARIANT {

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
  static constexpr bool kScaledInput = kSingle<T> && kVariant == 3 && M == 6;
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
    alignas(64) T buf[2 * n];
    const Vec<T, W> s(kScaledInput ? scale : 1);
    const auto in = pointsOfSpectrum<T, W>(src, n, halfRoots);
    firstPass<T, W, A>([=](s64 k, bool upper) { return s * in(k, upper); }, buf, n);
    lastPass<T, W, B, kScaled>(buf, n, twiddles, kScaledInput ? 1 : scale,
                               [=](s64 k, auto z) { Points<T, W>::storePairs(dst + 2 * k, swap(z)); });
  }
};

template <class T>
inline constexpr int kMostTwoPasses = [] {  // the largest m whose transforms have two
  int m = 4;
  while (kRadices<T>.rows[m + 1].count == 2) ++m;
  return m;
}();

// ---- Any number of passes

// The passes of one transform of the 2^m points that a record is for
template <class T, int W>
class Passes {
 public:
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
    middle(points, n, n / sizeOf(plan.r[plan.count - 1]));
    return points;
  }

  template <class F>
  void last(F f) {  // f(radix, twiddles, halfRoots) runs it
    next([&](auto radix, auto twiddles) { f(radix, twiddles, decltype(twiddles){halfRoots}); });
  }

  template <class F>
  void withHalfRoots(F f) const {
    withTwiddles(halfRoots, n / 2, f);
  }

 private:
  template <class In>
  void first(In in, T* points, s64 count) {
    pass = 1, columns = sizeOf(plan.r[0]), table = halfRoots + twiddlesLength(1, n / 2, n / 2 >= madeFrom);
    if constexpr (W == 8)
      if (columns == 8) return firstPass<T, W, 8>(in, points, count);
    if constexpr (W <= 4 || kSingle<T>) firstPass<T, W, W <= 4 ? 4 : 16>(in, points, count);
  }

  void middle(T* points, s64 count, s64 end) {  // until transforms of `end` points are done
    if constexpr (W == kLanes<T>)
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
    if constexpr (W == kLanes<T>)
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

// Calls f(passes) with as many lanes as the points of the record need.
template <class T, class F>
void withPasses(const FftRecord<T>* record, F f) {
  const auto run = [&]<int W>(std::integral_constant<int, W>) {
    Passes<T, W> passes(record);
    f(passes);
  };
  const int m = record->order - 1;
  if constexpr (lanesFor<T>(8) > lanesFor<T>(6))
    if (m >= 8) return run(std::integral_constant<int, lanesFor<T>(8)>{});
  if constexpr (lanesFor<T>(6) > lanesFor<T>(4))
    if (m >= 6) return run(std::integral_constant<int, lanesFor<T>(6)>{});
  run(std::integral_constant<int, lanesFor<T>(4)>{});
}

template <class T>
[[gnu::noinline]] void forwardInPasses(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const s64 n = s64{1} << (record->order - 1);
  withPasses(record, [&]<int W>(Passes<T, W>& passes) {
    const auto in = [=](s64 k, bool) { return Points<T, W>::loadPairs(src + 2 * k); };
    const T* const points = passes.runAllButLast(in, src, dst, work);
    passes.last([=]<int R>(std::integral_constant<int, R>, auto twiddles, auto halfRoots) {
      lastPassToSpectrum<T, W, R>(points, dst, n, twiddles, halfRoots, record->scales.forward);
    });
  });
}

template <class T>
[[gnu::noinline]] void inverseInPasses(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const s64 n = s64{1} << (record->order - 1);
  withPasses(record, [&]<int W>(Passes<T, W>& passes) {
    using P = Points<T, W>;
    const T* points = nullptr;
    passes.withHalfRoots([&](auto halfRoots) {
      if (src == dst && n > s64{1} << kMostBuffered<T>) {  // tiles would overwrite what others still read
        putPointsOfSpectrum<T, W>(dst, n, halfRoots);
        const auto in = [=](s64 k, bool) { return swap(P::loadPairs(src + 2 * k)); };
        points = passes.runAllButLast(in, src, dst, work);
      } else {
        points = passes.runAllButLast(pointsOfSpectrum<T, W>(src, n, halfRoots), src, dst, work);
      }
    });
    passes.last([=]<int R>(std::integral_constant<int, R>, auto twiddles, auto) {
      lastPass<T, W, R>(points, n, twiddles, record->scales.inverse,
                        [=](s64 k, auto z) { P::storePairs(dst + 2 * k, swap(z)); });
    });
  });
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

template <bool kInverse, class T>
[[gnu::noinline]] void transformPoints(const FftRecord<T>* record, const T* src, T* dst, void* work,
                                       T scale) {
  const int m = record->order - 1, n = 1 << m;
  const auto directed = [](auto z) { return kInverse ? swap(z) : z; };
  if (m < 4) {  // by the definition
    Complex<T> x[8];
    for (int i = 0; i < n; ++i) x[i] = directed(Complex<T>{src[2 * i], src[2 * i + 1]});
    for (int k = 0; k < n; ++k) {
      Complex<T> sum{0, 0};
      for (int i = 0; i < n; ++i) sum = sum + x[i] * rootOf1024<T>(i * k << (10 - m));
      sum = directed(scale * sum);
      dst[2 * k] = sum.re, dst[2 * k + 1] = sum.im;
    }
    return;
  }
  withPasses(record, [&]<int W>(Passes<T, W>& passes) {
    using P = Points<T, W>;
    const auto in = [=](s64 k, bool) { return directed(P::loadPairs(src + 2 * k)); };
    const T* const points = passes.runAllButLast(in, src, dst, work);
    passes.last([=]<int R>(std::integral_constant<int, R>, auto twiddles, auto) {
      lastPass<T, W, R>(points, n, twiddles, scale,
                        [=](s64 k, auto z) { P::storePairs(dst + 2 * k, directed(z)); });
    });
  });
}

}  // namespace zep::ZEP_VARIANT
