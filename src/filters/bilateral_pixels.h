// How bilateral filters make pixels, whatever the shape of their windows: a window in each lane, row by row.
// bilateral.h tells what these filters are.
#pragma once

#include "filters/bilateral.h"
#include "image/transpose.h"
#include "simd/byte_table.h"
#include "vecmath/exponential.h"

namespace zep::ZEP_VARIANT {

// ---- Pixels and their weights

// What a pixel weighs for its difference from the one in the middle of the window. Lanes are pixels to be
// compared, numbers are pixels to be added.
class ByteWeight {
 public:
  static constexpr int kAtOnce = ByteTable::kAtOnce;
  using Lanes = ByteTable::Lanes;
  explicit ByteWeight(const float* ofDifference) : ofDifference(ofDifference) {}

  ZEP_INLINE static Lanes lanes(Vec<u8, kAtOnce> pixels) { return ByteTable::lanes(pixels); }
  ZEP_INLINE static auto numbers(Lanes pixels) { return ByteTable::numbers(pixels); }
  ZEP_INLINE auto operator()(Lanes pixels, Lanes middle, auto) const { return ofDifference(pixels, middle); }

 private:
  ByteTable ofDifference;
};

struct FloatPixels {
  static constexpr int kAtOnce = kLanes<float>;
  using Lanes = Vec<float>;
  ZEP_INLINE static Lanes lanes(Lanes pixels) { return pixels; }
  ZEP_INLINE static Lanes numbers(Lanes pixels) { return pixels; }
};

// A negative variance, which nobody should want, makes weights that grow with the difference, without limit.
[[gnu::noinline]] inline Vec<float> growingExponential(Vec<float> x) { return exponential(x); }

// e^x, where x is above 0 only if kGrows.
template <bool kGrows>
ZEP_INLINE Vec<float> exponentialOf(Vec<float> x) {
  return kGrows ? growingExponential(x) : ReducedExponent(x).power();
}

// weightOf(exponent) where that is above `least`, else 0.
ZEP_INLINE Vec<float> weightAbove(float least, Vec<float> exponent, auto weightOf) {
  const auto counts = exponent > least;
  return select(counts, weightOf(select(counts, exponent, 0)), 0);
}

// How the pixels of a row are made. Some filters add them in another order where they come in whole groups.
// In a turned image, rows are columns: see makeNarrowPiece().
enum class Way { grouped, single, turned };

// A window in each lane.
template <Way kUsed, class T, class At, class Weight>
class Windows {
 public:
  static constexpr bool kGrouped = kUsed == Way::grouped;

  // The middle of the first window of the row is the first pixel of src.
  ZEP_INLINE Windows(At at, Image<const T> src, const Weight& weight)
      : at(at), src(src), weight(weight), middleLanes(Weight::lanes(at(src.first))) {}

  ZEP_INLINE auto middle() const { return Weight::numbers(middleLanes); }
  ZEP_INLINE auto operator()(std::ptrdiff_t x, std::ptrdiff_t y) const {
    const auto lanes = Weight::lanes(at(kUsed == Way::turned ? src.row(x) + y : src.row(y) + x));
    return WeightedPixel{Weight::numbers(lanes), weight(lanes, middleLanes, std::bool_constant<kGrouped>())};
  }

 private:
  const At at;
  const Image<const T> src;
  const Weight& weight;
  const typename Weight::Lanes middleLanes;
};

template <Form kForm, int N>
ZEP_INLINE Vec<u8, N> toPixels(Vec<float, N> mean, u8) {
  return ByteTable::bytes(kForm == Form::wide ? round(mean) : truncate(mean + 0.5f));
}
template <Form>
ZEP_INLINE Vec<float> toPixels(Vec<float> mean, float) {
  return mean;
}

// ---- Pieces

// Makes the pixels from x to end - 1 of a row, and maybe some of those before x. meanOf(windows) is the mean
// of each. Not inlined, so that it has all registers for itself.
template <Form kForm, Way kUsed, class T, class Weight, class Mean>
[[gnu::flatten, gnu::noinline]] void makePixels(Image<const T> src, T* dst, std::ptrdiff_t x,
                                                std::ptrdiff_t end, const Weight& weight, Mean meanOf) {
  constexpr int kN = Weight::kAtOnce;
  const auto make = [=, &weight](auto at) {
    return toPixels<kForm>(meanOf(Windows<kUsed, T, decltype(at), Weight>(at, src, weight)), T());
  };
  if (end < kN) {
    if (x < end) store(dst + x, make(Rest<kN>{x, int(end - x)}), int(end - x));
    return;
  }
  for (; x < end; x += kN) {
    const std::ptrdiff_t from = smallest(x, end - kN);
    store(dst + from, make(Whole<kN>{from}));
  }
}

inline constexpr int kNarrow = 8;  // no group is smaller

// A vector for each of many short rows would be mostly empty. Turned, they are a few long ones.
template <Form kForm, class T, class Weight, class Mean>
void makeNarrowPiece(const Piece<T, T>& piece, int radius, const Weight& weight, Mean meanOf) {
  constexpr int kRows = 64;
  T windows[3 * kNarrow * (kRows + 2 * kNarrow)], results[kNarrow * kRows];
  const auto [width, height] = piece.size;
  for (std::ptrdiff_t y = 0; y < height; y += kRows) {
    const std::ptrdiff_t rows = smallest(kRows, height - y), length = rows + 2 * radius;
    const Image<T> src{windows, length * std::ptrdiff_t(sizeof(T))};
    const Image<T> dst{results, rows * std::ptrdiff_t(sizeof(T))};
    transposeImage({width + 2 * radius, length}, bitsOf(piece.src.from(0, y)), bitsOf(src));
    for (std::ptrdiff_t x = 0; x < width; ++x)
      makePixels<kForm, Way::turned, T>(src.from(radius, x + radius), dst.row(x), 0, rows, weight, meanOf);
    transposeImage({rows, width}, bitsOf(Image<const T>(dst)), bitsOf(piece.dst.from(0, y)));
  }
}

template <Form kForm, class T, class Weight, class Mean>
void makePiece(const Piece<T, T>& piece, int radius, int group, const Weight& weight, Mean meanOf) {
  const auto [width, height] = piece.size;
  if (width < kNarrow && radius < kNarrow && height > width)
    return makeNarrowPiece<kForm>(piece, radius, weight, meanOf);

  constexpr int kLongRow = 2400, kAlignment = 16;  // the groups of a long row begin at such an address
  const bool startsAligned = kVariant >= 5 && sizeof(T) == 1 && group > 1 && width >= kLongRow;
  for (std::ptrdiff_t y = 0; y < height; ++y) {
    const Image<const T> src = piece.src.from(radius, y + radius);
    T* const dst = piece.dst.row(y);
    const std::ptrdiff_t first = startsAligned ? -reinterpret_cast<std::uintptr_t>(dst) % kAlignment : 0;
    const std::ptrdiff_t end = width - (width - first) % group;
    if (first > 0) makePixels<kForm, Way::single>(src, dst, 0, Weight::kAtOnce, weight, meanOf);
    makePixels<kForm, Way::single>(src, dst, end, width, weight, meanOf);
    makePixels<kForm, Way::grouped>(src, dst, first, end, weight, meanOf);
  }
}

}  // namespace zep::ZEP_VARIANT
