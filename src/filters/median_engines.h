// The ways to find medians, a source for each. median.cpp says which windows they are for.
#pragma once

#include "filters/filter.h"

namespace zep::ZEP_VARIANT {

// The medians that are wanted: those of rows y .. y + height - 1 of the image.
template <class T>
struct MedianRows {
  const BorderedImage<T>& src;
  Size mask;
  std::ptrdiff_t y, height;
  Image<T> dst;  // begins with row y
};

// Working memory, aligned to 64 bytes.
struct MedianMemory {
  char* first;
  std::ptrdiff_t bytes;
};

// Compiled for the pixels of the exports. false: not for such a mask, or not in so little memory.
template <class T>
bool findMediansInRegisters(const MedianRows<T>& wanted);  // median_windows.cpp
template <class T>
bool findMediansOfTiles(const MedianRows<T>& wanted, MedianMemory memory);  // median_tiles.cpp
template <class T>
void findMediansByRank(const MedianRows<T>& wanted, MedianMemory memory);  // median_ranks.cpp

// The pixels under `size` windows.
inline Size pixelsUnder(Size window, Size size) {
  return {size.width + window.width - 1, size.height + window.height - 1};
}

// Calls f(x, y, size) for all blocks of an area.
template <class F>
void eachBlock(Size area, Size block, F f) {
  for (std::ptrdiff_t y = 0; y < area.height; y += block.height)
    for (std::ptrdiff_t x = 0; x < area.width; x += block.width)
      f(x, y, Size{smallest(block.width, area.width - x), smallest(block.height, area.height - y)});
}

}  // namespace zep::ZEP_VARIANT
