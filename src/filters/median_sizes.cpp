// Tells callers the sizes of buffers for medians.
#include "filters/median_sizes.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

// Serves 3 and 4 channels. When the image exceeds the mask in both directions, it counts the
// greater of a strip of rows and a strip of columns; otherwise it counts the whole image with its
// border. For 100 x 50 pixels, a 5 x 5 mask and 3 channels of 8 bits, rows give 104 * 6 = 624 and
// columns 54 * 6 = 324, so 1872 bytes become 1888.
static Bytes bytesForChannels(Size size, Size mask, ZepDataType type, int channels) {
  const Bytes fullWidth = Bytes(size.width) + mask.width - 1,
              fullHeight = Bytes(size.height) + mask.height - 1;
  const Bytes rows = fullWidth * (mask.height + mask.height / 2 - 1);
  const Bytes columns = fullHeight * (mask.width + mask.width / 2 - 1);
  const Bytes pixels = size.width <= mask.width || size.height <= mask.height ? fullWidth * fullHeight
                       : rows > columns                                       ? rows
                                                                              : columns;
  const Bytes bytes = roundUp(pixels * channels * bytesOf(type), 32);
  // The addition comes after the rounding, so this sum need not be a multiple of 32: a 7 x 7 mask
  // adds 392.
  return bytesOf(type) == 2 && !isUsualMask(mask) ? bytes + 8 * Bytes(mask.width) * mask.height : bytes;
}

static ZepStatus checkSizes(ZepRoiSize size, ZepRoiSize mask, int channels, const int* reported) {
  // The order of the checks decides which status a caller gets when several arguments are wrong.
  if (const ZepStatus error = checkImages(size, reported)) return error;
  if (!isOdd(mask)) return zepStsMaskSizeErr;
  return channels == 1 || channels == 3 || channels == 4 ? zepStsNoErr : zepStsNumChannelsErr;
}

ZepStatus zepiFilterMedianBorderGetBufferSize(ZepRoiSize roiSize, ZepRoiSize maskSize, ZepDataType dataType,
                                              int numChannels, int* pBufferSize) {
  if (const ZepStatus error = checkSizes(roiSize, maskSize, numChannels, pBufferSize)) return error;
  // Floats pass with one channel only.
  if (!isPixelType(dataType) || (dataType == zepType32f && numChannels != 1)) return zepStsDataTypeErr;
  return reportSize(numChannels == 1 ? bytesForBorder(roiSize, maskSize, dataType)
                                     : bytesForChannels(roiSize, maskSize, dataType, numChannels),
                    pBufferSize);
}

ZepStatus zepiFilterMedianGetBufferSize_32f(ZepRoiSize roiSize, ZepRoiSize maskSize, int numChannels,
                                            int* pBufferSize) {
  if (const ZepStatus error = checkSizes(roiSize, maskSize, numChannels, pBufferSize)) return error;
  // The image and the channels are checked but do not change the size: a 5 x 5 mask gives 100.
  return reportSize(4 * Bytes(maskSize.width) * maskSize.height, pBufferSize);
}

ZepStatus zepiFilterMedianGetBufferSize_64f(ZepRoiSize roiSize, ZepRoiSize maskSize, int numChannels,
                                            int* pBufferSize) {
  if (const ZepStatus error = checkSizes(roiSize, maskSize, numChannels, pBufferSize)) return error;
  // A 3 x 3 mask gives 136 * 9 + 200 = 1424.
  return reportSize(136 * Bytes(maskSize.width) * maskSize.height + 200, pBufferSize);
}

}  // namespace zep::ZEP_VARIANT
