#include "filters/gaussian.h"

#include "core/floating_point.h"
#include "primitives/records.h"
#include "primitives/scalar_math.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

using namespace gaussian;

// How much a pixel at a distance counts; the one in the middle counts 1, however narrow the bell is.
static float bell(float distance, float sigma) {
  return distance == 0 ? 1 : zepsScalarExpSingle_32f(-(distance * distance) / (sigma * (sigma + sigma)));
}

// `half` has what the taps up to the middle one count.
static void writeWeights(const Header& header, const float* half, void* weights) {
  const int taps = header.taps;
  const auto count = [=](int t) { return half[t <= taps / 2 ? t : taps - 1 - t]; };
  float sum = 0;
  for (int t = 0; t < taps; ++t) sum += count(t);
  for (int t = 0; t < taps; ++t) {
    const float share = count(t) / sum;
    if (header.dataType == zepType32f)
      Element{t}.put(static_cast<float*>(weights), share);
    else
      Element{t}.put(static_cast<u16*>(weights), u16(double(share * header.one()) + 0.5));
  }
}

// Not inlined, so that all of it happens in the floating-point environment of its caller.
[[gnu::noinline]] static void writeSpec(const Header& header, float sigma, char* spec) {
  __builtin_memcpy(spec, &header, sizeof(header));

  // Behind the weights stands half a kernel, with a header of its own. The library only makes the weights
  // from it, but programs may read it, to filter rows themselves.
  char* const behind = spec + std::ptrdiff_t(kernelBytes(header.dataType, header.taps));
  const s32 halfHeader[5] = {header.taps, 64, header.dataType};
  __builtin_memcpy(behind, halfHeader, sizeof(halfHeader));
  float* const half = &recordIn<float>(behind + sizeof(halfHeader));
  const int middle = header.taps / 2;
  for (int i = 0; i <= middle; ++i) half[i] = bell(float(middle - i), sigma);

  writeWeights(header, half, weightsOf(spec));

  float outer = 0;
  for (int i = 0; i < middle; ++i) outer += 2 * half[i];
  const float factor = 1 / (1 + outer);
  for (int i = 0; i <= middle; ++i) half[i] *= factor;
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
