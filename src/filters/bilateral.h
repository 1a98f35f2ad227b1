// Bilateral filters: smoothing that keeps edges. Each pixel becomes the mean of those around it, which weigh
// more the nearer they are, in place and in value. There are two families: in one a window is a disc, in the
// other a square.
//
// The weights of places are in the specification. Those of values are looked up for bytes, as there are only
// 256 differences, and calculated for floats.
//
// Here are the means: the order of every addition, apart from where the pixels come from.
#pragma once

#include "filters/filter.h"
#include "primitives/scalar_math.h"

namespace zep::ZEP_VARIANT {

// Sums of weighted pixels. Their order is part of the result.
template <class V>
struct WeightedSum {
  V values, weights;

  ZEP_INLINE WeightedSum scaled(V factor) const { return {values * factor, weights * factor}; }
  ZEP_INLINE WeightedSum plusScaled(V factor, WeightedSum other) const {
    return {multiplyAdd(other.values, factor, values), multiplyAdd(other.weights, factor, weights)};
  }
  ZEP_INLINE WeightedSum plusMiddle(V value) const { return {values + value, weights + 1}; }
  ZEP_INLINE V mean() const { return values / weights; }
};

template <class V>
ZEP_INLINE WeightedSum<V> onlyMiddle(V value) {
  return {value, 1};
}

template <class V>
struct WeightedPixel {
  V value, weight;

  ZEP_INLINE V weighted() const { return value * weight; }
  ZEP_INLINE V addTo(V sum) const { return multiplyAdd(value, weight, sum); }
  ZEP_INLINE friend WeightedSum<V> operator+(WeightedSum<V> sum, WeightedPixel p) {
    return {p.addTo(sum.values), sum.weights + p.weight};
  }
};

template <class V>
ZEP_INLINE WeightedSum<V> inOrder(WeightedPixel<V> first, auto... others) {
  return (WeightedSum<V>{first.weighted(), first.weight} + ... + others);
}
template <class V>
ZEP_INLINE WeightedSum<V> inPairs(WeightedPixel<V> a, WeightedPixel<V> b, WeightedPixel<V> c,
                                  WeightedPixel<V> d) {
  return {a.addTo(c.weighted()) + b.addTo(d.weighted()), (a.weight + b.weight) + (c.weight + d.weight)};
}

// ---- Windows of any size

enum class Shape { disc, square };

// Calls f(y, reach) for the rows of a window, which go from -reach to reach.
template <Shape kShape, class F>
ZEP_INLINE void eachRow(std::ptrdiff_t radius, F f) {
  std::ptrdiff_t reach = kShape == Shape::square ? radius : 0;
  for (std::ptrdiff_t y = -radius; y <= radius; ++y) {
    if (kShape == Shape::disc) {
      const std::ptrdiff_t left = radius * radius - y * y;
      while ((reach + 1) * (reach + 1) <= left) ++reach;
      while (reach * reach > left) --reach;
    }
    f(y, reach);
  }
}

// Calls f(x, y) for the places of a window, from above to below and from left to right.
template <Shape kShape, class F>
ZEP_INLINE void eachPlace(std::ptrdiff_t radius, F f) {
  eachRow<kShape>(radius, [f](std::ptrdiff_t y, std::ptrdiff_t reach) mutable {
    for (std::ptrdiff_t x = -reach; x <= reach; ++x) f(x, y);
  });
}

// places: the weight of each place of the window.
template <Shape kShape>
ZEP_INLINE auto meanOfAll(const auto& window, int radius, const float* places) {
  WeightedSum<decltype(window.middle())> sum{0, 0};
  eachPlace<kShape>(radius, [&](std::ptrdiff_t x, std::ptrdiff_t y) {
    const auto [value, weight] = window(x, y);
    const float place = *places++;
    sum.weights = multiplyAdd(weight, place, sum.weights);
    if constexpr (kShape == Shape::square && kVariant < 2)
      sum.values += value * weight * place;
    else
      sum.values = multiplyAdd(value, weight * place, sum.values);
  });
  return sum.mean();
}

// ---- Discs

// How the means become pixels. `general` rounds halves up, `wide` to the nearest even number.
enum class Form { general, wide };

// The mean of the five pixels of a disc of radius 1. The weights of bytes are complete.
template <Form kForm>
ZEP_INLINE auto meanOf5(const auto& window) {
  constexpr bool kGrouped = std::remove_cvref_t<decltype(window)>::kGrouped;
  const auto middle = window.middle();
  const auto above = window(0, -1), left = window(-1, 0), right = window(1, 0), below = window(0, 1);
  if constexpr (kVariant == 2 && kForm == Form::wide && kGrouped)
    return inOrder(above, left, right, below).plusMiddle(middle).mean();
  auto sum = onlyMiddle(middle) + above + left + right + below;
  if constexpr (kVariant == 2 && kForm == Form::wide && !kGrouped)
    sum.values = below.addTo(right.addTo(left.addTo(above.weighted()) + middle));
  if constexpr (kVariant >= 4 && !kGrouped)
    sum.values = above.addTo(right.addTo(middle)) + left.addTo(below.weighted());
  return sum.mean();
}
ZEP_INLINE auto meanOf5Floats(const auto& window, float nearWeight) {
  const auto others = inOrder(window(-1, 0), window(0, -1), window(1, 0), window(0, 1));
  return onlyMiddle(window.middle()).plusScaled(nearWeight, others).mean();
}

// The weights of the places of a disc of radius 2, by their squared distance from the middle.
struct WeightsOf13 {
  float of4, of2, of1;
};

// The sum of 13 numbers, in an order of its own.
ZEP_INLINE auto sumOf13(auto a, auto b, auto c, auto d, auto e, auto f, auto g, auto h, auto i, auto j,
                        auto k, auto l, auto m) {
  return (((a + b) + (c + d)) + ((e + f) + (g + h))) + (((i + j) + (k + l)) + m);
}

ZEP_INLINE auto meanOf13(const auto& window, WeightsOf13 weights) {
  constexpr bool kGrouped = std::remove_cvref_t<decltype(window)>::kGrouped;
  const auto weighted = [&](int x, int y, float weight) {
    auto pixel = window(x, y);
    pixel.weight = pixel.weight * weight;
    return pixel;
  };
  const auto middle = window.middle();
  const auto above2 = weighted(0, -2, weights.of4), left2 = weighted(-2, 0, weights.of4);
  const auto right2 = weighted(2, 0, weights.of4), below2 = weighted(0, 2, weights.of4);
  const auto aboveLeft = weighted(-1, -1, weights.of2), aboveRight = weighted(1, -1, weights.of2);
  const auto belowLeft = weighted(-1, 1, weights.of2), belowRight = weighted(1, 1, weights.of2);
  const auto above = weighted(0, -1, weights.of1), left = weighted(-1, 0, weights.of1);
  const auto right = weighted(1, 0, weights.of1), below = weighted(0, 1, weights.of1);

  const auto one = onlyMiddle(middle).weights;
  if constexpr (kVariant < 4) {
    const auto outer = inOrder(above2, left2, right2, below2, aboveLeft, aboveRight, belowLeft, belowRight);
    return (outer.plusMiddle(middle) + above + left + right + below).mean();
  } else if constexpr (kGrouped) {
    const auto inner = above.addTo(right.addTo(middle)) + left.addTo(below.weighted());
    const auto values = (inner + inPairs(aboveLeft, aboveRight, belowLeft, belowRight).values) +
                        inPairs(above2, left2, right2, below2).values;
    return values / sumOf13(below.weight, right.weight, left.weight, above.weight, belowRight.weight,
                            belowLeft.weight, aboveRight.weight, below2.weight, right2.weight, above2.weight,
                            left2.weight, aboveLeft.weight, one);
  } else {
    const auto inner = below.addTo(left.addTo(middle)) + right.addTo(above.weighted());
    const auto values = (inner + inPairs(belowRight, belowLeft, aboveRight, aboveLeft).values) +
                        inPairs(below2, right2, above2, left2).values;
    return values / sumOf13(above2.weight, one, left2.weight, right2.weight, below2.weight, aboveLeft.weight,
                            aboveRight.weight, belowLeft.weight, belowRight.weight, above.weight, left.weight,
                            right.weight, below.weight);
  }
}
ZEP_INLINE auto meanOf13Wide(const auto& window, WeightsOf13 weights) {
  constexpr bool kGrouped = std::remove_cvref_t<decltype(window)>::kGrouped;
  const auto sum = [](auto... pixels) {
    if constexpr (kVariant >= 4 && !kGrouped)
      return inPairs(pixels...);
    else
      return inOrder(pixels...);
  };
  return onlyMiddle(window.middle())
      .plusScaled(weights.of4, sum(window(-2, 0), window(0, -2), window(2, 0), window(0, 2)))
      .plusScaled(weights.of2, sum(window(1, -1), window(-1, -1), window(-1, 1), window(1, 1)))
      .plusScaled(weights.of1, sum(window(-1, 0), window(0, -1), window(1, 0), window(0, 1)))
      .mean();
}
ZEP_INLINE auto meanOf13Floats(const auto& window, WeightsOf13 weights) {
  return inOrder(window(-1, 0), window(0, -1), window(1, 0), window(0, 1))
      .scaled(weights.of1)
      .plusScaled(weights.of4, inOrder(window(-2, 0), window(2, 0), window(0, -2), window(0, 2)))
      .plusScaled(weights.of2, inOrder(window(-1, -1), window(1, -1), window(-1, 1), window(1, 1)))
      .plusMiddle(window.middle())
      .mean();
}

// Calls make(meanOf); meanOf(window) is the mean of a disc of this radius. The specification tells what its
// places weigh.
template <Form kForm, bool kBytes, class Make>
void withMeanOfDisc(int radius, const float* places, Make make) {
  if (radius == 1) {
    const float nearWeight = *places;
    make([=](const auto& window) {
      if constexpr (kBytes)
        return meanOf5<kForm>(window);
      else
        return meanOf5Floats(window, nearWeight);
    });
  } else if (radius == 2) {
    const WeightsOf13 weights{places[0], places[1], places[2]};
    make([=](const auto& window) {
      if constexpr (!kBytes)
        return meanOf13Floats(window, weights);
      else if constexpr (kForm == Form::wide)
        return meanOf13Wide(window, weights);
      else
        return meanOf13(window, weights);
    });
  } else {
    make([=](const auto& window) { return meanOfAll<Shape::disc>(window, radius, places); });
  }
}

// In the caller's block. Its first byte tells how far behind it this stands, at a multiple of 8; the weights
// follow: those of values (for floats the factor of their exponents), then those of places.
struct DiscSpec {
  static constexpr int kMagic = 0x4B61738D;

  int magic, filter, norm, type, channels, radius;
  float valueVariance, placeVariance;

  const float* weights() const { return reinterpret_cast<const float*>(this + 1); }
  float* weights() { return reinterpret_cast<float*>(this + 1); }
};

// What weighs less than e^-25 weighs nothing.
inline constexpr float kLeastExponentOfDisc = -25;

inline float discWeight(float exponent) {
  return exponent > kLeastExponentOfDisc ? zepsScalarExpSingle_32f(exponent) : 0;
}

// Calls filter.operator()<kForm>(piece) for every piece of the image.
template <class T, class Filter>
void filterDiscPieces(const BorderedImage<T>& src, Image<T> dst, void* buffer, Filter filter) {
  const auto [width, height] = src.size;
  const std::ptrdiff_t both = 2 * src.reach.left;
  const bool isLarge = width > both && height > both;
  filterPieces(src, dst, isLarge ? Cut::border : Cut::none, Workspace(buffer), [&](const Piece<T, T>& piece) {
    const bool isSide = piece.isCopied && (!isLarge || piece.size.width < src.size.width);
    if (kVariant >= 2 && src.size.width >= 16 && !isSide)
      filter.template operator()<Form::wide>(piece);
    else
      filter.template operator()<Form::general>(piece);
  });
}

}  // namespace zep::ZEP_VARIANT
