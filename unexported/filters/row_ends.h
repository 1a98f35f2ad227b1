// The ends of a row with their border, for filters of rows that take everything else from where it is.
#pragma once

#include "filters/filter.h"

namespace zep::ZEP_VARIANT {

// Writes what the windows of `taps` pixels at both ends see, first those on the left, and returns where the
// windows on the right begin. A row of fewer pixels than taps is written as a whole.
template <class T>
std::ptrdiff_t copyRowEnds(const T* row, std::ptrdiff_t width, std::ptrdiff_t taps, std::ptrdiff_t anchor,
                           int borderType, T value, T* to) {
  const std::ptrdiff_t others = taps - 1, reach = anchor > others - anchor ? anchor : others - anchor;
  const BorderedImage<T> image({row, 0}, {width, 1}, borderType, {reach, 0, reach, 0}, value);
  if (width <= others) return image.copyRow(to, -anchor, 0, width + others), anchor;
  image.copyRow(to, -anchor, 0, anchor + others);
  image.copyRow(to + anchor + others, width - others, 0, others + others - anchor);
  return anchor + others;
}

}  // namespace zep::ZEP_VARIANT
