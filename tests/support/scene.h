// An image among others in memory, to test filters with.
#pragma once

#include <algorithm>

#include "support/guarded.h"
#include "support/numbers.h"
#include "zep_types.h"

// Only what a border argument promises to a filter of this mask can be read: all else is unreadable.
template <class T>
class Scene {
 public:
  Scene(ZepRoiSize size, ZepRoiSize mask, ZepBorderType border, Edge edge, Numbers& numbers, T value = 77)
      : size(size),
        border(border),
        value(value),
        left(border & zepMoreLeft ? (mask.width - 1) / 2 : 0),
        top(border & zepMoreAbove ? (mask.height - 1) / 2 : 0),
        pixels(left + size.width + (border & zepMoreRight ? mask.width / 2 : 0),
               top + size.height + (border & zepMoreBelow ? mask.height / 2 : 0), edge) {
    for (int y = 0; y < pixels.height; ++y)
      std::generate_n(pixels[y], pixels.width, [&] {
        return std::is_floating_point_v<T> ? T(numbers.below(1000)) : numbers.any<T>();
      });
  }
  T* image() const { return pixels[top] + left; }
  int step() const { return pixels.step; }

  // What stands at (x, y), in the image or beyond its edges.
  T at(int x, int y) const {
    const int column = place(x + left, pixels.width), row = place(y + top, pixels.height);
    return column < 0 || row < 0 ? value : pixels[row][column];
  }

  const ZepRoiSize size;
  const ZepBorderType border;
  const T value;  // of a constant border

 private:
  // What stands at i of n pixels in memory; -1: the constant.
  int place(int i, int n) const {
    if (i >= 0 && i < n) return i;
    if ((border & 15) == zepConstant) return -1;
    if ((border & 15) != zepMirror) return i < 0 ? 0 : n - 1;
    if (n == 1) return 0;
    const int period = 2 * n - 2, j = (i % period + period) % period;
    return std::min(j, period - j);
  }

  const int left, top;
  const Guarded<T> pixels;
};
