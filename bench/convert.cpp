/*
 * Times conversions between pixel types, first on images and then on signals. The signal routines
 * get no step: they treat the width * height pixels as one run from the start of the data. The
 * height of the "L1" picture follows the wider type, so from bytes to floats it is 64 x 16, with
 * 1024 bytes read and 4096 written.
 */
#include "bench.h"

ROUTINE(zepiConvert_8u16u_C1R, (In<uint8_t> a, Out<uint16_t> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiConvert_8u32f_C1R, (In<uint8_t> a, Out<float> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiConvert_16u8u_C1R, (In<uint16_t> a, Out<uint8_t> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiConvert_16u32f_C1R, (In<uint16_t> a, Out<float> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiConvert_16s16u_C1Rs, (In<int16_t> a, Out<uint16_t> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiConvert_32f8u_C1R, (In<float> a, Out<uint8_t> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiConvert_32f16u_C1R, (In<float> a, Out<uint16_t> d), a.data, a.step, d.data, d.step, d.size, 1);

ROUTINE(zepsConvert_8u32f, (In<uint8_t> a, Out<float> d), a.data, d.data, d.length);
ROUTINE(zepsConvert_8s16s, (In<int8_t> a, Out<int16_t> d), a.data, d.data, d.length);
ROUTINE(zepsConvert_16u32f, (In<uint16_t> a, Out<float> d), a.data, d.data, d.length);
ROUTINE(zepsConvert_32f8u_Sfs, (In<float> a, Out<uint8_t> d), a.data, d.data, d.length, 2, 1);
ROUTINE(zepsConvert_32f16u_Sfs, (In<float> a, Out<uint16_t> d), a.data, d.data, d.length, 2, 1);
