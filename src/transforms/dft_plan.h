// Which passes transform how many points, and the tables of their factors.
#pragma once

#include "primitives/scalar_math.h"
#include "transforms/dft_passes.h"

namespace zep::ZEP_VARIANT::dft {

// As many lanes as a pass takes, and for fewer columns. 64-byte registers are no faster here than 32-byte
// ones.
template <class T>
inline constexpr int kWide = kVariant >= 3 ? 32 / sizeof(T) : 16 / sizeof(T);
template <class T>
inline constexpr int kNarrow = 16 / sizeof(T);

template <class T>
constexpr int lanesFor(s64 columns) {
  return columns >= kWide<T> ? kWide<T> : kNarrow<T>;
}

// Measured times of a butterfly in the first pass and in others, which only count against each other. Radices
// with a time have code of their own; all others are odd and share it.
constexpr short kFirstTimes[] = {0, 0, 0, 0, 110, 180, 0, 300, 191, 333, 345, 0, 331, 0, 0, 458, 432};
constexpr short kMiddleTimes[] = {0, 0, 23, 38, 47, 82, 0, 148, 127};
using FirstRadices = std::integer_sequence<int, 4, 5, 7, 8, 9, 10, 12, 15, 16>;
using MiddleRadices = std::integer_sequence<int, 2, 3, 4, 5, 7, 8>;

template <int N>
constexpr int timeOf(int radix, const short (&times)[N]) {
  return radix < N && times[radix] ? times[radix] : 9 * radix * radix / 2 + 30 * radix;
}
constexpr bool isGeneric(int radix, bool first) {
  return first ? radix > 16 || !kFirstTimes[radix] : radix > 8 || !kMiddleTimes[radix];
}

struct Pass {
  int radix, lanes;
  int span;   // the points of the transforms that it joins; of the first pass: its columns
  int table;  // where the factors are
};

struct Plan {
  int points;
  bool real;  // an odd number of real points: only half of all results are computed
  int count = 0, places = 0;
  s64 time = 0;
  Pass passes[20] = {};
};

template <class T>
s64 columnsOf(const Plan& plan, const Pass& pass) {
  return pass.lanes == kWide<T> ? columnsOf<kWide<T>>(pass.span, plan.real)
                                : columnsOf<kNarrow<T>>(pass.span, plan.real);
}

// The plan that begins with a radix. The order of the others matters little, but the costliest come last:
// their columns fill whole vectors there.
template <class T>
Plan planFrom(int first, int n, bool real) {
  Plan plan{n, real};
  const int columns = n / first;
  const auto add = [&](int radix, s64 columns, int span, int lanes, s64 time) {
    plan.passes[plan.count++] = {radix, lanes, span, 0};
    plan.time += (columns + lanes - 1) / lanes * time + 100;
  };
  add(first, columns, columns, lanesFor<T>(first < columns ? first : columns), timeOf(first, kFirstTimes));
  int left = columns;
  const auto next = [&](int radix) {
    const int span = n / left;
    const s64 own = real ? span / 2 + 1 : span;
    left /= radix;
    add(radix, own, span, lanesFor<T>(own), s64{left} * timeOf(radix, kMiddleTimes));
  };
  while (left % 2 == 0) next(left % 8 == 0 && left % 32 != 16 ? 8 : left % 4 == 0 ? 4 : 2);
  for (int radix = 3; left > 1; radix += 2)
    while (left % radix == 0) next(radix);
  return plan;
}

// n has no prime factor above AnyRadix::kMost.
template <class T>
Plan planPasses(int n, bool real) {
  Plan best{};
  for (int first = 4; first <= AnyRadix<T>::kMost && first <= n; ++first) {
    if (n % first || (first % 2 == 0 && isGeneric(first, true))) continue;
    const Plan plan = planFrom<T>(first, n, real);
    if (!best.count || plan.time < best.time) best = plan;
  }
  return best;
}

// ---- Tables

// cos and sin of 2 pi j / n
inline Z<double> root(s64 j, s64 n) {
  const s64 eighths = 8 * (j % n) / n;  // the angle inside an eighth of the circle is right to the last bit
  const double angle = kTwoPi * double(8 * (j % n) - eighths * n) / (8 * double(n));
  Z<double> z{zepsScalarCos_64f(angle), zepsScalarSin_64f(angle)};
  if (eighths & 1) z = 0.7071067811865476 * addI(z, z);
  for (s64 i = eighths / 2; i > 0; --i) z = {-z.im, z.re};
  return z;
}

// Tables one behind the other in the memory of a specification. They are found again by their distance from
// its start, in numbers, so that it may be moved.
template <class T>
class Tables {
  T *start, *end;

 public:
  Tables(void* start, s64 bytes) : start(static_cast<T*>(start)), end(this->start) {
    add(bytes / s64(sizeof(T)));
  }

  T* add(s64 length) {
    constexpr s64 kLine = 64 / sizeof(T);
    T* const table = end;
    end += (length + kLine - 1) / kLine * kLine;
    return table;
  }
  int offsetOf(const void* table) const { return int(static_cast<const T*>(table) - start); }
};

// scale e^(-2 pi i j / n) for `lanes` numbers j from `first` on: the real parts, then the imaginary ones
template <class T>
void putFactors(T*& to, int lanes, s64 first, s64 step, s64 n, double scale = 1) {
  for (int l = 0; l < lanes; ++l) {
    const auto z = root(first + l * step, n);
    to[l] = T(scale * z.re), to[lanes + l] = T(-scale * z.im);
  }
  to += 2 * lanes;
}

template <class T>
void addFactors(Tables<T>& tables, Plan& plan) {
  for (int i = 0; i < plan.count; ++i) {
    Pass& pass = plan.passes[i];
    const int r = pass.radix, w = pass.lanes;
    const bool generic = isGeneric(r, i == 0);
    const s64 columns = i ? columnsOf<T>(plan, pass) : 0;
    T* to = tables.add((generic ? 2 * r : 0) + 2 * (r - 1) * ((columns + w - 1) / w * w));
    pass.table = tables.offsetOf(to);
    for (int j = 0; generic && j < r; ++j) {
      const auto z = root(j, r);
      *to++ = T(z.re), *to++ = T(z.im);
    }
    const auto put = [&](s64 k) {
      for (int s = 1; s < r; ++s) putFactors(to, w, s * k, s, s64{r} * pass.span);
    };
    if (columns % w) put(columns - w);
    for (s64 k = 0; k + w <= columns; k += w) put(k);
  }
}

// Where the results of the first pass belong: the last pass joins its columns modulo the last radix, and so
// on.
template <class T>
void addPlaces(Tables<T>& tables, Plan& plan) {
  const Pass& first = plan.passes[0];
  const int length = first.span < first.lanes ? first.lanes : first.span;
  int* places = reinterpret_cast<int*>(tables.add(length * s64(sizeof(int)) / s64(sizeof(T)) + 1));
  plan.places = tables.offsetOf(places);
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

template <int N>
using Constant = std::integral_constant<int, N>;

// Calls f(lanes, radix, factors) with lanes and radix as types of their own.
template <bool kFirst, bool kReal, class T, int... R, class F>
ZEP_INLINE void withPass(std::integer_sequence<int, R...>, const Pass& pass, const T* table, F f) {
  const auto withLanes = [&]<int W>(Constant<W> lanes) {
    const auto is = [&]<int K>(Constant<K>) {
      if constexpr ((!kFirst || K >= W) && (!kReal || K % 2))
        if (pass.radix == K) return f(lanes, Radix<K>{}, table), true;
      return false;
    };
    if (!(is(Constant<R>{}) || ...)) f(lanes, AnyRadix<T>{pass.radix, table}, table + 2 * pass.radix);
  };
  if constexpr (kWide<T> != kNarrow<T>)
    if (pass.lanes == kWide<T>) return withLanes(Constant<kWide<T>>{});
  withLanes(Constant<kNarrow<T>>{});
}

// The transform of src, complex pairs or an odd number of real ones. The result stands in order in the
// planes; of real ones its lower half.
template <bool kReal, class T>
void transform(const Plan& plan, const T* src, Planes<T> p, const T* spec) {
  const Pass& first = plan.passes[0];
  T copy[2 * (AnyRadix<T>::kMost + 1) * kWide<T>];
  if (first.span < first.lanes) {  // the last columns are read past their end
    __builtin_memcpy(copy, src, (kReal ? 1 : 2) * plan.points * sizeof(T));
    src = copy;
  }
  const int* places = reinterpret_cast<const int*>(spec + plan.places);
  withPass<true, kReal>(FirstRadices{}, first, spec + first.table,
                        [&]<int W>(Constant<W>, auto radix, const T*) {
                          if constexpr (kReal)
                            firstPassOfReal<T, W>(radix, src, p, first.span, places);
                          else
                            firstPass<T, W>(radix, src, p, first.span, places);
                        });
  for (int i = 1; i < plan.count; ++i) {
    const Pass& pass = plan.passes[i];
    withPass<false, kReal>(MiddleRadices{}, pass, spec + pass.table,
                           [&]<int W>(Constant<W>, auto radix, const T* factors) {
                             middlePass<T, W, kReal>(radix, p, plan.points, pass.span, factors);
                           });
  }
}

}  // namespace zep::ZEP_VARIANT::dft
