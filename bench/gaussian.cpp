// The Gaussian filter: the second number of a name is the side of the kernel.
#include "bench.h"

// Used both to build the specifications and to run the filters.
static uint8_t buffer[16 << 20];

// Builds the specification on the first call for each pair of type and taps, and keeps it for the
// rest of the run. The third argument grows with the kernel: 0.6 for 3 taps, 3 for 15.
template <ZepDataType kType, int kTaps>
static const ZepiFilterGaussianSpec* specOf() {
  static const std::vector<uint8_t> memory = [] {
    std::vector<uint8_t> spec(4096);
    // 8192 x 8192 covers each picture that registerFilter uses; the largest is 1920 x 1080.
    zepiFilterGaussianInit({8192, 8192}, kTaps, kTaps / 5.f, zepReplicate, kType, 1,
                           reinterpret_cast<ZepiFilterGaussianSpec*>(spec.data()), buffer);
    return spec;
  }();
  return reinterpret_cast<const ZepiFilterGaussianSpec*>(memory.data());
}

// The type is pasted into three names: 8u with 3 taps gives measures_8u3, the routine for 8u and
// zepType8u.
#define GAUSSIAN(type, T, taps)                                                                    \
  static const bool measures_##type##taps = registerFilter(                                        \
      "zepiFilterGaussianBorder_" #type "_C1R/" #taps, +[](In<T> src, Out<T> dst) {                \
        zepiFilterGaussianBorder_##type##_C1R(src.data, src.step, dst.data, dst.step, dst.size, 0, \
                                              specOf<zepType##type, taps>(), buffer);              \
      })
GAUSSIAN(8u, uint8_t, 3);
GAUSSIAN(8u, uint8_t, 5);
GAUSSIAN(8u, uint8_t, 15);
GAUSSIAN(16u, uint16_t, 3);
GAUSSIAN(16u, uint16_t, 5);
GAUSSIAN(16u, uint16_t, 15);
GAUSSIAN(32f, float, 3);
GAUSSIAN(32f, float, 5);
GAUSSIAN(32f, float, 15);
