/* The types and statuses of zep. */
#ifndef ZEP_TYPES_H
#define ZEP_TYPES_H

#include <stdint.h>

#if defined(ZEP_BUILD) && defined(_WIN32)
#define ZEP_API __declspec(dllexport)
#elif defined(ZEP_BUILD)
#define ZEP_API __attribute__((visibility("default")))
#elif defined(_WIN32)
#define ZEP_API __declspec(dllimport)
#else
#define ZEP_API
#endif

typedef int32_t ZepStatus;
enum {
  zepStsNoErr = 0, /* done */

  /* Refused: nothing was done. */
  zepStsNullPtrErr = -8,           /* a pointer is null */
  zepStsSizeErr = -6,              /* a width, height or length below 1, or sizes that do not go together */
  zepStsStepErr = -16,             /* a step that this function refuses */
  zepStsNotEvenStepErr = -108,     /* a step that is no whole number of pixels */
  zepStsExceededSizeErr = -232,    /* so large that no buffer could hold what is needed */
  zepStsBadArgErr = -5,            /* an argument that means nothing here; memory that is no specification */
  zepStsDataTypeErr = -59,         /* a type of pixels that this function does not know */
  zepStsNumChannelsErr = -53,      /* a number of channels that it does not know */
  zepStsChannelErr = -47,          /* the same, from other functions */
  zepStsBorderErr = -225,          /* a border that it does not know */
  zepStsMaskSizeErr = -33,         /* a mask that it does not know */
  zepStsAnchorErr = -34,           /* an anchor outside of the mask */
  zepStsContextMatchErr = -13,     /* memory that is no specification, or one for another function */
  zepStsNotSupportedModeErr = -14, /* arguments that do not go together */
  zepStsRoundModeNotSupportedErr = -213, /* a way of rounding that it does not know */
  zepStsRangeErr = -7,                   /* a lower bound that is not below the upper one */
  zepStsThresholdErr = -19,              /* the same, of thresholds */
  zepStsMirrorFlipErr = -22,             /* no flip */
  zepStsHistoNofLevelsErr = -107,        /* fewer than two levels, or too many */
  zepStsNoiseRangeErr = -125,            /* noise that is not between 0 and 1 */
  zepStsWeightErr = -211,                /* weights that do not go together */
  zepStsDivByZeroErr = -10,              /* a division by a constant of zero */
  zepStsFftOrderErr = -17,               /* a length that it cannot transform */
  zepStsFftFlagErr = -18,                /* no way of scaling */
  zepStsErr = -2,                        /* a length that it cannot transform on this processor */
  zepStsAlgTypeErr = -228,               /* no way to convolve */
  zepStsStrideErr = -37,                 /* zepiMoments64f_32f_C1R: a step that is too short */

  /* Done, but look at the results. */
  zepStsDivByZero = 2,                 /* some results are infinite or not a number */
  zepStsSqrtNegArg = 3,                /* some roots are not a number */
  zepStsSingularity = 18,              /* some results are infinite: powers of zero */
  zepStsDomain = 19,                   /* some results are not a number: powers of negative numbers */
  zepStsSizeWrn = 48,                  /* some bins of the histogram stay empty */
  zepStsEvenMedianWeight = 39,         /* an even weight was taken one smaller */
  zepStsAccurateModeNotSupported = 52, /* the faster way was taken */
  zepStsNonTavikCpu = 20,              /* zepInit: another maker's processor; everything works all the same */
  zepStsFeatureNotSupported = 49,      /* zepInit: the system does not allow all that the processor can do */
  zepStsFeaturesCombination = 51,      /* zepInit: the processor lacks something that its like have */
  zepStsNotSupportedCpu = 36,          /* zepGetMaxCacheSizeB: another maker's processor */
  zepStsUnknownCacheSize = 37          /* zepGetMaxCacheSizeB: the processor does not tell */
};

typedef struct {
  int32_t width, height;
} ZepRoiSize;

/* How a pixel, on the left, is compared with a constant. */
typedef int32_t ZepCompareOp;
enum { zepLess, zepLessOrEqual, zepEqual, zepGreaterOrEqual, zepGreater };

/* How floats are added. Take zepAccurate: zepFast adds in floats, up to 1.5 times as fast on small images,
 * but on large ones the sum may be off by some thousandths. */
typedef int32_t ZepAccuracyHint;
enum { zepFast = 1, zepAccurate };

/* How floats become integers. */
typedef int32_t ZepRoundMode;
enum {
  zepTowardZero,    /* 1.5 -> 1, 2.5 -> 2 */
  zepToNearestEven, /* 1.5 -> 2, 2.5 -> 2 */
  zepToNearest      /* 1.5 -> 2, 2.5 -> 3 */
};

typedef int32_t ZepFlip;
enum { zepUpsideDown, zepLeftToRight, zepHalfTurn, zepMainDiagonal, zepOtherDiagonal };

typedef struct {
  int32_t x, y;
} ZepPoint;

typedef int32_t ZepDataType;
enum { zepType8u = 1, zepType16u = 5, zepType16s = 7, zepType32f = 13, zepType64f = 19 };

/* What stands beyond the edges of an image abcd; v is a value of yours. Add the sides at which the image goes
 * on in memory: the pixels there are read instead. zepMoreAround alone will do, too. */
typedef int32_t ZepBorderType;
enum {
  zepReplicate = 1, /* aaa|abcd|ddd */
  zepMirror = 3,    /* dcb|abcd|cba */
  zepConstant = 6,  /* vvv|abcd|vvv */
  zepMoreAbove = 0x10,
  zepMoreBelow = 0x20,
  zepMoreLeft = 0x40,
  zepMoreRight = 0x80,
  zepMoreAround = 0xF0
};

typedef int32_t ZepMaskSize;
enum { zepMask3x3 = 33, zepMask5x5 = 55 };

/* The length of a vector: the sum of its absolute parts, or the root of the sum of their squares. */
typedef int32_t ZepNormType;
enum { zepNormL1 = 2, zepNormL2 = 4 };

typedef int32_t ZepFilterBilateralType;
enum { zepBilateralGauss = 100 };

/* Where the transforms of N samples divide: the spectrum by N, the samples on the way back by N, both by the
 * square root of N, or nothing. */
typedef int32_t ZepFftFlag;
enum { zepDivideForward = 1, zepDivideInverse = 2, zepDivideBoth = 4, zepDivideNothing = 8 };

/* How to convolve: the way that should be faster, by sums, or by transforms. zepOnlyInside is for images;
 * signals always get all results. */
typedef int32_t ZepAlgType;
enum { zepFastestWay, zepBySums, zepByTransforms, zepOnlyInside = 0x10000 };

typedef struct {
  float re, im;
} ZepComplex32f;

typedef struct {
  double re, im;
} ZepComplex64f;

/* A straight line: the pixels with x * cos(theta) + y * sin(theta) = rho. */
typedef struct {
  float rho, theta;
} ZepRhoTheta;

/* Which pixels touch each other: those at corners too, or only those side by side. */
typedef int32_t ZepNeighbours;
enum { zepEightNeighbours, zepFourNeighbours };

typedef struct {
  int32_t major, minor, majorBuild, build;
  char targetCpu[4]; /* the variant that runs, "v0" to "v5" */
  const char *name, *version, *buildDate;
} ZepLibVersion;

/* Statuses that no function returns. zepGetStatusString() has a text for each. */
enum {
  zepStsCpuNotSupportedErr = -9999,
  zepStsInplaceModeNotSupportedErr = -9998,
  zepStsIIRIIRLengthErr = -234,
  zepStsWarpTransformTypeErr = -233,
  zepStsWarpDirectionErr = -231,
  zepStsFilterTypeErr = -230,
  zepStsNormErr = -229,
  zepStsMisalignedOffsetErr = -227,
  zepStsDitherTypeErr = -224,
  zepStsLoadDynErr = -221,
  zepStsUnknownStatusCodeErr = -216,
  zepStsLzoBrokenStreamErr = -214,
  zepStsDecimateFractionErr = -212,
  zepStsQualityIndexErr = -210,
  zepStsIIRPassbandRippleErr = -209,
  zepStsFilterFrequencyErr = -208,
  zepStsIIRGenOrderErr = -206,
  zepStsConvergeErr = -205,
  zepStsSizeMatchMatrixErr = -204,
  zepStsCountMatrixErr = -203,
  zepStsRoiShiftMatrixErr = -202,
  zepStsSrcDataErr = -200,
  zepStsSingularErr = -195,
  zepStsSparseErr = -194,
  zepStsRegExpOptionsErr = -190,
  zepStsRegExpErr = -189,
  zepStsRegExpMatchLimitErr = -188,
  zepStsRegExpQuantifierErr = -187,
  zepStsRegExpGroupingErr = -186,
  zepStsRegExpBackRefErr = -185,
  zepStsRegExpChClassErr = -184,
  zepStsRegExpMetaChErr = -183,
  zepStsStrideMatrixErr = -182,
  zepStsLUTNofLevelsErr = -106,
  zepStsChannelOrderErr = -60,
  zepStsQuadErr = -58,
  zepStsRectErr = -57,
  zepStsCoeffErr = -56,
  zepStsNoiseValErr = -55,
  zepStsDitherLevelsErr = -54,
  zepStsCOIErr = -52,
  zepStsDivisorErr = -51,
  zepStsAlphaTypeErr = -50,
  zepStsGammaRangeErr = -49,
  zepStsToneMagnErr = -46,
  zepStsToneFreqErr = -45,
  zepStsTonePhaseErr = -44,
  zepStsTrnglMagnErr = -43,
  zepStsTrnglFreqErr = -42,
  zepStsTrnglPhaseErr = -41,
  zepStsTrnglAsymErr = -40,
  zepStsHugeWinErr = -39,
  zepStsJaehneErr = -38,
  zepStsEpsValErr = -36,
  zepStsWtOffsetErr = -35,
  zepStsShiftErr = -32,
  zepStsSampleFactorErr = -31,
  zepStsSamplePhaseErr = -30,
  zepStsFIRMRFactorErr = -29,
  zepStsFIRMRPhaseErr = -28,
  zepStsRelFreqErr = -27,
  zepStsFIRLenErr = -26,
  zepStsIIROrderErr = -25,
  zepStsResizeFactorErr = -24,
  zepStsInterpolationErr = -23,
  zepStsMoment00ZeroErr = -21,
  zepStsThreshNegLevelErr = -20,
  zepStsLengthErr = -15,
  zepStsScaleRangeErr = -12,
  zepStsOutOfRangeErr = -11,
  zepStsMemAllocErr = -9,
  zepStsNoMemErr = -4,
  zepStsNoOperation = 1,
  zepStsInvZero = 4,
  zepStsEvenMedianMaskSize = 5,
  zepStsLnZeroArg = 7,
  zepStsLnNegArg = 8,
  zepStsNanArg = 9,
  zepStsOverflow = 12,
  zepStsUnderflow = 17,
  zepStsCpuMismatch = 21,
  zepStsOvermuchStrings = 26,
  zepStsOverlongString = 27,
  zepStsAffineQuadChanged = 28,
  zepStsWrongIntersectROI = 29,
  zepStsWrongIntersectQuad = 30,
  zepStsSrcSizeLessExpected = 32,
  zepStsDstSizeLessExpected = 33,
  zepStsDoubleSize = 35,
  zepStsSymKernelExpected = 38,
  zepStsWrongIntersectVOI = 40,
  zepStsWaterfall = 43,
  zepStsNoAntialiasing = 46,
  zepStsRepetitiveSrcData = 47,
  zepStsUnknownFeature = 50
};

#endif
