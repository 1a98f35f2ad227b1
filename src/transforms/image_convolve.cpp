// Two-dimensional convolution: all results, or those for which one image lies inside the other.
#include "filters/correlate.h"
#include "primitives/sizes.h"
#include "transforms/image_convolve_direct.h"
#include "transforms/image_convolve_spectra.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// Convolves two images of floats by plain sums, by one filter for each row of the kernel, or by
// tiles of Fourier transforms, and reports the buffer this needs. Both exports pass their
// arguments to ConvolutionPlan::choose, which decides which image is the kernel, how large the
// result is and which way is taken. Equal arguments give equal plans, so the size reported belongs
// to the way that later runs. Scratch memory comes from the caller's buffer alone. The exports
// check algType before choose, which turns its bits into a Shape without looking at them.
enum class Shape { full, valid };
enum class Way { direct, byRows, transforms };

// From which areas of the result and of the smaller image on transforms are used, by data type
struct Limits {
  // These count for zepFastestWay only. The first and the last are compared with the area of the
  // result, validKernel with that of the kernel.
  int fullResult, validKernel, validResult;
};
static Limits limitsOf(ZepDataType type) {
  return type == zepType32f   ? Limits{2961, 225, 144}
         : type == zepType16s ? Limits{4425, 400, 144}
                              : Limits{4897, 361, 121};
}

static Bytes areaOf(Size size) { return Bytes(size.width) * size.height; }

// Which image is laid over which, and how
struct ConvolutionPlan {
  bool isSwapped = false;  // the second image is the larger one
  Size image{0, 0}, kernel{0, 0}, result{0, 0};
  Shape shape = Shape::full;
  Way way = Way::direct;
  int orderX = 0, orderY = 0;  // of the transforms
  Size tile{0, 0};             // what one of them gives

  ZepStatus choose(Size a, Size b, ZepAlgType algType, const Limits& limits) {
    const int algorithm = algType & 255;
    shape = Shape(algType >> 16 & 255);
    const bool isFull = shape == Shape::full;
    // Convolution does not depend on the order of its operands, so for full results the widths
    // alone decide. For valid ones a single shorter side is enough to swap. If neither image holds
    // the other, the size below falls under 1 and the call fails: 5 x 10 with 8 x 4 gives 4 x -5.
    isSwapped = a.width < b.width || (!isFull && a.height < b.height);
    image = isSwapped ? b : a, kernel = isSwapped ? a : b;
    const int sign = isFull ? 1 : -1;
    result = {image.width + sign * (kernel.width - 1), image.height + sign * (kernel.height - 1)};
    if (result.width < 1 || result.height < 1) return zepStsSizeErr;
    const Bytes taps = areaOf(kernel), results = areaOf(result);
    // With floats and a full result, 60 x 40 pixels and 11 x 11 weights make 70 x 50 = 3500
    // results. That is not below 2961, nor are 121 weights below 121, so transforms are used.
    const bool isSmall = isFull ? results < limits.fullResult || taps < 121 : taps < limits.validKernel;
    if (algorithm == zepBySums || (algorithm == zepFastestWay && isSmall))
      way = Way::direct;
    else if (algorithm == zepFastestWay && !isFull && results < limits.validResult)
      way = Way::byRows;
    else
      cutIntoTiles(isFull && areaOf(image) <= 7 * taps);
    return zepStsNoErr;
  }

 private:
  void cutIntoTiles(bool isWhole) {
    // The order of the smallest power of two that holds x, but at least 1: 5 gives 3. The separate
    // case also keeps 0 away from __builtin_clzll, which is undefined for it.
    const auto up = [](s64 x) { return x > 2 ? 64 - __builtin_clzll(x - 1) : 1; };
    const auto orderFor = [&](s64 taps, s64 results) {
      // Twice the kernel at least, so a tile is never empty and the loops over tiles advance. For
      // 11 weights and 100 results, 32 is shorter than the result and grows to 64, which leaves
      // tiles of 64 - 11 + 1 = 54.
      const int order = up(2 * taps);
      return order <= 7 && s64{1} << order < results ? order + 1 : order;
    };
    way = Way::transforms;
    orderX = isWhole ? up(result.width) : orderFor(kernel.width, result.width);
    orderY = isWhole ? up(result.height) : orderFor(kernel.height, result.height);
    tile = isWhole ? result
                   : Size((s64{1} << orderX) - kernel.width + 1, (s64{1} << orderY) - kernel.height + 1);
  }
};

// ---- What callers are told: a contract of its own, more than is needed here

static constexpr Bytes kTooMany = Bytes{1} << 32;

static Bytes transformBytes(int orderX, int orderY, int channels) {
  Sizes s;
  // Failure becomes a size above INT32_MAX, which convolveByTransforms refuses.
  if (planeSizes(orderX, orderY, zepDivideInverse, s)) return kTooMany;
  return s.spec + s.init + s.work + roundUp(Bytes(8 * channels) << (orderX + orderY), 64) + 64;
}

static Bytes filterBytes(const ConvolutionPlan& plan, ZepDataType type) {
  const auto sizeOf = [](Size size) { return ZepRoiSize{int(size.width), int(size.height)}; };
  int spec, buffer;
  const ZepStatus error = ZEP_VARIANT::zepiFilterBorderGetSize(sizeOf(plan.kernel), sizeOf(plan.result), type,
                                                               zepType32f, 1, &spec, &buffer);
  return error ? kTooMany : Bytes(spec) + buffer;
}

static Bytes bufferBytes(const ConvolutionPlan& plan, ZepDataType type, int channels) {
  const Bytes taps = areaOf(plan.kernel), row = up64(4 * channels * plan.result.width);
  if (plan.way == Way::transforms) return transformBytes(plan.orderX, plan.orderY, channels);
  // The order of these cases matters: past this line the shape is valid and there is one channel.
  if (plan.shape == Shape::full || channels > 1) return 64 + (type == zepType32f ? 0 : row);
  if (plan.way == Way::direct && type == zepType8u) return 64 + 4 * (plan.result.width + 4 * taps);
  if (plan.way == Way::byRows && type != zepType32f) return 64 + row;
  // Only floats, and zepType16s summed directly, get here. The images are what convolveInside
  // takes from the buffer: the packed kernel, or a plane of sums.
  const Bytes images = plan.way == Way::direct ? roundUp(4 * taps, 64) : row * plan.result.height;
  return 64 + filterBytes(plan, type) + 4 * plan.kernel.width + images;
}

// ---- The work

static ZepStatus convolveByTransforms(const ConvolutionPlan& plan, Image<const float> image,
                                      Image<const float> kernel, Image<float> dst, Workspace buffer) {
  if (transformBytes(plan.orderX, plan.orderY, 1) > INT32_MAX) return zepStsExceededSizeErr;
  PlaneConvolution planes(plan.orderX, plan.orderY, buffer);
  // The spectrum of the kernel is made once and multiplied into that of each tile, so this comes
  // before the first convolve.
  planes.setKernel(kernel, plan.kernel);
  // In places of the full result: a tile that has others before it repeats the pixels that reach into it.
  const bool isFull = plan.shape == Shape::full;
  // Valid results start at place kernel - 1 of the full result, the first one where all weights
  // meet pixels.
  const s64 left = isFull ? 0 : plan.kernel.width - 1, top = isFull ? 0 : plan.kernel.height - 1;
  for (s64 y = top; y < top + plan.result.height; y += plan.tile.height)
    for (s64 x = left; x < left + plan.result.width; x += plan.tile.width) {
      // The transforms convolve in circles, so the first kernel - 1 places of such a window lack
      // their earlier pixels and are skipped. With 11 weights, 90 pixels and tiles of 54, the
      // second tile reads 46 pixels from 44 on and writes results 54 to 99.
      const s64 beforeX = x ? plan.kernel.width - 1 : 0, beforeY = y ? plan.kernel.height - 1 : 0;
      const s64 firstX = x - beforeX, firstY = y - beforeY;
      // Cut off at the edge of the image, but never empty: even the last place of the full result
      // still reaches the last pixel.
      const Size window(smallest(plan.tile.width + beforeX, plan.image.width - firstX),
                        smallest(plan.tile.height + beforeY, plan.image.height - firstY));
      const Size part(smallest(plan.tile.width, left + plan.result.width - x),
                      smallest(plan.tile.height, top + plan.result.height - y));
      planes.convolve(image.from(firstX, firstY), window, beforeX, beforeY, dst.from(x - left, y - top),
                      part);
    }
  return zepStsNoErr;
}

// The general filter, with the weights from the last one to the first. Large kernels over few results are a
// filter for each of their rows.
static void convolveInside(const ConvolutionPlan& plan, Image<const float> image, Image<const float> kernel,
                           Image<float> dst, Workspace buffer) {
  const auto [width, height] = plan.kernel;
  if (plan.way == Way::direct) {
    // correlateFloats gets a pointer to the weights but no step, so their rows must follow each
    // other without gaps.
    const Image<float> packed{buffer.take<float>(width * height, 64), width * s64(sizeof(float))};
    copyImage(plan.kernel, kernel, packed);
    return correlateFloats(image, dst, plan.result, packed.first + width * height - 1, plan.kernel);
  }
  const Image<float> sums = buffer.takeImage<float>(plan.result);  // read and written as vectors only
  // The results of each kernel row are added to dst, which therefore has to start from zero.
  fillImage(plan.result, 0.f, dst);
  for (s64 y = 0; y < height; ++y) {
    // Convolution turns the kernel over: with three rows, the first row of results takes image row
    // 0 with kernel row 2.
    correlateFloats(image.from(0, y), sums, plan.result, kernel.row(height - 1 - y) + width - 1, {width, 1});
    mapImage(
        plan.result, [](auto a, auto b) { return a + b; }, dst, Image<const float>(sums),
        Image<const float>(dst));
  }
}

// ---- The exports

static ZepStatus checkAlgorithm(ZepAlgType algType) {
  // The algorithm is in bits 0 to 7 and the shape in bits 16 to 23. Other bits are ignored.
  return (algType & 255) > zepByTransforms ? zepStsAlgTypeErr : zepStsNoErr;
}
static ZepStatus checkShape(ZepAlgType algType) {
  return (algType >> 16 & 255) > 1 ? zepStsAlgTypeErr : zepStsNoErr;
}

ZepStatus zepiConvGetBufferSize(ZepRoiSize src1Size, ZepRoiSize src2Size, ZepDataType dataType,
                                int numChannels, ZepAlgType algType, int* pBufferSize) {
  if (const ZepStatus error = checkImages(src1Size, pBufferSize)) return error;
  if (const ZepStatus error = checkImages(src2Size)) return error;
  if (const ZepStatus error = checkAlgorithm(algType)) return error;
  if (numChannels != 1 && numChannels != 3 && numChannels != 4) return zepStsNumChannelsErr;
  *pBufferSize = 0;
  // Errors from here on leave 0 as the size, while those above return before it is written.
  if (const ZepStatus error = checkShape(algType)) return error;
  if (dataType != zepType32f && dataType != zepType16s && dataType != zepType8u) return zepStsDataTypeErr;
  ConvolutionPlan plan;
  if (const ZepStatus error = plan.choose(src1Size, src2Size, algType, limitsOf(dataType))) return error;
  return reportSize(bufferBytes(plan, dataType, numChannels), pBufferSize);
}

ZepStatus zepiConv_32f_C1R(const float* pSrc1, int src1Step, ZepRoiSize src1Size, const float* pSrc2,
                           int src2Step, ZepRoiSize src2Size, float* pDst, int dstStep, ZepAlgType algType,
                           u8* pBuffer) {
  if (const ZepStatus error = checkImages(src1Size, pSrc1, pSrc2, pDst)) return error;
  if (const ZepStatus error = checkImages(src2Size)) return error;
  if (src1Step < 1 || src2Step < 1 || dstStep < 1) return zepStsStepErr;
  // Asked for even when full results are summed directly, which uses no buffer.
  if (!pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkAlgorithm(algType)) return error;
  if (const ZepStatus error = checkShape(algType)) return error;
  ConvolutionPlan plan;
  // Must stay the same choice as in zepiConvGetBufferSize, because the length of the buffer is not
  // known here.
  if (const ZepStatus error = plan.choose(src1Size, src2Size, algType, limitsOf(zepType32f))) return error;
  const Image<const float> first{pSrc1, src1Step}, second{pSrc2, src2Step};
  const Image<const float> image = plan.isSwapped ? second : first, kernel = plan.isSwapped ? first : second;
  const Image<float> dst{pDst, dstStep};
  if (plan.way == Way::transforms) return convolveByTransforms(plan, image, kernel, dst, Workspace(pBuffer));
  if (plan.shape == Shape::full)
    DirectConvolution{image, kernel, plan.image, plan.kernel}.writeTo(dst);
  else
    convolveInside(plan, image, kernel, dst, Workspace(pBuffer));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
