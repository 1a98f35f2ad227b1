/*
 * Registers timings of arithmetic between two images, or between an image and the constant 3, for
 * pixels of uint8_t, uint16_t and float. Each line defines a static constant whose initializer
 * does the registering at start-up; the routine itself is called only when the benchmarks run. The
 * operand types decide how many bytes count as moved, and the arguments after them go straight to
 * the routine. The images are filled once for each measurement, so a routine with an InOut operand
 * goes on from its own last result.
 */
#include "bench.h"

ROUTINE(zepiAdd_8u_C1RSfs, (In<uint8_t> a, In<uint8_t> b, Out<uint8_t> d), a.data, a.step, b.data, b.step,
        d.data, d.step, d.size, 1);
// An InOut image counts twice, as it is read and written, so this line moves 1 + 2 = 3 bytes a
// pixel, as many as the one above with its three images.
ROUTINE(zepiAdd_8u_C1IRSfs, (In<uint8_t> a, InOut<uint8_t> d), a.data, a.step, d.data, d.step, d.size, 1);
// The constant takes the place of the second image and has no step. It adds nothing to the count:
// 2 bytes a pixel here.
ROUTINE(zepiAddC_8u_C1RSfs, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, 3, d.data, d.step, d.size, 1);
ROUTINE(zepiAddC_8u_C1IRSfs, (InOut<uint8_t> d), 3, d.data, d.step, d.size, 1);

ROUTINE(zepiAdd_16u_C1RSfs, (In<uint16_t> a, In<uint16_t> b, Out<uint16_t> d), a.data, a.step, b.data, b.step,
        d.data, d.step, d.size, 1);
ROUTINE(zepiAdd_16u_C1IRSfs, (In<uint16_t> a, InOut<uint16_t> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiAddC_16u_C1RSfs, (In<uint16_t> a, Out<uint16_t> d), a.data, a.step, 3, d.data, d.step, d.size, 1);
ROUTINE(zepiAddC_16u_C1IRSfs, (InOut<uint16_t> d), 3, d.data, d.step, d.size, 1);

// Four-byte pixels make the "L1" picture 64 x 16 instead of 64 x 64, which keeps each image at
// 4096 bytes.
ROUTINE(zepiAdd_32f_C1R, (In<float> a, In<float> b, Out<float> d), a.data, a.step, b.data, b.step, d.data,
        d.step, d.size);
ROUTINE(zepiAdd_32f_C1IR, (In<float> a, InOut<float> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiAddC_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, 3, d.data, d.step, d.size);
ROUTINE(zepiAddC_32f_C1IR, (InOut<float> d), 3, d.data, d.step, d.size);

// The first image is what gets subtracted: speeds.cpp passes the dark frame first and expects
// frame - dark.
ROUTINE(zepiSub_8u_C1RSfs, (In<uint8_t> a, In<uint8_t> b, Out<uint8_t> d), a.data, a.step, b.data, b.step,
        d.data, d.step, d.size, 1);
ROUTINE(zepiSub_8u_C1IRSfs, (In<uint8_t> a, InOut<uint8_t> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiSubC_8u_C1RSfs, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, 3, d.data, d.step, d.size, 1);
ROUTINE(zepiSubC_8u_C1IRSfs, (InOut<uint8_t> d), 3, d.data, d.step, d.size, 1);

ROUTINE(zepiSub_16u_C1RSfs, (In<uint16_t> a, In<uint16_t> b, Out<uint16_t> d), a.data, a.step, b.data, b.step,
        d.data, d.step, d.size, 1);
ROUTINE(zepiSub_16u_C1IRSfs, (In<uint16_t> a, InOut<uint16_t> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiSubC_16u_C1RSfs, (In<uint16_t> a, Out<uint16_t> d), a.data, a.step, 3, d.data, d.step, d.size, 1);
ROUTINE(zepiSubC_16u_C1IRSfs, (InOut<uint16_t> d), 3, d.data, d.step, d.size, 1);

ROUTINE(zepiSub_32f_C1R, (In<float> a, In<float> b, Out<float> d), a.data, a.step, b.data, b.step, d.data,
        d.step, d.size);
ROUTINE(zepiSub_32f_C1IR, (In<float> a, InOut<float> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiSubC_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, 3, d.data, d.step, d.size);
ROUTINE(zepiSubC_32f_C1IR, (InOut<float> d), 3, d.data, d.step, d.size);

ROUTINE(zepiMulC_8u_C1RSfs, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, 3, d.data, d.step, d.size, 1);
ROUTINE(zepiMul_16u_C1IRSfs, (In<uint16_t> a, InOut<uint16_t> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiMul_32f_C1R, (In<float> a, In<float> b, Out<float> d), a.data, a.step, b.data, b.step, d.data,
        d.step, d.size);
ROUTINE(zepiMul_32f_C1IR, (In<float> a, InOut<float> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiMulC_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, 3, d.data, d.step, d.size);
ROUTINE(zepiMulC_32f_C1IR, (InOut<float> d), 3, d.data, d.step, d.size);
// Both sources are filled alike, so the quotients are 1 except where both pixels are 0.
ROUTINE(zepiDiv_32f_C1R, (In<float> a, In<float> b, Out<float> d), a.data, a.step, b.data, b.step, d.data,
        d.step, d.size);
ROUTINE(zepiDiv_32f_C1IR, (In<float> a, InOut<float> d), a.data, a.step, d.data, d.step, d.size);
ROUTINE(zepiDivC_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, 3, d.data, d.step, d.size);
ROUTINE(zepiDivC_32f_C1IR, (InOut<float> d), 3, d.data, d.step, d.size);

ROUTINE(zepiSqr_32f_C1IR, (InOut<float> d), d.data, d.step, d.size);
ROUTINE(zepiSqrt_32f_C1IR, (InOut<float> d), d.data, d.step, d.size);
ROUTINE(zepiXorC_16u_C1R, (In<uint16_t> a, Out<uint16_t> d), a.data, a.step, 3, d.data, d.step, d.size);
