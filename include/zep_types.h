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
  zepStsCpuNotSupportedErr = -9999,
  zepStsInplaceModeNotSupportedErr = -9998,
  zepStsIIRIIRLengthErr = -234,
  zepStsWarpTransformTypeErr = -233,
  zepStsExceededSizeErr = -232,
  zepStsWarpDirectionErr = -231,
  zepStsFilterTypeErr = -230,
  zepStsNormErr = -229,
  zepStsAlgTypeErr = -228,
  zepStsMisalignedOffsetErr = -227,
  zepStsBorderErr = -225,
  zepStsDitherTypeErr = -224,
  zepStsLoadDynErr = -221,
  zepStsUnknownStatusCodeErr = -216,
  zepStsLzoBrokenStreamErr = -214,
  zepStsRoundModeNotSupportedErr = -213,
  zepStsDecimateFractionErr = -212,
  zepStsWeightErr = -211,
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
  zepStsNoiseRangeErr = -125,
  zepStsNotEvenStepErr = -108,
  zepStsHistoNofLevelsErr = -107,
  zepStsLUTNofLevelsErr = -106,
  zepStsChannelOrderErr = -60,
  zepStsDataTypeErr = -59,
  zepStsQuadErr = -58,
  zepStsRectErr = -57,
  zepStsCoeffErr = -56,
  zepStsNoiseValErr = -55,
  zepStsDitherLevelsErr = -54,
  zepStsNumChannelsErr = -53,
  zepStsCOIErr = -52,
  zepStsDivisorErr = -51,
  zepStsAlphaTypeErr = -50,
  zepStsGammaRangeErr = -49,
  zepStsChannelErr = -47,
  zepStsToneMagnErr = -46,
  zepStsToneFreqErr = -45,
  zepStsTonePhaseErr = -44,
  zepStsTrnglMagnErr = -43,
  zepStsTrnglFreqErr = -42,
  zepStsTrnglPhaseErr = -41,
  zepStsTrnglAsymErr = -40,
  zepStsHugeWinErr = -39,
  zepStsJaehneErr = -38,
  zepStsStrideErr = -37,
  zepStsEpsValErr = -36,
  zepStsWtOffsetErr = -35,
  zepStsAnchorErr = -34,
  zepStsMaskSizeErr = -33,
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
  zepStsMirrorFlipErr = -22,
  zepStsMoment00ZeroErr = -21,
  zepStsThreshNegLevelErr = -20,
  zepStsThresholdErr = -19,
  zepStsFftFlagErr = -18,
  zepStsFftOrderErr = -17,
  zepStsStepErr = -16,
  zepStsLengthErr = -15,
  zepStsNotSupportedModeErr = -14,
  zepStsContextMatchErr = -13,
  zepStsScaleRangeErr = -12,
  zepStsOutOfRangeErr = -11,
  zepStsDivByZeroErr = -10,
  zepStsMemAllocErr = -9,
  zepStsNullPtrErr = -8,
  zepStsRangeErr = -7,
  zepStsSizeErr = -6,
  zepStsBadArgErr = -5,
  zepStsNoMemErr = -4,
  zepStsErr = -2,
  zepStsNoErr = 0,
  zepStsNoOperation = 1,
  zepStsDivByZero = 2,
  zepStsSqrtNegArg = 3,
  zepStsInvZero = 4,
  zepStsEvenMedianMaskSize = 5,
  zepStsLnZeroArg = 7,
  zepStsLnNegArg = 8,
  zepStsNanArg = 9,
  zepStsOverflow = 12,
  zepStsUnderflow = 17,
  zepStsSingularity = 18,
  zepStsDomain = 19,
  zepStsNonTavikCpu = 20,
  zepStsCpuMismatch = 21,
  zepStsOvermuchStrings = 26,
  zepStsOverlongString = 27,
  zepStsAffineQuadChanged = 28,
  zepStsWrongIntersectROI = 29,
  zepStsWrongIntersectQuad = 30,
  zepStsSrcSizeLessExpected = 32,
  zepStsDstSizeLessExpected = 33,
  zepStsDoubleSize = 35,
  zepStsNotSupportedCpu = 36,
  zepStsUnknownCacheSize = 37,
  zepStsSymKernelExpected = 38,
  zepStsEvenMedianWeight = 39,
  zepStsWrongIntersectVOI = 40,
  zepStsWaterfall = 43,
  zepStsNoAntialiasing = 46,
  zepStsRepetitiveSrcData = 47,
  zepStsSizeWrn = 48,
  zepStsFeatureNotSupported = 49,
  zepStsUnknownFeature = 50,
  zepStsFeaturesCombination = 51,
  zepStsAccurateModeNotSupported = 52
};

typedef struct {
  int32_t width, height;
} ZepRoiSize;

/* How a pixel, on the left, is compared with a constant. */
typedef int32_t ZepCompareOp;
enum { zepLess, zepLessOrEqual, zepEqual, zepGreaterOrEqual, zepGreater };

/* How floats are added: in floats, or in doubles, which takes longer. */
typedef int32_t ZepAccuracyHint;
enum { zepFast, zepAccurate = 2 };

/* How floats become integers; ties of the last one go away from zero, as with every other number. */
typedef int32_t ZepRoundMode;
enum { zepTowardZero, zepToNearestEven, zepToNearest };

typedef struct {
  int32_t x, y;
} ZepPoint;

typedef int32_t ZepDataType;
enum { zepType8u = 1, zepType16u = 5, zepType16s = 7, zepType32f = 13, zepType64f = 19 };

/* What stands beyond the edges of an image: the pixel at the edge, the pixels inside the edge, or a value of
 * yours. Add the sides at which the image goes on in memory: the pixels there are read instead. */
typedef int32_t ZepBorderType;
enum {
  zepReplicate = 1,
  zepMirror = 3,
  zepConstant = 6,
  zepMoreAbove = 0x10,
  zepMoreBelow = 0x20,
  zepMoreLeft = 0x40,
  zepMoreRight = 0x80,
  zepMoreAround = 0xF0
};

typedef int32_t ZepMaskSize;
enum { zepMask3x3 = 33, zepMask5x5 = 55 };

typedef struct {
  float re, im;
} ZepComplex32f;

typedef struct {
  int32_t major, minor, majorBuild, build;
  char targetCpu[4];
  const char *name, *version, *buildDate;
} ZepLibVersion;

#endif
