// Medians: what follows the name is the side of the mask, or both of them.
#include "bench.h"

// One buffer for all the filters here that take one; they run one after another.
static uint8_t buffer[64 << 20];

// The x between the pasted sides is a plain letter: 8u, 101 and 1 give measures_8u101x1. The label
// is separate, so that square masks can show one number. The semicolon is part of the macro, and
// its uses have none.
#define MEDIAN_OF(type, T, width, height, label)                                              \
  static const bool measures_##type##width##x##height = registerFilter(                       \
      "zepiFilterMedianBorder_" #type "_C1R/" label, +[](In<T> src, Out<T> dst) {             \
        zepiFilterMedianBorder_##type##_C1R(src.data, src.step, dst.data, dst.step, dst.size, \
                                            {width, height}, zepReplicate, 0, buffer);        \
      });
// Turns the side into its label, so 3 becomes "3".
#define MEDIAN(type, T, side) MEDIAN_OF(type, T, side, side, #side)
MEDIAN(8u, uint8_t, 3)
MEDIAN(8u, uint8_t, 5)
MEDIAN(8u, uint8_t, 7)
MEDIAN(8u, uint8_t, 15)
MEDIAN(8u, uint8_t, 51)
MEDIAN(16u, uint16_t, 3)
MEDIAN(16u, uint16_t, 5)
MEDIAN(16u, uint16_t, 15)
MEDIAN(16u, uint16_t, 51)
MEDIAN(16u, uint16_t, 255)
MEDIAN(16s, int16_t, 3)
MEDIAN(16s, int16_t, 5)
MEDIAN(32f, float, 3)
MEDIAN(32f, float, 5)
MEDIAN(32f, float, 15)
MEDIAN_OF(8u, uint8_t, 101, 1, "101x1")
MEDIAN_OF(16u, uint16_t, 101, 1, "101x1")

// Those that find all pixels in memory: two rows and columns at each side are not made.
#define INNER(image) image.data + 2 * image.step / sizeof(*image.data) + 2, image.step
#define INNER_SIZE(image) \
  { image.size.width - 4, image.size.height - 4 }
FILTER(zepiFilterMedianCross_8u_C1R, (In<uint8_t> src, Out<uint8_t> dst), INNER(src), INNER(dst),
       INNER_SIZE(dst), zepMask5x5);
// INNER expands to two arguments, data and step. With 64 pixels of two bytes in a row, the step is
// 128 and the start is 2 * 128 / 2 + 2 = 130 pixels in: row 2, column 2. The 60 x 60 pixels made
// from there keep a 5 x 5 mask inside the picture, though the speed still counts 64 x 64.
FILTER(zepiFilterMedianCross_16u_C1R, (In<uint16_t> src, Out<uint16_t> dst), INNER(src), INNER(dst),
       INNER_SIZE(dst), zepMask5x5);
FILTER(zepiFilterMedianCross_16s_C1R, (In<int16_t> src, Out<int16_t> dst), INNER(src), INNER(dst),
       INNER_SIZE(dst), zepMask5x5);
// A 3 x 3 mask needs a margin of one pixel only, but the same two are left.
FILTER(zepiFilterMedianWeightedCenter3x3_8u_C1R, (In<uint8_t> src, Out<uint8_t> dst), INNER(src), INNER(dst),
       INNER_SIZE(dst), 3);
FILTER(zepiFilterMedian_64f_C1R, (In<double> src, Out<double> dst), INNER(src), INNER(dst), INNER_SIZE(dst),
       {3, 3}, {1, 1}, buffer);
