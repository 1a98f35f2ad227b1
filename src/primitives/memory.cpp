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

// ---- Under a mask: pixels whose mask byte is not zero

// Replaces the selected pixels by what pixelsOf(y) gives at their places. Groups of which none is selected
// are not touched, nor is their source: it may be memory that only others can use.
template <class T, class F>
[[gnu::flatten]] static void replaceSelected(Size size, F pixelsOf, Image<T> dst, Image<const u8> mask) {
  constexpr int N = kLanes<T> < 16 ? 16 : kLanes<T>;  // a register of the mask at least
  const std::ptrdiff_t n = size.width;
  const auto forRows = [=](auto replaceRow) {
    for (std::ptrdiff_t y = 0; y < size.height; ++y) {
      const auto isTouched = [chosen = mask.row(y)](auto at) { return anyBit(at(chosen)); };
      const auto replaced = [pixels = pixelsOf(y), to = dst.row(y), chosen = mask.row(y)](auto at) {
        // A load fetches the line early: stores under a mask alone take up to 1.6 times as long.
        return select(convert<T>(at(chosen)) != 0, pixels(at), inRegister(at(to)));
      };
      replaceRow(dst.row(y), isTouched, replaced);
    }
  };
  const auto replaceGroup = [](auto at, T* to, auto isTouched, auto replaced) {
    if (isTouched(at)) at.put(to, replaced(at));
  };
  if (n < N) return forRows([=](auto... row) { replaceGroup(Rest<N>{0, int(n)}, row...); });
  if (n == N) return forRows([=](auto... row) { replaceGroup(Whole<N>{0}, row...); });
  forRows([=](T* to, auto isTouched, auto replaced) {
    // The last group overlaps another. A load of what has just been stored in part would have to wait.
    const Whole<N> last{n - N};
    const bool isLastTouched = isTouched(last);
    const auto end = isLastTouched ? replaced(last) : Vec<T, N>(0);
#pragma GCC unroll 4
    for (std::ptrdiff_t i = 0; i < n - N; i += N) {
      const Whole<N> at{i};
      if (!isTouched(at)) continue;  // the rare case, as compilers see it
      at.put(to, replaced(at));
    }
    if (isLastTouched) last.put(to, end);
  });
}

template <class T>
static ZepStatus setMasked(T value, T* dst, int dstStep, ZepRoiSize size, const u8* mask, int maskStep) {
  if (const ZepStatus error = checkImages(size, dst, mask)) return error;
  const auto image = bitsOf(Image<T>{dst, dstStep});
  const Image<const u8> chosen{mask, maskStep};
  const auto pixels = [pixel = bitsOf(value)](auto at) { return Vec<BitsOf<T>, at.kCount>(pixel); };
  replaceSelected(
      passOver(size, image, chosen).size, [=](std::ptrdiff_t) { return pixels; }, image, chosen);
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
  const auto dst = bitsOf(Image<float>{pDst, dstStep});
  const auto src = bitsOf(Image<const float>{pSrc, srcStep});
  const Image<const u8> mask{pMask, maskStep};
  const auto pixelsOf = [=](std::ptrdiff_t y) { return [row = src.row(y)](auto at) { return at(row); }; };
  replaceSelected(passOver(roiSize, dst, src, mask).size, pixelsOf, dst, mask);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
