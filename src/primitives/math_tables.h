// The tables of the scalar functions. All variants read the same ones.
#pragma once

#include <cstdint>

#include "core/inline.h"

namespace zep {

template <class T, int N>
struct Table {
  T rows[N];
  // std::size_t, as the compiler makes vectors of no other index.
  ZEP_INLINE constexpr const T& operator[](std::size_t i) const { return rows[i]; }
};

// The sine and cosine of i * pi / 32.
struct SplitAngle {
  double cosineRest, sine, sineRest;  // cosine = cosinePower + cosineRest
  double cosinePower;                 // the power of two nearest to it
};
extern const Table<SplitAngle, 64> kSplitAngles;

// The sine and cosine of i * pi / 64.
struct FineAngle {
  double cosine, sine, sineRest, cosineRest;
};
extern const Table<FineAngle, 128> kFineAngles;

// 2^(i / 64): the fraction bits of the double just below it, and what that lacks, relative to it.
struct Power {
  double lacking;
  std::uint64_t fraction;
};
extern const Table<Power, 64> kPowers;

extern const Table<double, 256> kPowers256;  // 2^(i / 256)
extern const Table<double, 32> kPowers32;

extern const Table<std::uint64_t, 20> kBitsOfTurn;  // of 1 / (2 pi), behind the point

// 64 of them, from the i-th on; zeros stand before the point.
ZEP_INLINE std::uint64_t bitsOfTurnFrom(int i) {
  if (i < 0) return i <= -64 ? 0 : kBitsOfTurn[0] >> -i;
  const int word = i / 64, shift = i % 64;
  return shift ? kBitsOfTurn[word] << shift | kBitsOfTurn[word + 1] >> (64 - shift) : kBitsOfTurn[word];
}

// What digits * 2^exponent / (2 pi) has behind the point, in 128 bits: whole turns fall out at the top.
ZEP_INLINE unsigned __int128 fractionOfTurn(unsigned __int128 digits, int exponent) {
  return (digits * bitsOfTurnFrom(exponent) << 64) + digits * bitsOfTurnFrom(exponent + 64) +
         (digits * bitsOfTurnFrom(exponent + 128) >> 64);
}

}  // namespace zep
