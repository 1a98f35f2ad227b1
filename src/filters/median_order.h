// The order of pixels, as integers that compare as the pixels do.
#pragma once

#include "primitives/memory.h"
#include "simd/constants.h"
#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// What is compared instead of T: doubles in the order of their bits, which gives every NaN and both zeros a
// place. Before SSE4.1 there is no minimum of u16.
template <class T>
using Key = std::conditional_t<std::is_same_v<T, double>, s64,
                               std::conditional_t<std::is_same_v<T, u16> && (kVariant < 2), s16, T>>;

// Pixels as what is compared, or back again: the same bits have to turn.
template <class K, class T, int N>
Vec<K, N> reordered(Vec<T, N> v) {
  if constexpr (std::is_same_v<K, T>) {
    return v;
  } else if constexpr (sizeof(T) == 2) {
    return as<K>(v) ^ K(-0x8000);
  } else if constexpr (sizeof(T) == 4) {
    return as<K>(as<s32>(v) ^ ((as<s32>(v) >> 31) & 0x7FFFFFFF));
  } else if constexpr (kVariant < 2) {  // has no comparison of 64 bits
    const auto signs = shuffleGroups<2>(as<s32>(v) >> 31, [](int) { return 1; });
    return as<K>(as<s64>(v) ^ (as<s64>(signs) & INT64_MAX));
  } else {
    const auto bits = as<s64>(v);
    return as<K>(select(bits < 0, bits ^ INT64_MAX, bits));
  }
}

template <class T>
using OrderBits = std::make_unsigned_t<BitsOf<T>>;
template <class T>
constexpr OrderBits<T> kTopBit = OrderBits<T>(1) << (8 * sizeof(T) - 1);

// The place of a pixel in that order, as a number without a sign. Every NaN has its place, and -0 is below 0.
template <class T>
ZEP_INLINE u64 orderOf(T pixel) {
  const auto bits = __builtin_bit_cast(OrderBits<T>, pixel);
  if constexpr (std::is_floating_point_v<T>)
    return bits & kTopBit<T> ? OrderBits<T>(~bits) : bits | kTopBit<T>;
  else
    return std::is_signed_v<T> ? bits ^ kTopBit<T> : bits;
}
// The pixel at that place.
template <class T>
T pixelOf(u64 order) {
  OrderBits<T> bits(order);
  if (std::is_floating_point_v<T> && !(bits & kTopBit<T>))
    bits = ~bits;
  else if (std::is_signed_v<T>)
    bits ^= kTopBit<T>;
  return __builtin_bit_cast(T, bits);
}

}  // namespace zep::ZEP_VARIANT
