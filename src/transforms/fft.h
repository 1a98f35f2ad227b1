// Real transforms of 2^order points with a record of their own: its tables, and both directions.
#pragma once

#include "transforms/fft_short.h"
#include "transforms/fft_sizes.h"

namespace zep::ZEP_VARIANT {

template <class T>
T* up64(T* p) {
  return reinterpret_cast<T*>(up64(s64(reinterpret_cast<std::uintptr_t>(p))));
}

// What precedes the tables
template <class T>
struct alignas(64) FftRecord {
  int kind, order, hint;
  int needsWork;  // whether the transforms need a buffer
  int madeFrom;   // the columns of the passes that make their factors
  T forwardScale, inverseScale;
};

template <class T>
const T* tables(const FftRecord<T>* record) {
  return record->order <= 10 ? constantTables<T>(record->order - 1) : reinterpret_cast<const T*>(record + 1);
}

// madeFrom: less makes the tables shorter, and the transforms a little slower.
template <class T>
void putRecord(FftRecord<T>* record, int order, int flag, int hint, int madeFrom = kNeverMade) {
  const double n = double(s64{1} << order);
  const T scale = T(flag == 4 ? 1 / __builtin_sqrt(n) : 1 / n);
  record->order = order, record->hint = hint, record->needsWork = order > kBufferless<T>;
  record->forwardScale = flag == 1 || flag == 4 ? scale : 1;
  record->inverseScale = flag == 2 || flag == 4 ? scale : 1;
  record->madeFrom = kNeverMade;
  if (order <= 10) return;
  if (kVariant == 5 || order - 1 > kStored<T>)  // ... in the last pass too, which has n / 16 columns or more
    madeFrom = int(smallest(madeFrom, 512, s64{1} << (order - 4)));
  record->madeFrom = madeFrom;
  putTables<T, kLanes<T>>(reinterpret_cast<T*>(record + 1), order - 1, madeFrom, [=](s64 t) {
    const Z<double> z = rootOf(t, order);
    return Z<T>{T(z.re), T(z.im)};
  });
}

// Calls f(lanes) with as many lanes as transforms of 2^m complex points use.
template <class T, class F>
auto withLanes(int m, F f) {
  if constexpr (lanesFor<T>(8) > lanesFor<T>(6))
    if (m >= 8) return f(std::integral_constant<int, lanesFor<T>(8)>{});
  if constexpr (lanesFor<T>(6) > lanesFor<T>(4))
    if (m >= 6) return f(std::integral_constant<int, lanesFor<T>(6)>{});
  return f(std::integral_constant<int, lanesFor<T>(4)>{});
}

// Runs all passes but the last, with `in` as for firstPass(), and returns where: in dst if it may serve, else
// in the caller's buffer or, for short ones, in `own`.
template <class T, int W, class In>
T* runPasses(Transform<T, W>& t, int order, In in, const T* src, T* dst, void* work, T* own) {
  const s64 n = s64{1} << order >> 1;
  const bool aligned = reinterpret_cast<std::uintptr_t>(dst) % 64 == 0, isWhole = order - 1 <= kWhole<T>;
  T* buf = order <= kBufferless<T> ? own : up64(static_cast<T*>(work));
  if (src == dst && !isWhole) {
    t.tiles(in, dst, buf);
    buf = dst;
  } else {
    if (order > kBufferless<T> && (aligned || !isWhole) && src != dst) buf = dst;
    t.first(in, buf, n);
  }
  t.middle(buf, n, t.beforeLast());
  return buf;
}

// Makes the points 2 Z(k), parts exchanged, of the spectrum at src.
template <class T, int W, class H>
auto merged(const T* src, s64 n, H half) {
  return [=](s64 k, bool upper) {
    using P = Points<T, W>;
    using V = Vec<T, W>;
    Z<V> x = P::loadPairs(src + 2 * k), y = P::backwards(P::loadPairs(src + 2 * (n - k - W + 1)));
    if (!upper && k == 0) x.im.r[0] = y.im.r[0] = 0;  // X(0) and X(n) are real, whatever is stored
    const Z<V> w = half(upper ? k - n / 2 : k, 0, 1);
    return swap(merge(x, y, upper ? Z<V>{w.im, -w.re} : w));
  };
}

// The same for all points, in place. They end where X(n) stands, which stays as it is.
template <class T, int W, class H>
void mergeInPlace(T* x, s64 n, H half) {
  using P = Points<T, W>;
  const T last[2] = {x[2 * n], x[2 * n + 1]};
  x[1] = x[2 * n + 1] = 0;
  for (s64 k = 0; k < n / 2; k += W) {
    T *const low = x + 2 * k, *const high = x + 2 * (n - k - W + 1);
    const Z<Vec<T, W>> a = P::loadPairs(low), b = P::backwards(P::loadPairs(high)), w = half(k, 0, 1);
    P::storePairs(low, merge(a, b, w));
    P::storePairs(high, P::backwards(merge(b, a, {-w.re, w.im})));
  }
  x[n] *= 2, x[n + 1] *= -2;
  x[2 * n] = last[0], x[2 * n + 1] = last[1];
}

// Calls f(M) if transforms of 2^M complex points have two passes, and returns whether they have.
template <class T, class F>
ZEP_INLINE bool withTwoPasses(int m, F f) {
  const auto run = [&]<int M>(std::integral_constant<int, M> order) {
    constexpr bool yes = kRadices<T>.rows[M].count == 2;
    if constexpr (yes) f(order);
    return yes;
  };
  switch (m) {
    case 4:
      return run(std::integral_constant<int, 4>{});
    case 5:
      return run(std::integral_constant<int, 5>{});
    case 6:
      return run(std::integral_constant<int, 6>{});
    case 7:
      return run(std::integral_constant<int, 7>{});
    default:
      return false;
  }
}

// Up to 2^7 real points of floats the place of the scale decides the last bit in variants 0 to 3.
template <class T, int M>
struct TwoPasses {
  static constexpr int W = lanesFor<T>(M), A = kRadices<T>.rows[M].r[0], B = kRadices<T>.rows[M].r[1];
  static constexpr s64 n = 1 << M;
  static constexpr bool kScaledInput = kSingle<T> && kVariant == 3 && M == 6;
  static constexpr Scaled kScaled =
      kSingle<T> && kVariant < 3 && M == 4 ? Scaled::firstSums : Scaled::results;
  using F = Factors<T, W, false>;
  static constexpr F half{kConstants<T, M>.table}, factors{half.w + factorsLength(1, n / 2, false)};

  [[gnu::flatten]] static void forward(const T* src, T* dst, T scale) {
    alignas(64) T buf[2 * n];
    const Vec<T, W> s(kScaledInput ? scale : 1);
    firstPass<T, W, A>([=](s64 k, bool) { return s * Points<T, W>::loadPairs(src + 2 * k); }, buf, n);
    lastPassSplit<T, W, B, kScaled, sizeOf(A) == W>(buf, dst, n, factors, half, kScaledInput ? 1 : scale);
  }
  [[gnu::flatten]] static void inverse(const T* src, T* dst, T scale) {
    alignas(64) T buf[2 * n];
    const Vec<T, W> s(kScaledInput ? scale : 1);
    const auto in = merged<T, W>(src, n, half);
    firstPass<T, W, A>([=](s64 k, bool upper) { return s * in(k, upper); }, buf, n);
    lastPass<T, W, B, kScaled>(buf, n, factors, kScaledInput ? 1 : scale,
                               [=](s64 k, auto z) { Points<T, W>::storePairs(dst + 2 * k, swap(z)); });
  }
};

template <class T>
[[gnu::noinline]] void forwardLong(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const int order = record->order, m = order - 1;
  withLanes<T>(m, [&]<int W>(std::integral_constant<int, W>) {
    alignas(64) T own[1 << kBufferless<T>];
    Transform<T, W> t(m, record->madeFrom, tables(record));
    const auto in = [=](s64 k, bool) { return Points<T, W>::loadPairs(src + 2 * k); };
    const T* const buf = runPasses(t, order, in, src, dst, work, own);
    t.last([=]<int R>(std::integral_constant<int, R>, auto factors, auto half) {
      lastPassSplit<T, W, R>(buf, dst, s64{1} << m, factors, half, record->forwardScale);
    });
  });
}

template <class T>
[[gnu::noinline]] void inverseLong(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const int order = record->order, m = order - 1;
  withLanes<T>(m, [&]<int W>(std::integral_constant<int, W>) {
    alignas(64) T own[1 << kBufferless<T>];
    const s64 n = s64{1} << m;
    Transform<T, W> t(m, record->madeFrom, tables(record));
    const T* buf = nullptr;
    t.withHalf([&](auto half) {
      if (src == dst && m > kWhole<T>) {
        mergeInPlace<T, W>(dst, n, half);
        const auto in = [=](s64 k, bool) { return swap(Points<T, W>::loadPairs(src + 2 * k)); };
        buf = runPasses(t, order, in, src, dst, work, own);
      } else {
        buf = runPasses(t, order, merged<T, W>(src, n, half), src, dst, work, own);
      }
    });
    t.last([=]<int R>(std::integral_constant<int, R>, auto factors, auto) {
      lastPass<T, W, R>(buf, n, factors, record->inverseScale,
                        [=](s64 k, auto z) { Points<T, W>::storePairs(dst + 2 * k, swap(z)); });
    });
  });
}

// 2^order samples to the points X(0) to X(N / 2) of their spectrum
template <class T>
void forward(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const int order = record->order;
  const T scale = record->forwardScale;
  if (order <= 4) {
    withShortOrder(order, [&]<int O>(std::integral_constant<int, O>) { forwardShort<O>(src, dst, scale); });
    if (order) dst[s64{1} << order] = dst[1], dst[(s64{1} << order) + 1] = 0;
    dst[1] = 0;
  } else if (!withTwoPasses<T>(order - 1, [&]<int M>(std::integral_constant<int, M>) {
               TwoPasses<T, M>::forward(src, dst, scale);
             })) {
    forwardLong(record, src, dst, work);
  }
}

// ... and back
template <class T>
void inverse(const FftRecord<T>* record, const T* src, T* dst, void* work) {
  const int order = record->order;
  const T scale = record->inverseScale;
  if (order <= 4)
    withShortOrder(order, [&]<int O>(std::integral_constant<int, O>) {
      inverseShort<O>(src, O ? src[1 << O] : 0, dst, scale);
    });
  else if (!withTwoPasses<T>(order - 1, [&]<int M>(std::integral_constant<int, M>) {
             TwoPasses<T, M>::inverse(src, dst, scale);
           }))
    inverseLong(record, src, dst, work);
}

// ---- Complex points, for transforms that stand on these

// X(k) = scale * the sum of x(j) e^(-+2 pi i j k / 2^m), with the record of real transforms of 2^(m + 1).
template <bool kInverse, class T>
[[gnu::noinline]] void transformPoints(const FftRecord<T>* record, const T* src, T* dst, void* work,
                                       T scale) {
  const int order = record->order, m = order - 1, n = 1 << m;
  const auto directed = [](auto z) { return kInverse ? swap(z) : z; };
  if (m < 4) {
    Z<T> x[8];
    for (int i = 0; i < n; ++i) x[i] = directed(Z<T>{src[2 * i], src[2 * i + 1]});
    for (int k = 0; k < n; ++k) {
      Z<T> sum{0, 0};
      for (int i = 0; i < n; ++i) sum = sum + turn(x[i], rootOf1024<T>(i * k << (10 - m)));
      sum = directed(scale * sum);
      dst[2 * k] = sum.re, dst[2 * k + 1] = sum.im;
    }
    return;
  }
  withLanes<T>(m, [&]<int W>(std::integral_constant<int, W>) {
    using P = Points<T, W>;
    alignas(64) T own[1 << kBufferless<T>];
    Transform<T, W> t(m, record->madeFrom, tables(record));
    const auto in = [=](s64 k, bool) { return directed(P::loadPairs(src + 2 * k)); };
    const T* const buf = runPasses(t, order, in, src, dst, work, own);
    t.last([=]<int R>(std::integral_constant<int, R>, auto factors, auto) {
      lastPass<T, W, R>(buf, s64{1} << m, factors, scale,
                        [=](s64 k, auto z) { P::storePairs(dst + 2 * k, directed(z)); });
    });
  });
}

}  // namespace zep::ZEP_VARIANT
