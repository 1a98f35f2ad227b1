// The strips along the sides of an image, with what stands beyond them, for filters that treat the pixels
// near a side apart: of any format, also in three planes.
#pragma once

#include "filters/filter.h"

namespace zep::ZEP_VARIANT {

enum class StripAt { top, bottom, left, right };

// All that the windows see which reach over this side.
template <class T>
void copyStrip(StripAt side, const BorderedImage<T>& image, Size mask, void* to) {
  const auto [left, top, right, bottom] = image.reach;
  const auto [width, height] = image.size;
  const auto inside = [&](std::ptrdiff_t taps) {  // a mirrored window of two needs two pixels
    return taps == 2 && image.rows.border == Border::mirror ? 2 : taps - 1;
  };
  const std::ptrdiff_t columns = inside(mask.width), rows = inside(mask.height);
  const Size whole{left + width + right, top + height + bottom};
  Workspace work(to);
  switch (side) {
    case StripAt::top:
      image.copy(-left, -top, {whole.width, top + rows}, work);
      break;
    case StripAt::bottom:
      image.copy(-left, height - rows, {whole.width, rows + bottom}, work);
      break;
    case StripAt::left:
      image.copy(-left, -top, {left + columns, whole.height}, work);
      break;
    case StripAt::right:
      image.copy(width - columns, -top, {columns + right, whole.height}, work);
  }
}

// Formats 0 to 10 have one plane, 12 to 14 have three, each with a border value of its own. Strips at the top
// and at the bottom have a border at their ends unless `inMemory` says that the image goes on there; those at
// the left and at the right never do.
inline ZepStatus zepiBorderStrip(StripAt side, const void* const* planes, const std::ptrdiff_t* steps,
                                 void* const* strips, Size size, Size mask, const void* value, int inMemory,
                                 int border, unsigned format) {
  constexpr int kPixelBytes[] = {1, 3, 4, 2, 6, 8, 4, 12, 16, 8, 24, 0, 1, 4, 8};
  if (border != zepReplicate && border != zepMirror && border != zepConstant)
    return zepStsNotSupportedModeErr;
  if (format == 11 || format > 14) return zepStsNotSupportedModeErr;
  if (size.width <= 0 || size.height <= 0) return zepStsSizeErr;
  const bool isRow = side == StripAt::top || side == StripAt::bottom;
  const int borderType =
      border | (isRow ? inMemory & (zepMoreLeft | zepMoreRight) : zepMoreAbove | zepMoreBelow);

  const auto copyPlane = [&]<int kBytes>(int i, std::integral_constant<int, kBytes>) {
    struct Pixel {
      u8 bytes[kBytes];
    };
    if (kBytes != kPixelBytes[format]) return;
    const auto* const values = static_cast<const Pixel*>(value);
    const BorderedImage<Pixel> image({static_cast<const Pixel*>(planes[i]), steps[i]}, size, borderType,
                                     reachOf(mask), borderValueOf(borderType, values ? values + i : nullptr));
    copyStrip(side, image, mask, strips[i]);
  };
  for (int i = 0; i < (format < 12 ? 1 : 3); ++i) {
    if (!planes[i] || !strips[i]) return zepStsNullPtrErr;
    if (steps[i] <= 0) return zepStsStepErr;
    [&]<int... kBytes>(std::integer_sequence<int, kBytes...>) {
      (copyPlane(i, std::integral_constant<int, kBytes>()), ...);
    }
    (std::integer_sequence<int, 1, 2, 3, 4, 6, 8, 12, 16, 24>());
  }
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
