// Convolution of images by transforms: the rows as real signals, then the columns of their spectra.
#pragma once

#include "filters/filter.h"
#include "image/transpose.h"
#include "transforms/fft.h"

namespace zep::ZEP_VARIANT {

// Convolves, in circles, planes of 2^orderX x 2^orderY floats with one kernel.
class PlaneConvolution {
 public:
  PlaneConvolution(int orderX, int orderY, Workspace buffer)
      : rows(s64{1} << orderY), columns((s64{1} << orderX) / 2 + 1) {
    const auto take = [&buffer](s64 floats) { return buffer.take<float>(floats, 64); };
    const auto takeRecord = [&](int order, int flag) {
      const s64 table = order > 10 ? tableLength<float>(order - 1, kFewFactors) : 0;
      auto* const record =
          reinterpret_cast<FftRecord<float>*>(take(sizeof(FftRecord<float>) / sizeof(float) + table));
      putRecord(record, order, flag, 0, kFewFactors);
      return record;
    };
    alongRows = takeRecord(orderX, 2), alongColumns = takeRecord(orderY + 1, 8);
    kernel = take(2 * columns * rows), plane = take(2 * columns * rows);
    block = take(2 * kBlock * rows), work = take(2 * (rows > columns ? rows : columns));
  }

  void setKernel(Image<const float> image, Size size) {
    transformRows(image, size);
    takeColumns(0, columns, size.height, kernel);
    for (s64 c = 0; c < columns; ++c) transformColumn<false>(kernel + 2 * c * rows);
  }

  // The part of the result that begins at (x, y) goes to dst.
  void convolve(Image<const float> image, Size size, s64 x, s64 y, Image<float> dst, Size part) {
    transformRows(image, size);
    for (s64 c = 0; c < columns; c += kBlock) {
      const s64 n = smallest(kBlock, columns - c);
      takeColumns(c, n, size.height, block);
      for (s64 i = 0; i < n; ++i) {
        float* const column = block + 2 * i * rows;
        transformColumn<false>(column);
        multiplySpectra(kernel + 2 * (c + i) * rows, column, rows);
        transformColumn<true>(column);
      }
      transposeImage({part.height, n}, Image<const Pair>(pairs(block, rows)).from(y, 0),
                     pairs(plane, columns).from(c, y));
    }
    for (s64 r = y; r < y + part.height; ++r) {
      inverse(alongRows, row(r), row(r), work);
      __builtin_memcpy(dst.row(r - y), row(r) + x, part.width * sizeof(float));
    }
  }

 private:
  static constexpr int kBlock = 4;

  using Pair = u64;  // a complex number that is moved

  float* row(s64 r) const { return plane + 2 * r * columns; }
  static Image<Pair> pairs(float* first, s64 width) {
    return {reinterpret_cast<Pair*>(first), width * s64(sizeof(Pair))};
  }

  void transformRows(Image<const float> image, Size size) {
    const s64 width = 2 * (columns - 1);
    for (s64 r = 0; r < size.height; ++r) {
      __builtin_memcpy(row(r), image.row(r), size.width * sizeof(float));
      __builtin_memset(row(r) + size.width, 0, (width - size.width) * sizeof(float));
      forward(alongRows, row(r), row(r), work);
    }
  }
  // Columns c to c + n - 1, one after the other; rows from `height` on are zero.
  void takeColumns(s64 c, s64 n, s64 height, float* to) const {
    transposeImage({n, height}, Image<const Pair>(pairs(plane, columns)).from(c, 0), pairs(to, rows));
    for (s64 i = 0; i < n; ++i)
      __builtin_memset(to + 2 * (i * rows + height), 0, 2 * (rows - height) * sizeof(float));
  }
  template <bool kInverse>
  void transformColumn(float* column) const {
    transformPoints<kInverse>(alongColumns, column, column, work, kInverse ? 1 / float(rows) : 1);
  }

  const s64 rows, columns;  // of the spectra: X(0) to X(width / 2) of each row
  const FftRecord<float>*alongRows, *alongColumns;
  float *kernel, *plane, *block, *work;
};

}  // namespace zep::ZEP_VARIANT
