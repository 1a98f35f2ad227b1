// Means: the second number of a name is the side of the mask.
#include "bench.h"

static uint8_t buffer[64 << 20];

#define BOX(type, T, side)                                                                               \
  static const bool measures_##type##side = registerFilter(                                              \
      "zepiFilterBoxBorder_" #type "_C1R/" #side, +[](In<T> src, Out<T> dst) {                           \
        zepiFilterBoxBorder_##type##_C1R(src.data, src.step, dst.data, dst.step, dst.size, {side, side}, \
                                         zepReplicate, nullptr, buffer);                                 \
      });
BOX(8u, uint8_t, 3)
BOX(8u, uint8_t, 5)
BOX(8u, uint8_t, 15)
BOX(8u, uint8_t, 31)
BOX(16u, uint16_t, 3)
BOX(16u, uint16_t, 15)
BOX(16u, uint16_t, 31)
BOX(16s, int16_t, 3)
BOX(16s, int16_t, 31)
BOX(32f, float, 3)
BOX(32f, float, 5)
BOX(32f, float, 15)
BOX(32f, float, 31)

// The last windows reach beyond the source: two rows and columns fewer are made.
FILTER(zepiFilterBox_64f_C1R, (In<double> src, Out<double> dst), src.data, src.step, dst.data, dst.step,
       {dst.size.width - 2, dst.size.height - 2}, {3, 3}, {0, 0});
