// Bilateral filters whose windows are squares.
#include "core/floating_point.h"
#include "filters/bilateral_pixels.h"
#include "primitives/records.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// Smooths images by weighted means in which a pixel counts less the farther it lies from the
// middle of its square window and the more its value differs from the middle one. GetBufferSize
// tells the caller how much memory the spec and the buffer need, and Init writes a record with the
// weights of places behind it. The filters check that record against their pixel type, then go
// through the image in pieces, multiplying nothing by a value weight that was stored in the spec:
// those come from the variance at each call. Bytes look them up in a table of 256, floats compute
// them pixel by pixel.
inline constexpr float kLeastExponentOfSquare = -35;

// The weight is e^(-d * d / (2 * variance)) for a difference d. With a variance of 50, twice is
// 100 and factor is -0.01, so d = 10 gives an exponent of -1 in size either way. Variants below 2
// divide by twice and the others multiply by factor, which may round differently.
template <bool kGrows>
class FloatWeightOfSquare : public FloatPixels {
 public:
  explicit FloatWeightOfSquare(double variance)
      : factor(float(-0.5 / variance)), twice(float(variance) + float(variance)) {}
  template <bool kGrouped>
  ZEP_INLINE Lanes operator()(Lanes pixels, Lanes middle, std::bool_constant<kGrouped>) const {
    const Lanes difference = pixels - middle, square = difference * difference;
    if constexpr (kVariant < 2) {
      const Lanes exponent = max(Lanes(-128), square / twice);  // below 0 only for a negative variance
      // The sign is turned here: exponent is positive for ordinary variances, so the limit of -35
      // is compared as 35. Beyond it the weight is exactly 0; e^-35 is already about 6e-16.
      return select(exponent > -kLeastExponentOfSquare, 0, narrow(exponentialBy256ths(widen(-exponent))));
    } else {
      return weightAbove(kLeastExponentOfSquare, square * factor, [](auto exponent) {
        if constexpr (kVariant >= 5 && kGrouped)
          return exponentialByTable(exponent);
        else
          return exponentialOf<kGrows>(exponent);
      });
    }
  }

 private:
  const float factor, twice;
};

// What bytes weigh for their difference.
void weighDifferencesInSquare(float* weights, double variance) {
  if constexpr (kVariant >= 4) {
    for (int i = 0; i < 256; ++i) {
      // The quotient is formed in double and only then rounded to float. With a variance of 50, i
      // = 59 gives 34.81 and keeps a tiny weight, while i = 60 gives 36 and weighs 0.
      const float exponent = float(i * i / (variance + variance));
      weights[i] = exponent > 35 ? 0 : zepsScalarExpSingle_32f(-exponent);
    }
  } else {
    using V = Vec<float>;
    // A middle of 0 turns the lane numbers themselves into the differences, so each store fills
    // the entries from i on.
    const FloatWeightOfSquare<true> weight(variance);
    for (int i = 0; i < 256; i += V::kCount)
      store(weights + i, weight(laneNumbers<V>() + float(i), 0, std::false_type()));
  }
}

// A record; the weights of places follow.
struct alignas(64) SquareSpec {
  // Init writes this number and filterSquares() refuses a record without it, so both must use the
  // same one.
  static constexpr int kKind = 0x72617571;  // which none of the other numbers is

  int kind;
  ZepDataType type;
  int channels, side;
  double valueVariance, placeVariance, zeros[4];

  // The weights start right behind the record and inherit its alignment to 64 bytes. For
  // zepType64f they are doubles, which this accessor does not serve.
  const float* weights() const { return reinterpret_cast<const float*>(this + 1); }
};

// The L2 norm is accepted for three channels only, L1 for one or three.
ZepStatus checkPixels(ZepDataType type, int channels, int norm) {
  if (type != zepType8u && type != zepType32f && type != zepType64f) return zepStsDataTypeErr;
  if (channels != 1 && channels != 3) return zepStsNumChannelsErr;
  return norm == zepNormL1 || (norm == zepNormL2 && channels == 3) ? zepStsNoErr : zepStsNotSupportedModeErr;
}

// The 191 bytes have room for the record itself and for moving it up to a boundary of 64. A side
// of 5 with floats takes 100 bytes of weights, rounded up to 128, and 319 in all.
Bytes squareSpecSize(int side, ZepDataType type, int norm) {
  const Bytes more = kVariant < 4 || type != zepType8u ? 0 : norm == zepNormL2 ? 786432 : 3072;
  return roundUp(Bytes{side} * side * (type == zepType64f ? 8 : 4), 64) + more + 191;
}

// An image larger than the window in both directions needs three strips of side / 2 lines along
// its longer extent, any other a whole copy with its border. For 100 x 50 bytes and a side of 5
// that is 104 * 2 * 3 = 624 pixels, then 640 after rounding, and (640 + 95) | 63 = 767.
Bytes squareBufferSize(ZepRoiSize size, int side, ZepDataType type, int channels) {
  const Bytes pixel = channels * bytesOf(type);
  const Bytes width = Bytes{size.width} + side - 1, height = Bytes{size.height} + side - 1;
  const bool isLarge = side < size.width && side < size.height;
  const Bytes pixels = isLarge ? (width > height ? width : height) * (side / 2) * 3 : width * height;
  return (roundUp(pixels * pixel, 32) + 95) | 63;
}

template <class T>
void weighSquare(SquareSpec& spec, T (*exponentialOf)(T)) {
  T* weight = reinterpret_cast<T*>(&spec + 1);
  // Weights are stored in the order in which eachPlace() visits the square, and meanOfAll() must
  // read them in that same order. With a placeVariance of 2, the place (1, 1) gets e^(-2 / 4).
  eachPlace<Shape::square>(spec.side / 2, [&](std::ptrdiff_t x, std::ptrdiff_t y) {
    *weight++ = exponentialOf(T(-double(x * x + y * y) / (spec.placeVariance + spec.placeVariance)));
  });
}

template <class T>
ZepStatus filterSquares(const T* pSrc, int srcStep, T* pDst, int dstStep, ZepRoiSize size, int borderType,
                        const T* pBorderValue, const void* pSpec, void* pBuffer) {
  constexpr bool kBytes = sizeof(T) == 1;
  if (!pSpec || !pBuffer || ((borderType & 15) == zepConstant && !pBorderValue)) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(size, pSrc, pDst)) return error;
  if (srcStep <= 0 || dstStep < std::ptrdiff_t(sizeof(T)) * size.width) return zepStsStepErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  const auto& spec = recordIn<const SquareSpec>(pSpec);
  // A spec made for another pixel type or for three channels is refused here, before its weights
  // are read as floats.
  if (spec.kind != spec.kKind || spec.type != (kBytes ? zepType8u : zepType32f) || spec.channels != 1)
    return zepStsContextMatchErr;

  const DefaultFloatingPoint environment;
  const int r = spec.side / 2;
  const float* const places = spec.weights();
  const int border = r ? borderType : zepMoreAround;  // a window of one pixel meets none
  const BorderedImage<T> src({pSrc, srcStep}, size, border, {r, r, r, r},
                             borderValueOf(border, pBorderValue));
  // Both pixel types share this path; only the weight of values and the group size differ.
  const auto filterWith = [&](const auto& weight, int group) {
    filterPieces(src, Image<T>{pDst, dstStep}, usualCut(src), Workspace(pBuffer),
                 [&](const Piece<T, T>& piece) {
                   makePiece<Form::wide>(piece, r, group, weight, [=](const auto& window) {
                     return meanOfAll<Shape::square>(window, r, places);
                   });
                 });
  };
  if constexpr (kBytes) {
    // Two bytes differ by 0 to 255, so 256 entries cover every case.
    float weights[256];
    weighDifferencesInSquare(weights, spec.valueVariance);
    filterWith(ByteWeight(weights), 1);
  } else {
    constexpr int kGroup = kVariant >= 5 ? 16 : 1;
    // Dividing tells -0 from +0, which a plain comparison with 0 cannot: -1 / -0.0 is +infinity.
    // Such variances make factor positive, so weights grow with the difference.
    if (-1 / spec.valueVariance > 0)  // -0 too
      filterWith(FloatWeightOfSquare<true>(spec.valueVariance), kGroup);
    else
      filterWith(FloatWeightOfSquare<false>(spec.valueVariance), kGroup);
  }
  return zepStsNoErr;
}

}  // namespace

ZepStatus zepiFilterBilateralGetBufferSize(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                           int kernelSize, ZepDataType dataType, int numChannels,
                                           int distanceNorm, int32_t* pSpecSize, int32_t* pBufferSize) {
  if (!pSpecSize || !pBufferSize) return zepStsNullPtrErr;
  if (filter != zepBilateralGauss) return zepStsNotSupportedModeErr;
  if (kernelSize <= 0 || kernelSize % 2 == 0) return zepStsMaskSizeErr;
  if (dstRoiSize.width <= 0 || dstRoiSize.height <= 0) return zepStsSizeErr;
  if (const ZepStatus error = checkPixels(dataType, numChannels, distanceNorm)) return error;
  const Bytes specSize = squareSpecSize(kernelSize, dataType, distanceNorm);
  const Bytes bufferSize = squareBufferSize(dstRoiSize, kernelSize, dataType, numChannels);
  // Both sizes are checked before either is written, so a failing call leaves the outputs
  // untouched.
  if (specSize > INT32_MAX || bufferSize > INT32_MAX) return zepStsExceededSizeErr;
  *pSpecSize = int(specSize);
  *pBufferSize = int(bufferSize);
  return zepStsNoErr;
}

ZepStatus zepiFilterBilateralInit(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize, int kernelSize,
                                  ZepDataType dataType, int numChannels, int distanceNorm,
                                  double valueVariance, double distanceVariance,
                                  ZepiFilterBilateralSpec* pSpec) {
  if (!pSpec) return zepStsNullPtrErr;
  // The size of the image is checked but not stored; the record depends on the window, pixels and
  // variances alone.
  if (dstRoiSize.width <= 0 || dstRoiSize.height <= 0) return zepStsSizeErr;
  if (kernelSize <= 0 || kernelSize % 2 == 0) return zepStsMaskSizeErr;
  if (filter != zepBilateralGauss) return zepStsNotSupportedModeErr;
  if (const ZepStatus error = checkPixels(dataType, numChannels, distanceNorm)) return error;
  if (squareSpecSize(kernelSize, dataType, distanceNorm) > INT32_MAX) return zepStsExceededSizeErr;
  SquareSpec& spec = newRecordIn<SquareSpec>(pSpec);
  // The record has to be filled before weighSquare(), which reads side and placeVariance from it.
  spec = {SquareSpec::kKind, dataType, numChannels, kernelSize, valueVariance, distanceVariance, {}};
  const DefaultFloatingPoint environment;
  // Only doubles get double weights; bytes and floats both use float ones, as filterSquares()
  // expects.
  if (dataType == zepType64f)
    weighSquare(spec, zepsScalarExpDouble_64f);
  else
    weighSquare(spec, zepsScalarExpSingle_32f);
  return zepStsNoErr;
}

ZepStatus zepiFilterBilateral_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                     ZepRoiSize dstRoiSize, ZepBorderType borderType, const u8* pBorderValue,
                                     const ZepiFilterBilateralSpec* pSpec, u8* pBuffer) {
  return filterSquares(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}
ZepStatus zepiFilterBilateral_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                      ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                      const float* pBorderValue, const ZepiFilterBilateralSpec* pSpec,
                                      u8* pBuffer) {
  return filterSquares(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
