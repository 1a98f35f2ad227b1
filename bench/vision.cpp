// From edges to regions. Filters have a line for each size of window that they treat apart.
#include "bench.h"

// One buffer for all filters here, which grows and never shrinks. Growth may move it, so a pointer
// from an earlier call must not be used after the next one.
static uint8_t* bufferOf(int32_t bytes) {
  static std::vector<uint8_t> buffer;
  if (buffer.size() < std::size_t(bytes)) buffer.resize(bytes);
  return buffer.data();
}

template <int kTaps>
static void filterSeparable(In<float> a, Out<float> d) {
  // Made at the first call and kept for later ones; each kTaps has a specification of its own.
  static ZepiFilterSeparableSpec* const spec = [] {
    // Elements of 8 bytes keep the memory aligned; 3 taps give (48 + 127) / 8 + 1 = 22 of them,
    // 176 bytes.
    static uint64_t memory[(4 * kTaps * 4 + 127) / 8 + 1];
    auto* const filter = reinterpret_cast<ZepiFilterSeparableSpec*>(memory);
    const std::vector<float> taps(kTaps, 1.0f / kTaps);
    zepiFilterSeparableInit_32f(taps.data(), taps.data(), {kTaps, kTaps}, zepType32f, 1, filter);
    return filter;
  }();
  int32_t bytes;
  zepiFilterSeparableGetBufferSize(a.size, {kTaps, kTaps}, zepType32f, zepType32f, 1, &bytes);
  zepiFilterSeparable_32f_C1R(a.data, a.step, d.data, d.step, a.size, zepReplicate, 0, spec, bufferOf(bytes));
}
// The chain goes on to the next size only if registerFilter returned true.
static const bool measuresSeparable =
    registerFilter("zepiFilterSeparable_32f_C1R 3x3", filterSeparable<3>) &&
    registerFilter("zepiFilterSeparable_32f_C1R 5x5", filterSeparable<5>) &&
    registerFilter("zepiFilterSeparable_32f_C1R 15x15", filterSeparable<15>);

// Asks for the size and gets the buffer in one expression, which can stand among the arguments of
// a FILTER.
static uint8_t* cannyBuffer(ZepRoiSize size) {
  int32_t bytes;
  zepiCannyGetSize(size, &bytes);
  return bufferOf(bytes);
}
FILTER(zepiCanny_32f8u_C1R, (In<float> dx, In<float> dy, Out<uint8_t> d), dx.data, dx.step, dy.data, dy.step,
       d.data, d.step, d.size, 100, 300, cannyBuffer(d.size));

// One pixel of the result: six floats side by side, so that d.data->numbers is the start of a
// plain float image. An int sets the first number and leaves 0 in the others.
struct EigenRecord {
  float numbers[6];
  EigenRecord(int i = 0) : numbers{float(i)} {}
};
template <int kMean>
static void findEigenVectors(In<float> a, Out<EigenRecord> d) {
  int32_t bytes;
  zepiEigenValsVecsGetBufferSize_32f_C1R(a.size, 3, kMean, &bytes);
  zepiEigenValsVecs_32f_C1R(a.data, a.step, d.data->numbers, d.step, a.size, 0, 3, kMean, bufferOf(bytes));
}
static const bool measuresEigen = registerFilter("zepiEigenValsVecs_32f_C1R 3x3", findEigenVectors<3>) &&
                                  registerFilter("zepiEigenValsVecs_32f_C1R 5x5", findEigenVectors<5>);

// Nearly every pixel is set: the most votes, and few regions, which need little of the buffer.
static ZepRhoTheta lines[100], bounds[] = {{0, 0}, {3000, 3.14f}};
static int32_t count;
// Lines are told apart by 2 pixels and 0.0349 radians, about 2 degrees. The strongest go to lines,
// at most 100, and the next Hough call overwrites them.
FILTER(zepiHoughLine_8u32f_C1R, (In<uint8_t> a), a.data, a.step, a.size, {2, 0.0349f}, 50, lines, 100, &count,
       bufferOf(16 << 20));
FILTER(zepiHoughLine_Region_8u32f_C1R, (In<uint8_t> a), a.data, a.step, a.size, lines, bounds, 100, &count,
       {2, 0.0349f}, 50, bufferOf(16 << 20));
// The pixels themselves become the labels, from 1 to 250; count, shared with the Hough calls, gets
// the number of regions.
FILTER(zepiLabelMarkers_8u_C1IR, (InOut<uint8_t> d), d.data, d.step, d.size, 1, 250, zepEightNeighbours,
       &count, bufferOf(32 << 20));
FILTER(zepiLabelMarkers_16u_C1IR, (InOut<uint16_t> d), d.data, d.step, d.size, 1, 250, zepEightNeighbours,
       &count, bufferOf(32 << 20));
