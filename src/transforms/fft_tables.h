// The twiddle factors of the FFT's passes, and the record that holds them for the caller.
#pragma once

#include "core/floating_point.h"
#include "core/math_tables.h"
#include "core/precise.h"
#include "simd/rows.h"
#include "transforms/fft_radices.h"
#include "transforms/fft_sizes.h"

namespace zep::ZEP_VARIANT {

// ---- Roots e^(-2 pi i t / 2^order)

inline constexpr double kTwoPi = 6.283185307179586476925;

template <class T>
inline constexpr auto kQuarterSine = [] {  // of 1024 steps
  Table<T, 257> s{};
  for (int k = 0; k < 257; ++k) s.rows[k] = T(double(precise::sine(kTwoPi * k / 1024)));
  return s;
}();

template <class T>
constexpr Complex<T> rootOf1024(int t) {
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

inline Complex<double> rootOf(s64 t, int order) {  // from order 10 on, right to 2e-16
  const int fine = order - 10;
  const Complex<double> coarse = rootOf1024<double>(int(t >> fine));
  if ((t &= (s64{1} << fine) - 1) == 0) return coarse;
  const double x = double(t) * (kTwoPi / double(s64{1} << order)), q = x * x;
  const double cosine = 1 - q * (1. / 2 - q * (1. / 24 - q * (1. / 720)));
  const double sine = x * (1 - q * (1. / 6 - q * (1. / 120)));
  return coarse * Complex<double>{cosine, -sine};
}

// ---- Twiddles: first the roots w of toSpectrum(), then for each pass after the first the powers w to
// w^(R - 1) of its columns. A pass with at least `madeFrom` columns makes most of them from a few: that is a
// little slower, and takes a tenth of the memory.

inline constexpr int kNeverMade = 1 << 30;
inline constexpr int kFewTwiddles = 64;  // for records that live for one call: they are written much faster
inline constexpr int kRun = 16;  // columns that share a pair of twiddles, and have a block of their own

constexpr s64 twiddlesLength(int count, s64 columns, bool areMade) {
  return 2 * count * (areMade ? kRun + columns / kRun : columns);
}

// twiddles(k, i, count) is twiddle i of `count` for W columns from k on.
template <class T, int W, bool kMade>
struct Twiddles {
  const T* table;
  ZEP_INLINE auto operator()(s64 k, int i, int count) const {
    using P = Points<T, W>;
    if constexpr (!kMade) {
      return P::loadBlock(table + 2 * (k * count + W * i));
    } else {
      const T* const pair = table + 2 * (kRun + k / kRun) * count + 2 * i;
      return typename P::C{pair[0], pair[1]} * P::loadBlock(table + 2 * (k % kRun * count + W * i));
    }
  }
};

// Writes one table: twiddle i of column k is root(i k step). Returns its end.
template <class T, int W, class Root>
constexpr T* putTable(T* to, int count, s64 columns, s64 step, bool areMade, Root root) {
  for (s64 k = 0; k < (areMade ? kRun : columns); k += W)
    for (int i = 1; i <= count; ++i, to += 2 * W)
      for (int l = 0; l < W; ++l) {
        const Complex<T> z = root(i * (k + Points<T, W>::pointIn(l)) * step);
        to[l] = z.re, to[W + l] = z.im;
      }
  for (s64 k = 0; areMade && k < columns; k += kRun)
    for (int i = 1; i <= count; ++i) {
      const Complex<T> z = root(i * k * step);
      *to++ = z.re, *to++ = z.im;
    }
  return to;
}

// Calls f(twiddles of a column, columns, step between them in 2^(m + 1)ths of the circle) for every table of
// a transform of 2^m points.
template <class T, class F>
constexpr void forTables(int m, F f) {
  const Radices& plan = kRadices<T>.rows[m];
  f(1, s64{1} << (m - 1), 1);
  s64 columns = sizeOf(plan.r[0]);
  for (int i = 1; i < plan.count; ++i) {
    const int radix = sizeOf(plan.r[i]);
    f(radix - 1, columns, (s64{2} << m) / (radix * columns));
    columns *= radix;
  }
}

// How many numbers the tables have
template <class T>
constexpr s64 tableLength(int m, int madeFrom) {
  s64 length = 0;
  forTables<T>(
      m, [&](int count, s64 columns, s64) { length += twiddlesLength(count, columns, columns >= madeFrom); });
  return length;
}

// root(t) = e^(-2 pi i t / 2^(m + 1))
template <class T, int W, class Root>
constexpr void putTables(T* to, int m, int madeFrom, Root root) {
  forTables<T>(m, [&](int count, s64 columns, s64 step) {
    to = putTable<T, W>(to, count, columns, step, columns >= madeFrom, root);
  });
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
  static constexpr const T* kTables[] = {kConstants<T, 4>.table, kConstants<T, 5>.table,
                                         kConstants<T, 6>.table, kConstants<T, 7>.table,
                                         kConstants<T, 8>.table, kConstants<T, 9>.table};
  return kTables[m - 4];
}

// What a flag multiplies the results of n numbers by, on the way there and back
template <class T>
struct ScalesOfFlag {
  T forward, inverse;
  ScalesOfFlag(int flag, double n) {
    const double both = flag == zepDivideBoth ? 1 / __builtin_sqrt(n) : 1;
    forward = T(flag == zepDivideForward ? 1 / n : both);
    inverse = T(flag == zepDivideInverse ? 1 / n : both);
  }
};

// ---- The record of real transforms of 2^order samples, which have 2^(order - 1) points

template <class T>
struct alignas(64) FftRecord {
  int kind, order;
  int needsWork;  // whether the transforms need a buffer
  int madeFrom;   // as the tables have it
  ScalesOfFlag<T> scales;
  // The tables follow, from order 11 on.

  const T* tables() const {
    return order <= 10 ? constantTables<T>(order - 1) : reinterpret_cast<const T*>(this + 1);
  }
};

// Leaves `kind` to the caller.
template <class T>
void putRecord(FftRecord<T>* record, int order, int flag, int madeFrom = kNeverMade) {
  const DefaultFloatingPoint environment;  // the record outlasts what the caller's thread has set now
  record->order = order, record->needsWork = order > kBufferless<T>;
  record->scales = {flag, double(s64{1} << order)};
  record->madeFrom = kNeverMade;
  if (order <= 10) return;
  if (kVariant == 5 || order - 1 > kMostStored<T>)  // the last pass, which has n / 16 columns or more, too
    madeFrom = int(smallest(madeFrom, 512, s64{1} << (order - 4)));
  record->madeFrom = madeFrom;
  putTables<T, kLanes<T>>(reinterpret_cast<T*>(record + 1), order - 1, madeFrom, [=](s64 t) {
    const Complex<double> z = rootOf(t, order);
    return Complex<T>{T(z.re), T(z.im)};
  });
}

}  // namespace zep::ZEP_VARIANT
