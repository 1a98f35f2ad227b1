// Spatial moments: sums of the pixels of a float image times powers of their column and row.
#include "simd/float_order.h"
#include "variant.h"

// What the callers keep. It may lie at any address.
struct [[gnu::packed]] ZepiMomentState_64f {
  // The kind must be kMoments before either function accepts the state; zepiMoments64f_32f_C1R
  // checks it but does not set it.
  int32_t kind, reserved1, numChannels, reserved2;
  // One row of 16 for each channel. Column^1 * row^2 is at 4 * 2 + 1 = 9. Places with p + q above
  // 3 stay 0.
  double moments[3][16];  // of column^p * row^q at 4 * q + p
};
static constexpr int32_t kMoments = 33;

namespace zep::ZEP_VARIANT {

static constexpr bool kFuses = kVariant >= 4;

// Along a row: the sums of pixel * column^p for p from 0 to 3.
struct ColumnMoments {
  using V = Vec<double, kVariant == 5 ? 8 : 2>;
  // Each lane keeps a partial sum of its own; the lanes are joined at the end of the row.
  V sums[4] = {0, 0, 0, 0};
  bool joinsCubes;  // variant 4 does, where image and step are aligned
  V column = laneNumbers<V>();

  // A pixel of 2 in column 3 adds 2, 6, 18 and 54 to the four sums. The columns then move on by a
  // whole vector.
  ZEP_INLINE void add(V x) {
    const V linear = x * column, square = linear * column;
    sums[0] += x;
    sums[1] = multiplyAdd(x, column, sums[1]);
    sums[2] = multiplyAdd(linear, column, sums[2]);
    sums[3] = multiplyAdd(square, column, sums[3]);
    column += V::kCount;
  }
  // Takes two vectors in a row. The result is that of two single adds except for rounding: where
  // kFuses holds, x and y are joined before they meet the running sum.
  ZEP_INLINE void add(V x, V y) {
    // Kept before the calls below change the sums and move the columns.
    const V joined = sums[0] + (x + y), cubesBefore = sums[3], columnOfX = column;
    add(x);
    const V columnOfY = column;
    add(y);
    if (!kFuses) return;
    sums[0] = joined;
    if (joinsCubes)
      sums[3] = cubesBefore +
                multiplyAdd(y * columnOfY * columnOfY, columnOfY, x * columnOfX * columnOfX * columnOfX);
  }
  // For the end of a row. Lanes beyond count must be 0, as they are summed too. Variant 5 ignores
  // count and moves on by a full vector, so nothing may follow in that row.
  ZEP_INLINE void addPart(V x, int count) {
    if (kVariant == 5) return add(x);
    V power = x;
    for (V& sum : sums) {
      sum += power;
      power = power * column;
    }
    column += count;
  }
};

// Weights the sums of one row by powers of y, once per row instead of per pixel. A row[0] of 5 at
// y = 2 adds 5, 10, 20 and 40 to moments 0, 4, 8 and 12.
static void addRow(const double (&row)[4], double y, double (&moments)[16]) {
  for (int p = 0; p < 4; ++p) moments[p] += row[p];
  const double y0 = row[0] * y, y1 = row[1] * y;
  moments[4] = multiplyAdd(row[0], y, moments[4]);
  moments[5] = multiplyAdd(row[1], y, moments[5]);
  moments[6] += row[2] * y;
  moments[8] = multiplyAdd(y0, y, moments[8]);
  moments[9] = multiplyAdd(y1, y, moments[9]);
  moments[12] += y0 * y * y;
}

ZepStatus zepiMoments64f_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize,
                                 ZepiMomentState_64f* pState) {
  if (!pSrc || !pState) return zepStsNullPtrErr;
  if (pState->kind != kMoments) return zepStsContextMatchErr;
  if (srcStep <= 0) return zepStsStepErr;
  if (const ZepStatus error = checkImages(roiSize)) return error;
  if (srcStep < s64(roiSize.width) * 4) return zepStsStrideErr;

  const Image<const float> image{pSrc, srcStep};
  // With a step that is a multiple of 16, what holds for the first row holds for all.
  const bool isAligned = FloatRow{pSrc, 0}.offset(16) == 0 && srcStep % 16 == 0;
  double moments[16] = {};
  for (std::ptrdiff_t y = 0; y < roiSize.height; ++y) {
    FloatRow row{image.row(y), roiSize.width};
    // Made anew for each row, so that the columns start again from 0.
    ColumnMoments columns{.joinsCubes = kVariant == 4 && isAligned};
    constexpr int N = ColumnMoments::V::kCount;
    while (row.left >= 2 * N) {
      const auto first = loadFloats<ColumnMoments::V>(row.next),
                 second = loadFloats<ColumnMoments::V>(row.next + N);
      columns.add(first, second);
      row.skip(2 * N);
    }
    // Fewer than 2 * N pixels are left: at most 15 in variant 5, at most 3 in the others.
    if (kVariant == 5) {
      takeOnce(row, columns);
      part(row, columns, row.left);
    } else {
      singles(row, columns, row.left);
    }
    const double sums[] = {sum(columns.sums[0]), sum(columns.sums[1]), sum(columns.sums[2]),
                           sum(columns.sums[3])};
    addRow(sums, double(y), moments);
  }
  // The state is written only here, after all checks and sums, so an error leaves it as it was.
  // The other two channels are cleared, and numChannels = 1 makes zepiGetSpatialMoment_64f refuse
  // them.
  __builtin_memset(pState->moments, 0, sizeof(pState->moments));
  __builtin_memcpy(pState->moments[0], moments, sizeof(moments));
  pState->numChannels = 1;
  return zepStsNoErr;
}

// The sum of pixel * (column + x)^xOrder * (row + y)^yOrder, out of the moments m.
static double momentAbout(const double* m, int xOrder, int yOrder, double x, double y) {
  // The binomials multiplied out, with the key laid out like the moments. A pixel of 1 in column 3
  // has m[0] = 1, m[1] = 3, m[2] = 9; with x = 2 case 2 gives 12 + 9 + 4 = 25, or (3 + 2)^2. The
  // default is order 3 in x, which holds only because the caller admits no sum of orders above 3.
  switch (4 * yOrder + xOrder) {
    case 0:
      return m[0];
    case 4:
      return y * m[0] + m[4];
    case 8:
      return ((y + y) * m[4] + m[8]) + y * y * m[0];
    case 12:
      return ((m[4] * y + m[8]) * 3 + y * y * m[0]) * y + m[12];
    case 1:
      return x * m[0] + m[1];
    case 5:
      return (m[0] * y + m[4]) * x + (y * m[1] + m[5]);
    case 9:
      return ((m[0] * x + m[1]) * y + (x + x) * m[4]) * y + ((x * m[8] + m[9]) + (y + y) * m[5]);
    case 2:
      return ((x + x) * m[1] + m[2]) + x * x * m[0];
    case 6:
      return (((x + x) * m[1] + m[2]) + x * x * m[0]) * y + (((x + x) * m[5] + m[6]) + x * x * m[4]);
    default:
      return ((m[1] * x + m[2]) * 3 + x * x * m[0]) * x + m[3];
  }
}

ZepStatus zepiGetSpatialMoment_64f(const ZepiMomentState_64f* pState, int xOrder, int yOrder, int channel,
                                   ZepPoint roiOffset, double* pValue) {
  if (!pState || !pValue) return zepStsNullPtrErr;
  if (pState->kind != kMoments) return zepStsContextMatchErr;
  // Added in 64 bits, as two large orders would overflow an int.
  if (xOrder < 0 || yOrder < 0 || s64(xOrder) + yOrder > 3) return zepStsSizeErr;
  // The count comes from the caller's memory, so the fixed bound of 3 protects the array as well.
  if (channel < 0 || channel >= pState->numChannels || channel >= 3) return zepStsChannelErr;
  double moments[16];
  __builtin_memcpy(moments, pState->moments[channel], sizeof(moments));
  *pValue = momentAbout(moments, xOrder, yOrder, roiOffset.x, roiOffset.y);
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
