// The sizes of buffers that callers of medians are told. They may know them by heart: these sizes stay,
// whatever the filters need of them today.
#pragma once

#include "primitives/sizes.h"
#include "simd/images.h"

namespace zep::ZEP_VARIANT {

inline bool isOdd(Size mask) {
  // The sign needs its own test, as -3 % 2 is -1 and would count as odd.
  return mask.width > 0 && mask.height > 0 && mask.width % 2 && mask.height % 2;
}

// Masks that have a buffer of their own size in variants 4 and 5, and take a mirrored border there.
inline bool isLargeMask(Size mask, ZepDataType type) {
  if (kVariant < 4 || type != zepType16s) return false;
  for (const Size large : {Size{7, 7}, Size{15, 15}, Size{1, 15}, Size{15, 1}})
    if (mask.width == large.width && mask.height == large.height) return true;
  return false;
}

// Lines of up to 5 pixels and squares up to 5 x 5; 3 x 5 and 1 x 7 are not among them.
inline bool isUsualMask(Size mask) {
  return mask.width <= 5 && mask.height <= 5 &&
         (mask.width == 1 || mask.height == 1 || mask.width == mask.height);
}

inline Bytes bytesForWindow(Size mask, ZepDataType type) {
  const Bytes n = Bytes(mask.width) * mask.height;
  if (isUsualMask(mask)) return 0;
  // Types of two bytes must leave here, before the formulas for wider ones. A 7 x 7 mask takes 416
  // bytes from variant 1 on and 224 in variant 0.
  if (bytesOf(type) == 2) return roundUp((kVariant >= 1 ? 8 : 4) * n, 32);
  if (type == zepType8u || kVariant < 2) return roundUp(4 * n, 32);
  const std::ptrdiff_t longer = mask.width > mask.height ? mask.width : mask.height;
  Bytes bytes = mask.width == 1 || mask.height == 1 ? 4 * n
                : n < 625                           ? 4 * roundUp(longer, 16) + 12 * roundUp(n, 16)
                                                    : 8 * roundUp(n, 16) + 28672;
  // Lines of more than 50 pixels get this too. In variant 2 a 9 x 9 mask has 64 + 1152 from above,
  // and 324 + 20480 here make 22020, rounded to 22048.
  if (n > 50 && n < 625) bytes += 4 * n + (kVariant == 2 ? 20480 : 20576);
  return roundUp(bytes, 32);
}

inline Bytes bytesForBorder(Size size, Size mask, ZepDataType type) {
  const Bytes width = size.width, height = size.height, right = mask.width / 2, bottom = mask.height / 2;
  const Bytes fullWidth = width + mask.width - 1, fullHeight = height + mask.height - 1;
  const auto bytes = [=](Bytes pixels) { return roundUp(pixels * bytesOf(type), 32); };
  const auto greater = [](Bytes a, Bytes b) { return a > b ? a : b; };

  Bytes all = bytesForWindow(mask, type);
  // A side equal to the mask's already takes the other branch. Each term is rounded by itself, so
  // every row in the first one is padded to 32 bytes: 100 pixels of 8 bits count as 128.
  if (width > mask.width && height > mask.height)
    all += 2 * mask.height * bytes(width) + 2 * bytes(width * bottom) + 2 * bytes(height * right) +
           bytes(greater(fullWidth * (mask.height + bottom), fullHeight * (mask.width + right)));
  else
    all += bytes(fullWidth * fullHeight);
  if (!isLargeMask(mask, type)) return all;

  const Bytes rows = bottom ? fullWidth * (mask.height - 1 + bottom) : 0;
  const Bytes columns = right ? fullHeight * (mask.width - 1 + right) : 0;
  const Bytes pixels = greater(fullWidth * fullHeight, greater(rows, columns));
  // Of the large masks, 1 x 15 and 15 x 1 get 16 counters, 7 x 7 gets 64 and 15 x 15 gets 256.
  const int n = int(mask.width * mask.height), counters = n > 128 ? 256 : n > 16 ? 64 : 16;
  // Never less than the general size, and the 80 bytes come on top of whichever is greater.
  return 80 + greater(all, roundUp(2 * pixels, 64) + 32 + roundUp(8 * n, 64) + 512 * counters);
}

}  // namespace zep::ZEP_VARIANT
