// Numbers the regions of an image whose pixels touch each other.
#include "variant.h"
#include "vision/seed_fill.h"

namespace zep::ZEP_VARIANT {
namespace {

// What stands in pixels that have no label yet.
template <class T>
constexpr T kUnlabelled = T(~0);

// The pixels without a label in one row of an image, found by whole vectors.
template <class T>
struct PixelRow {
  T* pixels;
  s32 width;

  // Bit i is set where pixel x + i has no label, x < width; none is beyond the row.
  u64 unlabelledFrom(s32 x) const {
    if (width < 64) return unlabelledInNarrow() >> x;
    const s32 first = s32(smallest(x, width - 64));
    return bitsOf(load<64>(pixels + first)) >> (x - first);
  }
  // The same up to pixel x, which has the last bit.
  u64 unlabelledUpTo(s32 x) const {
    if (width < 64) return unlabelledInNarrow() << (63 - x);
    const s32 last = x < 63 ? 63 : x;
    return bitsOf(load<64>(pixels + last - 63)) << (last - x);
  }
  void fill(s32 x, s32 end, T label) const {
    mapRow(pixels + x, end - x, [label](auto at) { return Vec<T, at.kCount>(label); });
  }

 private:
  [[gnu::noinline]] u64 unlabelledInNarrow() const { return bitsOf(load<64>(pixels, width)); }
  static u64 bitsOf(Vec<T, 64> v) { return laneBits(v == kUnlabelled<T>); }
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
    for (s32 x = 0; x < size.width; x += 64)
      while (const u64 unlabelled = rowAt(y).unlabelledFrom(x)) {
        regions.fill(x + __builtin_ctzll(unlabelled), y, T(label));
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
