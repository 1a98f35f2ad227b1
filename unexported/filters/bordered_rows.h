// Filters of three or five pixels for rows that get their border from the filter itself, which no export
// reaches: bytes under masks of whole numbers, and floats.
#pragma once

#include "simd/images.h"
#include "simd/ordered_sums.h"

namespace zep::ZEP_VARIANT {

enum class BeyondRow { constant, edge, otherEnd, mirror, mirrorWithEdge };  // what stands there

// Calls filter(windows, to, n) for the middle of a row and for copies of its ends with their border.
// borderType says at which ends the row goes on in memory.
template <BeyondRow kBeyond, int kReach, class T, class D, class F>
void filterWithBorder(const T* row, D* to, std::ptrdiff_t width, int borderType, T value, F filter) {
  const auto pixel = [=](std::ptrdiff_t i) {
    if (i >= 0 && i < width) return row[i];
    if (borderType & (i < 0 ? zepMoreLeft : zepMoreRight)) return row[i];
    const std::ptrdiff_t edge = i < 0 ? 0 : width - 1, apart = i - edge;
    switch (kBeyond) {
      case BeyondRow::constant:
        return value;
      case BeyondRow::edge:
        return row[edge];
      case BeyondRow::otherEnd:
        return row[i < 0 ? i + width : i - width];
      case BeyondRow::mirror:
        return row[edge - apart];
      default:
        return row[edge - apart + (i < 0 ? -1 : 1)];
    }
  };
  T left[3 * kReach], right[3 * kReach];
  for (int i = 0; i < 3 * kReach; ++i) {
    left[i] = pixel(i - kReach);
    right[i] = pixel(width - 2 * kReach + i);
  }
  if (width > 2 * kReach) filter(row, to + kReach, width - 2 * kReach);
  filter(left, to, kReach);
  filter(right, to + width - kReach, kReach);
}

// ---- Bytes

// to[i] = the pixels around i, times the numbers of the mask.
template <BeyondRow kBeyond, int... kMask>
void filterRowByMask(const u8* row, s16* to, std::ptrdiff_t width, int borderType = 0, u8 value = 0) {
  const auto filter = [](const u8* windows, s16* to, std::ptrdiff_t n) {
    mapRow<u8>(to, n, [=](auto at) {
      Vec<s16, at.kCount> sum = 0;
      const u8* under = windows;
      ((sum += convert<s16>(at(under++)) * s16(kMask)), ...);
      return sum;
    });
  };
  filterWithBorder<kBeyond, sizeof...(kMask) / 2>(row, to, width, borderType, value, filter);
}

// A sixteenth of the sums under the mask outer, inner, centre, inner, outer; the edges go on.
inline void filterRowBySixteenths(const s16* row, s16* to, std::ptrdiff_t width, s16 outer, s16 inner,
                                  s16 centre) {
  filterWithBorder<BeyondRow::edge, 2>(
      row, to, width, 0, s16(0), [=](const s16* x, s16* to, std::ptrdiff_t n) {
        mapRow(to, n, [=](auto at) {
          return ((at(x) + at(x + 4)) * outer + (at(x + 1) + at(x + 3)) * inner + at(x + 2) * centre) >> 4;
        });
      });
}

// The same for rows that follow each other with a gap of some bytes, as far as the list of results goes: a
// null pointer ends it early, which is told by a 1.
inline int filterRowsBySixteenths(const s16* row, s16* const* to, std::ptrdiff_t width, std::ptrdiff_t rows,
                                  std::ptrdiff_t gap, s16 outer, s16 inner, s16 centre) {
  const Image<const s16> src{row, width * std::ptrdiff_t(sizeof(s16)) + gap};
  for (std::ptrdiff_t y = 0; y < rows; ++y) {
    if (!to[y]) return 1;
    filterRowBySixteenths(src.row(y), to[y], width, outer, inner, centre);
  }
  return 0;
}

// ---- Floats: no product is fused with an addition

enum class Taps { three, five, symmetricFive };

template <BeyondRow kBeyond, Taps kTaps>
void filterRowOfFloats(const float* row, float* to, std::ptrdiff_t width, const float* weights,
                       float value = 0) {
  const auto filter = [=](const float* windows, float* to, std::ptrdiff_t n) {
    mapRow(to, n, [=](auto at) {
      const auto x = [=](int t) { return at(windows + t); };
      const auto product = [=](std::ptrdiff_t t) { return x(int(t)) * weights[t]; };
      if constexpr (kTaps == Taps::three)
        return sumInOrder<"Abc">(product);
      else if constexpr (kTaps == Taps::five)
        return sumInOrder<"AceBd+">(product);
      else
        return ((x(0) + x(4)) * weights[0] + product(2)) + (x(1) + x(3)) * weights[1];
    });
  };
  filterWithBorder<kBeyond, kTaps == Taps::three ? 1 : 2>(row, to, width, 0, value, filter);
}

}  // namespace zep::ZEP_VARIANT
