// Lanes that change places.
#pragma once

#include "simd/vector.h"

namespace zep::ZEP_VARIANT {

// Lane i of the result is lane index(i) of a and b laid end to end.
template <class T, int N, class F>
ZEP_INLINE Vec<T, N> shuffle(Vec<T, N> a, Vec<T, N> b, F) {
  return [&]<int... I>(std::integer_sequence<int, I...>) {
    return Vec<T, N>(__builtin_shufflevector(a.r, b.r, F{}(I)...));
  }
  (std::make_integer_sequence<int, N>{});
}

// The same inside every group of K lanes of one vector.
template <int K, class T, int N, class F>
ZEP_INLINE Vec<T, N> shuffleGroups(Vec<T, N> v, F) {
  if constexpr (!v.kWhole)
    return {shuffleGroups<K>(v.r.lo, F{}), shuffleGroups<K>(v.r.hi, F{})};
  else
    return shuffle(v, v, [](int i) { return i / K * K + F{}(i % K); });
}

// N lanes of a and b laid end to end, from lane K on.
template <int K, class T, int N>
ZEP_INLINE Vec<T, N> lanesFrom(Vec<T, N> a, Vec<T, N> b) {
  constexpr int kBytes = K * sizeof(T), kBlocks = kBytes / 16;
  if constexpr (kVariant == 0 && sizeof(T) < 4) {  // no shuffle of bytes, but shifts of the whole register
    return Vec<T, N>(_mm_srli_si128(bits(a.r), kBytes)) | Vec<T, N>(_mm_slli_si128(bits(b.r), 16 - kBytes));
  } else if constexpr (a.kBytes == 64 && sizeof(T) < 4) {  // the 128-bit blocks, then inside them
    const auto first = shuffle(as<u64>(a), as<u64>(b), [](int i) { return i + 2 * kBlocks; });
    const auto second = shuffle(as<u64>(a), as<u64>(b), [](int i) { return i + 2 * kBlocks + 2; });
    return Vec<T, N>(_mm512_alignr_epi8(bits(second.r), bits(first.r), kBytes % 16));
  } else {
    return shuffle(a, b, [](int i) { return i + K; });
  }
}

// The lanes K places up inside every 128-bit block; zeros follow.
template <int K, class T, int N>
ZEP_INLINE Vec<T, N> upInBlocks(Vec<T, N> v) {
  constexpr int kBytes = K * sizeof(T);
  if constexpr (!v.kWhole)
    return {upInBlocks<K>(v.r.lo), upInBlocks<K>(v.r.hi)};
  else if constexpr (std::is_floating_point_v<T>)
    return as<T>(upInBlocks<kBytes>(as<u8>(v)));
  else if constexpr (v.kBytes == 64)
    return Vec<T, N>(_mm512_bslli_epi128(bits(v.r), kBytes));
  else if constexpr (v.kBytes == 32)
    return Vec<T, N>(_mm256_bslli_epi128(bits(v.r), kBytes));
  else
    return Vec<T, N>(_mm_bslli_si128(bits(v.r), kBytes));
}

template <class T, int N>
ZEP_INLINE Vec<T, N> reverse(Vec<T, N> v) {
  constexpr int kBlock = 16 / sizeof(T);
  if constexpr (!v.kWhole) {
    return {reverse(v.r.hi), reverse(v.r.lo)};
  } else if constexpr (kVariant == 0 && sizeof(T) < 4) {  // no shuffle of bytes: swap in pairs first
    const auto pairs = as<std::conditional_t<sizeof(T) == 1, u16, u32>>(v);
    return as<T>(reverse((pairs << 8 * sizeof(T)) | (pairs >> 8 * sizeof(T))));
  } else if constexpr (v.kBytes == 64 && sizeof(T) < 4) {  // inside the 128-bit blocks, then the blocks
    const auto blocks = as<u64>(shuffleGroups<kBlock>(v, [](int i) { return kBlock - 1 - i; }));
    return as<T>(shuffle(blocks, blocks, [](int i) { return i ^ 6; }));
  } else {
    return shuffle(v, v, [](int i) { return N - 1 - i; });
  }
}

// The lower (upper) halves of a and b, their lanes in turn.
template <class T, int N>
ZEP_INLINE Vec<T, N> zipLower(Vec<T, N> a, Vec<T, N> b) {
  return shuffle(a, b, [](int i) { return i / 2 + i % 2 * N; });
}
template <class T, int N>
ZEP_INLINE Vec<T, N> zipUpper(Vec<T, N> a, Vec<T, N> b) {
  return shuffle(a, b, [](int i) { return N / 2 + i / 2 + i % 2 * N; });
}

// The same inside every 128-bit block.
template <class T, int N>
ZEP_INLINE Vec<T, N> zipLowerOfBlocks(Vec<T, N> a, Vec<T, N> b) {
  constexpr int kBlock = 16 / sizeof(T);
  if constexpr (!a.kWhole)
    return {zipLowerOfBlocks(a.r.lo, b.r.lo), zipLowerOfBlocks(a.r.hi, b.r.hi)};
  else
    return shuffle(a, b, [](int i) { return i / kBlock * kBlock + i % kBlock / 2 + i % 2 * N; });
}
template <class T, int N>
ZEP_INLINE Vec<T, N> zipUpperOfBlocks(Vec<T, N> a, Vec<T, N> b) {
  constexpr int kBlock = 16 / sizeof(T);
  if constexpr (!a.kWhole)
    return {zipUpperOfBlocks(a.r.lo, b.r.lo), zipUpperOfBlocks(a.r.hi, b.r.hi)};
  else
    return shuffle(a, b, [](int i) { return i / kBlock * kBlock + (i % kBlock + kBlock) / 2 + i % 2 * N; });
}

}  // namespace zep::ZEP_VARIANT
