// The sizes that callers of the DFT are told, and the way to transform that goes with them. They are a
// contract of their own, made of plain formulas: the tables that stand in this memory are others, and take
// less.
#pragma once

#include "transforms/fft_sizes.h"

namespace zep::ZEP_VARIANT::dft {

enum class Method { shortLength, powerOfTwo, atOnce, passes, direct, chirp };

constexpr bool isPowerOfTwo(s64 n) { return (n & (n - 1)) == 0; }
constexpr int orderOf(s64 n) { return 63 - __builtin_clzll(n); }  // of a power of two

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

// ---- Factors of a length, for the sizes alone: planPasses() chooses the radices that run.

struct Factors {
  int count = 0, of[24];
  void add(int factor) { of[count++] = factor; }
  int& last() { return of[count - 1]; }
};

// Variant 5 has lists of its own for some lengths.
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

// False where n has no list of factors, as one of them is too large.
template <class T>
bool factorize(s64 n, bool real, Factors& f) {
  const bool isListed = kVariant == 5 && !real;
  if (isListed) {
    const auto look = [&](const Listed& listed) {
      for (int i = 0; listed.length == n && i < 4 && listed.factors[i]; ++i) f.add(listed.factors[i]);
    };
    if (!kSingle<T>)
      for (const Listed& listed : kListedForDouble) look(listed);
    if (!f.count)
      for (const Listed& listed : kListed) look(listed);
    if (f.count) return true;
  }
  s64 left = n;
  for (; left % 4 == 0; left /= 4) f.add(4);
  if (left % 2 == 0) f.add(4), f.of[0] = 2, left /= 2;
  const auto add = [&](int factor) {  // a three joins a two or, in the variant with lists, another three
    const bool joinsTwo =
        f.count && f.of[0] == 2 && (f.count < 2 || f.of[1] != 4 || (!kSingle<T> && kVariant < 4));
    if (factor == 3 && joinsTwo)
      f.of[0] = 6;
    else if (factor == 3 && isListed && f.count && f.last() == 3)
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

// ---- Sizes of what a specification has. Every table takes whole lines of 64 bytes.

constexpr Sizes operator+(Sizes a, Sizes b) {
  return {up64(a.spec) + up64(b.spec), up64(a.init) + up64(b.init), up64(a.work) + up64(b.work)};
}
// Room to round each address up
constexpr Sizes withSlack(Sizes s) {
  return {s.spec ? s.spec + 64 : 0, s.init ? s.init + 64 : 0, s.work ? s.work + 64 : 0};
}

template <class T>
inline constexpr Sizes kRecordSize{kSingle<T> && kVariant < 4 ? 768 : 832, 0, 0};

// The roots of a factor that is neither even nor small
template <class T>
constexpr s64 rootsSize(s64 n) {
  return kVariant == 5 ? up64(kPair<T> * n * (n + 1) + 8 * n) : up64((kPair<T> + 8) * n);
}
constexpr bool hasRoots(s64 factor) { return factor % 2 && factor > 13; }

// n points by passes: a table for each factor but the last, the roots of each that has some (once where equal
// ones follow each other), and the order of the points.
template <class T>
Sizes passesSize(s64 n, Factors f, bool real) {
  constexpr int kColumns = kSingle<T> ? 4 : 2, kAtATime = kSingle<T> || kVariant == 5 ? 2000 : 500;
  reorder(f);
  s64 spec = 0, widest = 0, left = n, groups = 1, rooted = 0;
  const auto addRoots = [&](s64 factor) {
    if (!hasRoots(factor)) return;
    if (factor > widest) widest = factor;
    if (factor != rooted) spec += rootsSize<T>(factor);
  };
  for (int i = 0; i < f.count - 1; ++i) {
    const s64 r = f.of[i];
    const bool isLast = i == f.count - 2;
    left /= r;
    addRoots(r);
    if (hasRoots(r)) rooted = r;
    if (isLast) addRoots(left);
    s64 columns = left;
    if (kVariant == 5 && (real ? r == 3 || r == 5 : r <= 16))
      columns = (left + 2 * kColumns - 1) / (2 * kColumns) * 2 * kColumns;
    spec += up64(kPair<T> * r * columns);
    if (kVariant < 5 && r > 13 && left % kColumns == 0 && kColumns * r > widest) widest = kColumns * r;
    if (!isLast) groups = r * left <= kAtATime ? groups * r : 1;
  }
  return {spec + up64(4 * groups), 0, (n + widest) * kPair<T> + 128};
}

// A convolution of n points is one of at least 2n - 1, whose only factors are twos, threes and fives.
constexpr s64 paddedLength(s64 n) {
  const s64 least = 2 * n - 1;
  for (s64 d = 128;; d *= 2)
    for (int x : {32, 36, 40, 48, 50})
      if (d * x / 32 >= least && (d < 8192 || x == 32)) return d * x / 32;
}

template <class T>
Sizes paddedSize(s64 n) {
  if (isPowerOfTwo(n)) return withSlack(kRecordSize<T> + complexRecordSizes<T>(orderOf(n)));
  Factors f;
  factorize<T>(n, false, f);
  return withSlack(kRecordSize<T> + Sizes{0, kPair<T> * n, 0} + passesSize<T>(n, f, false));
}

template <class T>
Sizes chirpSize(s64 n) {
  const s64 length = paddedLength(n);
  const Sizes padded = paddedSize<T>(length);
  const s64 work = up64(padded.work) + kPair<T> * length + 64;
  return Sizes{up64(kPair<T> * n) + kPair<T> * length, up64(2 * n) + up64(work), work} + padded;
}

// ---- A length: its sizes, and how it is transformed

// Of points that are transformed as they are: complex ones, or an odd number of real ones
template <class T>
ZepStatus addPointSizes(s64 points, bool real, Sizes& s, Method& method) {
  Factors f;
  if (points <= 16) {
    method = Method::passes;
  } else if (factorize<T>(points, real, f)) {
    method = Method::passes, s = s + passesSize<T>(points, f, real);
  } else if (points <= longestDirect<T>(real)) {
    method = Method::direct, s = s + Sizes{rootsSize<T>(points), 0, kPair<T> * points / (real ? 2 : 1)};
  } else {
    if (points > kLongest<T> / 2) return zepStsSizeErr;
    method = Method::chirp, s = s + chirpSize<T>(points);
  }
  return zepStsNoErr;
}

// An odd number of real points is transformed as it is, an even one as half as many complex points.
template <class T>
ZepStatus addTableSizes(s64 length, Sizes& s, Method& method) {
  const bool real = length % 2;
  method = isPowerOfTwo(length) ? Method::powerOfTwo : Method::shortLength;
  if (length <= 16) return zepStsNoErr;
  if (method == Method::powerOfTwo) {
    if (orderOf(length) > (kSingle<T> ? 29 : 28)) return zepStsFftOrderErr;
    s = s + realSizes<T>(orderOf(length));
    return zepStsNoErr;
  }
  if (length > kLongest<T>) return zepStsSizeErr;
  s.init = up64(kPair<T> * length);
  if (!real) s.spec += 2 * up64(kPair<T> * ((length + 3) / 4) + (kSingle<T> || kVariant == 5 ? 0 : 16));
  return addPointSizes<T>(real ? length : length / 2, real, s, method);
}

// The sizes of a specification whose tables are known. With an error come those that were known before.
template <class T>
ZepStatus finishSizes(ZepStatus status, Sizes& sizes) {
  sizes = withSlack(sizes);
  if (sizes.spec <= INT32_MAX && sizes.init <= INT32_MAX && sizes.work <= INT32_MAX) return status;
  sizes = withSlack(kRecordSize<T>);
  return zepStsSizeErr;
}

template <class T>
ZepStatus dftSizes(s64 length, Sizes& sizes, Method& method) {
  sizes = kRecordSize<T>;
  return finishSizes<T>(addTableSizes<T>(length, sizes, method), sizes);
}

// What callers are told. Variants 4 and 5 look at the length before the flag, and have more records. `sizes`
// is left alone where a caller's sizes are, too.
template <class T>
ZepStatus reportedSizes(int length, int flag, Sizes& sizes) {
  Method method;
  if (length < 1) return zepStsSizeErr;
  if (kVariant < 4) {
    sizes = withSlack(kRecordSize<T>);
    return isFftFlag(flag) ? dftSizes<T>(length, sizes, method) : zepStsFftFlagErr;
  }
  if (length > kLongest<T> && !isPowerOfTwo(length)) return zepStsSizeErr;
  if (!isFftFlag(flag)) return zepStsFftFlagErr;
  constexpr Sizes kNone{64, 0, 0};
  constexpr int kLargestOrder = (kSingle<T> ? 29 : 28) - 2 * (kVariant == 5);
  sizes = kNone;
  Sizes s;
  if (dftSizes<T>(length, s, method) || (isPowerOfTwo(length) && orderOf(length) > kLargestOrder))
    return zepStsErr;
  if (isPowerOfTwo(length)) s = realSizes<T>(orderOf(length));
  sizes = Sizes{1344, 0, 0} + s;
  if (sizes.spec <= INT32_MAX && sizes.init <= INT32_MAX) return zepStsNoErr;
  sizes = kNone;
  return zepStsErr;
}

}  // namespace zep::ZEP_VARIANT::dft
