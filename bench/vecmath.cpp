/*
 * Lists one power function to measure, with the exponent 2.7.
 */
#include "bench.h"

ROUTINE(zepsPowx_32f_A24, (In<float> a, Out<float> d), a.data, 2.7f, d.data, a.length);
