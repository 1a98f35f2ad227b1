// Whole transforms of 2^m points: which passes they consist of, their factors, and the road of a call.
#pragma once

#include "core/math_tables.h"
#include "primitives/memory.h"
#include "transforms/fft_passes.h"

namespace zep::ZEP_VARIANT {

template <class T>
inline constexpr bool kSingle = sizeof(T) == 4;

// ---- Radices. Up to 2^9 points of floats they decide the last bit of the result in variants 0 to 3.

struct Radices {
  int count = 0;
  unsigned char r[12] = {};
  constexpr void add(int radix) { r[count++] = static_cast<unsigned char>(radix); }
};

// The largest orders whose factors have room in the record, and whose points have in the work buffer
template <class T>
inline constexpr int kStored = kSingle<T> ? 17 : 15;
template <class T>
inline constexpr int kWhole = kStored<T> - (kVariant == 0);
// The points in a row of a tile, for larger ones
template <class T>
inline constexpr int kTile = kSingle<T>&& kLanes<T> > 4 ? 64 : 32;

template <class T>
constexpr int lanesFor(int m) {
  const int wanted = m < 6 ? 4 : m < 8 ? 8 : 16;
  return wanted < kLanes<T> ? wanted : kLanes<T>;
}

constexpr int log2(s64 n) { return n > 1 ? 1 + log2(n / 2) : 0; }

template <class T>
constexpr Radices radicesOf(int m) {
  Radices plan;
  if (kSingle<T> && kVariant < 4 && m <= 9) {  // g: 16, k: 8 as in short transforms
    constexpr const char* kExact[4][6] = {{"44", "4k", "444", "484", "4444", "4484"},
                                          {"44", "4k", "444", "448", "488", "4448"},
                                          {"44", "4k", "444", "448", "488", "4448"},
                                          {"44", "4k", "kk", "g8", "g44", "g84"}};
    for (const char* c = kExact[kVariant % 4][m - 4]; *c; ++c)
      plan.add(*c == 'g' ? 16 : *c == 'k' ? kShortEight : *c - '0');
    return plan;
  }
  const int w = lanesFor<T>(m), tile = m > kWhole<T> ? log2(kTile<T>) : 0;
  const int start = m == 6 && w == 8 ? 8 : w < 8 ? 4 : kSingle<T> ? 16 : 8;
  plan.add(start);
  for (int done = log2(start); done < m;) {
    const int left = done < tile ? tile - done : m - done;
    const int radix = left == 2 || left == 4 || left == 6 ? 4 : 8;
    plan.add(radix);
    done += log2(radix);
  }
  return plan;
}

template <class T>
inline constexpr auto kRadices = [] {
  Table<Radices, 29> all{};
  for (int m = 4; m < 29; ++m) all.rows[m] = radicesOf<T>(m);
  return all;
}();

// ---- Roots e^(-2 pi i t / 2^order)

inline constexpr double kTwoPi = 6.283185307179586476925;

template <class T>
inline constexpr auto kQuarterSine = [] {  // of 1024 steps
  Table<T, 257> s{};
  for (int k = 0; k < 257; ++k) s.rows[k] = T(__builtin_sin(kTwoPi * k / 1024));
  return s;
}();

template <class T>
constexpr Z<T> rootOf1024(int t) {
  const auto& s = kQuarterSine<T>.rows;
  const int q = t % 256;
  switch (t / 256 % 4) {
    case 0:
      return {s[256 - q], -s[q]};
    case 1:
      return {-s[q], -s[256 - q]};
    case 2:
      return {-s[256 - q], s[q]};
    default:
      return {s[q], s[256 - q]};
  }
}

inline Z<double> rootOf(s64 t, int order) {
  const int fine = order - 10;
  const Z<double> coarse = rootOf1024<double>(int(t >> fine));
  if ((t &= (s64{1} << fine) - 1) == 0) return coarse;
  const double x = double(t) * (kTwoPi / double(s64{1} << order)), q = x * x;
  const double cosine = 1 - q * (1. / 2 - q * (1. / 24 - q * (1. / 720)));
  const double sine = x * (1 - q * (1. / 6 - q * (1. / 120)));
  return turn(coarse, {cosine, -sine});
}

// ---- Factors in memory: those of the half steps between complex and real, then those of the passes. Spans
// of at least `madeFrom` columns have a few of them only, of which the passes make the others.

inline constexpr int kNeverMade = 1 << 30;

// Calls f(radix, span) for every pass after the first.
template <class T, class F>
constexpr void forPasses(int m, F f) {
  const Radices& plan = kRadices<T>.rows[m];
  s64 span = sizeOf(plan.r[0]);
  for (int i = 1; i < plan.count; span *= sizeOf(plan.r[i++])) f(sizeOf(plan.r[i]), span);
}

// How many numbers the tables of 2^m points have
template <class T>
constexpr s64 tableLength(int m, int madeFrom) {
  const auto of = [=](int count, s64 span) { return factorsLength(count, span, span >= madeFrom); };
  s64 length = of(1, s64{1} << (m - 1));
  forPasses<T>(m, [&](int radix, s64 span) { length += of(radix - 1, span); });
  return length;
}

// root(t) = e^(-2 pi i t / 2^(m + 1))
template <class T, int W, class Root>
constexpr void putTables(T* to, int m, int madeFrom, Root root) {
  const auto put = [&](int count, s64 span, s64 step) {
    const bool isMade = span >= madeFrom;
    for (s64 k = 0; k < (isMade ? kRun : span); k += W)
      for (int i = 1; i <= count; ++i, to += 2 * W)
        for (int l = 0; l < W; ++l) {
          const Z<T> z = root(i * (k + Points<T, W>::slot(l)) * step);
          to[l] = z.re, to[W + l] = z.im;
        }
    for (s64 k = 0; isMade && k < span; k += kRun)
      for (int i = 1; i <= count; ++i) {
        const Z<T> z = root(i * k * step);
        *to++ = z.re, *to++ = z.im;
      }
  };
  put(1, s64{1} << (m - 1), 1);
  forPasses<T>(m, [&](int radix, s64 span) { put(radix - 1, span, (s64{2} << m) / (radix * span)); });
}

// Up to 2^9 points the tables are constants.
template <class T, int M>
struct Constants {
  alignas(64) T table[tableLength<T>(M, kNeverMade)];
  constexpr Constants() : table() {
    putTables<T, lanesFor<T>(M)>(table, M, kNeverMade,
                                 [](s64 t) { return rootOf1024<T>(int(t << (9 - M))); });
  }
};
template <class T, int M>
inline constexpr Constants<T, M> kConstants;

template <class T>
const T* constantTables(int m) {
  constexpr const T* kTables[] = {kConstants<T, 4>.table, kConstants<T, 5>.table, kConstants<T, 6>.table,
                                  kConstants<T, 7>.table, kConstants<T, 8>.table, kConstants<T, 9>.table};
  return kTables[m - 4];
}

// ---- The passes of a transform

template <class T, int W>
class Transform {
 public:
  Transform(int m, int madeFrom, const T* table)
      : m(m), madeFrom(madeFrom), half(table), w(table), n(s64{1} << m), plan(kRadices<T>.rows[m]) {}

  // in: as firstPass() has it
  template <class In>
  void first(In in, T* buf, s64 length) {
    pass = 1, span = sizeOf(plan.r[0]), w = half + factorsLength(1, n / 2, n / 2 >= madeFrom);
    if constexpr (W == 8)
      if (sizeOf(plan.r[0]) == 8) return firstPass<T, W, 8>(in, buf, length);
    if constexpr (W <= 4 || kSingle<T>) firstPass<T, W, W <= 4 ? 4 : 16>(in, buf, length);
  }

  void middle(T* buf, s64 length, s64 end) {  // until groups of `end` points are done
    if constexpr (W == kLanes<T>)
      while (span < end)
        next([&]<int R>(std::integral_constant<int, R>, auto factors) {
          middlePass<T, W, R>(buf, length, span, factors);
        });
  }

  // The passes up to groups of kTile points where the whole has no room in the work buffer. A tile is a
  // square of rows far apart; its results belong to the tile with the reversed number, so those two go
  // together, and dst may be the source.
  template <class In>
  void tiles(In in, T* dst, T* work) {
    constexpr s64 side = kTile<T>, points = side * side;
    const s64 row = n / side, count = row / side;
    const auto make = [&](s64 tile, T* buf) {
      first([=](s64 k, bool upper) { return in(k / side * row + tile * side + k % side, upper); }, buf,
            points);
      middle(buf, points, side);
    };
    const auto put = [&](s64 tile, const T* buf) {
      for (s64 i = 0; i < side; ++i)
        __builtin_memcpy(dst + 2 * (i * row + tile * side), buf + 2 * i * side, 2 * side * sizeof(T));
    };
    for (s64 tile = 0, partner = 0; tile < count; ++tile) {
      if (tile <= partner) {
        make(tile, work);
        if (tile < partner) make(partner, work + 2 * points), put(tile, work + 2 * points);
        put(partner, work);
      }
      partner ^= count - (count >> (__builtin_ctzll(tile + 1) + 1));
    }
  }

  s64 beforeLast() const { return n / sizeOf(plan.r[plan.count - 1]); }

  template <class F>
  void withHalf(F f) const {  // f(factors of the half steps)
    withFactors(half, n / 2, f);
  }
  template <class F>
  void last(F f) {  // f(radix, factors, those of the half steps)
    next([&](auto radix, auto factors) { f(radix, factors, decltype(factors){half}); });
  }

 private:
  template <class F>
  void withFactors(const T* from, s64 columns, F f) const {
    if constexpr (W == kLanes<T>)
      if (columns >= madeFrom) return f(Factors<T, W, true>{from});
    f(Factors<T, W, false>{from});
  }

  template <class F>
  void next(F f) {  // f(radix, factors) runs the next pass
    const int radix = plan.r[pass++];
    withFactors(w, span, [&](auto factors) {
      if (radix == 4)
        f(std::integral_constant<int, 4>{}, factors);
      else
        f(std::integral_constant<int, 8>{}, factors);
    });
    w += factorsLength(radix - 1, span, span >= madeFrom), span *= radix;
  }

  const int m, madeFrom;
  const T *const half, *w;
  const s64 n;
  const Radices& plan;
  int pass = 0;
  s64 span = 1;
};

}  // namespace zep::ZEP_VARIANT
