// Spectra of real samples in all packings, and the way back for any number of samples. Exports have the first
// packing alone.
#pragma once

#include "transforms/complex.h"

namespace zep::ZEP_VARIANT {

enum class Packing {
  ccs = 54,      // X(0) to X(n / 2) as pairs
  nyqLast = 55,  // the same without the imaginary parts that are always 0
  dcNyq = 56     // the same, and X(n / 2) behind X(0)
};

constexpr s64 placeOf(s64 k, s64 n, Packing packing) {
  if (packing == Packing::dcNyq && 2 * k == n) return 1;
  const bool isPacked = packing == Packing::nyqLast || (packing == Packing::dcNyq && n % 2);
  return k && isPacked ? 2 * k - 1 : 2 * k;
}

// Calls f(i) for the numbers of a Packing::nyqLast that are X(0) and X(n / 2).
template <class F>
void forRealsOf(s64 n, F f) {
  f(s64{0});
  if (n % 2 == 0) f(n - 1);
}

// forward(x) makes the spectrum of n samples, as pairs, in their place. `room` is that place: n + 2 numbers.
template <class T, class F>
void toPacked(const T* src, T* dst, s64 n, Packing packing, T scale, T* room, F forward) {
  __builtin_memcpy(room, src, n * sizeof(T));
  forward(room);
  for (s64 k = 0; 2 * k <= n; ++k) {
    T* const x = dst + placeOf(k, n, packing);
    x[0] = scale * room[2 * k];
    if (packing == Packing::ccs || (k && 2 * k < n)) x[1] = scale * room[2 * k + 1];
  }
}

// The way back is the way there: of h(k) = Re X(k) - Im X(k) with the spectrum H, n x(k) = Re H(k) - Im H(k).
template <class T, class F>
void fromPacked(const T* src, T* dst, s64 n, Packing packing, T scale, T* room, F forward) {
  const auto put = [n](T* to, s64 k, T re, T im) { to[k] = re - im, to[k ? n - k : 0] = re + im; };
  for (s64 k = 0; 2 * k <= n; ++k) {
    const T* const x = src + placeOf(k, n, packing);
    put(room, k, x[0], k && 2 * k < n ? x[1] : T(0));
  }
  forward(room);
  for (s64 k = 0; 2 * k <= n; ++k) put(dst, k, scale * room[2 * k], scale * room[2 * k + 1]);
}

}  // namespace zep::ZEP_VARIANT
