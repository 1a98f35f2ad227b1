// Orders of additions. The last bits of floating-point sums depend on them, and callers rely on these bits:
// each variant keeps its orders, odd as they look.
//
//   sumInOrder<"AbCd+e">(terms)   a few terms, as the text says: ((a + b) + (c + d)) + e
//   addGroups<"Ab+">(sum, ...)    many terms, group after group: sum + (a + b), then + (c + d) ...
//   addSingly(sum, ...)           one after the other
//   addInBlocks<2, 4>(sum, ...)   as registers add what lies side by side: here two of them, of four lanes
//
// terms(i) is the i-th number to add, as a vector or a single one. What knows a better way than sum +
// terms(i), such as a fused multiplication, offers it as terms.addTo(sum, i). The last three words add terms
// from i to end, as far as whole groups or blocks go, and move i behind them.
#pragma once

#include "simd/operations.h"

namespace zep::ZEP_VARIANT {

template <class V, class Terms>
ZEP_INLINE V addTerm(V sum, const Terms& terms, auto i) {
  if constexpr (requires { terms.addTo(sum, i); })
    return terms.addTo(sum, i);
  else
    return sum + terms(i);
}

// The same terms, each rounded before it is added.
template <class Terms>
struct Rounded {
  const Terms& terms;
  ZEP_INLINE auto operator()(auto i) const { return terms(i); }
};

// An order is read from left to right. A capital letter begins a sum with that term, a small letter adds that
// term to the latest sum; + adds the latest sum to the one before it, and - subtracts it. Where a sum is
// given, it comes first, or where a full stop stands.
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
    while (--i >= 0) open += isSign(text[i]) ? -1 : text[i] < 'a';
    return open;
  }
  // How many terms it adds, if each comes once.
  constexpr int terms() const {
    int letters = 0;
    for (const char c : text) letters += c >= 'A';
    return letters;
  }
  static constexpr bool isSign(char letter) { return letter == '+' || letter == '-'; }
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
    else if constexpr (kLetter == '-')
      sums[kOpen - 2] = sums[kOpen - 2] - sums[kOpen - 1];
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

// f(0), f(1) ... without a loop, so that sums in an array stay in registers.
template <int kTimes, class F>
ZEP_INLINE void writtenOut(F f) {
  [&]<int... I>(std::integer_sequence<int, I...>) __attribute__((always_inline)) { (f(I), ...); }
  (std::make_integer_sequence<int, kTimes>());
}

// What is left of some terms. Where addresses are better reckoned anew, terms.from(first) does it.
template <class Terms, class I>
struct TermsFrom {
  const Terms& terms;
  I first;
  ZEP_INLINE auto operator()(I i) const { return terms(first + i); }
  ZEP_INLINE auto addTo(auto sum, I i) const { return addTerm(sum, terms, first + i); }
};

template <SumOrder kOrder, class V, class Terms, class I>
ZEP_INLINE V addGroups(V sum, const Terms& terms, I& i, Like<I> end) {
  constexpr int kGroup = kOrder.terms();
  for (; end - i >= kGroup; i += kGroup)
    if constexpr (requires { terms.from(i); })
      sum = sumInOrder<kOrder>(terms.from(i), sum);
    else
      sum = sumInOrder<kOrder>(TermsFrom<Terms, I>{terms, i}, sum);
  return sum;
}

template <class V, class Terms, class I>
ZEP_INLINE V addSingly(V sum, const Terms& terms, I&& i, Like<std::remove_reference_t<I>> end) {
  for (; i < end; ++i) sum = addTerm(sum, terms, i);
  return sum;
}
// The same from the last term on.
template <class V, class Terms, class I>
ZEP_INLINE V addBackward(V sum, const Terms& terms, I i, Like<I> end) {
  while (end > i) sum = addTerm(sum, terms, --end);
  return sum;
}

// What blocks are made of: running sums, which take the terms in turn. Those of each register are added to
// those of its neighbour, then the halves of the register that is left to each other.
template <int kSums, class V>
ZEP_INLINE void clear(V* sums) {
  writtenOut<kSums>([&](int k) __attribute__((always_inline)) { sums[k] = V(0); });
}
template <int kSums, class V, class Terms, class I>
ZEP_INLINE void deal(V* sums, const Terms& terms, I& i, Like<I> end) {
  for (; end - i >= kSums; i += kSums)
    writtenOut<kSums>([&](int k)
                          __attribute__((always_inline)) { sums[k] = addTerm(sums[k], terms, i + k); });
}
template <int kLanes, int kSums, class V>
ZEP_INLINE V joined(V (&sums)[kSums]) {
  if constexpr (kSums > kLanes) {
    V half[kSums / 2];
    writtenOut<kSums / 2>([&](int k) __attribute__((always_inline)) {
      const int first = k + k / kLanes * kLanes;
      half[k] = sums[first] + sums[first + kLanes];
    });
    return joined<kLanes>(half);
  } else if constexpr (kSums > 1) {
    V half[kSums / 2];
    writtenOut<kSums / 2>([&](int k)
                              __attribute__((always_inline)) { half[k] = sums[k] + sums[k + kSums / 2]; });
    return joined<kLanes / 2>(half);
  } else {
    return sums[0];
  }
}

// The first sum of a block goes on from `sum`. `before`: so many terms are added singly first, if a block
// follows them.
template <int kRegisters, int kLanes, class V, class Terms, class I>
ZEP_INLINE V addInBlocks(V sum, const Terms& terms, I& i, Like<I> end, Like<I> before = 0) {
  constexpr int kBlock = kRegisters * kLanes;
  if (end - i < before + kBlock) return sum;
  if (before) sum = addSingly(sum, Rounded{terms}, i, i + before);
  V sums[kBlock];
  clear<kBlock>(sums);
  sums[0] = sum;
  deal<kBlock>(sums, terms, i, end);
  return joined<kLanes>(sums);
}

}  // namespace zep::ZEP_VARIANT
