// Each function takes the nearest value from a table and corrects it by a short polynomial. The variants 0 to
// 3 have one set of formulas; the variants 4 and 5, which multiply and add in one step, another.
//
// A sum with kShifter rounds to a whole number: it stands in the low bits then.
#include "primitives/scalar_math.h"

#include "core/floating_point.h"
#include "core/math_tables.h"
#include "simd/operations.h"

namespace zep::ZEP_VARIANT {

static constexpr bool kFuses = kVariant >= 4;
static constexpr double kShifter = 0x1.8p52;
static constexpr double kInfinity = __builtin_inf();

static u64 bitsOf(double x) { return __builtin_bit_cast(u64, x); }
static u32 bitsOf(float x) { return __builtin_bit_cast(u32, x); }
static double fromBits(u64 bits) { return __builtin_bit_cast(double, bits); }

static double fma(double a, double b, double c) { return __builtin_fma(a, b, c); }
static double magnitude(double x) { return __builtin_fabs(x); }

// ---- Sine and cosine, in two numbers: the head, and a tail that has what it lacks. x is `steps` steps of
// the table and a rest r + low.

static double sineOrCosineClassic(double x, bool cosine) {
  constexpr double kStepsPerOne = 10.185916357881302;  // 32 / pi
  constexpr double kStep1 = 0.09817477042088285, kStep2 = 3.798187816439979e-12,
                   kStep3 = 1.2639164054974691e-22;

  const double shifted = x * kStepsPerOne + kShifter, steps = shifted - kShifter;
  const SplitAngle& row = kSplitAngles[(bitsOf(shifted) + (cosine ? 16 : 0)) & 63];
  const double slope = row.cosineRest + row.cosinePower;

  const double first = x - steps * kStep1;
  const double r = first - steps * kStep2;
  const double low = ((first - r) - steps * kStep2) - steps * kStep3;

  const double r2 = r * r, r4 = r2 * r2;
  const double sines = (r2 * (1.0 / 120) + -1.0 / 6) + (first * r * (1.0 / 362880) + -1.0 / 5040) * r4;
  const double cosines = (r2 * (1.0 / 24) + -0.5) + (first * r * (1.0 / 40320) + -1.0 / 720) * r4;

  const double middle = row.cosinePower * r + row.sine;
  const double head = row.cosineRest * r + middle;
  double tail = low * (slope - row.sine * r) + row.sineRest;
  tail += (row.sine - middle) + row.cosinePower * r;  // what the additions of the head have lost
  tail += (middle - head) + row.cosineRest * r;
  tail += slope * (r * r2) * sines;
  tail += row.sine * r2 * cosines;
  return head + tail;
}

static double sineOrCosineFused(double x, bool cosine) {
  constexpr double kPi1 = 3.141592653589793, kPi2 = 1.224646798818428e-16, kPi3 = 3.2892513872648515e-26;
  constexpr double kShifterTo64ths = 0x1.8p46;

  const double shifted = fma(x, 0.3183098861837907, kShifterTo64ths);  // by 1 / pi
  const double halfTurns = shifted - kShifterTo64ths;
  const FineAngle& row = kFineAngles[bitsOf(shifted) & 127];

  const double first = fma(-halfTurns, kPi1, x), second = first - halfTurns * kPi2;
  const double r = second - halfTurns * kPi3;
  const double low = ((first - second) - halfTurns * kPi2) + ((second - r) - halfTurns * kPi3);

  const double r2 = r * r;
  const double sines = fma(fma(r2, -0.00019840937837243923, 0.008333333332083356), r2, -0.16666666666666652);
  const double cosines = fma(fma(r2, -0.001388859008578828, 0.0416666666554169), r2, -0.49999999999999867);
  if (cosine) {
    const double head = fma(-r, row.sine, row.cosine), lost = fma(row.sine, r, head - row.cosine);
    const double tail = fma(-r, row.sineRest, fma(-low, fma(r, row.cosine, row.sine), row.cosineRest)) - lost;
    return fma(-r2, fma(r * row.sine, sines, -(row.cosine * cosines)), tail) + head;
  }
  const double head = fma(r, row.cosine, row.sine), lost = fma(row.cosine, r, row.sine - head);
  const double tail = fma(r, row.cosineRest, fma(low, fma(-row.sine, r, row.cosine), row.sineRest)) + lost;
  return fma(r2, fma(row.sine, cosines, (r * row.cosine) * sines), tail) + head;
}

// ---- Of large numbers, in the 64 bits of long double

static constexpr long double kQuarterOfPi = 0xc.90fdaa22168c235p-4L;

struct Octants {
  s64 count;
  long double rest;  // from the nearest even octant
};

// By one constant: an error of up to x * 2^-64, which the results below have always had.
static Octants octantsOfLarge(double x) {
  const s64 count = s64(x * 1.2732395447351628);  // 4 / pi
  return {count, x - (count + (count & 1)) * kQuarterOfPi};
}

// 64 bits of 1 / (2 pi) from the i-th behind the point on.
static u64 bitsOfTurnFrom(int i) {
  if (i < 0) return kBitsOfTurn[0] >> -i;
  const int word = i / 64, shift = i % 64;
  return shift ? kBitsOfTurn[word] << shift | kBitsOfTurn[word + 1] >> (64 - shift) : kBitsOfTurn[word];
}

// By as many bits of 1 / (2 pi) as matter: whole turns fall out at the top of the product.
unsigned __int128 fractionOfTurn(double x) {
  using Wide = unsigned __int128;
  const int exponent = int(bitsOf(x) >> 52) - 1075;  // x = digits * 2^exponent
  const Wide digits = (bitsOf(x) & 0xFFFFFFFFFFFFF) | u64{1} << 52;
  return (digits * bitsOfTurnFrom(exponent) << 64) + digits * bitsOfTurnFrom(exponent + 64) +
         (digits * bitsOfTurnFrom(exponent + 128) >> 64);
}

static Octants octantsOfHuge(double x) {
  const unsigned __int128 turn = fractionOfTurn(x);
  constexpr int kOctantBits = 125;  // 128 bits are a turn
  const s64 count = s64(turn >> kOctantBits);
  const __int128 rest = __int128(turn - ((unsigned __int128)(count + (count & 1)) << kOctantBits));
  return {count, rest * (kQuarterOfPi * 0x1p-125L)};
}

static double sineOrCosineOf(Octants octants, double x, bool cosine) {
  const s64 quadrant = (octants.count + 1) / 2 + cosine;
  const bool isNegative = (quadrant & 2) != (!cosine && __builtin_signbit(x) ? 2 : 0);
  const long double sign = isNegative ? -1 : 1, r = octants.rest, r2 = r * r, r4 = r2 * r2;
  if (quadrant & 1) {
    const long double even = 4.16666666666666666475e-2L +
                             r4 * (2.48015873015782078796e-5L +
                                   r4 * (2.08767549834210237030e-9L + r4 * 4.74108864040949931669e-14L));
    const long double odd =
        -0.5L + r4 * (-1.38888888888888818793e-3L +
                      r4 * (-2.75573192181925455474e-7L + r4 * -1.14703613055861099094e-11L));
    return double(sign + sign * (r4 * even + r2 * odd));
  }
  const long double odd = -1.66666666666666666671e-1L +
                          r4 * (-1.98412698412698375773e-4L +
                                r4 * (-2.50521083823907482267e-8L + r4 * -7.64696137206991072030e-13L));
  const long double even = 8.33333333333333333203e-3L +
                           r4 * (2.75573192239811014602e-6L +
                                 r4 * (1.60590427812554795606e-10L + r4 * 2.79124516859529918153e-15L));
  return double(sign * r + sign * r * (r2 * odd + r4 * even));
}

static double sineOrCosine(double x, bool cosine) {
  constexpr double kLimit = 90112;  // larger angles lose too much when whole steps are taken off
  if (x == 0 && !cosine) return x;  // -0 too
  if (magnitude(x) < kLimit) return kFuses ? sineOrCosineFused(x, cosine) : sineOrCosineClassic(x, cosine);
  if (!(magnitude(x) < kInfinity)) return x * -0.0;
  const ExtendedPrecision environment;
  const double size = magnitude(x);
  return sineOrCosineOf(size < 0x1p30 ? octantsOfLarge(size) : octantsOfHuge(size), x, cosine);
}

double zepsScalarSin_64f(double x) { return sineOrCosine(x, false); }
double zepsScalarCos_64f(double x) { return sineOrCosine(x, true); }

// ---- Exponential: 2^(step / steps of the table), times a polynomial of the rest

static constexpr double kLog1 = 0.010830424696223417, kLog2 = 2.572804622327669e-14;  // ln 2 / 64
static constexpr double kStepsPerLog = 92.33248261689366;                             // 64 / ln 2

static double expClassic(double x) {
  if (magnitude(x) < 0x1p-54) return 1 + x;
  if (!(magnitude(x) < 1024)) return x != x ? x + x : x > 0 ? kInfinity : 0;

  const double shifted = x * kStepsPerLog + kShifter, steps = shifted - kShifter;
  const int step = int(bitsOf(shifted)), exponent = step >> 6;
  const Power& power = kPowers[step & 63];
  const double r = (x - steps * kLog1) - steps * kLog2, r2 = r * r, r3 = r * r2;
  double p = (r + power.lacking) + r3 * r2 * (0.008333368243348653 + 0.001388874731341548 * r);
  p += r3 * (0.16666666666523347 + 0.04166666666952449 * r);
  p += 0.4999999999999999 * r2;

  const auto scaled = [&](int e) { return fromBits(power.fraction | u64(e + 1023) << 52); };
  if (exponent >= -894 && exponent <= 1022) return p * scaled(exponent) + scaled(exponent);
  // Near the ends of the range one half of the exponent waits until the result is rounded, once.
  const ExtendedPrecision environment;
  const int half = exponent >> 1;
  const long double result = (long double)p * scaled(half) + scaled(half);
  return double(result * fromBits(u64(exponent - half + 1023) << 52));
}

static double expFused(double x) {
  if (magnitude(x) < 0x1p-55) return x + 1;
  if (!(magnitude(x) < 640)) return expClassic(x);
  const double shifted = fma(x, kStepsPerLog, kShifter), steps = shifted - kShifter;
  const int step = int(bitsOf(shifted));
  const Power& power = kPowers[step & 63];
  const double r = fma(-steps, kLog2, fma(-steps, kLog1, x)), r2 = r * r;
  const double p = fma(r2,
                       fma(fma(0.008333343515397208, r, 0.04166671757732759), r2,
                           fma(0.16666666666652805, r, 0.49999999999962674)),
                       r + power.lacking);
  const double scale = fromBits(power.fraction | u64((step >> 6) + 1023) << 52);
  return fma(scale, p, scale);
}

double zepsScalarExpDouble_64f(double x) { return kFuses ? expFused(x) : expClassic(x); }

static float expClassic(float x) {
  const u32 size = bitsOf(x) & 0x7FFFFFFF;
  if (size < bitsOf(0x1p-28f)) return x + 1;
  if (size >= bitsOf(128.f)) return x != x ? x + x : x > 0 ? float(kInfinity) : 0;
  return float(firstLane(exponentialBy256ths(Vec<double, 2>(x))));
}

static float expFused(float x) {
  const u32 size = bitsOf(x) & 0x7FFFFFFF;
  if (size < bitsOf(0x1p-28f)) return float(double(x) + 1);
  if (size >= 0x42AD496B) return expClassic(x);                                            // 125 * ln 2
  const double shifted = fma(x, 46.16624130844683, kShifter), steps = shifted - kShifter;  // 32 / ln 2
  const double r = fma(-steps, 0.02166084939249829, x);
  const double p = fma(fma(0.16666813289786442, r, 0.5000048874384722), r, 0.9999999999426712);
  const double power = fromBits(bitsOf(kPowers32[bitsOf(shifted) & 31]) + (bitsOf(shifted) >> 5 << 52));
  return float(fma(power * r, p, power));
}

float zepsScalarExpSingle_32f(float x) { return kFuses ? expFused(x) : expClassic(x); }

}  // namespace zep::ZEP_VARIANT
