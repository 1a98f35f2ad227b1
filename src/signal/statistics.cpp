// Sum, mean and standard deviation of signals. Results round as the caller's thread does.
#include "signal/sum.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsSum_32f(const float* pSrc, int len, float* pSum, ZepAccuracyHint hint) {
  if (const ZepStatus error = checkImages({len, 1}, pSrc, pSum)) return error;
  const FloatRow signal{pSrc, len};
  *pSum = float(hint == zepFast ? sumFast(signal) : sumAccurately(signal));
  return zepStsNoErr;
}

template <class Lanes>
struct SumAndSquares {
  using V = Lanes;
  V value = 0, squares = 0;

  ZEP_INLINE void add(V x) {
    value += x;
    squares += x * x;
  }
  ZEP_INLINE void addPart(V x, int) { add(x); }
};

ZepStatus zepsMeanStdDev_32f(const float* pSrc, int len, float* pMean, float* pStdDev, ZepAccuracyHint) {
  if (!pSrc || !pMean || !pStdDev) return zepStsNullPtrErr;
  if (len < 2) return zepStsSizeErr;
  FloatRow row{pSrc, len};
  SumAndSquares<Vec<double, 4>> four;
  singles(row, four, row.offset(8) / 4);
  while (take<1>(row, four))
    ;
  SumAndSquares<Vec<double, 2>> two{lower(four.value) + upper(four.value),
                                    lower(four.squares) + upper(four.squares)};
  take<1>(row, two);
  part(row, two, row.left);

  const double n = len, total = sum(two.value);
  const double spread = sum(two.squares) * n - total * total;  // a little below 0 at the worst
  *pMean = float(total / n);
  *pStdDev = float(__builtin_sqrt((spread > 0 ? spread : 0) / (double(len - 1) * n)));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
