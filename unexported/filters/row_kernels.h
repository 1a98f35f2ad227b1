// Sums of products along a row, without a border, which no export reaches.
#pragma once

#include "filters/gaussian_sums.h"

namespace zep::ZEP_VARIANT {

// ---- Integers: what becomes of a sum, which has 32 bits

struct Saturated {
  auto operator()(auto sum) const { return saturate<s16>(sum); }
};
struct ScaledSum {  // rounded as the thread rounds
  float factor;
  auto operator()(auto sum) const { return saturate<s16>(round(convert<float>(sum) * factor)); }
};
struct LowerHalf {
  auto operator()(auto sum) const { return saturate<s16>((sum << 16) >> 16); }
};
struct ScaledLowerHalf {  // by factor / 2^14, rounded down
  s16 factor;
  auto operator()(auto sum) const { return saturate<s16>((((sum << 16) >> 16) * s32(factor)) >> 14); }
};

// dst[i] = finish(src[i] * weights[0] + src[i + kChannels] * weights[1] ...), for n elements
template <int kChannels = 1, class T, class Finish>
void filterRow(const T* src, s16* dst, std::ptrdiff_t n, const s16* weights, int taps, Finish finish) {
  if (n <= 0) return;
  mapRow<T>(dst, n, [=](auto at) {
    Vec<s32, at.kCount> sum = 0;
    for (int t = 0; t < taps; ++t) sum += convert<s32>(at(src + t * kChannels)) * s32(weights[t]);
    return finish(sum);
  });
}

// The same for any number of taps and large numbers: the sums are floats. Those of four products are integers
// first, but not in the last 8 to 15 results.
inline void filterLongRow(const s16* src, s16* dst, std::ptrdiff_t n, const s16* weights, int taps,
                          float factor) {
  const auto filter = [=](std::ptrdiff_t first, std::ptrdiff_t end, int together) {
    if (first >= end) return;
    mapRow<s16>(dst + first, end - first, [=](auto at) {
      Vec<float, at.kCount> sum = 0;
      for (int t = 0; t < taps;) {
        Vec<s32, at.kCount> products = 0;
        const int stop = t + (t + together <= taps ? together : 1);
        for (; t < stop; ++t) products += convert<s32>(at(src + first + t)) * s32(weights[t]);
        sum = sum + convert<float>(products);
      }
      return saturate<s16>(round(sum * factor));
    });
  };
  const std::ptrdiff_t blocks = n < 16 ? 0 : (n & -8) - 8;
  filter(0, blocks, 4);
  filter(blocks, n, 1);
}

// ---- Floats

// Three or five taps of any kernel. isSmall: all rows together fit the caches; if not, blocks begin at
// aligned addresses. The results before and behind them have an order of their own.
template <int kTaps>
void filterRowOfFew(const float* src, float* dst, std::ptrdiff_t n, const float* weights, bool isSmall) {
  static_assert(kTaps == 3 || kTaps == 5);
  const auto filter = [=]<SumOrder kOrder>(std::ptrdiff_t first, std::ptrdiff_t end,
                                           gaussian::InOrder<kOrder>) {
    if (first >= end) return;
    mapRow(dst + first, end - first, [=](auto at) {
      return sumInOrder<kOrder>([=](std::ptrdiff_t t) { return at(src + first + t) * weights[t]; });
    });
  };
  const gaussian::InOrder<kTaps == 3 ? "Abc" : "CdAbe+"> alone;
  const gaussian::InOrder<kTaps == 3 ? "Acb" : "AdeBc+"> inBlock;
  if (kTaps == 3 && n < 12) return filter(0, n, alone);
  const std::ptrdiff_t first = isSmall ? 0 : elementsBefore(dst, 16, kTaps);
  const std::ptrdiff_t end = n - (n - first) % 4 - 4;
  filter(0, first, alone);
  filter(first, end, inBlock);
  filter(end, n, alone);
}

// Any number of taps, in groups of three.
inline void filterRowInThrees(const float* src, float* dst, std::ptrdiff_t n, const float* weights,
                              int taps) {
  if (n <= 0) return;
  mapRow(dst, n, [=](auto at) {
    const auto products = [=](std::ptrdiff_t t) { return at(src + t) * weights[t]; };
    std::ptrdiff_t t = 0;
    const auto sum = addGroups<"aBc+">(Vec<float, at.kCount>(0), products, t, taps);
    return addSingly(sum, products, t, taps);
  });
}

// Whether any of the rows begins between two multiples of kBytes.
template <int kBytes>
bool hasUnalignedRow(const void* const* rows, int count) {
  for (int i = 0; i < count; ++i)
    if (reinterpret_cast<std::uintptr_t>(rows[i]) % kBytes) return true;
  return false;
}

}  // namespace zep::ZEP_VARIANT
