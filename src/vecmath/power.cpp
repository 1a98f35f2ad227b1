// Powers of vectors: x^y is e^(y ln x), and cheaper for a few exponents.
#include "vecmath/power.h"

#include "core/math_tables.h"
#include "primitives/memory.h"
#include "primitives/scalar_math.h"
#include "variant.h"
#include "vecmath/elements.h"
#include "vecmath/series.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr double kLogOf2 = 0.6931471805599453;

// ---- Any exponent

// x = 2^exponent * (1 + u) * e^tabled, and u is below 0.002.
template <int N>
struct LogarithmParts {
  Vec<double, N> exponent, u, tabled;
};

// Of positive normal numbers.
template <int N>
ZEP_INLINE LogarithmParts<N> partsOfLogarithm(Vec<float, N> x) {
  constexpr float kShifter = 0x1.8p23;  // a sum with it is a whole number, in its low bits
  const auto bits = as<u32>(x);
  const auto mantissa = as<float>((bits & 0x7FFFFF) | 0x3F800000);
  // The quotient lies from 512 to 1024 and is rounded to a whole number, whose product with the
  // mantissa is close to 1024. For a mantissa of 1.5 it is 683, u is 1.5 * 683 / 1024 - 1 =
  // 0.00049, and the table row is 683 - 512 = 171.
  const auto shifted = 1024 / mantissa + kShifter, reciprocal = shifted - kShifter;
  // Mantissas above about 1.414 count as parts of the next power of 2. So an x just below 1 gets
  // exponent 0 and a logarithm near 0, with no multiple of ln 2 that has to cancel.
  const auto exponent = convert<float>(as<s32>(bits >> 23)) - select(reciprocal > 724, 127.f, 126.f);
  return {
      widen(exponent),
      widen(mantissa) * (widen(reciprocal) * 0x1p-10) - 1,
      eachLane(as<u32>(shifted), [](u32 i) { return kLogarithms[(i & 0x7FF) - 512]; }),
  };
}

// e^x in double, for |x| < 700, with 27 bits right.
template <int N>
ZEP_INLINE Vec<double, N> exponential(Vec<double, N> x) {
  constexpr double kShifter = 0x1.8p52, kStepsPerOne = 2048 / kLogOf2, kSlope = 0x1.62f3904051fa1p-12;
  const auto steps = x * kStepsPerOne;
  const auto shifted = (steps - 0.5) + kShifter, rest = steps - (shifted - kShifter);
  const auto power = eachLane(as<u64>(shifted), [](u64 i) { return kPowers2048[i & 2047]; });
  // The low eleven bits chose the row, and those above go to the exponent field: 2954 gives row
  // 906 and a doubling, -1 gives row 2047 and a halving.
  return as<double>(as<u64>(multiplyAdd(power, rest * kSlope, power)) + (as<u64>(shifted) >> 11 << 52));
}

struct AnyPower {
  double exponent;

  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto log = partsOfLogarithm(x);
    const auto slope = multiplyAdd(log.u, 0x1.55555555543c5p-2, -0x1.ffffffffff81fp-2);
    const auto logarithm = log.exponent * kLogOf2 + (log.tabled + (log.u + slope * (log.u * log.u)));
    const auto inRange = min(max(logarithm * exponent, -700), 700);  // floats end much earlier
    return {narrow(exponential(inRange)), hasFormula(x, exponent)};
  }
  ZepStatus finish(float x, float& result) const { return powerOfElement(x, exponent, result); }
};

// ---- Some exponents

struct Reciprocal {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    return {1 / x, x != 0};
  }
  ZepStatus finish(float, float&) const { return zepStsSingularity; }
};

struct SquareRoot {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    // Written as "not below zero" so that a NaN passes without an error; -0 passes too and stays
    // -0.
    return {sqrt(x), ~(x < 0)};
  }
  ZepStatus finish(float, float&) const { return zepStsDomain; }
};

struct ReciprocalRoot {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto root = as<float>(as<u32>(estimatedReciprocalRoot(x)) & 0xFFFF8000);  // its square is exact
    // With off = root^2 * x - 1 the result is root * (1 + off)^(-1/2), and the polynomial holds
    // the series of that power after its leading 1.
    const auto off = multiplyAdd(root * root, x, -1);
    const auto series = off * polynomial(off, -0.5f, 0.375f, -0.3125f);
    return {multiplyAdd(root, series, root), (x >= kLeastNormal) & (x <= 1 / kLeastNormal)};
  }
  ZepStatus finish(float x, float& result) const {
    result = float(1 / __builtin_sqrt(double(x)));
    return x == 0 ? zepStsSingularity : x < 0 ? zepStsDomain : zepStsNoErr;
  }
};

struct ThreeHalves {
  template <int N>
  ZEP_INLINE Result<Vec<float, N>> operator()(Vec<float, N> x) const {
    const auto wide = widen(x);
    return {narrow(wide * sqrt(wide)), x >= 0};
  }
  ZepStatus finish(float x, float& result) const {
    if (x != x) result = x;  // also where it signals
    return x < 0 ? zepStsDomain : zepStsNoErr;
  }
};

// ---- Single elements

bool isWhole(double x) { return x == __builtin_trunc(x); }
bool isOdd(double x) { return isWhole(x) && __builtin_fabs(x) < 0x1p24 && int(x) & 1; }

// x^exponent for x > 0 and finite, in double.
double powerOfPositive(double x, double exponent) {
  // A value halfway between two normal floats has 25 significant bits. 3^16 = 43046721 needs 26,
  // so from 16 on no whole power lies there, and powers of 2 are floats themselves.
  if (exponent > 0 && exponent < 16 && isWhole(exponent)) {  // exact where it lies halfway between two floats
    double product = x;
    for (int i = 1; i < int(exponent); ++i) product *= x;
    return product;
  }
  const bool isNormal = x >= kLeastNormal;
  // A number below the normal range is scaled by 2^24 first, and 24 comes off its exponent below:
  // 2^-130 is taken apart as 2^-106, and -106 - 24 is -130.
  const auto log = partsOfLogarithm(Vec<float, 4>(float(isNormal ? x : x * 0x1p24)));
  const double u = firstLane(log.u);
  const double series = u + u * u * (-0.5 + u * (1 / 3. + u * (-0.25 + u * (0.2 - u / 6))));
  const double binary = firstLane(log.exponent) - (isNormal ? 0 : 24);
  return zepsScalarExpDouble_64f(exponent * (binary * kLogOf2 + (firstLane(log.tabled) + series)));
}

}  // namespace

ZepStatus powerOfElement(float x, double exponent, float& result) {
  const float size = __builtin_fabsf(x), sign = __builtin_signbit(x) && isOdd(exponent) ? -1 : 1;
  // The order of the cases matters: exponent 0 and x = 1 give 1 even if the other number is a NaN,
  // and -1 is dealt with before the infinite exponents, for which it gives 1.
  if (exponent == 0 || x == 1) {
    result = 1;
  } else if (x != x || exponent != exponent) {
    result = x != x ? x + x : float(exponent);
  } else if (size == 1 && isWhole(exponent)) {
    result = sign;
  } else if (size == 0 || size == kInfinity || __builtin_fabs(exponent) == kInfinity) {
    // For 0^-2 neither comparison holds, so they agree and the result is infinite; for
    // 0.5^infinity they differ and it is 0.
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
  // The caller's thread may take denormal exponents for zero, and trap at a NaN that signals. The least
  // normal number and a quiet NaN give the same powers.
  const u32 bits = __builtin_bit_cast(u32, val), size = bits & 0x7FFFFFFF;
  if (size != 0 && size < 0x800000) val = __builtin_copysignf(kLeastNormal, val);
  if (size > 0x7F800000) val = __builtin_bit_cast(float, bits | 0x400000);

  const auto map = [=](auto kernel) { return mapElements(kernel, pDst, len, pSrc); };
  if (val == 0) {
    // No element is read, so a NaN in pSrc gives 1 too. The check has to come before the fill
    // writes to pDst.
    if (const ZepStatus error = checkElements(len, pSrc, pDst)) return error;
    fillImage({len, 1}, 1.f, Image<float>{pDst, 0});
    forgetExceptions();
    return zepStsNoErr;
  }
  if (val == 1) return map([](auto x) { return x; });
  if (val == 2) return map([](auto x) { return x * x; });
  if (val == -1) return map(Reciprocal());
  if (val == 0.5f) return map(SquareRoot());
  if (val == -0.5f) return map(ReciprocalRoot());
  if (val == 1.5f) return map(ThreeHalves());
  return map(AnyPower{val});
}

}  // namespace zep::ZEP_VARIANT
