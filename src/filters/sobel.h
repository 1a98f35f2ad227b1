// Gradients of 8u, 16u and 32f images: what is made of both derivatives of a pixel, in one passage.
#pragma once

#include "filters/derivative_sums.h"
#include "filters/neighbours.h"
#include "filters/row_taps.h"

namespace zep::ZEP_VARIANT {

// ---- 8u and 16u: the sums are exact in any order

template <class V>
V smooth(V a, V m, V b) {
  return (a + m) + (m + b);
}
template <class V>
V smooth(V a, V b, V m, V d, V e) {
  return ((b + m + d) << 2) + (a + e) + (m + m);
}
template <class V>
V change(V a, V, V b) {
  return a - b;
}
template <class V>
V change(V a, V b, V, V d, V e) {
  const V inner = b - d;
  return (a - e) + (inner + inner);
}

// What the derivatives along x and y need of a row.
template <class V>
struct Slope {
  V change, smoothed;
};

template <class L, class S, class D, class OfRow, class OfRows>
void filterWindows(const BorderedImage<S>& src, Image<D> dst, OfRow ofRow, OfRows ofRows) {
  if (src.reach.left == 1)
    filterNeighbours<3, L>(src, dst, ofRow, ofRows);
  else
    filterNeighbours<5, L>(src, dst, ofRow, ofRows);
}

// norm(x, y) makes a result of both derivatives: left minus right, and above minus below. L: lanes for the
// sums.
template <class L, class S, class D, class Norm>
void filterGradients(const BorderedImage<S>& src, Image<D> dst, Norm norm) {
  filterWindows<L>(
      src, dst,
      [](auto... pixels) {
        return Slope{change(pixels...), smooth(pixels...)};
      },
      [=](auto... rows) { return norm(smooth(rows.change...), change(rows.smoothed...)); });
}

// ---- 32f: the order of the sums depends on the variant (derivative_sums.h), and on the place in the image

template <int K, class Norm>
class FloatGradients {
 public:
  FloatGradients(const BorderedImage<float>& src, Workspace work, Norm norm)
      : src(src),
        norm(norm),
        width(src.size.width),
        constantRow(takeRow(work)),
        smoothed(takeRow(work)),
        changes(takeRow(work)) {
    repeatPixel(constantRow - kReach, width + 2 * kReach, &src.value);
  }

  void filter(Image<float> dst) const {
    const std::ptrdiff_t height = src.size.height;
    const Reach border = borderOf(src);
    const bool isSmall = smallest(width, height) < (K == 3 ? 4 : 8);
    for (std::ptrdiff_t y = 0; y < height; ++y) {
      const bool isWhole = isSmall || y < border.top || y >= height - border.bottom;
      filterRow(y, isWhole ? 0 : border.left, isWhole ? width : width - border.right, dst.row(y));
    }
  }

 private:
  using enum TapOrder;
  static constexpr std::ptrdiff_t kReach = K / 2;
  static constexpr int N = kLanes<float>;

  // Along y, which comes first, and along x.
  static constexpr TapOrder kSmoothY = kVariant < 2 ? classic : kVariant == 2 || K == 5 ? usual : pairs;
  static constexpr TapOrder kSmoothX = kVariant < 2 ? small : kSmoothY;
  static constexpr TapOrder kChangeY = kVariant < 2 ? trail : apart;
  static constexpr TapOrder kChangeX = kVariant < 2 ? lead : apart;

  struct Rows {
    const float* row[K];
  };

  // Vectors are stored from the first pixel in memory on: within the lines of the cache, unless the buffer is
  // too small for that.
  float* takeRow(Workspace& work) const {
    const std::ptrdiff_t before = width < 64 ? kReach : 16 - src.columns.first;
    return work.take<float>(before + width + kReach, width < 64 ? 1 : 64) + before;
  }

  // Calls f for n elements, some of them twice.
  template <class F>
  static void eachVector(std::ptrdiff_t n, F f) {
    if (n < N) return f(Rest<N>{0, int(n)});
    for (std::ptrdiff_t i = 0; i < n - N; i += N) f(Whole<N>{i});
    f(Whole<N>{n - N});
  }

  // The pixels before `left` and from `right` on need a border at their side, and are apart.
  void filterRow(std::ptrdiff_t y, std::ptrdiff_t left, std::ptrdiff_t right, float* to) const {
    Rows rows;
    for (std::ptrdiff_t i = 0; i < K; ++i) {
      const std::ptrdiff_t place = src.rows(y + i - kReach);
      rows.row[i] = place == kNoPixel ? constantRow : src.image.row(place);
    }
    const auto [border, first, end] = src.columns;
    eachVector(end - first, [=, first = first, smoothed = smoothed, changes = changes](auto at) {
      const auto pixels = [=](std::ptrdiff_t i) { return at(rows.row[i] + first); };
      const auto smooth = ofTaps<K>(kAlongY<Derivative::sobelX, kSmoothY>, pixels);
      const auto change = ofTaps<K>(kAlongY<Derivative::sobelY, kChangeY>, pixels);
      at.put(smoothed + first, smooth);  // not before all pixels are loaded: nothing is loaded twice
      at.put(changes + first, change);
    });
    for (std::ptrdiff_t x = -kReach; x < first; ++x) addColumn<kSmoothY, kChangeY>(rows, x);
    for (std::ptrdiff_t x = end; x < width + kReach; ++x) addColumn<kSmoothY, kChangeY>(rows, x);

    // In variants 4 and 5 most of the middle smooths in another order.
    constexpr std::ptrdiff_t kBlock = kVariant >= 5 ? 16 : 8;
    const std::ptrdiff_t split = kVariant >= 4 && K == 3 ? kBlock * ((right - left) / kBlock - 1) : 0;
    if (split > 0) {
      makeResults<kSmoothX>(0, left ? N : 0, to);
      makeResults<kSmoothX>(left + split, width, to);
      makeResults<apart>(left, left + split, to);
    } else {
      makeResults<kSmoothX>(0, width, to);
    }
    if constexpr (kVariant < 2) {  // the first columns of each part have orders of their own
      constexpr std::ptrdiff_t kColumns = 2 - kVariant;
      for (const std::ptrdiff_t start : {std::ptrdiff_t(0), left, right}) {
        if (start == width) continue;
        for (std::ptrdiff_t x = start - kReach; x < start - kReach + kColumns; ++x)
          addColumn<K == 3 ? apart : kSmoothY, lead>(rows, x);
        for (std::ptrdiff_t x = start; x < smallest(start + kColumns, width); ++x) makeResult(x, to);
      }
    }
  }

  // Floats one by one: neither the image nor the buffer may be aligned. The emulator that runs our tests
  // reads 16 bytes where a fused multiplication takes one from memory.
  static float read(const float* from) { return inRegister(Element{0}(from)); }

  // The sums of one column, which may be one of the border.
  template <TapOrder kSmooth, TapOrder kChange>
  void addColumn(const Rows& rows, std::ptrdiff_t x) const {
    const std::ptrdiff_t place = src.columns(x);
    const auto pixels = [&](int i) { return place == kNoPixel ? src.value : read(rows.row[i] + place); };
    Element{x}.put(smoothed, ofTaps<K>(kAlongY<Derivative::sobelX, kSmooth>, pixels));
    Element{x}.put(changes, ofTaps<K>(kAlongY<Derivative::sobelY, kChange>, pixels));
  }

  void makeResult(std::ptrdiff_t x, float* to) const {
    const auto sumsOf = [x](const float* row) { return [=](int i) { return read(row + x + i - kReach); }; };
    const Vec<float, 4> ofX = ofTaps<K>(kAlongX<Derivative::sobelX, kChangeX>, sumsOf(smoothed));
    const Vec<float, 4> ofY = ofTaps<K>(kAlongX<Derivative::sobelY, kSmoothX>, sumsOf(changes));
    Element{x}.put(to, firstLane(norm(ofX, ofY)));
  }

  template <TapOrder kSmooth>
  void makeResults(std::ptrdiff_t x, std::ptrdiff_t end, float* to) const {
    if (x >= end) return;
    mapRowOfTaps(to + x, end - x, smoothed + x,
                 [norm = norm, smoothed = smoothed + x, changes = changes + x](auto at) {
                   return norm(ofTaps<K>(kAlongX<Derivative::sobelX, kChangeX>, tapsAround<K>(at, smoothed)),
                               ofTaps<K>(kAlongX<Derivative::sobelY, kSmooth>, tapsAround<K>(at, changes)));
                 });
  }

  const BorderedImage<float>& src;
  const Norm norm;
  const std::ptrdiff_t width;
  float *const constantRow, *const smoothed, *const changes;  // the last two: sums along y
};

// ---- The length of the gradient

struct SumOfParts {
  template <class V>
  V operator()(V x, V y) const {
    return abs(x) + abs(y);
  }
};

struct RootOfSquares {
  template <int N>
  Vec<float, N> operator()(Vec<float, N> x, Vec<float, N> y) const {
    return sqrt(multiplyAdd(x, x, y * y));
  }
  // Rounded to the nearest, however the thread rounds: the root may be one too small, which its square shows.
  template <int N>
  Vec<s16, N> operator()(Vec<s16, N> x, Vec<s16, N> y) const {
    if constexpr (!x.kWhole) {
      return join((*this)(lower(x), lower(y)), (*this)(upper(x), upper(y)));
    } else {
      const auto length = [](auto xy) {
        const auto squares = multiplyAddPairs(xy, xy);
        const auto root = truncate(sqrt(convert<float>(squares)));
        return root + select(squares - root > multiplyAddPairs(as<s16>(root), as<s16>(root)), 1, 0);
      };
      return packBlocks<s16>(length(zipLowerOfBlocks(x, y)), length(zipUpperOfBlocks(x, y)));
    }
  }
};

template <class Norm>
void filterBy(Norm norm, const BorderedImage<u8>& src, Image<s16> dst, u8*) {
  filterGradients<s16>(src, dst, norm);
}
template <class Norm>
void filterBy(Norm norm, const BorderedImage<u16>& src, Image<float> dst, u8*) {
  filterGradients<s32>(src, dst, [=](auto x, auto y) { return norm(convert<float>(x), convert<float>(y)); });
}
template <class Norm>
[[gnu::flatten]] void filterBy(Norm norm, const BorderedImage<float>& src, Image<float> dst, u8* buffer) {
  if (src.reach.left == 1)
    FloatGradients<3, Norm>(src, Workspace(buffer), norm).filter(dst);
  else
    FloatGradients<5, Norm>(src, Workspace(buffer), norm).filter(dst);
}

}  // namespace zep::ZEP_VARIANT
