// For every pixel, the eigenvalues and eigenvectors of what the gradients around it have in common: of the
// matrix of the means of dx * dx, dx * dy and dy * dy over a window, the structure tensor.
//
// Both derivatives are made first, as whole images; all else happens in one passage over their rows. The
// order in which a mean is added is fixed: it depends on the variant, and on the place of a pixel. Everything
// rounds as the caller's thread does.
#include "filters/derivatives.h"
#include "filters/filter.h"
#include "primitives/sizes.h"
#include "variant.h"
#include "vision/window_means.h"

namespace zep::ZEP_VARIANT {
namespace {

// ---- Eigenvalues and eigenvectors

// Of a pixel: both values, the larger one first, and a vector of length 1 for each.
constexpr int kRecord = 6;

// What the means are multiplied with, and what turns x in the vectors: Sobel's filter takes the pixels at the
// left less those at the right. Its opposite is turned as well, so that its vectors have x to the left.
struct Scale {
  float factor, sign;
};

template <class V>
struct Records {
  V numbers[kRecord];

  // Four pixels after four, as each 16 bytes of the vectors hold them.
  void store(float* to) const {
    const auto pairs = [this](int i, auto zip) { return as<double>(zip(numbers[i], numbers[i + 1])); };
    const auto lower = [](V a, V b) { return zipLowerOfBlocks(a, b); };
    const auto upper = [](V a, V b) { return zipUpperOfBlocks(a, b); };
    storePairs(to, pairs(0, lower), pairs(2, lower), pairs(4, lower));
    storePairs(to + 2 * kRecord, pairs(0, upper), pairs(2, upper), pairs(4, upper));
  }

 private:
  // Two pixels of every four: a, b and c hold a pair of numbers of each.
  template <class P>
  static void storePairs(float* to, P a, P b, P c) {
    storeBlocks(to, zipLowerOfBlocks(a, b));
    storeBlocks(to + 4, shuffle(c, a, [](int i) { return i + i % 2 * P::kCount; }));
    storeBlocks(to + 8, zipUpperOfBlocks(b, c));
  }
  template <class P>
  static void storeBlocks(float* to, P blocks) {
    if constexpr (P::kBytes == 16) {
      zep::ZEP_VARIANT::store(to, as<float>(blocks));
    } else {
      storeBlocks(to, lower(blocks));
      storeBlocks(to + kRecord * P::kCount, upper(blocks));
    }
  }
};

// The means are those of dx * dx, dy * dy and dx * dy.
template <class V>
ZEP_INLINE Records<V> solve(V xx, V yy, V xy, Scale scale) {
  const V a = xx * scale.factor, b = yy * scale.factor, h = xy * scale.factor;  // the matrix is a, h; h, b
  const V difference = multiplyAdd(xx, scale.factor, -b), sum = multiplyAdd(xx, scale.factor, b);
  const V root = sqrt(multiplyAdd(difference, difference, h * h * 4));
  const V values[2] = {(sum + root) * 0.5f, (sum - root) * 0.5f};

  const V small = max(a, b) * 0.001f;
  const auto isFlat = (small > min(a, b)) | (small > multiplyAdd(a, b, -(h * h)));
  const auto isStraight = small > abs(h);  // then the axes are the vectors
  const V alongX = select(a > b, 1, 0), alongY = V(1) - alongX;
  const V x = h * scale.sign;
  const auto vectorOf = [&](V value, V axisX, V axisY, V& vectorX, V& vectorY) {
    // No negated product where it is rounded by itself: for callers who round up it would be rounded down.
    const V y = kVariant >= 4 ? multiplyAdd(xx, -scale.factor, value) : value - a;
    const V length = max(sqrt(multiplyAdd(x, x, y * y)), 0x1p-23f), inverse = V(1) / length;
    vectorX = select(isFlat, 0, select(isStraight, axisX, x * inverse));
    vectorY = select(isFlat, 0, select(isStraight, axisY, y * inverse));
  };
  Records<V> result;
  auto& numbers = result.numbers;
  for (int i = 0; i < 2; ++i) numbers[i] = select(isFlat, 0, values[i]);
  vectorOf(values[0], alongX, alongY, numbers[2], numbers[3]);
  vectorOf(values[1], alongY, alongX, numbers[4], numbers[5]);
  return result;
}

// ---- Rows

// Makes the records of the columns from `first` to `end`. A row has its sums of dx * dx, then those of dy *
// dy and of dx * dy.
template <class Mean>
void solveColumns(const float* const* rows, std::ptrdiff_t width, std::ptrdiff_t first, std::ptrdiff_t end,
                  Mean mean, Scale scale, float* records) {
  scanRow<kLanes<float>>(end - first, [&](auto at) {
    const auto meanOf = [&](int product) ZEP_INLINE_LAMBDA {
      const std::ptrdiff_t offset = product * width + first;
      return mean([&](int k) ZEP_INLINE_LAMBDA { return at(rows[k] + offset); });
    };
    const auto result = solve(meanOf(0), meanOf(1), meanOf(2), scale);
    float* const to = records + kRecord * (first + at.i);
    if constexpr (requires { at.count; }) {
      float some[kRecord * at.kCount];
      result.store(some);
      __builtin_memcpy(to, some, at.count * kRecord * sizeof(float));
    } else {
      result.store(to);
    }
  });
}

template <int kTaps>
void solveImage(Image<const float> dx, Image<const float> dy, Size size, Scale scale, Image<float> records,
                Workspace work) {
  constexpr std::ptrdiff_t kReach = kTaps / 2;
  const auto [width, height] = size;
  float* const products = work.take<float>(width + 2 * kReach) + kReach;
  const Image<float> ring = work.takeImage<float>({3 * width, kTaps});
  const auto sumProducts = [=](const float* a, const float* b, float* sums) {
    mapRow(products, width, [=](auto at) { return at(a) * at(b); });
    addSides<Border::replicate>(products, width, kReach, kReach, 0.0f);
    filterRow<SumOf<kTaps>>(products, sums, width);
  };
  const float* window[kTaps] = {};
  slideRows(
      height, kTaps, ring, window, Axis{Border::replicate, 0, height},
      [&](std::ptrdiff_t y, float* sums) {
        sumProducts(dx.row(y), dx.row(y), sums);
        sumProducts(dy.row(y), dy.row(y), sums + width);
        sumProducts(dx.row(y), dy.row(y), sums + 2 * width);
      },
      [&](std::ptrdiff_t y, const float* const* rows) {
        withMeans<kTaps>(width, placeOf(y, height), [&](std::ptrdiff_t first, std::ptrdiff_t end, auto mean) {
          solveColumns(rows, width, first, end, mean, scale, records.row(y));
        });
      });
}

// ---- Derivatives

enum Kernel { kSobel, kScharr, kSobelToTheRight };

bool isThreeOrFive(int size) { return size == 3 || size == 5; }
ZepMaskSize maskOf(int size) { return size == 3 ? zepMask3x3 : zepMask5x5; }

// Rows of the derivatives are as long as whole vectors.
Bytes paddedWidth(ZepRoiSize size) { return roundUp(size.width, 16); }

Scale scaleOf(int kernelKind, int derivSize) {
  constexpr float kOf3 = 1.0f / 4080, kOf5 = 1.0f / 65280, kOfScharr = kOf3 * 0.6125f;
  if (kernelKind == kScharr) return {kOfScharr, 1};
  return {derivSize == 3 ? kOf3 : kOf5, -1};
}

}  // namespace

ZepStatus zepiEigenValsVecsGetBufferSize_32f_C1R(ZepRoiSize roiSize, int derivSize, int meanSize,
                                                 int32_t* pBufferSize) {
  if (const ZepStatus error = checkImages(roiSize, pBufferSize)) return error;
  if (!isThreeOrFive(derivSize) || !isThreeOrFive(meanSize)) return zepStsSizeErr;
  if (const ZepStatus error = zepiFilterDerivBorderGetBufferSize(roiSize, maskOf(derivSize), zepType32f,
                                                                 zepType32f, 1, pBufferSize))
    return error;
  constexpr int kOfRows[] = {128, 128, 64, 96, 96, 96}, kOfColumns[] = {0, 0, 16, 32, 32, 32};
  const Bytes width = paddedWidth(roiSize), derivatives = *pBufferSize;
  const Bytes means =
      4 * width * (2 * meanSize + 15) + (24 + kOfRows[kVariant] + kOfColumns[kVariant]) * meanSize + 432;
  return reportSize(20 * width * roiSize.height + (means > derivatives ? means : derivatives) + 224,
                    pBufferSize);
}

ZepStatus zepiEigenValsVecs_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                    ZepRoiSize roiSize, int kernelKind, int derivSize, int meanSize,
                                    uint8_t* pBuffer) {
  if (const ZepStatus error = checkImages(roiSize, pSrc, pDst, pBuffer)) return error;
  if (srcStep < s64{4} * roiSize.width || dstStep < s64{24} * roiSize.width) return zepStsStepErr;
  if (srcStep % 4 || dstStep % 4) return zepStsNotEvenStepErr;
  if (kernelKind < kSobel || kernelKind > kSobelToTheRight) return zepStsBadArgErr;
  if (!isThreeOrFive(derivSize) || (kernelKind == kScharr && derivSize != 3)) return zepStsSizeErr;
  if (!isThreeOrFive(meanSize)) return zepStsSizeErr;

  Workspace work(pBuffer);
  const Size planeSize{std::ptrdiff_t(paddedWidth(roiSize)), roiSize.height};
  work.take<float>(0, 64);
  const Image<float> dx = work.takeImage<float>(planeSize), dy = work.takeImage<float>(planeSize);
  const auto derive = [&](auto filter, Image<float> plane) {
    filter(pSrc, srcStep, plane.first, int(plane.step), roiSize, maskOf(derivSize), zepReplicate, 0,
           Workspace(work).take<uint8_t>(0));
  };
  derive(kernelKind == kSobel    ? zepiFilterSobelVertBorder_32f_C1R
         : kernelKind == kScharr ? zepiFilterScharrVertBorder_32f_C1R
                                 : zepiFilterSobelNegVertBorder_32f_C1R,
         dx);
  derive(kernelKind == kScharr ? zepiFilterScharrHorizBorder_32f_C1R
                               : ZEP_VARIANT::zepiFilterSobelHorizBorder_32f_C1R,
         dy);
  const auto solve = meanSize == 3 ? solveImage<3> : solveImage<5>;
  solve(dx, dy, roiSize, scaleOf(kernelKind, derivSize), {pDst, dstStep}, work);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
