// The real FFT of images of 2^orderX x 2^orderY floats, whose spectra take as many numbers: those of the rows
// are packed as Packing::nyqLast, and the two columns of real numbers that this leaves once more. No export
// reaches it: convolution has room for all points.
#pragma once

#include "transforms/image_convolve_spectra.h"
#include "unexported/transforms/real_fft.h"

namespace zep::ZEP_VARIANT {

// Transforms images of floats by rows and by columns, in their place or into another image. The
// caller asks getImageFftSize() for three sizes, has initImageFft() put this structure and its
// records into the first memory, and hands that to imageFft() with a work buffer. Forward, the
// rows go first; transformColumns() then treats the real columns and the complex ones between them
// separately. The inverse begins with the columns.
struct ImageFft {
  static constexpr int kMark = 26;

  int mark, orderX, orderY;
  FftRecord<float>*alongX, *alongY, *complexAlongY;  // behind it
};

inline ZepStatus getImageFftSize(int orderX, int orderY, int flag, int* pSpecSize, int* pInitSize,
                                 int* pWorkSize) {
  if (!pSpecSize || !pInitSize || !pWorkSize) return zepStsNullPtrErr;
  if (smallest(orderX, orderY) < 0) return zepStsFftOrderErr;
  Sizes sizes;
  if (const ZepStatus error = planeSizes(orderX, orderY, flag, sizes)) return error;
  // The sum is limited, so neither of the two overflows its int below.
  if (!kComplexFft<float>.makes(orderY) || sizes.spec + sizes.work > INT32_MAX) return zepStsFftOrderErr;
  *pSpecSize = int(sizes.spec), *pInitSize = int(sizes.init), *pWorkSize = int(sizes.work);
  return zepStsNoErr;
}

inline ZepStatus initImageFft(int orderX, int orderY, int flag, u8* pMemSpec, u8* pMemInit) {
  if (orderX < 0 || orderX > 30 || orderY < 0 || orderY > 30) return zepStsFftOrderErr;
  if (!pMemSpec) return zepStsNullPtrErr;
  Workspace memory(pMemSpec);
  ImageFft& fft = *memory.take<ImageFft>(1, 64);
  // Cleared first and set last: if a check below fails, imageFft() refuses this memory with
  // zepStsContextMatchErr.
  fft.mark = 0;
  int sizes[3];
  if (const ZepStatus error = getImageFftSize(orderX, orderY, flag, &sizes[0], &sizes[1], &sizes[2]))
    return error;
  if (sizes[1] && !pMemInit) return zepStsNullPtrErr;
  fft.alongX = takeRecord<float>(memory, orderX, flag);
  fft.alongY = orderY == orderX ? fft.alongX : takeRecord<float>(memory, orderY, flag);
  // A record of order m transforms 2^(m - 1) complex points, so columns of 8 take order 4. It
  // divides nothing, as transformColumns() passes the scale of alongY.
  fft.complexAlongY = takeRecord<float>(memory, orderY + 1, zepDivideNothing);
  fft.orderX = orderX, fft.orderY = orderY, fft.mark = ImageFft::kMark;
  return zepStsNoErr;
}

template <bool kInverse>
void transformColumns(const ImageFft& fft, Image<const float> src, Image<float> dst, Workspace buffer) {
  const s64 width = s64{1} << fft.orderX, height = s64{1} << fft.orderY;
  float* const columns = buffer.take<float>(2 * kColumnsAtOnce * height, 64);
  float* const work = buffer.take<float>(0, 64);
  const Image<float> column{columns, sizeof(float)};
  // In rows of 8, columns 0 and 7 hold the real X(0) and X(4); X(1) to X(3) are pairs in columns 1
  // to 6. A width of 1 has column 0 alone.
  forRealsOf(width, [&](s64 x) {
    copyImage<float>({1, height}, src.from(x, 0), column);
    transformPacked<kInverse>(fft.alongY, columns, columns, Packing::nyqLast, work);
    copyImage<float>({1, height}, column, dst.from(x, 0));
  });
  const auto scales = fft.alongY->scales;
  const Image<const Pair> from{reinterpret_cast<const Pair*>(src.first + 1), src.step};
  const Image<Pair> to{reinterpret_cast<Pair*>(dst.first + 1), dst.step};
  const auto transform = [&](s64, float* points) {
    transformPoints<kInverse>(fft.complexAlongY, points, points, work,
                              kInverse ? scales.inverse : scales.forward);
  };
  replaceColumns(from, {(width - 1) / 2, height}, pairs(columns, height), to, 0, height, transform);
}

// pSrc and pDst may be the same.
template <bool kInverse>
ZepStatus imageFft(const float* pSrc, int srcStep, float* pDst, int dstStep, const u8* pSpec, u8* pBuffer) {
  if (!pSpec) return zepStsNullPtrErr;
  // Rounded up as in initImageFft(). The structure points to its records, so copying its bytes
  // elsewhere doesn't move them.
  const ImageFft& fft = *reinterpret_cast<const ImageFft*>(up64(pSpec));
  if (fft.mark != ImageFft::kMark) return zepStsContextMatchErr;
  if (!pSrc || !pDst) return zepStsNullPtrErr;
  if (srcStep < 1 || dstStep < 1) return zepStsStepErr;
  if (!pBuffer) return zepStsNullPtrErr;
  const Image<const float> src{pSrc, srcStep};
  const Image<float> dst{pDst, dstStep};
  const auto transformRows = [&](Image<const float> from) {
    for (s64 y = 0; y < s64{1} << fft.orderY; ++y)
      transformPacked<kInverse>(fft.alongX, from.row(y), dst.row(y), Packing::nyqLast, pBuffer);
  };
  // Columns must be undone first: only then is each row the spectrum of real samples again.
  if constexpr (kInverse) {
    transformColumns<true>(fft, src, dst, Workspace(pBuffer));
    transformRows(dst);
  } else {
    transformRows(src);
    transformColumns<false>(fft, dst, dst, Workspace(pBuffer));
  }
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
