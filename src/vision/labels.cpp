// Numbers the regions of an image whose pixels touch each other.
#include "variant.h"
#include "vision/seed_fill.h"

namespace zep::ZEP_VARIANT {
namespace {

// What stands in pixels that have no label yet.
template <class T>
constexpr T kUnlabelled = T(~0);

// Places in one row of an image, found by whole vectors.
template <class T>
struct PixelRow {
  static constexpr int kN = 16 / sizeof(T);
  static constexpr u32 kAll = (1 << kN) - 1;
  T* pixels;
  s32 width;

  // Bit i is set where pixel x + i has no label; none is beyond the row.
  u32 unlabelledFrom(s32 x) const {
    const s32 left = width - x;
    return bitsOf(left >= kN ? load<kN>(pixels + x) : load<kN>(pixels + x, left));
  }
  s32 nextUnlabelled(s32 x, s32 end) const {
    for (; x < end; x += kN)
      if (const u32 found = unlabelledFrom(x)) return s32(smallest(x + __builtin_ctz(found), end));
    return end;
  }
  s32 endOfRun(s32 x) const {
    while (true) {
      if (const u32 others = unlabelledFrom(x) ^ kAll) return x + __builtin_ctz(others);
      x += kN;
    }
  }
  s32 startOfRun(s32 x) const {  // of the one that ends before x
    for (T before; x > 0; x -= kN) {
      __builtin_memcpy(&before, pixels + x - 1, sizeof(T));
      if (before != kUnlabelled<T>) return x;  // nearly always
      const u32 others = bitsOf(x >= kN ? load<kN>(pixels + x - kN) : loadHigh<kN>(pixels, x)) ^ kAll;
      if (others) return x - kN + 32 - __builtin_clz(others);
    }
    return 0;
  }

  void fill(s32 x, s32 end, T label) const {
    if (end - x < kN) {  // most runs are short
      for (; x < end; ++x) __builtin_memcpy(pixels + x, &label, sizeof(T));
      return;
    }
    const Vec<T, kN> labels = label;
    for (; x < end - kN; x += kN) store(pixels + x, labels);
    store(pixels + end - kN, labels);
  }

 private:
  static u32 bitsOf(Vec<T, kN> v) { return u32(laneBits(v == kUnlabelled<T>)); }
};

template <class T>
ZepStatus labelMarkers(T* pixels, int step, ZepRoiSize size, int minLabel, int maxLabel,
                       ZepNeighbours neighbours, int* count, u8* buffer) {
  if (const ZepStatus error = checkImages(size, pixels, buffer, count)) return error;
  if (step < std::ptrdiff_t(sizeof(T)) * size.width) return zepStsStepErr;
  if (step % int(sizeof(T))) return zepStsNotEvenStepErr;
  if (minLabel <= 0 || maxLabel >= kUnlabelled<T> || minLabel > maxLabel) return zepStsBadArgErr;
  if (neighbours != zepEightNeighbours && neighbours != zepFourNeighbours) return zepStsBadArgErr;

  const Image<T> image{pixels, step};
  mapImage(
      size, [](auto x) { return select(x == 0, 0, kUnlabelled<T>); }, image, Image<const T>(image));
  const auto rowAt = [=](s32 y) { return PixelRow<T>{image.row(y), size.width}; };
  const SeedFill regions{rowAt, size.width, size.height, neighbours == zepEightNeighbours,
                         Workspace(buffer).take<Run>(0, 8)};
  int label = minLabel, found = 0;
  for (s32 y = 0; y < size.height; ++y)
    for (s32 x = 0; (x = rowAt(y).nextUnlabelled(x, size.width)) < size.width; ++x) {
      regions.fill(x, y, T(label));
      label = label == maxLabel ? minLabel : label + 1;
      ++found;
    }
  *count = found;
  return zepStsNoErr;
}

}  // namespace

ZepStatus zepiLabelMarkers_8u_C1IR(u8* pMarker, int markerStep, ZepRoiSize roiSize, int minLabel,
                                   int maxLabel, ZepNeighbours neighbours, int32_t* pNumber, u8* pBuffer) {
  return labelMarkers(pMarker, markerStep, roiSize, minLabel, maxLabel, neighbours, pNumber, pBuffer);
}
ZepStatus zepiLabelMarkers_16u_C1IR(u16* pMarker, int markerStep, ZepRoiSize roiSize, int minLabel,
                                    int maxLabel, ZepNeighbours neighbours, int32_t* pNumber, u8* pBuffer) {
  return labelMarkers(pMarker, markerStep, roiSize, minLabel, maxLabel, neighbours, pNumber, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
