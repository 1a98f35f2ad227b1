/*
 * Times copying and filling, with and without a mask of bytes. Where there is a mask, the
 * destination is declared InOut and counts twice.
 */
#include "bench.h"

ROUTINE(zepiCopy_8u_C1R, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiCopy_16u_C1R, (In<uint16_t> a, Out<uint16_t> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiCopy_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, d.step, d.size);
// Moves 4 + 2 * 4 + 1 = 13 bytes a pixel. The mask is filled with i % 251, so it is zero at one
// byte in 251.
ROUTINE(zepiCopy_32f_C1MR, (In<float> a, InOut<float> d, In<uint8_t> mask), a.data, a.step, d.data, d.step,
        d.size, mask.data, mask.step);

ROUTINE(zepiSet_8u_C1R, (Out<uint8_t> d), 7, d.data, d.step, d.size);
ROUTINE(zepiSet_16u_C1R, (Out<uint16_t> d), 7, d.data, d.step, d.size);
ROUTINE(zepiSet_32f_C1R, (Out<float> d), 7, d.data, d.step, d.size);
ROUTINE(zepiSet_8u_C1MR, (InOut<uint8_t> d, In<uint8_t> mask), 7, d.data, d.step, d.size, mask.data,
        mask.step);
ROUTINE(zepiSet_16u_C1MR, (InOut<uint16_t> d, In<uint8_t> mask), 7, d.data, d.step, d.size, mask.data,
        mask.step);
ROUTINE(zepiSet_32f_C1MR, (InOut<float> d, In<uint8_t> mask), 7, d.data, d.step, d.size, mask.data,
        mask.step);
ROUTINE(zepsSet_32f, (Out<float> d), 7, d.data, d.length);
