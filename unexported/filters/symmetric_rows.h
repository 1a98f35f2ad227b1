// Rows under a symmetric kernel, from any type to floats, which no export reaches. Pixels that share a weight
// are added before they are weighted; the last bits depend on the order of the additions, as in the Gaussian
// filter.
#pragma once

#include "filters/gaussian_sums.h"

namespace zep::ZEP_VARIANT {

// The kernel is given by its first half and its middle: weight i is for the pixels `reach - i` away.
template <class At, class T>
struct SymmetricProducts {
  At at;
  const T* middle;
  const float* weights;
  std::ptrdiff_t reach, channels;

  auto pixels(std::ptrdiff_t i) const {
    const std::ptrdiff_t apart = (reach - i) * channels;
    const auto before = gaussian::valuesAt<float>(at, middle - apart);
    return apart ? before + gaussian::valuesAt<float>(at, middle + apart) : before;
  }
  int taps() const { return int(reach) + 1; }
  auto operator()(std::ptrdiff_t i) const { return pixels(i) * weights[i]; }
  auto addTo(auto sum, std::ptrdiff_t i) const { return multiplyAdd(pixels(i), weights[i], sum); }
};

struct Blocks {
  std::ptrdiff_t first, end;
};

// Most results come in blocks, which begin at an aligned address if there are enough of them. The others, at
// both ends of the row, have an order of their own.
template <class T, int kTaps>
Blocks blocksOf(const float* dst, std::ptrdiff_t n) {
  constexpr bool kIsByte = sizeof(T) == 1;
  constexpr int kLeast[] = {
      0, 0, kIsByte ? 16 : 4, kIsByte ? 16 : 8, kIsByte ? 32 : 29, kTaps == 3 ? 16 : kTaps == 5 ? 293 : 397};
  constexpr int kSize[] = {1, 1, 4, kIsByte ? 4 : 8, kIsByte ? 8 : 4, kTaps == 3 ? 16 : 8};
  constexpr bool kCountsHead = kVariant < 4 || (kVariant == 4 && kIsByte);
  std::ptrdiff_t head = elementsBefore(dst, kVariant == 2 ? 16 : 32, -1);
  if (head < 0 || n < kLeast[kVariant] + (kCountsHead ? head : 0)) {
    if (kVariant == 2 || kVariant == 3) return {0, 0};
    head = 0;
  }
  return {head, n - (n - head) % kSize[kVariant]};
}

struct FromSecond {  // 1, 0, 2, 3 ...
  ZEP_INLINE auto operator()(const auto& p) const { return addSingly(p.addTo(p(1), 0), p, 2, p.taps()); }
};

template <class T, int kTaps>
auto orderAtEnds() {
  using namespace gaussian;
  constexpr bool kIsFloat = std::is_same_v<T, float>;
  if constexpr (kVariant == 5 && sizeof(T) == 1)
    return FusedInTurn();
  else if constexpr (kVariant == 4 && kTaps == 5 && kIsFloat)
    return InOrder<"Cab">();
  else if constexpr (kVariant == 4 && kTaps == 7 && !kIsFloat)
    return InOrder<"CbDa+">();
  else if constexpr ((kVariant == 2 || kVariant == 3) && kTaps == 7)
    return InOrder<"AbCd+">();
  else
    return FromSecond();
}

// dst = the filtered pixels of src, which has half a kernel of pixels more at both ends. kTaps is 3, 5 or 7,
// or 0 for any odd number, `taps`.
template <class T, int kChannels, int kTaps>
void zepiFilterRowSym(const void* src, float* dst, std::int64_t len, const float* halfKernel, int taps) {
  const std::ptrdiff_t n = len * kChannels, reach = (kTaps ? kTaps : taps) >> 1;
  const auto filter = [&](std::ptrdiff_t first, std::ptrdiff_t end, auto order) {
    if (first >= end) return;
    const T* const middle = static_cast<const T*>(src) + first;
    mapRow<T>(dst + first, end - first, [=](auto at) {
      return order(SymmetricProducts<decltype(at), T>{at, middle, halfKernel, reach, kChannels});
    });
  };
  if constexpr (kTaps == 0) return filter(0, n, gaussian::FusedInTurn());
  const Blocks blocks = blocksOf<T, kTaps>(dst, n);
  filter(0, blocks.first, orderAtEnds<T, kTaps>());
  filter(blocks.first, blocks.end, FromSecond());
  filter(blocks.end, n, orderAtEnds<T, kTaps>());
}

// All of them: for 8u, 16u, 16s and 32f, each with one channel and with three, those of 3, 5, 7 and any
// number of taps.
using RowFilter = decltype(&zepiFilterRowSym<u8, 1, 0>);
struct RowFilters {
  RowFilter byTaps[4];
};
template <class T, int kChannels>
inline constexpr RowFilters kRowFiltersOf = {
    zepiFilterRowSym<T, kChannels, 3>, zepiFilterRowSym<T, kChannels, 5>, zepiFilterRowSym<T, kChannels, 7>,
    zepiFilterRowSym<T, kChannels, 0>};
inline constexpr RowFilters kSymmetricRowFilters[] = {
    kRowFiltersOf<u8, 1>,  kRowFiltersOf<u8, 3>,  kRowFiltersOf<u16, 1>,   kRowFiltersOf<u16, 3>,
    kRowFiltersOf<s16, 1>, kRowFiltersOf<s16, 3>, kRowFiltersOf<float, 1>, kRowFiltersOf<float, 3>};

}  // namespace zep::ZEP_VARIANT
