// Medians of volumes, with the sizes, the state and the checks of a public function.
#pragma once

#include "primitives/sizes.h"
#include "unexported/filters/median.h"
#include "unexported/filters/volume.h"

namespace zep::ZEP_VARIANT {

// Replaces each pixel of a volume by the median of the pixels under a box-shaped mask around it. A
// caller asks for the two sizes, has the state filled with the mask, and then passes the state and
// a buffer to the filter. The filter splits the buffer into room for sorting and room for a copy
// with borders, and filterVolume hands over the result rows one by one. The sorting room is
// written anew for each group of results, so calls that run at the same time need buffers of their
// own.
template <class T>
struct VolumeMedian {
  VolumeSize mask;
  char* memory;  // 64 bytes for each pixel under the mask, aligned to 64

  void operator()(Volume<const T> pixels, T* dst, std::ptrdiff_t width) const {
    mapRow(dst, width, [=, this](auto at) {
      // One vector per mask pixel: lane k of them all holds the neighbours of result k, so several
      // medians come from one sort.
      auto* const values = reinterpret_cast<Vec<Key<T>, at.kCount>*>(memory);
      std::ptrdiff_t n = 0;
      eachRowOfMask(pixels, mask, [&](const T* row) {
        for (std::ptrdiff_t x = 0; x < mask.width; ++x) values[n++] = reordered<Key<T>>(at(row + x));
      });
      sortLanes(values, n);
      // The sides of the mask are odd, so n is too: of 27 sorted values, number 13 has 13 on
      // either side.
      return reordered<T>(values[n / 2]);
    });
  }
};

// ---- What callers have

struct ZepVolumeSize {
  s32 width, height, depth;

  operator VolumeSize() const { return {width, height, depth}; }
  bool hasEmptySide() const { return width <= 0 || height <= 0 || depth <= 0; }
  // Zero counts as even, while -1 does not, as -1 % 2 is -1.
  bool hasEvenSide() const { return width % 2 == 0 || height % 2 == 0 || depth % 2 == 0; }
};

// Packed, as it may begin at any byte; the unused field is not written.
struct [[gnu::packed]] ZepMedianVolumeState {
  s32 tag, unused;
  s64 width, height, depth;
  s32 halfWidth, halfHeight, halfDepth;
};

// What a type of pixels is called in a state, or 0.
inline int tagOf(int dataType) {
  switch (dataType) {
    case zepType8u:
      return 8;
    case zepType16u:
      return 9;
    case zepType16s:
      return 10;
    case zepType32f:
      return 11;
    case zepType64f:
      return 12;
  }
  return 0;
}
inline int bytesOfPixel(int dataType) {
  // Anything unknown gives 2 as well, so callers check tagOf first.
  return dataType == zepType8u ? 1 : dataType == zepType32f ? 4 : dataType == zepType64f ? 8 : 2;
}

// ---- The buffer: room to sort the pixels under a mask, and then for the volume with its border. Callers may
// know these sizes by heart, so they are more than the filters need today.

inline Bytes zepiFilterVolumeWorkSize(ZepVolumeSize mask, int dataType) {
  // The cast comes first so that the whole product is calculated in Bytes.
  const Bytes n = Bytes(mask.width) * mask.height * mask.depth;
  Bytes powerOfTwo = 1;
  while (powerOfTwo < n) powerOfTwo *= 2;
  // For 3 x 3 x 3 bytes: 256 + 32 * 256 = 8448. The second term alone is at least 256 bytes per
  // mask pixel, which covers the 64 that the filter takes and its alignment.
  return roundUp(8 * n, 64) + powerOfTwo * bytesOfPixel(dataType) * 256;
}

inline Bytes zepiFilterVolumeBlockSize(ZepVolumeSize mask, ZepVolumeSize size, int dataType) {
  const Bytes width = Bytes(size.width) + mask.width - 1, height = Bytes(size.height) + mask.height - 1,
              depth = Bytes(size.depth) + mask.depth - 1;
  const Bytes right = (mask.width - 1) / 2, bottom = (mask.height - 1) / 2;
  Bytes pixels = width * height * depth;
  const auto atLeast = [&](Bytes part) { pixels = part > pixels ? part : pixels; };
  // This exceeds the bordered volume when the region is small: one pixel under a mask of 1 x 5 x 1
  // has 5 pixels with its border, but 4 + 2 = 6 here.
  if (mask.height > 1) atLeast(width * size.depth * (mask.height - 1 + bottom));
  if (mask.width > 1) atLeast(height * size.depth * (mask.width - 1 + right));
  if (mask.depth > 1) atLeast((size.width + right - 1) * (size.height + bottom - 1) * depth);
  return roundUp(pixels * bytesOfPixel(dataType), 64) + 32;
}

inline ZepStatus zepiFilterMedianVolumeGetSize(const ZepVolumeSize* pMaskSize, const ZepVolumeSize* pRoiSize,
                                               int dataType, int numChannels, int* pStateSize,
                                               int* pBufferSize) {
  if (!pStateSize || !pBufferSize) return zepStsNullPtrErr;
  if (pRoiSize->hasEmptySide()) return zepStsSizeErr;
  if (pMaskSize->hasEvenSide()) return zepStsMaskSizeErr;
  if (!tagOf(dataType)) return zepStsDataTypeErr;
  if (numChannels != 1) return zepStsChannelErr;
  // Only negative odd sides get this far, as a side of 0 has already failed as even. Init tests in
  // the other order and reports 0 as a size error.
  if (pMaskSize->hasEmptySide()) return zepStsSizeErr;
  const ZepStatus status = reportSize(zepiFilterVolumeBlockSize(*pMaskSize, *pRoiSize, dataType) +
                                          zepiFilterVolumeWorkSize(*pMaskSize, dataType),
                                      pBufferSize);
  // The packed state itself fills 44 of these bytes. The size is written only on success.
  if (!status) *pStateSize = 80;
  return status;
}

inline ZepStatus zepiFilterMedianVolumeInit(const ZepVolumeSize* pMaskSize, int dataType, int numChannels,
                                            ZepMedianVolumeState* pState) {
  if (!pState) return zepStsNullPtrErr;
  if (pMaskSize->hasEmptySide()) return zepStsSizeErr;
  if (pMaskSize->hasEvenSide()) return zepStsMaskSizeErr;
  if (!tagOf(dataType)) return zepStsDataTypeErr;
  if (numChannels != 1) return zepStsChannelErr;
  const auto [width, height, depth] = *pMaskSize;
  pState->tag = tagOf(dataType);
  pState->width = width, pState->height = height, pState->depth = depth;
  pState->halfWidth = width / 2, pState->halfHeight = height / 2, pState->halfDepth = depth / 2;
  return zepStsNoErr;
}

template <class T>
ZepStatus zepiFilterMedianVolume_C1R(const T* pSrc, int srcStep, int srcPlaneStep, T* pDst, int dstStep,
                                     int dstPlaneStep, const ZepVolumeSize* pRoiSize, int borderType,
                                     const T* pBorderValue, const ZepMedianVolumeState* pState, u8* pBuffer) {
  if (!pSrc || !pDst || !pState || !pBuffer) return zepStsNullPtrErr;
  if (srcStep <= 0 || srcPlaneStep <= 0 || dstStep <= 0 || dstPlaneStep <= 0) return zepStsStepErr;
  if (pRoiSize->hasEmptySide()) return zepStsSizeErr;
  const int kind = borderType & 15;
  // With exactly these flags no border is built, so its kind is not checked. If even one side
  // lacks its flag, the kind must be valid.
  if (borderType != (zepMoreAround | kMoreBefore | kMoreBehind)) {
    if (kind != zepReplicate && kind != zepMirror && kind != zepConstant) return zepStsBorderErr;
    if (kind == zepConstant && !pBorderValue) return zepStsNullPtrErr;
  }
  const VolumeSize mask{pState->width, pState->height, pState->depth};
  Workspace work(pBuffer);
  // Taken before the call below, so that the sorting room comes first and the bordered copy gets
  // what follows.
  char* const memory = work.take<char>(64 * mask.count(), 64);
  filterVolume(Volume<const T>{pSrc, srcStep, srcPlaneStep}, Volume<T>{pDst, dstStep, dstPlaneStep},
               *pRoiSize, VolumeMask(mask), borderType, kind == zepConstant ? *pBorderValue : T{},
               work.take<T>(0), VolumeMedian<T>{mask, memory});
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
