// Transforms of any number of complex points, with a specification in the caller's memory. No export reaches
// them. They are made to be short, as their tables must be, too: callers are told of less memory than the
// passes for real samples take.
//
// - Powers of two above 16 are complex_fft.h.
// - Numbers without a large factor go through passes, one for each factor, and all of these share one table.
// - All others become a convolution, which takes two transforms of a length that has passes.
#pragma once

#include "core/floating_point.h"
#include "unexported/transforms/complex_fft.h"
#include "unexported/transforms/layouts.h"

namespace zep::ZEP_VARIANT::dft {

template <class T>
ZepStatus addComplexTableSizes(s64 length, Sizes& s, Method& method) {
  method = length > 16 && isPowerOfTwo(length) ? Method::powerOfTwo : Method::passes;
  if (length <= 16) return zepStsNoErr;
  if (method == Method::powerOfTwo) {
    if (!kComplexFft<T>.makes(orderOf(length))) return zepStsFftOrderErr;
    s = s + complexRecordSizes<T>(orderOf(length));
    return zepStsNoErr;
  }
  if (length > kLongest<T>) return zepStsSizeErr;
  s.init = up64(kPair<T> * length);
  return addPointSizes<T>(length, false, s, method);
}

template <class T>
ZepStatus complexDftSizes(s64 length, Sizes& sizes, Method& method) {
  sizes = kRecordSize<T>;
  return finishSizes<T>(addComplexTableSizes<T>(length, sizes, method), sizes);
}

// ---- The specification

template <class T>
struct alignas(64) ComplexDft {
  int kind, length;
  Method method;
  bool needsWork;
  ScalesOfFlag<T> scales;
  int passes = 0;
  u8 radices[20] = {};
  int convolution = 0;  // its length

  // What follows: of a power of two, its own record; else e^(2 pi i k / length) for all k; of a convolution
  // the chirp, then the filter, then the specification of its transforms.
  T* tables() const { return reinterpret_cast<T*>(const_cast<ComplexDft*>(this) + 1); }
  T* filter() const { return up64(tables() + 2 * s64{length}); }
  ComplexDft* inner() const { return reinterpret_cast<ComplexDft*>(filter() + 2 * s64{convolution}); }
  FftRecord<T>* fft() const { return reinterpret_cast<FftRecord<T>*>(tables()); }
};

// The radix of the next pass where `left` is the product of all that are to come
inline int nextRadix(int left) {
  for (const int radix : {8, 4, 2})
    if (left % radix == 0) return radix;
  int radix = 3;
  while (radix < left && left % radix) radix += 2;
  return radix < left ? radix : left;
}

template <class T>
void putPasses(ComplexDft<T>& spec) {
  const int n = spec.length;
  int left = n;
  do {
    const int radix = nextRadix(left);
    spec.radices[spec.passes++] = u8(radix), left /= radix;
  } while (left > 1);
  T* const roots = spec.tables();
  for (s64 k = 0; k < n; ++k) {
    const Complex<double> root = onCircle(k, n);
    roots[2 * k] = T(root.re), roots[2 * k + 1] = T(root.im);
  }
}

// ---- Passes

// Before a pass, src holds `strands` transforms that are still to be done, point by point in turn. Each of
// them becomes `radix` shorter ones, in another order: after the last pass all points are where they belong.
// The inverse differs in the order of a butterfly's results, and in the sign of the roots' imaginary parts.
template <bool kInverse, class T, class R>
void runPass(R radix, const ComplexDft<T>& spec, const T* src, T* dst, s64 strands, T scale) {
  constexpr int W = kNarrow<T>;
  const int r = radix.n;
  const s64 columns = spec.length / (strands * r);
  const bool isLast = columns == 1;  // which has no twiddles
  const T* const roots = spec.tables();
  for (s64 c = 0; c < columns; ++c, src += 2 * strands, dst += 2 * strands * r) {
    const auto transform = [&]<class V>(s64 strand, V) {
      radix.template transform<V>(
          [&](int j) { return pointsAt<V>(src + 2 * (strand + j * columns * strands)); },
          [&](int k, Complex<V> z) {
            const s64 place = kInverse && k ? r - k : k;
            const T* const root = roots + 2 * c * place * strands;
            putPoints(dst + 2 * (strand + place * strands),
                      isLast ? V(scale) * z : z * Complex<V>{V(root[0]), V(kInverse ? root[1] : -root[1])});
          });
    };
    if (strands < W)
      for (s64 i = 0; i < strands; ++i) transform(i, T());
    else
      for (s64 i = 0; i < strands; i += W) transform(smallest(i, strands - W), Vec<T, W>());
  }
}

// Calls f(the radix as a type of its own).
template <class T, class F>
void withRadix(const ComplexDft<T>& spec, int radix, F f) {
  const auto is = [&]<int K>(Constant<K>) { return radix == K && (f(Radix<K>{}), true); };
  const auto isAny = [&]<int... K>(std::integer_sequence<int, K...>) { return (is(Constant<K>{}) || ...); };
  if (isAny(LaterRadices<T>{})) return;
  T roots[2 * AnyRadix<T>::kMost];
  for (int k = 0; k < radix; ++k)
    __builtin_memcpy(roots + 2 * k, spec.tables() + s64{2} * k * (spec.length / radix), 2 * sizeof(T));
  f(AnyRadix<T>{radix, roots});
}

// From src to dst and back to `room`, so that the last pass ends in dst
template <bool kInverse, class T>
void runPasses(const ComplexDft<T>& spec, const T* src, T* dst, T* room, T scale) {
  const bool beginsInDst = spec.passes % 2;
  if (src == dst && beginsInDst && spec.passes > 1) {
    __builtin_memcpy(room, src, 2 * sizeof(T) * spec.length);
    src = room;
  }
  s64 strands = 1;
  for (int i = 0; i < spec.passes; ++i) {
    T* const to = i % 2 != beginsInDst ? dst : room;
    withRadix(spec, spec.radices[i],
              [&](auto radix) { runPass<kInverse>(radix, spec, src, to, strands, scale); });
    strands *= spec.radices[i], src = to;
  }
}

// ---- Whole transforms

template <bool kInverse, class T>
void transformComplex(const ComplexDft<T>& spec, const T* src, T* dst, T* work, T scale);

// With the chirp c(k) = e^(-pi i k^2 / n), the spectrum is c times the convolution of c x with the conjugate
// of c. The inverse has the same points in the opposite order.
template <bool kInverse, class T>
void transformByConvolution(const ComplexDft<T>& spec, const T* src, T* dst, T* work, T scale) {
  const s64 n = spec.length, length = spec.convolution;
  T* const room = up64(work + 2 * length);
  __builtin_memcpy(work, src, 2 * n * sizeof(T));
  __builtin_memset(work + 2 * n, 0, 2 * (length - n) * sizeof(T));
  multiplySpectra(spec.tables(), work, n);
  transformComplex<false>(*spec.inner(), work, work, room, T(1));
  multiplySpectra(spec.filter(), work, length);
  transformComplex<true>(*spec.inner(), work, work, room, T(1));
  multiplySpectra(spec.tables(), work, n);
  for (s64 k = 0; k < n; ++k)
    putPoints(dst + 2 * (kInverse && k ? n - k : k), scale * Complex<T>{work[2 * k], work[2 * k + 1]});
}

template <bool kInverse, class T>
void transformComplex(const ComplexDft<T>& spec, const T* src, T* dst, T* work, T scale) {
  T few[2 * 16];  // so many points need no buffer
  if (spec.method == Method::powerOfTwo)
    transformPoints<kInverse>(spec.fft(), src, dst, work, scale);
  else if (spec.method == Method::chirp)
    transformByConvolution<kInverse>(spec, src, dst, work, scale);
  else
    runPasses<kInverse>(spec, src, dst, spec.length <= 16 ? few : work, scale);
}

// Makes the specification of a length that complexDftSizes() accepts.
template <class T>
void prepareComplex(ComplexDft<T>& spec, int length, int flag, void* scratch) {
  Sizes sizes;
  Method method;
  complexDftSizes<T>(length, sizes, method);
  spec = {0, length, method, sizes.work != 0, ScalesOfFlag<T>(flag, length)};
  if (method == Method::powerOfTwo) return putComplexRecord(spec.fft(), orderOf(length), flag);
  if (method != Method::chirp) return putPasses(spec);

  const s64 n = length, padded = spec.convolution = int(paddedLength(n));
  T *const chirp = spec.tables(), *const filter = spec.filter();
  for (s64 i = 0; i < 2 * padded; ++i) filter[i] = 0;
  for (s64 k = 0; k < n; ++k) {
    const Complex<double> z = onCircle(k * k % (2 * n), 2 * n);
    putPoints(chirp + 2 * k, Complex<T>{T(z.re), T(-z.im)});
    for (const s64 i : {k, (padded - k) % padded})
      putPoints(filter + 2 * i, Complex<T>{T(z.re / double(padded)), T(z.im / double(padded))});
  }
  prepareComplex(*spec.inner(), int(padded), 8, scratch);
  transformComplex<false>(*spec.inner(), filter, filter, up64(static_cast<T*>(scratch)), T(1));
}

// ---- What callers call

template <class T>
inline constexpr int kComplexDft = kSingle<T> ? 13 : 16;  // the kind of the specification

template <class T>
ZepStatus getComplexDftSize(int len, int flag, int* pSpecSize, int* pInitSize, int* pWorkSize) {
  if (!pSpecSize || !pInitSize || !pWorkSize) return zepStsNullPtrErr;
  if (len < 1) return zepStsSizeErr;
  Sizes sizes = withSlack(kRecordSize<T>);
  Method method;
  const ZepStatus status = isFftFlag(flag) ? complexDftSizes<T>(len, sizes, method) : zepStsFftFlagErr;
  *pSpecSize = int(sizes.spec), *pInitSize = int(sizes.init), *pWorkSize = int(sizes.work);
  return status;
}

// The kind is written last: no transform accepts a specification whose making failed.
template <class T>
ZepStatus initComplexDft(int len, int flag, u8* pMemSpec, u8* pMemInit) {
  if (!pMemSpec) return zepStsNullPtrErr;
  if (len < 1) return zepStsSizeErr;
  auto& spec = *reinterpret_cast<ComplexDft<T>*>(up64(pMemSpec));
  spec.kind = 0;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  Sizes sizes;
  Method method;
  const ZepStatus status = complexDftSizes<T>(len, sizes, method);
  if (!pMemInit && sizes.init) return zepStsNullPtrErr;
  if (status) return status;
  const DefaultFloatingPoint environment;  // the tables outlast what the caller's thread has set now
  prepareComplex(spec, len, flag, pMemInit);
  spec.kind = kComplexDft<T>;
  return zepStsNoErr;
}

// pSrc and pDst may be the same.
template <bool kInverse, class T>
ZepStatus complexDft(const T* pSrc, T* pDst, const u8* pSpec, u8* pBuffer) {
  if (!pSpec) return zepStsNullPtrErr;
  const auto& spec = *reinterpret_cast<const ComplexDft<T>*>(up64(pSpec));
  if (spec.kind != kComplexDft<T>) return zepStsContextMatchErr;
  if (!pSrc || !pDst || (!pBuffer && spec.needsWork)) return zepStsNullPtrErr;
  transformComplex<kInverse>(spec, pSrc, pDst, up64(reinterpret_cast<T*>(pBuffer)),
                             kInverse ? spec.scales.inverse : spec.scales.forward);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT::dft
