/*
 * Times routines on float signals that are as long as the image has pixels. Results other than
 * signals go to two static variables.
 */
#include "bench.h"

static float result, deviation;
ROUTINE(zepsAddC_32f_I, (InOut<float> d), 0.5f, d.data, d.length);
ROUTINE(zepsAdd_32f_I, (In<float> a, InOut<float> d), a.data, d.data, d.length);
// With -1 the values only change sign from run to run and keep their size.
ROUTINE(zepsMulC_32f_I, (InOut<float> d), -1, d.data, d.length);
ROUTINE(zepsThreshold_32f_I, (InOut<float> d), d.data, d.length, 100, zepGreater);
ROUTINE(zepsSum_32f, (In<float> a), a.data, a.length, &result, zepAccurate);
ROUTINE(zepsMeanStdDev_32f, (In<float> a), a.data, a.length, &result, &deviation, 0);

// The first half is read and the second one written.
ROUTINE(zepsConjCcs_32fc_I, (Out<float> d), reinterpret_cast<ZepComplex32f*>(d.data), d.length / 2);
// Two numbers make one complex value, hence half the length.
ROUTINE(zepsConjCcs_64fc_I, (Out<double> d), reinterpret_cast<ZepComplex64f*>(d.data), d.length / 2);
