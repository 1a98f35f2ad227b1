#include "filters/gaussian.h"

#include "core/floating_point.h"
#include "primitives/scalar_math.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

using namespace gaussian;

// ---- Sizes
//
// Older layouts of specification and buffer live on in them, as programs may have stored them.

static Bytes rowBytes(int dataType, int channels, Bytes taps) {
  const bool isOne = channels == 1;
  switch (dataType) {
    case zepType8u:
      if (!isOne) return 60 * taps + 144;
      return kVariant >= 4 ? 32 * (taps / 4) + 34 * taps + 66 : 36 * taps + 144;
    case zepType16s:
      return isOne ? 48 * taps + 112 : 40 * taps + 96;
    case zepType16u:
      return (isOne ? 48 : 112) * taps + 80 + (kVariant >= 3 ? 16 * taps + 16 : 0);
    default:
      if (isOne) return (kVariant >= 3 ? 96 : kVariant == 2 ? 64 : 128) * taps + 96;
      return kVariant >= 3 ? 288 * taps + 96 : 192 * taps + (kVariant == 2 ? 96 : 64);
  }
}

static Bytes columnBytes(int dataType, int channels, Bytes width, Bytes taps) {
  const Bytes rowOfFloats = kVariant < 2 ? 32 : (kVariant == 2 ? 16 : 32) * taps + 32;
  switch (dataType) {
    case zepType16u:
      if (kVariant >= 3) return 8 * roundUp(channels * width, 4) + 32 * taps + 64;
      return kVariant == 2 && channels == 3 ? 36 * roundUp(3 * width, 4) + 32 : rowOfFloats;
    case zepType32f:
      return rowOfFloats;
    default:
      return 12 * channels * roundUp(width, 4) + 64;
  }
}

// The header and the weights. Half a kernel follows them.
static Bytes kernelBytes(int dataType, Bytes taps) {
  const bool isFloat = dataType == zepType32f;
  if (kVariant < 2) return isFloat ? 4 * roundUp(taps, 4) + 32 : 2 * roundUp(taps, 4) + 36;
  return (kVariant == 2 ? 8 : 16) * (isFloat ? 2 : 1) * taps + 36;
}

static ZepStatus checkKernel(ZepRoiSize roiSize, u32 kernelSize, ZepDataType dataType, int numChannels) {
  if (roiSize.height <= 0 || roiSize.width <= 0) return zepStsSizeErr;
  if (kernelSize < 3 || kernelSize % 2 == 0) return zepStsBadArgErr;
  if (dataType != zepType8u && dataType != zepType16u && dataType != zepType16s && dataType != zepType32f)
    return zepStsDataTypeErr;
  return numChannels == 1 || numChannels == 3 ? zepStsNoErr : zepStsChannelErr;
}

ZepStatus zepiFilterGaussianGetBufferSize(ZepRoiSize roiSize, u32 kernelSize, ZepDataType dataType,
                                          int numChannels, int* pSpecSize, int* pBufferSize) {
  if (!pBufferSize || !pSpecSize) return zepStsNullPtrErr;
  if (const ZepStatus error = checkKernel(roiSize, kernelSize, dataType, numChannels)) return error;
  if (kernelSize > INT32_MAX) return zepStsBadArgErr;

  const Bytes width = roiSize.width, height = roiSize.height, taps = kernelSize;
  const Bytes rows = height < taps ? height : taps, row = roundUp((width + taps) * numChannels, 8);
  const Bytes blurred = dataType == zepType32f ? 4 * row * (rows + 2 * taps) + 8 * (rows + taps)
                                               : 2 * row * (rows + taps + taps / 2 * 2) + 8 * (height + taps);
  const Bytes general =
      blurred + rowBytes(dataType, numChannels, taps) + columnBytes(dataType, numChannels, width, taps) + 192;
  const Bytes symmetric = (taps + 1) * roundUp(4 * numChannels * width, 64) + 12 * taps + 64;
  const Bytes buffer = general > symmetric ? general : symmetric;

  const ZepStatus specStatus =
      reportSize(kernelBytes(dataType, taps) + 4 * ((taps + 1) / 2) + 128, pSpecSize);
  const ZepStatus status = reportSize(buffer, pBufferSize);
  return specStatus ? specStatus : status;
}

// ---- The specification

// How much a pixel at a distance counts; the one in the middle counts 1, however narrow the bell is.
static float bell(float distance, float sigma) {
  return distance == 0 ? 1 : zepsScalarExpSingle_32f(-(distance * distance) / (sigma * (sigma + sigma)));
}

namespace {

// The first half of the kernel and its middle, for symmetric filters of rows.
struct HalfKernel {
  float* weights;

  HalfKernel(char* at, const Header& kernel, float sigma) : weights(alignedTo<64, float>(at + 20)) {
    const s32 header[] = {kernel.taps, 64, kernel.dataType}, zero = 0;
    __builtin_memcpy(at, header, sizeof(header));
    __builtin_memcpy(at + 16, &zero, sizeof(zero));
    for (int i = 0, middle = kernel.taps / 2; i <= middle; ++i) weights[i] = bell(float(middle - i), sigma);
  }
  void normalize(int middle) const {
    float outer = 0;
    for (int i = 0; i < middle; ++i) outer += 2 * weights[i];
    const float factor = 1 / (1 + outer);
    for (int i = 0; i <= middle; ++i) weights[i] *= factor;
  }
};

}  // namespace

// Not inlined, so that all of it happens in the floating-point environment of its caller.
[[gnu::noinline]] static void writeSpec(const Header& header, float sigma, char* spec) {
  __builtin_memcpy(spec, &header, sizeof(header));
  const HalfKernel half(spec + std::ptrdiff_t(kernelBytes(header.dataType, header.taps)), header, sigma);
  const int taps = header.taps, middle = taps / 2;
  const auto weight = [&](int t) { return half.weights[t <= middle ? t : taps - 1 - t]; };
  float sum = 0;
  for (int t = 0; t < taps; ++t) sum += weight(t);
  void* const weights = weightsOf(spec);
  for (int t = 0; t < taps; ++t) {
    const float share = weight(t) / sum;
    if (header.dataType == zepType32f)
      static_cast<float*>(weights)[t] = share;
    else
      static_cast<u16*>(weights)[t] = u16(double(share * float(1 << header.shift)) + 0.5);
  }
  half.normalize(middle);
}

ZepStatus zepiFilterGaussianInit(ZepRoiSize roiSize, u32 kernelSize, float sigma, ZepBorderType borderType,
                                 ZepDataType dataType, int numChannels, ZepiFilterGaussianSpec* pSpec,
                                 u8* pBuffer) {
  if (!pSpec || !pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkKernel(roiSize, kernelSize, dataType, numChannels)) return error;
  if (!(sigma > 0)) return zepStsBadArgErr;
  if (!isKnownBorder(borderType)) return zepStsBorderErr;
  if (kernelSize > INT32_MAX) return zepStsBadArgErr;
  const int shift = dataType == zepType32f ? 0 : dataType == zepType8u ? 12 : 15;
  const DefaultFloatingPoint environment;
  writeSpec({s32(kernelSize), sizeof(Header), dataType, borderType, shift}, sigma,
            reinterpret_cast<char*>(pSpec));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
