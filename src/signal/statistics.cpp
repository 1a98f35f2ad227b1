// Sum, mean and standard deviation of signals. Results round as the caller's thread does.
#include "signal/deviation.h"
#include "signal/sum.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsSum_32f(const float* pSrc, int len, float* pSum, ZepAccuracyHint hint) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pSum)) return error;
  // Only zepFast selects the sum in floats; any other hint adds in doubles.
  const FloatRow signal{pSrc, len};
  *pSum = float(hint == zepFast ? sumFast(signal) : sumAccurately(signal));
  return zepStsNoErr;
}

// The hint has no name because it changes nothing: the sums are always in doubles.
ZepStatus zepsMeanStdDev_32f(const float* pSrc, int len, float* pMean, float* pStdDev, ZepAccuracyHint) {
  if (!pSrc || !pMean || !pStdDev) return zepStsNullPtrErr;
  // The deviation divides by (n - 1) * n, which is 0 for one number.
  if (len < 2) return zepStsSizeErr;
  FloatRow row{pSrc, len};
  SumAndSquares<Vec<double, 4>> four;
  // Takes one number first if the signal starts 4 bytes past a multiple of 8, otherwise none.
  singles(row, four, row.offset(8) / 4);
  take(row, four);
  SumAndSquares<Vec<double, 2>> two{lower(four.value) + upper(four.value),
                                    lower(four.squares) + upper(four.squares)};
  takeOnce(row, two);
  part(row, two, row.left);

  // For 1, 2, 3, 4 the sums are 10 and 30: mean 2.5, spread 30 * 4 - 100 = 20, deviation sqrt(20 /
  // 12), about 1.29.
  const Sample sample = describeSample(len, sum(two.value), sum(two.squares));
  *pMean = float(sample.mean);
  *pStdDev = float(sample.deviation);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
