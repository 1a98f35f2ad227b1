// Gives a label to all pixels of a region, run by run.
#pragma once

#include "filters/filter.h"

namespace zep::ZEP_VARIANT {

// A run of pixels that have got their label. The rows above and below it are still to be searched, except
// under the run from which it was found: that one lies in row + direction.
struct Run {
  s32 row, left, right, parentLeft, parentRight, direction;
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
    // Labels the run of pixel x, and returns the place behind it.
    const auto addRun = [&](s32 x, s32 y, s32 parentLeft, s32 parentRight, s32 direction) {
      const s32 left = rowAt(y).startOfRun(x), behind = rowAt(y).endOfRun(x + 1);
      rowAt(y).fill(left, behind, label);
      if (height > 1) *end++ = {y, left, behind - 1, parentLeft, parentRight, direction};
      return behind;
    };
    const auto search = [&](s32 y, s32 from, s32 behind, const Run& parent, s32 direction) {
      for (s32 x = from; (x = rowAt(y).nextUnlabelled(x, behind)) < behind;)
        x = addRun(x, y, parent.left, parent.right, direction);
    };

    addRun(x, y, width, width - 1, y == height - 1 ? -1 : 1);  // the first one has no parent
    while (end != runs) {
      const Run run = *--end;
      const s32 from = run.left > reach ? run.left - reach : 0;
      const s32 behind = s32(smallest(run.right + 1 + reach, width));
      const s32 away = run.row - run.direction, back = run.row + run.direction;
      if (away >= 0 && away < height) search(away, from, behind, run, run.direction);
      search(back, from, s32(smallest(run.parentLeft, behind)), run, -run.direction);
      search(back, run.parentRight + 1, behind, run, -run.direction);
    }
  }
};

}  // namespace zep::ZEP_VARIANT
