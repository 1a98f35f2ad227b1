// Convolution where the kernel lies inside the image. Stands in for the general filter, whose sums and sizes
// these are.
#pragma once

#include "simd/images.h"
#include "simd/operations.h"
#include "transforms/sizes.h"

namespace zep::ZEP_VARIANT {

// What the general filter asks for with float weights and one channel: a specification and a buffer
inline s64 filterBytes(Size taps, Size results, ZepDataType type) {
  const auto up = [](s64 n, s64 to) { return (n + to - 1) & -to; };
  const auto band = [](s64 n) { return n == 1 ? 0 : n == 2 ? 3 : n + n / 2 - 1; };
  const s64 n = taps.width * taps.height, w = taps.width, h = taps.height, pixel = type == zepType32f ? 4 : 2;
  s64 strip = (results.width + w - 1) * (results.height + h - 1);
  if (w < results.width && h < results.height) {
    const s64 rows = (results.width + w - 1) * band(h), columns = (results.height + h - 1) * band(w);
    strip = rows > columns ? rows : columns;
  }
  s64 row = 32 * n;
  if (type == zepType16s) {
    row = 16 * n + 8 * up(results.width, 4) + 16 * ((2 * results.width + 10) >> 2);
    if (w == 1)
      row = 16 * ((results.width + 7) >> 2);
    else if (kVariant > 2 && h == 1)
      row = 8 * results.width;
  }
  const s64 buffer = up(pixel * strip, 32) + 32 + up(row, 64) + 128 + 63;
  s64 spec = up(4 * n, 64) + 191 + up(80 * up(w, 2) * h, 64);
  if (kVariant < 3) spec += up(16 * n, 64);
  if (kVariant == 5 && type == zepType32f) spec += 64 * n;
  return buffer + spec;
}

// dst = (or +=) the sums over the kernel, from its last row and column to the first
template <bool kAdds>
void sumInside(Image<const float> image, Image<const float> kernel, Size taps, Image<float> dst, Size size) {
  constexpr int L = kLanes<float>;
  using V = Vec<float, L>;
  const auto [w, h] = taps;
  const bool startsWithProduct =
      kVariant == 5 && ((w == 3 && h == 3) || (w == 5 && h == 5) || (w == 1 && (h == 3 || h == 5)) ||
                        (h == 1 && (w == 3 || w == 5)));
  for (s64 y = 0; y < size.height; ++y) {
    // Variant 5 takes the last columns backwards in rows that have no group of four.
    const bool isLate = kVariant == 5 && w >= L && size.width >= 2 * L && y >= (size.height & -4);
    const s64 lateEnd = isLate ? (size.width & -L) - L : 0;
    for (s64 x = 0; x < size.width; x += L) {
      const int count = int(smallest(L, size.width - x));
      const s64 turn = x < lateEnd ? w & -L : w;
      V sum(startsWithProduct ? -0.f : 0.f);
      for (s64 i = 0; i < h; ++i) {
        const float *const pixels = image.row(y + i) + x, *const last = kernel.row(h - 1 - i) + w - 1;
        const auto add = [&](s64 j) {
          const V v = count == L ? load<L>(pixels + j) : load<L>(pixels + j, count);
          sum = multiplyAdd(v, V(last[-j]), sum);
        };
        for (s64 j = 0; j < turn; ++j) add(j);
        for (s64 j = w; j-- > turn;) add(j);
      }
      float* const to = dst.row(y) + x;
      store(to, kAdds ? sum + load<L>(to, count) : sum, count);
    }
  }
}

// byRows: every row of the kernel is a filter of its own, whose results are added
inline void convolveInside(Image<const float> image, Image<const float> kernel, Size taps, Image<float> dst,
                           Size size, bool byRows) {
  if (!byRows) return sumInside<false>(image, kernel, taps, dst, size);
  fillImage(size, 0.f, dst);
  for (s64 i = 0; i < taps.height; ++i)
    sumInside<true>(image.from(0, i), kernel.from(0, taps.height - 1 - i), {taps.width, 1}, dst, size);
}

}  // namespace zep::ZEP_VARIANT
