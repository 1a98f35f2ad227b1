// Sums of floats for the Gaussian filter, and the orders of their additions.
#pragma once

#include "filters/gaussian.h"
#include "filters/ordered_sums.h"

namespace zep::ZEP_VARIANT::gaussian {

inline constexpr bool kFuses = kVariant >= 4;

// Where the pixels under tap t begin: side by side in a row, or one below the other.
template <class T>
struct AlongRow {
  const T* first;

  const T* operator()(int t) const { return apart(first + t); }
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

// What mapRow() hands to a kernel says how to read pixels. These are for pixels that are in registers
// already, and for one output, where each has an order of its own.
struct InRegisters {
  auto operator()(auto pixels) const { return pixels; }
};
struct Single {
  template <class T>
  float operator()(const T* p) const {
    T pixel;  // which may stand at any byte
    __builtin_memcpy(&pixel, p, sizeof(T));
    return pixel;
  }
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
  auto pixel(int t) const {
    if constexpr (std::is_same_v<At, Single>)
      return at(pixels(t));
    else
      return valuesAt<float>(at, pixels(t));
  }
  auto operator()(int t) const { return pixel(t) * kernel.weights[t]; }
  // sum + p(t), rounded once from variant 4 on.
  auto addTo(auto sum, int t) const { return multiplyAdd(pixel(t), kernel.weights[t], sum); }
  // p(t) + p(u) for two taps of the same weight, which is multiplied once.
  auto pair(int t, int u) const { return (pixel(t) + pixel(u)) * kernel.weights[t]; }
  auto zero() const { return decltype(pixel(0))(0); }

  struct From {
    Products all;
    int first;
    auto operator()(int t) const { return all(first + t); }
    auto addTo(auto sum, int t) const { return all.addTo(sum, first + t); }
  };
  From from(int first) const { return {*this, first}; }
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
  const auto sum = [ =, &own, &ownPixels ](auto at) __attribute__((always_inline)) {
    return finish(order(Products<decltype(at), const Pixels&, Kernel>{at, ownPixels, own}));
  };
  if constexpr (Kernel::kIsLong)
    eachBlock<kRegisters * kLanes<float>, kAtOnce<T>>(end - from,
                                                      [=](auto at) { at.put(to + from, sum(at)); });
  else
    mapRow<kRegisters * kLanes<float>, 16 / sizeof(T)>(to + from, end - from, sum);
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

// ---- Orders of additions

// After `sum`, the products from `first` on, one after the other.
ZEP_INLINE auto addRest(const auto& p, auto sum, int first) {
  for (int t = first; t < p.taps(); ++t) sum = sum + p(t);
  return sum;
}
ZEP_INLINE auto fuseRest(const auto& p, auto sum, int first) {
  for (int t = first; t < p.taps(); ++t) sum = p.addTo(sum, t);
  return sum;
}
struct InTurn {  // 0, 1, 2 ...
  auto operator()(const auto& p) const { return addRest(p, p(0), 1); }
};
struct FusedInTurn {
  auto operator()(const auto& p) const { return fuseRest(p, p(0), 1); }
};
struct FromSecond {  // 1, 0, 2, 3 ...
  auto operator()(const auto& p) const { return fuseRest(p, p.addTo(p(1), 0), 2); }
};
template <SumOrder kOrder>
struct InOrder {
  ZEP_INLINE auto operator()(const auto& p) const { return sumInOrder<kOrder>(p); }
};

// Groups of kSize taps, while there are more than that, each added to the sum as the text says. Then the taps
// that are left.
template <int kSize, SumOrder kOrder, bool kFusesRest>
struct InGroups {
  ZEP_INLINE auto operator()(const auto& p) const {
    auto sum = p.zero();
    int t = 0;
    for (; t < p.taps() - kSize; t += kSize) sum = sumInOrder<kOrder>(p.from(t), sum);
    return kFusesRest ? fuseRest(p, sum, t) : addRest(p, sum, t);
  }
};

// The first half of the sums takes the second, until one is left.
template <int kSums, class V>
ZEP_INLINE V joined(V (&sums)[kSums]) {
#pragma GCC unroll 4  // no vectors of single sums: they would have to wait for what was stored last
  for (int n = kSums / 2; n > 0; n /= 2)
#pragma GCC unroll 8
    for (int i = 0; i < n; ++i) sums[i] = sums[i] + sums[i + n];
  return sums[0];
}

// kSums running sums, which take the products in turn. Returns the first tap that is left.
template <int kSums, class V>
ZEP_INLINE int deal(const auto& p, int t, V* sums) {
  for (; t + kSums <= p.taps(); t += kSums)
    for (int i = 0; i < kSums; ++i) sums[i] = p.addTo(sums[i], t + i);
  return t;
}

// The first `before` taps come in turn, then kSums running sums, and the taps that are left.
template <int kSums>
struct Dealt {
  int before = 0;

  auto operator()(const auto& p) const {
    auto sum = p.zero();
    if (before + kSums > p.taps()) return addRest(p, sum, 0);
    for (int t = 0; t < before; ++t) sum = sum + p(t);
    decltype(sum) sums[kSums] = {sum};
    for (int i = 1; i < kSums; ++i) sums[i] = p.zero();
    const int rest = deal<kSums>(p, before, sums);
    return addRest(p, joined(sums), rest);
  }
};

// Running sums as variant 5 has them: 16, then 8, and one for the taps before and behind.
struct DealtFused {
  int before = 0;

  auto operator()(const auto& p) const {
    auto sum = p.zero();
    decltype(sum) sums[16];
    for (auto& each : sums) each = p.zero();
    int t = 0;
    if (before + 16 <= p.taps()) {
      for (; t < before; ++t) sum = p.addTo(sum, t);
      t = deal<16>(p, t, sums);
      for (int i = 0; i < 8; ++i) sums[i] = sums[i] + sums[i + 8];
    }
    t = deal<8>(p, t, sums);
    sum = fuseRest(p, sum, t);
    decltype(sum) eight[8];
    for (int i = 0; i < 8; ++i) eight[i] = sums[i];
    return joined(eight) + sum;
  }
};
// As a processor adds products that lie side by side, two registers at a time.
using InRegisterOrder = std::conditional_t<kVariant == 5, DealtFused, Dealt<(kVariant < 3 ? 8 : 16)>>;

// How many pixels stand before the next multiple of `bytes`.
template <class T>
int pixelsBefore(const T* p, int bytes) {
  return int(-reinterpret_cast<std::uintptr_t>(p) & (bytes - 1)) / int(sizeof(T));
}

}  // namespace zep::ZEP_VARIANT::gaussian
