// Lanes that change their type. widen() and convert() keep every number, saturate() takes the nearest.
#pragma once

#include "simd/operations.h"
#include "simd/shuffles.h"

namespace zep::ZEP_VARIANT {

// To lanes of twice the width.
#define ZEP_WIDEN(T, U, instruction)                                                        \
  template <int N>                                                                          \
  ZEP_INLINE Vec<U, N> widen(Vec<T, N> v) {                                                 \
    using V = Vec<U, N>;                                                                    \
    if constexpr (V::kWhole) {                                                              \
      return V([=] { ZEP_RETURN(V::kBytes, instruction, bits(v.r)); }());                   \
    } else if constexpr (v.kBytes > 16) {                                                   \
      return {widen(lower(v)), widen(upper(v))};                                            \
    } else {                                                                                \
      const Vec<T, N> sign = std::is_signed_v<T> ? v >> (8 * sizeof(T) - 1) : Vec<T, N>(0); \
      return {as<U>(zipLower(v, sign)), as<U>(zipUpper(v, sign))};                          \
    }                                                                                       \
  }
ZEP_WIDEN(u8, s16, cvtepu8_epi16)
ZEP_WIDEN(s8, s16, cvtepi8_epi16)
ZEP_WIDEN(u16, s32, cvtepu16_epi32)
ZEP_WIDEN(s16, s32, cvtepi16_epi32)
ZEP_WIDEN(u32, s64, cvtepu32_epi64)
#undef ZEP_WIDEN

#define ZEP_TO_DOUBLE(T, instruction)                                                                  \
  template <int N>                                                                                     \
  ZEP_INLINE Vec<double, N> widen(Vec<T, N> v) {                                                       \
    using V = Vec<double, N>;                                                                          \
    if constexpr (V::kWhole)                                                                           \
      return V([=] { ZEP_RETURN(V::kBytes, instruction, bits(v.r)); }());                              \
    else if constexpr (v.kBytes > 16)                                                                  \
      return {widen(lower(v)), widen(upper(v))};                                                       \
    else                                                                                               \
      return {typename V::Half(_mm_##instruction(bits(v.r))),                                          \
              typename V::Half(_mm_##instruction(bits(as<u64>(zipUpper(as<u64>(v), as<u64>(v))).r)))}; \
  }
ZEP_TO_DOUBLE(float, cvtps_pd)
ZEP_TO_DOUBLE(s32, cvtepi32_pd)
#undef ZEP_TO_DOUBLE

// The same numbers in a type that holds them all; 32-bit integers round to the nearest float.
template <class U, class T, int N>
ZEP_INLINE Vec<U, N> convert(Vec<T, N> v) {
  if constexpr (std::is_same_v<T, U>)
    return v;
  else if constexpr (std::is_same_v<T, s32> && std::is_same_v<U, float>)
    return each<Vec<U, N>>([](auto x) { return __builtin_convertvector(integers(x), decltype(x)); },
                           as<U>(v));
  else
    return convert<U>(widen(v));
}

// Doubles to lanes of half the width; f converts one register.
template <class U, int N, class F>
ZEP_INLINE Vec<U, N> narrowed(Vec<double, N> v, F f) {
  if constexpr (v.kWhole)
    return Vec<U, N>(f(v.r));
  else if constexpr (v.kBytes > 32)
    return join(narrowed<U>(v.r.lo, f), narrowed<U>(v.r.hi, f));
  else  // two numbers in each register
    return Vec<U, N>(_mm_unpacklo_epi64(bits(f(v.r.lo.r)), bits(f(v.r.hi.r))));
}

template <int N>
ZEP_INLINE Vec<float, N> narrow(Vec<double, N> v) {
  return narrowed<float>(v, [](auto x) { ZEP_RETURN(sizeof(x), cvtpd_ps, x); });
}

// Floating-point numbers to 32-bit integers; INT_MIN for what does not fit and for NaN. round() goes to
// the nearest, ties to even (or as the floating-point environment says), truncate() toward zero.
#define ZEP_TO_INTEGER(name, from_float, from_double)                               \
  template <int N>                                                                  \
  ZEP_INLINE Vec<s32, N> name(Vec<float, N> v) {                                    \
    const auto f = [](auto x) { ZEP_RETURN(sizeof(x), from_float, x); };            \
    return as<s32>(each<Vec<float, N>>(f, v));                                      \
  }                                                                                 \
  template <int N>                                                                  \
  ZEP_INLINE Vec<s32, N> name(Vec<double, N> v) {                                   \
    return narrowed<s32>(v, [](auto x) { ZEP_RETURN(sizeof(x), from_double, x); }); \
  }
ZEP_TO_INTEGER(round, cvtps_epi32, cvtpd_epi32)
ZEP_TO_INTEGER(truncate, cvttps_epi32, cvttpd_epi32)
#undef ZEP_TO_INTEGER

// ---- To narrower integers

// The instructions pack two registers in each 128-bit block apart; packBlocks<U> gives them one name.
template <class U, class V>
ZEP_INLINE auto packBlocks(V a, V b) {
  using R = Vec<U, 2 * V::kCount>;
  const auto f = [](auto x, auto y) {
    if constexpr (std::is_same_v<U, u8>) {
      ZEP_RETURN(sizeof(x), packus_epi16, bits(x), bits(y));
    } else if constexpr (std::is_same_v<U, s8>) {
      ZEP_RETURN(sizeof(x), packs_epi16, bits(x), bits(y));
    } else if constexpr (std::is_same_v<U, s16>) {
      ZEP_RETURN(sizeof(x), packs_epi32, bits(x), bits(y));
    } else {
      ZEP_RETURN(sizeof(x), packus_epi32, bits(x), bits(y));
    }
  };
  if constexpr (std::is_same_v<U, u16> && kVariant < 2)  // as signed numbers, 0x8000 lower
    return as<u16>(packBlocks<s16>(max(a, 0) - 0x8000, max(b, 0) - 0x8000)) ^ 0x8000;
  else
    return each<R>(f, a, b);
}

// Packing K registers block by block leaves K parts in every 128-bit block: this puts them in order.
template <class Part, int K, class T, int N>
ZEP_INLINE Vec<T, N> unblock(Vec<T, N> v) {
  constexpr int kBlocks = sizeof(v) / 16;
  const auto parts = as<Part>(v);
  return as<T>(shuffle(parts, parts, [](int i) { return i % kBlocks * K + i / kBlocks; }));
}

// The nearest number that U has.
template <class U, class T, int N>
ZEP_INLINE Vec<U, N> saturate(Vec<T, N> v) {
  if constexpr (std::is_same_v<T, U>) {
    return v;
  } else if constexpr (!Vec<U, N>::kWhole) {
    return {saturate<U>(lower(v)), saturate<U>(upper(v))};
  } else if constexpr (sizeof(T) == 4 && sizeof(U) == 1) {
    const auto lo = lower(v), hi = upper(v);
    return unblock<u32, 4>(
        packBlocks<U>(packBlocks<s16>(lower(lo), upper(lo)), packBlocks<s16>(lower(hi), upper(hi))));
  } else {
    return unblock<u64, 2>(packBlocks<U>(lower(v), upper(v)));
  }
}

// 255 where a lane is set, 0 elsewhere.
template <class T, int N>
ZEP_INLINE Vec<u8, N> bytes(Mask<T, N> m) requires(sizeof(T) <= 4) {
  const auto lanes = each<Vec<T, N>>([](auto x) { return x; }, m);
  if constexpr (sizeof(T) == 1)
    return as<u8>(lanes);
  else if constexpr (kVariant >= 5 && N <= 64)
    return Vec<u8, N>([m] { ZEP_RETURN(N, movm_epi8, laneBits(m)); }());
  else
    return as<u8>(saturate<s8>(as<std::conditional_t<sizeof(T) == 2, s16, s32>>(lanes)));
}

// The reverse of laneBits(): lane i is set where bit kFirst + i is.
template <int N, int kFirst = 0>
ZEP_INLINE Mask<u8, N> lanesWhere(u64 laneBits) {
  if constexpr (!Mask<u8, N>::kWhole) {
    return {lanesWhere<N / 2, kFirst>(laneBits), lanesWhere<N / 2, kFirst + N / 2>(laneBits)};
  } else if constexpr (kVariant >= 5) {
    return Mask<u8, N>(integers(Vec<u8, N>([=] { ZEP_RETURN(N, movm_epi8, laneBits >> kFirst); }()).r));
  } else {
    const auto all = as<u8>(Vec<u64, N / 8>(laneBits));
    const auto own = [all] {  // each byte eight times
      if constexpr (kVariant > 0)
        return shuffle(all, all, [](int i) { return i / 16 * 16 + (kFirst + i) / 8; });
      const auto twice = as<u16>(zipLower(all, all));
      const auto fourTimes = as<u32>(kFirst < 32 ? zipLower(twice, twice) : zipUpper(twice, twice));
      return as<u8>(kFirst % 32 < 16 ? zipLower(fourTimes, fourTimes) : zipUpper(fourTimes, fourTimes));
    }();
    const auto bit = as<u8>(Vec<u64, N / 8>(0x8040201008040201));
    return (own & bit) == bit;
  }
}

// f on lanes of twice the width, and back; the results must fit a signed lane, and what is above the narrow
// one saturates. Cheaper than conversions, as the lanes are out of order meanwhile: f must treat them all
// alike.
template <class F, class T, int N, class... V>
ZEP_INLINE Vec<T, N> inWiderLanes(F f, Vec<T, N> a, V... more) {
  using Wide = std::conditional_t<sizeof(T) == 1, u16, u32>;
  using Signed = std::make_signed_t<Wide>;
  const auto low = [](Vec<T, N> v) { return as<Wide>(zipLowerOfBlocks(v, Vec<T, N>(0))); };
  const auto high = [](Vec<T, N> v) { return as<Wide>(zipUpperOfBlocks(v, Vec<T, N>(0))); };
  return packBlocks<T>(as<Signed>(f(low(a), low(more)...)), as<Signed>(f(high(a), high(more)...)));
}

}  // namespace zep::ZEP_VARIANT
