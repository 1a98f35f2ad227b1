// Tables of 256 floats, one for each difference of two bytes.
//
// lanes() are bytes as the table compares them. Its entries come in an order of their own, whichever is the
// cheapest: numbers() brings lanes into the same one as floats, and bytes() brings results back from it.
#pragma once

#include "simd/conversions.h"

namespace zep::ZEP_VARIANT {

// In memory. Through general registers, as the instructions that look up several lanes are slower.
template <int N>
class MemoryTable {
 public:
  static constexpr int kAtOnce = N;
  using Lanes = Vec<u8, N>;
  using Floats = Vec<float, N>;

  explicit MemoryTable(const float* entries) : entries(entries) {}  // and does not copy them

  ZEP_INLINE Floats operator()(Lanes a, Lanes b) const {
    const auto indices = as<u64>(max(a, b) - min(a, b));
    const auto first = eight(indices.r[0]);  // one after the other: there are few registers
    return join(first, eight(indices.r[1]));
  }
  ZEP_INLINE static Lanes lanes(Vec<u8, N> v) { return v; }
  ZEP_INLINE static Floats numbers(Lanes v) { return convert<float>(as<u16>(widen(v))); }
  ZEP_INLINE static Vec<u8, N> bytes(Vec<s32, N> v) { return saturate<u8>(v); }

 private:
  ZEP_INLINE auto four(u32 i) const {
    return Vec<float, 4>(Register<float, 4>{entries[i & 255], entries[i >> 8 & 255], entries[i >> 16 & 255],
                                            entries[i >> 24]});
  }
  ZEP_INLINE auto eight(u64 i) const { return join(four(u32(i)), four(u32(i >> 32))); }

  const float* entries;
};

// In registers, for variant 5: the two halves of the entries apart, as 32 lanes are looked up at once then.
template <int N>
class RegisterTable {
 public:
  static constexpr int kAtOnce = N;
  using Lanes = Vec<s16, N>;
  using Floats = Vec<float, N>;

  explicit RegisterTable(const float* entries) {
    for (int i = 0; i < 8; ++i) {
      const auto bits = as<s32>(load<N>(entries + N * i));
      lowHalves[i] = lowHalvesOf(bits);
      highHalves[i] = lowHalvesOf(bits >> 16);
    }
  }

  ZEP_INLINE Floats operator()(Lanes a, Lanes b) const {
    const Lanes i = abs(a - b);
    return as<float>(inPairs(lookUp(lowHalves, i), lookUp(highHalves, i)));
  }
  ZEP_INLINE static Lanes lanes(Vec<u8, N> v) { return widen(v); }
  ZEP_INLINE static Floats numbers(Lanes v) { return convert<float>(inPairs(v, Lanes(0))); }
  ZEP_INLINE static Vec<u8, N> bytes(Vec<s32, N> v) {
    return saturate<u8>(packBlocks<s16>(lower(v), upper(v)));
  }

 private:
  ZEP_INLINE static Vec<s32, N> inPairs(Lanes low, Lanes high) {
    return {as<s32>(zipLowerOfBlocks(low, high)), as<s32>(zipUpperOfBlocks(low, high))};
  }
  static Lanes lowHalvesOf(Vec<s32, N> v) {
    const auto halves = [](auto x) { return Vec<s16, N / 2>(_mm512_cvtepi32_epi16(bits(x.r))); };
    return join(halves(lower(v)), halves(upper(v)));
  }
  ZEP_INLINE static Lanes lookUp(const Lanes* halves, Lanes i) {
    const auto among64 = [=](int first) {
      return Lanes(_mm512_permutex2var_epi16(bits(halves[first].r), bits(i.r), bits(halves[first + 1].r)));
    };
    const auto isOdd = (i & 64) != 0, isUpper = (i & 128) != 0;
    return select(isUpper, select(isOdd, among64(6), among64(4)), select(isOdd, among64(2), among64(0)));
  }

  Lanes lowHalves[8], highHalves[8];
};

using ByteTable = std::conditional_t<kVariant >= 5, RegisterTable<32>, MemoryTable<16>>;

}  // namespace zep::ZEP_VARIANT
