// The FFT, by the number of samples and the 2 numbers that a spectrum has more; and convolutions with few and
// with many taps, for which they choose the way themselves.
#include <map>

#include "bench.h"

namespace {

// spec points into memory, so a copy would still use the memory of the first object. The map in
// fftOf builds each one in its place and never moves it.
struct Fft {
  std::vector<uint8_t> memory, init, work;
  ZepsFFTSpec_R_32f* spec;

  explicit Fft(int order) {
    int sizes[3];
    zepsFFTGetSize_R_32f(order, 8, 0, &sizes[0], &sizes[1], &sizes[2]);
    // One byte more gives init and work an address even where the size is 0.
    memory.resize(sizes[0]), init.resize(sizes[1] + 1), work.resize(sizes[2] + 1);
    zepsFFTInit_R_32f(&spec, order, 8, 0, memory.data(), init.data());
  }
};

Fft& fftOf(int length) {
  static std::map<int, Fft> ffts;
  // The highest set bit ignores the 2 extra numbers: 1026 gives 31 - 21 = 10, thus 1024 samples.
  // The length must not be 0, for which __builtin_clz is undefined.
  const int order = 31 - __builtin_clz(length);
  // The constructor runs only for an order not met before; later calls reuse its buffers.
  return ffts.try_emplace(order, order).first->second;
}

void forward(In<float> samples, Out<float> spectrum) {
  Fft& fft = fftOf(samples.length);
  zepsFFTFwd_RToCCS_32f(samples.data, spectrum.data, fft.spec, fft.work.data());
}
void inverse(In<float> spectrum, Out<float> samples) {
  Fft& fft = fftOf(samples.length);
  zepsFFTInv_CCSToR_32f(spectrum.data, samples.data, fft.spec, fft.work.data());
}
const auto kLengths = {10, 18, 34, 130, 258, 1026, 4098, 16386, 65538, 262146, 1048578};  // 2^3 to 2^20
const bool measuresForward = registerLengths("zepsFFTFwd_RToCCS_32f", forward, kLengths);
const bool measuresInverse = registerLengths("zepsFFTInv_CCSToR_32f", inverse, kLengths);

uint8_t buffer[1 << 26];

// Uses less of x, so that there are as many results as x has elements: of 100 with 15 taps it
// takes 86, and 86 + 15 - 1 = 100. x needs at least kTaps elements.
template <class T, auto kConvolve, int kTaps>
void convolve(In<T> x, Out<T> y) {
  static const std::vector<T> taps(kTaps, T(0.01));
  kConvolve(x.data, x.length - kTaps + 1, taps.data(), kTaps, y.data, 0, buffer);
}
#define CONVOLVE(T, routine, taps) \
  const bool routine##taps =       \
      registerLengths(#routine "/" #taps, convolve<T, routine, taps>, {100, 1000, 10000, 1000000})
CONVOLVE(float, zepsConvolve_32f, 15);
CONVOLVE(float, zepsConvolve_32f, 90);
CONVOLVE(double, zepsConvolve_64f, 15);
CONVOLVE(double, zepsConvolve_64f, 90);

template <int kSide, int kShape>
void convolveImages(In<float> a, Out<float> d) {
  static const std::vector<float> kernel(kSide * kSide, 0.01f);
  // With kShape 0 the results outgrow the source by kSide - 1 each way, so the source gives up as
  // much: of 640 columns, side 15 uses 626. Otherwise the whole image goes in.
  const int more = kShape ? 0 : kSide - 1;
  zepiConv_32f_C1R(a.data, a.step, {a.size.width - more, a.size.height - more}, kernel.data(), 4 * kSide,
                   {kSide, kSide}, d.data, d.step, kShape, buffer);
}
constexpr int kInside = 0x10000;
const bool measuresImages[] = {registerFilter("zepiConv_32f_C1R/3", convolveImages<3, 0>),
                               registerFilter("zepiConv_32f_C1R/15", convolveImages<15, 0>),
                               registerFilter("zepiConv_32f_C1R/inside/3", convolveImages<3, kInside>),
                               registerFilter("zepiConv_32f_C1R/inside/15", convolveImages<15, kInside>)};

}  // namespace
