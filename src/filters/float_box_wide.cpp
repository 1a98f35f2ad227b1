/*
 * Where kAddsSideBySide holds, calls the sumPiece compiled for the rest of mask.width divided by
 * kFloats; elsewhere it does nothing.
 */
#include "filters/float_box.h"
#include "simd/constants.h"

namespace zep::ZEP_VARIANT {

void sumWideWindows(const Piece<float, float>& piece, Size mask, bool isInPlace) {
  if constexpr (kAddsSideBySide)
    withConstant<0, kFloats - 1>(int(mask.width) % kFloats, [&](auto rest) {
      sumPiece<WindowMethod{kFloats, rest}>(piece, mask, isInPlace);
    });
}

}  // namespace zep::ZEP_VARIANT
