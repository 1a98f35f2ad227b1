/* zep: image and signal primitives that run at the speed of the machine.
 *
 * Every operation works on memory of the caller and returns a status: 0, a warning above 0 or an
 * error below 0. An image is a pointer to its first pixel, the distance in bytes from one row to the
 * next (its step) and a size in pixels. Names end in the element types and in tags: C1 one channel,
 * R a region of an image, I in place, M under a mask, Sfs the result is scaled by 2^-scaleFactor. */
#ifndef ZEP_H
#define ZEP_H

#include "zep_types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- The library itself */

/* Chooses the variant for this processor. Runs by itself when the library is loaded; call it to learn its
 * opinion of the processor, a warning at the worst. */
ZEP_API ZepStatus zepInit(void);

/* The text of a status, such as "zepStsNoErr: No errors". Never null. */
ZEP_API const char* zepGetStatusString(ZepStatus code);

/* The release, and the variant that runs, of the image and of the signal functions. */
ZEP_API const ZepLibVersion* zepiGetLibVersion(void);
ZEP_API const ZepLibVersion* zepsGetLibVersion(void);

/* The size in bytes of the largest cache for data; 0 or -1, with a warning, where it is not known. */
ZEP_API ZepStatus zepGetMaxCacheSizeB(int32_t* pSizeByte);

/* Memory that begins at a multiple of 64 bytes, or null. zepFree and zepsFree release either. */
ZEP_API void* zepMalloc(int32_t length);
ZEP_API void zepFree(void* pointer);
ZEP_API uint8_t* zepsMalloc_8u(int32_t len);
ZEP_API uint16_t* zepsMalloc_16u(int32_t len);
ZEP_API float* zepsMalloc_32f(int32_t len);
ZEP_API ZepComplex32f* zepsMalloc_32fc(int32_t len);
ZEP_API void zepsFree(void* pointer);

/* ---- Copy and set; with M only the pixels whose mask byte is not zero */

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
 * Flips: 0 upside down, 1 left to right, 2 both, 3 about the main diagonal, 4 about the other one (3 and 4
 * not in place). The size is that of the destination when mirrored, that of the source when transposed; a
 * square image may be transposed in place. */

ZEP_API ZepStatus zepiMirror_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                    ZepRoiSize roiSize, int flip);
ZEP_API ZepStatus zepiMirror_16u_C1R(const uint16_t* pSrc, int srcStep, uint16_t* pDst, int dstStep,
                                     ZepRoiSize roiSize, int flip);
ZEP_API ZepStatus zepiMirror_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                     ZepRoiSize roiSize, int flip);

ZEP_API ZepStatus zepiMirror_8u_C1IR(uint8_t* pImage, int imageStep, ZepRoiSize roiSize, int flip);
ZEP_API ZepStatus zepiMirror_16u_C1IR(uint16_t* pImage, int imageStep, ZepRoiSize roiSize, int flip);
ZEP_API ZepStatus zepiMirror_32f_C1IR(float* pImage, int imageStep, ZepRoiSize roiSize, int flip);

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
 * C: with a constant. The first image is subtracted from the second, or divides it; a constant is subtracted
 * from the image, or divides it. Sfs: the exact result is divided by 2^scaleFactor, rounded and saturated. */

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
ZEP_API ZepStatus zepiMin_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMin);
ZEP_API ZepStatus zepiMax_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMax);
ZEP_API ZepStatus zepiMinMax_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, float* pMin,
                                     float* pMax);

/* Moments: sums of pixel * x^p * y^q for p + q <= 3. The state is memory of 400 bytes whose first 32-bit
 * number is 33 and whose others are 0. zepiGetSpatialMoment_64f counts x and y from an origin that lies
 * roiOffset before the region. */
typedef struct ZepiMomentState_64f ZepiMomentState_64f;

ZEP_API ZepStatus zepiMoments64f_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize,
                                         ZepiMomentState_64f* pState);
ZEP_API ZepStatus zepiGetSpatialMoment_64f(const ZepiMomentState_64f* pState, int xOrder, int yOrder,
                                           int channel, ZepPoint roiOffset, double* pValue);

/* Histograms. Ask for the sizes of a specification and of a work buffer, allocate both, let
 * zepiHistogramUniformInit write the specification, and count with it as often as you like. n levels bound
 * n - 1 bins: bin i counts the pixels from level i on that are below level i + 1. A specification holds
 * addresses of its own: it works only where it was written. */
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
 * The border argument says what stands beyond the edges of the image, and at which sides the image goes on in
 * memory: see ZepBorderType. */

/* Gaussian blur with a kernel of kernelSize x kernelSize pixels, an odd number from 3 on. Ask for the sizes
 * of a specification and of a work buffer, allocate both, let zepiFilterGaussianInit write the specification,
 * and blur with it as often as you like, images of that size or smaller ones. A specification serves one type
 * of pixels, has the border argument in it, and works only where it was written. Calls at the same time can
 * share it, but need a buffer each. pDst may be pSrc. borderValue is that of zepConstant. */
typedef struct ZepiFilterGaussianSpec ZepiFilterGaussianSpec;

ZEP_API ZepStatus zepiFilterGaussianGetBufferSize(ZepRoiSize roiSize, uint32_t kernelSize,
                                                  ZepDataType dataType, int numChannels, int* pSpecSize,
                                                  int* pBufferSize);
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

/* ---- Signals */

/* Each element to the power of val; pDst may be pSrc. The result is a warning where an element has no power:
   zepStsSingularity for a zero, zepStsDomain for a negative number (and for a zero, if val is none of -1 and
   -0.5). It is infinite or not a number then, and the others are right. The last such element decides. */
ZEP_API ZepStatus zepsPowx_32f_A24(const float* pSrc, float val, float* pDst, int len);

#ifdef __cplusplus
}
#endif
#endif
