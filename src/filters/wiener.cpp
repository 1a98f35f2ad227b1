// The Wiener filter: a pixel comes the closer to the mean under its mask, the less the pixels there vary.
//
// The sums under the mask go from row to row: the row that leaves the mask is subtracted, the one that enters
// is added. In floats that rounds, and errors run down the image; callers rely on the last bits, so the order
// of every addition is fixed. Pixels that mark missing data, by a number too large to be squared or by none
// at all, would never leave the sums: where there are any, each row is summed by itself.
#include "core/floating_point.h"
#include "filters/filter.h"
#include "primitives/convert.h"
#include "primitives/sizes.h"
#include "signal/sum.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

static constexpr float kNoNoise = 0x1p-23f, kGreatest = 0x1.fffffep127f;

template <class V>
ZEP_INLINE V square(V x) {
  return x * x;
}
template <int N>
ZEP_INLINE Vec<s32, N> square(Vec<s32, N> bytes) {
  return multiplyAddPairs(as<s16>(bytes), as<s16>(bytes));  // the upper halves are 0
}

// The sum of the pixels under a mask and the sum of their squares: for one mask, or for as many as V has
// lanes.
template <class V>
struct MaskSums {
  V pixels, squares;

  ZEP_INLINE friend MaskSums operator+(MaskSums a, MaskSums b) {
    return {a.pixels + b.pixels, a.squares + b.squares};
  }
  ZEP_INLINE void add(V pixel) {
    pixels = pixels + pixel;
    squares = squares + square(pixel);
  }
  ZEP_INLINE void subtract(V pixel) {
    pixels = pixels - pixel;
    squares = squares - square(pixel);
  }
};

// The same for each pixel of a row.
template <class A>
struct SumRow {
  A *pixels, *squares;

  SumRow from(std::ptrdiff_t x) const { return {pixels + x, squares + x}; }
  MaskSums<A> operator[](std::ptrdiff_t x) const { return {pixels[x], squares[x]}; }
  void set(std::ptrdiff_t x, MaskSums<A> sums) const {
    pixels[x] = sums.pixels;
    squares[x] = sums.squares;
  }
};

// As many pixels at a time as fill a register, or more if their sums need more for that.
template <class T>
static constexpr int kTogether = int(16 / sizeof(T)) < kLanes<float> ? kLanes<float> : int(16 / sizeof(T));

// What mapRow() does, for both sums at once. Inlined: to hand over in memory the few numbers that f holds
// would cost short rows more than the sums.
template <class T, class A, class F>
ZEP_INLINE void mapSumRow(SumRow<A> to, std::ptrdiff_t n, F f) {
  constexpr int N = kTogether<T>;
  const auto put = [to](auto at, auto sums) {
    at.put(to.pixels, sums.pixels);
    at.put(to.squares, sums.squares);
  };
  if (n < N) return put(Rest<N>{0, int(n)}, f(Rest<N>{0, int(n)}));
  const auto last = f(Whole<N>{n - N});
  for (std::ptrdiff_t i = 0; i < n - N; i += N) put(Whole<N>{i}, f(Whole<N>{i}));
  put(Whole<N>{n - N}, last);
}

// T: the pixels. A: their sums, 32-bit integers as long as they are exact, else floats.
template <class T, class A>
struct WindowSums {
  Image<const T> windows;  // the first pixel of the first mask
  Size mask;
  std::ptrdiff_t width;

  // The first four pixels directly, the others from the one before: up to the last multiple of four by the
  // sum of all changes, then change by change.
  void sumFirstRow(SumRow<A> to) const {
    mapSumRow<T>(to, smallest(width, kTogether<T>), [this](auto at) {  // what is beyond the four is replaced
      MaskSums<Vec<A, at.kCount>> sums{0, 0};
      for (std::ptrdiff_t y = 0; y < mask.height; ++y)
        for (std::ptrdiff_t x = 0; x < mask.width; ++x) sums.add(convert<A>(at(windows.row(y) + x)));
      return sums;
    });
    if (width <= 4) return;

    const auto slide = [this](auto sums, auto pixelAt) {
      for (std::ptrdiff_t y = 0; y < mask.height; ++y) {
        sums.subtract(pixelAt(windows.row(y)));
        sums.add(pixelAt(windows.row(y) + mask.width));
      }
      return sums;
    };
    mapSumRow<T>(to.from(4), width - 4, [slide](auto at) {
      return slide(MaskSums<Vec<A, at.kCount>>{0, 0}, [at](const T* row) { return convert<A>(at(row + 3)); });
    });
    const std::ptrdiff_t end = width & -4;
    for (std::ptrdiff_t x = 4; x < end; ++x) to.set(x, to[x - 1] + to[x]);
    for (std::ptrdiff_t x = end; x < width; ++x)
      to.set(x, slide(to[x - 1], [x](const T* row) { return A(Element{x - 1}(row)); }));
  }

  // Any row by itself: first the sums of its columns, which stand where the others will be.
  void sumRow(std::ptrdiff_t y, SumRow<A> to) const {
    mapSumRow<T>(to, width + mask.width - 1, [=, this](auto at) {
      MaskSums<Vec<A, at.kCount>> sums{0, 0};
      for (std::ptrdiff_t i = 0; i < mask.height; ++i) sums.add(convert<A>(at(windows.row(y + i))));
      return sums;
    });
    mapSumRow<A>(to, width, [=, this](auto at) {
      MaskSums<Vec<A, at.kCount>> sums{0, 0};
      for (std::ptrdiff_t i = 0; i < mask.width; ++i)
        sums = sums + MaskSums{at(to.pixels + i), at(to.squares + i)};
      return sums;
    });
  }

  // From row y to the next one.
  void moveDown(std::ptrdiff_t y, SumRow<A> from, SumRow<A> to) const {
    const T *const leaving = windows.row(y), *const entering = windows.row(y + mask.height);
    if (mask.width == 3)
      moveNarrowMask<3>(leaving, entering, from, to);
    else if (mask.width == 5)
      moveNarrowMask<5>(leaving, entering, from, to);
    else
      moveAnyMask(leaving, entering, from, to);
  }

 private:
  // By the changes of the columns, which stand where the new sums will be.
  template <int kWidth>
  void moveNarrowMask(const T* leaving, const T* entering, SumRow<A> from, SumRow<A> to) const {
    mapSumRow<T>(to, width + kWidth - 1, [=](auto at) {
      const auto out = convert<A>(at(leaving)), in = convert<A>(at(entering));
      return MaskSums{in - out, square(in) - square(out)};
    });
    mapSumRow<A>(to, width, [=](auto at) {
      const auto moved = [at](const A* sums, const A* changes) {
        const auto two = [=](int i) { return at(changes + i) + at(changes + i + 1); };
        if constexpr (kWidth == 3)
          return two(0) + (at(changes + 2) + at(sums));
        else
          return (at(changes + 4) + at(sums)) + (two(0) + two(2));
      };
      return MaskSums{moved(from.pixels, to.pixels), moved(from.squares, to.squares)};
    });
  }

  // By the change of the first sum, and how much the change itself changes from one pixel to the next.
  void moveAnyMask(const T* leaving, const T* entering, SumRow<A> from, SumRow<A> to) const {
    const std::ptrdiff_t n = mask.width;
    mapSumRow<T>(to, width - 1, [=](auto at) {
      const auto pixel = [at](const T* row) { return convert<A>(at(row)); };
      const auto out = pixel(leaving), in = pixel(entering);
      const auto nextOut = pixel(leaving + n), nextIn = pixel(entering + n);
      return MaskSums{out - nextOut + nextIn - in,
                      (square(nextIn) - square(in)) - (square(nextOut) - square(out))};
    });
    to.set(width - 1, {0, 0});  // nothing follows the last pixel
    MaskSums<A> change{0, 0};
    for (std::ptrdiff_t x = 0; x < n; ++x) {
      change.subtract(Element{x}(leaving));
      change.add(Element{x}(entering));
    }
    for (std::ptrdiff_t x = 0; x < width; ++x) {
      const MaskSums<A> sums = from[x] + change;
      change = change + to[x];
      to.set(x, sums);
    }
  }
};

template <class T, int N>
static Vec<T, N> pixelsOf(Vec<float, N> x) {
  if constexpr (std::is_same_v<T, float>)
    return x;
  else
    return saturate<T>(round(x));
}

// The variances times the area of the mask.
template <class A, class At>
ZEP_INLINE auto varianceOf(SumRow<A> row, At at, float perPixel, float least) {
  const auto sum = convert<float>(at(row.pixels));
  return max(convert<float>(at(row.squares)) - sum * sum * perPixel, least);
}

// Eights of pixels are done with an estimate of the quotient, the others exactly.
template <class T, class A>
static void filterRow(const T* src, SumRow<A> row, float perPixel, float noise, T* dst,
                      std::ptrdiff_t width) {
  const std::ptrdiff_t eights = width & -8;
  constexpr int kN = kTogether<T>;
  mapRow<kN, kN>(dst, width, [=](auto at) {
    const auto mean = convert<float>(at(row.pixels)) * perPixel;
    const auto variance = varianceOf(row, at, perPixel, noise);
    const auto estimate = estimatedReciprocal(variance);
    auto quotient = (variance - noise) * ((estimate + estimate) - variance * estimate * estimate);
    if (at.i + kN > eights)
      quotient = select(laneNumbers<decltype(quotient)>() < float(eights - at.i), quotient,
                        (variance - noise) / variance);
    return pixelsOf<T>(mean + quotient * (convert<float>(at(src)) - mean));
  });
}

// What the calls for one image share.
template <class T>
struct Wiener {
  Image<const T> windows;
  Size size, mask;
  void* buffer;
  bool hasMarks;  // pixels that mark missing data

  float perPixel() const { return 1 / float(mask.width * mask.height); }

  // Calls use(y, row) for the sums of every row, which are not needed afterwards.
  template <class Use>
  void forRows(Use use) const {
    constexpr std::ptrdiff_t kMostExact = 33025;  // bytes under the mask whose squares have a sum of 31 bits
    if constexpr (sizeof(T) == 1)
      if (mask.width * mask.height <= kMostExact) return forRowsAs<s32>(use);
    forRowsAs<float>(use);
  }

  // The mean of the variances, which are taken for noise.
  float estimateNoise() const {
    const float part = perPixel();
    double sum = 0;
    forRows([&, part](std::ptrdiff_t, auto row) {
      float* const variances = reinterpret_cast<float*>(row.squares);
      mapRow(variances, size.width, [=](auto at) {
        const auto variance = varianceOf(row, at, part, 0);
        return select(variance <= kGreatest, variance, 0);  // infinite where marks have both signs
      });
      sum += float(float(sumFast({variances, size.width})) / double(size.width));
    });
    return float(sum / double(size.height));
  }

 private:
  template <class A, class Use>
  void forRowsAs(Use use) const {
    const std::ptrdiff_t pitch = (size.width + mask.width + 6) & -4;
    A* const cells = Workspace(buffer).take<A>(4 * pitch, 16);
    const WindowSums<T, A> sums{windows, mask, size.width};
    const SumRow<A> rows[] = {{cells, cells + 2 * pitch}, {cells + pitch, cells + 3 * pitch}};
    const bool slides = !std::is_same_v<T, float> || !hasMarks;
    if (slides) sums.sumFirstRow(rows[0]);
    for (std::ptrdiff_t y = 0; y < size.height; ++y) {
      const SumRow<A> row = rows[y % 2];
      if (!slides)
        sums.sumRow(y, row);
      else if (y < size.height - 1)
        sums.moveDown(y, row, rows[(y + 1) % 2]);
      use(y, row);
    }
  }
};

// The square of the greatest difference that there can be between two pixels.
template <class T>
static constexpr double kSquaredRange = sizeof(T) == 1 ? 255.0 * 255.0 : 65535.0 * 65535.0;

struct Range {
  float squared;
  bool hasMarks;
};

// Of float pixels as usable() gives them: what is no number then does not count. Squares that may have no
// finite sum, under a mask of this area, would not leave the sums either.
template <class Usable>
static Range rangeOf(Image<const float> image, Size size, float area, Usable usable) {
  constexpr int N = kVariant < 5 ? 16 : 32;
  const float any = Element{0}(image.first);  // for what is beyond a row
  Vec<float, N> least = kGreatest, greatest = -kGreatest, sum = 0;
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    scanRow<N>(size.width, [&](auto at) {
      const auto pixels = usable(at(image.row(y), any));
      least = min(pixels, least);  // as it was where a pixel is no number
      greatest = max(pixels, greatest);
      sum += pixels;
    });
  float low = kGreatest, high = -kGreatest;
  eachLane(least, [&](float x) { return low = x < low ? x : low; });
  eachLane(greatest, [&](float x) { return high = x > high ? x : high; });
  return {square(high - low), !all(((square(least) + square(greatest)) * area + sum) * 0 == 0)};
}

template <class T>
static Range rangeOf(Image<const T> image, Size size, Size mask) {
  if constexpr (std::is_integral_v<T>) {
    return {float(kSquaredRange<T>), false};
  } else {
    const float area = float(mask.width * mask.height);
    const Range range = rangeOf(image, size, area, [](auto pixels) { return pixels; });
    if (!range.hasMarks) return range;
    const auto unlessMarked = [](auto pixels) { return pixels + square(pixels) * 0; };
    return {rangeOf(image, size, area, unlessMarked).squared, true};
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
  const Range range = rangeOf(windows, {size.width + mask.width - 1, size.height + mask.height - 1}, mask);
  const Wiener<T> wiener{windows, size, mask, buffer, range.hasMarks};
  const float perPixel = wiener.perPixel();
  // Infinite noise would leave no number at all.
  const auto limited = [](float x) { return x < kGreatest ? x : kGreatest; };
  float variance = limited(float(mask.height) * range.squared * float(mask.width) * *noise);
  if (*noise < kNoNoise) {
    variance = limited(wiener.estimateNoise());
    *noise = partOfRange<T>(variance, perPixel, range.squared);
  }
  if (variance < kNoNoise) {
    copyImage<T>(size, image, results);
    return zepStsNoErr;
  }
  wiener.forRows([&](std::ptrdiff_t y, auto row) {
    filterRow(image.row(y), row, perPixel, variance, results.row(y), size.width);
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
