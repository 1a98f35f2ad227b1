/* zep: image and signal primitives that run at the speed of the machine.
 *
 * Every operation works on memory of the caller and returns a status: 0 for done, an error below 0, or a
 * warning above 0.
 *
 * An image is a pointer to its first pixel, a size in pixels and a step: the distance in BYTES from one row
 * to the next, (int)(width * sizeof *image) when nothing lies between the rows. A part of an image is a
 * pointer into it, with the step of the whole. Most functions do not notice a step that is too short.
 * Negative steps (rows from the bottom up) work wherever the status is not zepStsStepErr.
 *
 * Images have one channel, so numChannels is 1: split colours into planes, and call once for each.
 *
 * Source and destination may be the same image (same pointer, same step) unless a comment says otherwise. If
 * they overlap in any other way the result is a mixture, without an error. All functions may run in several
 * threads at once; each thread needs work buffers of its own, and 128 KB of stack.
 *
 * Names end in the element types and in tags: C1 one channel, R a region of an image, I in place, M under a
 * mask, Sfs the result is scaled by 2^-scaleFactor. */
#ifndef ZEP_H
#define ZEP_H

#include "zep_types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- The library itself */

/* Chooses the variant for this processor. Runs by itself when the library is loaded; call it to learn its
 * opinion of the processor, a warning at the worst: everything works all the same. */
ZEP_API ZepStatus zepInit(void);

/* The text of a status, such as "zepStsNoErr: No errors". Never null. */
ZEP_API const char* zepGetStatusString(ZepStatus code);

/* The release, and the variant that runs, of the image and of the signal functions. */
ZEP_API const ZepLibVersion* zepiGetLibVersion(void);
ZEP_API const ZepLibVersion* zepsGetLibVersion(void);

/* The size in bytes of the largest cache for data; 0 or -1, with a warning, where it is not known. */
ZEP_API ZepStatus zepGetMaxCacheSizeB(int32_t* pSizeByte);

/* Memory that begins at a multiple of 64 bytes, or null, as for 0 bytes and for 2 GiB and more; any other
 * memory will do as well. zepMalloc counts bytes, the others elements. zepFree and zepsFree release either. */
ZEP_API void* zepMalloc(int32_t length);
ZEP_API void zepFree(void* pointer);
ZEP_API uint8_t* zepsMalloc_8u(int32_t len);
ZEP_API uint16_t* zepsMalloc_16u(int32_t len);
ZEP_API float* zepsMalloc_32f(int32_t len);
ZEP_API ZepComplex32f* zepsMalloc_32fc(int32_t len);
ZEP_API void zepsFree(void* pointer);

/* ---- Copy and set; with M only the pixels whose mask byte is not zero (others beside them may be rewritten
 * with their old value) */

ZEP_API ZepStatus zepiCopy_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                  ZepRoiSize roiSize);
ZEP_API ZepStatus zepiCopy_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiCopy_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiCopy_32f_C1MR(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                    ZepRoiSize roiSize, const uint8_t* pMask, int maskStep);

ZEP_API ZepStatus zepiSet_8u_C1R(uint8_t value, uint8_t* pDst, int dstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiSet_16u_C1R(uint16_t value, uint16_t* pDst, int dstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiSet_32f_C1R(float value, float* pDst, int dstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiSet_8u_C1MR(uint8_t value, uint8_t* pDst, int dstStep, ZepRoiSize roiSize,
                                  const uint8_t* pMask, int maskStep);
ZEP_API ZepStatus zepiSet_16u_C1MR(uint16_t value, uint16_t* pDst, int dstStep, ZepRoiSize roiSize,
                                   const uint8_t* pMask, int maskStep);
ZEP_API ZepStatus zepiSet_32f_C1MR(float value, float* pDst, int dstStep, ZepRoiSize roiSize,
                                   const uint8_t* pMask, int maskStep);

ZEP_API ZepStatus zepsSet_32f(float val, float* pDst, int len);

/* ---- Mirror and transpose
 *
 * Diagonal flips do not work in place. The size is that of the destination when mirrored, that of the source
 * when transposed; a square image may be transposed in place. */

ZEP_API ZepStatus zepiMirror_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                    ZepRoiSize roiSize, ZepFlip flip);
ZEP_API ZepStatus zepiMirror_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                     ZepRoiSize roiSize, ZepFlip flip);
ZEP_API ZepStatus zepiMirror_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                     ZepRoiSize roiSize, ZepFlip flip);

ZEP_API ZepStatus zepiMirror_8u_C1IR(uint8_t* pImage, int imageStep, ZepRoiSize roiSize, ZepFlip flip);
ZEP_API ZepStatus zepiMirror_16u_C1IR(uint16_t* pImage, int imageStep, ZepRoiSize roiSize, ZepFlip flip);
ZEP_API ZepStatus zepiMirror_32f_C1IR(float* pImage, int imageStep, ZepRoiSize roiSize, ZepFlip flip);

ZEP_API ZepStatus zepiTranspose_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                       ZepRoiSize roiSize);
ZEP_API ZepStatus zepiTranspose_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                        ZepRoiSize roiSize);
ZEP_API ZepStatus zepiTranspose_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                        ZepRoiSize roiSize);

/* ---- Conversion. What the new type cannot hold becomes the nearest number that it can; a NaN becomes 0 or
 * the greatest one. */

ZEP_API ZepStatus zepiConvert_8u16u_C1R(const uint8_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                        ZepRoiSize roiSize);
ZEP_API ZepStatus zepiConvert_8u32f_C1R(const uint8_t* pSrc, int srcStep, float* pDst, int dstStep,
                                        ZepRoiSize roiSize);
ZEP_API ZepStatus zepiConvert_16u8u_C1R(const uint16_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                        ZepRoiSize roiSize);
ZEP_API ZepStatus zepiConvert_16u32f_C1R(const uint16_t* pSrc, int srcStep, float* pDst, int dstStep,
                                         ZepRoiSize roiSize);
ZEP_API ZepStatus zepiConvert_16s16u_C1Rs(const int16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                          ZepRoiSize roiSize);
ZEP_API ZepStatus zepiConvert_32f8u_C1R(const float* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                        ZepRoiSize roiSize, ZepRoundMode roundMode);
ZEP_API ZepStatus zepiConvert_32f16u_C1R(const float* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                         ZepRoiSize roiSize, ZepRoundMode roundMode);

ZEP_API ZepStatus zepsConvert_8u32f(const uint8_t* pSrc, float* pDst, int len);
ZEP_API ZepStatus zepsConvert_8s16s(const int8_t* pSrc, int16_t* pDst, int len);
ZEP_API ZepStatus zepsConvert_16u32f(const uint16_t* pSrc, float* pDst, int len);
ZEP_API ZepStatus zepsConvert_32f8u_Sfs(const float* pSrc, uint8_t* pDst, int len, ZepRoundMode rndMode,
                                        int scaleFactor);
ZEP_API ZepStatus zepsConvert_32f16u_Sfs(const float* pSrc, uint16_t* pDst, int len, ZepRoundMode rndMode,
                                         int scaleFactor);

/* ---- Arithmetic
 *
 * C: with a constant. Sfs: the exact result is divided by 2^scaleFactor (multiplied, if that is negative),
 * rounded to the nearest number, ties to the even one, and saturated. zepiAddC_16u_C1RSfs of 0 with
 * scaleFactor 4, then zepiConvert_16u8u_C1R, turns 12 bits into 8. Roots, and quotients by a constant, may be
 * off in the last digit.
 *
 *            8u    16u   32f
 *   Add Sub  yes   yes   yes   with images and constants
 *   Mul      C     I     yes
 *   Div                  yes
 *   Sqr Sqrt             I
 *   Xor            C            */

ZEP_API ZepStatus zepiAdd_8u_C1RSfs(const uint8_t* pSrc1, int src1Step, const uint8_t* pSrc2, int src2Step,
                                    uint8_t* pDst, int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiAdd_8u_C1IRSfs(const uint8_t* pSrc, int srcStep, uint8_t* pSrcDst, int srcDstStep,
                                     ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiAddC_8u_C1RSfs(const uint8_t* pSrc, int srcStep, uint8_t value, uint8_t* pDst,
                                     int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiAddC_8u_C1IRSfs(uint8_t value, uint8_t* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                                      int scaleFactor);
ZEP_API ZepStatus zepiAdd_16u_C1RSfs(const uint16_t* pSrc1, int src1Step, const uint16_t* pSrc2, int src2Step,
                                     uint16_t* pDst, int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiAdd_16u_C1IRSfs(const uint16_t* pSrc, int srcStep, uint16_t* pSrcDst, int srcDstStep,
                                      ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiAddC_16u_C1RSfs(const uint16_t* pSrc, int srcStep, uint16_t value, uint16_t* pDst,
                                      int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiAddC_16u_C1IRSfs(uint16_t value, uint16_t* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                                       int scaleFactor);
ZEP_API ZepStatus zepiAdd_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step,
                                  float* pDst, int dstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiAdd_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiAddC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiAddC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize);

/* pDst = pSrc2 - pSrc1; in place pSrcDst = pSrcDst - pSrc; C: the image - value */
ZEP_API ZepStatus zepiSub_8u_C1RSfs(const uint8_t* pSrc1, int src1Step, const uint8_t* pSrc2, int src2Step,
                                    uint8_t* pDst, int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiSub_8u_C1IRSfs(const uint8_t* pSrc, int srcStep, uint8_t* pSrcDst, int srcDstStep,
                                     ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiSubC_8u_C1RSfs(const uint8_t* pSrc, int srcStep, uint8_t value, uint8_t* pDst,
                                     int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiSubC_8u_C1IRSfs(uint8_t value, uint8_t* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                                      int scaleFactor);
ZEP_API ZepStatus zepiSub_16u_C1RSfs(const uint16_t* pSrc1, int src1Step, const uint16_t* pSrc2, int src2Step,
                                     uint16_t* pDst, int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiSub_16u_C1IRSfs(const uint16_t* pSrc, int srcStep, uint16_t* pSrcDst, int srcDstStep,
                                      ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiSubC_16u_C1RSfs(const uint16_t* pSrc, int srcStep, uint16_t value, uint16_t* pDst,
                                      int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiSubC_16u_C1IRSfs(uint16_t value, uint16_t* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                                       int scaleFactor);
ZEP_API ZepStatus zepiSub_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step,
                                  float* pDst, int dstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiSub_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiSubC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiSubC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize);

ZEP_API ZepStatus zepiMul_16u_C1IRSfs(const uint16_t* pSrc, int srcStep, uint16_t* pSrcDst, int srcDstStep,
                                      ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiMul_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step,
                                  float* pDst, int dstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiMul_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiMulC_8u_C1RSfs(const uint8_t* pSrc, int srcStep, uint8_t value, uint8_t* pDst,
                                     int dstStep, ZepRoiSize roiSize, int scaleFactor);
ZEP_API ZepStatus zepiMulC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiMulC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize);

/* pDst = pSrc2 / pSrc1; in place pSrcDst = pSrcDst / pSrc; C: the image / value */
ZEP_API ZepStatus zepiDiv_32f_C1R(const float* pSrc1, int src1Step, const float* pSrc2, int src2Step,
                                  float* pDst, int dstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiDiv_32f_C1IR(const float* pSrc, int srcStep, float* pSrcDst, int srcDstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiDivC_32f_C1R(const float* pSrc, int srcStep, float value, float* pDst, int dstStep,
                                   ZepRoiSize roiSize);
ZEP_API ZepStatus zepiDivC_32f_C1IR(float value, float* pSrcDst, int srcDstStep, ZepRoiSize roiSize);

ZEP_API ZepStatus zepiSqr_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize);
ZEP_API ZepStatus zepiSqrt_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize);

ZEP_API ZepStatus zepiXorC_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t value, uint16_t* pDst,
                                   int dstStep, ZepRoiSize roiSize);

/* ---- Thresholds, comparison, bit images
 *
 * Thresholds and comparisons are for floats: convert other pixels first. */

/* Pixels below (zepLess) or above (zepGreater) the threshold become the threshold, or with Val the
 * value. Other comparisons are refused. */
ZEP_API ZepStatus zepiThreshold_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                        ZepRoiSize roiSize, float threshold, ZepCompareOp cmpOp);
ZEP_API ZepStatus zepiThreshold_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize, float threshold,
                                         ZepCompareOp cmpOp);
ZEP_API ZepStatus zepiThreshold_Val_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                                             float threshold, float value, ZepCompareOp cmpOp);
ZEP_API ZepStatus zepiThreshold_GTVal_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize roiSize,
                                               float threshold, float value);
ZEP_API ZepStatus zepiThreshold_LTValGTVal_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                                   ZepRoiSize roiSize, float thresholdLT, float valueLT,
                                                   float thresholdGT, float valueGT);

/* 255 where a pixel compares with the value as asked, 0 elsewhere. On newer processors a NaN is greater than
 * any value: find valid pixels with zepLess or zepLessOrEqual. */
ZEP_API ZepStatus zepiCompareC_32f_C1R(const float* pSrc, int srcStep, float value, uint8_t* pDst,
                                       int dstStep, ZepRoiSize roiSize, ZepCompareOp cmpOp);

/* Images of bits: 1u. The first pixel of a row is the bit `BitOffset` modulo 8 of the first byte, counted
 * from the lowest; the next pixels are the higher bits, then those of the next bytes. Bits that belong to
 * no pixel keep their values. A gray pixel above the threshold becomes a 1. */
ZEP_API ZepStatus zepiBinToGray_1u8u_C1R(const uint8_t* pSrc, int srcStep, int srcBitOffset, uint8_t* pDst,
                                         int dstStep, ZepRoiSize roiSize, uint8_t zeroValue,
                                         uint8_t oneValue);
ZEP_API ZepStatus zepiGrayToBin_32f1u_C1R(const float* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                          int dstBitOffset, ZepRoiSize roiSize, float threshold);

/* ---- Statistics and histograms */

ZEP_API ZepStatus zepiSum_8u_C1R(const uint8_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum);
ZEP_API ZepStatus zepiSum_16u_C1R(const uint16_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum);
ZEP_API ZepStatus zepiSum_16s_C1R(const int16_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum);
ZEP_API ZepStatus zepiMean_8u_C1R(const uint8_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean);
ZEP_API ZepStatus zepiMean_16u_C1R(const uint16_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean);

/* The deviation divides by the number of pixels. Either result may be null. */
ZEP_API ZepStatus zepiMean_StdDev_8u_C1R(const uint8_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean,
                                         double* pStdDev);
ZEP_API ZepStatus zepiMean_StdDev_16u_C1R(const uint16_t* pSrc, int srcStep, ZepRoiSize roiSize,
                                          double* pMean, double* pStdDev);

/* The square root of the sum of the squares. */
ZEP_API ZepStatus zepiNorm_L2_16u_C1R(const uint16_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pNorm);
ZEP_API ZepStatus zepiNorm_L2_16s_C1R(const int16_t* pSrc, int srcStep, ZepRoiSize roiSize, double* pNorm);

ZEP_API ZepStatus zepiMinMax_8u_C1R(const uint8_t* pSrc, int srcStep, ZepRoiSize roiSize, uint8_t* pMin,
                                    uint8_t* pMax);
ZEP_API ZepStatus zepiMinMax_16u_C1R(const uint16_t* pSrc, int srcStep, ZepRoiSize roiSize, uint16_t* pMin,
                                     uint16_t* pMax);

ZEP_API ZepStatus zepiSum_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, double* pSum,
                                  ZepAccuracyHint hint);
ZEP_API ZepStatus zepiMean_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean,
                                   ZepAccuracyHint hint);
ZEP_API ZepStatus zepiMean_StdDev_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, double* pMean,
                                          double* pStdDev);

/* The image must hold no NaN. */
ZEP_API ZepStatus zepiMin_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMin);
ZEP_API ZepStatus zepiMax_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMax);
ZEP_API ZepStatus zepiMinMax_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMin,
                                     float* pMax);

/* Moments: sums of pixel * x^p * y^q for p + q <= 3. zepiGetSpatialMoment_64f counts x and y from an origin
 * that lies roiOffset before the region.
 *
 *   int32_t state[100] = {33};
 *   zepiMoments64f_32f_C1R(image, step, size, (ZepiMomentState_64f*)state); */
typedef struct ZepiMomentState_64f ZepiMomentState_64f;

ZEP_API ZepStatus zepiMoments64f_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize,
                                         ZepiMomentState_64f* pState);
ZEP_API ZepStatus zepiGetSpatialMoment_64f(const ZepiMomentState_64f* pState, int xOrder, int yOrder,
                                           int channel, ZepPoint roiOffset, double* pValue);

/* Histograms. n levels bound n - 1 bins: bin i counts the pixels from level i on that are below level i + 1.
 * Pixels below the first level, or at or above the last one, are not counted. For floats the buffer size is
 * 0, and pBuffer may be null. `reserved` is not read. A specification may be copied.
 *
 *   int32_t levels = 257, specSize, bufferSize;     // 256 bins
 *   float from = 0, to = 65536;                     // the first value beyond the last bin
 *   uint32_t bins[256];
 *   zepiHistogramGetBufferSize(zepType16u, size, &levels, 1, 0, &specSize, &bufferSize);
 *   ZepiHistogramSpec* spec = malloc(specSize);
 *   uint8_t* buffer = malloc(bufferSize);
 *   zepiHistogramUniformInit(zepType16u, &from, &to, &levels, 1, spec);
 *   zepiHistogram_16u_C1R(image, step, size, bins, spec, buffer);
 *
 * zepiHistogramGetLevels copies the levels into arrays of yours, one for each channel:
 *
 *   float bounds[257], *p = bounds;
 *   zepiHistogramGetLevels(spec, &p); */
typedef struct ZepiHistogramSpec ZepiHistogramSpec;

ZEP_API ZepStatus zepiHistogramGetBufferSize(ZepDataType dataType, ZepRoiSize roiSize, const int32_t* nLevels,
                                             int numChannels, int reserved, int32_t* pSpecSize,
                                             int32_t* pBufferSize);
ZEP_API ZepStatus zepiHistogramUniformInit(ZepDataType dataType, const float* lowerLevel,
                                           const float* upperLevel, const int32_t* nLevels, int numChannels,
                                           ZepiHistogramSpec* pSpec);
ZEP_API ZepStatus zepiHistogramGetLevels(const ZepiHistogramSpec* pSpec, float** pLevels);
ZEP_API ZepStatus zepiHistogram_16u_C1R(const uint16_t* pSrc, int srcStep, ZepRoiSize roiSize,
                                        uint32_t* pHist, const ZepiHistogramSpec* pSpec, uint8_t* pBuffer);
ZEP_API ZepStatus zepiHistogram_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, uint32_t* pHist,
                                        const ZepiHistogramSpec* pSpec, uint8_t* pBuffer);

/* ---- Borders
 *
 * The image gets a frame of copies of its edge pixels. pDst is the corner of the frame; in place, pSrcDst is
 * the first pixel of the image, and the frame around it is memory of yours. */

ZEP_API ZepStatus zepiCopyReplicateBorder_16u_C1R(const uint16_t* pSrc, int srcStep, ZepRoiSize srcRoiSize,
                                                  uint16_t* pDst, int dstStep, ZepRoiSize dstRoiSize,
                                                  int topBorderHeight, int leftBorderWidth);
ZEP_API ZepStatus zepiCopyReplicateBorder_16u_C1IR(uint16_t* pSrcDst, int srcDstStep, ZepRoiSize srcRoiSize,
                                                   ZepRoiSize dstRoiSize, int topBorderHeight,
                                                   int leftBorderWidth);
ZEP_API ZepStatus zepiCopyReplicateBorder_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize srcRoiSize,
                                                  float* pDst, int dstStep, ZepRoiSize dstRoiSize,
                                                  int topBorderHeight, int leftBorderWidth);
ZEP_API ZepStatus zepiCopyReplicateBorder_32f_C1IR(float* pSrcDst, int srcDstStep, ZepRoiSize srcRoiSize,
                                                   ZepRoiSize dstRoiSize, int topBorderHeight,
                                                   int leftBorderWidth);

/* ---- Filters
 *
 * A pixel becomes something of those around it. The border argument says what stands beyond the edges of the
 * image, and at which sides the image goes on in memory: see ZepBorderType. The border value is for
 * zepConstant; where it is a pointer, it may be null otherwise.
 *
 * Buffers are yours. Ask for the size, allocate, and use the buffer for as many calls as you like, one at a
 * time. Ask again when the size of the images changes: a narrower one may need more. Where there is a
 * specification, the same function tells its size and ...Init writes it; then any number of threads may use
 * it. A copy works, too, or the filter answers zepStsContextMatchErr: then have ...Init write it there. */

/* Gaussian blur with a kernel of kernelSize x kernelSize pixels, an odd number from 3 on. sigma is above 0,
 * usually 0.15f * kernelSize + 0.35f. Bytes may be off by 1 then, and 16-bit pixels by 21; by more in kernels
 * of more than 37 x 37 pixels (by 74 with 249 x 249).
 *
 * A specification serves images of any size, with the type of pixels and the border that Init got; the buffer
 * is for images of roiSize. */
typedef struct ZepiFilterGaussianSpec ZepiFilterGaussianSpec;

ZEP_API ZepStatus zepiFilterGaussianGetBufferSize(ZepRoiSize roiSize, uint32_t kernelSize,
                                                  ZepDataType dataType, int numChannels, int32_t* pSpecSize,
                                                  int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterGaussianInit(ZepRoiSize roiSize, uint32_t kernelSize, float sigma,
                                         ZepBorderType borderType, ZepDataType dataType, int numChannels,
                                         ZepiFilterGaussianSpec* pSpec, uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterGaussianBorder_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst,
                                                  int dstStep, ZepRoiSize roiSize, uint8_t borderValue,
                                                  const ZepiFilterGaussianSpec* pSpec, uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterGaussianBorder_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst,
                                                   int dstStep, ZepRoiSize roiSize, uint16_t borderValue,
                                                   const ZepiFilterGaussianSpec* pSpec, uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterGaussianBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                                   ZepRoiSize roiSize, float borderValue,
                                                   const ZepiFilterGaussianSpec* pSpec, uint8_t* pBuffer);

/* Means, by a box filter: each pixel becomes the mean of the maskSize pixels around it, of which an even side
 * has one more behind the pixel than before it.
 *
 * Means of floats are made from one another: a NaN, an infinity or a huge pixel may spoil all below it and to
 * its right, and the last digits of a pixel depend on where the region begins. */
ZEP_API ZepStatus zepiFilterBoxBorderGetBufferSize(ZepRoiSize roiSize, ZepRoiSize maskSize,
                                                   ZepDataType dataType, int numChannels,
                                                   int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterBoxBorder_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                             ZepRoiSize roiSize, ZepRoiSize maskSize,
                                             ZepBorderType borderType, const uint8_t* pBorderValue,
                                             uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterBoxBorder_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                              ZepRoiSize roiSize, ZepRoiSize maskSize,
                                              ZepBorderType borderType, const uint16_t* pBorderValue,
                                              uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterBoxBorder_16s_C1R(const int16_t* pSrc, int srcStep, int16_t* pDst, int dstStep,
                                              ZepRoiSize roiSize, ZepRoiSize maskSize,
                                              ZepBorderType borderType, const int16_t* pBorderValue,
                                              uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterBoxBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                              ZepRoiSize roiSize, ZepRoiSize maskSize,
                                              ZepBorderType borderType, const float* pBorderValue,
                                              uint8_t* pBuffer);
/* The same without a border: all pixels of the windows are in memory. The one at `anchor` of a window is that
 * of the result. No buffer, and not in place. */
ZEP_API ZepStatus zepiFilterBox_64f_C1R(const double* pSrc, int srcStep, double* pDst, int dstStep,
                                        ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor);

/* The middle one of all pixels under a mask around each pixel; both sides of the mask are odd. borderType is
 * zepReplicate or zepConstant, with any sides added. */
ZEP_API ZepStatus zepiFilterMedianBorderGetBufferSize(ZepRoiSize roiSize, ZepRoiSize maskSize,
                                                      ZepDataType dataType, int numChannels,
                                                      int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterMedianBorder_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                                ZepRoiSize roiSize, ZepRoiSize maskSize,
                                                ZepBorderType borderType, uint8_t borderValue,
                                                uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterMedianBorder_16s_C1R(const int16_t* pSrc, int srcStep, int16_t* pDst, int dstStep,
                                                 ZepRoiSize roiSize, ZepRoiSize maskSize,
                                                 ZepBorderType borderType, int16_t borderValue,
                                                 uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterMedianBorder_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst,
                                                 int dstStep, ZepRoiSize roiSize, ZepRoiSize maskSize,
                                                 ZepBorderType borderType, uint16_t borderValue,
                                                 uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterMedianBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                                 ZepRoiSize roiSize, ZepRoiSize maskSize,
                                                 ZepBorderType borderType, float borderValue,
                                                 uint8_t* pBuffer);

/* The same where all pixels under the masks are in memory, also those beyond the edges; pDst is another
 * image. The mask lies so that its pixel `anchor` is the one of pSrc. No function here takes a buffer of the
 * first size, which is too small for zepiFilterMedianBorder_32f_C1R: see above. */
ZEP_API ZepStatus zepiFilterMedianGetBufferSize_32f(ZepRoiSize roiSize, ZepRoiSize maskSize, int numChannels,
                                                    int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterMedianGetBufferSize_64f(ZepRoiSize roiSize, ZepRoiSize maskSize, int numChannels,
                                                    int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterMedian_64f_C1R(const double* pSrc, int srcStep, double* pDst, int dstStep,
                                           ZepRoiSize roiSize, ZepRoiSize maskSize, ZepPoint anchor,
                                           uint8_t* pBuffer);

/* The middle one of a pixel and its neighbours above, below, left and right, one or two to each side. They
 * are in memory, also beyond the edges; pDst is another image. */
ZEP_API ZepStatus zepiFilterMedianCross_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                               ZepRoiSize roiSize, ZepMaskSize mask);
ZEP_API ZepStatus zepiFilterMedianCross_16s_C1R(const int16_t* pSrc, int srcStep, int16_t* pDst, int dstStep,
                                                ZepRoiSize roiSize, ZepMaskSize mask);
ZEP_API ZepStatus zepiFilterMedianCross_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst,
                                                int dstStep, ZepRoiSize roiSize, ZepMaskSize mask);

/* The middle one of 3 x 3 pixels of which the one at the centre counts `weight` times. An even weight counts
 * as the odd one below it, with a warning. All pixels are in memory, as above; pDst is another image. */
ZEP_API ZepStatus zepiFilterMedianWeightedCenter3x3_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst,
                                                           int dstStep, ZepRoiSize roiSize, int weight);

/* Bilateral filters smooth and keep edges: each pixel becomes the mean of those around it, which weigh less
 * the farther they are away and the more their values differ, as two variances (squares of sigma) say. filter
 * is zepBilateralGauss and the distance zepNormL1. A specification serves images of any size, each with a
 * buffer of the size for it. pDst must not be pSrc.
 *
 * The windows of zepiFilterBilateralBorder... are discs; a null pBorderValue means 0. */
typedef struct ZepiFilterBilateralBorderSpec ZepiFilterBilateralBorderSpec;

ZEP_API ZepStatus zepiFilterBilateralBorderGetBufferSize(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                                         int radius, ZepDataType dataType, int numChannels,
                                                         ZepNormType distMethod, int32_t* pSpecSize,
                                                         int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterBilateralBorderInit(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                                int radius, ZepDataType dataType, int numChannels,
                                                ZepNormType distMethod, float valueVariance,
                                                float distanceVariance, ZepiFilterBilateralBorderSpec* pSpec);
ZEP_API ZepStatus zepiFilterBilateralBorder_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst,
                                                   int dstStep, ZepRoiSize dstRoiSize,
                                                   ZepBorderType borderType, const uint8_t* pBorderValue,
                                                   const ZepiFilterBilateralBorderSpec* pSpec,
                                                   uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterBilateralBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                                    ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                                    const float* pBorderValue,
                                                    const ZepiFilterBilateralBorderSpec* pSpec,
                                                    uint8_t* pBuffer);

/* The windows of these are squares, with an odd side of kernelSize. */
typedef struct ZepiFilterBilateralSpec ZepiFilterBilateralSpec;

ZEP_API ZepStatus zepiFilterBilateralGetBufferSize(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                                   int kernelSize, ZepDataType dataType, int numChannels,
                                                   ZepNormType distanceNorm, int32_t* pSpecSize,
                                                   int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterBilateralInit(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                          int kernelSize, ZepDataType dataType, int numChannels,
                                          ZepNormType distanceNorm, double valueVariance,
                                          double distanceVariance, ZepiFilterBilateralSpec* pSpec);
ZEP_API ZepStatus zepiFilterBilateral_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                             ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                             const uint8_t* pBorderValue,
                                             const ZepiFilterBilateralSpec* pSpec, uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterBilateral_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                              ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                              const float* pBorderValue, const ZepiFilterBilateralSpec* pSpec,
                                              uint8_t* pBuffer);

/* The correlation with any kernel, which meets the image as it is, its middle above the pixel; the middle of
 * an even side is the element before it. Results go to the nearest number. Only at the left and right edges
 * of integer images, and in narrow ones, roundMode decides. pDst must not overlap pSrc. */
typedef struct ZepiFilterBorderSpec ZepiFilterBorderSpec;

ZEP_API ZepStatus zepiFilterBorderGetSize(ZepRoiSize kernelSize, ZepRoiSize dstRoiSize, ZepDataType dataType,
                                          ZepDataType kernelType, int numChannels, int32_t* pSpecSize,
                                          int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterBorderInit_32f(const float* pSrcKernel, ZepRoiSize kernelSize,
                                           ZepDataType dataType, int numChannels, ZepRoundMode roundMode,
                                           ZepiFilterBorderSpec* pSpec);
ZEP_API ZepStatus zepiFilterBorder_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                           ZepRoiSize roiSize, ZepBorderType borderType,
                                           const uint16_t* pBorderValue, const ZepiFilterBorderSpec* pSpec,
                                           uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                           ZepRoiSize roiSize, ZepBorderType borderType,
                                           const float* pBorderValue, const ZepiFilterBorderSpec* pSpec,
                                           uint8_t* pBuffer);

/* The convolution with any kernel: pKernel[0] meets the last pixel of a window, and the element at `anchor`
 * the pixel itself. There is no border: the pixels around the region must be in memory, as far as the kernel
 * reaches. pDst must not overlap pSrc. */
ZEP_API ZepStatus zepiFilterGetBufSize_64f_C1R(ZepRoiSize kernelSize, int roiWidth, int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilter_64f_C1R(const double* pSrc, int srcStep, double* pDst, int dstStep,
                                     ZepRoiSize dstRoiSize, const double* pKernel, ZepRoiSize kernelSize,
                                     ZepPoint anchor, uint8_t* pBuffer);

/* The Wiener filter: smooths where the pixels under the mask vary no more than by noise. *noise is the power
 * of the noise as a part of the squared range of the pixels, below 1. The range is that of the type; for
 * floats it is the largest pixel of the region minus the smallest, without those that are no number or too
 * large to be squared. Noise from 0 to 1.2e-7 means: estimate it, from the mean variance under the masks, and
 * write it there; set it to 0 again for the next image. `anchor` counts from the lower right corner of the
 * mask. There is no border: all pixels under the masks must be in memory. pDst is another image. */
ZEP_API ZepStatus zepiFilterWienerGetBufferSize(ZepRoiSize dstRoiSize, ZepRoiSize maskSize, int channels,
                                                int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterWiener_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                          ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor,
                                          float* noise, uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterWiener_16s_C1R(const int16_t* pSrc, int srcStep, int16_t* pDst, int dstStep,
                                           ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor,
                                           float* noise, uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterWiener_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                           ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor,
                                           float* noise, uint8_t* pBuffer);

/* Any taps, in a row and in a column: kernelSize has their numbers. The first tap is for the pixel at the
 * left or the top, and the middle of an even number is the one before it. kernelType is zepType32f. */
typedef struct ZepiFilterSeparableSpec ZepiFilterSeparableSpec;

ZEP_API ZepStatus zepiFilterSeparableGetBufferSize(ZepRoiSize roiSize, ZepRoiSize kernelSize,
                                                   ZepDataType dataType, ZepDataType kernelType,
                                                   int numChannels, int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterSeparableGetSpecSize(ZepRoiSize kernelSize, ZepDataType kernelType,
                                                 int numChannels, int32_t* pSpecSize);
ZEP_API ZepStatus zepiFilterSeparableInit_32f(const float* pRowKernel, const float* pColumnKernel,
                                              ZepRoiSize kernelSize, ZepDataType dataType, int numChannels,
                                              ZepiFilterSeparableSpec* pSpec);
ZEP_API ZepStatus zepiFilterSeparable_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                              ZepRoiSize roiSize, ZepBorderType borderType, float borderValue,
                                              const ZepiFilterSeparableSpec* pSpec, uint8_t* pBuffer);

/* Sobel derivatives: along x, which is left minus right, and along y, which is below minus above (for
 * zepiCanny_32f8u_C1R, see there). The first needs no memory, but pBuffer must not be null. The second works
 * in place. */
ZEP_API ZepStatus zepiFilterSobelVertBorder_8u16s_C1R(const uint8_t* pSrc, int srcStep, int16_t* pDst,
                                                      int dstStep, ZepRoiSize roiSize, ZepMaskSize maskSize,
                                                      ZepBorderType borderType, uint8_t borderValue,
                                                      uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterSobelHorizBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                                     ZepRoiSize roiSize, ZepMaskSize mask,
                                                     ZepBorderType borderType, float borderValue,
                                                     uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterSobelHorizBorderGetBufferSize(ZepRoiSize roiSize, ZepMaskSize mask,
                                                          ZepDataType srcDataType, ZepDataType dstDataType,
                                                          int numChannels, int32_t* pBufferSize);

/* The length of the gradient, which is both Sobel derivatives of a pixel. Not in place, and the border is
 * zepReplicate or zepConstant. */
ZEP_API ZepStatus zepiFilterSobelGetBufferSize(ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                               ZepDataType srcDataType, ZepDataType dstDataType,
                                               int numChannels, int32_t* pBufferSize);
ZEP_API ZepStatus zepiFilterSobel_8u16s_C1R(const uint8_t* pSrc, int srcStep, int16_t* pDst, int dstStep,
                                            ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                            ZepBorderType borderType, uint8_t borderValue, uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterSobel_16u32f_C1R(const uint16_t* pSrc, int srcStep, float* pDst, int dstStep,
                                             ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                             ZepBorderType borderType, uint16_t borderValue,
                                             uint8_t* pBuffer);
ZEP_API ZepStatus zepiFilterSobel_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                          ZepRoiSize roiSize, ZepMaskSize mask, ZepNormType normType,
                                          ZepBorderType borderType, float borderValue, uint8_t* pBuffer);

/* ---- Vision */

/* Edges, by Canny's method: 255 on them, 0 elsewhere. The sources are the derivatives along the rows and down
 * the columns; the strength of an edge is the sum of their sizes. Edges above highThresh count, and those
 * from lowThresh on that are joined to them.
 *
 * Both derivatives rise the same way, right minus left and below minus above, or slanted edges get lost. Take
 * zepiFilterSeparable_32f_C1R with the taps -1 0 1 in one direction and 1 2 1 in the other: sums that are 8
 * times the slope. zepiFilterSobelVertBorder_8u16s_C1R is left minus right. */
ZEP_API ZepStatus zepiCannyGetSize(ZepRoiSize roiSize, int32_t* pBufferSize);
ZEP_API ZepStatus zepiCanny_32f8u_C1R(const float* pSrcDx, int srcDxStep, const float* pSrcDy, int srcDyStep,
                                      uint8_t* pDstEdges, int dstEdgeStep, ZepRoiSize roiSize,
                                      float lowThresh, float highThresh, uint8_t* pBuffer);

/* The eigenvalues and eigenvectors of the gradients around each pixel: of the structure tensor, which is the
 * 2 x 2 matrix of the means of dx * dx, dx * dy and dy * dy. A pixel of pDst is six floats: both values, the
 * larger one first, then x and y of a vector of length 1 for each. All are 0 where the smaller diagonal
 * element or the determinant is below a thousandth of the larger element. kernelKind: 0 Sobel, 1 Scharr, 2
 * Sobel with x to the left; derivSize (Scharr: 3) and meanSize are 3 or 5. The edges of the image are
 * repeated.
 *
 * dx and dy are the sums of the mask divided by 63.9 (3 x 3), 255.5 (5 x 5) or 81.6 (Scharr). That suits
 * pixels from 0 to 255: multiply those from 0 to 1 by 255, or weak gradients count as none. */
ZEP_API ZepStatus zepiEigenValsVecsGetBufferSize_32f_C1R(ZepRoiSize roiSize, int derivSize, int meanSize,
                                                         int32_t* pBufferSize);
ZEP_API ZepStatus zepiEigenValsVecs_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                            ZepRoiSize roiSize, int kernelKind, int derivSize, int meanSize,
                                            uint8_t* pBuffer);

/* Straight lines through the pixels that are not 0, by the Hough transform. delta says how finely lines are
 * told apart, as { 1, 0.01745329f } for a pixel and a degree. A line needs more than `threshold` pixels. In
 * images thousands of pixels wide, a long line may count for only a part of its pixels (a third at 4000, a
 * seventh at 8000), and its rho be off by a few.
 *
 * pLine has room for maxLineCount lines and gets the strongest ones, the strongest first; pLineCount tells
 * how many. The second function finds only lines between dstRoi[0] and dstRoi[1], and brings their angles
 * into 0 .. 3.14159.
 *
 *   ZepRhoTheta lines[10], delta = {1, 0.01745329f};
 *   int32_t bufferSize, count;
 *   zepiHoughLineGetSize_8u_C1R(size, delta, 10, &bufferSize);
 *   uint8_t* buffer = malloc(bufferSize);
 *   zepiHoughLine_8u32f_C1R(edges, step, size, delta, 100, lines, 10, &count, buffer); */
ZEP_API ZepStatus zepiHoughLineGetSize_8u_C1R(ZepRoiSize roiSize, ZepRhoTheta delta, int maxLineCount,
                                              int32_t* pBufferSize);
ZEP_API ZepStatus zepiHoughLine_8u32f_C1R(const uint8_t* pSrc, int srcStep, ZepRoiSize roiSize,
                                          ZepRhoTheta delta, int threshold, ZepRhoTheta* pLine,
                                          int maxLineCount, int32_t* pLineCount, uint8_t* pBuffer);
ZEP_API ZepStatus zepiHoughLine_Region_8u32f_C1R(const uint8_t* pSrc, int srcStep, ZepRoiSize roiSize,
                                                 ZepRhoTheta* pLine, ZepRhoTheta* dstRoi, int maxLineCount,
                                                 int32_t* pLineCount, ZepRhoTheta delta, int threshold,
                                                 uint8_t* pBuffer);

/* Numbers the connected components, which are regions of pixels that are not 0: each pixel gets the label of
 * its region. Labels go from minLabel (at least 1) to maxLabel (at most 254, or 65534), then from minLabel
 * again; pNumber tells how many regions there are. The buffer needs 7 + 24 * height * ((width + 1) / 2)
 * bytes: too many for an int from 179 million pixels on. */
ZEP_API ZepStatus zepiLabelMarkers_8u_C1IR(uint8_t* pMarker, int markerStep, ZepRoiSize roiSize, int minLabel,
                                           int maxLabel, ZepNeighbours neighbours, int32_t* pNumber,
                                           uint8_t* pBuffer);
ZEP_API ZepStatus zepiLabelMarkers_16u_C1IR(uint16_t* pMarker, int markerStep, ZepRoiSize roiSize,
                                            int minLabel, int maxLabel, ZepNeighbours neighbours,
                                            int32_t* pNumber, uint8_t* pBuffer);

/* ---- Signals */

ZEP_API ZepStatus zepsAddC_32f_I(float val, float* pSrcDst, int len);
ZEP_API ZepStatus zepsAdd_32f_I(const float* pSrc, float* pSrcDst, int len);
ZEP_API ZepStatus zepsMulC_32f_I(float val, float* pSrcDst, int len);

/* relOp is zepLess, for elements below the level to become the level, or zepGreater, for those above it. */
ZEP_API ZepStatus zepsThreshold_32f_I(float* pSrcDst, int len, float level, ZepCompareOp relOp);

/* The deviation is that of a sample: the squares are divided by len - 1. Its hint has no effect. */
ZEP_API ZepStatus zepsSum_32f(const float* pSrc, int len, float* pSum, ZepAccuracyHint hint);
ZEP_API ZepStatus zepsMeanStdDev_32f(const float* pSrc, int len, float* pMean, float* pStdDev,
                                     ZepAccuracyHint hint);

/* Completes the spectrum of a real signal of len elements: from the first len / 2 + 1 numbers to all len. */
ZEP_API ZepStatus zepsConjCcs_32fc_I(ZepComplex32f* pSrcDst, int len);
ZEP_API ZepStatus zepsConjCcs_64fc_I(ZepComplex64f* pSrcDst, int len);

/* Each element to the power of val; pDst may be pSrc. The result is a warning where an element has no power:
   zepStsSingularity for a zero, zepStsDomain for a negative number (and for a zero, if val is none of -1 and
   -0.5). It is infinite or not a number then, and the others are right. The last such element decides. */
ZEP_API ZepStatus zepsPowx_32f_A24(const float* pSrc, float val, float* pDst, int len);

/* ---- Transforms
 *
 * The spectrum of N real samples is the complex numbers X(0) ... X(N / 2). Source and destination may be the
 * same.
 *
 * ...GetSize tells the bytes of a specification and of two buffers, which you allocate. ...Init writes the
 * specification; it alone needs the first buffer. Every transform needs the second one while it runs, so that
 * any number of threads may share a specification. A buffer may need 0 bytes, and be null then.
 *
 * `hint` is 0. A specification works only where it was written. Up to 33 million samples, and powers of two
 * up to 2^26, can be transformed on every processor; ...GetSize refuses what is too long. */

/* N = 2^order samples, N + 2 floats of spectrum.
 *
 *   int32_t specSize, initSize, workSize;
 *   zepsFFTGetSize_R_32f(10, zepDivideInverse, 0, &specSize, &initSize, &workSize);
 *   uint8_t *memory = malloc(specSize), *init = malloc(initSize), *work = malloc(workSize);
 *   ZepsFFTSpec_R_32f* spec;                        // somewhere in `memory`
 *   zepsFFTInit_R_32f(&spec, 10, zepDivideInverse, 0, memory, init);
 *   zepsFFTFwd_RToCCS_32f(samples, spectrum, spec, work);   // 1024 and 1026 floats */
typedef struct ZepsFFTSpec_R_32f ZepsFFTSpec_R_32f;

ZEP_API ZepStatus zepsFFTGetSize_R_32f(int order, ZepFftFlag flag, int hint, int32_t* pSpecSize,
                                       int32_t* pInitSize, int32_t* pWorkSize);
ZEP_API ZepStatus zepsFFTInit_R_32f(ZepsFFTSpec_R_32f** ppSpec, int order, ZepFftFlag flag, int hint,
                                    uint8_t* pMemSpec, uint8_t* pMemInit);
ZEP_API ZepStatus zepsFFTFwd_RToCCS_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec,
                                        uint8_t* pBuffer);
ZEP_API ZepStatus zepsFFTInv_CCSToR_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec,
                                        uint8_t* pBuffer);

/* The DFT of any number N of samples; without large prime factors it is fastest. It has no inverse here: the
 * FFT above has one. The spectrum has N + 2 numbers for an even N and N + 1 for an odd one. pSpec is the
 * memory that Init got as pMemSpec. */
typedef struct ZepsDFTSpec_R_32f ZepsDFTSpec_R_32f;
typedef struct ZepsDFTSpec_R_64f ZepsDFTSpec_R_64f;

ZEP_API ZepStatus zepsDFTGetSize_R_32f(int len, ZepFftFlag flag, int hint, int32_t* pSpecSize,
                                       int32_t* pSpecBufferSize, int32_t* pBufferSize);
ZEP_API ZepStatus zepsDFTInit_R_32f(int len, ZepFftFlag flag, int hint, uint8_t* pMemSpec, uint8_t* pMemInit);
ZEP_API ZepStatus zepsDFTFwd_RToCCS_32f(const float* pSrc, float* pDst, const ZepsDFTSpec_R_32f* pSpec,
                                        uint8_t* pBuffer);
ZEP_API ZepStatus zepsDFTGetSize_R_64f(int len, ZepFftFlag flag, int hint, int32_t* pSpecSize,
                                       int32_t* pSpecBufferSize, int32_t* pBufferSize);
ZEP_API ZepStatus zepsDFTInit_R_64f(int len, ZepFftFlag flag, int hint, uint8_t* pMemSpec, uint8_t* pMemInit);
ZEP_API ZepStatus zepsDFTFwd_RToCCS_64f(const double* pSrc, double* pDst, const ZepsDFTSpec_R_64f* pSpec,
                                        uint8_t* pBuffer);

/* ---- Convolution
 *
 * Every element of one source times every element of the other; products whose places have the same sum are
 * added up. Two signals give src1Len + src2Len - 1 results; two images as many in each direction. pDst
 * must not overlap a source.
 *
 * Ask for the size of the buffer with the same arguments. */

ZEP_API ZepStatus zepsConvolveGetBufferSize(int src1Len, int src2Len, ZepDataType dataType,
                                            ZepAlgType algType, int32_t* pBufferSize);
ZEP_API ZepStatus zepsConvolve_32f(const float* pSrc1, int src1Len, const float* pSrc2, int src2Len,
                                   float* pDst, ZepAlgType algType, uint8_t* pBuffer);
ZEP_API ZepStatus zepsConvolve_64f(const double* pSrc1, int src1Len, const double* pSrc2, int src2Len,
                                   double* pDst, ZepAlgType algType, uint8_t* pBuffer);

/* With zepOnlyInside added to algType: only the results for which one image lies inside the other. */
ZEP_API ZepStatus zepiConvGetBufferSize(ZepRoiSize src1Size, ZepRoiSize src2Size, ZepDataType dataType,
                                        int numChannels, ZepAlgType algType, int32_t* pBufferSize);
ZEP_API ZepStatus zepiConv_32f_C1R(const float* pSrc1, int src1Step, ZepRoiSize src1Size, const float* pSrc2,
                                   int src2Step, ZepRoiSize src2Size, float* pDst, int dstStep,
                                   ZepAlgType algType, uint8_t* pBuffer);

#ifdef __cplusplus
}
#endif
#endif
