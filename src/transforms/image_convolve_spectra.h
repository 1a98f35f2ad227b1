// Convolution of images by transforms: the rows as real signals, then the columns of their spectra.
#pragma once

#include "image/transpose.h"
#include "transforms/fft.h"

namespace zep::ZEP_VARIANT {

// What callers are told of transforms of planes: a contract of its own, more than is needed here
inline ZepStatus planeSizes(int orderX, int orderY, int flag, Sizes& sizes) {
  Sizes x{}, y{};
  if (const ZepStatus error = fftSizes<float>(orderX, flag, x)) return error;
  if (orderY != orderX)
    if (const ZepStatus error = fftSizes<float>(orderY, flag, y)) return error;
  const Sizes c = complexFftSizes<float>(orderY);
  const s64 nx = s64{1} << orderX, ny = s64{1} << orderY, workY = orderY == orderX ? x.work : y.work;
  const s64 init = up64(x.init) + up64(y.init) + up64(c.init);
  s64 work = 0;
  for (const s64 bytes : {16 * nx + x.work, 64 * ny + c.work, 16 * ny + workY})
    if (work < bytes) work = bytes;
  sizes = {up64(x.spec) + up64(y.spec) + up64(c.spec) + 192, init ? init + 64 : 0, up64(work) + 64};
  return zepStsNoErr;
}

using Pair = u64;  // a complex number that is moved

inline Image<Pair> pairs(float* first, s64 width) {
  return {reinterpret_cast<Pair*>(first), width * s64(sizeof(Pair))};
}

inline constexpr s64 kColumnsAtOnce = 4;

// Moves the columns of src, some at a time, to the rows of `room`, where f(c, column) changes them. `count`
// of their pairs, from `first` on, go to the same columns of dst.
template <class F>
void replaceColumns(Image<const Pair> src, Size size, Image<Pair> room, Image<Pair> dst, s64 first, s64 count,
                    F f) {
  for (s64 c = 0; c < size.width; c += kColumnsAtOnce) {
    const s64 n = smallest(kColumnsAtOnce, size.width - c);
    transposeImage({n, size.height}, src.from(c, 0), room);
    for (s64 i = 0; i < n; ++i) f(c + i, reinterpret_cast<float*>(room.row(i)));
    transposeImage({count, n}, Image<const Pair>(room).from(first, 0), dst.from(c, 0));
  }
}

// Convolves, in circles, planes of 2^orderX x 2^orderY floats with one kernel.
class PlaneConvolution {
 public:
  PlaneConvolution(int orderX, int orderY, Workspace buffer)
      : rows(s64{1} << orderY),
        columns((s64{1} << orderX) / 2 + 1),
        alongRows(takeRecord<float>(buffer, orderX, zepDivideInverse)),
        alongRealColumns(orderY == orderX ? alongRows : takeRecord<float>(buffer, orderY, zepDivideInverse)),
        alongColumns(takeRecord<float>(buffer, orderY + 1, zepDivideNothing)) {
    const auto take = [&buffer](s64 floats) { return buffer.take<float>(floats, 64); };
    kernel = take(2 * columns * rows), plane = take(2 * columns * rows);
    block = take(2 * kColumnsAtOnce * rows), work = take(2 * (rows > columns ? rows : columns));
  }

  void setKernel(Image<const float> image, Size size) {
    transformRows(image, size);
    transposeImage({columns, size.height}, Image<const Pair>(pairs(plane, columns)), pairs(kernel, rows));
    for (s64 c = 0; c < columns; ++c) transformColumn(c, kernel + 2 * c * rows, size.height);
  }

  // The part of the result that begins at (x, y) goes to dst.
  void convolve(Image<const float> image, Size size, s64 x, s64 y, Image<float> dst, Size part) {
    transformRows(image, size);
    const Image<Pair> spectra = pairs(plane, columns);
    replaceColumns(spectra, {columns, size.height}, pairs(block, rows), spectra.from(0, y), y, part.height,
                   [&](s64 c, float* column) {
                     transformColumn(c, column, size.height);
                     multiplySpectra(kernel + 2 * c * rows, column, isReal(c) ? rows / 2 + 1 : rows);
                     restoreColumn(c, column);
                   });
    for (s64 r = y; r < y + part.height; ++r) {
      inverse(alongRows, row(r), row(r), work);
      __builtin_memcpy(dst.row(r - y), row(r) + x, part.width * sizeof(float));
    }
  }

 private:
  float* row(s64 r) const { return plane + 2 * r * columns; }

  void transformRows(Image<const float> image, Size size) {
    const s64 width = 2 * (columns - 1);
    for (s64 r = 0; r < size.height; ++r) {
      __builtin_memcpy(row(r), image.row(r), size.width * sizeof(float));
      __builtin_memset(row(r) + size.width, 0, (width - size.width) * sizeof(float));
      forward(alongRows, row(r), row(r), work);
    }
  }

  // X(0) and X(width / 2) of all rows are real, and so their columns are transformed. What is left in the
  // places of the imaginary parts, the way back along the rows does not read.
  bool isReal(s64 c) const { return c == 0 || c == columns - 1; }

  // From point `height` on, it becomes zero first.
  void transformColumn(s64 c, float* column, s64 height) const {
    __builtin_memset(column + 2 * height, 0, 2 * (rows - height) * sizeof(float));
    if (!isReal(c)) return transformPoints<false>(alongColumns, column, column, work, 1.f);
    for (s64 r = 0; r < rows; ++r) column[r] = column[2 * r];
    forward(alongRealColumns, column, column, work);
  }
  void restoreColumn(s64 c, float* column) const {
    if (!isReal(c)) return transformPoints<true>(alongColumns, column, column, work, 1 / float(rows));
    inverse(alongRealColumns, column, column, work);
    for (s64 r = rows; r-- > 0;) column[2 * r] = column[r];
  }

  const s64 rows, columns;  // of the spectra: X(0) to X(width / 2) of each row
  const FftRecord<float>*const alongRows, *const alongRealColumns, *const alongColumns;
  float *kernel, *plane, *block, *work;
};

}  // namespace zep::ZEP_VARIANT
