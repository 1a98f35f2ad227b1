#include "filters/gaussian.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {
using namespace gaussian;

// All sums are exact, and rounded as the thread rounds.
template <int kTaps>
class ByteFilter {
 public:
  using Made = s16;
  static constexpr bool kTwoRows = false;
  static constexpr int kAtOnce = kVariant == 5 ? 32 : 16;  // outputs of a row; it has room for so many

  ByteFilter(const Header& header, const void* weights, Workspace& work)
      : taps(header.taps), unit(1 / header.one()), rounding(0x1.8p23f * header.one()) {
    if constexpr (kTaps == 0) pairs = work.take<s32>(taps + 1, alignof(s32));
    const auto* const values = static_cast<const u16*>(weights);
    const auto weight = [=, this](int t) { return t >= 0 && t < taps ? u32(Element{t}(values)) : 0; };
    for (int t = 0; t <= taps; ++t) pairs[t] = s32(weight(t - 1) | weight(t) << 16);
  }

  ZEP_INLINE void blurRow(const BorderedImage<u8>& src, std::ptrdiff_t y, s16* to, Workspace work) const {
    const ByteFilter own = *this;  // which nothing that is stored can change: weights stay in registers
    if constexpr (kTaps > 0)
      if (src.size.width >= kAtOnce) return own.blurWithFewTaps(src, src.image.row(y), to);
    own.blurWithCopies(src, y, to, work);
  }

  ZEP_INLINE void blurColumns(const s16* const* rows, u8* to, std::ptrdiff_t width) const {
    const ByteFilter own = *this;
    eachBlock<kLanes<u8>, 16>(width, [=, &own](auto at) { at.put(to, own.sumOfColumns(at, rows)); });
  }

 private:
  int count() const { return kTaps ? kTaps : taps; }

  ZEP_INLINE void blurWithFewTaps(const BorderedImage<u8>& src, const u8* row, s16* to) const {
    constexpr int kReach = kTaps / 2;
    const std::ptrdiff_t last = src.size.width - kAtOnce;
    eachEnd<kTaps, kAtOnce>(src, [&](auto at, const auto& taps) { at.put(to, sumOfRow(taps(row + at.i))); });
    for (std::ptrdiff_t i = kAtOnce; i < last; i += kAtOnce) {
      const std::ptrdiff_t x = smallest(i, last - kReach);  // the windows of all outputs are in the row
      store(to + x, sumOfRow([=](int t) { return load<kAtOnce>(row + x - kReach + t); }));
    }
  }

  // The outputs near both ends come from copies of the row that have its border.
  [[gnu::flatten]] void blurWithCopies(const BorderedImage<u8>& src, std::ptrdiff_t y, s16* to,
                                       Workspace work) const {
    const std::ptrdiff_t width = src.size.width, reach = count() / 2, end = reach > kAtOnce ? reach : kAtOnce;
    const auto blur = [&](const u8* windows, std::ptrdiff_t x, std::ptrdiff_t n) {
      eachBlock<2 * kAtOnce, kAtOnce>(n, [=, own = *this](auto at) {
        at.put(to + x, own.sumOfRow([=](int t) { return valuesAt<s16>(at, windows + t); }));
      });
    };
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

  // a[2i] and a[2i + 1] times weights t and t + 1, added. Beyond the kernel weights are 0.
  template <int N>
  Vec<s32, N / 2> productsOf(Vec<s16, N> a, int t) const {
    return multiplyAddPairs(a, as<s16>(Vec<s32, N / 2>(pairs[t + 1])));
  }

  // Two pixels side by side are under taps t and t + 1 of an output at an even place, and under t - 1 and t
  // of the one behind it: no pixel has to move.
  auto sumOfRow(auto pixelsUnder) const {
    auto pixels = convert<s16>(pixelsUnder(0));
    auto even = productsOf(pixels, 0), odd = productsOf(pixels, -1);
    for (int t = 2; t < count(); t += 2) {
      pixels = convert<s16>(pixelsUnder(t));
      even += productsOf(pixels, t);
      odd += productsOf(pixels, t - 1);
    }
    const auto rounded = [this](auto sum) { return as<s32>(convert<float>(sum) + rounding); };
    return lowerHalves(rounded(even), rounded(odd));
  }

  // The lower halves of the one, and those of the other above them.
  template <int N>
  static Vec<s16, 2 * N> lowerHalves(Vec<s32, N> even, Vec<s32, N> odd) {
    if constexpr (kVariant < 2)  // no such instruction
      return as<s16>((even & 0xFFFF) | (odd << 16));
    else if constexpr (!Vec<s32, N>::kWhole)
      return {lowerHalves(lower(even), lower(odd)), lowerHalves(upper(even), upper(odd))};
    else
      return shuffle(as<s16>(even), as<s16>(odd << 16), [](int i) { return i % 2 ? 2 * N + i : i; });
  }

  // Rows at the same distance have the same weight and are added first.
  auto sumOfColumns(auto at, const s16* const* rows) const {
    const int middle = count() / 2;
    const auto bothRows = [&](int t) { return at(rows[t]) + at(rows[count() - 1 - t]); };
    const auto lower = [&](auto a, auto b, int t) { return productsOf(zipLowerOfBlocks(a, b), t); };
    const auto upper = [&](auto a, auto b, int t) { return productsOf(zipUpperOfBlocks(a, b), t); };
    const bool isOdd = middle % 2;
    const auto centre = at(rows[middle]), a = isOdd ? bothRows(middle - 1) : centre,
               b = isOdd ? centre : decltype(centre)(0);
    auto low = lower(a, b, middle - isOdd), high = upper(a, b, middle - isOdd);
    for (int t = 0; t + 1 < middle; t += 2) {
      const auto c = bothRows(t), d = bothRows(t + 1);
      low += lower(c, d, t);
      high += upper(c, d, t);
    }
    const auto rounded = [this](auto sum) { return round(convert<float>(sum) * unit); };
    return saturate<u8>(packBlocks<s16>(rounded(low), rounded(high)));
  }

  const int taps;
  // What a sum is multiplied with in the end; or what is added to it, a number so large that the rounded
  // quotient is in the lower half of the result's bits.
  const float unit, rounding;
  std::conditional_t<kTaps == 0, s32*, s32[kTaps + 1]> pairs;  // number t has weights t - 1 and t
};

}  // namespace

ZepStatus zepiFilterGaussianBorder_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                          ZepRoiSize roiSize, u8 borderValue,
                                          const ZepiFilterGaussianSpec* pSpec, u8* pBuffer) {
  return gaussian::filter<ByteFilter>(pSrc, srcStep, pDst, dstStep, roiSize, borderValue, pSpec, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
