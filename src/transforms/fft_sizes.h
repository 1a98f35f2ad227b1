// The sizes that callers of the FFT are told. They are a contract of their own: the tables take less.
#pragma once

#include "transforms/complex.h"
#include "zep_types.h"

namespace zep::ZEP_VARIANT {

// The next multiple of 64
constexpr s64 up64(s64 x) { return (x + 63) & -64; }
template <class T>
T* up64(T* p) {
  return reinterpret_cast<T*>(up64(s64(reinterpret_cast<std::uintptr_t>(p))));
}

struct Sizes {
  s64 spec, init, work;
};

// The largest order of real transforms that need no work buffer
template <class T>
inline constexpr int kBufferless = kVariant < 3                  ? 6
                                   : kVariant == 5 && kSingle<T> ? 8
                                                                 : 7;

// The tables of complex transforms of 2^m points, without the order of their points. Large ones are told to
// consist of levels: rows of 2^rows points, and transforms of the others, which pass through a block of
// 2^block.
template <class T>
constexpr Sizes levelSizes(int m) {
  constexpr int kOneLevel[2][6] = {{14, 16, 16, 17, 17, 17}, {16, 17, 17, 18, 18, 18}};
  constexpr s64 point = 2 * sizeof(T);
  if (m <= kOneLevel[kSingle<T>][kVariant]) return {up64((point << m) + point), 0, up64(point << m)};
  struct Level {
    int upTo, rows, block;
  };
  constexpr Level kLevels[2][4][4] = {{{{15, 4, 8}, {18, 4, 10}, {20, 6, 13}, {99, 8, 14}},
                                       {{19, 6, 10}, {20, 7, 11}, {99, 8, 13}},
                                       {{18, 6, 10}, {99, 8, 13}},
                                       {{21, 4, 9}, {99, 8, 13}}},
                                      {{{17, 4, 9}, {20, 4, 10}, {21, 6, 13}, {99, 8, 15}},
                                       {{19, 4, 10}, {99, 8, 14}},
                                       {{19, 4, 10}, {99, 8, 14}},
                                       {{22, 4, 10}, {99, 8, 14}}}};
  const Level* level = kLevels[kSingle<T>][kVariant < 3 ? kVariant : 3];
  while (m > level->upTo) ++level;
  const Sizes inner = levelSizes<T>(m - level->rows);
  const s64 block = point << level->block;
  return {inner.spec + (point / 2 << m), 0, inner.work > block ? inner.work : block};
}

// The same with the order of the points: an index of each fourth one, or of the tiles of a large transform.
template <class T>
constexpr Sizes complexSizes(int m) {
  constexpr int kTiled = (kSingle<T> ? 19 : 18) + (kVariant == 0);
  constexpr bool hasSmallTiles = !kSingle<T> && kVariant > 0;
  constexpr s64 tile = kSingle<T> ? 65536 : hasSmallTiles ? 32768 : 131072;
  if (m < kBufferless<T>) return {0, 0, 0};
  Sizes s = levelSizes<T>(m);
  if (m < kTiled) {
    s.spec += up64((s64{1} << m) + 4);
  } else {
    s.spec += hasSmallTiles ? (s64{4} << (m - 10)) + 1088 : (s64{4} << (m - 12)) + 4160;
    if (s.work < tile) s.work = tile;
  }
  return s;
}

// Of a real transform: that of half as many points, and the roots for the step between the two. `init` is a
// quarter of a sine from order 11 on.
template <class T>
constexpr Sizes realSizes(int order) {
  constexpr int kFewRoots[2][6] = {{18, 17, 19, 17, 17, 99},
                                   {19, 19, 21, 19, 19, 99}};  // from these orders on
  constexpr s64 number = sizeof(T);
  if (order <= (kSingle<T> ? 4 + (kVariant == 5) : 5 - (kVariant > 2))) return {208, 0, 0};
  const s64 n = s64{1} << order;
  const Sizes points = complexSizes<T>(order - 1);
  const s64 roots = kVariant == 5                             ? (number * n + 126) / 128 * 128
                    : order < kFewRoots[kSingle<T>][kVariant] ? 2 * up64(number / 2 * n)
                                                              : 2 * up64(n / (kSingle<T> ? 512 : 128) + 8192);
  return {points.spec + roots + 256, order > 10 ? up64(number / 4 * n + number) + 64 : 0,
          points.work ? points.work + 64 : 0};
}

constexpr bool isFftFlag(int flag) {
  return flag == zepDivideForward || flag == zepDivideInverse || flag == zepDivideBoth ||
         flag == zepDivideNothing;
}

// The sizes of a real transform. Variants 4 and 5 look at the order first, and tell something even where they
// refuse it.
template <class T>
constexpr ZepStatus fftSizes(int order, int flag, Sizes& s) {
  constexpr int kLast = kSingle<T> ? 29 : 28;
  if (kVariant < 4 && !isFftFlag(flag)) return zepStsFftFlagErr;
  if (order > kLast) return zepStsFftOrderErr;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  if (kVariant < 4) {
    s = realSizes<T>(order);
  } else if (order <= 10) {
    const s64 bytes = s64(sizeof(T)) << order;
    s = {bytes / 4 * 9 + 2048, 0, order > 5 ? bytes + 128 : 0};
  } else if (kVariant == 5 && order > kLast - 2) {
    s = {64, 0, 64};
    return zepStsErr;
  } else {
    s = realSizes<T>(order);
    s = {up64(s.spec) + 1344, up64(s.init), up64(s.work) + 64};
  }
  return zepStsNoErr;
}

// A complex transform with its record, in variants 0 to 3 and inside of others
template <class T>
constexpr Sizes complexRecordSizes(int order) {
  const s64 bytes = s64(2 * sizeof(T)) << order;
  const Sizes tables = complexSizes<T>(order);
  if (tables.spec == 0) return {208, 0, 0};
  return {tables.spec + 256, order > 10 ? up64(bytes / 8 + 4) + 64 : 0, tables.work + 64};
}

// What callers are told of it. The order is known to be good.
template <class T>
constexpr Sizes complexFftSizes(int order) {
  const s64 bytes = s64(2 * sizeof(T)) << order;
  if (kVariant >= 4 && order <= 10) return {2 * bytes + 2048, 0, order > 6 ? bytes + 128 : 0};
  const Sizes s = complexRecordSizes<T>(order);
  return kVariant < 4 ? s : Sizes{up64(s.spec) + 1280, up64(s.init), up64(s.work) + 64};
}

}  // namespace zep::ZEP_VARIANT
