// One-dimensional convolution: the sums of products x[k - i] h[i]. x, with n elements, is the longer one of
// the two vectors; the m elements of h are its taps. y takes the n + m - 1 results.
#include "simd/constants.h"
#include "simd/images.h"
#include "simd/ordered_sums.h"
#include "transforms/fft.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- Product by product

// The products of a result, or of several side by side. Variants 3 and 4 take floats from the last tap on.
template <class V, class T>
struct Products {
  static constexpr int kStep = kSingle<T> && (kVariant == 3 || kVariant == 4) ? -1 : 1;
  const T *x, *h;  // of the first product

  static Products of(const T* x, const T* h, s64 m) {
    return kStep > 0 ? Products{x, h} : Products{x - (m - 1), h + (m - 1)};
  }
  ZEP_INLINE V samples(s64 i) const {
    if constexpr (std::is_same_v<V, T>)
      return x[-i * kStep];
    else
      return load<V::kCount>(x - i * kStep);
  }
  ZEP_INLINE V operator()(s64 i) const { return samples(i) * V(h[i * kStep]); }
  ZEP_INLINE V addTo(V sum, s64 i) const { return multiplyAdd(samples(i), V(h[i * kStep]), sum); }
  ZEP_INLINE Products from(s64 i) const { return {hidden(x - i * kStep), h + i * kStep}; }
};

// The variants add in orders of their own: groups of taps, and then what is left of them.
//                                     v0       v1       v2       v3      v4       v5
constexpr SumOrder kGroupsOfFloats[] = {"dcAb+", "dcAb+", "dcAb+", "acbd", "Dbca+", "acegikmoBdfhjlnp+"};
constexpr SumOrder kGroupsOfDoubles = kVariant == 5 ? "acegBdfh+" : "CD++AB++";

// sum + h[i] x[-i] for all taps, for the result at x and, in a vector, those after it
template <class V, class T>
ZEP_INLINE V addProducts(V sum, const T* x, const T* h, s64 m) {
  constexpr SumOrder kGroups = kSingle<T> ? kGroupsOfFloats[kVariant] : kGroupsOfDoubles;
  const auto products = Products<V, T>::of(x, h, m);
  s64 i = 0;
  sum = addGroups<kGroups>(sum, products, i, m);
  if constexpr (kVariant == 5 || (kVariant == 4 && kSingle<T> && sizeof(V) >= 64))
    return addSingly(sum, products, i, m);
  if constexpr (products.kStep < 0) return addSingly(sum, Rounded{products}, i, m);
  constexpr SumOrder kThree = kSingle<T> ? "Abc+" : "A+BC++";
  const auto left = products.from(i);
  if (m - i == 3) return sumInOrder<kThree>(left, sum);
  if (m - i == 2) return sumInOrder<"AB++">(left, sum);
  return i < m ? sum + left(0) : sum;
}

// The results k to end - 1, tap by tap
template <class T>
ZEP_INLINE void convolveSingly(const T* x, s64 n, const T* h, s64 m, T* y, s64 k, s64 end) {
  for (; k < end; ++k) {
    T sum = 0;
    for (s64 i = k < n ? 0 : k - n + 1; i < smallest(m, k + 1); ++i)
      sum = kVariant == 5 ? multiplyAdd(x[k - i], h[i], sum) : sum + x[k - i] * h[i];
    y[k] = sum;
  }
}

// The results k to end - 1, for which some taps meet zeros instead of elements. The others are there already.
template <class T>
static void convolveEnd(const T* x, s64 n, const T* h, s64 m, T* y, s64 k, s64 end) {
  constexpr int N = 16;  // results at a time, and taps
  // Few taps are faster singly. In variant 5 they must not fill a group, which has an order of its own.
  if (m < (kVariant == 5 ? kLanes<T> : N)) return convolveSingly(x, n, h, m, y, k, end);
  // An infinite tap would make NaN of zeros. It shows where all taps are added.
  const bool mayBeInfinite = !__builtin_isfinite(y[m - 1]);
  for (; k < end; k += N) {
    Vec<T, N> sum(0);
    bool isSpoilt = false;
    for (s64 i = k < n ? 0 : (k - n + 1) & -N; i < smallest(m, k + N); i += N) {
      const s64 taps = smallest(N, m - i), first = k - i - (taps - 1), behind = k - i + N;  // of the elements
      const bool isInside = first >= 0 && behind <= n;
      T window[2 * N] = {};
      if (!isInside) {
        for (s64 j = first < 0 ? 0 : first; j < smallest(behind, n); ++j) window[j - first] = x[j];
        if (mayBeInfinite) [[unlikely]]
          for (s64 j = 0; j < taps; ++j) isSpoilt |= !__builtin_isfinite(h[i + j]);
      }
      sum = addProducts(sum, (isInside ? x + first : window) + taps - 1, h + i, taps);
    }
    if (isSpoilt)
      convolveSingly(x, n, h, m, y, k, smallest(k + N, end));
    else
      store(y + k, sum, int(smallest(N, end - k)));
  }
}

template <class T>
static void convolveDirectly(const T* x, s64 n, const T* h, s64 m, T* y) {
  const s64 results = n + m - 1;
  const bool isShort = kVariant == 5 ? n <= kLanes<T>
                       : kVariant < 3 || sizeof(T) == 8
                           ? n < 8 || reinterpret_cast<std::uintptr_t>(y) % sizeof(T)
                           : false;
  if (isShort) return convolveSingly(x, n, h, m, y, 0, results);
  s64 k = m - 1;
  const auto blocks = [&]<int N>(std::integral_constant<int, N>) ZEP_INLINE_LAMBDA {
    for (; n - k > N; k += N) store(y + k, addProducts(Vec<T, N>(0), x + k, h, m));
  };
  blocks(std::integral_constant<int, 8 * kLanes<T>>{});
  blocks(std::integral_constant<int, 16>{});
  blocks(std::integral_constant<int, 8>{});
  blocks(std::integral_constant<int, 4>{});
  for (; k < n; ++k) {
    if constexpr (kSingle<T> && (kVariant == 3 || kVariant == 4)) {
      T sum = 0;
      for (s64 i = m; i-- > 0;) sum += x[k - i] * h[i];
      y[k] = sum;
    } else {
      y[k] = addProducts(T(0), x + k, h, m);
    }
  }
  convolveEnd(x, n, h, m, y, 0, m - 1);
  convolveEnd(x, n, h, m, y, n, results);
}

// ---- By transforms: of the whole, or of blocks that are at least four times as long as the taps. They
// overlap, and what the taps of a neighbour spoil is not saved (overlap-save).

static bool isCut(s64 n, s64 m) { return n >= 3 * m; }

static int orderFor(s64 n, s64 m) {  // of the transforms
  const auto up = [](s64 x) { return x > 1 ? 64 - __builtin_clzll(x - 1) : 0; };
  return isCut(n, m) ? up(2 * m) + 1 : up(n + m - 1);
}

// What callers are told: more than convolveByTransforms() needs.
template <class T>
static ZepStatus bufferSize(int order, s64& size) {
  Sizes s;
  if (const ZepStatus error = fftSizes<T>(order, zepDivideInverse, s)) return error;
  size = up64(s.spec) + up64(s.init) + up64(s.work) + up64(s64(2 * sizeof(T)) << order) + 64;
  return size > INT32_MAX ? zepStsFftOrderErr : zepStsNoErr;
}

template <class T>
static void convolveByTransforms(const T* x, s64 n, const T* h, s64 m, T* y, Workspace buffer) {
  const int order = orderFor(n, m);
  const s64 size = s64{1} << order, results = n + m - 1, step = isCut(n, m) ? size - m + 1 : size;
  const FftRecord<T>* const record = takeRecord<T>(buffer, order, zepDivideInverse);
  const auto take = [&buffer](s64 numbers) { return buffer.take<T>(numbers, 64); };
  T *const taps = take(size + 2), *const spectrum = take(size + 2), *const work = take(size);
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
    multiplySpectra<ComplexSums::rounded>(taps, spectrum, size / 2 + 1);
    inverse(record, spectrum, spectrum, work);
    __builtin_memcpy(y + k, spectrum + before, smallest(step, results - k) * sizeof(T));
  }
}

// ---- The exports

static bool isDirect(s64 n, s64 m, int algorithm) {
  return algorithm == zepBySums || (algorithm == zepFastestWay && (n + m - 1 < 512 || m < 64));
}

template <class T>
static ZepStatus convolve(const T* a, int aLength, const T* b, int bLength, T* y, ZepAlgType algType,
                          void* buffer) {
  if (!a || !b || !y || !buffer) return zepStsNullPtrErr;
  if (aLength <= 0 || bLength <= 0) return zepStsSizeErr;
  const int algorithm = algType & 255;
  if (algorithm > zepByTransforms) return zepStsAlgTypeErr;
  const bool isSwapped = aLength < bLength;
  const s64 n = isSwapped ? bLength : aLength, m = isSwapped ? aLength : bLength;
  if (n + m - 1 > INT32_MAX) return zepStsSizeErr;
  const T *const x = isSwapped ? b : a, *const h = isSwapped ? a : b;
  if (isDirect(n, m, algorithm)) {
    convolveDirectly(x, n, h, m, y);
    return zepStsNoErr;
  }
  s64 size;
  if (const ZepStatus error = bufferSize<T>(orderFor(n, m), size)) return error;
  convolveByTransforms(x, n, h, m, y, Workspace(buffer));
  return zepStsNoErr;
}

ZepStatus zepsConvolveGetBufferSize(int src1Len, int src2Len, ZepDataType dataType, ZepAlgType algType,
                                    int* pBufferSize) {
  if (!pBufferSize) return zepStsNullPtrErr;
  if (src1Len <= 0 || src2Len <= 0) return zepStsSizeErr;
  const int algorithm = algType & 255;
  if (algorithm > zepByTransforms) return zepStsAlgTypeErr;
  *pBufferSize = 0;
  if (dataType != zepType32f && dataType != zepType64f) return zepStsDataTypeErr;
  const s64 n = src1Len < src2Len ? src2Len : src1Len, m = smallest(src1Len, src2Len);
  if (n + m - 1 > INT32_MAX) return zepStsSizeErr;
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
