// The sizes that callers of the filters with any kernel are told. They are a contract of their own, as
// programs lay out their memory by them: the filters take less.
#include "primitives/sizes.h"
#include "simd/vector.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// Room for the largest piece of the image that needs a border.
static Bytes bytesOfPiece(ZepRoiSize kernel, ZepRoiSize roi, ZepDataType type, int channels) {
  // Casting to Bytes before adding keeps sums of two large sides out of int arithmetic. These are
  // the sides of all pixels under the windows: a kernel 5 wide over 100 results takes 104.
  const Bytes width = Bytes(roi.width) + kernel.width - 1, height = Bytes(roi.height) + kernel.height - 1;
  // How many pixels deep the strip along an edge is, by the kernel's side across it: 1 needs none,
  // 2 and 3 need 3, and 5 needs 5 + 2 - 1 = 6.
  const auto acrossSide = [](int mask) -> Bytes {
    return mask == 1 ? 0 : mask == 2 ? 3 : Bytes(mask) + mask / 2 - 1;  // two mirror two pixels
  };
  const Bytes rows = width * acrossSide(kernel.height), columns = height * acrossSide(kernel.width);
  // A side equal to the kernel's leaves no middle either, so the whole image with its border is
  // then one piece. Otherwise the larger strip counts: 5 x 5 over 100 x 50 gives 104 * 6 = 624
  // against 54 * 6 = 324, which for one channel of bytes becomes 640 + 32 = 672.
  const bool hasMiddle = kernel.width < roi.width && kernel.height < roi.height;
  const Bytes pixels = !hasMiddle ? width * height : rows > columns ? rows : columns;
  return roundUp(channels * pixels * bytesOf(type), 32) + 32;
}

// Room for rows of sums, which the filters keep elsewhere.
static Bytes bytesOfSums(ZepRoiSize kernel, Bytes width, ZepDataType type, ZepDataType kernelType,
                         int channels) {
  if (channels == 2) return 0;
  const Bytes weights = Bytes(kernel.width) * kernel.height, evenWidth = roundUp(kernel.width, 2);
  const Bytes row = channels * width, padded = roundUp(row, 4);
  const bool isRow = kernel.height == 1, isColumn = kernel.width == 1;
  // The order of the cases matters, as 1 x 1 is both a row and a column. The integer branch
  // returns in every case, so all below it is for kernels of floats.
  const auto bytes = [=]() -> Bytes {
    if (kernelType == zepType16s) {
      if (type == zepType16s) return 4 * padded + 32 * weights;
      if (isColumn) return channels * (8 * roundUp(width, 4) + 80 * Bytes(kernel.height));
      if (isRow || channels > 1) return 4 * padded + 16 * weights;
      return 4 * roundUp(width + 8 * kernel.height * evenWidth, 8);
    }
    if (type == zepType32f) return (channels == 1 ? 32 : 16) * weights;
    if (type == zepType16s && channels == 1 && isColumn) return 16 * ((width + 7) / 4);
    if (kVariant >= 3) {
      if (type == zepType8u) {
        if (isColumn && channels == 4) return 16 * width + 32 * ((Bytes(kernel.height) + 1) / 2) + 48;
        if (isColumn) return 4 * ((4 * roundUp(kernel.height, 2) + 3 * width + 14) / 4 * 4);
        if (isRow) return 16 * row;
      } else {
        if (isRow) return 8 * row;
        if (isColumn) return 4 * padded + 16 * Bytes(kernel.height);
        if (type == zepType16u && channels == 1) return 4 * ((width + 10) / 4 * 4);
      }
    }
    // Divisions here and above round down before they are multiplied, so the factors can't be
    // merged without changing the reported size.
    return 16 * weights + (channels == 4 ? 64 * width : 8 * padded + 16 * ((2 * row + 10) / 4));
  };
  // Has to come before bytes(), whose integer branch would ask for room. Such images also go
  // without the 128 bytes at the end.
  if (kernelType == zepType16s && type == zepType32f) return 0;
  return roundUp(bytes(), 64) + 128;
}

// Kernels of 16-bit integers are a question that only some images ask apart.
static bool hasIntegerKernel(ZepRoiSize kernel, ZepDataType type, ZepDataType kernelType, int channels) {
  if (kernelType != zepType16s || type == zepType16u) return false;
  if (type != zepType16s) return true;
  // With one channel, a kernel of 2 x 3 counts as floats and one of 3 x 2 as integers; with two
  // channels both are integers.
  return channels <= 2 && kernel.width > 1 && kernel.height > 1 && (channels == 2 || kernel.width > 2);
}

ZepStatus zepiFilterGetBufSize_64f_C1R(ZepRoiSize kernelSize, int roiWidth, int32_t* pBufferSize) {
  if (!pBufferSize) return zepStsNullPtrErr;
  const auto [width, height] = kernelSize;
  if (width <= 0 || height <= 0 || roiWidth <= 0) return zepStsSizeErr;
  const Bytes weights = Bytes(width) * height;
  Bytes size = 0;
  // A column is tested first, so the last case sees widths from 2 on: 5 x 5 gives 16 * 5 * 6 + 4 *
  // 25 + 15 = 595. Where no case applies, the size stays 0.
  if (kVariant >= 5)
    size = 64 * weights + 128;
  else if (kVariant >= 1 && width == 1)
    size = height >= 3 && roiWidth >= 16 ? 32 * weights : 0;
  else if (kVariant == 1 || kVariant == 2)
    size = 16 * Bytes(height) * ((Bytes(width) + 2) / 2 * 2) + 4 * weights + 15;
  return reportSize(size, pBufferSize);
}

ZepStatus zepiFilterBorderGetSize(ZepRoiSize kernelSize, ZepRoiSize dstRoiSize, ZepDataType dataType,
                                  ZepDataType kernelType, int numChannels, int* pSpecSize, int* pBufferSize) {
  if (kernelSize.width <= 0 || kernelSize.height <= 0 || dstRoiSize.width <= 0 || dstRoiSize.height <= 0)
    return zepStsSizeErr;
  const bool isDouble = kernelType == zepType64f;
  const bool isKernelType = kernelType == zepType16s || kernelType == zepType32f;
  if (isDouble ? dataType != zepType64f : !isPixelType(dataType) || !isKernelType) return zepStsDataTypeErr;
  if (numChannels < 1 || numChannels > (isDouble ? 1 : 4)) return zepStsChannelErr;
  // Pointers are checked last, so a wrong size, type or channel count is reported even when they
  // are null.
  if (!pSpecSize || !pBufferSize) return zepStsNullPtrErr;

  const Bytes weights = Bytes(kernelSize.width) * kernelSize.height;
  Bytes buffer = bytesOfPiece(kernelSize, dstRoiSize, dataType, numChannels);
  Bytes spec = 63 + 128;  // up to a multiple of 64, and what stands there before the kernel
  if (isDouble) {
    int sums;
    // The sides were checked above and the pointer is local, so an error can only mean that the
    // size could not be reported.
    const ZepStatus error = ZEP_VARIANT::zepiFilterGetBufSize_64f_C1R(kernelSize, dstRoiSize.width, &sums);
    if (error) return reportSize(INT64_MAX, pBufferSize);
    buffer += sums + 126;
    spec += roundUp(8 * weights, 64);
  } else {
    const bool isInteger = hasIntegerKernel(kernelSize, dataType, kernelType, numChannels);
    // The answer of hasIntegerKernel() is passed on, not kernelType: 16-bit weights for images of
    // u16 get the room of floats, here and in the spec.
    buffer += bytesOfSums(kernelSize, dstRoiSize.width, dataType, isInteger ? zepType16s : zepType32f,
                          numChannels) +
              63;
    // Each part is rounded by itself. A 3 x 3 kernel of floats adds 64 for 36 bytes of weights,
    // and 80 * 4 * 3 = 960.
    spec += roundUp((isInteger ? 2 : 4) * weights, 64) +
            roundUp(80 * roundUp(kernelSize.width, 2) * kernelSize.height, 64);
    if (kVariant < 3 && !isInteger && numChannels != 2) spec += roundUp(16 * weights, 64);
    if (kVariant >= 5 && !isInteger && numChannels == 1 && dataType == zepType32f) spec += 64 * weights;
  }
  // Held back until both sizes are known to fit, so *pSpecSize is written only on success. If the
  // spec fails, the buffer size becomes 0.
  int specSize;
  if (const ZepStatus error = reportSize(spec, &specSize)) return *pBufferSize = 0, error;
  if (const ZepStatus error = reportSize(buffer, pBufferSize)) return error;
  *pSpecSize = specSize;
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
