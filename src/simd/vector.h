// The vector layer: one vocabulary for the kernels of all variants.
//
// Vec<T, N> holds N lanes of T, whatever the registers of the variant are: one register where N lanes
// fit, and two halves otherwise. A kernel chooses N and never names the width of a register. This file
// has the type, its operators and its ways to memory; operations.h, shuffles.h and conversions.h the rest.
#pragma once

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"  // of "undefined" registers that intrinsics begin with
#pragma GCC diagnostic ignored "-Wuninitialized"
#include <immintrin.h>
#pragma GCC diagnostic pop

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "core/inline.h"

namespace zep::ZEP_VARIANT {

inline constexpr int kVariant = ZEP_LEVEL;

using u8 = std::uint8_t;
using s8 = std::int8_t;
using u16 = std::uint16_t;
using s16 = std::int16_t;
using u32 = std::uint32_t;
using s32 = std::int32_t;
using u64 = std::uint64_t;
using s64 = std::int64_t;

// Variant 3 has wide registers too, but only floating-point operations on them, and ways to memory. char is
// for what is moved and never calculated with: 64 bytes at a time are no faster there than 32, and up to half
// as fast where the two rows happen to lie badly.
template <class T>
inline constexpr int kRegisterBytes = std::is_same_v<T, char> ? (kVariant >= 3 ? 32 : 16)
                                      : kVariant >= 5         ? 64
                                      : kVariant >= 4         ? 32
                                      : kVariant == 3 && std::is_floating_point_v<T> ? 32
                                                                                     : 16;
// The lanes of one register: what most kernels work on at a time.
template <class T>
inline constexpr int kLanes = kRegisterBytes<T> / int(sizeof(T));

template <class T, int N>
struct RegisterOf {
  typedef T type __attribute__((vector_size(N * sizeof(T))));
  typedef T in_memory __attribute__((vector_size(N * sizeof(T)), aligned(1), may_alias));
};
template <class T, int N>
using Register = typename RegisterOf<T, N>::type;

template <class Half>
struct Halves {
  Half lo, hi;
};

// Calls f once for each register of the operands: the operations below are written for one.
template <class R, class F, class... V>
ZEP_INLINE R each(F f, V... v) {
  if constexpr (R::kWhole)
    return R(f(v.r...));
  else
    return R(each<typename R::Half>(f, v.r.lo...), each<typename R::Half>(f, v.r.hi...));
}

// The bits of a register as integers of the same width.
template <class Raw>
ZEP_INLINE auto integers(Raw x) {
  return (decltype(x < x))x;
}

// For sums and products: those of signed integers wrap around too.
template <class Raw>
ZEP_INLINE auto wrapping(Raw x) {
  using T = std::remove_reference_t<decltype(x[0])>;
  if constexpr (std::is_integral_v<T>)
    return (Register<std::make_unsigned_t<T>, sizeof(x) / sizeof(T)>)x;
  else
    return x;
}

#define ZEP_ARITHMETIC(op)                                                             \
  ZEP_INLINE friend Vec operator op(Vec a, Vec b) {                                    \
    return each<Vec>([](auto x, auto y) { return wrapping(x) op wrapping(y); }, a, b); \
  }
#define ZEP_COMPARISON(op)                                       \
  ZEP_INLINE friend M operator op(Vec a, Vec b) {                \
    return each<M>([](auto x, auto y) { return x op y; }, a, b); \
  }
#define ZEP_BITWISE(V, op)                                                           \
  ZEP_INLINE friend V operator op(V a, V b) {                                        \
    return each<V>([](auto x, auto y) { return integers(x) op integers(y); }, a, b); \
  }

// The lanes that a comparison of two Vec<T, N> holds for: all bits of such a lane are set.
template <class T, int N>
struct Mask {
  static constexpr bool kWhole = N * int(sizeof(T)) <= kRegisterBytes<T>;
  using Half = Mask<T, N / 2>;
  using Raw = decltype(integers(Register<T, N>{}));
  std::conditional_t<kWhole, Raw, Halves<Half>> r;

  ZEP_INLINE explicit Mask(Raw x) requires(kWhole) : r(x) {}
  ZEP_INLINE Mask(Half lo, Half hi) requires(!kWhole) : r{lo, hi} {}

  ZEP_BITWISE(Mask, &)
  ZEP_BITWISE(Mask, |)
  ZEP_INLINE friend Mask operator~(Mask a) {
    return each<Mask>([](auto x) { return ~x; }, a);
  }
};

template <class T, int N = kLanes<T>>
struct Vec {
  using Lane = T;
  static constexpr int kCount = N;
  static constexpr int kBytes = N * int(sizeof(T));
  static constexpr bool kWhole = kBytes <= kRegisterBytes<T>;
  static_assert(kBytes >= 16, "a vector fills at least one 128-bit register: ask for more lanes");
  using Half = Vec<T, N / 2>;
  using Raw = Register<T, N>;
  using M = Mask<T, N>;
  std::conditional_t<kWhole, Raw, Halves<Half>> r;

  Vec() = default;
  ZEP_INLINE Vec(T x) {  // in every lane
    if constexpr (kWhole)
      r = x - Raw{};
    else
      r = {Half(x), Half(x)};
  }
  template <class R>  // the bits of any register of this size
  ZEP_INLINE explicit Vec(R x) requires(kWhole && sizeof(R) == kBytes) : r((Raw)x) {}
  ZEP_INLINE Vec(Half lo, Half hi) requires(!kWhole) : r{lo, hi} {}

  ZEP_ARITHMETIC(+)
  ZEP_ARITHMETIC(-)
  ZEP_ARITHMETIC(*)
  ZEP_ARITHMETIC(/)
  ZEP_COMPARISON(<)
  ZEP_COMPARISON(>)
  ZEP_COMPARISON(<=)
  ZEP_COMPARISON(>=)
  ZEP_COMPARISON(==)
  ZEP_COMPARISON(!=)
  ZEP_BITWISE(Vec, &)  // floating-point numbers too
  ZEP_BITWISE(Vec, |)
  ZEP_BITWISE(Vec, ^)
  ZEP_INLINE friend Vec operator<<(Vec a, int n) {
    return each<Vec>([n](auto x) { return x << n; }, a);
  }
  ZEP_INLINE friend Vec operator>>(Vec a, int n) {
    if constexpr (std::is_same_v<T, u8>)  // no instruction: shift pairs, and drop what crosses over
      return each<Vec>([n](auto x) { return (Register<u16, sizeof(x) / 2>)x >> n; }, a) & Vec(T(0xFF >> n));
    else
      return each<Vec>([n](auto x) { return x >> n; }, a);
  }
  ZEP_INLINE Vec operator-() const {
    return each<Vec>([](auto x) { return -wrapping(x); }, *this);
  }
  ZEP_INLINE Vec& operator+=(Vec b) { return *this = *this + b; }
};

#undef ZEP_ARITHMETIC
#undef ZEP_COMPARISON
#undef ZEP_BITWISE

// An operand whose type follows from another one, so that it may be a number.
template <class V>
using Like = std::type_identity_t<V>;

// ---- Instructions

// A register as whichever type of the same size an intrinsic takes.
template <class Raw>
struct Bits {
  Raw raw;
  template <class R>
  ZEP_INLINE operator R() const requires(sizeof(R) == sizeof(Raw)) {
    return (R)raw;
  }
};
template <class Raw>
ZEP_INLINE Bits<Raw> bits(Raw x) {
  return {x};
}

// Returns the result of an intrinsic: _mm_, _mm256_ or _mm512_ as the register has 16, 32 or 64 bytes.
#define ZEP_RETURN(bytes, instruction, ...)   \
  if constexpr (bytes == 64)                  \
    return _mm512_##instruction(__VA_ARGS__); \
  else if constexpr (bytes == 32)             \
    return _mm256_##instruction(__VA_ARGS__); \
  else                                        \
    return _mm_##instruction(__VA_ARGS__)

// ---- Halves, and the same bits as lanes of another type

template <class T, int N>
ZEP_INLINE Vec<T, N / 2> lower(Vec<T, N> v) {
  if constexpr (!v.kWhole)
    return v.r.lo;
  else if constexpr (v.kBytes == 64)
    return Vec<T, N / 2>(_mm512_castsi512_si256(bits(v.r)));
  else
    return Vec<T, N / 2>(_mm256_castsi256_si128(bits(v.r)));
}

template <class T, int N>
ZEP_INLINE Vec<T, N / 2> upper(Vec<T, N> v) {
  if constexpr (!v.kWhole)
    return v.r.hi;
  else if constexpr (v.kBytes == 64)
    return Vec<T, N / 2>(_mm512_extracti64x4_epi64(bits(v.r), 1));
  else
    return Vec<T, N / 2>(_mm256_extractf128_si256(bits(v.r), 1));
}

template <class T, int N>
ZEP_INLINE Vec<T, 2 * N> join(Vec<T, N> lo, Vec<T, N> hi) {
  using V = Vec<T, 2 * N>;
  if constexpr (!V::kWhole)
    return V(lo, hi);
  else if constexpr (V::kBytes == 64)
    return V(_mm512_inserti64x4(_mm512_castsi256_si512(bits(lo.r)), bits(hi.r), 1));
  else
    return V(_mm256_insertf128_si256(_mm256_castsi128_si256(bits(lo.r)), bits(hi.r), 1));
}

template <class T, int N>
ZEP_INLINE T firstLane(Vec<T, N> v) {
  if constexpr (v.kWhole)
    return v.r[0];
  else
    return firstLane(v.r.lo);
}

template <class U, class T, int N>
ZEP_INLINE auto as(Vec<T, N> v) {
  using V = Vec<U, int(N * sizeof(T) / sizeof(U))>;
  if constexpr (V::kWhole && v.kWhole)
    return V(v.r);
  else
    return join(as<U>(lower(v)), as<U>(upper(v)));
}

// ---- Memory. No function touches a byte outside of the lanes that it is asked for.

template <int N, class T>
ZEP_INLINE Vec<T, N> load(const T* from) {
  if constexpr (Vec<T, N>::kWhole)
    return Vec<T, N>(*reinterpret_cast<const typename RegisterOf<T, N>::in_memory*>(from));
  else
    return {load<N / 2>(from), load<N / 2>(from + N / 2)};
}

// Keeps a loaded vector in its register. The compiler would rather load it again for each instruction that
// uses it, which costs twice where it crosses a cache line.
template <class T, int N>
ZEP_INLINE Vec<T, N> inRegister(Vec<T, N> v) {
  return each<Vec<T, N>>(
      [](auto x) {
        asm("" : "+v"(x));
        return x;
      },
      v);
}

template <std::floating_point T>
ZEP_INLINE T inRegister(T x) {
  asm("" : "+x"(x));
  return x;
}

// The same address, of which the compiler knows nothing. It would rather keep what overlapping vectors share,
// in registers that it does not have.
template <class T>
ZEP_INLINE T* hidden(T* p) {
  asm("" : "+r"(p));
  return p;
}

template <class T, int N>
ZEP_INLINE void store(T* to, Vec<T, N> v) {
  if constexpr (v.kWhole)
    *reinterpret_cast<typename RegisterOf<T, N>::in_memory*>(to) = v.r;
  else
    store(to, v.r.lo), store(to + N / 2, v.r.hi);
}

// Past the caches; `to` is aligned to the register.
template <class T, int N>
ZEP_INLINE void stream(T* to, Vec<T, N> v) {
  if constexpr (!v.kWhole)
    stream(to, v.r.lo), stream(to + N / 2, v.r.hi);
  else if constexpr (v.kBytes == 64)
    _mm512_stream_si512((__m512i*)to, bits(v.r));
  else if constexpr (v.kBytes == 32)
    _mm256_stream_si256((__m256i*)to, bits(v.r));
  else
    _mm_stream_si128((__m128i*)to, bits(v.r));
}

// 0 to 8 bytes as the low end of a number. The pieces overlap and are put together in registers: a load
// cannot take over several stores that are still on their way.
ZEP_INLINE u64 loadUpTo8(const char* from, int bytes) {
  const auto at = [from]<class P>(P piece, int i) -> u64 {
    __builtin_memcpy(&piece, from + i, sizeof(P));
    return piece;
  };
  if (bytes >= 8) return at(u64{}, 0);
  if (bytes >= 4) return at(u32{}, 0) | at(u32{}, bytes - 4) << 8 * (bytes - 4);
  if (bytes >= 2) return at(u16{}, 0) | at(u8{}, bytes - 1) << 8 * (bytes - 1);
  return bytes ? at(u8{}, 0) : 0;
}

// 0 to 16 bytes as the low end of a register, or as the high end; the others are zero.
ZEP_INLINE __m128i loadFew(const void* from, int bytes) {
  const auto* at = static_cast<const char*>(from);
  if (bytes <= 8) return _mm_cvtsi64_si128(loadUpTo8(at, bytes));
  return _mm_set_epi64x(loadUpTo8(at + bytes - 8, 8) >> 8 * (16 - bytes), loadUpTo8(at, 8));
}
ZEP_INLINE __m128i loadFewHigh(const void* from, int bytes) {
  const auto* at = static_cast<const char*>(from);
  if (bytes == 0) return __m128i{};
  if (bytes <= 8) return _mm_set_epi64x(loadUpTo8(at, bytes) << 8 * (8 - bytes), 0);
  return _mm_set_epi64x(loadUpTo8(at + bytes - 8, 8), loadUpTo8(at, 8) << 8 * (16 - bytes));
}

// The first 0 to 16 bytes of v.
ZEP_INLINE void storeFew(void* to, __m128i v, int bytes) {
  if (bytes >= 16) return _mm_storeu_si128(static_cast<__m128i*>(to), v);
  auto* next = static_cast<char*>(to);
  u64 left = _mm_cvtsi128_si64(v);
  const auto put = [&]<class P>(P piece) {
    if (!(bytes & sizeof(P))) return;
    piece = P(left);
    __builtin_memcpy(next, &piece, sizeof(P));
    next += sizeof(P);
    left = sizeof(P) == 8 ? _mm_cvtsi128_si64(_mm_unpackhi_epi64(v, v)) : left >> 8 * sizeof(P) % 64;
  };
  put(u64{}), put(u32{}), put(u16{}), put(u8{});
}

// The first `count` lanes, 0 <= count <= N; the others are zero.
template <int N, class T>
ZEP_INLINE Vec<T, N> load(const T* from, int count) {
  using V = Vec<T, N>;
  constexpr int kHalf = N / 2;
  if constexpr (kVariant >= 5 && V::kWhole)
    return V([=] { ZEP_RETURN(V::kBytes, maskz_loadu_epi8, _bzhi_u64(~u64{0}, count * sizeof(T)), from); }());
  else if constexpr (V::kBytes == 16)
    return V(loadFew(from, count * sizeof(T)));
  else
    return join(load<kHalf>(from, count < kHalf ? count : kHalf),
                load<kHalf>(from + kHalf, count < kHalf ? 0 : count - kHalf));
}

// `count` elements as the last lanes of one register; the others are zero.
template <int N, class T>
ZEP_INLINE Vec<T, N> loadHigh(const T* from, int count) {
  using V = Vec<T, N>;
  if constexpr (kVariant >= 5) {
    const int unused = V::kBytes - count * int(sizeof(T));
    const auto* first = reinterpret_cast<const char*>(reinterpret_cast<std::uintptr_t>(from) - unused);
    return V([=] { ZEP_RETURN(V::kBytes, maskz_loadu_epi8, unused < 64 ? ~u64{0} << unused : 0, first); }());
  } else {
    static_assert(V::kBytes == 16);
    return V(loadFewHigh(from, count * sizeof(T)));
  }
}

template <class T, int N>
ZEP_INLINE void store(T* to, Vec<T, N> v, int count) {
  if constexpr (kVariant >= 5 && v.kWhole) {
    ZEP_RETURN(v.kBytes, mask_storeu_epi8, to, _bzhi_u64(~u64{0}, count * sizeof(T)), bits(v.r));
  } else if constexpr (v.kBytes == 16) {
    storeFew(to, bits(v.r), count * sizeof(T));
  } else {
    constexpr int kHalf = N / 2;
    store(to, lower(v), count < kHalf ? count : kHalf);
    store(to + kHalf, upper(v), count < kHalf ? 0 : count - kHalf);
  }
}

}  // namespace zep::ZEP_VARIANT
