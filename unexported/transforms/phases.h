// A transform of 8 n points x in two steps, for n a power of two: the spectra of its phases x(8 j + r), then
// the step that joins them. No export reaches it.
#pragma once

#include "core/floating_point.h"
#include "unexported/transforms/complex_fft.h"

namespace zep::ZEP_VARIANT::dft {

// The spectra of the first `count` phases of `from`, one behind the other; no other points are read. `record`
// is that of n complex points, whose scales don't count. `room` takes the results and, behind them, the work
// buffer of the record. Both layouts may share their memory.
template <bool kInverse, class From, class To, class T>
void transformPhases(const FftRecord<T>* record, From from, To to, int count, T* room) {
  const s64 n = s64{1} << (record->order - 1);
  for (s64 r = 0; r < count; ++r)
    for (s64 j = 0; j < n; ++j) putPoints(room + 2 * (r * n + j), from.template at<T>(8 * j + r));
  for (s64 r = 0; r < count; ++r) {
    T* const phase = room + 2 * r * n;
    transformPoints<kInverse>(record, phase, phase, room + 2 * count * n, T(1));
  }
  copyPoints(Pairs<T>{room}, to, count * n);
}

// What joinPhases() multiplies the phases by: 14 numbers for each of n columns
template <class T>
void putJoiningTwiddles(T* twiddles, s64 n) {
  const DefaultFloatingPoint environment;  // they outlast what the caller's thread has set now
  for (s64 k = 0; k < n; k += kNarrow<T>)
    for (int r = 1; r < 8; ++r) putTwiddles(twiddles, kNarrow<T>, r * k, r, 8 * n);
}

// Column k are the points k of all eight spectra, which become the points k, k + n, ... of the whole. Whole
// blocks of columns are done, of all n or from those on that the arguments begin with. The results may be
// pairs in the place of the spectra.
template <bool kInverse, class T, class To>
void joinPhases(Blocks<T> spectra, To to, s64 n, s64 columns, const T* twiddles) {
  constexpr int W = kNarrow<T>;
  using V = Vec<T, W>;
  for (s64 k = 0; k < columns; k += W, twiddles += 14 * W) {
    Complex<V> z[8] = {spectra.template at<V>(k)};
    for (int r = 1; r < 8; ++r) {
      const Complex<V> w = blockAt<W>(twiddles, r - 1);
      z[r] = spectra.template at<V>(r * n + k) * Complex<V>{w.re, kInverse ? -w.im : w.im};
    }
    butterfly<8, V>([&](int r) { return z[r]; },
                    [&](int q, Complex<V> y) { to.put((kInverse ? -q & 7 : q) * n + k, y); });
  }
}

}  // namespace zep::ZEP_VARIANT::dft
