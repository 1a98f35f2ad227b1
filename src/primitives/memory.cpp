// Copy and set, of whole regions and under a mask.
#include "primitives/memory.h"

#include "variant.h"

namespace zep::ZEP_VARIANT {

// Apart for the same reason as fillRows().
[[gnu::noinline]] static void copyLong(Size size, Image<const char> src, Image<char> dst) {
  mapImage(
      size, [](auto x) { return x; }, dst, src);
}

void copyBytes(Size size, Image<const char> src, Image<char> dst) {
  const auto bytes = [=](auto at) { return at(src.first); };
  if (!mapShortImage(size, bytes, dst)) copyLong(size, src, dst);
}

template <class T>
[[gnu::flatten]] static ZepStatus copy(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size) {
  if (const ZepStatus error = checkImages(size, src, dst)) return error;
  copyImage(size, Image<const T>{src, srcStep}, Image<T>{dst, dstStep});
  return zepStsNoErr;
}

ZepStatus zepiCopy_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep, ZepRoiSize roiSize) {
  return copy(pSrc, srcStep, pDst, dstStep, roiSize);
}
ZepStatus zepiCopy_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep, ZepRoiSize roiSize) {
  return copy(pSrc, srcStep, pDst, dstStep, roiSize);
}
ZepStatus zepiCopy_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize) {
  return copy(pSrc, srcStep, pDst, dstStep, roiSize);
}

template <class T>
static ZepStatus set(T value, T* dst, int dstStep, ZepRoiSize size) {
  if (const ZepStatus error = checkImages(size, dst)) return error;
  fillImage(size, value, Image<T>{dst, dstStep});
  return zepStsNoErr;
}

ZepStatus zepiSet_8u_C1R(u8 value, u8* pDst, int dstStep, ZepRoiSize roiSize) {
  return set(value, pDst, dstStep, roiSize);
}
ZepStatus zepiSet_16u_C1R(u16 value, u16* pDst, int dstStep, ZepRoiSize roiSize) {
  return set(value, pDst, dstStep, roiSize);
}
ZepStatus zepiSet_32f_C1R(float value, float* pDst, int dstStep, ZepRoiSize roiSize) {
  return set(value, pDst, dstStep, roiSize);
}
ZepStatus zepsSet_32f(float val, float* pDst, int len) { return set(val, pDst, 0, {len, 1}); }

// ---- Under a mask: pixels whose mask byte is not zero. The others get their own value again.

// Which pixels are selected, as lanes of their width.
template <class T, int N>
static auto selected(Vec<u8, N> mask) {
  return convert<BitsOf<T>>(mask) != 0;
}

template <class T>
static ZepStatus setMasked(T value, T* dst, int dstStep, ZepRoiSize size, const u8* mask, int maskStep) {
  if (const ZepStatus error = checkImages(size, dst, mask)) return error;
  const auto pixel = bitsOf(value);
  const auto image = bitsOf(Image<T>{dst, dstStep});
  mapImage(
      size, [=](auto old, auto chosen) { return select(selected<T>(chosen), pixel, old); }, image, image,
      Image<const u8>{mask, maskStep});
  return zepStsNoErr;
}

ZepStatus zepiSet_8u_C1MR(u8 value, u8* pDst, int dstStep, ZepRoiSize roiSize, const u8* pMask,
                          int maskStep) {
  return setMasked(value, pDst, dstStep, roiSize, pMask, maskStep);
}
ZepStatus zepiSet_16u_C1MR(u16 value, u16* pDst, int dstStep, ZepRoiSize roiSize, const u8* pMask,
                           int maskStep) {
  return setMasked(value, pDst, dstStep, roiSize, pMask, maskStep);
}
ZepStatus zepiSet_32f_C1MR(float value, float* pDst, int dstStep, ZepRoiSize roiSize, const u8* pMask,
                           int maskStep) {
  return setMasked(value, pDst, dstStep, roiSize, pMask, maskStep);
}

ZepStatus zepiCopy_32f_C1MR(const float* pSrc, int srcStep, float* pDst, int dstStep, ZepRoiSize roiSize,
                            const u8* pMask, int maskStep) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst, pMask)) return error;
  const auto image = bitsOf(Image<float>{pDst, dstStep});
  mapImage(
      roiSize, [](auto old, auto pixel, auto chosen) { return select(selected<float>(chosen), pixel, old); },
      image, image, bitsOf(Image<const float>{pSrc, srcStep}), Image<const u8>{pMask, maskStep});
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
