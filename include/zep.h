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
 * Source and destination may be the same image (same pointer, same step) unless a comment says otherwise. If
 * they overlap in any other way the result is a mixture, without an error. All functions may run in several
 * threads at once; each thread needs work buffers of its own.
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

/* The size in bytes of the largest cache for data; 0 or -1, with a warning, where it is not known. Everything
 * works all the same. */
ZEP_API ZepStatus zepGetMaxCacheSizeB(int32_t* pSizeByte);

/* Memory that begins at a multiple of 64 bytes, or null, as for 2 GiB and more; any other memory will do as
 * well. zepMalloc counts bytes, the others elements. zepFree and zepsFree release either. */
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

/* ---- Conversion. What the new type cannot hold becomes the nearest number that it can. */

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
 * scaleFactor 4, then zepiConvert_16u8u_C1R, turns 12 bits into 8.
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

/* ---- Thresholds, comparison, bit images */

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

/* 255 where a pixel compares with the value as asked, 0 elsewhere. */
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
 * 0, and pBuffer may be null. `reserved` is not read. A specification holds addresses of its own: it works
 * only where it was written, as often as you like.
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

/* ---- Signals */

/* Each element to the power of val; pDst may be pSrc. The result is a warning where an element has no power:
   zepStsSingularity for a zero, zepStsDomain for a negative number (and for a zero, if val is none of -1 and
   -0.5). It is infinite or not a number then, and the others are right. The last such element decides. */
ZEP_API ZepStatus zepsPowx_32f_A24(const float* pSrc, float val, float* pDst, int len);

/* ---- Transforms
 *
 * A transform of 2^order real samples needs a specification: ask for its size and those of two buffers,
 * allocate them and let zepsFFTInit write it. The first buffer is needed for that only; the other one by
 * every transform. A specification holds no addresses of yours, and any number of threads may use it.
 *
 * The spectrum is the complex numbers X(0) ... X(N / 2), N + 2 floats. Source and destination may be the
 * same. flag divides by N: 1 forward, 2 back, 4 both by its square root, 8 neither. */
typedef struct ZepsFFTSpec_R_32f ZepsFFTSpec_R_32f;

ZEP_API ZepStatus zepsFFTGetSize_R_32f(int order, int flag, int hint, int32_t* pSpecSize, int32_t* pInitSize,
                                       int32_t* pWorkSize);
ZEP_API ZepStatus zepsFFTInit_R_32f(ZepsFFTSpec_R_32f** ppSpec, int order, int flag, int hint,
                                    uint8_t* pMemSpec, uint8_t* pMemInit);
ZEP_API ZepStatus zepsFFTFwd_RToCCS_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec,
                                        uint8_t* pBuffer);
ZEP_API ZepStatus zepsFFTInv_CCSToR_32f(const float* pSrc, float* pDst, const ZepsFFTSpec_R_32f* pSpec,
                                        uint8_t* pBuffer);

/* A DFT takes any number of samples. The same order of calls; flag 1 divides by N, 4 by its square root. The
 * spectrum is X(0) ... X(N / 2), N + 2 numbers for an even N and N + 1 for an odd one. */
typedef struct ZepsDFTSpec_R_32f ZepsDFTSpec_R_32f;
typedef struct ZepsDFTSpec_R_64f ZepsDFTSpec_R_64f;

ZEP_API ZepStatus zepsDFTGetSize_R_32f(int len, int flag, int hint, int32_t* pSpecSize,
                                       int32_t* pSpecBufferSize, int32_t* pBufferSize);
ZEP_API ZepStatus zepsDFTInit_R_32f(int len, int flag, int hint, uint8_t* pMemSpec, uint8_t* pMemInit);
ZEP_API ZepStatus zepsDFTFwd_RToCCS_32f(const float* pSrc, float* pDst, const ZepsDFTSpec_R_32f* pSpec,
                                        uint8_t* pBuffer);
ZEP_API ZepStatus zepsDFTGetSize_R_64f(int len, int flag, int hint, int32_t* pSpecSize,
                                       int32_t* pSpecBufferSize, int32_t* pBufferSize);
ZEP_API ZepStatus zepsDFTInit_R_64f(int len, int flag, int hint, uint8_t* pMemSpec, uint8_t* pMemInit);
ZEP_API ZepStatus zepsDFTFwd_RToCCS_64f(const double* pSrc, double* pDst, const ZepsDFTSpec_R_64f* pSpec,
                                        uint8_t* pBuffer);

/* ---- Convolution
 *
 * Every product of an element of one source with one of the other, summed by the places of both: as many
 * results as both have elements, less one, in each direction. The low byte of algType chooses the way: 0 the
 * fastest, 1 directly, 2 by transforms. Ask for the size of the buffer with the same arguments. */
typedef int32_t ZepAlgType;

ZEP_API ZepStatus zepsConvolveGetBufferSize(int src1Len, int src2Len, ZepDataType dataType, ZepAlgType algType,
                                            int32_t* pBufferSize);
ZEP_API ZepStatus zepsConvolve_32f(const float* pSrc1, int src1Len, const float* pSrc2, int src2Len,
                                   float* pDst, ZepAlgType algType, uint8_t* pBuffer);
/* Images. Bits 16 to 23 of algType choose the results: 0 all of them, 1 those where one image lies inside the
 * other. */
ZEP_API ZepStatus zepiConvGetBufferSize(ZepRoiSize src1Size, ZepRoiSize src2Size, ZepDataType dataType,
                                        int numChannels, ZepAlgType algType, int32_t* pBufferSize);
ZEP_API ZepStatus zepiConv_32f_C1R(const float* pSrc1, int src1Step, ZepRoiSize src1Size, const float* pSrc2,
                                   int src2Step, ZepRoiSize src2Size, float* pDst, int dstStep,
                                   ZepAlgType algType, uint8_t* pBuffer);
ZEP_API ZepStatus zepsConvolve_64f(const double* pSrc1, int src1Len, const double* pSrc2, int src2Len,
                                   double* pDst, ZepAlgType algType, uint8_t* pBuffer);

#ifdef __cplusplus
}
#endif
#endif
