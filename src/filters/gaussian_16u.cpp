/*
 * Blurs 16-bit images with WordFilter, which gaussian::blur() drives: blurRow turns a row of the
 * image into a row of u16, and blurColumns adds up as many of these as there are taps, so values
 * become integers once in each pass. Blocks of outputs are rounded as the thread rounds, while
 * single outputs and the ends are truncated, so where a block ends shows in the result. Variants 0
 * and 1 add columns, and the left end of rows with five taps, exactly in integers.
 */
#include "filters/gaussian_sums.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace gaussian {

// ---- From sums to pixels

enum class Fraction { rounded, truncated };  // outputs of whole blocks are rounded, as the thread rounds
template <Fraction kFraction>
struct ToPixels {
  // A specification for 16u gives 1 / 32768 and one for 8u 1 / 4096, as filter() takes both. These
  // are powers of two, so multiplying with them rounds nothing.
  float unit;  // of the weights

  template <int N>
  Vec<u16, N> operator()(Vec<float, N> sum) const {
    // Weights are rounded one by one and may add up to a little more than one, so the limits are
    // needed. With a unit of 1 / 32768, a sum of 3303014 is about 100.8: to the nearest that is
    // 101, truncated 100.
    const auto limited = min(max(sum * unit, 0), 65535);
    return saturate<u16>(kFraction == Fraction::rounded ? round(limited) : truncate(limited));
  }
};

// ---- Orders of additions that only 16u has

using Single3 = InOrder<kFuses ? "CbA+" : "Abc">;
using Single5 = InOrder<kFuses ? "CbDa+e" : "Abcde">;
using Block5 = InOrder<kFuses ? "Edcba" : "CdAbe+">;
using Block = InGroups<kFuses ? "Fedcba+" : "Abcdef+", kFuses>;

// Running sums as variant 5 has them: kSums, of which the first eight also take the taps that are left, and
// those that stand before a boundary.
template <int kSums>
struct DealtToTheEnd {
  // Must not exceed the number of taps, as that many products are read first.
  int before = 0;

  auto operator()(const auto& p) const {
    decltype(p.zero()) sums[kSums], eight[8];
    clear<kSums>(sums);
    int t = 0;
    const auto dealToEight = [&](auto& eight, int end) ZEP_INLINE_LAMBDA {
      while (t < end)
        for (int i = 0; i < 8; ++i)  // not i = t % 8, which would put the sums into memory
          if (t < end) eight[i] = eight[i] + p(t++);
    };
    dealToEight(sums, before);
    dealTerms<kSums>(sums, p, t, p.taps());
    // Sixteen sums are folded to eight before the rest is dealt. Of 333 taps with 5 before the
    // boundary, 320 go to the sixteen sums and the last 8 to these eight.
    repeat<8>([&](int i) ZEP_INLINE_LAMBDA {
      eight[i] = sums[i];
      if (kSums == 16) eight[i] = eight[i] + sums[i + kSums - 8];
    });
    dealToEight(eight, p.taps());
    return joined<8>(eight);
  }
};
using RowEnd = std::conditional_t<kVariant == 5, DealtToTheEnd<8>, AcrossRegisters<(kVariant == 4 ? 8 : 4)>>;
using SingleOutput = std::conditional_t<kVariant == 5, DealtToTheEnd<16>, AcrossRegisters<>>;

// ---- The passes

template <int kTaps>
class WordFilter {
 public:
  using Made = u16;
  static constexpr bool kTwoRows = false;

  WordFilter(const Header& header, const void* weights, Workspace& work) : unit(1 / header.one()) {
    float* values;
    if constexpr (kTaps > 0)
      values = kernel.weights;
    else
      kernel = {header.taps, values = work.take<float>(header.taps, alignof(float))};
    // Each u16 fits into a float without rounding, so addExactly can turn the weights back into
    // integers.
    for (int t = 0; t < header.taps; ++t) values[t] = Element{t}(static_cast<const u16*>(weights));
  }

  [[gnu::flatten]] void blurRow(const BorderedImage<u16>& src, std::ptrdiff_t y, u16* to,
                                Workspace work) const {
    const std::ptrdiff_t width = src.size.width;
    // With five taps, variants 0 and 1 need blurEnd for their exact left end, so their rows go
    // through splitRow whatever the width.
    if constexpr (kTaps > 0 && !kHasExactEnd)
      if (width >= kAtOnce<u16>) {
        const u16* const row = src.image.row(y);
        using Order = std::conditional_t<kTaps == 3, Single3, Single5>;
        addUpEnds(src, row, to, kernel, Order(), ToPixels<Fraction::truncated>{unit});
        // The first window begins at pixel 0 and belongs to output kTaps / 2. With three taps and
        // 100 pixels, outputs 1 to 98 are made here.
        return blurMiddle(row, to + kTaps / 2, width - kTaps + 1);
      }
    splitRow(
        src, y, work, kAtOnce<u16>,
        [&](const u16* windows, std::ptrdiff_t x, std::ptrdiff_t n) { blurEnd(windows, to + x, x == 0, n); },
        [&](const u16* windows, std::ptrdiff_t x, std::ptrdiff_t n) { blurMiddle(windows, to + x, n); });
  }

  [[gnu::flatten]] void blurColumns(const u16* const* rows, u16* to, std::ptrdiff_t width) const {
    const DownRows<kTaps, u16> pixels{rows};
    if constexpr (kVariant < 2) {
      addExactly(pixels, to, width);
    } else {
      constexpr bool kLongBlocks = kFuses || kTaps == 0;
      // There are up to three ranges. In variant 4, with seven taps and a width of 30, blocks is
      // 24 and fused 16: outputs 0 to 15 take FusedInTurn, 16 to 23 InTurn but still rounded, 24
      // to 29 InTurn and truncated. In other cases fused equals blocks and the second range is
      // empty.
      const std::ptrdiff_t blocks = width & (kLongBlocks ? -8 : -4);
      const std::ptrdiff_t fused = kVariant == 4 && kTaps == 0 ? width & -16 : blocks;
      const ToPixels<Fraction::rounded> rounded{unit};
      using Order = std::conditional_t<kTaps == 5 && !kFuses, Block5, FusedInTurn>;
      // The ranges are made from last to first; where their stores overlap, the later call
      // decides.
      addUpLast(to, blocks, width, pixels, kernel, InTurn(), ToPixels<Fraction::truncated>{unit});
      addUpLast(to, fused, blocks, pixels, kernel, InTurn(), rounded);
      addUp<kRegisters>(to, 0, fused, pixels, kernel, Order(), rounded);
    }
  }

 private:
  static constexpr int kRegisters = kTaps ? 2 : 4;
  static constexpr bool kHasExactEnd = kVariant < 2 && kTaps == 5;  // at the left

  void addTruncated(const u16* windows, u16* to, std::ptrdiff_t from, std::ptrdiff_t end, auto order) const {
    addUp(to, from, end, AlongRow<u16>{windows}, kernel, order, ToPixels<Fraction::truncated>{unit});
  }

  void blurEnd(const u16* windows, u16* to, bool isLeft, std::ptrdiff_t n) const {
    if constexpr (kTaps == 3)
      addTruncated(windows, to, 0, n, Single3());
    else if constexpr (kTaps == 5)
      return kHasExactEnd && isLeft ? addExactly(AlongRow<u16>{windows}, to, n)
                                    : addTruncated(windows, to, 0, n, Single5());
    else
      addTruncated(windows, to, 0, n, RowEnd());
  }

  void blurMiddle(const u16* windows, u16* to, std::ptrdiff_t n) const {
    // Variants 0 and 1 have no blocks here, so all their outputs are truncated. With a long kernel
    // at least one output stays single: 17 outputs give 16 in blocks and 1 single, 16 give 8 and
    // 8.
    const std::ptrdiff_t blocks = kVariant < 2 ? 0 : kTaps ? n & -4 : (n - 1) & -8;
    const auto addBlocks = [&](auto order) {
      addUp<kRegisters>(to, 0, blocks, AlongRow<u16>{windows}, kernel, order,
                        ToPixels<Fraction::rounded>{unit});
    };
    const auto addSingle = [&](auto order) {
      addUpLast(to, blocks, n, AlongRow<u16>{windows}, kernel, order, ToPixels<Fraction::truncated>{unit});
    };
    if constexpr (kTaps == 3) {
      addSingle(Single3());
      addBlocks(InOrder<"Bac">());
    } else if constexpr (kTaps == 5) {
      addSingle(Single5());
      addBlocks(Block5());
    } else {
      constexpr int kMany = kVariant == 3 ? 16 : kVariant == 4 ? 2400 : 333;
      if (kVariant >= 3 && kernel.taps >= kMany)
        addFromBoundary(windows, to, blocks, n);
      else
        addSingle(SingleOutput());
      addBlocks(Block());
    }
  }

  // With many taps, running sums begin at a multiple of 32 bytes in memory: outputs side by side differ.
  [[gnu::flatten]] void addFromBoundary(const u16* windows, u16* to, std::ptrdiff_t from,
                                        std::ptrdiff_t end) const {
    for (std::ptrdiff_t i = from; i < end; ++i) {
      // This can change from one output to the next, which is why they are made one by one.
      const int before = elementsBefore(windows + i, 32, kVariant == 5 ? 0 : kernel.taps);
      const float sum = SingleOutput{before}(Products{Element{0}, AlongRow<u16>{windows + i}, kernel});
      // ToPixels takes vectors only, so the sum fills eight lanes and one is taken back.
      to[i] = firstLane(ToPixels<Fraction::truncated>{unit}(Vec<float, 8>(sum)));
    }
  }

  // Sums in integers, which are rounded once, to floats.
  void addExactly(auto pixels, u16* to, std::ptrdiff_t n) const {
    mapRow<u16>(to, n, [=, unit = unit, kernel = kernel](auto at) {
      using V = Vec<u32, decltype(at)::kCount>;
      // The weights add up to about 32768, so even with all pixels at 65535 the sum is near 2^31
      // and fits.
      V sum = 0;
      for (int t = 0; t < kernel.taps; ++t) {
        const auto x = at(pixels(t));
        const decltype(x) weight = u16(kernel.weights[t]);
        const auto low = x * weight, high = multiplyHigh(x, weight);
        sum += join(as<u32>(zipLower(low, high)), as<u32>(zipUpper(low, high)));
      }
      // Both halves are below 65536, so they are positive as s32 and exact as floats, and only the
      // addition below rounds. A sum of 16777217 gives 256 and 1, which to the nearest make
      // 16777216.
      const auto upper = convert<float>(as<s32>(sum >> 16)), lower = convert<float>(as<s32>(sum & 0xFFFF));
      return ToPixels<Fraction::truncated>{unit}(upper * 65536 + lower);
    });
  }

  const float unit;
  // With kTaps 0 its weights lie in the work buffer, which must outlive the filter.
  Kernel<kTaps, float> kernel;
};

}  // namespace gaussian

ZepStatus zepiFilterGaussianBorder_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep,
                                           ZepRoiSize roiSize, u16 borderValue,
                                           const ZepiFilterGaussianSpec* pSpec, u8* pBuffer) {
  return gaussian::filter<gaussian::WordFilter>(pSrc, srcStep, pDst, dstStep, roiSize, borderValue, pSpec,
                                                pBuffer);
}

}  // namespace zep::ZEP_VARIANT
