// Gives another value to the region of one pixel, and measures it. Labels do the same for all regions; no
// export does it for one.
#pragma once

#include "primitives/workspace.h"
#include "vision/seed_fill.h"

namespace zep::ZEP_VARIANT {

struct FilledRegion {
  double area, value, unused[2];
  s32 x, y, width, height;  // of the rectangle around it
};

// A row of an image, in which the pixels of one value are to be filled.
template <class T>
struct RowOfSeed {
  T* pixels;
  s32 y, width;
  T value;
  FilledRegion* region;

  u64 unlabelledFrom(s32 x) const {
    u64 bits = 0;
    for (s32 i = 0; i < 64 && x + i < width; ++i)
      bits |= u64{__builtin_memcmp(pixels + x + i, &value, sizeof(T)) == 0} << i;
    return bits;
  }
  void fill(s32 x, s32 end, T newValue) const {
    for (s32 i = x; i < end; ++i) __builtin_memcpy(pixels + i, &newValue, sizeof(T));
    const auto extend = [](s32& first, s32& size, s32 from, s32 behind) {
      const s32 before = first, last = before + size > behind ? before + size : behind;
      first = before < from ? before : from;
      size = last - first;
    };
    if (region->area == 0) region->x = x, region->y = y;
    region->area += end - x;
    extend(region->x, region->width, x, end);
    extend(region->y, region->height, y, y + 1);
  }
};

// The buffer has room for 24 bytes for every other pixel, and 7 bytes more.
template <class T>
ZepStatus fillRegion(T* pixels, int step, ZepRoiSize size, ZepPoint seed, int value, ZepNeighbours neighbours,
                     FilledRegion* region, u8* buffer) {
  if (const ZepStatus error = checkImages(size, pixels, region, buffer)) return error;
  if (step < std::ptrdiff_t(sizeof(T)) * size.width) return zepStsStepErr;
  if (step % int(sizeof(T))) return zepStsNotEvenStepErr;
  if (seed.x < 0 || seed.x >= size.width || seed.y < 0 || seed.y >= size.height) return zepStsOutOfRangeErr;

  const Image<T> image{pixels, step};
  const T old = Element{seed.x}(image.row(seed.y));
  if (old == T(value)) return zepStsNoErr;
  *region = {0, double(T(value)), {}, 0, 0, 0, 0};
  const auto rowAt = [=](s32 y) { return RowOfSeed<T>{image.row(y), y, size.width, old, region}; };
  const SeedFill regions{rowAt, size.width, size.height, neighbours == zepEightNeighbours,
                         Workspace(buffer).take<Run>(0, 8)};
  regions.fill(seed.x, seed.y, T(value));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
