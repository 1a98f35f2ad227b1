// The tables of the vector functions. All variants read the same ones.
#pragma once

#include "primitives/math_tables.h"

namespace zep {

// The sine at a step of a turn. Near it, the sine changes by its slope, the cosine, which stands a quarter of
// the table further on as a value.
template <class T>
struct TurnStep {
  T slopeRest, slopePower;  // slope = slopePower + slopeRest; the power of two is near it
  T value, valueRest;
};
extern const Table<TurnStep<float>, 256> kTurn256;
extern const Table<TurnStep<double>, 512> kTurn512;
extern const Table<TurnStep<double>, 64> kTurn64;

extern const Table<double, 513> kLogarithms;   // of 512 / r for r = 512 ... 724, of 1024 / r up to 1024
extern const Table<double, 2048> kPowers2048;  // 2^(i / 2048), a little too small: see the power function

// For the power function in single precision: -ln(r), r near 64 / (64 + i), in 14 bits and the rest.
struct ShortLogarithm {
  float high, low, r;
};
extern const Table<ShortLogarithm, 65> kShortLogarithms;

// Cube roots: x^(power / 3) for power = 1, -1 and 2.
struct SplitFloat {
  float high, low;
};
struct CubeRoots {
  Table<SplitFloat, 96> middles;  // of 2^octave (65 + 2 i) / 64, at 32 octave + i
  Table<float, 17> sixteenths;    // of 32 / (16 + i)
  Table<float, 3> octaves;        // of 2^octave
};
extern const CubeRoots kCubeRoots, kReciprocalCubeRoots, kSquaredCubeRoots;

}  // namespace zep
