/*
 * Lists the sums, means, norms, extremes and histograms to measure, each with the arguments of its
 * call. Results land in static variables that the calls share and overwrite; nothing here reads
 * them. The histogram specifications are made once, while the static variables are set up.
 */
#include "bench.h"

static double result, deviation;
ROUTINE(zepiSum_8u_C1R, (In<uint8_t> a), a.data, a.step, a.size, &result);
ROUTINE(zepiSum_16u_C1R, (In<uint16_t> a), a.data, a.step, a.size, &result);
ROUTINE(zepiSum_16s_C1R, (In<int16_t> a), a.data, a.step, a.size, &result);
ROUTINE(zepiMean_8u_C1R, (In<uint8_t> a), a.data, a.step, a.size, &result);
ROUTINE(zepiMean_16u_C1R, (In<uint16_t> a), a.data, a.step, a.size, &result);
ROUTINE(zepiMean_StdDev_8u_C1R, (In<uint8_t> a), a.data, a.step, a.size, &result, &deviation);
ROUTINE(zepiMean_StdDev_16u_C1R, (In<uint16_t> a), a.data, a.step, a.size, &result, &deviation);
ROUTINE(zepiNorm_L2_16u_C1R, (In<uint16_t> a), a.data, a.step, a.size, &result);
ROUTINE(zepiNorm_L2_16s_C1R, (In<int16_t> a), a.data, a.step, a.size, &result);

static uint8_t least8, most8;
static uint16_t least16, most16;
ROUTINE(zepiMinMax_8u_C1R, (In<uint8_t> a), a.data, a.step, a.size, &least8, &most8);
ROUTINE(zepiMinMax_16u_C1R, (In<uint16_t> a), a.data, a.step, a.size, &least16, &most16);

// 256 bins.
static const ZepiHistogramSpec* specification(ZepDataType type, float upper) {
  // One block for each type, so that the second specification does not overwrite the first. Being
  // static, it outlives the call. Only types below zepType64f have a place.
  static std::vector<uint64_t> memory[zepType64f];
  const int32_t levels = 257;
  const float lower = 0;
  memory[type].resize(200);
  auto* const spec = reinterpret_cast<ZepiHistogramSpec*>(memory[type].data());
  zepiHistogramUniformInit(type, &lower, &upper, &levels, 1, spec);
  return spec;
}
// The upper level is exclusive: 65536 lets 65535 into the last bin. Bins are 256 values wide here,
// and 1 wide for floats.
static const auto *const of16u = specification(zepType16u, 65536), *const of32f =
                                                                       specification(zepType32f, 256);
static uint32_t counters[256];
static uint8_t table[1 << 18];
ROUTINE(zepiHistogram_16u_C1R, (In<uint16_t> a), a.data, a.step, a.size, counters, of16u, table);
ROUTINE(zepiHistogram_32f_C1R, (In<float> a), a.data, a.step, a.size, counters, of32f, nullptr);
