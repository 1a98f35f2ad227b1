// Gives a label to all pixels of a region, run by run: a flood fill by scan lines.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// A run of pixels that have got their label. The rows above and below it are still to be searched.
struct Run {
  s32 row, left, behind;
  s32 back;  // 1 or -1: leads to the row from which it was found
};

// rowAt(y) is a row of the image, which knows the pixels that belong to regions and have no label: bit i of
// its unlabelledFrom(x) is set where pixel x + i is one of them, and none is beyond the row. Its
// fill(x, behind, label) gives them one.
template <class RowAt>
struct SeedFill {
  RowAt rowAt;
  std::ptrdiff_t width, height;
  std::ptrdiff_t reach;  // how far beyond the ends of a run its neighbours lie
  Run* runs;             // as many as there are runs in a region at the most, and none in an image of one row

  // Gives a label to the region of a pixel.
  template <class T>
  [[gnu::noinline]] void fill(std::ptrdiff_t x, s32 y, T label) const {
    Run* end = fillRuns(y, x, x + 1, label, 1, runs);
    while (end != runs) {
      --end;  // read one by one, as they were written: a larger load would have to wait for all four
      const s32 row = end->row, left = end->left, behind = end->behind, back = end->back;
      const std::ptrdiff_t from = left > reach ? left - reach : 0, to = smallest(behind + reach, width);
      // The row beyond first: what is left of the row back is then done next and doesn't wait, so that the
      // list stays short. Callers rely on it who measured how much of the buffer they need.
#pragma GCC unroll 2  // for the branch prediction: the two seldom find alike
      for (const s32 next : {row - back, row + back})
        if (next >= 0 && next < height) end = fillRuns(next, from, to, label, row - next, end);
    }
  }

 private:
  // Gives a label to the runs that have pixels in x .. behind - 1, and adds them to the list that ends at
  // `end`. Returns its new end.
  template <class T>
  ZEP_INLINE Run* fillRuns(s32 y, std::ptrdiff_t x, std::ptrdiff_t behind, T label, s32 back,
                           Run* end) const {
    const auto row = rowAt(y);
    while (x < behind) {
      std::ptrdiff_t next = x + 64;
      const u64 unlabelled = row.unlabelledFrom(x);
      u64 found = unlabelled & ~u64{0} >> (64 - smallest(behind - x, 64));
      for (; found; found &= found + (found & -found)) {  // less the run that was first
        const int i = __builtin_ctzll(found);
        const u64 others = ~u64(s64(unlabelled) >> i);  // none if the run goes on beyond these 64 pixels
        const std::ptrdiff_t runLeft = i ? x + i : startOfRun(row, x);
        const std::ptrdiff_t runBehind = others ? x + i + __builtin_ctzll(others) : endOfRun(row, next);
        row.fill(runLeft, runBehind, label);
        if (height > 1) *end++ = {y, s32(runLeft), s32(runBehind), back};
        if (runBehind > next) next = runBehind;
      }
      x = next;
    }
    return end;
  }

  std::ptrdiff_t startOfRun(auto row, std::ptrdiff_t x) const {  // of the one that x belongs to
    for (; x >= 0; x -= 64) {
      const std::ptrdiff_t first = x > 63 ? x - 63 : 0;
      if (const u64 others = ~(row.unlabelledFrom(first) << (63 - (x - first))))
        return x + 1 - __builtin_clzll(others);
    }
    return 0;
  }
  std::ptrdiff_t endOfRun(auto row, std::ptrdiff_t x) const {  // of the one that x - 1 belongs to
    for (; x < width; x += 64)
      if (const u64 others = ~row.unlabelledFrom(x)) return x + __builtin_ctzll(others);
    return width;
  }
};

}  // namespace zep::ZEP_VARIANT
