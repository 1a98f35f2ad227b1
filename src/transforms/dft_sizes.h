// The sizes that callers of the DFT are told. They are a contract of their own, made of plain formulas; the
// tables that stand in this memory take less.
#pragma once

#include "transforms/fft_sizes.h"

namespace zep::ZEP_VARIANT::dft {

inline constexpr s64 kMostBytes = 0x7FFFFFFF;  // that callers can be told

enum class Method { shortLength, powerOfTwo, atOnce, passes, direct, chirp };

template <class T>
inline constexpr int kPair = 2 * sizeof(T);
template <class T>
inline constexpr s64 kLongest = kSingle<T> ? 0x7FFFFFF : 0x3FFFFFF;  // but for powers of two

// The largest factor, and the longest direct transform
template <class T>
inline constexpr int kLargestFactor = kSingle<T>      ? 50
                                      : kVariant == 5 ? 75
                                                      : 90;
template <class T>
constexpr int longestDirect(bool real) {
  return real && !kSingle<T> ? 90 : kLargestFactor<T>;
}

struct Factors {
  int count = 0, of[24];
  void add(int factor) { of[count++] = factor; }
  int& last() { return of[count - 1]; }
};

constexpr int orderOf(s64 n) { return 63 - __builtin_clzll(n); }  // of a power of two

// Lengths with a list of their own
struct Listed {
  int length;
  signed char factors[4];
};
// clang-format off
inline constexpr Listed kListed[] = {
    {18, {6, 3}}, {24, {3, 8}}, {28, {4, 7}}, {30, {5, 6}}, {36, {6, 6}}, {40, {5, 8}}, {42, {7, 6}}, {48, {6, 8}},
    {50, {10, 5}}, {56, {7, 8}}, {60, {10, 6}}, {63, {7, 9}}, {66, {6, 11}}, {70, {10, 7}}, {75, {15, 5}},
    {80, {5, 16}}, {84, {14, 6}}, {88, {11, 8}}, {90, {10, 9}}, {96, {6, 16}}, {98, {7, 14}}, {100, {4, 5, 5}},
    {105, {15, 7}}, {108, {9, 12}}, {110, {10, 11}}, {112, {7, 16}}, {120, {15, 8}}, {126, {14, 9}}, {140, {10, 14}},
    {144, {12, 12}}, {160, {10, 16}}, {162, {6, 3, 9}}, {168, {14, 12}}, {174, {6, 29}}, {176, {11, 16}},
    {180, {15, 12}}, {192, {12, 16}}, {208, {13, 16}}, {210, {15, 14}}, {216, {3, 9, 8}}, {224, {14, 16}},
    {240, {15, 16}}, {250, {5, 10, 5}}, {252, {4, 9, 7}}, {255, {15, 17}}, {288, {6, 3, 16}}, {320, {4, 5, 16}},
    {336, {7, 3, 16}}, {360, {5, 9, 8}}, {384, {6, 8, 8}}, {400, {5, 5, 16}}, {432, {6, 9, 8}}, {440, {11, 5, 8}},
    {448, {7, 8, 8}}, {456, {3, 8, 19}}, {480, {6, 10, 8}}, {500, {5, 5, 4, 5}}, {504, {7, 9, 8}}, {640, {8, 5, 16}},
    {656, {16, 41}}, {720, {15, 3, 16}}, {864, {6, 9, 16}}, {960, {15, 8, 8}}, {1000, {5, 5, 5, 8}},
    {1248, {12, 13, 8}}, {1280, {16, 5, 16}}, {1458, {2, 9, 9, 9}}, {1728, {12, 9, 16}}, {1920, {8, 15, 16}},
    {1960, {5, 7, 7, 8}}, {2916, {6, 6, 9, 9}}, {4116, {7, 7, 12, 7}},
};
inline constexpr Listed kListedForDouble[] = {{250, {10, 5, 5}}, {288, {3, 6, 16}}, {480, {6, 5, 16}}};
// clang-format on

// False where n has no list of factors.
template <class T>
bool factorize(s64 n, bool real, Factors& f) {
  const bool nines = kVariant == 5 && !real;
  if (nines) {
    const auto find = [&](const Listed& listed) {
      for (int i = 0; listed.length == n && i < 4 && listed.factors[i]; ++i) f.add(listed.factors[i]);
    };
    if (!kSingle<T>)
      for (const Listed& listed : kListedForDouble) find(listed);
    if (!f.count)
      for (const Listed& listed : kListed) find(listed);
    if (f.count) return true;
  }
  s64 left = n;
  for (; left % 4 == 0; left /= 4) f.add(4);
  if (left % 2 == 0) f.add(4), f.of[0] = 2, left /= 2;
  const auto add = [&](int factor) {
    if (factor == 3 && f.count && f.of[0] == 2 &&
        (f.count < 2 || f.of[1] != 4 || (!kSingle<T> && kVariant < 4)))
      f.of[0] = 6;
    else if (factor == 3 && nines && f.count && f.last() == 3)
      f.last() = 9;
    else
      f.add(factor);
  };
  for (int i = 3; s64{i} * i <= left;) {
    if (left % i == 0)
      add(i), left /= i;
    else if ((i += 2) > kLargestFactor<T>)
      return false;
  }
  if (!f.count || left > (n % (kSingle<T> ? 4 : 2) == 0 ? 150 : kLargestFactor<T>)) return false;
  add(int(left));
  return f.count > 1;
}

// Twos go to the end, where the first pass takes them.
inline void reorder(Factors& f) {
  if (f.of[1] == 4 && f.of[0] != 6) {
    f.of[0] *= 4, --f.count;
    for (int i = 1; i < f.count; ++i) f.of[i] = f.of[i + 1];
  }
  const int a = f.of[0], z = f.last();
  if (kVariant == 5 ? (a == 6 || a == 8 || a == 16) && z < 16 && z != 3 && z != 8 && z != 13
                    : a == 2 || a == 4 || a == 6 || a == 8 || a == 16)
    f.of[0] = z, f.last() = a;
}

template <class T>
constexpr s64 rootsSize(s64 n) {
  return kVariant == 5 ? up64(kPair<T> * n * (n + 1) + 8 * n) : up64((kPair<T> + 8) * n);
}

template <class T>
Sizes passesSize(s64 n, Factors f, bool real) {
  constexpr int kColumns = kSingle<T> ? 4 : 2, kDepthFirst = kSingle<T> || kVariant == 5 ? 2000 : 500;
  reorder(f);
  s64 spec = 0, widest = 0, left = n, groups = 1, counted = 0;
  const auto add = [&](s64 factor) {
    if (factor % 2 == 0 || factor <= 13) return;
    widest = factor > widest ? factor : widest;
    if (factor != counted) spec += rootsSize<T>(factor);
  };
  for (int i = 0; i < f.count - 1; ++i) {
    const s64 r = f.of[i];
    left /= r;
    add(r);
    if (r % 2 && r > 13) counted = r;
    if (i == f.count - 2) add(left);
    s64 columns = left;
    if (kVariant == 5 && (real ? r == 3 || r == 5 : r <= 16))
      columns = (left + 2 * kColumns - 1) / (2 * kColumns) * 2 * kColumns;
    spec += up64(kPair<T> * r * columns);
    if (kVariant < 5 && r > 13 && left % kColumns == 0 && kColumns * r > widest) widest = kColumns * r;
    if (i < f.count - 2) groups = r * left <= kDepthFirst ? groups * r : 1;
  }
  return {spec + up64(4 * groups), 0, (n + widest) * kPair<T> + 128};
}

constexpr Sizes operator+(Sizes a, Sizes b) {
  return {up64(a.spec) + up64(b.spec), up64(a.init) + up64(b.init), up64(a.work) + up64(b.work)};
}
// Room to round each address up
constexpr Sizes withSlack(Sizes s) {
  return {s.spec ? s.spec + 64 : 0, s.init ? s.init + 64 : 0, s.work ? s.work + 64 : 0};
}
template <class T>
inline constexpr s64 kRecordSize = kSingle<T>&& kVariant < 4 ? 768 : 832;

// Of a complex transform of d points, d = 2^k or with factors 3 and 5.
template <class T>
Sizes paddedSize(s64 d) {
  if ((d & (d - 1)) == 0) {
    const int order = orderOf(d);
    const Sizes s = complexSizes<T>(order);
    return withSlack(
        Sizes{kRecordSize<T>, 0, 0} +
        (s.spec ? Sizes{s.spec + 256, order > 10 ? up64((s64{sizeof(T)} << order >> 2) + sizeof(T)) + 64 : 0,
                        s.work + 64}
                : Sizes{208, 0, 0}));
  }
  Factors f;
  factorize<T>(d, false, f);
  return withSlack(Sizes{kRecordSize<T>, kPair<T> * d, 0} + passesSize<T>(d, f, false));
}

constexpr s64 paddedLength(s64 n) {
  const s64 least = 2 * n - 1;
  for (s64 d = 128;; d *= 2)
    for (int x : {32, 36, 40, 48, 50})
      if (d * x / 32 >= least && (d < 8192 || x == 32)) return d * x / 32;
}

template <class T>
Sizes chirpSize(s64 n) {
  const s64 d = paddedLength(n);
  const Sizes c = paddedSize<T>(d);
  const s64 work = up64(c.work) + kPair<T> * d + 64;
  return {up64(kPair<T> * n) + up64(kPair<T> * d) + up64(c.spec), up64(2 * n) + up64(c.init) + up64(work),
          up64(c.work) + up64(work)};
}

// The sizes of the specification of n real points, and how they are transformed. Returns a status; the sizes
// that are known by then are set.
template <class T>
ZepStatus dftSizes(s64 n, Sizes& sizes, Method& method) {
  const bool real = n % 2;  // an odd number is transformed as it is, an even one as half as many complex ones
  const s64 points = real ? n : n / 2;
  Sizes s{kRecordSize<T>, 0, 0};
  ZepStatus status = zepStsNoErr;
  Factors f;
  method = (n & (n - 1)) == 0 ? Method::powerOfTwo : Method::shortLength;
  if (n <= 16) {
  } else if (method == Method::powerOfTwo) {
    if (orderOf(n) > (kSingle<T> ? 29 : 28))
      status = zepStsFftOrderErr;
    else
      s = s + realSizes<T>(orderOf(n));
  } else if (n > kLongest<T>) {
    status = zepStsSizeErr;
  } else {
    s.init = up64(kPair<T> * n);
    if (!real) s.spec += 2 * up64(kPair<T> * ((n + 3) / 4) + (kSingle<T> || kVariant == 5 ? 0 : 16));
    if (!real && points <= 16)
      method = Method::passes;
    else if (factorize<T>(points, real, f))
      method = Method::passes, s = s + passesSize<T>(points, f, real);
    else if (points <= longestDirect<T>(real))
      method = Method::direct,
      s = s + Sizes{rootsSize<T>(points), 0, (real ? 1 : 2) * points * s64(sizeof(T))};
    else if (points > kLongest<T> / 2)
      status = zepStsSizeErr;
    else
      method = Method::chirp, s = s + chirpSize<T>(points);
  }
  sizes = withSlack(s);
  if (sizes.spec > kMostBytes || sizes.init > kMostBytes || sizes.work > kMostBytes)
    sizes = withSlack({kRecordSize<T>, 0, 0}), status = zepStsSizeErr;
  return status;
}

}  // namespace zep::ZEP_VARIANT::dft
