// Orders of additions. The last bits of floating-point sums depend on them, and callers rely on these bits:
// each variant keeps its orders, odd as they look.
//
// A few terms are added as a text says, which is read from left to right. sumInOrder<"AbCd+e">(terms) is
// ((a + b) + (c + d)) + e:
//
//   A, B, C ...   begin a sum with the first, the second, the third term
//   a, b, c ...   add such a term to the latest sum
//   +, -          add the latest sum to the one before it, or subtract it from that
//   .             is a sum that the caller gives; without a full stop in the text, it comes first
//
// Any number of terms is added with one of three words:
//
//   addSingly(sum, ...)           one after the other
//   addGroups<"Ab+">(sum, ...)    group after group, as a text says: sum + (a + b), then + (c + d) ...
//   addInBlocks<2, 4>(sum, ...)   in turn to 2 * 4 running sums, like two registers of four lanes
//
// They add the terms from i to end - 1, as far as whole groups or blocks go, and move i behind them. The
// tests show what comes out as formulas.
//
// terms(i) is the i-th term, from 0 on, as a vector or a single number. What knows a better way than sum +
// terms(i), such as a fused multiplication, offers it as terms.addTo(sum, i).
#pragma once

#include "simd/constants.h"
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
  const Terms terms;  // a copy, which stays in registers
  ZEP_INLINE auto operator()(auto i) const { return terms(i); }
};

// ---- A few terms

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
  // How many terms it adds, if each comes once.
  constexpr int terms() const {
    int letters = 0;
    for (const char c : text) letters += c >= 'A';
    return letters;
  }
  // How many sums its first characters leave open.
  constexpr int openAfter(int characters) const {
    int open = 0;
    for (int i = 0; i < characters; ++i) open += text[i] == '+' || text[i] == '-' ? -1 : text[i] < 'a';
    return open;
  }
};

template <SumOrder kOrder, class Terms, class... V>
ZEP_INLINE auto sumInOrder(const Terms& terms, V... given) {
  constexpr int kGiven = kOrder.has('.') ? 0 : sizeof...(V), kMostOpen = 5;
  static_assert(kGiven + kOrder.openAfter(kOrder.length()) == 1);
  decltype(terms(0)) sums[kMostOpen] = {given...};
  repeat<kOrder.length()>([&](auto i) ZEP_INLINE_LAMBDA {
    constexpr char kLetter = kOrder.text[i];
    constexpr int kOpen = kGiven + kOrder.openAfter(i);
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
  });
  return sums[0];
}

// ---- Any number of terms

template <class V, class Terms>
ZEP_INLINE V addSingly(V sum, const Terms& terms, auto&& i, std::ptrdiff_t end) {
  for (; i < end; ++i) sum = addTerm(sum, terms, i);
  return sum;
}
// The same from the last term on.
template <class V, class Terms>
ZEP_INLINE V addBackward(V sum, const Terms& terms, std::ptrdiff_t i, std::ptrdiff_t end) {
  while (end > i) sum = addTerm(sum, terms, --end);
  return sum;
}

// The terms from `first` on. Where addresses are better reckoned anew, the terms have a from() of their own.
template <class Terms>
struct TermsFrom {
  const Terms& terms;
  std::ptrdiff_t first;
  ZEP_INLINE auto operator()(int i) const { return terms(first + i); }
  ZEP_INLINE auto addTo(auto sum, int i) const { return addTerm(sum, terms, first + i); }
};

template <SumOrder kOrder, class V, class Terms>
ZEP_INLINE V addGroups(V sum, const Terms& terms, auto& i, std::ptrdiff_t end) {
  constexpr int kGroup = kOrder.terms();
  for (; end - i >= kGroup; i += kGroup)
    if constexpr (requires { terms.from(i); })
      sum = sumInOrder<kOrder>(terms.from(i), sum);
    else
      sum = sumInOrder<kOrder>(TermsFrom<Terms>{terms, i}, sum);
  return sum;
}

// What blocks are made of: running sums, which take the terms in turn. In the end each register is added to
// its neighbour, and the halves of the one that is left to each other.
template <int kSums, class V>
ZEP_INLINE void clear(V* sums) {
  repeat<kSums>([&](int k) ZEP_INLINE_LAMBDA { sums[k] = V(0); });
}
template <int kSums, class V, class Terms>
ZEP_INLINE void dealTerms(V* sums, const Terms& terms, auto& i, std::ptrdiff_t end) {
  for (; end - i >= kSums; i += kSums)
    repeat<kSums>([&](int k) ZEP_INLINE_LAMBDA { sums[k] = addTerm(sums[k], terms, i + k); });
}
template <int kLanes, int kSums, class V>
ZEP_INLINE V joined(V (&sums)[kSums]) {
  if constexpr (kSums > 1) {
    constexpr int kApart = kSums > kLanes ? kLanes : kSums / 2;
    V half[kSums / 2];
    repeat<kSums / 2>([&](int k) ZEP_INLINE_LAMBDA {
      const int first = k + k / kApart * kApart;
      half[k] = sums[first] + sums[first + kApart];
    });
    return joined<kLanes>(half);
  } else {
    return sums[0];
  }
}

// The first sum of a block goes on from `sum`. `before`: so many terms are added singly first, if a block
// follows them.
template <int kRegisters, int kLanes, class V, class Terms>
ZEP_INLINE V addInBlocks(V sum, const Terms& terms, auto& i, std::ptrdiff_t end, std::ptrdiff_t before = 0) {
  constexpr int kBlock = kRegisters * kLanes;
  if (end - i < before + kBlock) return sum;
  if (before) sum = addSingly(sum, Rounded{terms}, i, i + before);
  V sums[kBlock];
  clear<kBlock>(sums);
  sums[0] = sum;
  dealTerms<kBlock>(sums, terms, i, end);
  return joined<kLanes>(sums);
}

// How many elements stand before the next multiple of `bytes` in memory, where blocks of some sums begin.
// ifNone, if no element begins at one.
template <class T>
int elementsBefore(const T* p, int bytes, int ifNone) {
  const int gap = int(-reinterpret_cast<std::uintptr_t>(p) & (bytes - 1));
  return gap % sizeof(T) ? ifNone : gap / int(sizeof(T));
}

}  // namespace zep::ZEP_VARIANT
