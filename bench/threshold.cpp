/*
 * Lists thresholds, a comparison and conversions between bits and gray to measure, each with its
 * constants.
 */
#include "bench.h"

ROUTINE(zepiThreshold_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, d.step, d.size, 100,
        zepGreater);
ROUTINE(zepiThreshold_32f_C1IR, (InOut<float> d), d.data, d.step, d.size, 100, zepLess);
ROUTINE(zepiThreshold_Val_32f_C1IR, (InOut<float> d), d.data, d.step, d.size, 100, 7, zepLess);
ROUTINE(zepiThreshold_GTVal_32f_C1IR, (InOut<float> d), d.data, d.step, d.size, 100, 7);
ROUTINE(zepiThreshold_LTValGTVal_32f_C1R, (In<float> a, Out<float> d), a.data, a.step, d.data, d.step, d.size,
        100, 7, 200, 8);
ROUTINE(zepiCompareC_32f_C1R, (In<float> a, Out<uint8_t> d), a.data, a.step, 100, d.data, d.step, d.size,
        zepGreaterOrEqual);

// An eighth of a byte for each pixel: too little to count.
static uint8_t bits[8 << 20];
// Rows start at bit 3 but lie width / 8 bytes apart, so each ends in the first byte of the next:
// 64 pixels take bits 3 to 66, with 8 bytes to a row.
ROUTINE(zepiBinToGray_1u8u_C1R, (Out<uint8_t> d), bits, d.size.width / 8, 3, d.data, d.step, d.size, 0, 255);
ROUTINE(zepiGrayToBin_32f1u_C1R, (In<float> a), a.data, a.step, bits, a.size.width / 8, 0, a.size, 100);
