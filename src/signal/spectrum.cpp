// The second half of the spectrum of a real signal, which mirrors the first one: x[k] is the conjugate of
// x[len - k]. The first number has no mirror image, and the middle one of an even length is its own.
#include "simd/images.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

ZepStatus zepsConjCcs_32fc_I(ZepComplex32f* pSrcDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrcDst)) return error;
  // A complex number is moved as if it were a double, whose sign is that of the imaginary part.
  const int missing = (len - 1) / 2;
  auto* const numbers = reinterpret_cast<double*>(pSrcDst);
  if (missing > 0)
    mapRow<>(numbers + len - missing, missing,
             [end = numbers + missing + 1](auto at) { return at.backward(end) ^ -0.0; });
  return zepStsNoErr;
}

ZepStatus zepsConjCcs_64fc_I(ZepComplex64f* pSrcDst, int len) {
  if (const ZepStatus error = checkImages({len, 1}, pSrcDst)) return error;
  const double conjugation[] = {0.0, -0.0};
  auto* const numbers = reinterpret_cast<double*>(pSrcDst);
  for (std::ptrdiff_t k = len / 2 + 1; k < len; ++k)
    store(numbers + 2 * k, load<2>(numbers + 2 * (len - k)) ^ load<2>(conjugation));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
