#include "bench.h"

// Nearly every pixel is set: the most votes, and few regions, which need little of the buffer.
static uint8_t buffer[400 << 20];
static ZepRhoTheta lines[100];
static int32_t count;
ROUTINE(zepiHoughLine_8u32f_C1R, (In<uint8_t> a), a.data, a.step, a.size, {2, 0.0349f}, 50, lines, 100,
        &count, buffer);
ROUTINE(zepiLabelMarkers_8u_C1IR, (InOut<uint8_t> d), d.data, d.step, d.size, 1, 250, zepEightNeighbours,
        &count, buffer);
ROUTINE(zepiLabelMarkers_16u_C1IR, (InOut<uint16_t> d), d.data, d.step, d.size, 1, 250, zepEightNeighbours,
        &count, buffer);
