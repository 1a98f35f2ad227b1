// Sums of floats for the Gaussian and the separable filter, and the orders of their additions.
#pragma once

#include "filters/gaussian.h"
#include "simd/ordered_sums.h"

namespace zep::ZEP_VARIANT::gaussian {

inline constexpr bool kFuses = kVariant >= 4;

// Where the pixels under tap t begin: side by side in a row, or one below the other.
template <class T>
struct AlongRow {
  const T* first;

  const T* operator()(int t) const { return hidden(first + t); }
  AlongRow from(std::ptrdiff_t x) const { return {first + x}; }
};
template <int kTaps, class T>
struct DownRows {
  const T* rows[kTaps];

  DownRows(const T* const* from, std::ptrdiff_t x = 0) {
#pragma GCC unroll 5  // one by one, as they have just been stored
    for (int t = 0; t < kTaps; ++t) rows[t] = from[t] + x;
  }
  const T* operator()(int t) const { return rows[t]; }
  DownRows from(std::ptrdiff_t x) const { return {rows, x}; }
};
template <class T>
struct DownRows<0, T> {
  const T* const* rows;
  std::ptrdiff_t x = 0;

  const T* operator()(int t) const { return rows[t] + x; }
  DownRows from(std::ptrdiff_t more) const { return {rows, x + more}; }
};

// What mapRow() hands to a kernel says how to read pixels. This is for pixels that are in registers already.
struct InRegisters {
  auto operator()(auto pixels) const { return pixels; }
};

// How many outputs fill a register of floats, or 16 bytes of T if that is more.
template <class T>
inline constexpr int kAtOnce = kLanes<float> * sizeof(T) < 16 ? 16 / sizeof(T) : kLanes<float>;

// What is added for an output, or for several side by side: p(t) is the pixel under tap t times its weight.
template <class At, class Pixels, class Kernel>
struct Products {
  At at;
  Pixels pixels;
  const Kernel& kernel;

  int taps() const { return kernel.taps; }
  auto pixel(int t) const { return valuesAt<float>(at, pixels(t)); }
  auto operator()(int t) const { return pixel(t) * kernel.weights[t]; }
  // sum + p(t), rounded once from variant 4 on.
  auto addTo(auto sum, int t) const { return multiplyAdd(pixel(t), kernel.weights[t], sum); }
  auto zero() const { return decltype(pixel(0))(0); }
};

struct AsItIs {
  auto operator()(auto sum) const { return sum; }
};

// The outputs from .. end - 1 of a row, all in one order: to[x] = finish(order(products of x)).
template <int kRegisters = 2, class T, class Pixels, class Kernel, class Order, class Finish>
void addUp(T* to, std::ptrdiff_t from, std::ptrdiff_t end, Pixels pixels, const Kernel& kernel, Order order,
           Finish finish) {
  if (from >= end) return;
  // Copies, which nothing that is stored can change: they stay in registers.
  const Kernel own = kernel;
  const Pixels ownPixels = pixels.from(from);
  const auto sum = [=, &own, &ownPixels](auto at) ZEP_INLINE_LAMBDA {
    return finish(order(Products<decltype(at), const Pixels&, Kernel>{at, ownPixels, own}));
  };
  if constexpr (Kernel::kIsLong)
    eachBlock<kRegisters * kLanes<float>, kAtOnce<T>>(end - from,
                                                      [=](auto at) { at.put(to + from, sum(at)); });
  else
    mapRow<kRegisters * kLanes<float>, 16 / sizeof(T)>(to + from, end - from, sum);
}

// The same for few taps over a row of floats that is not `to`: their pixels are loaded together.
template <int kRegisters, int kTaps, class Order>
void addUpRow(float* to, std::ptrdiff_t from, std::ptrdiff_t end, const float* windows,
              const Kernel<kTaps, float>& kernel, Order order) {
  if (from >= end) return;
  const float* const middles = windows + from + kTaps / 2;
  mapRowOfTaps<kRegisters>(to + from, end - from, middles, [=](auto at) {
    const auto own = kernel;  // which nothing that is stored can change: it stays in registers
    return order(Products{InRegisters(), tapsAround<kTaps>(at, middles), own});
  });
}

// The same for the last outputs of a row, which are few: in a whole vector, if there are as many outputs.
// Those before `from` are wrong then, and to be made after this.
template <class T, class Pixels, class Kernel, class Order, class Finish>
void addUpLast(T* to, std::ptrdiff_t from, std::ptrdiff_t end, Pixels pixels, const Kernel& kernel,
               Order order, Finish finish) {
  if (from < end && end - from < kAtOnce<T>) from = end > kAtOnce<T> ? end - kAtOnce<T> : 0;
  addUp<kAtOnce<T> / kLanes<float>>(to, from, end, pixels, kernel, order, finish);
}

// The vectors at both ends of a row of few taps, in one order.
template <int kTaps, class T, class Order, class Finish>
[[gnu::flatten]] void addUpEnds(const BorderedImage<T>& src, const T* row, T* to,
                                const Kernel<kTaps, float>& kernel, Order order, Finish finish) {
  eachEnd<kTaps, kAtOnce<T>>(src, [&](auto at, const auto& taps) {
    at.put(to, finish(order(Products{InRegisters(), taps(row + at.i), kernel})));
  });
}

// ---- Orders of additions: order(p) is the sum of the products p

template <SumOrder kOrder>
struct InOrder {
  ZEP_INLINE auto operator()(const auto& p) const { return sumInOrder<kOrder>(p); }
};
struct InTurn {
  ZEP_INLINE auto operator()(const auto& p) const { return addSingly(p(0), Rounded{p}, 1, p.taps()); }
};
struct FusedInTurn {
  ZEP_INLINE auto operator()(const auto& p) const { return addSingly(p(0), p, 1, p.taps()); }
};

// Groups, of which the last one is left for single taps.
template <SumOrder kOrder, bool kFusesRest>
struct InGroups {
  ZEP_INLINE auto operator()(const auto& p) const {
    int t = 0;
    const auto sum = addGroups<kOrder>(p.zero(), p, t, p.taps() - 1);
    return kFusesRest ? addSingly(sum, p, t, p.taps()) : addSingly(sum, Rounded{p}, t, p.taps());
  }
};

// As a processor adds products that lie side by side, two registers at a time. `before` of them stand before
// a boundary of the registers.
template <int kLanes = (kVariant < 3 ? 4 : 8)>
struct AcrossRegisters {
  int before = 0;

  ZEP_INLINE auto operator()(const auto& p) const {
    const int taps = p.taps();
    int t = 0;
    const auto sum = addInBlocks<2, kLanes>(p.zero(), p, t, taps, before);
    return addSingly(sum, Rounded{p}, t, taps);
  }
};

// The same in variant 5: single taps have a sum of their own.
struct AcrossWideRegisters {
  int before = 0;

  ZEP_INLINE auto operator()(const auto& p) const {
    const int taps = p.taps();
    auto alone = p.zero();
    if (taps < 8) return addSingly(alone, p, 0, taps);
    decltype(alone) sums[16], eight[8];
    clear<8>(eight);
    int t = 0;
    if (before + 16 <= taps) {
      alone = addSingly(alone, p, t, before);
      clear<16>(sums);
      dealTerms<16>(sums, p, t, taps);
      repeat<8>([&](int i) ZEP_INLINE_LAMBDA { eight[i] = sums[i] + sums[i + 8]; });
    }
    dealTerms<8>(eight, p, t, taps);
    alone = addSingly(alone, p, t, taps);
    return joined<8>(eight) + alone;
  }
};
using InRegisterOrder = std::conditional_t<kVariant == 5, AcrossWideRegisters, AcrossRegisters<>>;

}  // namespace zep::ZEP_VARIANT::gaussian
