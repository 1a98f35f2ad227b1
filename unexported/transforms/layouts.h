// How complex points stand in memory. Exports have pairs alone; here is also what lets any transform of pairs
// take and give the others.
#pragma once

#include "transforms/dft_plan.h"

namespace zep::ZEP_VARIANT::dft {

// A point where V is a number, kNarrow<T> points where it is a vector.
template <class V, class T>
ZEP_INLINE Complex<V> pointsAt(const T* from) {
  if constexpr (std::is_same_v<V, T>)
    return {from[0], from[1]};
  else
    return loadPairs<kNarrow<T>>(from);
}
template <class T>
ZEP_INLINE void putPoints(T* to, Complex<T> z) {
  to[0] = z.re, to[1] = z.im;
}
template <int W, class T>
ZEP_INLINE void putPoints(T* to, Complex<Vec<T, W>> z) {
  storePairs(to, z);
}

// ---- Layouts: at(i) reads, put(i) writes what begins with point i. `layout + i` begins there.

template <class T>
struct Pairs {
  T* points;
  template <class V>
  ZEP_INLINE Complex<V> at(s64 i) const {
    return pointsAt<V>(points + 2 * i);
  }
  template <class V>
  ZEP_INLINE void put(s64 i, Complex<V> z) const {
    putPoints(points + 2 * i, z);
  }
  Pairs operator+(s64 i) const { return {points + 2 * i}; }
};

template <class T>
struct SeparateParts {
  T *re, *im;
  template <class V>
  ZEP_INLINE Complex<V> at(s64 i) const {
    Complex<V> z;
    __builtin_memcpy(&z.re, re + i, sizeof(V));
    __builtin_memcpy(&z.im, im + i, sizeof(V));
    return z;
  }
  template <class V>
  ZEP_INLINE void put(s64 i, Complex<V> z) const {
    __builtin_memcpy(re + i, &z.re, sizeof(V));
    __builtin_memcpy(im + i, &z.im, sizeof(V));
  }
  SeparateParts operator+(s64 i) const { return {re + i, im + i}; }
};

// 16 bytes of real parts, then the imaginary ones of the same points. Vectors and `+` take whole blocks.
template <class T>
struct Blocks {
  T* numbers;
  template <class V>
  ZEP_INLINE Complex<V> at(s64 i) const {
    return partsOf(i).template at<V>(0);
  }
  template <class V>
  ZEP_INLINE void put(s64 i, Complex<V> z) const {
    partsOf(i).put(0, z);
  }
  Blocks operator+(s64 i) const { return {numbers + 2 * i}; }

 private:
  ZEP_INLINE SeparateParts<T> partsOf(s64 i) const {
    constexpr int kBlock = kNarrow<T>;
    T* const re = numbers + 2 * i - i % kBlock;
    return {re, re + kBlock};
  }
};

// ---- From one layout to another

// Calls f(i, V()) for n points: a V, from point i on, is a vector of them or, at the end, the number of one.
template <class T, class F>
ZEP_INLINE void forPoints(s64 n, F f) {
  constexpr int W = kNarrow<T>;
  s64 i = 0;
  for (; i + W <= n; i += W) f(i, Vec<T, W>());
  for (; i < n; ++i) f(i, T());
}

template <template <class> class From, template <class> class To, class S, class T>
void copyPoints(From<S> from, To<T> to, s64 n) {
  forPoints<T>(n, [=]<class V>(s64 i, V) { to.put(i, from.template at<V>(i)); });
}

// Rows that begin `fromStride` and `toStride` points after one another
template <class From, class To>
void copyRows(From from, s64 fromStride, To to, s64 toStride, s64 rows, s64 columns) {
  for (s64 y = 0; y < rows; ++y) copyPoints(from + y * fromStride, to + y * toStride, columns);
}

// transform(x) transforms n pairs in their place. `room` is that place: 2 n numbers.
template <class From, class To, class T, class F>
void transformBetween(From from, To to, s64 n, T* room, F transform) {
  copyPoints(from, Pairs<T>{room}, n);
  transform(room);
  copyPoints(Pairs<T>{room}, to, n);
}

}  // namespace zep::ZEP_VARIANT::dft
