// The DFT, by the number of samples: some for each way to transform.
#include "bench.h"

namespace {

template <class T, class Spec, auto kGetSize, auto kInit, auto kForward>
void transform(In<T> samples, Out<T>) {
  static int length;
  static std::vector<uint8_t> spec, work;
  static std::vector<T> spectrum;  // has one or two numbers more than there are samples
  if (length != samples.length) {
    length = samples.length;
    int sizes[3];
    kGetSize(length, 8, 0, &sizes[0], &sizes[1], &sizes[2]);
    std::vector<uint8_t> init(sizes[1] + 1);
    spec.resize(sizes[0]), work.resize(sizes[2] + 1), spectrum.resize(length + 2);
    kInit(length, 8, 0, spec.data(), init.data());
  }
  kForward(samples.data, spectrum.data(), reinterpret_cast<const Spec*>(spec.data()), work.data());
}

constexpr auto kLengths = {3,   7,    12,   15,                                    // formulas
                           20,  60,   130,  360,                                   // at once
                           64,  4096,                                              // powers of two
                           480, 784,  1000, 3600, 10000, 100000, 105, 1155, 3375,  // passes
                           17,  47,   94,                                          // directly
                           53,  127,  1021, 2042, 10007};                          // by a convolution
#define MEASURE(T, name)                                                                                   \
  const bool measures_##name = registerLengths("zepsDFTFwd_RToCCS_" #name,                                 \
                                               transform<T, ZepsDFTSpec_R_##name, zepsDFTGetSize_R_##name, \
                                                         zepsDFTInit_R_##name, zepsDFTFwd_RToCCS_##name>,  \
                                               kLengths)
MEASURE(float, 32f);
MEASURE(double, 64f);

}  // namespace
