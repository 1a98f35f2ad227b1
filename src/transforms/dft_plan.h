// Which passes transform how many points, and the specification with the tables of their twiddles. 1000
// samples, which are 500 points, go through passes of radix 20, 5 and 5.
#pragma once

#include "primitives/scalar_math.h"
#include "primitives/workspace.h"
#include "transforms/dft_passes.h"
#include "transforms/dft_sizes.h"

namespace zep::ZEP_VARIANT::dft {

template <int N>
using Constant = std::integral_constant<int, N>;

// The fewest lanes, and the most that a first pass takes: it is slower with 16, which change places with 16
// results.
template <class T>
inline constexpr int kNarrow = 16 / sizeof(T);
template <class T>
inline constexpr int kWide = kLanes<T> < 8 ? kLanes<T> : 8;

// The most lanes that some columns fill
template <class T>
constexpr int lanesFor(s64 columns, int most = kLanes<T>) {
  while (most > columns && most > kNarrow<T>) most /= 2;
  return most;
}

// Calls f(lanes) with lanes as a type of its own.
template <class T, int kMost = kLanes<T>, class F>
ZEP_INLINE void withLanes(int lanes, const F& f) {  // a copy would wait for what f holds to be stored
  if constexpr (kMost > kNarrow<T>)
    if (lanes < kMost) return withLanes<T, kMost / 2>(lanes, f);
  f(Constant<kMost>{});
}

// Measured times of a butterfly in the first pass and in others, which only count against each other. Radices
// with a time have code of their own; all others are odd and share it.
constexpr short kFirstTimes[] = {0, 0,   0, 0,   66,  180, 0, 205, 144, 360, 301,
                                 0, 284, 0, 473, 430, 400, 0, 687, 0,   610};
constexpr short kLaterTimes[] = {0, 0, 28, 38, 54, 86, 0, 140, 164, 230};
using FirstRadices = std::integer_sequence<int, 4, 5, 7, 8, 9, 10, 12, 14, 15, 16, 18, 20>;
template <class T>
inline constexpr bool kHasNines = kVariant == 5 && !kSingle<T>;  // where they are faster than threes
template <class T>
using LaterRadices = std::conditional_t<kHasNines<T>, std::integer_sequence<int, 2, 3, 4, 5, 7, 8, 9>,
                                        std::integer_sequence<int, 2, 3, 4, 5, 7, 8>>;

template <int N>
constexpr bool isShared(int radix, const short (&times)[N]) {
  return radix >= N || !times[radix];
}
constexpr int firstTime(int radix) {
  return isShared(radix, kFirstTimes) ? 3 * radix * radix + 32 * radix : kFirstTimes[radix];
}
constexpr int laterTime(int radix) {
  return isShared(radix, kLaterTimes) ? 3 * radix * radix + 14 * radix : kLaterTimes[radix];
}

struct Pass {
  int radix, lanes;
  int span;   // the points of the transforms that it joins; of the first pass: its columns
  int table;  // where the twiddles are
};

struct Plan {
  int points;
  bool real;  // an odd number of real points: only half of all results are computed
  int count = 0, places = 0;
  s64 time = 0;
  Pass passes[20] = {};
};

// The plan that begins with a radix. The order of the others matters little, but the costliest come last:
// their columns fill whole vectors there.
template <class T>
Plan planFrom(int first, int n, bool real, int lanes = kLanes<T>) {
  Plan plan{n, real};
  const auto add = [&](int radix, s64 columns, int span, int w, s64 time) {
    plan.passes[plan.count++] = {radix, w, span, 0};
    plan.time += (columns + w - 1) / w * time + 24;
  };
  int left = n / first;
  add(first, real ? (left + 1) / 2 : left, left, lanesFor<T>(left, kWide<T>), firstTime(first));
  const auto next = [&](int radix) {
    const int span = n / left;
    const s64 columns = real ? span / 2 + 1 : span;
    left /= radix;
    add(radix, columns, span, lanesFor<T>(columns, lanes), s64{left} * laterTime(radix));
  };
  while (left % 2 == 0) next(left % 8 == 0 && left % 32 != 16 ? 8 : left % 4 == 0 ? 4 : 2);
  for (int radix = 3; left > 1; radix += 2)
    while (left % radix == 0) next(radix == 3 && kHasNines<T> && left % 9 == 0 ? 9 : radix);
  return plan;
}

// The fastest plan. n has no prime factor above AnyRadix::kMost.
template <class T>
Plan planPasses(int n, bool real) {
  Plan best{};
  for (int first = 4; first <= AnyRadix<T>::kMost && first <= n; ++first) {
    if (n % first || (first % 2 == 0 && isShared(first, kFirstTimes))) continue;
    const Plan plan = planFrom<T>(first, n, real);
    if (!best.count || plan.time < best.time) best = plan;
  }
  return best;
}

// ---- The specification

// What stands at its start, before the tables. The offsets say where these are, in numbers from here.
template <class T>
struct DftSpec {
  static constexpr int kMark = 0x746664;  // a kind alone is a number that a length may be, too

  int kind, mark;
  int length, points;  // an even length is transformed as half as many complex points
  Method method;
  bool isScaled, needsWork;
  T scale;
  int radix;           // of a transform at once
  int fft, halfRoots;  // offsets: of a power of two; of any other even length
  int powers, roots;   // of a prime; the second also of a transform at once
  int chirp, filter;   // of a convolution
  Plan plan;           // of the points, or of the convolution that replaces them
};

template <class T>
const T* tableAt(const DftSpec<T>& spec, int offset) {
  return reinterpret_cast<const T*>(&spec) + offset;
}

template <class T>
int offsetOf(const DftSpec<T>& spec, const void* table) {
  return int(static_cast<const T*>(table) - reinterpret_cast<const T*>(&spec));
}

// cos and sin of 2 pi j / n
inline Complex<double> onCircle(s64 j, s64 n) {
  const s64 eighths = 8 * (j % n) / n;  // the angle inside an eighth of the circle is right to the last bit
  const double angle = kTwoPi * double(8 * (j % n) - eighths * n) / (8 * double(n));
  Complex<double> z{zepsScalarCos_64f(angle), zepsScalarSin_64f(angle)};
  if (eighths & 1) z = 0.7071067811865476 * addI(z, z);
  for (s64 i = eighths / 2; i > 0; --i) z = {-z.im, z.re};
  return z;
}

// scale e^(-2 pi i j / n) for `lanes` numbers j, `step` apart from `first` on: the real parts, then the
// imaginary ones
template <class T>
void putTwiddles(T*& to, int lanes, s64 first, s64 step, s64 n, double scale = 1) {
  for (int l = 0; l < lanes; ++l) {
    const auto z = onCircle(first + l * step, n);
    to[l] = T(scale * z.re), to[lanes + l] = T(-scale * z.im);
  }
  to += 2 * lanes;
}

// The twiddles of all passes, as the passes read them; before them, the roots of a radix that has no code of
// its own.
template <class T>
void addTwiddles(Workspace& tables, DftSpec<T>& spec) {
  Plan& plan = spec.plan;
  for (int i = 0; i < plan.count; ++i) {
    Pass& pass = plan.passes[i];
    const int r = pass.radix, w = pass.lanes;
    const int roots = (i ? isShared(r, kLaterTimes) : isShared(r, kFirstTimes)) ? r : 0;
    const s64 columns = i == 0 ? 0 : columnsOf(pass.span, w, plan.real);
    T* to = tables.take<T>(2 * roots + 2 * (r - 1) * ((columns + w - 1) / w * w), 64);
    pass.table = offsetOf(spec, to);
    for (int j = 0; j < roots; ++j) {
      const auto z = onCircle(j, r);
      *to++ = T(z.re), *to++ = T(z.im);
    }
    const auto put = [&](s64 k) {
      for (int s = 1; s < r; ++s) putTwiddles(to, w, s * k, s, s64{r} * pass.span);
    };
    if (columns % w) put(columns - w);
    for (s64 k = 0; k + w <= columns; k += w) put(k);
  }
}

// Where the results of the first pass belong: the last pass joins its columns modulo the last radix, and so
// on.
template <class T>
void addPlaces(Workspace& tables, DftSpec<T>& spec) {
  Plan& plan = spec.plan;
  const Pass& first = plan.passes[0];
  const int length = first.span < first.lanes ? first.lanes : first.span;
  int* const places = tables.take<int>(length, 64);
  plan.places = offsetOf(spec, places);
  for (int c = 0; c < length; ++c) {
    int at = 0, size = first.span, left = c;
    for (int i = plan.count - 1; i > 0; --i) {
      const int radix = plan.passes[i].radix;
      size /= radix, at += left % radix * size, left /= radix;
    }
    places[c] = c < first.span ? at * first.radix : plan.points;  // lanes that hold no column
  }
}

// ---- Execution

// Calls f(lanes, radix, twiddles) with lanes and radix as types of their own.
template <bool kFirst, bool kReal, class T, int... R, class F>
ZEP_INLINE void withPass(std::integer_sequence<int, R...>, const Pass& pass, const T* table, F f) {
  withLanes<T, kFirst ? kWide<T> : kLanes<T>>(pass.lanes, [&]<int W>(Constant<W> lanes) {
    const auto is = [&]<int K>(Constant<K>) {
      if constexpr (!kReal || K % 2)
        if (pass.radix == K) return f(lanes, Radix<K>{}, table), true;
      return false;
    };
    if (!(is(Constant<R>{}) || ...)) f(lanes, AnyRadix<T>{pass.radix, table}, table + 2 * pass.radix);
  });
}

// The transform of src, complex pairs or an odd number of real ones. The result stands in order in the
// planes; of real ones its lower half.
template <bool kReal, class T>
void runPasses(const DftSpec<T>& spec, const T* src, Planes<T> p) {
  const Plan& plan = spec.plan;
  const Pass& first = plan.passes[0];
  T copy[2 * (AnyRadix<T>::kMost + 1) * kNarrow<T>];
  if (first.span < first.lanes) {  // the last columns are read past their end
    const int length = (kReal ? 1 : 2) * plan.points;
    __builtin_memcpy(copy, src, length * sizeof(T));
    __builtin_memset(copy + length, 0, 2 * kNarrow<T> * sizeof(T));
    src = copy;
  }
  const int* places = reinterpret_cast<const int*>(tableAt(spec, plan.places));
  withPass<true, kReal>(FirstRadices{}, first, tableAt(spec, first.table),
                        [&]<int W>(Constant<W>, auto radix, const T*) {
                          if constexpr (kReal)
                            firstPassOfReal<T, W>(radix, src, p, first.span, places);
                          else
                            firstPass<T, W>(radix, src, p, first.span, places);
                        });
  for (int i = 1; i < plan.count; ++i) {
    const Pass& pass = plan.passes[i];
    withPass<false, kReal>(LaterRadices<T>{}, pass, tableAt(spec, pass.table),
                           [&]<int W>(Constant<W>, auto radix, const T* twiddles) {
                             laterPass<T, W, kReal>(radix, p, plan.points, pass.span, twiddles);
                           });
  }
}

}  // namespace zep::ZEP_VARIANT::dft
