/*
 * Times mirroring, into a second image and in place, and transposing. The in-place lines count
 * their one image twice, so they move as many bytes as the others.
 */
#include "bench.h"

ROUTINE(zepiMirror_8u_C1R, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiMirror_16u_C1R, (In<uint16_t> a, Out<uint16_t> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiMirror_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, d.step, d.size, 1);
ROUTINE(zepiMirror_8u_C1IR, (InOut<uint8_t> d), d.data, d.step, d.size, 2);
ROUTINE(zepiMirror_16u_C1IR, (InOut<uint16_t> d), d.data, d.step, d.size, 2);
ROUTINE(zepiMirror_32f_C1IR, (InOut<float> d), d.data, d.step, d.size, 2);

// A row of the result holds as many pixels as the source has rows, so its step is the height times
// the pixel's size. For 1920 x 1080 that makes 1920 rows of 1080 pixels, which fill the
// destination exactly.
ROUTINE(zepiTranspose_8u_C1R, (In<uint8_t> a, Out<uint8_t> d), a.data, a.step, d.data, a.size.height, a.size);
ROUTINE(zepiTranspose_16u_C1R, (In<uint16_t> a, Out<uint16_t> d), a.data, a.step, d.data, 2 * a.size.height,
        a.size);
ROUTINE(zepiTranspose_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, 4 * a.size.height,
        a.size);
