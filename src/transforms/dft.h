// The spectrum of any number of real points.
#pragma once

#include "transforms/dft_at_once.h"
#include "transforms/dft_short.h"
#include "transforms/dft_sizes.h"
#include "transforms/fft.h"

namespace zep::ZEP_VARIANT::dft {

// What stands at the start of a specification. The numbers say where its tables are.
template <class T>
struct DftSpec {
  int kind, length, points;  // an even length is transformed as half as many complex points
  Method method;
  bool isScaled, needsWork;
  T scale;
  int radix;  // of a transform at once, else 0
  int fft, order, roots, chirp, filter, halves;
  Plan plan;  // of the points, or of the convolution that replaces them; a transform at once has none
};

template <class T>
const T* tableAt(const DftSpec<T>& spec, int offset) {
  return reinterpret_cast<const T*>(&spec) + offset;
}

// ---- A prime number of points, directly. The powers g^a of a generator g take every j and k once, and j k
// becomes a sum of exponents: the factors of W outputs stand side by side in a table of cos and sin of 2 pi
// g^i / p.

template <class T>
constexpr int directRow(int points) {
  return 2 * (points / 2 + kWide<T>);
}

template <class T>
void addDirectTables(Tables<T>& tables, DftSpec<T>& spec) {
  const int p = spec.points, row = directRow<T>(p);
  int g = 2;
  for (int order = 0; order < p - 1; g += order < p - 1) {
    order = 1;
    for (int x = g; x != 1; x = x * g % p) ++order;
  }
  auto* powers = reinterpret_cast<u8*>(tables.add(p / s64(sizeof(T)) + 1));
  T* roots = tables.add(2 * row);
  spec.order = tables.offsetOf(powers), spec.roots = tables.offsetOf(roots);
  for (int i = 0, x = 1; i < row; ++i, x = x * g % p) {
    if (i < p / 2) powers[i] = u8(x);
    const auto z = root(x, p);
    roots[i] = T(z.re), roots[row + i] = T(z.im);
  }
}

// The points are real, or pairs; out(k, re, im) takes the results, of real points those up to p / 2.
template <bool kReal, class T, class Out>
[[gnu::flatten]] void transformDirectly(const DftSpec<T>& spec, const T* x, Out out) {
  constexpr int W = kWide<T>, kParts = kReal ? 1 : 2, kMost = 128;
  using V = Vec<T, W>;
  const int p = spec.points, m = p / 2;
  const auto* powers = reinterpret_cast<const u8*>(tableAt(spec, spec.order));
  const T *cosines = tableAt(spec, spec.roots), *sines = cosines + directRow<T>(p);
  T sums[kParts][kMost / 2], differences[kParts][kMost / 2], first[2] = {x[0], kReal ? 0 : x[1]};
  for (int a = 0; a < m; ++a)
    for (int c = 0; c < kParts; ++c) {
      const T u = x[kParts * powers[a] + c], v = x[kParts * (p - powers[a]) + c];
      sums[c][a] = u + v, differences[c][a] = u - v, first[c] += u + v;
    }
  for (int b = 0; b < m; b += 2 * W) {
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

// ---- Any number of points n: with c(k) = e^(-pi i k^2 / n) the spectrum is c times the convolution of c x
// with the conjugate of c.

// How many results are needed; the convolution is that much longer than the points.
constexpr int wantedOf(int length) { return length % 2 ? length / 2 + 1 : length / 2; }

// Calls put(k, f(k)) for W of the numbers k < n at a time. What f reads may be what put writes.
template <int W, class F, class Put>
ZEP_INLINE void eachVector(s64 n, F f, Put put) {
  const auto last = f(n - W);
  for (s64 k = 0; k + W <= n; k += W) put(k, f(k));
  put(n - W, last);
}

// c(n - k) is c(k) or, for odd n, -c(k): half of them are stored.
template <int W, class T>
ZEP_INLINE Z<Vec<T, W>> chirp(const T* table, s64 n, s64 k) {
  const s64 half = n / 2 + W;
  if (k <= n / 2) return {load<W>(table + k), load<W>(table + half + k)};
  const s64 m = n - k - W + 1;
  return Vec<T, W>(n % 2 ? -1 : 1) * reverse(Z<Vec<T, W>>{load<W>(table + m), load<W>(table + half + m)});
}

// A length for the convolution. Of large powers of two the points that meet fall on the same lines of the
// cache; they serve only where there is no room for a longer one.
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
      return planFrom<T>(length % (16 * kWide<T>) ? 8 : 16, int(length), false);
    }
}

// The cyclic convolution of the points, which come out swapped, by the passes up to `last`. Without a filter
// their spectrum goes to `spectrum`.
template <class T>
void convolve(const DftSpec<T>& spec, int last, Planes<T> p, const T* filter, T* spectrum = nullptr) {
  constexpr int W = kWide<T>;
  const s64 n = spec.plan.points;
  const Pass& pass = spec.plan.passes[last];
  if (last == 0)
    return (pass.radix == 8 ? turningPass<T, W, 8> : turningPass<T, W, 16>)(p, n, filter, spectrum);
  const auto withRadix = [&](auto f) {
    withPass<false, false>(MiddleRadices{}, pass, tableAt(spec, pass.table),
                           [&]<int L, class R>(Constant<L>, R radix, const T* factors) {
                             if constexpr (L == W && R::kMost <= 8) f(radix, factors);
                           });
  };
  withRadix([&](auto radix, const T* factors) { passBackwards<T, W>(radix, p, n, pass.span, factors); });
  convolve(spec, last - 1, p, filter, spectrum);
  if (filter)
    withRadix(
        [&](auto radix, const T* factors) { middlePass<T, W, false>(radix, p, n, pass.span, factors); });
}

template <class T>
void addChirpTables(Tables<T>& tables, DftSpec<T>& spec, Planes<T> p) {
  constexpr int W = kWide<T>;
  const s64 n = spec.points, half = n / 2 + W, length = spec.plan.points;
  addFactors(tables, spec.plan);
  T *c = tables.add(2 * half), *filter = tables.add(2 * length);
  spec.chirp = tables.offsetOf(c), spec.filter = tables.offsetOf(filter);
  for (s64 k = 0; k < length; ++k) p.re[k] = p.im[k] = 0;
  const auto put = [&](s64 k, Z<double> z) {
    p.re[k] = T(z.re / double(length)), p.im[k] = T(z.im / double(length));
  };
  for (s64 k = 0; k < n; ++k) {
    const auto z = root(k * k % (2 * n), 2 * n);
    if (k < half) c[k] = T(z.re), c[half + k] = T(-z.im);
    if (k < wantedOf(spec.length)) put(k, z);
    if (k) put(length - k, z);
  }
  convolve<T>(spec, spec.plan.count - 1, p, nullptr, filter);
}

// Leaves the spectrum of real points in dst, that of complex ones in the planes.
template <bool kReal, class T>
void transformWithChirp(const DftSpec<T>& spec, const T* src, T* dst, Planes<T> p) {
  constexpr int W = kWide<T>;
  using V = Vec<T, W>;
  using C = Z<V>;
  const s64 n = spec.points, length = spec.plan.points;
  const T* table = tableAt(spec, spec.chirp);
  eachVector<W>(
      n,
      [&](s64 k) {
        const C c = chirp<W>(table, n, k);
        if constexpr (kReal)
          return load<W>(src + k) * c;
        else
          return turn(loadPairs<W>(src + 2 * k), c);
      },
      [&](s64 k, C z) { p.template put<W>(k, z); });
  for (s64 k = n; k < length; ++k) p.re[k] = p.im[k] = 0;
  convolve(spec, spec.plan.count - 1, p, tableAt(spec, spec.filter));
  eachVector<W>(
      wantedOf(spec.length), [&](s64 k) { return turn(swap(p.template get<W>(k)), chirp<W>(table, n, k)); },
      [&](s64 k, C z) {
        if constexpr (kReal)
          storePairs(dst + 2 * k, V(spec.scale) * z);
        else
          p.template put<W>(k, z);
      });
}

// ---- Specifications

constexpr int kOnStack = 128;  // points that need no work buffer

// Where the parts of the points are: apart by a line more than their number, so that they don't share lines
// of the cache
template <class T>
Planes<T> planesIn(const DftSpec<T>& spec, T* memory) {
  const Plan& plan = spec.plan;
  const int beyond = plan.count && plan.passes[0].span < plan.passes[0].lanes ? plan.passes[0].radix : 0;
  return {memory, memory + plan.points + beyond + 64 / sizeof(T)};
}

// `spec` is cleared and has its length; sizes and method are what dftSizes() says.
template <class T>
void buildDft(DftSpec<T>& spec, int flag, int hint, const Sizes& sizes, void* scratch) {
  const int length = spec.length, n = length % 2 ? length : length / 2;
  const bool scaled = flag == 1 || flag == 4;
  const double scale = !scaled ? 1 : flag == 1 ? 1.0 / length : 1 / zepsScalarSqrt_64f(length);
  spec.points = spec.plan.points = n, spec.scale = T(scale), spec.isScaled = scaled;
  if (spec.method == Method::shortLength) return;
  if (spec.method == Method::passes) {
    spec.plan = planPasses<T>(n, length % 2);
    if (length % 2 == 0) spec.radix = radixAtOnce<T>(length, spec.plan.time);
    if (spec.radix) {
      Tables<T> tables(&spec, offsetof(DftSpec<T>, plan));  // in place of the plan, as there is little room
      spec.roots = tables.offsetOf(addFactorsAtOnce(tables, length, spec.radix, scale));
      return;
    }
  }
  Tables<T> tables(&spec, sizeof(spec));
  if (spec.method == Method::powerOfTwo) {
    auto* record = reinterpret_cast<FftRecord<T>*>(tables.add(sizeof(FftRecord<T>) / sizeof(T)));
    spec.fft = tables.offsetOf(record);
    return putRecord<T>(record, orderOf(length), flag, hint);
  }
  if (spec.method == Method::direct) {
    addDirectTables(tables, spec);
  } else if (spec.method == Method::passes) {
    addPlaces(tables, spec.plan), addFactors(tables, spec.plan);
  } else {
    spec.plan = planConvolution<T>(n, wantedOf(length), sizes);
    addChirpTables(tables, spec, planesIn(spec, up64(static_cast<T*>(scratch))));
  }
  if (length % 2 == 0) {
    const int w = lanesFor<T>(n - 1);
    T* factors = tables.add(2 * w + 2 * (n / 2 / w + 1));
    spec.halves = tables.offsetOf(factors);
    putFactors(factors, w, 0, 1, length);
    for (int k = 1; k <= n / 2; k += w) putFactors(factors, 1, k + w > n ? n - w : k, 1, length, scale / 2);
  }
}

template <class T>
void finish(const DftSpec<T>& spec, Planes<T> p, T* dst) {
  const auto withLanes = [&]<int W>(Constant<W>) {
    if (spec.length % 2)
      finishOdd<T, W>(p, dst, spec.points, spec.scale);
    else
      finishEven<T, W>(p, dst, spec.points, tableAt(spec, spec.halves), spec.scale);
  };
  const int wanted = spec.length % 2 ? spec.points / 2 + 1 : spec.points - 1;
  lanesFor<T>(wanted) == kWide<T> ? withLanes(Constant<kWide<T>>{}) : withLanes(Constant<kNarrow<T>>{});
}

// A function of its own: to find it place on the stack costs the shortest transforms a fifth of their time.
template <class T>
[[gnu::noinline]] void transformInPlanes(const DftSpec<T>& spec, const T* src, T* dst, T* work) {
  const int n = spec.points;
  const bool real = spec.length % 2;
  if (spec.method == Method::chirp) {
    const Planes<T> p = planesIn(spec, work);
    if (!real) return transformWithChirp<false>(spec, src, dst, p), finish(spec, p, dst);
    transformWithChirp<true>(spec, src, dst, p);
    dst[1] = 0;
    return;
  }
  alignas(64) T stack[4 * kOnStack];
  const Planes<T> p = planesIn(spec, n > kOnStack ? work : stack);
  const auto put = [p](int k, T re, T im) { p.re[k] = re, p.im[k] = im; };
  if (spec.method == Method::direct)
    real ? transformDirectly<true>(spec, src, put) : transformDirectly<false>(spec, src, put);
  else
    real ? transform<true>(spec.plan, src, p, tableAt(spec, 0))
         : transform<false>(spec.plan, src, p, tableAt(spec, 0));
  finish(spec, p, dst);
}

// The points X(0) to X(N / 2); src and dst may be the same.
template <class T>
void runDft(const DftSpec<T>& spec, const T* src, T* dst, void* buffer) {
  T* const work = up64(static_cast<T*>(buffer));
  if (spec.method == Method::shortLength)
    return spec.isScaled ? shortDft<true>(spec.length, src, dst, spec.scale)
                         : shortDft<false>(spec.length, src, dst, spec.scale);
  if (spec.method == Method::powerOfTwo)
    return forward<T>(reinterpret_cast<const FftRecord<T>*>(tableAt(spec, spec.fft)), src, dst, work);
  if (spec.radix) return transformAtOnce(src, dst, spec.length, spec.radix, tableAt(spec, spec.roots));
  transformInPlanes(spec, src, dst, work);
}

}  // namespace zep::ZEP_VARIANT::dft
