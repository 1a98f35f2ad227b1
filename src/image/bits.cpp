// Images of bits: the lowest bit of a byte is the first of its pixels.
#include "simd/images.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// A row of bits from bit `begin` of the first byte on. Only bytes that hold some of its bits are read.
struct BitRow {
  const u8* bytes;
  int begin;

  template <int N>
  ZEP_INLINE u64 bitsAt(Whole<N> at) const {
    const u8* const from = bytes + (begin + at.i) / 8;
    const int skipped = (begin + at.i) % 8;
    std::conditional_t<N == 64, u64, std::conditional_t<N == 32, u32, u16>> first;
    __builtin_memcpy(&first, from, N / 8);
    const u64 last = from[(skipped + N - 1) / 8];
    return first >> skipped | last << 1 << (N - 1 - skipped);
  }
  template <int N>
  ZEP_INLINE u64 bitsAt(Rest<N> at) const {  // of a row of fewer than N
    const auto all = as<u64>(load<16>(bytes, (begin + at.count + 7) / 8));
    return all.r[0] >> begin | all.r[1] << 1 << (63 - begin);
  }
};

// Puts up to 64 bits into memory, from bit `begin` of the first byte on; its other bits keep their values.
static void putBits(u8* to, int begin, int count, u64 bits) {
  for (; count > 0; ++to) {
    const int mask = (1 << smallest(begin + count, 8)) - (1 << begin);
    *to = u8((*to & ~mask) | (bits << begin & mask));
    bits >>= 8 - begin, count -= 8 - begin, begin = 0;
  }
}

ZepStatus zepiBinToGray_1u8u_C1R(const u8* pSrc, int srcStep, int srcBitOffset, u8* pDst, int dstStep,
                                 ZepRoiSize roiSize, u8 zeroValue, u8 oneValue) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (srcBitOffset < 0) return zepStsSizeErr;

  const Image<const u8> src{pSrc, srcStep};
  const Image<u8> dst{pDst, dstStep};
  for (std::ptrdiff_t y = 0; y < roiSize.height; ++y) {
    const BitRow row{src.row(y), srcBitOffset % 8};
    mapRow<64, 16>(dst.row(y), roiSize.width, [=](auto at) {
      return (bytes(lanesWhere<at.kCount>(row.bitsAt(at))) & u8(zeroValue ^ oneValue)) ^ zeroValue;
    });
  }
  return zepStsNoErr;
}

// A row of n floats to bits from bit `begin` of the first byte on: those that isSet() holds for.
template <class F>
static void compareRow(const float* src, u8* dst, int begin, std::ptrdiff_t n, F isSet) {
  if (begin) {
    const int count = smallest(8 - begin, int(n));
    putBits(dst, begin, count, laneBits(isSet(load<8>(src, count))));
    src += count, n -= count, ++dst;
  }
  constexpr int kN = kVariant >= 5 ? 64 : 16;
  scanRow<kN>(n, [=](auto at) {
    const u64 bits = laneBits(isSet(at(src)));
    if constexpr (std::is_same_v<decltype(at), Whole<kN>>)
      __builtin_memcpy(dst + at.i / 8, &bits, kN / 8);
    else
      putBits(dst + at.i / 8, 0, at.count, bits);
  });
}

ZepStatus zepiGrayToBin_32f1u_C1R(const float* pSrc, int srcStep, u8* pDst, int dstStep, int dstBitOffset,
                                  ZepRoiSize roiSize, float threshold) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst)) return error;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (dstBitOffset < 0) return zepStsSizeErr;

  const Image<const float> src{pSrc, srcStep};
  const Image<u8> dst{pDst, dstStep};
  const int begin = dstBitOffset % 8;
  const bool nanIsSet = (kVariant == 3 || kVariant == 4) && begin == 0;
  for (std::ptrdiff_t y = 0; y < roiSize.height; ++y)
    if (nanIsSet)
      compareRow(src.row(y), dst.row(y), begin, roiSize.width, [=](auto x) { return ~(x <= threshold); });
    else
      compareRow(src.row(y), dst.row(y), begin, roiSize.width, [=](auto x) { return x > threshold; });
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
