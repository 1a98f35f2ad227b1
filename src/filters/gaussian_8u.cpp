#include "filters/gaussian.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace gaussian {

// All sums are exact, and rounded as the thread rounds.
template <int kTaps>
class ByteFilter {
 public:
  using Made = s16;
  static constexpr bool kTwoRows = false;
  static constexpr int kAtOnce = kVariant == 5 ? 32 : 16;  // outputs of a row; it has room for so many

  ByteFilter(const Header& header, const void* weights, Workspace& work)
      : taps(header.taps), one(header.one()) {
    if constexpr (kTaps == 0) pairs = work.take<s32>(taps + 1, alignof(s32));
    const auto* const values = static_cast<const u16*>(weights);
    const auto weight = [=, this](int t) { return t >= 0 && t < taps ? u32(values[t]) : 0; };
    for (int t = 0; t <= taps; ++t) pairs[t] = s32(weight(t - 1) | weight(t) << 16);
  }

  // The outputs near both ends come from copies of the row that have its border.
  [[gnu::flatten]] void blurRow(const BorderedImage<u8>& src, std::ptrdiff_t y, s16* to,
                                Workspace work) const {
    const std::ptrdiff_t width = src.size.width, reach = count() / 2, end = reach > kAtOnce ? reach : kAtOnce;
    const ByteFilter own = *this;  // which nothing that is stored can change: weights stay in registers
    const auto blur = [&](const u8* windows, std::ptrdiff_t x, std::ptrdiff_t n) {
      const auto sum = [=, &own](auto at) { return own.sumOfRow([=](int t) { return at(windows + t); }); };
      if constexpr (kTaps > 0)
        mapRow<u8>(to + x, n, sum);
      else
        eachBlock<2 * kAtOnce, kAtOnce>(n, [=](auto at) { at.put(to + x, sum(at)); });
    };
    if constexpr (kTaps > 0)
      if (width >= kAtOnce) {
        blurEnds(src, src.image.row(y), to);
        const std::ptrdiff_t n = width - 2 * kAtOnce > kAtOnce ? width - 2 * kAtOnce : kAtOnce,
                             x = (width - n) / 2;
        return width > 2 * kAtOnce ? blur(src.image.row(y) + x - reach, x, n) : void();
      }
    const auto copy = [&](std::ptrdiff_t x, std::ptrdiff_t n) {
      u8* const windows = work.take<u8>(n + 2 * reach);
      src.copyRow(windows, x - reach, y, n + 2 * reach);
      return windows;
    };
    if (width < 2 * end + kAtOnce) return blur(copy(0, width), 0, width > kAtOnce ? width : kAtOnce);
    const u8 *const left = copy(0, end), *const right = copy(width - end, end);
    blur(src.image.row(y) + end - reach, end, width - 2 * end);
    blur(left, 0, end);  // now: what has just been stored cannot be loaded at once
    blur(right, width - end, end);
  }

  [[gnu::flatten]] void blurColumns(const s16* const* rows, u8* to, std::ptrdiff_t width) const {
    const ByteFilter own = *this;
    const auto sum = [=, &own](auto at) { return own.sumOfColumns(at, rows); };
    if constexpr (kTaps > 0)
      mapRow<s16>(to, width, sum);
    else
      eachBlock<kLanes<u8>, 16>(width, [=](auto at) { at.put(to, sum(at)); });
  }

 private:
  int count() const { return kTaps ? kTaps : taps; }

  [[gnu::flatten]] void blurEnds(const BorderedImage<u8>& src, const u8* row, s16* to) const {
    const auto blur = [&](std::ptrdiff_t x) {
      store(to + x, sumOfRow(Window<kTaps, kAtOnce, u8>(src, row, x)));
    };
    blur(0);
    if (src.size.width > kAtOnce) blur(src.size.width - kAtOnce);
  }

  // Adds the products of a[2i] and a[2i + 1] with weights t and t + 1; beyond the kernel weights are 0.
  template <int N>
  void addPair(Vec<s32, N / 2>& sum, Vec<s16, N> a, int t) const {
    sum += multiplyAddPairs(a, as<s16>(Vec<s32, N / 2>(pairs[t + 1])));
  }

  // Two pixels side by side are under taps t and t + 1 of an output at an even place, and under t - 1 and t
  // of the one behind it: no pixel has to move.
  auto sumOfRow(auto pixelsUnder) const {
    constexpr int N = decltype(pixelsUnder(0))::kCount;
    Vec<s32, N / 2> even = 0, odd = 0;
    for (int t = 0; t < count(); t += 2) {
      const auto pixels = convert<s16>(pixelsUnder(t));
      addPair(even, pixels, t);
      addPair(odd, pixels, t - 1);
    }
    // So large a number leaves the rounded quotient in the lower half of the sum's bits.
    const float large = 0x1.8p23f * one;
    const auto rounded = [=](auto sum) { return as<s32>(convert<float>(sum) + large); };
    return lowerHalves(rounded(even), rounded(odd));
  }

  // The lower halves of the one, and those of the other above them.
  template <int N>
  static Vec<s16, 2 * N> lowerHalves(Vec<s32, N> even, Vec<s32, N> odd) {
    if constexpr (kVariant < 2 || kVariant == 5)  // no such instruction, or a better one
      return as<s16>((even & 0xFFFF) | (odd << 16));
    else if constexpr (!Vec<s32, N>::kWhole)
      return {lowerHalves(lower(even), lower(odd)), lowerHalves(upper(even), upper(odd))};
    else
      return shuffle(as<s16>(even), as<s16>(odd << 16), [](int i) { return i % 2 ? 2 * N + i : i; });
  }

  // Rows at the same distance have the same weight and are added first.
  auto sumOfColumns(auto at, const s16* const* rows) const {
    using V = Vec<s16, decltype(at)::kCount>;
    const int middle = count() / 2;
    const auto bothRows = [&](int t) {
      return t < middle ? at(rows[t]) + at(rows[count() - 1 - t]) : t == middle ? at(rows[t]) : V(0);
    };
    using Sum = Vec<s32, V::kCount / 2>;
    Sum low = 0, high = 0;
    for (int t = 0; t <= middle; t += 2) {
      const V a = bothRows(t), b = bothRows(t + 1);
      addPair(low, zipLowerOfBlocks(a, b), t);
      addPair(high, zipUpperOfBlocks(a, b), t);
    }
    const float part = 1 / one;
    const auto rounded = [=](Sum sum) { return round(convert<float>(sum) * part); };
    return saturate<u8>(packBlocks<s16>(rounded(low), rounded(high)));
  }

  const int taps;
  const float one;                                             // what the weights are parts of
  std::conditional_t<kTaps == 0, s32*, s32[kTaps + 1]> pairs;  // number t has weights t - 1 and t
};

}  // namespace gaussian

ZepStatus zepiFilterGaussianBorder_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                          ZepRoiSize roiSize, u8 borderValue,
                                          const ZepiFilterGaussianSpec* pSpec, u8* pBuffer) {
  return gaussian::filter<gaussian::ByteFilter>(pSrc, srcStep, pDst, dstStep, roiSize, borderValue, pSpec,
                                                pBuffer);
}

}  // namespace zep::ZEP_VARIANT
