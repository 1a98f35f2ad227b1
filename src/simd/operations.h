// What happens lane by lane, beyond the operators, and what brings all lanes together.
#pragma once

#include "simd/vector.h"

namespace zep::ZEP_VARIANT {

// 0, 1, 2 ...
template <class V>
ZEP_INLINE V laneNumbers() {
  typename V::Lane numbers[V::kCount];
  for (int i = 0; i < V::kCount; ++i) numbers[i] = typename V::Lane(i);
  return load<V::kCount>(numbers);
}

template <class T, int N>
ZEP_INLINE Vec<T, N> select(Mask<T, N> m, Like<Vec<T, N>> a, Like<Vec<T, N>> b) {
  return each<Vec<T, N>>([](auto c, auto x, auto y) { return c ? x : y; }, m, a, b);
}

template <class T, int N>
ZEP_INLINE Vec<T, N> min(Vec<T, N> a, Like<Vec<T, N>> b) requires(std::is_integral_v<T>) {
  if constexpr (kVariant < 2 && std::is_same_v<T, u16>)  // no instruction, nor a comparison
    return a - subtractSaturated(a, b);
  else
    return each<Vec<T, N>>([](auto x, auto y) { return x < y ? x : y; }, a, b);
}

template <class T, int N>
ZEP_INLINE Vec<T, N> max(Vec<T, N> a, Like<Vec<T, N>> b) requires(std::is_integral_v<T>) {
  return each<Vec<T, N>>([](auto x, auto y) { return x > y ? x : y; }, a, b);
}

// An instruction each: our name, the lanes of the operands and of the result, the intrinsic less its _mm_.
#define ZEP_UNARY(name, T, U, instruction)                                                  \
  template <int N>                                                                          \
  ZEP_INLINE Vec<U, N> name(Vec<T, N> a) {                                                  \
    return each<Vec<U, N>>([](auto x) { ZEP_RETURN(sizeof(x), instruction, bits(x)); }, a); \
  }
#define ZEP_BINARY(name, T, U, instruction)                                                             \
  template <int N>                                                                                      \
  ZEP_INLINE auto name(Vec<T, N> a, Like<Vec<T, N>> b) {                                                \
    using R = Vec<U, int(N * sizeof(T) / sizeof(U))>;                                                   \
    return each<R>([](auto x, auto y) { ZEP_RETURN(sizeof(x), instruction, bits(x), bits(y)); }, a, b); \
  }
ZEP_UNARY(sqrt, float, float, sqrt_ps)
ZEP_UNARY(sqrt, double, double, sqrt_pd)
ZEP_BINARY(min, float, float, min_ps)  // these four return b where either lane is NaN or both are zeros
ZEP_BINARY(min, double, double, min_pd)
ZEP_BINARY(max, float, float, max_ps)
ZEP_BINARY(max, double, double, max_pd)
ZEP_BINARY(addSaturated, u8, u8, adds_epu8)
ZEP_BINARY(addSaturated, s8, s8, adds_epi8)
ZEP_BINARY(addSaturated, u16, u16, adds_epu16)
ZEP_BINARY(addSaturated, s16, s16, adds_epi16)
ZEP_BINARY(subtractSaturated, u8, u8, subs_epu8)
ZEP_BINARY(subtractSaturated, s8, s8, subs_epi8)
ZEP_BINARY(subtractSaturated, u16, u16, subs_epu16)
ZEP_BINARY(subtractSaturated, s16, s16, subs_epi16)
ZEP_BINARY(averageUp, u8, u8, avg_epu8)
ZEP_BINARY(averageUp, u16, u16, avg_epu16)
ZEP_BINARY(multiplyHigh, s16, s16, mulhi_epi16)
ZEP_BINARY(multiplyHigh, u16, u16, mulhi_epu16)
ZEP_BINARY(multiplyAddPairs, s16, s32, madd_epi16)
ZEP_BINARY(sumDifferences, u8, u64, sad_epu8)  // of eight bytes each
#undef ZEP_UNARY
#undef ZEP_BINARY

template <class T, int N>
ZEP_INLINE Vec<T, N> abs(Vec<T, N> v) requires(std::is_floating_point_v<T>) {
  return each<Vec<T, N>>([](auto x) { return integers(x) & ~integers(-decltype(x){}); }, v);
}

template <int N>
ZEP_INLINE Vec<s16, N> abs(Vec<s16, N> v) {
  if constexpr (kVariant == 0)
    return max(v, -v);
  else
    return each<Vec<s16, N>>([](auto x) { ZEP_RETURN(sizeof(x), abs_epi16, bits(x)); }, v);
}

// a * b / 2^15, rounded; a is below 2^15 and b below 2^14.
template <int N>
ZEP_INLINE Vec<u16, N> multiplyRounded(Vec<u16, N> a, Like<Vec<u16, N>> b) {
  if constexpr (kVariant == 0)
    return averageUp(multiplyHigh(a, b << 2), 0);
  else
    return each<Vec<u16, N>>([](auto x, auto y) { ZEP_RETURN(sizeof(x), mulhrs_epi16, bits(x), bits(y)); }, a,
                             b);
}

// The sum of each byte at an even place and the one behind it.
template <int N>
ZEP_INLINE Vec<u16, N / 2> sumPairs(Vec<u8, N> v) {
  if constexpr (kVariant == 0)
    return (as<u16>(v) & 0xFF) + (as<u16>(v) >> 8);
  else
    return each<Vec<u16, N / 2>>(
        [](auto x, auto y) { ZEP_RETURN(sizeof(x), maddubs_epi16, bits(x), bits(y)); }, v, Vec<u8, N>(1));
}

// f of each lane, one after the other. Tables are read like this: the instructions that do it at once are no
// faster.
template <class T, int N, class F>
ZEP_INLINE auto eachLane(Vec<T, N> v, F f) {
  using U = decltype(f(T()));
  if constexpr (v.kBytes > 16)
    return join(eachLane(lower(v), f), eachLane(upper(v), f));
  else if constexpr (N == 2)
    return Vec<U, 2>(Register<U, 2>{f(v.r[0]), f(v.r[1])});
  else if constexpr (sizeof(U) == 8)
    return join(Vec<U, 2>(Register<U, 2>{f(v.r[0]), f(v.r[1])}),
                Vec<U, 2>(Register<U, 2>{f(v.r[2]), f(v.r[3])}));
  else
    return Vec<U, 4>(Register<U, 4>{f(v.r[0]), f(v.r[1]), f(v.r[2]), f(v.r[3])});
}

// a * b + c, rounded once; from variant 4 on.
template <class T, int N>
ZEP_INLINE Vec<T, N> fma(Vec<T, N> a, Like<Vec<T, N>> b, Like<Vec<T, N>> c) {
  return each<Vec<T, N>>(
      [](auto x, auto y, auto z) {
        if constexpr (sizeof(T) == 4) {
          ZEP_RETURN(sizeof(x), fmadd_ps, x, y, z);
        } else {
          ZEP_RETURN(sizeof(x), fmadd_pd, x, y, z);
        }
      },
      a, b, c);
}

// a * b + c as the variant does it best: rounded once from variant 4 on, else twice.
template <class T, int N>
ZEP_INLINE Vec<T, N> multiplyAdd(Vec<T, N> a, Like<Vec<T, N>> b, Like<Vec<T, N>> c) {
  if constexpr (kVariant >= 4)
    return fma(a, b, c);
  else
    return a * b + c;
}

ZEP_INLINE float multiplyAdd(float a, float b, float c) {
  return kVariant >= 4 ? __builtin_fmaf(a, b, c) : a * b + c;
}
ZEP_INLINE double multiplyAdd(double a, double b, double c) {
  return kVariant >= 4 ? __builtin_fma(a, b, c) : a * b + c;
}

// For exponentials; from variant 5 on. a * b + c, rounded once and toward zero:
template <int N>
ZEP_INLINE Vec<float, N> fmaTowardZero(Vec<float, N> a, Like<Vec<float, N>> b, Like<Vec<float, N>> c) {
  return each<Vec<float, N>>(
      [](auto x, auto y, auto z) {
        return _mm512_fmadd_round_ps(x, y, z, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC);
      },
      a, b, c);
}
// a * 2^floor(n), rounded once:
template <int N>
ZEP_INLINE Vec<float, N> scaleByPower(Vec<float, N> a, Vec<float, N> n) {
  return each<Vec<float, N>>([](auto x, auto y) { return _mm512_scalef_ps(x, y); }, a, n);
}
// The entries of a table of 32 that the low five bits of each lane name:
template <int N>
ZEP_INLINE Vec<float, N> lookUp(const float* table, Vec<u32, N> i) {
  return each<Vec<float, N>>(
      [table](auto x) {
        return _mm512_permutex2var_ps(_mm512_loadu_ps(table), bits(x), _mm512_loadu_ps(table + 16));
      },
      i);
}

// The processor's estimate of 1 / x, right to 11 bits and the same for vectors of all sizes.
template <int N>
ZEP_INLINE Vec<float, N> estimatedReciprocal(Vec<float, N> x) {
  if constexpr (x.kBytes > 32)
    return join(estimatedReciprocal(lower(x)), estimatedReciprocal(upper(x)));
  else
    return each<Vec<float, N>>([](auto v) { ZEP_RETURN(sizeof(v), rcp_ps, v); }, x);
}

// The processor's estimate of 1 / sqrt(x), for positive normal numbers: about 12 bits.
template <int N>
ZEP_INLINE Vec<float, N> estimatedReciprocalRoot(Vec<float, N> x) {
  return each<Vec<float, N>>(
      [](auto r) {
        if constexpr (sizeof(r) == 64) {
          return _mm512_rsqrt14_ps(r);
        } else {
          ZEP_RETURN(sizeof(r), rsqrt_ps, r);
        }
      },
      x);
}

// The square roots of positive normal numbers, right to the last bit or two: from the processor's estimate,
// which takes half the time of the exact instruction.
template <int N>
ZEP_INLINE Vec<float, N> refinedRoot(Vec<float, N> x) {
  const auto estimate = estimatedReciprocalRoot(x);
  if constexpr (kVariant >= 4) {
    const auto error = fma(-estimate, estimate * x, 1);
    return x * fma(fma(error, 0.375f, 0.5f), estimate * error, estimate);
  } else {
    const auto root = x * estimate;
    return (estimate * root - 3) * (root * -0.5f);
  }
}

// ---- All lanes together

// Bit i is set where lane i is.
template <class T, int N>
ZEP_INLINE u64 laneBits(Mask<T, N> m) {
  if constexpr (!m.kWhole) {
    return laneBits(m.r.lo) | laneBits(m.r.hi) << N / 2;
  } else if constexpr (sizeof(m) == 64) {
    if constexpr (sizeof(T) == 1) return _mm512_movepi8_mask(bits(m.r));
    if constexpr (sizeof(T) == 2) return _mm512_movepi16_mask(bits(m.r));
    if constexpr (sizeof(T) == 4) return _mm512_movepi32_mask(bits(m.r));
    if constexpr (sizeof(T) == 8) return _mm512_movepi64_mask(bits(m.r));
  } else {
    const auto signs = [m] {
      if constexpr (sizeof(T) == 1) {
        ZEP_RETURN(sizeof(m), movemask_epi8, bits(m.r));
      } else if constexpr (sizeof(T) == 4) {
        ZEP_RETURN(sizeof(m), movemask_ps, bits(m.r));
      } else if constexpr (sizeof(T) == 8) {
        ZEP_RETURN(sizeof(m), movemask_pd, bits(m.r));
      } else if constexpr (sizeof(m) == 16) {  // 16-bit lanes have no instruction of their own
        return _mm_movemask_epi8(_mm_packs_epi16(bits(m.r), __m128i{}));
      } else {
        const __m256i lanes = bits(m.r);
        return _mm_movemask_epi8(
            _mm_packs_epi16(_mm256_castsi256_si128(lanes), _mm256_extracti128_si256(lanes, 1)));
      }
    };
    return u32(signs());
  }
}

template <class T, int N>
ZEP_INLINE bool any(Mask<T, N> m) {
  if constexpr (m.kWhole)
    return laneBits(m) != 0;
  else
    return any(m.r.lo | m.r.hi);
}

// Whether v has anything but zeros. AVX-512 needs two instructions for it, and five by way of a Mask.
template <class T, int N>
ZEP_INLINE bool anyBit(Vec<T, N> v) {
  static_assert(std::is_integral_v<T>);
  if constexpr (kVariant < 5)
    return any(v != 0);
  else if constexpr (!v.kWhole)
    return anyBit(v.r.lo | v.r.hi);
  else if constexpr (v.kBytes == 64)
    return _mm512_test_epi32_mask(bits(v.r), bits(v.r)) != 0;
  else if constexpr (v.kBytes == 32)
    return !_mm256_testz_si256(bits(v.r), bits(v.r));
  else
    return !_mm_testz_si128(bits(v.r), bits(v.r));
}

template <class T, int N>
ZEP_INLINE bool all(Mask<T, N> m) {
  if constexpr (m.kWhole)
    return laneBits(m) == ~u64{0} >> (64 - N);
  else
    return all(m.r.lo & m.r.hi);
}

// The halves are added to each other until one lane is left: an order that no variant changes.
template <class T, int N>
ZEP_INLINE T sum(Vec<T, N> v) {
  if constexpr (v.kBytes > 16)
    return sum(lower(v) + upper(v));
  else if constexpr (N == 2)
    return v.r[0] + v.r[1];
  else
    return (v.r[0] + v.r[2]) + (v.r[1] + v.r[3]);
}

}  // namespace zep::ZEP_VARIANT
