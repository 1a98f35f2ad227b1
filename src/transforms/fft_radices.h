// The radices of the FFT: a transform of 2^m points consists of a pass for each of them.
//
// The first one fills the vectors: 4, 8 or 16. Eights follow, and fours take the last two, four or six bits.
// 2^10 points are 16 x 4 x 4 x 4 in floats and 4 x 8 x 8 x 4 in doubles, in variant 4.
#pragma once

#include "core/math_tables.h"
#include "transforms/complex.h"

namespace zep::ZEP_VARIANT {

constexpr int kShortEight = 9;  // the name of radix 8 as short transforms add it up
constexpr int sizeOf(int radix) { return radix == kShortEight ? 8 : radix; }

struct Radices {
  int count = 0;
  unsigned char r[12] = {};
  constexpr void add(int radix) { r[count++] = static_cast<unsigned char>(radix); }
};

constexpr int log2(s64 n) { return n > 1 ? 1 + log2(n / 2) : 0; }

template <class T>
constexpr int lanesFor(int m) {
  const int wanted = m < 6 ? 4 : m < 8 ? 8 : 16;
  return wanted < kLanes<T> ? wanted : kLanes<T>;
}

// The largest m whose twiddles have room in the record, and whose points have in the work buffer
template <class T>
inline constexpr int kMostStored = kSingle<T> ? 17 : 15;
template <class T>
inline constexpr int kMostBuffered = kMostStored<T> - (kVariant == 0);
// Larger transforms in place begin with tiles: squares of points whose rows are far apart.
template <class T>
inline constexpr int kSquareSide = kSingle<T> && (kLanes<T> > 4) ? 64 : 32;

// Callers know the last bits of short transforms of floats in variants 0 to 3, and every radix adds up in an
// order of its own: so these radices never change. g: 16, k: kShortEight.
constexpr const char* kFixedRadices[4][6] = {
    {"44", "4k", "444", "484", "4444", "4484"},  // of 2^4 to 2^9 points
    {"44", "4k", "444", "448", "488", "4448"},
    {"44", "4k", "444", "448", "488", "4448"},
    {"44", "4k", "kk", "g8", "g44", "g84"}};

template <class T>
constexpr Radices radicesOf(int m) {
  Radices plan;
  if (kSingle<T> && kVariant < 4 && m <= 9) {
    for (const char* c = kFixedRadices[kVariant % 4][m - 4]; *c; ++c)
      plan.add(*c == 'g' ? 16 : *c == 'k' ? kShortEight : *c - '0');
    return plan;
  }
  const int lanes = lanesFor<T>(m), first = m == 6 && lanes == 8 ? 8 : lanes < 8 ? 4 : kSingle<T> ? 16 : 8;
  const int tile = m > kMostBuffered<T> ? log2(kSquareSide<T>) : 0;  // some passes end with its rows
  plan.add(first);
  for (int done = log2(first); done < m;) {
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

}  // namespace zep::ZEP_VARIANT
