/*
 * Times two families of bilateral filters on bytes and floats, each with a specification that is
 * built on first use. disc() serves the filters with Border in their names and square() the
 * others; all four share one work buffer. The measuring code runs a filter once before it takes
 * any times, so building the specification is not timed.
 */
#include "bench.h"

// The first family takes the radius itself, the second one the side of its window: 2 * 2 + 1 = 5.
static constexpr int kRadius = 2;
static uint8_t buffer[1 << 20];

// Each T has its own block and status, so the byte and float specifications never overwrite each
// other. The initializer of the static status runs once; later calls only test it and get null if
// it was not zepStsNoErr.
template <class T>
static const auto* disc() {
  static uint8_t block[2048];
  auto* const spec = reinterpret_cast<ZepiFilterBilateralBorderSpec*>(block);
  static const ZepStatus status =
      zepiFilterBilateralBorderInit(zepBilateralGauss, {1, 1}, kRadius,
                                    sizeof(T) == 1 ? zepType8u : zepType32f, 1, zepNormL1, 900, 4, spec);
  return status == zepStsNoErr ? spec : nullptr;
}
template <class T>
static const auto* square() {
  static uint8_t block[4096];
  auto* const spec = reinterpret_cast<ZepiFilterBilateralSpec*>(block);
  static const ZepStatus status =
      zepiFilterBilateralInit(zepBilateralGauss, {1, 1}, 2 * kRadius + 1,
                              sizeof(T) == 1 ? zepType8u : zepType32f, 1, zepNormL1, 900, 4, spec);
  return status == zepStsNoErr ? spec : nullptr;
}

FILTER(zepiFilterBilateralBorder_8u_C1R, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, d.data, d.step,
       d.size, zepMirror, nullptr, disc<uint8_t>(), buffer);
FILTER(zepiFilterBilateralBorder_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, d.step, d.size,
       zepMirror, nullptr, disc<float>(), buffer);
FILTER(zepiFilterBilateral_8u_C1R, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, d.data, d.step, d.size,
       zepMirror, nullptr, square<uint8_t>(), buffer);
FILTER(zepiFilterBilateral_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, d.step, d.size,
       zepMirror, nullptr, square<float>(), buffer);
