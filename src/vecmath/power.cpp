#include "vecmath/power.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

static bool isWhole(double x) { return x == __builtin_trunc(x); }
static bool isOdd(double x) { return isWhole(x) && __builtin_fabs(x) < 0x1p24 && int(x) & 1; }

// x^exponent for x > 0 and finite, in double.
static double powerOfPositive(double x, double exponent) {
  if (exponent > 0 && exponent < 16 && isWhole(exponent)) {  // exact where it lies halfway between two floats
    double product = x;
    for (int i = 1; i < int(exponent); ++i) product *= x;
    return product;
  }
  const bool isNormal = x >= kLeastNormal;
  const auto log = partsOfLogarithm(Vec<float, 4>(float(isNormal ? x : x * 0x1p24)));
  const double u = firstLane(log.u);
  const double series = u + u * u * (-0.5 + u * (1 / 3. + u * (-0.25 + u * (0.2 - u / 6))));
  const double binary = firstLane(log.exponent) - (isNormal ? 0 : 24);
  return zepsScalarExpDouble_64f(exponent * (binary * kLogOf2 + (firstLane(log.tabled) + series)));
}

ZepStatus powerOfElement(float x, double exponent, float& result) {
  const float size = __builtin_fabsf(x), sign = __builtin_signbit(x) && isOdd(exponent) ? -1 : 1;
  if (exponent == 0 || x == 1) {
    result = 1;
  } else if (x != x || exponent != exponent) {
    result = x != x ? x + x : float(exponent);
  } else if (size == 1 && isWhole(exponent)) {
    result = sign;
  } else if (size == 0 || size == kInfinity || __builtin_fabs(exponent) == kInfinity) {
    const bool isLarge = (size > 1) == (exponent > 0);
    result = sign * (isLarge ? kInfinity : 0);
    return size == 0 && isLarge ? zepStsDomain : zepStsNoErr;
  } else if (x < 0 && !isWhole(exponent)) {
    result = -__builtin_nanf("");
    return zepStsDomain;
  } else {
    result = sign * float(powerOfPositive(size, exponent));
  }
  return zepStsNoErr;
}

ZepStatus zepsPowx_32f_A24(const float* pSrc, float val, float* pDst, int len) {
  return raiseElements<Accuracy::accurate>(pSrc, val, pDst, len);
}

}  // namespace zep::ZEP_VARIANT
