// The spectrum of any number of real points. An odd number is transformed as it is, an even one as half as
// many complex points. The ways to do it:
//
// - dft_short.h: a formula for each of 3 to 15 points;
// - fft.h: powers of two;
// - dft_at_once.h: many even numbers up to 360, without passes;
// - dft_plan.h: passes, where no prime factor is large;
// - dft_primes.h: larger primes directly, and all that is left by a convolution.
//
// The sizes that callers are told decide which way a length goes, see dft_sizes.h.
#pragma once

#include "core/floating_point.h"
#include "primitives/records.h"
#include "transforms/dft_at_once.h"
#include "transforms/dft_primes.h"
#include "transforms/dft_short.h"
#include "transforms/fft.h"

namespace zep::ZEP_VARIANT::dft {

// ---- From the planes to the spectrum X(0) ... X(N / 2) of N real points

// The roots e^(-pi i k / n) for finishEven(): one for the first k of W, times a block that all share. That is
// a fraction of the memory, which the largest lengths need.
template <class T>
void addHalfRoots(Workspace& tables, DftSpec<T>& spec, double scale) {
  const int n = spec.points, lanes = lanesFor<T>(n - 1);
  T* roots = tables.take<T>(2 * lanes + 2 * (n / 2 / lanes + 1), 64);
  spec.halfRoots = offsetOf(spec, roots);
  putTwiddles(roots, lanes, 0, 1, 2 * n);
  for (int k = 1; k <= n / 2; k += lanes)
    putTwiddles(roots, 1, k + lanes > n ? n - lanes : k, 1, 2 * n, scale / 2);
}

// N = 2n, transformed as n complex points C: X(k) and X(n - k) come from C(k) and C(n - k).
template <class T, int W>
[[gnu::flatten]] void finishEven(Planes<T> p, T* dst, s64 n, const T* roots, T scale) {
  using V = Vec<T, W>;
  using C = Complex<V>;
  const C shared = blockAt<W>(roots, 0);
  roots += 2 * W;
  for (s64 i = 1; i <= n / 2; i += W, roots += 2) {
    const s64 k = i + W > n ? n - W : i, m = n - k - W + 1;
    const C z = p.template get<W>(k), y = reverse(p.template get<W>(m)), w = shared * C{roots[0], roots[1]};
    const C even = V(scale / 2) * C{z.re + y.re, z.im - y.im}, odd = C{z.im + y.im, y.re - z.re} * w;
    storePairs(dst + 2 * k, even + odd);
    storePairsBackwards(dst + 2 * m, C{even.re - odd.re, odd.im - even.im});
  }
  const T re = p.re[0], im = p.im[0];
  dst[0] = scale * (re + im), dst[1] = 0, dst[2 * n] = scale * (re - im), dst[2 * n + 1] = 0;
}

template <class T, int W>
void finishOdd(Planes<T> p, T* dst, s64 n, T scale) {
  for (s64 i = 0, end = n / 2 + 1; i < end; i += W) {
    const s64 k = i + W > end ? end - W : i;
    storePairs(dst + 2 * k, Vec<T, W>(scale) * p.template get<W>(k));
  }
  dst[1] = 0;
}

template <class T>
void finish(const DftSpec<T>& spec, Planes<T> p, T* dst) {
  const int n = spec.points;
  const bool isEven = spec.length % 2 == 0;
  withLanes<T>(lanesFor<T>(isEven ? n - 1 : n / 2 + 1), [&]<int W>(Constant<W>) {
    isEven ? finishEven<T, W>(p, dst, n, tableAt(spec, spec.halfRoots), spec.scale)
           : finishOdd<T, W>(p, dst, n, spec.scale);
  });
}

// ---- Whole transforms

constexpr int kOnStack = 128;  // points that need no work buffer

// Where the parts of the points are: apart by a line more than their number, so that they don't share lines
// of the cache
template <class T>
Planes<T> planesIn(const DftSpec<T>& spec, T* memory) {
  const Plan& plan = spec.plan;
  const int beyond = plan.count && plan.passes[0].span < plan.passes[0].lanes ? plan.passes[0].radix : 0;
  return {memory, memory + plan.points + beyond + 64 / sizeof(T)};
}

// Makes the specification of a length that dftSizes() accepts.
template <class T>
[[gnu::noinline]] void prepare(DftSpec<T>& spec, int length, int flag, void* scratch) {
  spec = {};
  Sizes sizes;
  dftSizes<T>(length, sizes, spec.method);
  const bool isEven = length % 2 == 0;
  const int n = isEven ? length / 2 : length;
  const double scale = ScalesOfFlag<double>(flag, length).forward;
  spec.length = length, spec.points = spec.plan.points = n, spec.needsWork = sizes.work != 0;
  spec.scale = T(scale), spec.isScaled = flag == zepDivideForward || flag == zepDivideBoth;
  if (spec.method == Method::passes) {
    spec.plan = planPasses<T>(n, !isEven);
    spec.radix = isEven ? radixAtOnce<T>(length, spec.plan.time) : 0;
    if (spec.radix) spec.method = Method::atOnce;
  }
  // A transform at once has no plan, and little room: its tables take the place.
  Workspace tables(spec.method == Method::atOnce ? static_cast<void*>(&spec.plan) : &spec + 1);
  switch (spec.method) {
    case Method::shortLength:
      return;
    case Method::powerOfTwo: {
      auto* const record = tables.take<FftRecord<T>>(1, 64);
      spec.fft = offsetOf(spec, record);
      return putRecord<T>(record, orderOf(length), flag);
    }
    case Method::atOnce:
      return addTwiddlesAtOnce(tables, spec, scale);
    case Method::passes:
      addPlaces(tables, spec), addTwiddles(tables, spec);
      break;
    case Method::direct:
      addDirectTables(tables, spec);
      break;
    case Method::chirp:
      spec.plan = planConvolution<T>(n, wantedOf(length), sizes);
      addChirpTables(tables, spec, planesIn(spec, up64(static_cast<T*>(scratch))));
  }
  if (isEven) addHalfRoots(tables, spec, scale);
}

// A function of its own: to find it place on the stack costs the shortest transforms a fifth of their time.
template <class T>
[[gnu::noinline]] void transformInPlanes(const DftSpec<T>& spec, const T* src, T* dst, T* work) {
  const bool isEven = spec.length % 2 == 0;
  alignas(64) T stack[4 * kOnStack];
  const Planes<T> p = planesIn(spec, spec.method == Method::chirp || spec.points > kOnStack ? work : stack);
  if (spec.method == Method::chirp) {
    if (!isEven) return transformWithChirp<true>(spec, src, dst, p);
    transformWithChirp<false>(spec, src, dst, p);
  } else if (spec.method == Method::direct) {
    const auto put = [p](int k, T re, T im) { p.re[k] = re, p.im[k] = im; };
    isEven ? transformDirectly<false>(spec, src, put) : transformDirectly<true>(spec, src, put);
  } else {
    isEven ? runPasses<false>(spec, src, p) : runPasses<true>(spec, src, p);
  }
  finish(spec, p, dst);
}

// The points X(0) to X(N / 2); src and dst may be the same.
template <class T>
void transform(const DftSpec<T>& spec, const T* src, T* dst, void* buffer) {
  T* const work = up64(static_cast<T*>(buffer));
  if (spec.method == Method::shortLength)
    return spec.isScaled ? shortDft<true>(spec.length, src, dst, spec.scale)
                         : shortDft<false>(spec.length, src, dst, spec.scale);
  if (spec.method == Method::atOnce) return transformAtOnce(spec, src, dst);
  if (spec.method == Method::powerOfTwo)
    return forward<T>(reinterpret_cast<const FftRecord<T>*>(tableAt(spec, spec.fft)), src, dst, work);
  transformInPlanes(spec, src, dst, work);
}

// ---- What the exports do

template <class T>
inline constexpr int kKind = kSingle<T> ? 15 : 18;

template <class T>
ZepStatus getSize(int len, int flag, int* pSpecSize, int* pSpecBufferSize, int* pBufferSize) {
  if (!pSpecSize || !pSpecBufferSize || !pBufferSize) return zepStsNullPtrErr;
  Sizes sizes{};
  const ZepStatus status = reportedSizes<T>(len, flag, sizes);  // some errors tell sizes, too
  if (sizes.spec)
    *pSpecSize = int(sizes.spec), *pSpecBufferSize = int(sizes.init), *pBufferSize = int(sizes.work);
  return status;
}

// The kind is written last: no transform accepts a specification whose making failed.
template <class T>
ZepStatus init(int len, int flag, u8* pMemSpec, u8* pMemInit) {
  if (!pMemSpec) return zepStsNullPtrErr;
  Sizes sizes{};
  const ZepStatus status = reportedSizes<T>(len, flag, sizes);
  if (status == zepStsSizeErr && !sizes.spec) return status;
  auto& spec = newRecordIn<DftSpec<T>>(pMemSpec);
  spec.kind = 0;
  if (!pMemInit && sizes.init) return zepStsNullPtrErr;
  if (status) return status;
  const DefaultFloatingPoint environment;  // the tables outlast what the caller's thread has set now
  prepare(spec, len, flag, pMemInit);
  spec.kind = kKind<T>, spec.mark = spec.kMark;
  return zepStsNoErr;
}

// Results round as the caller's thread does.
template <class T>
ZepStatus forward(const T* pSrc, T* pDst, const void* pSpec, u8* pBuffer) {
  if (!pSpec) return zepStsNullPtrErr;
  const auto& spec = recordIn<const DftSpec<T>>(pSpec);
  if (spec.kind != kKind<T> || spec.mark != spec.kMark) return zepStsContextMatchErr;
  if (!pSrc || !pDst || (!pBuffer && spec.needsWork)) return zepStsNullPtrErr;
  transform(spec, pSrc, pDst, pBuffer);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT::dft
