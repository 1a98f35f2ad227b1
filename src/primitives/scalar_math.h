// Functions of single numbers, for code that prepares tables and weights. They report nothing: what has no
// result is not a number.
#pragma once

#include "core/math_tables.h"
#include "simd/operations.h"

namespace zep::ZEP_VARIANT {

double zepsScalarSin_64f(double x);
double zepsScalarCos_64f(double x);
double zepsScalarExpDouble_64f(double x);
float zepsScalarExpSingle_32f(float x);

// e^x of several numbers, for |x| <= 128. Rounded to floats they are, to the bit, what
// zepsScalarExpSingle_32f gives in the variants 0 to 3.
template <int N>
ZEP_INLINE Vec<double, N> exponentialBy256ths(Vec<double, N> x) {
  constexpr double kShifter = 0x1.8p52;  // a sum with it is a whole number, in its low bits
  const auto steps = x * 369.3299304675746, shifted = steps + kShifter;  // by 256 / ln 2
  const auto r = steps + (kShifter - shifted);
  const auto p = (r * 0.0027076061740685963 + 1) + (r * 3.665565596910106e-06) * r;
  const auto power = eachLane(as<u64>(shifted), [](u64 step) { return kPowers256[step & 255]; });
  return as<double>(as<u64>(power * p) + (as<u64>(shifted) >> 8 << 52));
}

// x / (2 pi) behind the point, for finite x >= 1.
unsigned __int128 fractionOfTurn(double x);

}  // namespace zep::ZEP_VARIANT
