// Numbers the regions of an image whose pixels touch each other: its connected components.
#include "primitives/workspace.h"
#include "variant.h"
#include "vision/seed_fill.h"

namespace zep::ZEP_VARIANT {
namespace {

// What stands in pixels that have no label yet.
template <class T>
constexpr T kUnlabelled = T(~0);

// A row of the image, read by whole vectors.
template <class T>
struct PixelRow {
  T* pixels;
  std::ptrdiff_t width;

  u64 unlabelledFrom(std::ptrdiff_t x) const {
    if (width < 64) return unlabelledOfFew() >> x;
    const std::ptrdiff_t first = smallest(x, width - 64);
    return unlabelled(load<32>(pixels + first), load<32>(pixels + first + 32)) >> (x - first);
  }
  void fill(std::ptrdiff_t x, std::ptrdiff_t end, T label) const {
    mapRow(pixels + x, end - x, [label](auto at) { return Vec<T, at.kCount>(label); });
  }

 private:
  // Not inlined: the compiler would prepare all of it for every row, however wide.
  [[gnu::noinline]] u64 unlabelledOfFew() const {
    const auto row = load<64>(pixels, width);
    return unlabelled(lower(row), upper(row));
  }
  // Two halves, as one mask of 64 bytes takes longer to become a number.
  static u64 unlabelled(Vec<T, 32> first, Vec<T, 32> second) {
    const auto bitsOf = [](auto v) {  // of signed bytes, in which nothing else becomes -1
      return laneBits(saturate<s8>(as<std::make_signed_t<T>>(v)) == -1);
    };
    return bitsOf(first) | bitsOf(second) << 32;
  }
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
    for (std::ptrdiff_t x = 0; x < size.width; x += 64)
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
