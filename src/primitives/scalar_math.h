// Functions of single numbers, for code that prepares tables and weights. They report nothing: what has no
// result is not a number.
#pragma once

namespace zep::ZEP_VARIANT {

double zepsScalarSin_64f(double x);
double zepsScalarCos_64f(double x);
double zepsScalarSqrt_64f(double x);
float zepsScalarSqrt_32f(float x);
double zepsScalarExpDouble_64f(double x);
float zepsScalarExpSingle_32f(float x);

// x / (2 pi) behind the point, for finite x >= 1.
unsigned __int128 fractionOfTurn(double x);

}  // namespace zep::ZEP_VARIANT
