// The arithmetic of images: what an operation does to a pixel, and what a scale factor does to its result.
//
// The first operand is the constant or the first image; a difference is second - first. Integer results are
// exact, then divided by 2^scaleFactor, rounded to the nearest (ties to even) and saturated.
#pragma once

#include "primitives/memory.h"

namespace zep::ZEP_VARIANT {

// x / 2^shift, to the nearest, for a shift from 1 to the width of x. A tie goes to the even result, or up
// where x has `lost` something (1) when it was halved before. The average adds without losing the carry.
template <class T, int N>
ZEP_INLINE Vec<T, N> shiftRounded(Vec<T, N> x, int shift, Like<Vec<T, N>> lost = 0) {
  const auto up = (x >> shift & 1) | lost;
  if (shift == 1) return (x >> 1) + (x & up);
  return averageUp(x, up + T((1 << (shift - 1)) - 2)) >> (shift - 1);
}
// The same for 1 <= shift <= 17 and any product of two 16-bit numbers, or half of one.
template <int N>
ZEP_INLINE Vec<u32, N> shiftRounded(Vec<u32, N> x, int shift, Like<Vec<u32, N>> lost = 0) {
  const auto up = (x >> shift & 1) | lost;
  return (x + up + ((1u << (shift - 1)) - 1)) >> shift;
}

// x * 2^shift, saturated, for a shift below the width of x.
template <int N>
ZEP_INLINE Vec<u8, N> shiftSaturated(Vec<u8, N> x, int shift) {
  return inWiderLanes([=](auto wide) { return wide << shift; }, x);
}
template <int N>
ZEP_INLINE Vec<u16, N> shiftSaturated(Vec<u16, N> x, int shift) {
  return select(x >> (16 - shift) == 0, x << shift, 0xFFFF);
}

// ---- Operations. saturated() is the result at scale 0. scaledDown() runs the kernel for scale factors from
// 1 to kLastScale, beyond which every result is 0. A constant kNeutral changes nothing; onlyResult() is what
// every pixel becomes with a constant, or kManyResults where that depends on the pixel.
inline constexpr int kManyResults = -1;

struct Add {
  static constexpr int kNeutral = 0;
  template <class T>
  static constexpr int kLastScale = 8 * sizeof(T) + 1;
  template <class T>
  static int onlyResult(T value, int scale) {
    if (scale > kLastScale<T>) return 0;
    return value && scale <= -8 * int(sizeof(T)) ? T(-1) : kManyResults;
  }

  template <class V>
  ZEP_INLINE static V saturated(V first, V second) {
    if constexpr (std::is_floating_point_v<typename V::Lane>)
      return first + second;
    else
      return addSaturated(first, second);
  }
  template <class T, class Run>
  static void scaledDown(int scale, const Run& run) {
    if (scale == 1)
      return run([](auto first, auto second) {
        const auto up = averageUp(first, second);
        return up - ((first ^ second) & up & 1);
      });
    return run([=](auto first, auto second) {
      const auto lost = (first ^ second) & 1;
      return shiftRounded(averageUp(first, second) - lost, scale - 1, lost);
    });
  }
};

struct Subtract {
  static constexpr int kNeutral = 0;
  template <class T>
  static constexpr int kLastScale = 8 * sizeof(T);
  template <class T>
  static int onlyResult(T, int scale) {
    return scale > kLastScale<T> ? 0 : kManyResults;
  }

  template <class V>
  ZEP_INLINE static V saturated(V first, V second) {
    if constexpr (std::is_floating_point_v<typename V::Lane>)
      return second - first;
    else
      return subtractSaturated(second, first);
  }
  template <class T, class Run>
  static void scaledDown(int scale, const Run& run) {
    return run([=](auto first, auto second) { return shiftRounded(saturated(first, second), scale); });
  }
};

struct Multiply {
  static constexpr int kNeutral = 1;
  template <class T>
  static constexpr int kLastScale = 16 * sizeof(T);
  template <class T>
  static int onlyResult(T value, int scale) {
    return scale > kLastScale<T> || value == 0 ? 0 : kManyResults;
  }

  template <int N>
  ZEP_INLINE static Vec<float, N> saturated(Vec<float, N> first, Vec<float, N> second) {
    return first * second;
  }
  template <int N>
  ZEP_INLINE static Vec<u8, N> saturated(Vec<u8, N> first, Vec<u8, N> second) {
    return inWiderLanes([](auto a, auto b) { return min(a * b, 255); }, first, second);
  }
  template <int N>
  ZEP_INLINE static Vec<u16, N> saturated(Vec<u16, N> first, Vec<u16, N> second) {
    return select(multiplyHigh(first, second) == 0, first * second, 0xFFFF);
  }
  template <class T, class Run>
  static void scaledDown(int scale, const Run& run) {
    if constexpr (sizeof(T) == 1)
      return run([=](auto first, auto second) {
        return inWiderLanes([=](auto a, auto b) { return shiftRounded(a * b, scale); }, first, second);
      });
    else if (scale <= 17)
      return run([=](auto first, auto second) {
        return ofProducts([=](auto product) { return shiftRounded(product, scale); }, first, second);
      });
    else
      return run([=](auto first, auto second) {
        return ofProducts([=](auto product) { return shiftRounded(product >> 1, scale - 1, product & 1); },
                          first, second);
      });
  }

 private:
  // f on the exact products in 32 bits, and back.
  template <class F, int N>
  ZEP_INLINE static Vec<u16, N> ofProducts(F f, Vec<u16, N> a, Vec<u16, N> b) {
    const auto low = a * b, high = multiplyHigh(a, b);
    return packBlocks<u16>(as<s32>(f(as<u32>(zipLowerOfBlocks(low, high)))),
                           as<s32>(f(as<u32>(zipUpperOfBlocks(low, high)))));
  }
};

// ---- Scale factors

// Hands the kernel of the operation at this scale to run(). By reference: a copy of what run() captures, just
// written piece by piece, would be read in vectors, which have to wait.
template <class Op, class T, class Run>
void atScale(int scale, const Run& run) {
  constexpr int kBits = 8 * sizeof(T);
  if (scale > 0) return Op::template scaledDown<T>(scale, run);
  if (scale == 0) return run([](auto first, auto second) { return Op::saturated(first, second); });
  if (scale > -kBits)
    return run([=](auto first, auto second) { return shiftSaturated(Op::saturated(first, second), -scale); });
  return run([](auto first, auto second) {  // whatever is left of the point is too large
    return select(Op::saturated(first, second) == 0, 0, T(-1));
  });
}

}  // namespace zep::ZEP_VARIANT
