// Bilateral filters whose windows are discs: those with a border in their names.
#include "core/floating_point.h"
#include "filters/bilateral_pixels.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

// kIsUsual: weights fall with the difference, and are 0 before its square is too large for a float.
template <bool kIsUsual>
class FloatWeightOfDisc : public FloatPixels {
 public:
  explicit FloatWeightOfDisc(float factor) : factor(factor) {}
  // The last argument tells whether the pixels come in whole groups, which changes nothing for
  // floats.
  ZEP_INLINE Lanes operator()(Lanes pixels, Lanes middle, auto) const {
    const Lanes difference = pixels - middle, square = difference * difference;
    Lanes exponent = square * factor;
    // A square past the greatest float is infinite, and a small negative factor would turn it into
    // a weight of 0. With the factor multiplied in between, the exponent stays finite: for a
    // difference of 2e19 and a factor of -5e-38 the square, 4e38, overflows, but 2e19 * -5e-38 *
    // 2e19 is -20, which still counts.
    if (!kIsUsual) exponent = select(square <= kGreatest, exponent, difference * factor * difference);
    return weightAbove(kLeastExponentOfDisc, exponent,
                       [](Lanes exponent) { return exponentialOf<!kIsUsual>(exponent); });
  }
  // The limit is about -7.3e-38. At or below it, a square that overflows would have an exponent
  // under -25 anyway, so the plain product is enough. Factors nearer to 0, positive ones and NaN
  // fail the comparison and take the other class.
  static bool isUsual(float factor) { return factor <= kLeastExponentOfDisc / kGreatest; }

 private:
  static constexpr float kGreatest = __FLT_MAX__;
  const float factor;
};

template <Form kForm, class T>
void filterDisc(const Piece<T, T>& piece, const DiscSpec& spec) {
  constexpr bool kBytes = sizeof(T) == 1;
  const float* const values = spec.weights();
  // filterDiscs() accepts specs of one channel only, so a table of 256 agrees here with
  // valueWeightsOf().
  const float* const places = values + (kBytes ? 256 : 1);
  // With groups of 1 no rest is left, and whole rows count as grouped. With 8, a row of 21 pixels
  // has 16 grouped and 5 single, which meanOf5() and meanOf13() add in another order: these
  // numbers are part of the result.
  constexpr int kGroup = !kBytes || kVariant < 4 ? 1 : kVariant == 4 ? 8 : 16;
  constexpr int kGroupOf5 = kBytes && kVariant == 2 && kForm == Form::wide ? 16 : kGroup;
  const int group = spec.radius == 1 ? kGroupOf5 : spec.radius == 2 ? kGroup : 1;
  const auto filterWith = [&](const auto& weight) {
    withMeanOfDisc<kForm, kBytes>(spec.radius, places, [&](auto meanOf) {
      makePiece<kForm>(piece, spec.radius, group, weight, meanOf);
    });
  };
  if constexpr (kBytes)
    filterWith(ByteWeight(values));
  else if (FloatWeightOfDisc<true>::isUsual(*values))
    filterWith(FloatWeightOfDisc<true>(*values));
  else
    filterWith(FloatWeightOfDisc<false>(*values));
}

// The order of the tests decides which error is told if several arguments are wrong: radius 0 with
// 2 channels gives zepStsMaskSizeErr.
ZepStatus checkDisc(ZepFilterBilateralType filter, ZepRoiSize size, int radius, ZepDataType type,
                    int channels, int norm) {
  if (size.width <= 0 || size.height <= 0) return zepStsSizeErr;
  if (radius <= 0) return zepStsMaskSizeErr;
  if (filter != zepBilateralGauss || norm != zepNormL1) return zepStsNotSupportedModeErr;
  if (type != zepType8u && type != zepType32f) return zepStsDataTypeErr;
  return channels == 1 || channels == 3 ? zepStsNoErr : zepStsNumChannelsErr;
}

// Three channels get one table of 768 differences, not three tables of 256.
int valueWeightsOf(ZepDataType type, int channels) { return type == zepType8u ? 256 * channels : 1; }

Bytes discSpecSize(int radius, ZepDataType type, int channels) {
  constexpr int kTooLarge = 1 << 14;  // fits no size, and would take long to count
  if (radius >= kTooLarge) return Bytes{1} << 32;
  // Radius 1 and 2 keep one weight for each distance from the middle, larger discs one for each
  // place. At radius 3 the rows have 1, 5, 5, 7, 5, 5 and 1 places, 29 in all.
  std::ptrdiff_t places = radius == 1 ? 1 : 3;
  if (radius > 2)
    places = 0, eachRow<Shape::disc>(radius, [&](auto, auto reach) { places += 2 * reach + 1; });
  // The last 8 bytes are for the offset in front of the spec. One channel of bytes at radius 3
  // takes 4 * (256 + 29) + 32 + 8 = 1180.
  return 4 * (Bytes{valueWeightsOf(type, channels)} + places) + sizeof(DiscSpec) + 8;
}

Bytes discBufferSize(ZepRoiSize size, int radius, ZepDataType type, int channels) {
  const Bytes pixel = channels * bytesOf(type), r = radius;
  const Bytes width = size.width, height = size.height;
  const Bytes more = kVariant >= 2 && type == zepType32f && radius <= 2 ? (8 * width + 70) & -64 : 0;
  // Must stay the opposite of isLarge in filterDiscPieces(), which does not cut such images. There
  // is room for the whole image with its border: 10 by 10 bytes at radius 5 take 20 * 20 = 400,
  // rounded up to 416.
  if (width <= 2 * r || height <= 2 * r)
    return roundUp(pixel * (width + 2 * r) * (height + 2 * r), 32) + more;
  const Bytes longest = width > height ? width : height;
  // For 100 by 60 bytes at radius 2 this is 2 * 224 + 2 * 128 + 640 = 1344.
  return 2 * roundUp(pixel * r * width, 32) + 2 * roundUp(pixel * r * height, 32) +
         roundUp(pixel * 3 * r * (longest + 2 * r), 32) + more;
}

// From the first one on that is hardly more than nothing, all are 0.
void weighDifferencesInDisc(float* weights, int count, float factor, float nearWeight) {
  constexpr float kLeast = 1e-10f;
  int i = 0;
  for (; i < count; ++i) {
    const float weight = discWeight(float(i * i) * factor);
    // With a factor of -0.01 and a nearWeight of 1, difference 47 still weighs e^-22.09, but 48
    // weighs e^-23.04, just under the limit, so 48 and all after it get 0.
    if (weight < kLeast || weight * nearWeight < kLeast) break;
    weights[i] = weight * nearWeight;
  }
  for (; i < count; ++i) weights[i] = 0;
}

void weighDisc(DiscSpec& spec) {
  const float valueFactor = -1 / (spec.valueVariance + spec.valueVariance);
  const float placeFactor = -1 / (spec.placeVariance + spec.placeVariance);
  const float nearWeight = discWeight(placeFactor);
  float* const values = spec.weights();
  // Has to skip as many floats as filterDisc() does to find the places.
  float* places = values + valueWeightsOf(spec.type, spec.channels);
  // At radius 1 all four neighbours are equally far, so their place weight goes into the table and
  // meanOf5() needs no other factor.
  if (spec.type == zepType8u)
    weighDifferencesInDisc(values, int(places - values), valueFactor, spec.radius == 1 ? nearWeight : 1);
  else
    *values = valueFactor;

  // withMeanOfDisc() reads these by position: squared distance 4, then 2, then 1, which is
  // nearWeight below. Larger discs are read by meanOfAll() in the order of eachPlace(), so both
  // must walk the window alike.
  if (spec.radius == 2) {
    *places++ = discWeight(4 * placeFactor);
    *places++ = discWeight(2 * placeFactor);
  }
  if (spec.radius <= 2)
    *places = nearWeight;
  else
    eachPlace<Shape::disc>(spec.radius, [&](std::ptrdiff_t x, std::ptrdiff_t y) {
      *places++ = discWeight(float(x * x + y * y) * placeFactor);
    });
}

template <class T>
ZepStatus filterDiscs(const T* pSrc, int srcStep, T* pDst, int dstStep, ZepRoiSize size, int borderType,
                      const T* pBorderValue, const void* pSpec, void* pBuffer) {
  if (!pSpec || !pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(size, pSrc, pDst)) return error;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  const u8* const block = static_cast<const u8*>(pSpec);
  // Init writes offsets from 1 to 8. Another value is refused before it is used to find the spec.
  if (block[0] < 1 || block[0] > 8) return zepStsContextMatchErr;
  const DiscSpec& spec = *reinterpret_cast<const DiscSpec*>(block + block[0]);
  if (spec.magic != DiscSpec::kMagic || spec.filter != zepBilateralGauss || spec.norm != zepNormL1 ||
      spec.channels != 1 || spec.type != (sizeof(T) == 1 ? zepType8u : zepType32f))
    return zepStsContextMatchErr;

  const DefaultFloatingPoint environment;
  const int r = spec.radius;
  const BorderedImage<T> src({pSrc, srcStep}, size, borderType, {r, r, r, r},
                             borderValueOf(borderType, pBorderValue));
  // Floats are not rounded, so the form makes no difference to them and one instance serves both.
  filterDiscPieces(src, Image<T>{pDst, dstStep}, pBuffer, [&]<Form kForm>(const Piece<T, T>& piece) {
    filterDisc<sizeof(T) == 1 ? kForm : Form::wide>(piece, spec);
  });
  return zepStsNoErr;
}

}  // namespace

ZepStatus zepiFilterBilateralBorderGetBufferSize(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                                 int radius, ZepDataType dataType, int numChannels,
                                                 int distMethod, int32_t* pSpecSize, int32_t* pBufferSize) {
  if (!pSpecSize || !pBufferSize) return zepStsNullPtrErr;
  if (const ZepStatus error = checkDisc(filter, dstRoiSize, radius, dataType, numChannels, distMethod))
    return error;
  *pBufferSize = 0;
  // If the spec's size cannot be told, the buffer's size is already 0.
  if (const ZepStatus error = reportSize(discSpecSize(radius, dataType, numChannels), pSpecSize))
    return error;
  return reportSize(discBufferSize(dstRoiSize, radius, dataType, numChannels), pBufferSize);
}

ZepStatus zepiFilterBilateralBorderInit(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize, int radius,
                                        ZepDataType dataType, int numChannels, int distMethod,
                                        float valueVariance, float distanceVariance,
                                        ZepiFilterBilateralBorderSpec* pSpec) {
  if (!pSpec) return zepStsNullPtrErr;
  // The image size is only checked, not kept, so a spec does not depend on it.
  if (const ZepStatus error = checkDisc(filter, dstRoiSize, radius, dataType, numChannels, distMethod))
    return error;
  if (discSpecSize(radius, dataType, numChannels) > INT32_MAX) return zepStsExceededSizeErr;
  u8* const block = reinterpret_cast<u8*>(pSpec);
  // Never 0, so the spec cannot overwrite this byte: an address that is a multiple of 8 gives 8,
  // one that is 3 more gives 5.
  block[0] = u8(8 - reinterpret_cast<std::uintptr_t>(block) % 8);
  DiscSpec& spec = *reinterpret_cast<DiscSpec*>(block + block[0]);
  // Filled by position, so this must follow the order of the fields in DiscSpec.
  spec = {DiscSpec::kMagic, filter, distMethod,    dataType,
          numChannels,      radius, valueVariance, distanceVariance};
  const DefaultFloatingPoint environment;  // now that the variances are in memory
  weighDisc(spec);
  return zepStsNoErr;
}

ZepStatus zepiFilterBilateralBorder_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                           ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                           const u8* pBorderValue, const ZepiFilterBilateralBorderSpec* pSpec,
                                           u8* pBuffer) {
  return filterDiscs(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}
ZepStatus zepiFilterBilateralBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                            ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                            const float* pBorderValue,
                                            const ZepiFilterBilateralBorderSpec* pSpec, u8* pBuffer) {
  return filterDiscs(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
