// Gives a label to all pixels of a region, run by run.
#pragma once

#include "filters/filter.h"

namespace zep::ZEP_VARIANT {

// A run of pixels that have got their label. The rows above and below it are still to be searched.
struct Run {
  s32 row, left, behind;
};

// rowAt(y) is a row of the image: it knows its runs of pixels that belong to regions and have no label, and
// fills them.
template <class RowAt>
struct SeedFill {
  RowAt rowAt;
  s32 width, height;
  s32 reach;  // how far beyond the ends of a run its neighbours lie
  Run* runs;  // as many as there are runs in the image at the most

  // Gives a label to the region of a pixel.
  template <class T>
  void fill(s32 x, s32 y, T label) const {
    Run* end = runs;
    const auto search = [&](s32 y, s32 from, s32 behind) {
      const auto row = rowAt(y);
      for (s32 x = from; x < behind; x += 64) {
        const u64 unlabelled = row.unlabelledFrom(x);
        u64 found = behind - x < 64 ? unlabelled & ~(~u64{0} << (behind - x)) : unlabelled;
        for (; found; found &= found + (found & -found)) {
          const s32 i = __builtin_ctzll(found);
          const s32 left = i ? x + i : startOfRun(row, x);
          const u64 others = ~u64(s64(unlabelled) >> i);
          const s32 right = others ? x + i + __builtin_ctzll(others) : endOfRun(row, x + 64);
          row.fill(left, right, label);
          if (height > 1) *end++ = {y, left, right};
        }
      }
    };
    search(y, x, x + 1);
    while (end != runs) {
      --end;
      const s32 y = end->row, left = end->left, right = end->behind;
      const s32 from = left > reach ? left - reach : 0;
      const s32 behind = s32(smallest(right + reach, width));
      for (s32 other = y > 0 ? y - 1 : y + 1; other <= y + 1 && other < height; other += 2) search(other, from, behind);
    }
  }
  static s32 startOfRun(auto row, s32 x) {
    for (; x >= 0; x -= 64)
      if (const u64 others = ~row.unlabelledUpTo(x)) return x + 1 - __builtin_clzll(others);
    return 0;
  }
  s32 endOfRun(auto row, s32 x) const {
    for (; x < width; x += 64)
      if (const u64 others = ~row.unlabelledFrom(x)) return x + __builtin_ctzll(others);
    return width;
  }
};

}  // namespace zep::ZEP_VARIANT
