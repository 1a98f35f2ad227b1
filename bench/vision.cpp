#include "bench.h"

// Marks on one pixel in sixteen: lines through everything, and regions of all sizes.
static uint8_t buffer[400 << 20];
static ZepRhoTheta lines[100];
static int32_t count;
ROUTINE(zepiHoughLine_8u32f_C1R, (In<uint8_t> a), a.data, a.step, a.size, {2, 0.0349f}, 50, lines, 100,
        &count, buffer);
