// The Gaussian filter: blurs every row, then every column of what that gives.
//
// Each output of such a pass is the sum of the pixels under the taps of the kernel, each times its weight.
// The sums of 8u are exact. Those of 16u and 32f round, so the order in which they are added shows in the
// last bits, and every variant has orders of its own, which also depend on where in its row an output stands.
#pragma once

#include "filters/row_taps.h"
#include "primitives/sizes.h"

namespace zep::ZEP_VARIANT::gaussian {

// What a specification begins with; `size` is that of this part. The weights follow 32 bytes from the
// beginning, at any address, so that a specification may be copied.
struct Header {
  s32 taps, size, dataType, borderType, shift;

  // What the weights of integers are parts of.
  float one() const { return float(u32(1) << (shift & 31)); }
};
inline void* weightsOf(const void* pSpec) { return static_cast<char*>(const_cast<void*>(pSpec)) + 32; }
inline bool isKnownBorder(int borderType) {
  return isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType);
}

// What the header and the weights take of a specification, as callers are told.
Bytes kernelBytes(int dataType, Bytes taps);
ZepStatus checkKernel(ZepRoiSize roiSize, u32 kernelSize, ZepDataType dataType, int numChannels);

// Three or five taps are known to the compiler, which keeps their weights in registers; kTaps is 0 for more.
template <int kTaps, class W>
struct Kernel {
  static constexpr bool kIsLong = false;
  static constexpr int taps = kTaps;
  W weights[kTaps];
};
template <class W>
struct Kernel<0, W> {
  static constexpr bool kIsLong = true;
  int taps;
  const W* weights;
};

// ---- Both passes

// Filter<kTaps> is what a type of pixels does differently:
//   Filter::Made                           the type of a blurred row
//   Filter(header, weights, work)          may take a part of the work buffer
//   filter.blurRow(src, y, to, work)       blurs row y of the image
//   filter.blurColumns(rows, to, width)    makes a row of results from as many blurred rows as there are taps
// With Filter::kTwoRows it can make two rows of results together, for which one blurred row more is enough:
//   filter.blurColumns(rows, to, next, width)
template <class Filter, int kTaps, class T>
void blur(const BorderedImage<T>& src, Image<T> dst, const Header& header, const void* weights,
          void* buffer) {
  using Made = typename Filter::Made;
  // One row more: for the second result, or so that no row is used as soon as it is stored. Floats would
  // leave the nearest cache.
  constexpr bool kOneMore = Filter::kTwoRows || sizeof(Made) < sizeof(float);
  const std::ptrdiff_t taps = kTaps ? kTaps : header.taps, rows = taps + kOneMore;
  const auto [width, height] = src.size;
  const std::ptrdiff_t pitch = (width + taps + 31) & -32;  // a row has room for a vector, and is aligned
  Workspace work(buffer);
  const Image<Made> ring{work.take<Made>(rows * pitch, 64), pitch * std::ptrdiff_t(sizeof(Made))};
  const Made* few[kTaps + 1] = {};
  const Made** const window = kTaps ? few : work.take<const Made*>(rows, alignof(Made*));
  const Filter filter(header, weights, work);

  const auto make = [&](std::ptrdiff_t y, Made* to) {
    if (src.rows(y) != kNoPixel) return filter.blurRow(src, y, to, work);
    const Made outside = src.value;
    repeatPixel(to, src.size.width, &outside);
  };
  slideRows(height, rows, ring, window, src.rows, make, [&](std::ptrdiff_t y, const Made* const* made) {
    if constexpr (!Filter::kTwoRows)
      filter.blurColumns(made, dst.row(y), src.size.width);
    else if (y % 2 == 0)
      filter.blurColumns(made, dst.row(y), y + 1 < src.size.height ? dst.row(y + 1) : nullptr,
                         src.size.width);
  });
}

// All in one function: in small images the calls for each row are felt.
template <class Filter, int kTaps>
[[gnu::flatten]] void blurWithFewTaps(const auto&... arguments) {
  blur<Filter, kTaps>(arguments...);
}

template <template <int> class Filter, class T>
ZepStatus filter(const T* pSrc, int srcStep, T* pDst, int dstStep, ZepRoiSize roiSize, T value,
                 const void* pSpec, void* pBuffer) {
  if (!pSrc || !pDst || !pBuffer || !pSpec) return zepStsNullPtrErr;
  const std::ptrdiff_t rowBytes = roiSize.width * std::ptrdiff_t(sizeof(T));
  if (srcStep < rowBytes || dstStep < rowBytes) return zepStsStepErr;
  if (roiSize.width <= 0 || roiSize.height <= 0) return zepStsSizeErr;
  if (srcStep % int(sizeof(T)) || dstStep % int(sizeof(T))) return zepStsNotEvenStepErr;
  Header header;
  __builtin_memcpy(&header, pSpec, sizeof(header));
  if (!isKnownBorder(header.borderType)) return zepStsBorderErr;
  if (header.taps < 3 || header.taps % 2 == 0) return zepStsBadArgErr;
  // A specification for integers serves all of them, as it tells what its weights are parts of.
  if (std::is_same_v<T, float> != (header.dataType == zepType32f)) return zepStsContextMatchErr;

  const std::ptrdiff_t reach = header.taps / 2;
  const BorderedImage<T> src({pSrc, srcStep}, roiSize, header.borderType, {reach, reach, reach, reach},
                             value);
  const Image<T> dst{pDst, dstStep};
  const void* const weights = weightsOf(pSpec);
  if (header.taps == 3)
    blurWithFewTaps<Filter<3>, 3>(src, dst, header, weights, pBuffer);
  else if (header.taps == 5)
    blurWithFewTaps<Filter<5>, 5>(src, dst, header, weights, pBuffer);
  else
    blur<Filter<0>, 0>(src, dst, header, weights, pBuffer);
  return zepStsNoErr;
}

// ---- Rows

// Calls f(at) for the outputs 0 .. n - 1 of a row, kMost side by side, then fewer, and some twice. mapRow()
// also aligns what is stored: with many taps that costs more than it gains.
template <int kMost, int kFewest, class F>
ZEP_INLINE void eachBlock(std::ptrdiff_t n, F f, std::ptrdiff_t x = 0) {
  for (; x + kMost <= n; x += kMost) f(Whole<kMost>{x});
  if (x == n) return;
  if constexpr (kMost > kFewest)
    eachBlock<kMost / 2, kFewest>(n, f, x);
  else if (n >= kFewest)
    f(Whole<kFewest>{n - kFewest});
  else
    f(Rest<kFewest>{0, int(n)});
}

// The pixels from p on as numbers of type V. Instructions convert while they load, but no more than fills a
// register.
template <class V>
ZEP_INLINE auto valuesAt(auto at, auto p) {
  return convert<V>(at(p));
}
template <class V, int N, class T>
ZEP_INLINE auto valuesAt(Whole<N> at, const T* p) {
  if constexpr (N > kLanes<V> && N * sizeof(T) > 16)
    return join(valuesAt<V>(Whole<N / 2>{at.i}, p), valuesAt<V>(Whole<N / 2>{at.i + N / 2}, p));
  else
    return convert<V>(at(p));
}
template <class V>
ZEP_INLINE V valuesAt(Element at, auto p) {
  return V(at(p));
}

// Splits a row into the outputs whose windows are all in the image, middle(first window, x, count), and those
// near its ends, ends(first window, x, count), whose windows are copied with their border. In rows that are
// long enough, the ends have a multiple of atOnce outputs: what is too much is made again, by middle().
template <class T, class Ends, class Middle>
void splitRow(const BorderedImage<T>& src, std::ptrdiff_t y, Workspace work, int atOnce, Ends ends,
              Middle middle) {
  const std::ptrdiff_t width = src.size.width, reach = src.reach.left, taps = 2 * reach + 1;
  T* const copy = work.take<T>(0, 32);
  if (width < taps) {  // one end, as it were, but some orders of additions begin anew behind the left half
    src.copyRow(copy, -reach, y, width + 2 * reach);
    ends(static_cast<const T*>(copy), 0, smallest(reach, width));
    if (width > reach) ends(static_cast<const T*>(copy + reach), reach, width - reach);
    return;
  }
  const std::ptrdiff_t count = width >= taps + atOnce ? (reach + atOnce - 1) / atOnce * atOnce : reach;
  T* const rightCopy = copy + count + 2 * reach;
  src.copyRow(copy, -reach, y, count + 2 * reach);
  src.copyRow(rightCopy, width - count - reach, y, count + 2 * reach);
  ends(static_cast<const T*>(copy), 0, count);
  ends(static_cast<const T*>(rightCopy), width - count, count);
  middle(src.image.row(y), reach, width - 2 * reach);
}

}  // namespace zep::ZEP_VARIANT::gaussian
