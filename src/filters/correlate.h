// Weighted sums of whole windows: the engine of the general filters.
//
// Every sum is one chain: it takes its products one after the other, whatever is calculated beside it. What
// makes it fast is a tile of results, three rows high and some vectors wide, that loads each source vector
// once.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// The weights of a window, which lie in memory from the last one to the first.
template <class T>
struct Weights {
  const T* first;
  std::ptrdiff_t width, height;
  std::ptrdiff_t columns;  // as many are added for all rows before the others
  T start;                 // of every sum: -0 leaves the first product as it is, 0 turns -0 into 0

  const T* row(std::ptrdiff_t y) const { return first - y * width; }
};

// Variant 5 begins its sums with 0, but with the first product where the kernel is small.
inline float startOfSums(Size kernel) {
  const auto [width, height] = kernel;
  const std::ptrdiff_t longer = width > height ? width : height;
  const bool isSmall = (longer == 3 || longer == 5) && (width == height || width == 1 || height == 1);
  return isSmall ? -0.0f : 0.0f;
}

template <int kRow>
using Row = std::integral_constant<int, kRow>;

// The results of kRows rows, 1 or 3, at some places of each.
template <int kRows, int kGroups, class At, int kVectors, class S, class T>
ZEP_INLINE void correlateTile(Image<const S> src, Image<T> dst, const Weights<T>& weights,
                              const At (&at)[kVectors]) {
  using V = Vec<T, At::kCount>;
  V sums[kRows][kVectors];
  for (auto& row : sums)
    for (V& sum : row) sum = weights.start;

  // Adds the products of source row y, which the windows of the results from kFirst to kLast hold.
  std::ptrdiff_t column = 0, end = kGroups == 1 ? weights.width : weights.columns;
  const auto add = [&]<int kFirst, int kLast>(std::ptrdiff_t y, Row<kFirst>, Row<kLast>) ZEP_INLINE_LAMBDA {
    const S* const pixels = src.row(y);
    const T* const row = weights.row(y - kLast);
    std::ptrdiff_t i = column;
    do {
      V source[kVectors];
      for (int k = 0; k < kVectors; ++k) {
        source[k] = convert<T>(at[k](pixels + i));
        if (kFirst < kLast) source[k] = inRegister(source[k]);
      }
      for (int result = kLast; result >= kFirst; --result) {
        const V weight = row[-i - (kLast - result) * weights.width];
        for (int k = 0; k < kVectors; ++k) sums[result][k] = multiplyAdd(source[k], weight, sums[result][k]);
      }
    } while (++i < end);
  };
  for (int group = 0; group < kGroups; ++group) {
    if constexpr (kRows == 3) {
      add(0, Row<0>(), Row<0>());
      add(1, Row<0>(), Row<1>());
    }
    std::ptrdiff_t y = kRows - 1;
    do add(y, Row<0>(), Row<kRows - 1>());
    while (++y < weights.height);
    if constexpr (kRows == 3) {
      add(weights.height, Row<1>(), Row<2>());
      add(weights.height + 1, Row<2>(), Row<2>());
    }
    column = end;
    end = weights.width;
  }

  for (int row = 0; row < kRows; ++row)
    for (int k = 0; k < kVectors; ++k) at[k].put(dst.row(row), sums[row][k]);
}

// How many vectors of sums a row of a tile has: as many as stay in registers.
template <int kRows, class V>
constexpr int vectorsOfTile() {
  if (kRows == 1) return V::kWhole ? 8 : 4;
  if (kVariant >= 5) return 4;
  return V::kWhole ? 3 : 2;
}

// From the left to the right edge of kRows rows, which are no shorter than a tile.
template <int kRows, int kGroups, int N, class S, class T>
ZEP_INLINE void correlateRows(Image<const S> src, Image<T> dst, std::ptrdiff_t width,
                              const Weights<T>& weights) {
  const auto tile = [&]<int... K>(std::ptrdiff_t x, std::integer_sequence<int, K...>) ZEP_INLINE_LAMBDA {
    x = smallest(x, width - int(sizeof...(K)) * N);
    const Whole<N> at[] = {{x + K * N}...};
    correlateTile<kRows, kGroups>(src, dst, weights, at);
  };
  constexpr int kMany = vectorsOfTile<kRows, Vec<T, N>>();
  std::ptrdiff_t x = 0;
  for (; width - x > 2 * N; x += kMany * N) tile(x, std::make_integer_sequence<int, kMany>());
  for (; x < width; x += 2 * N) tile(x, std::make_integer_sequence<int, 2>());
}

// The first elements of a row some way below: a vector, or less. Whole vectors are read where that is
// allowed.
template <int N, bool kReadsWhole>
struct Below {
  static constexpr int kCount = N;
  std::ptrdiff_t source, result;  // how far, in bytes
  int count;

  template <class T>
  ZEP_INLINE auto operator()(const T* p) const {
    const T* const from = Image<const T>{p, source}.row(1);
    if constexpr (kReadsWhole)
      return load<N>(from);
    else
      return load<N>(from, count);
  }
  template <class T>
  ZEP_INLINE void put(T* p, Vec<T, N> v) const {
    store(Image<T>{p, result}.row(1), v, count);
  }
};

// The same for shorter rows, in strips of one vector: the vectors of a tile stand on each other.
template <int kRows, int kGroups, int N, bool kReadsWhole, class S, class T>
ZEP_INLINE void correlateNarrow(Image<const S> src, Image<T> dst, Size size, const Weights<T>& weights) {
  constexpr int kMany = vectorsOfTile<kRows, Vec<T, N>>(), kManyRows = kMany * kRows;
  const std::ptrdiff_t width = smallest(size.width, N);
  for (std::ptrdiff_t i = 0; i < size.width; i += N) {
    const std::ptrdiff_t x = smallest(i, size.width - width);
    const auto tiles = [&]<int... K>(std::ptrdiff_t y, std::integer_sequence<int, K...>) ZEP_INLINE_LAMBDA {
      const Below<N, kReadsWhole> at[] = {{K * kRows * src.step, K * kRows * dst.step, int(width)}...};
      correlateTile<kRows, kGroups>(src.from(x, y), dst.from(x, y), weights, at);
    };
    std::ptrdiff_t y = 0;
    if (size.height >= kManyRows)
      for (; y < size.height; y += kManyRows)
        tiles(smallest(y, size.height - kManyRows), std::make_integer_sequence<int, kMany>());
    for (; y < size.height; y += kRows)
      tiles(smallest(y, size.height - kRows), std::make_integer_sequence<int, 1>());
  }
}

template <int kGroups, int N, class S, class T>
[[gnu::flatten]] void correlateInGroups(Image<const S> src, Image<T> dst, Size size,
                                        const Weights<T>& weights, bool isPadded) {
  const auto run = [&]<int kRows>(Row<kRows>) ZEP_INLINE_LAMBDA {
    if (size.width >= vectorsOfTile<kRows, Vec<T, N>>() * N)
      for (std::ptrdiff_t y = 0; y < size.height; y += kRows) {
        const std::ptrdiff_t first = smallest(y, size.height - kRows);
        correlateRows<kRows, kGroups, N>(src.from(0, first), dst.from(0, first), size.width, weights);
      }
    else if (size.width >= N || (kVariant < 5 && isPadded))
      correlateNarrow<kRows, kGroups, N, true>(src, dst, size, weights);
    else
      correlateNarrow<kRows, kGroups, N, false>(src, dst, size, weights);
  };
  // Where registers are few and small, large windows are faster row by row.
  const bool isLarge = std::is_same_v<S, T> && kVariant < 3 && weights.width * weights.height > 25;
  if (size.height >= 3 && weights.height >= 3 && !isLarge)
    run(Row<3>());
  else
    run(Row<1>());
}

// Variant 5 goes through its rows in fours. In those that are left, wide windows take the last weights of
// each row from the end, as far as whole vectors follow: the last bits of the sums show it.
template <class S, class T, int N = kLanes<T>>
void correlateLeftRows(Image<const S> src, Image<T> dst, Size size, const Weights<T>& weights) {
  const std::ptrdiff_t forward = weights.width & -N;
  if (weights.width < N) return;
  for (std::ptrdiff_t y = size.height & -4; y < size.height; ++y)
    for (std::ptrdiff_t x = 0; x < (size.width & -N) - N; x += N) {
      Vec<T, N> sum = weights.start;
      for (std::ptrdiff_t row = 0; row < weights.height; ++row) {
        const auto add = [&](std::ptrdiff_t i) {
          sum = multiplyAdd(convert<T>(load<N>(src.row(y + row) + x + i)), weights.row(row)[-i], sum);
        };
        for (std::ptrdiff_t i = 0; i < forward; ++i) add(i);
        for (std::ptrdiff_t i = weights.width; i-- > forward;) add(i);
      }
      store(dst.row(y) + x, sum);
    }
}

// dst = the sums of the windows that begin at the pixels of src. Some results are calculated twice, so the
// images must not overlap. isPadded: up to 32 bytes behind the last window may be read, which makes narrow
// images faster.
template <class S, class T>
void correlate(Image<const S> src, Image<T> dst, Size size, const Weights<T>& weights,
               bool isPadded = false) {
  constexpr int kFewest = 16 / sizeof(S), kN = kFewest < kLanes<T> ? kLanes<T> : kFewest;
  if (weights.columns < weights.width)
    correlateInGroups<2, kN>(src, dst, size, weights, isPadded);
  else
    correlateInGroups<1, kN>(src, dst, size, weights, isPadded);
  if constexpr (kVariant >= 5 && std::is_same_v<S, T>) correlateLeftRows(src, dst, size, weights);
}

// The weights of floats that lie at `first` and before it. Columns beyond the last multiple of 8 are added
// after all others.
inline Weights<float> weightsOf(const float* first, Size kernel) {
  const auto [width, height] = kernel;
  return {first, width, height, width < 8 ? width : width & -8, 0};
}

// The same for images of floats, whose sums have orders that hang on the variant and the width.
inline void correlateFloats(Image<const float> src, Image<float> dst, Size size, const float* first,
                            Size kernel, bool isPadded = false) {
  Weights<float> weights = weightsOf(first, kernel);
  if constexpr (kVariant >= 5) {
    weights.start = startOfSums(kernel);
    weights.columns = kernel.width;
  } else if (kVariant > 0 && size.width >= 8 && (kVariant >= 3 || size.width > kernel.width + 8)) {
    weights.start = -0.0f;
  }
  correlate(src, dst, size, weights, isPadded);
}

}  // namespace zep::ZEP_VARIANT
