#include "bench.h"

// The image fills its frame but for a border of four pixels.
static ZepRoiSize inner(ZepRoiSize frame) { return {frame.width - 8, frame.height - 8}; }

ROUTINE(zepiCopyReplicateBorder_16u_C1R, (In<uint16_t> src, Out<uint16_t> dst), src.data, src.step,
        inner(src.size), dst.data, dst.step, dst.size, 4, 4);
ROUTINE(zepiCopyReplicateBorder_32f_C1R, (In<float> src, Out<float> dst), src.data, src.step, inner(src.size),
        dst.data, dst.step, dst.size, 4, 4);
