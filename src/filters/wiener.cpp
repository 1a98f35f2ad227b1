// The Wiener filter: a pixel comes the closer to the mean under its mask, the less the pixels there vary.
//
// The sums under the mask go from row to row: the row that leaves the mask is subtracted, the one that enters
// is added. In floats that rounds, and errors run down the image; callers rely on the last bits, so the order
// of every addition is fixed.
#include "core/floating_point.h"
#include "filters/filter.h"
#include "primitives/convert.h"
#include "primitives/sizes.h"
#include "signal/sum.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

static constexpr float kNoNoise = 0x1p-23f;

// For each pixel of a row: the sum under its mask and the sum of the squares, then the mean and the variance
// times the area of the mask.
template <class A>
struct SumRow {
  A *sums, *squares;
  float* means() const { return reinterpret_cast<float*>(sums); }
  float* variances() const { return reinterpret_cast<float*>(squares); }
};

// T: the pixels. A: their sums, 32-bit integers as long as they are exact, else floats.
template <class T, class A>
struct WindowSums {
  Image<const T> windows;  // the first pixel of the first mask
  Size mask;
  std::ptrdiff_t width;

  static A number(const T* from) {
    T pixel;  // it may lie at any byte
    __builtin_memcpy(&pixel, from, sizeof(T));
    return pixel;
  }

  void sumFirstRow(SumRow<A> to) const {
    sumFirstRow(to.sums, [](A x) { return x; });
    sumFirstRow(to.squares, [](A x) { return x * x; });
  }

  // One pixel after the other, each but the first four from the one before.
  template <class Of>
  void sumFirstRow(A* sums, Of of) const {
    const std::ptrdiff_t direct = smallest(width, 4), fromDifferences = width & -4;
    const auto at = [&](std::ptrdiff_t y, std::ptrdiff_t x) { return of(number(windows.row(y) + x)); };
    for (std::ptrdiff_t x = 0; x < direct; ++x) {
      A sum = 0;
      for (std::ptrdiff_t y = 0; y < mask.height; ++y)
        for (std::ptrdiff_t i = 0; i < mask.width; ++i) sum += at(y, x + i);
      sums[x] = sum;
    }
    for (std::ptrdiff_t x = direct; x < width; ++x) {
      const bool isDifference = x < fromDifferences;
      A sum = isDifference ? 0 : sums[x - 1];
      for (std::ptrdiff_t y = 0; y < mask.height; ++y) sum = sum - at(y, x - 1) + at(y, x - 1 + mask.width);
      sums[x] = isDifference ? sums[x - 1] + sum : sum;
    }
  }

  // From row y to the next one.
  void moveDown(std::ptrdiff_t y, SumRow<A> from, SumRow<A> to) const {
    const T *const leaving = windows.row(y), *const entering = windows.row(y + mask.height);
    if (mask.width == 3 || mask.width == 5) {
      moveNarrowMask(leaving, entering, from.sums, to.sums, [](auto x) { return x; });
      moveNarrowMask(leaving, entering, from.squares, to.squares, [](auto x) { return x * x; });
    } else {
      moveAnyMask(leaving, entering, from, to);
    }
  }

 private:
  // By the changes of the columns, which stand where the new sums will be.
  template <class Of>
  void moveNarrowMask(const T* leaving, const T* entering, const A* from, A* to, Of of) const {
    mapRow<T>(to, width + mask.width - 1,
              [=](auto at) { return of(convert<A>(at(entering))) - of(convert<A>(at(leaving))); });
    const auto two = [to](auto at, int i) { return at(to + i) + at(to + i + 1); };
    if (mask.width == 3)
      mapRow(to, width, [=](auto at) { return two(at, 0) + (at(to + 2) + at(from)); });
    else
      mapRow(to, width, [=](auto at) { return (at(to + 4) + at(from)) + (two(at, 0) + two(at, 2)); });
  }

  // By the change of the first sum, and how much the change itself changes from one pixel to the next.
  void moveAnyMask(const T* leaving, const T* entering, SumRow<A> from, SumRow<A> to) const {
    const std::ptrdiff_t n = mask.width;
    const auto pixel = [](auto at, const T* row) { return convert<A>(at(row)); };
    mapRow<T>(to.sums, width - 1, [=](auto at) {
      return pixel(at, leaving) - pixel(at, leaving + n) + pixel(at, entering + n) - pixel(at, entering);
    });
    mapRow<T>(to.squares, width - 1, [=](auto at) {
      const auto square = [&](const T* row) { return pixel(at, row) * pixel(at, row); };
      return (square(entering + n) - square(entering)) - (square(leaving + n) - square(leaving));
    });
    A change = 0, changeOfSquares = 0;
    for (std::ptrdiff_t i = 0; i < n; ++i) {
      const A out = number(leaving + i), in = number(entering + i);
      change = change - out + in;
      changeOfSquares = changeOfSquares - out * out + in * in;
    }
    for (std::ptrdiff_t x = 0; x < width; ++x) {
      const A sum = from.sums[x] + change, squares = from.squares[x] + changeOfSquares;
      if (x < width - 1) {
        change += to.sums[x];
        changeOfSquares += to.squares[x];
      }
      to.sums[x] = sum;
      to.squares[x] = squares;
    }
  }
};

// Makes means and variances of the sums, in their place.
template <class A>
static void describe(SumRow<A> row, std::ptrdiff_t width, float perPixel, float leastVariance) {
  mapRow<A>(row.variances(), width, [=](auto at) {
    const auto sum = convert<float>(at(row.sums));
    return max(convert<float>(at(row.squares)) - sum * sum * perPixel, leastVariance);
  });
  mapRow<A>(row.means(), width, [=](auto at) { return convert<float>(at(row.sums)) * perPixel; });
}

template <class T, int N>
static Vec<T, N> pixelsOf(Vec<float, N> x) {
  if constexpr (std::is_same_v<T, float>)
    return x;
  else
    return saturate<T>(round(x));
}

// Eights of pixels are done with an estimate of the quotient, the others exactly.
template <class T>
static void filterRow(const T* src, const float* means, const float* variances, float noise, T* dst,
                      std::ptrdiff_t width) {
  const std::ptrdiff_t eights = width & -8;
  mapRow<T, float>(dst, eights, [=](auto at) {
    const auto mean = at(means), variance = at(variances);
    const auto estimate = estimatedReciprocal(variance);
    const auto reciprocal = (estimate + estimate) - variance * estimate * estimate;
    return pixelsOf<T>(mean + (variance - noise) * reciprocal * (convert<float>(at(src)) - mean));
  });
  src += eights;
  means += eights;
  variances += eights;
  if (eights < width)
    mapRow<T, float>(dst + eights, width - eights, [=](auto at) {
      const auto mean = at(means), variance = at(variances);
      return pixelsOf<T>(mean + (convert<float>(at(src)) - mean) * ((variance - noise) / variance));
    });
}

// What the calls for one image share.
template <class T>
struct Wiener {
  Image<const T> windows;
  Size size, mask;
  void* buffer;

  // Calls use(y, means, variances) for every row.
  template <class Use>
  void forRows(float leastVariance, Use use) const {
    constexpr std::ptrdiff_t kMostExact = 33025;  // bytes under the mask whose squares have a sum of 31 bits
    if constexpr (sizeof(T) == 1)
      if (mask.width * mask.height <= kMostExact) return forRowsAs<s32>(leastVariance, use);
    forRowsAs<float>(leastVariance, use);
  }

  // The mean of the variances, which are taken for noise.
  float estimateNoise() const {
    double sum = 0;
    forRows(0, [&](std::ptrdiff_t, const float*, const float* variances) {
      sum += float(float(sumFast({variances, size.width})) / double(size.width));
    });
    return float(sum / double(size.height));
  }

 private:
  template <class A, class Use>
  void forRowsAs(float leastVariance, Use use) const {
    const std::ptrdiff_t pitch = (size.width + mask.width + 6) & -4;
    A* const cells = Workspace(buffer).take<A>(4 * pitch, 16);
    const WindowSums<T, A> sums{windows, mask, size.width};
    const SumRow<A> rows[] = {{cells, cells + 2 * pitch}, {cells + pitch, cells + 3 * pitch}};
    sums.sumFirstRow(rows[0]);
    for (std::ptrdiff_t y = 0; y < size.height; ++y) {
      const SumRow<A> row = rows[y % 2];
      if (y < size.height - 1) sums.moveDown(y, row, rows[(y + 1) % 2]);
      describe(row, size.width, 1 / float(mask.width * mask.height), leastVariance);
      use(y, row.means(), row.variances());
    }
  }
};

// The square of the greatest difference that there can be between two pixels.
template <class T>
static constexpr double kSquaredRange = sizeof(T) == 1 ? 255.0 * 255.0 : 65535.0 * 65535.0;

template <class T>
static float squaredRange(Image<const T> image, Size size) {
  if constexpr (std::is_integral_v<T>) {
    return float(kSquaredRange<T>);
  } else {
    float least, greatest;
    ZEP_VARIANT::zepiMinMax_32f_C1R(image.first, int(image.step), {int(size.width), int(size.height)}, &least,
                                    &greatest);
    return (greatest - least) * (greatest - least);
  }
}

// An estimate as callers want it. `variance` is that times the area of the mask.
template <class T>
static float partOfRange(float variance, float perPixel, float squaredRange) {
  if constexpr (std::is_integral_v<T>) return float(1 / kSquaredRange<T>) * perPixel * variance;
  return squaredRange > 0 ? perPixel * variance / squaredRange : 0;  // all pixels may be alike
}

template <class T>
static ZepStatus filterWiener(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size,
                              ZepRoiSize mask, ZepPoint anchor, float* noise, uint8_t* buffer) {
  if (const ZepStatus error = checkImages(size, src, dst, noise, buffer)) return error;
  if (mask.width <= 1 || mask.height <= 1) return zepStsMaskSizeErr;
  if (anchor.x < 0 || anchor.x >= mask.width || anchor.y < 0 || anchor.y >= mask.height)
    return zepStsAnchorErr;
  if (srcStep <= 0 || dstStep <= 0) return zepStsStepErr;
  if (!(*noise >= 0 && *noise < 1)) return zepStsNoiseRangeErr;  // nor a NaN

  const NoTraps environment;  // lanes beyond the end of a row may divide by 0
  const Image<const T> image{src, srcStep};
  const Image<T> results{dst, dstStep};
  const Image<const T> windows = image.from(anchor.x + 1 - mask.width, anchor.y + 1 - mask.height);
  const Wiener<T> wiener{windows, size, mask, buffer};
  const float range = squaredRange(windows, Size{size.width + mask.width - 1, size.height + mask.height - 1});
  float variance = float(mask.height) * range * float(mask.width) * *noise;
  if (*noise < kNoNoise) {
    variance = wiener.estimateNoise();
    *noise = partOfRange<T>(variance, 1 / float(s64(mask.width) * mask.height), range);
  }
  if (variance < kNoNoise) {
    copyImage<T>(size, image, results);
    return zepStsNoErr;
  }
  wiener.forRows(variance, [&](std::ptrdiff_t y, const float* means, const float* variances) {
    filterRow(image.row(y), means, variances, variance, results.row(y), size.width);
  });
  return zepStsNoErr;
}

// ---- The exports

ZepStatus zepiFilterWienerGetBufferSize(ZepRoiSize dstRoiSize, ZepRoiSize maskSize, int channels,
                                        int32_t* pBufferSize) {
  if (const ZepStatus error = checkImages(dstRoiSize, pBufferSize)) return error;
  if (channels != 1 && channels != 3 && channels != 4) return zepStsNumChannelsErr;
  if (maskSize.width <= 1 || maskSize.height <= 1) return zepStsMaskSizeErr;
  const Bytes numbers = channels * Bytes(dstRoiSize.width) + (channels == 1 ? maskSize.width : 0) + 6;
  return reportSize(16 * (numbers / 4 * 4) + 15, pBufferSize);
}

ZepStatus zepiFilterWiener_8u_C1R(const uint8_t* pSrc, int srcStep, uint8_t* pDst, int dstStep,
                                  ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor, float* noise,
                                  uint8_t* pBuffer) {
  return filterWiener(pSrc, srcStep, pDst, dstStep, dstRoiSize, maskSize, anchor, noise, pBuffer);
}
ZepStatus zepiFilterWiener_16s_C1R(const int16_t* pSrc, int srcStep, int16_t* pDst, int dstStep,
                                   ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor, float* noise,
                                   uint8_t* pBuffer) {
  return filterWiener(pSrc, srcStep, pDst, dstStep, dstRoiSize, maskSize, anchor, noise, pBuffer);
}
ZepStatus zepiFilterWiener_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                   ZepRoiSize dstRoiSize, ZepRoiSize maskSize, ZepPoint anchor, float* noise,
                                   uint8_t* pBuffer) {
  return filterWiener(pSrc, srcStep, pDst, dstStep, dstRoiSize, maskSize, anchor, noise, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
