// The tables of the scalar and vector functions. All variants read the same ones.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/inline.h"

namespace zep {

template <class T, int N>
struct Table {
  T rows[N];
  ZEP_INLINE constexpr const T& operator[](std::ptrdiff_t i) const { return rows[i]; }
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

// For powers. 1 / x = i / 512 or i / 1024 is looked up as i - 512: ln x is between ln 1/2 and ln 1/2 + ln 2.
extern const Table<double, 513> kLogarithms;
extern const Table<double, 2048> kPowers2048;  // 2^(i / 2048), and 7e-9 less

extern const Table<std::uint64_t, 20> kBitsOfTurn;  // of 1 / (2 pi), behind the point

}  // namespace zep
