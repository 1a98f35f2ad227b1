// The filters with any kernel, of 3 x 3 and 9 x 9 weights, and the Wiener filter. Those without borders leave
// out the last pixels, which lie under their masks only.
#include "bench.h"

// A mask size for each side, usable in constant expressions despite its plain constant's name.
template <int kSide>
constexpr ZepRoiSize kMask = {kSide, kSide};

static uint8_t buffer[4 << 20];
// Used by zepiFilter_64f_C1R only; kernelOf has a local vector of the same name.
static const std::vector<double> weights(81, 0.01);

// Builds one specification for each type and side, on the first call. The weights are equal and
// add up to 1: nine of 1/9, or 81 of 1/81.
template <ZepDataType kType, int kSide>
static const ZepiFilterBorderSpec* kernelOf() {
  static const std::vector<uint8_t> memory = [] {
    const std::vector<float> weights(kSide * kSide, 1.f / (kSide * kSide));
    std::vector<uint8_t> spec(16384);
    zepiFilterBorderInit_32f(weights.data(), kMask<kSide>, kType, 1, zepToNearestEven,
                             reinterpret_cast<ZepiFilterBorderSpec*>(spec.data()));
    return spec;
  }();
  return reinterpret_cast<const ZepiFilterBorderSpec*>(memory.data());
}
// The number of places where a whole mask fits: 64 pixels and a side of 5 give 60.
template <int kSide>
static ZepRoiSize inside(ZepRoiSize size) {
  return {size.width - kSide + 1, size.height - kSide + 1};
}

// The side is part of the constant's name, since the same routine is registered twice.
#define GENERAL(name, T, type, side)                                                                         \
  static const bool name##side = registerFilter(                                                             \
      #name "/" #side, +[](In<T> a, Out<T> d) {                                                              \
        name(a.data, a.step, d.data, d.step, d.size, zepReplicate, nullptr, kernelOf<type, side>(), buffer); \
      })
GENERAL(zepiFilterBorder_16u_C1R, uint16_t, zepType16u, 3);
GENERAL(zepiFilterBorder_16u_C1R, uint16_t, zepType16u, 9);
GENERAL(zepiFilterBorder_32f_C1R, float, zepType32f, 3);
GENERAL(zepiFilterBorder_32f_C1R, float, zepType32f, 9);

// The {2, 2} is the side less one, as {4, 4} is for the masks of 5 below; change it together with
// the mask and inside<>.
FILTER(zepiFilter_64f_C1R, (In<double> a, Out<double> d), a.data, a.step, d.data, d.step, inside<3>(a.size),
       weights.data(), kMask<3>, {2, 2}, buffer);

// Passed by address, so it has to be an object that lambdas without captures can name.
static float noise = 0.01f;
FILTER(zepiFilterWiener_8u_C1R, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, d.data, d.step,
       inside<5>(a.size), kMask<5>, {4, 4}, &noise, buffer);
FILTER(zepiFilterWiener_16s_C1R, (In<int16_t> a, Out<int16_t> d), a.data, a.step, d.data, d.step,
       inside<5>(a.size), kMask<5>, {4, 4}, &noise, buffer);
FILTER(zepiFilterWiener_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, d.step,
       inside<5>(a.size), kMask<5>, {4, 4}, &noise, buffer);
