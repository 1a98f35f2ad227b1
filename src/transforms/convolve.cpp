// One-dimensional convolution: every sum of products x[k - i] h[i] of two vectors.
#include "transforms/direct.h"
#include "transforms/fft.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

static constexpr s64 kMostBytes = 0x7FFFFFFF, kMostResults = 0x7FFFFFFF;

static bool isDirect(s64 n, s64 m, int algorithm) {
  return algorithm == 1 || (algorithm == 0 && (n + m - 1 < 512 || m < 64));
}

// ---- By transforms, of the whole or of blocks that are at least four times as long as the shorter vector

static bool isCut(s64 n, s64 m) { return n >= 3 * m; }

static int orderFor(s64 n, s64 m) {
  const auto up = [](s64 x) { return x > 1 ? 64 - __builtin_clzll(x - 1) : 0; };
  return isCut(n, m) ? up(2 * m) + 1 : up(n + m - 1);
}

template <class T>
static ZepStatus bufferSize(int order, s64& size) {
  Sizes s;
  if (const ZepStatus error = fftSizes<T>(order, 2, s)) return error;
  size = up64(s.spec) + up64(s.init) + up64(s.work) + up64(s64(2 * sizeof(T)) << order) + 64;
  return size > kMostBytes ? zepStsFftOrderErr : zepStsNoErr;
}

template <class T>
static void convolveByTransforms(const T* x, s64 n, const T* h, s64 m, T* y, void* buffer) {
  const int order = orderFor(n, m);
  const s64 size = s64{1} << order, results = n + m - 1, step = isCut(n, m) ? size - m + 1 : size;
  auto* const record = static_cast<FftRecord<T>*>(up64(buffer));
  putRecord(record, order, 2, 0, 64);
  const s64 tableSize = order > 10 ? tableLength<T>(order - 1, record->madeFrom) : 0;
  T* const taps = up64(reinterpret_cast<T*>(record + 1) + tableSize);
  T *const spectrum = up64(taps + size + 2), *const work = up64(spectrum + size + 2);
  const auto transform = [&](const T* from, s64 count, T* to) {
    if (count < size) {
      __builtin_memcpy(to, from, count * sizeof(T));
      __builtin_memset(to + count, 0, (size - count) * sizeof(T));
      from = to;
    }
    forward(record, from, to, work);
  };
  transform(h, m, taps);
  for (s64 k = 0; k < results; k += step) {
    const s64 before = k ? m - 1 : 0;  // samples that the block repeats, and results that it spoils
    transform(x + k - before, smallest(step + before, n - k + before), spectrum);
    multiplySpectra(taps, spectrum, size / 2 + 1);
    inverse(record, spectrum, spectrum, work);
    __builtin_memcpy(y + k, spectrum + before, smallest(step, results - k) * sizeof(T));
  }
}

// ---- The exports

template <class T>
static ZepStatus convolve(const T* a, int aLength, const T* b, int bLength, T* y, ZepAlgType algType,
                          void* buffer) {
  if (!a || !b || !y || !buffer) return zepStsNullPtrErr;
  if (aLength <= 0 || bLength <= 0) return zepStsSizeErr;
  const int algorithm = algType & 255;
  if (algorithm > 2) return zepStsAlgTypeErr;
  const bool isSwapped = aLength < bLength;
  const s64 n = isSwapped ? bLength : aLength, m = isSwapped ? aLength : bLength;
  if (n + m - 1 > kMostResults) return zepStsSizeErr;
  const T *const x = isSwapped ? b : a, *const h = isSwapped ? a : b;
  if (isDirect(n, m, algorithm)) {
    convolveDirectly(x, n, h, m, y);
    return zepStsNoErr;
  }
  s64 size;
  if (const ZepStatus error = bufferSize<T>(orderFor(n, m), size)) return error;
  convolveByTransforms(x, n, h, m, y, buffer);
  return zepStsNoErr;
}

ZepStatus zepsConvolveGetBufferSize(int src1Len, int src2Len, ZepDataType dataType, ZepAlgType algType,
                                    int* pBufferSize) {
  if (!pBufferSize) return zepStsNullPtrErr;
  if (src1Len <= 0 || src2Len <= 0) return zepStsSizeErr;
  const int algorithm = algType & 255;
  if (algorithm > 2) return zepStsAlgTypeErr;
  *pBufferSize = 0;
  if (dataType != zepType32f && dataType != zepType64f) return zepStsDataTypeErr;
  const s64 n = src1Len < src2Len ? src2Len : src1Len, m = smallest(src1Len, src2Len);
  if (n + m - 1 > kMostResults) return zepStsSizeErr;
  s64 size = 64;
  if (!isDirect(n, m, algorithm)) {
    const auto sizeOf = dataType == zepType32f ? bufferSize<float> : bufferSize<double>;
    if (const ZepStatus error = sizeOf(orderFor(n, m), size)) return error;
  }
  *pBufferSize = int(size);
  return zepStsNoErr;
}

ZepStatus zepsConvolve_32f(const float* pSrc1, int src1Len, const float* pSrc2, int src2Len, float* pDst,
                           ZepAlgType algType, u8* pBuffer) {
  return convolve(pSrc1, src1Len, pSrc2, src2Len, pDst, algType, pBuffer);
}

ZepStatus zepsConvolve_64f(const double* pSrc1, int src1Len, const double* pSrc2, int src2Len, double* pDst,
                           ZepAlgType algType, u8* pBuffer) {
  return convolve(pSrc1, src1Len, pSrc2, src2Len, pDst, algType, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
