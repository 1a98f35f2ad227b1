// Statistics that no export offers: of single channels, under masks, and where extrema are.
#pragma once

#include "simd/images.h"

namespace zep::ZEP_VARIANT {

// ---- Each channel of pixels of K numbers

// K vectors that take the numbers of a row in turn: lane l of vector v always meets channel (v * N + l) % K.
template <int K, class V>
class Channels {
 public:
  explicit Channels(V start) {
    for (V& v : vectors) v = start;
  }
  // v = f(v, numbers). Where fewer numbers are left than a vector has, the other lanes meet `others`.
  template <class T, class F>
  void addRow(const T* row, std::ptrdiff_t width, T others, F f) {
    scanRow<N>(width * K, [&](auto at) {
      V& v = vectors[at.i / N % K];
      v = f(v, at(row, others));
    });
  }
  // Calls f(channel, number) for every lane.
  template <class F>
  void eachLane(F f) const {
    typename V::Lane lanes[K * N];
    for (int v = 0; v < K; ++v) store(lanes + v * N, vectors[v]);
    for (int i = 0; i < K * N; ++i) f(i % K, lanes[i]);
  }

 private:
  static constexpr int N = V::kCount;
  V vectors[K];
};

// better(a, b) chooses between the lanes of two vectors, as min and max do; the seed loses against every
// number.
template <int K, class T, class F>
void findExtrema(Size size, Image<const T> image, T seed, F better, T (&results)[K]) {
  using V = Vec<T, 16 / sizeof(T)>;
  Channels<K, V> channels(seed);
  for (std::ptrdiff_t y = 0; y < size.height; ++y) channels.addRow(image.row(y), size.width, seed, better);
  for (T& result : results) result = seed;
  channels.eachLane([&](int c, T x) { results[c] = firstLane(better(V(results[c]), V(x))); });
}

// Sums of f(number), in doubles: those of integers are exact.
template <int K, class T, class F>
void sumChannels(Size size, Image<const T> image, F f, double (&sums)[K]) {
  Channels<K, Vec<double, 16 / sizeof(T)>> channels(0);
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    channels.addRow(image.row(y), size.width, T(0),
                    [=](auto sum, auto x) { return sum + f(convert<double>(x)); });
  for (double& sum : sums) sum = 0;
  channels.eachLane([&](int c, double x) { sums[c] += x; });
}

// ---- One channel of pixels of K numbers

struct ChosenSums {
  double values = 0, squares = 0;  // the squares are those of the distances from a centre
  std::ptrdiff_t count = 0;
};

// Of the pixels whose mask byte is not zero; without a mask, of all.
template <int K>
ChosenSums sumChosen(Size size, Image<const float> channel, Image<const u8> mask, double centre) {
  ChosenSums sums;
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    for (std::ptrdiff_t x = 0; x < size.width; ++x) {
      if (mask.first && !mask.row(y)[x]) continue;
      float pixel;
      __builtin_memcpy(&pixel, channel.row(y) + K * x, sizeof(pixel));
      sums.values += pixel;
      sums.squares += (pixel - centre) * (pixel - centre);
      ++sums.count;
    }
  return sums;
}

// The first of n numbers, K apart, that equals the value; n if none does.
template <int K, class T>
std::ptrdiff_t findNumber(const T* numbers, std::ptrdiff_t n, T value) {
  for (std::ptrdiff_t i = 0; i < n; ++i) {
    T number;
    __builtin_memcpy(&number, numbers + K * i, sizeof(T));
    if (number == value) return i;
  }
  return n;
}

// ---- Where an extremum stands first

template <class T>
struct FirstPlace {
  T value;
  std::ptrdiff_t x, y;
};

// better(a, b) gives b where neither is better: so it passes over NaN, as the first one.
template <class T, class F>
FirstPlace<T> findPlace(Size size, Image<const T> image, T seed, F better) {
  FirstPlace<T> place{seed, 0, 0};
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    T best[1];
    findExtrema(
        {size.width, 1}, image.from(0, y), place.value, [=](auto known, auto x) { return better(x, known); },
        best);
    if (best[0] != place.value) place = {best[0], 0, y};
  }
  place.x = findNumber<1>(image.row(place.y), size.width, place.value);
  return place;
}

}  // namespace zep::ZEP_VARIANT
