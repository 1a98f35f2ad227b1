// Sums whose order is fixed. The last bits of floating-point sums depend on it, and callers rely on them.
//
// terms(i) is the i-th number to add, as a vector or a single one. What knows a better way than sum +
// terms(i), such as a fused multiplication, offers it as terms.addTo(sum, i).
#pragma once

#include "simd/operations.h"

namespace zep::ZEP_VARIANT {

template <class V, class Terms>
ZEP_INLINE V addTerm(V sum, const Terms& terms, std::ptrdiff_t i) {
  if constexpr (requires { terms.addTo(sum, i); })
    return terms.addTo(sum, i);
  else
    return sum + terms(i);
}

// An order as a text, read from left to right: a capital letter begins a sum with that term, a small letter
// adds that term to the latest sum, and + adds the latest sum to the one before it. "AbCd+e" is
// ((a + b) + (c + d)) + e. Where a sum is given, it comes first, or where a full stop stands.
struct SumOrder {
  char text[24] = {};
  constexpr SumOrder(const char* order) {
    for (int i = 0; order[i]; ++i) text[i] = order[i];
  }
  constexpr int length() const { return int(__builtin_strlen(text)); }
  constexpr bool has(char letter) const {
    for (const char c : text)
      if (c == letter) return true;
    return false;
  }
  // How many sums are open before the i-th letter.
  constexpr int openBefore(int i) const {
    int open = 0;
    while (--i >= 0) open += text[i] == '+' ? -1 : text[i] < 'a';
    return open;
  }
};

template <SumOrder kOrder, class Terms, class... V>
ZEP_INLINE auto sumInOrder(const Terms& terms, V... given) {
  constexpr int kLetters = kOrder.length(), kGiven = kOrder.has('.') ? 0 : sizeof...(V), kMostOpen = 5;
  static_assert(kGiven + kOrder.openBefore(kLetters) == 1);
  decltype(terms(0)) sums[kMostOpen] = {given...};
  const auto read = [&]<int I>(std::integral_constant<int, I>) __attribute__((always_inline)) {
    constexpr char kLetter = kOrder.text[I];
    constexpr int kOpen = kGiven + kOrder.openBefore(I);
    if constexpr (kLetter == '+')
      sums[kOpen - 2] = sums[kOpen - 2] + sums[kOpen - 1];
    else if constexpr (kLetter == '.')
      ((sums[kOpen] = given), ...);
    else if constexpr (kLetter < 'a')
      sums[kOpen] = terms(kLetter - 'A');
    else
      sums[kOpen - 1] = addTerm(sums[kOpen - 1], terms, kLetter - 'a');
  };
  [&]<int... I>(std::integer_sequence<int, I...>) __attribute__((always_inline)) {
    (read(std::integral_constant<int, I>()), ...);
  }
  (std::make_integer_sequence<int, kLetters>());
  return sums[0];
}

// Adds terms from i to end to a sum, one by one.
template <class V, class Terms>
ZEP_INLINE V addSingly(V sum, const Terms& terms, std::ptrdiff_t& i, std::ptrdiff_t end) {
  for (; i < end; ++i) sum = addTerm(sum, terms, i);
  return sum;
}

// Adds as many terms from i to end as fill whole blocks of kRegisters * kLanes, and moves i behind them. Each
// place of the block has a sum of its own, and the first one starts with `sum`. In the end the registers are
// added in pairs, then the halves of the one that is left.
template <int kRegisters, int kLanes, class V, class Terms>
ZEP_INLINE V addInBlocks(V sum, const Terms& terms, std::ptrdiff_t& i, std::ptrdiff_t end) {
  constexpr int kBlock = kRegisters * kLanes;
  if (end - i < kBlock) return sum;
  V sums[kBlock];
  sums[0] = sum;
  for (int k = 1; k < kBlock; ++k) sums[k] = V(0);
  for (; end - i >= kBlock; i += kBlock)
    for (int k = 0; k < kBlock; ++k) sums[k] = addTerm(sums[k], terms, i + k);
  for (int apart = kLanes; apart < kBlock; apart *= 2)
    for (int k = 0; k < kBlock; k += 2 * apart)
      for (int lane = 0; lane < kLanes; ++lane) sums[k + lane] = sums[k + lane] + sums[k + apart + lane];
  for (int half = kLanes / 2; half > 0; half /= 2)
    for (int lane = 0; lane < half; ++lane) sums[lane] = sums[lane] + sums[lane + half];
  return sums[0];
}

}  // namespace zep::ZEP_VARIANT
