// Rows become columns. Pixels are integers of their width: bits that are moved.
#pragma once

#include "primitives/memory.h"

namespace zep::ZEP_VARIANT {

// The pixels of a 16-byte block: a tile has as many rows and columns.
template <class T>
inline constexpr int kTileSide = 16 / sizeof(T);

// Perfect shuffles of all rows: after as many as halve a tile down to single pixels, rows are columns.
template <class T, int N>
ZEP_INLINE void shuffleTiles(Vec<T, N> (&rows)[kTileSide<T>]) {
  constexpr int kSide = kTileSide<T>;
  Vec<T, N> next[kSide];
#pragma GCC unroll 4
  for (int left = kSide; left > 1; left /= 2) {
#pragma GCC unroll 8
    for (int i = 0; i < kSide / 2; ++i) {
      next[2 * i] = zipLowerOfBlocks(rows[i], rows[i + kSide / 2]);
      next[2 * i + 1] = zipUpperOfBlocks(rows[i], rows[i + kSide / 2]);
    }
#pragma GCC unroll 16
    for (int i = 0; i < kSide; ++i) rows[i] = next[i];
  }
}

// N pixels of a column of tiles: a 16-byte block from each of them, at the same place.
template <int N, class T>
ZEP_INLINE Vec<T, N> loadBlocks(Image<const T> src) {
  if constexpr (N == kTileSide<T>)
    return load<N>(src.first);
  else
    return join(loadBlocks<N / 2>(src), loadBlocks<N / 2>(src.from(0, N / 2)));
}

// Transposes the tiles that stand one below the other in N rows: they come to stand side by side, so whole
// vectors are written. All of src is read before.
template <int N, class T>
ZEP_INLINE void transposeTiles(Image<const T> src, Image<T> dst) {
  constexpr int kSide = kTileSide<T>;
  asm(""
      : "+r"(src.step));  // otherwise the addresses of all rows are kept, which takes more than the registers
  Vec<T, N> rows[kSide];
#pragma GCC unroll 16
  for (int i = 0; i < kSide; ++i) rows[i] = loadBlocks<N>(src.from(0, i));
  shuffleTiles(rows);
#pragma GCC unroll 16
  for (int i = 0; i < kSide; ++i) store(dst.row(i), rows[i]);
}

// A block whose rows are cache lines.
enum class Source { near, far };  // whether it is worth the while to fetch the next block ahead
template <class T>
void transposeLines(Image<const T> src, Image<T> dst, Source where) {
  constexpr int kSide = 64 / sizeof(T);
  alignas(64) T gathered[kSide][kSide];
  if (where == Source::far)
    for (int y = 0; y < kSide; ++y) __builtin_prefetch(src.row(y) + kSide);
  // Lines are read and written piece by piece, and first-level caches hold about eight that lie a page apart.
  if (sizeof(T) == 1 || src.step % 2048 == 0) {
    for (int y = 0; y < kSide; ++y) store(gathered[y], load<kSide>(src.row(y)));
    src = {gathered[0], 64};
  }
  const auto transposeTo = [=](Image<T> to) {
    for (int x = 0; x < kSide; x += kTileSide<T>)
#pragma GCC unroll 4
      for (int y = 0; y < kSide; y += kLanes<T>) transposeTiles<kLanes<T>>(src.from(x, y), to.from(y, x));
  };
  if (dst.step % (kSide > 16 ? 1024 : 2048) != 0) return transposeTo(dst);
  alignas(64) T lines[kSide][kSide];  // to be written at once
  transposeTo({lines[0], 64});
  for (int y = 0; y < kSide; ++y) store(dst.row(y), load<kSide>(lines[y]));
}

// In blocks of kSide pixels. Where the size is no multiple of it, the last ones overlap others.
template <int kSide, class T, class F>
void transposeBlocks(Size size, Image<const T> src, Image<T> dst, F transpose) {
  // Halves of a large image, and halves of these, until few enough memory pages are in use at a time.
  const bool isWide = size.width > size.height;
  if (const std::ptrdiff_t longer = isWide ? size.width : size.height; longer > 512 / int(sizeof(T))) {
    const std::ptrdiff_t half = longer / 2 / kSide * kSide;
    const Size first = isWide ? Size{half, size.height} : Size{size.width, half};
    const Size rest = isWide ? Size{longer - half, size.height} : Size{size.width, longer - half};
    transposeBlocks<kSide>(first, src, dst, transpose);
    if (isWide)
      transposeBlocks<kSide>(rest, src.from(half, 0), dst.from(0, half), transpose);
    else
      transposeBlocks<kSide>(rest, src.from(0, half), dst.from(half, 0), transpose);
    return;
  }
  const auto place = [](std::ptrdiff_t i, std::ptrdiff_t n) { return i + kSide <= n ? i : n - kSide; };
  for (std::ptrdiff_t y = 0; y < size.height; y += kSide)
    for (std::ptrdiff_t x = 0; x < size.width; x += kSide) {
      const std::ptrdiff_t column = place(x, size.width), row = place(y, size.height);
      transpose(src.from(column, row), dst.from(row, column));
    }
}

// What the loops over blocks take. Lambdas, which they can inline.
inline constexpr auto kCopyPixel = []<class T>(Image<const T> src, Image<T> dst) {
  __builtin_memcpy(dst.first, src.first, sizeof(T));
};
inline constexpr auto kTransposeTile = []<class T>(Image<const T> src, Image<T> dst) {
  transposeTiles<kTileSide<T>>(src, dst);
};

// dst(x, y) = src(y, x). The size is that of src.
template <class T>
void transposeImage(Size size, Image<const T> src, Image<T> dst) {
  constexpr int kTile = kTileSide<T>, kLine = 64 / sizeof(T);
  const std::ptrdiff_t shorter = smallest(size.width, size.height);
  if (shorter < kTile) return transposeBlocks<1>(size, src, dst, kCopyPixel);
  if (shorter < kLine) return transposeBlocks<kTile>(size, src, dst, kTransposeTile);

  const Source where = sizeof(T) * size.width * size.height < 1 << 20 ? Source::near : Source::far;
  const Size inLines = {size.width / kLine * kLine, size.height / kLine * kLine};
  transposeBlocks<kLine>(inLines, src, dst, [=](auto from, auto to) { transposeLines(from, to, where); });

  // What is left on the right and below; at least a tile wide, so it may overlap the others.
  const std::ptrdiff_t right = smallest(inLines.width, size.width - kTile);
  const std::ptrdiff_t below = smallest(inLines.height, size.height - kTile);
  if (inLines.width < size.width)
    transposeBlocks<kTile>({size.width - right, size.height}, src.from(right, 0), dst.from(0, right),
                           kTransposeTile);
  if (inLines.height < size.height)
    transposeBlocks<kTile>({inLines.width, size.height - below}, src.from(0, below), dst.from(below, 0),
                           kTransposeTile);
}

// Exchanges image(x, y) and image(y, x) for x <= y, y from `first` on, in blocks of kSide pixels. Returns the
// first row that no whole block reaches.
template <int kSide, class T, class F>
std::ptrdiff_t exchangeBlocks(std::ptrdiff_t first, std::ptrdiff_t side, Image<T> image, F transpose) {
  std::ptrdiff_t y = first;
  for (; y + kSide <= side; y += kSide)
    for (std::ptrdiff_t x = 0; x <= y; x += kSide) {
      alignas(64) T pixels[kSide][kSide];
      const Image<T> block{pixels[0], sizeof(pixels[0])}, lower = image.from(x, y), upper = image.from(y, x);
      transpose(Image<const T>(lower), block);
      transpose(Image<const T>(upper), lower);
      for (int i = 0; i < kSide; ++i) __builtin_memcpy(upper.row(i), block.row(i), sizeof(pixels[0]));
    }
  return y;
}

// Exchanges image(x, y) and image(y, x) of a square image.
template <class T>
void transposeSquare(std::ptrdiff_t side, Image<T> image) {
  constexpr int kTile = kTileSide<T>, kLine = 64 / sizeof(T);
  std::ptrdiff_t y = exchangeBlocks<kLine>(
      0, side, image, [](auto from, auto to) { transposeLines(from, to, Source::near); });
  y = exchangeBlocks<kTile>(y, side, image, kTransposeTile);
  exchangeBlocks<1>(y, side, image, kCopyPixel);
}

}  // namespace zep::ZEP_VARIANT
