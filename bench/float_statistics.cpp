/*
 * Times routines that reduce a float image to a few numbers. The results go to static variables,
 * because the registered lambdas capture nothing; the routines share them and nothing reads them.
 * Only the image counts as bytes moved.
 */
#include "bench.h"

static double sum, deviation;
static float least, greatest;

ROUTINE(zepiSum_32f_C1R, (In<float> a), a.data, a.step, a.size, &sum, zepFast);
ROUTINE(zepiMean_32f_C1R, (In<float> a), a.data, a.step, a.size, &sum, zepAccurate);
ROUTINE(zepiMean_StdDev_32f_C1R, (In<float> a), a.data, a.step, a.size, &sum, &deviation);
ROUTINE(zepiMin_32f_C1R, (In<float> a), a.data, a.step, a.size, &least);
ROUTINE(zepiMax_32f_C1R, (In<float> a), a.data, a.step, a.size, &greatest);
ROUTINE(zepiMinMax_32f_C1R, (In<float> a), a.data, a.step, a.size, &least, &greatest);

static int32_t moments[100] = {33};
ROUTINE(zepiMoments64f_32f_C1R, (In<float> a), a.data, a.step, a.size, (ZepiMomentState_64f*)moments);
