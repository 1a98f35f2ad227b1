#include <vector>

#include "bench.h"

// Enough for every picture that is measured.
static uint8_t* buffer() {
  static std::vector<uint8_t> memory(1 << 20);
  return memory.data();
}

FILTER(zepiFilterSobelVertBorder_8u16s_C1R, (In<uint8_t> src, Out<int16_t> dst), src.data, src.step, dst.data,
       dst.step, dst.size, zepMask3x3, zepReplicate, 0, buffer());
FILTER(zepiFilterSobelHorizBorder_32f_C1R, (In<float> src, Out<float> dst), src.data, src.step, dst.data,
       dst.step, dst.size, zepMask3x3, zepReplicate, 0, buffer());
FILTER(zepiFilterSobel_8u16s_C1R, (In<uint8_t> src, Out<int16_t> dst), src.data, src.step, dst.data, dst.step,
       dst.size, zepMask3x3, zepNormL1, zepReplicate, 0, buffer());
FILTER(zepiFilterSobel_16u32f_C1R, (In<uint16_t> src, Out<float> dst), src.data, src.step, dst.data, dst.step,
       dst.size, zepMask3x3, zepNormL2, zepReplicate, 0, buffer());
FILTER(zepiFilterSobel_32f_C1R, (In<float> src, Out<float> dst), src.data, src.step, dst.data, dst.step,
       dst.size, zepMask3x3, zepNormL2, zepReplicate, 0, buffer());
