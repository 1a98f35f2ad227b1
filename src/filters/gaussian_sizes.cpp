// The sizes that callers of the Gaussian filter are told. Older layouts of specification and buffer live on
// in them, as programs may have stored them.
#include "filters/gaussian.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace gaussian {

// Turns the shape of a Gaussian kernel and its image into two byte counts, one for the
// specification and one for the work buffer. The export checks its arguments before any formula
// runs, then adds the kernel's bytes to a fixed part for the first count. For the second it takes
// the larger of two totals, one of which sums a part for rows and one for columns. The formulas
// differ by variant, and no state is kept.
Bytes kernelBytes(int dataType, Bytes taps) {
  const bool isFloat = dataType == zepType32f;
  if (kVariant < 2) return isFloat ? 4 * roundUp(taps, 4) + 32 : 2 * roundUp(taps, 4) + 36;
  return (kVariant == 2 ? 8 : 16) * (isFloat ? 2 : 1) * taps + 36;
}

// The first check that fails decides the status, so a bad size hides a wrong channel count.
ZepStatus checkKernel(ZepRoiSize roiSize, u32 kernelSize, ZepDataType dataType, int numChannels) {
  if (roiSize.height <= 0 || roiSize.width <= 0) return zepStsSizeErr;
  if (kernelSize < 3 || kernelSize % 2 == 0) return zepStsBadArgErr;
  if (!isPixelType(dataType)) return zepStsDataTypeErr;
  return numChannels == 1 || numChannels == 3 ? zepStsNoErr : zepStsChannelErr;
}

}  // namespace gaussian

using namespace gaussian;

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
  // For 5 taps this is 32 in variants 0 and 1, 112 in variant 2 and 192 from variant 3 on.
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

ZepStatus zepiFilterGaussianGetBufferSize(ZepRoiSize roiSize, u32 kernelSize, ZepDataType dataType,
                                          int numChannels, int* pSpecSize, int* pBufferSize) {
  if (!pBufferSize || !pSpecSize) return zepStsNullPtrErr;
  if (const ZepStatus error = checkKernel(roiSize, kernelSize, dataType, numChannels)) return error;
  // checkKernel() lets odd sizes beyond this through, such as 4294967295, which a caller's -1
  // becomes as u32.
  if (kernelSize > INT32_MAX) return zepStsBadArgErr;

  const Bytes width = roiSize.width, height = roiSize.height, taps = kernelSize;
  const Bytes rows = height < taps ? height : taps, row = roundUp((width + taps) * numChannels, 8);
  // Only the other types grow with the full height. With 5 taps, height 100 and row 48, floats
  // take 4 * 48 * 15 + 80 = 2960 bytes, the others 2 * 48 * 14 + 840 = 2184.
  const Bytes blurred = dataType == zepType32f ? 4 * row * (rows + 2 * taps) + 8 * (rows + taps)
                                               : 2 * row * (rows + taps + taps / 2 * 2) + 8 * (height + taps);
  const Bytes general =
      blurred + rowBytes(dataType, numChannels, taps) + columnBytes(dataType, numChannels, width, taps) + 192;
  const Bytes symmetric = (taps + 1) * roundUp(4 * numChannels * width, 64) + 12 * taps + 64;
  const Bytes buffer = general > symmetric ? general : symmetric;

  const ZepStatus specStatus =
      reportSize(kernelBytes(dataType, taps) + 4 * ((taps + 1) / 2) + 128, pSpecSize);
  // Runs even if the specification's size gave an error, which then takes precedence in the
  // result.
  const ZepStatus status = reportSize(buffer, pBufferSize);
  return specStatus ? specStatus : status;
}

}  // namespace zep::ZEP_VARIANT
