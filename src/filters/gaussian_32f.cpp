/*
 * Blurs float images with FloatFilter, which gaussian::blur() drives: blurRow adds up along a row,
 * blurColumns down the blurred rows, and results are stored without limits or rounding to
 * integers. As float additions round, much of the code only picks their order, by kVariant, the
 * number of taps, the width, the place in the row, the border and, with many taps, the address of
 * the pixels. In a row the ends come first, and the middle may store over them. From variant 3 on,
 * long kernels make two rows of results in one call.
 */
#include "filters/gaussian_sums.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace gaussian {

// ---- Orders of additions that only floats have: Row... and Column... say in which pass, ...Middle and
// ...End for which of its outputs, and the number for how many taps. a, b, c ... are the products of the
// taps. p is that of the outermost two, q of the next two, r of the third: they share a weight, and are added
// first.

// clang-format off
//                                    v0       v1       v2        v3        v4       v5
constexpr SumOrder kRowMiddle5[] =    {"Pqc",   "Pqc",   "AbeCd+", "Bacde",  "Bacde", "Bacde"},
                   kRowEnd5[] =       {"Abcde", "Abcde", "AbeCd+", "AbCd+e", "Bacde", "Bacde"},
                   kColumn3[] =       {"Bp",    "Bp",    "Bp",     "Bac",    "Bac",   "Bac"},
                   kColumnMiddle5[] = {"QCp+",  "QCp+",  "QCp+",   "CdAbe+", "Edcba", "Edcba"};
// clang-format on

template <class Products>
struct TapsAndPairs {
  const Products& p;

  // Letters count from a, so p arrives as 15 and becomes pair 0, the first and the last tap. Of
  // five taps, q is pair 1: pixels 1 and 3 added, times weight 1. This needs equal weights at
  // equal distances, which writeWeights provides.
  ZEP_INLINE auto operator()(int t) const {
    if (t < 'p' - 'a') return p(t);
    t -= 'p' - 'a';
    return (p.pixel(t) + p.pixel(p.taps() - 1 - t)) * p.kernel.weights[t];
  }
  // A pair is multiplied before it joins the sum; how a single tap joins is left to p.addTo.
  ZEP_INLINE auto addTo(auto sum, int t) const { return t < 'p' - 'a' ? p.addTo(sum, t) : sum + (*this)(t); }
};
template <SumOrder kOrder>
struct WithPairs {
  ZEP_INLINE auto operator()(const auto& p) const { return sumInOrder<kOrder>(TapsAndPairs{p}); }
};

using GroupsOf6 = InGroups<kFuses ? "Fedcba+" : "Ef+AbCd++", kVariant == 5>;
using GroupsOf5 = InGroups<"Edcba+", true>;
using GroupsOf3 = InGroups<kVariant == 5 ? "AB+C++" : "C+Ba+", false>;
using InTurnFromZero = InGroups<"a", false>;  // of -0 alone, it makes 0

struct ColumnEnd {  // of variants 0 to 2
  auto operator()(const auto& p) const {
    const int taps = p.taps();
    auto sum = p.zero();
    int t = 0;
    if constexpr (kVariant == 0) {
      decltype(sum) sums[8];
      clear<8>(sums);
      // Only full rounds of eight are dealt. Of 11 taps, 3 are left for addBackward; of 7, t stays
      // 0, the eight sums are passed over and addBackward begins with zero.
      dealTerms<8>(sums, p, t, taps);
      if (t)
        for (const auto& each : sums) sum = sum + each;
    } else {
      sum = addInBlocks<8, 1>(sum, p, t, taps);
    }
    return addBackward(sum, p, t, taps);
  }
};

// ---- The passes

template <int kTaps>
class FloatFilter {
 public:
  using Made = float;
  // When true, blur() keeps one blurred row more and calls blurColumns with two outputs.
  static constexpr bool kTwoRows = kVariant >= 3 && kTaps == 0;

  FloatFilter(const Header& header, const void* weights, Workspace& work)
      : isAlone(!(header.borderType & zepMoreAround)) {
    if constexpr (kTaps > 0) {
      __builtin_memcpy(kernel.weights, weights, sizeof(kernel.weights));
    } else {
      // The weights in a specification may stand at any address, so they are copied to where they
      // can be read as floats.
      float* const values = work.take<float>(header.taps, alignof(float));
      __builtin_memcpy(values, weights, header.taps * sizeof(float));
      kernel = {header.taps, values};
    }
  }

  [[gnu::flatten]] void blurRow(const BorderedImage<float>& src, std::ptrdiff_t y, float* to,
                                Workspace work) const {
    const std::ptrdiff_t width = src.size.width;
    // A width of at least kTaps leaves one whole window in the row, so blurMiddle gets a count of
    // 1 or more.
    if constexpr (kTaps > 0)
      if (width >= kAtOnce<float> && width >= kTaps) {
        const float* const row = src.image.row(y);
        withEndOrder(width, [&](auto order) { addUpEnds(src, row, to, kernel, order, AsItIs()); });
        return blurMiddle(row, to + kTaps / 2, width - kTaps + 1, width);
      }
    // If the order depends on the address, outputs of the ends are made singly, so no more are
    // asked for than needed. With nine taps, 1 gives ends of 4 outputs; 8 would give 8 in a long
    // enough row.
    splitRow(
        src, y, work, dependsOnAddress() ? 1 : kAtOnce<float>,
        [&](const float* windows, std::ptrdiff_t x, std::ptrdiff_t n) { blurEnd(windows, to + x, n, width); },
        [&](const float* windows, std::ptrdiff_t x, std::ptrdiff_t n) {
          blurMiddle(windows, to + x, n, width);
        });
  }

  [[gnu::flatten]] void blurColumns(const float* const* rows, float* to, std::ptrdiff_t width) const {
    const auto add = [&](std::ptrdiff_t from, std::ptrdiff_t end, auto order) {
      addUp<kTaps ? 2 : 8>(to, from, end, DownRows<kTaps, float>{rows}, kernel, order, AsItIs());
    };
    if constexpr (kTaps == 3) {
      add(0, width, WithPairs<kColumn3[kVariant]>());
    } else if constexpr (kTaps == 5) {
      const std::ptrdiff_t middle = kVariant < 3 ? width & -4 : width;
      add(0, middle, WithPairs<kColumnMiddle5[kVariant]>());
      if constexpr (kVariant < 3) add(middle, width, WithPairs<"Cqp">());
    } else {
      // Variants 0 to 2 change the order behind the last full eight: of 21 outputs, 16 take
      // FusedInTurn and 5 ColumnEnd. Variant 4 goes by sixteens, and in 3 and 5 the last range is
      // empty.
      const std::ptrdiff_t middle = kVariant < 3 ? width & -8 : kVariant == 4 ? width & -16 : width;
      using End = std::conditional_t<(kVariant < 3), ColumnEnd, InTurn>;
      addUpLast(to, middle, width, DownRows<kTaps, float>{rows}, kernel, End(), AsItIs());
      add(0, middle, FusedInTurn());
    }
  }

  // Two results share all rows but the first and the last: each pixel is loaded once for both.
  [[gnu::flatten]] void blurColumns(const float* const* rows, float* to, float* next,
                                    std::ptrdiff_t width) const {
    // In an image of odd height the last row comes alone.
    if (!next) return blurColumns(rows, to, width);
    // This must split the row as the other overload does, or that last row would be added in
    // another order than those above it.
    const std::ptrdiff_t middle = kVariant == 4 ? width & -16 : width;
    addUpLast(to, middle, width, DownRows<kTaps, float>{rows}, kernel, InTurn(), AsItIs());
    addUpLast(next, middle, width, DownRows<kTaps, float>{rows + 1}, kernel, InTurn(), AsItIs());
    // Reads taps + 1 rows. Row t has weight t in the first result and t - 1 in the second: with
    // seven taps, rows[3] meets weights[3] for `to` and weights[2] for `next`. Only the first
    // result uses rows[0], and only the second rows[taps].
    eachBlock<4 * kLanes<float>, kLanes<float>>(
        middle, [=, taps = kernel.taps, weights = kernel.weights](auto at) {
          auto pixels = at(rows[1]);
          auto sum = multiplyAdd(pixels, weights[1], at(rows[0]) * weights[0]), nextSum = pixels * weights[0];
          for (int t = 2; t < taps; ++t) {
            pixels = at(rows[t]);
            sum = multiplyAdd(pixels, weights[t], sum);
            nextSum = multiplyAdd(pixels, weights[t - 1], nextSum);
          }
          at.put(to, sum);
          at.put(next, multiplyAdd(at(rows[taps]), weights[taps - 1], nextSum));
        });
  }

 private:
  void add(const float* windows, float* to, std::ptrdiff_t from, std::ptrdiff_t end, auto order) const {
    if constexpr (kTaps == 0)
      addUp<4>(to, from, end, AlongRow<float>{windows}, kernel, order, AsItIs());
    else
      addUpRow<2>(to, from, end, windows, kernel, order);
  }

  // Whether variants 0 and 1 have one order for a whole row of five taps.
  bool hasOneOrder(std::ptrdiff_t width) const { return kVariant < 2 && isAlone && width >= 17; }

  // Each order is a type of its own, so it is handed to f instead of returned. With five taps,
  // this and blurMiddle both ask hasOneOrder; if they disagreed, ends and middle would no longer
  // share that order.
  void withEndOrder(std::ptrdiff_t width, auto f) const {
    if constexpr (kTaps == 3)
      f(InOrder<"Bac">());
    else if constexpr (kTaps == 5)
      hasOneOrder(width) ? f(WithPairs<"Pcq">()) : f(InOrder<kRowEnd5[kVariant]>());
    else
      f(InRegisterOrder());
  }

  // With many taps, running sums begin at a multiple of some bytes in memory: outputs side by side differ.
  static constexpr int kBoundary = kVariant == 2 ? 16 : 32;
  // Without kFuses this begins at 8 taps in variant 2 and at 16 in later ones, with it at 57; so
  // it is false for three and five taps.
  bool dependsOnAddress() const { return kVariant >= 2 && kernel.taps >= (kFuses ? 57 : kBoundary / 2); }

  [[gnu::flatten]] void blurEnd(const float* windows, float* to, std::ptrdiff_t n,
                                std::ptrdiff_t width) const {
    if (!dependsOnAddress()) return withEndOrder(width, [&](auto order) { add(windows, to, 0, n, order); });
    for (std::ptrdiff_t i = 0; i < n; ++i)
      to[i] = InRegisterOrder{elementsBefore(windows + i, kBoundary, kernel.taps)}(
          Products{Element{0}, AlongRow<float>{windows + i}, kernel});
  }

  // n counts the outputs whose windows are all in the image, while width is that of the whole row.
  // The limits below test one or the other, so they cannot be swapped.
  void blurMiddle(const float* windows, float* to, std::ptrdiff_t n, std::ptrdiff_t width) const {
    const auto add = [&](std::ptrdiff_t from, std::ptrdiff_t end, auto order) {
      this->add(windows, to, from, end, order);
    };
    const auto addLast = [&](std::ptrdiff_t from, std::ptrdiff_t end, auto order) {
      addUpLast(to, from, end, AlongRow<float>{windows}, kernel, order, AsItIs());
    };
    if constexpr (kTaps == 3) {
      if (kVariant > 1 || isAlone || n < 12) return add(0, n, InOrder<"Bac">());
      // Three outputs, then a multiple of four, then the last 4 to 7. With n = 20, end is 15:
      // outputs 0 to 2, 3 to 14 and 15 to 19.
      const std::ptrdiff_t end = n - (n - 3) % 4 - 4;
      add(0, 3, InOrder<"Bac">());
      add(3, end, InOrder<"Acb">());
      add(end, n, InOrder<"Bac">());
    } else if constexpr (kTaps == 5) {
      if (hasOneOrder(width)) return add(0, n, WithPairs<"Pcq">());
      if (kVariant < 2 && width <= 16) return add(0, n, InOrder<kRowEnd5[kVariant]>());
      // A multiple of 16 that stays below n, which is width - 4. A width of 43 gives (5 - 1) / 2 *
      // 16 = 32 of 39 outputs, and 59 gives 48 of 55.
      const std::ptrdiff_t backwards = kVariant == 5 && width >= 43 ? ((width - 3) / 8 - 1) / 2 * 16 : 0;
      add(0, backwards, InOrder<"Edcba">());
      add(backwards, n, WithPairs<kRowMiddle5[kVariant]>());
    } else if (kVariant < 2 || width <= 32 || n == 1) {
      // Such rows are not divided: their middle is added just as their ends are.
      blurEnd(windows, to, n, width);
    } else if constexpr (kVariant == 2) {
      if (kernel.taps > 7) return add(0, n, InTurnFromZero());
      // Only seven taps get here, as the number is odd and smaller kernels have branches of their
      // own; p, q, r and d cover just these. Of 30 outputs, the first and the last are added in
      // turn and the 28 between them in pairs.
      const std::ptrdiff_t end = n - (n - 1) % 4;
      add(0, 1, InTurn());
      add(1, end, WithPairs<"DrQp+">());
      add(end, n, InTurn());
    } else {
      // Taking n - 1 leaves 1 to 8 outputs to GroupsOf3. In variant 5 with n = 41, outputs 0 to 31
      // have GroupsOf5, 32 to 39 GroupsOf6 and 40 GroupsOf3; with n = 40, GroupsOf6 gets none.
      const std::ptrdiff_t eights = (n - 1) & -8, sixteens = kVariant == 5 ? (n - 1) & -16 : 0;
      addLast(eights, n, GroupsOf3());
      if constexpr (kVariant == 5) {
        addLast(sixteens, eights, GroupsOf6());
        add(0, sixteens, GroupsOf5());
      } else {
        add(0, eights, GroupsOf6());
      }
    }
  }

  const bool isAlone;  // no pixels around the image
  Kernel<kTaps, float> kernel;
};

}  // namespace gaussian

// A specification for integers gives zepStsContextMatchErr, as its weights are u16. The buffer
// holds the blurred rows during the call, so calls at the same time need one each.
ZepStatus zepiFilterGaussianBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                           ZepRoiSize roiSize, float borderValue,
                                           const ZepiFilterGaussianSpec* pSpec, u8* pBuffer) {
  return gaussian::filter<gaussian::FloatFilter>(pSrc, srcStep, pDst, dstStep, roiSize, borderValue, pSpec,
                                                 pBuffer);
}

}  // namespace zep::ZEP_VARIANT
