// The spectrum of any number of real points. An odd number is transformed as it is, an even one as half as
// many complex points.
//
// | points                               | way                                              | |
// |--------------------------------------|--------------------------------------------------|-----------------|
// | 3 to 15                              | a formula for each                               | dft_short.h |
// | a power of two                       | the FFT                                          | fft.h  | | most
// even numbers to 360             | all columns at once                              | dft_at_once.h   | |
// without large prime factors          | passes, each with a butterfly of any radix       | dft_plan.h      |
// | a prime to 89, or twice as many      | directly                                         | dft_primes.h |
// | all others                           | a convolution with a chirp                       | dft_primes.h |
//
// The sizes that callers are told (dft_sizes.h) decide the way: each has a place of its own in the contract.
#pragma once

#include "transforms/dft_at_once.h"
#include "transforms/dft_primes.h"
#include "transforms/dft_short.h"
#include "transforms/fft.h"

namespace zep::ZEP_VARIANT::dft {

constexpr int kOnStack = 128;  // points that need no work buffer

// Where the parts of the points are: apart by a line more than their number, so that they don't share lines
// of the cache
template <class T>
Planes<T> planesIn(const DftSpec<T>& spec, T* memory) {
  const Plan& plan = spec.plan;
  const int beyond = plan.count && plan.passes[0].span < plan.passes[0].lanes ? plan.passes[0].radix : 0;
  return {memory, memory + plan.points + beyond + 64 / sizeof(T)};
}

// Makes the specification of a length that dftSizes() accepts. `scratch` is the caller's, too.
template <class T>
[[gnu::noinline]] void prepare(DftSpec<T>& spec, int length, int flag, int hint, void* scratch) {
  spec = {};
  Sizes sizes;
  dftSizes<T>(length, sizes, spec.method);
  const int n = length % 2 ? length : length / 2;
  const double scale = flag == 1 ? 1.0 / length : flag == 4 ? 1 / zepsScalarSqrt_64f(length) : 1;
  spec.length = length, spec.points = spec.plan.points = n, spec.needsWork = sizes.work != 0;
  spec.scale = T(scale), spec.isScaled = flag == 1 || flag == 4;
  if (spec.method == Method::shortLength) return;
  if (spec.method == Method::passes) {
    spec.plan = planPasses<T>(n, length % 2);
    if (length % 2 == 0) spec.radix = radixAtOnce<T>(length, spec.plan.time);
    if (spec.radix) {
      spec.method = Method::atOnce;
      Tables<T> tables(&spec, offsetof(DftSpec<T>, plan));  // in place of the plan, as there is little room
      spec.roots = tables.offsetOf(addFactorsAtOnce(tables, length, spec.radix, scale));
      return;
    }
  }
  Tables<T> tables(&spec, sizeof(spec));
  if (spec.method == Method::powerOfTwo) {
    auto* record = tables.template add<FftRecord<T>>(1);
    spec.fft = tables.offsetOf(record);
    return putRecord<T>(record, orderOf(length), flag, hint);
  }
  if (spec.method == Method::direct) {
    addDirectTables(tables, spec);
  } else if (spec.method == Method::passes) {
    addPlaces(tables, spec.plan), addFactors(tables, spec.plan);
  } else {
    spec.plan = planConvolution<T>(n, wantedOf(length), sizes);
    addChirpTables(tables, spec, planesIn(spec, up64(static_cast<T*>(scratch))));
  }
  if (length % 2 == 0) {
    const int w = lanesFor<T>(n - 1);
    T* factors = tables.add(2 * w + 2 * (n / 2 / w + 1));
    spec.halves = tables.offsetOf(factors);
    putFactors(factors, w, 0, 1, length);
    for (int k = 1; k <= n / 2; k += w) putFactors(factors, 1, k + w > n ? n - w : k, 1, length, scale / 2);
  }
}

template <class T>
void finish(const DftSpec<T>& spec, Planes<T> p, T* dst) {
  const auto withLanes = [&]<int W>(Constant<W>) {
    if (spec.length % 2)
      finishOdd<T, W>(p, dst, spec.points, spec.scale);
    else
      finishEven<T, W>(p, dst, spec.points, tableAt(spec, spec.halves), spec.scale);
  };
  const int wanted = spec.length % 2 ? spec.points / 2 + 1 : spec.points - 1;
  lanesFor<T>(wanted) == kWide<T> ? withLanes(Constant<kWide<T>>{}) : withLanes(Constant<kNarrow<T>>{});
}

// A function of its own: to find it place on the stack costs the shortest transforms a fifth of their time.
template <class T>
[[gnu::noinline]] void transformInPlanes(const DftSpec<T>& spec, const T* src, T* dst, T* work) {
  const bool real = spec.length % 2;
  if (spec.method == Method::chirp) {
    const Planes<T> p = planesIn(spec, work);
    if (!real) return transformWithChirp<false>(spec, src, dst, p), finish(spec, p, dst);
    transformWithChirp<true>(spec, src, dst, p);
    dst[1] = 0;
    return;
  }
  alignas(64) T stack[4 * kOnStack];
  const Planes<T> p = planesIn(spec, spec.points > kOnStack ? work : stack);
  if (spec.method == Method::direct) {
    const auto put = [p](int k, T re, T im) { p.re[k] = re, p.im[k] = im; };
    real ? transformDirectly<true>(spec, src, put) : transformDirectly<false>(spec, src, put);
  } else {
    real ? runPasses<true>(spec, src, p) : runPasses<false>(spec, src, p);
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
  if (spec.method == Method::atOnce)
    return transformAtOnce(src, dst, spec.length, spec.radix, tableAt(spec, spec.roots));
  if (spec.method == Method::powerOfTwo)
    return forward<T>(reinterpret_cast<const FftRecord<T>*>(tableAt(spec, spec.fft)), src, dst, work);
  transformInPlanes(spec, src, dst, work);
}

}  // namespace zep::ZEP_VARIANT::dft
