// Bilateral filters for pixels of three colours, which no export takes although specifications can be made
// for them. The windows are discs, and differences are the sums of those of the colours.
#pragma once

#include "core/floating_point.h"
#include "filters/bilateral.h"

namespace zep::ZEP_VARIANT {

template <class T>
struct Colours {
  T of[3];
};

// The window of one pixel, whose lanes are the colours.
template <class T>
class ColourWindow {
 public:
  static constexpr bool kGrouped = false;
  using V = Vec<float, 4>;

  ColourWindow(Image<const Colours<T>> src, const DiscSpec& spec)
      : src(src), valueWeights(spec.weights()), middleValue(valueAt(0, 0)) {}

  V middle() const { return middleValue; }
  WeightedPixel<V> operator()(std::ptrdiff_t x, std::ptrdiff_t y) const {
    const V value = valueAt(x, y);
    float differences[4];
    store(differences, abs(value - middleValue));
    const float difference = (differences[0] + differences[1]) + differences[2];
    if constexpr (sizeof(T) == 1)
      return {value, valueWeights[int(difference)]};
    else
      return {value, discWeight(difference * difference * *valueWeights)};
  }

 private:
  V valueAt(std::ptrdiff_t x, std::ptrdiff_t y) const {
    const Colours<T> pixel = Element{x}(src.row(y));
    const float colours[] = {float(pixel.of[0]), float(pixel.of[1]), float(pixel.of[2]), 0};
    return load<4>(colours);
  }

  const Image<const Colours<T>> src;
  const float* const valueWeights;
  const V middleValue;
};

template <Form kForm, class T>
Colours<T> toColours(Vec<float, 4> mean) {
  float colours[4];
  store(colours, mean);
  Colours<T> pixel;
  for (int i = 0; i < 3; ++i)
    if constexpr (std::is_same_v<T, float>)
      pixel.of[i] = colours[i];
    else
      pixel.of[i] = T(kForm == Form::wide ? __builtin_rintf(colours[i]) : colours[i] + 0.5f);
  return pixel;
}

// From variant 2 on, large discs of floats count their middle as it is, like small ones: it stays when
// nothing else counts, even if one of its colours is not a number.
auto meanAroundMiddle(const auto& window, int radius, const float* places) {
  auto sum = onlyMiddle(window.middle());
  eachPlace<Shape::disc>(radius, [&](std::ptrdiff_t x, std::ptrdiff_t y) {
    const float place = *places++;
    if (x == 0 && y == 0) return;
    const auto [value, weight] = window(x, y);
    sum = sum + WeightedPixel{value, weight * place};
  });
  return sum.mean();
}

template <Form kForm, class T>
void filterColours(const Piece<Colours<T>, Colours<T>>& piece, const DiscSpec& spec) {
  constexpr bool kBytes = sizeof(T) == 1;
  const int r = spec.radius;
  const float* const places = spec.weights() + (kBytes ? 768 : 1);
  const auto filter = [&](auto meanOf) {
    for (std::ptrdiff_t y = 0; y < piece.size.height; ++y)
      for (std::ptrdiff_t x = 0; x < piece.size.width; ++x) {
        const ColourWindow<T> window(piece.src.from(x + r, y + r), spec);
        const auto pixel = toColours<kForm, T>(meanOf(window));
        __builtin_memcpy(piece.dst.row(y) + x, &pixel, sizeof(pixel));
      }
  };
  if (kVariant >= 2 && !kBytes && r > 2)
    filter([=](const auto& window) { return meanAroundMiddle(window, r, places); });
  else
    withMeanOfDisc<kForm, kBytes>(r, places, filter);
}

// The specification is one that zepiFilterBilateralBorderInit has made for three channels of T.
template <class T>
void filterColourDiscs(const BorderedImage<Colours<T>>& src, Image<Colours<T>> dst, const DiscSpec& spec,
                       void* buffer) {
  const DefaultFloatingPoint environment;
  filterDiscPieces(src, dst, buffer,
                   [&]<Form kForm>(const auto& piece) { filterColours<kForm>(piece, spec); });
}

// ---- Squares

// What a difference of colours weighs: e^-(d * d / 2 variance), or of a difference that is a square already
// e^-(d / 2 variance). Returns how many weights there are until they are too small to count.
inline int weighColourDifferences(float* weights, int norm, double variance) {
  const int count = norm == zepNormL2 ? 3 * 65536 : 3 * 256;
  for (int i = 0; i < count; ++i) {
    const double square = norm == zepNormL2 ? i : double(i) * i;
    const float exponent = float(square / (variance + variance));
    if (exponent > 35) return i;
    weights[i] = zepsScalarExpSingle_32f(-exponent);
  }
  return count;
}

}  // namespace zep::ZEP_VARIANT
