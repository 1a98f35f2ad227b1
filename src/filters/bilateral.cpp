// Bilateral filters: smoothing that keeps edges. Each pixel becomes the mean of those around it, which weigh
// more the nearer they are, in place and in value. There are two families: in one a window is a disc, in the
// other a square.
//
// The weights of places are in the specification. Those of values are looked up for bytes, as there are only
// 256 differences, and calculated for floats.
#include "filters/bilateral.h"
#include "core/floating_point.h"
#include "image/transpose.h"
#include "primitives/sizes.h"
#include "simd/byte_table.h"
#include "variant.h"
#include "vecmath/exponential.h"

namespace zep::ZEP_VARIANT {
namespace {

// ---- Pixels and their weights

// What a pixel weighs for its difference from the one in the middle of the window. Lanes are pixels to be
// compared, numbers are pixels to be added.
class ByteWeight {
 public:
  static constexpr int kAtOnce = ByteTable::kAtOnce;
  using Lanes = ByteTable::Lanes;
  explicit ByteWeight(const float* ofDifference) : ofDifference(ofDifference) {}

  ZEP_INLINE static Lanes lanes(Vec<u8, kAtOnce> pixels) { return ByteTable::lanes(pixels); }
  ZEP_INLINE static auto numbers(Lanes pixels) { return ByteTable::numbers(pixels); }
  // The last argument tells whether the pixels come in whole groups. It makes no difference to a
  // table lookup, but FloatWeightOfSquare chooses its exponential by it.
  ZEP_INLINE auto operator()(Lanes pixels, Lanes middle, auto) const { return ofDifference(pixels, middle); }

 private:
  ByteTable ofDifference;
};

// Floats are compared and added in the same form, so both conversions return their argument. The
// two float weight classes inherit this and add only the call operator.
struct FloatPixels {
  static constexpr int kAtOnce = kLanes<float>;
  using Lanes = Vec<float>;
  ZEP_INLINE static Lanes lanes(Lanes pixels) { return pixels; }
  ZEP_INLINE static Lanes numbers(Lanes pixels) { return pixels; }
};

// A negative variance, which nobody should want, makes weights that grow with the difference, without limit.
[[gnu::noinline]] Vec<float> growingExponential(Vec<float> x) { return exponential(x); }

// e^x, where x is above 0 only if kGrows.
template <bool kGrows>
ZEP_INLINE Vec<float> exponentialOf(Vec<float> x) {
  return kGrows ? growingExponential(x) : ReducedExponent(x).power();
}

// e^exponent where that is above `least`, else 0.
ZEP_INLINE Vec<float> weightAbove(float least, Vec<float> exponent, auto exponentialOf) {
  // Lanes at or below the limit are given the exponent 0 before the call, so the exponential never
  // sees a value far out of range, and their result is replaced by 0 afterwards. With a limit of
  // -35, an exponent of -50 weighs 0 and one of -2 weighs about 0.135.
  const auto counts = exponent > least;
  return select(counts, exponentialOf(select(counts, exponent, 0)), 0);
}

// How the pixels of a row are made. Some filters add them in another order where they come in whole groups.
// In a turned image, rows are columns: see makeNarrowPiece().
enum class Way { grouped, single, turned };

// A window in each lane.
template <Way kUsed, class T, class At, class Weight>
class Windows {
 public:
  static constexpr bool kGrouped = kUsed == Way::grouped;

  // The middle of the first window of the row is the first pixel of src.
  ZEP_INLINE Windows(At at, Image<const T> src, const Weight& weight)
      : at(at), src(src), weight(weight), middleLanes(Weight::lanes(at(src.first))) {}

  ZEP_INLINE auto middle() const { return Weight::numbers(middleLanes); }
  ZEP_INLINE auto operator()(std::ptrdiff_t x, std::ptrdiff_t y) const {
    // In a turned image x picks the row and y the place within it. The swap happens here, so
    // meanOf can go on asking for neighbours by the x and y of the unturned image.
    const auto lanes = Weight::lanes(at(kUsed == Way::turned ? src.row(x) + y : src.row(y) + x));
    return WeightedPixel{Weight::numbers(lanes), weight(lanes, middleLanes, std::bool_constant<kGrouped>())};
  }

 private:
  const At at;
  const Image<const T> src;
  // Held by reference, so the weight object has to outlive the windows. In makePixels() they last
  // only for one call of make.
  const Weight& weight;
  // Loaded once, as every neighbour in the window is compared with it.
  const typename Weight::Lanes middleLanes;
};

// The unnamed last argument picks the overload by pixel type: makePixels() passes T().
template <Form kForm, int N>
ZEP_INLINE Vec<u8, N> toPixels(Vec<float, N> mean, u8) {
  // Adding a half and truncating takes 2.4 to 2 and 2.5 to 3. Only the wide form leaves the
  // rounding to round().
  return ByteTable::bytes(kForm == Form::wide ? round(mean) : truncate(mean + 0.5f));
}
template <Form>
ZEP_INLINE Vec<float> toPixels(Vec<float> mean, float) {
  return mean;
}

// ---- Pieces

// Makes the pixels from x to end - 1 of a row, and maybe some of those before x. meanOf(windows) is the mean
// of each. Not inlined, so that it has all registers for itself.
template <Form kForm, Way kUsed, class T, class Weight, class Mean>
[[gnu::flatten, gnu::noinline]] void makePixels(Image<const T> src, T* dst, std::ptrdiff_t x,
                                                std::ptrdiff_t end, const Weight& weight, Mean meanOf) {
  constexpr int kN = Weight::kAtOnce;
  const auto make = [=, &weight](auto at) {
    return toPixels<kForm>(meanOf(Windows<kUsed, T, decltype(at), Weight>(at, src, weight)), T());
  };
  // The test is on end, not on end - x: if the row up to end holds at least one vector, the loop
  // below can step back instead of loading and storing a part.
  if (end < kN) {
    if (x < end) store(dst + x, make(Rest<kN>{x, int(end - x)}), int(end - x));
    return;
  }
  for (; x < end; x += kN) {
    // The last vector is moved back to end exactly at `end`, so no pixel past it is written. With
    // 8 lanes, x = 16 and end = 20, it starts at 12 and makes pixels 12 to 15 a second time.
    const std::ptrdiff_t from = smallest(x, end - kN);
    store(dst + from, make(Whole<kN>{from}));
  }
}

inline constexpr int kNarrow = 8;  // no group is smaller

// A vector for each of many short rows would be mostly empty. Turned, they are a few long ones.
template <Form kForm, class T, class Weight, class Mean>
void makeNarrowPiece(const Piece<T, T>& piece, int radius, const Weight& weight, Mean meanOf) {
  constexpr int kRows = 64;
  // The sizes rest on width and radius both being below kNarrow, which makePiece() checks. The
  // turned source then has at most 7 + 2 * 7 = 21 rows of 64 + 14 = 78 pixels, and there is room
  // for 24 rows of 80.
  T windows[3 * kNarrow * (kRows + 2 * kNarrow)], results[kNarrow * kRows];
  const auto [width, height] = piece.size;
  for (std::ptrdiff_t y = 0; y < height; y += kRows) {
    const std::ptrdiff_t rows = smallest(kRows, height - y), length = rows + 2 * radius;
    const Image<T> src{windows, length * std::ptrdiff_t(sizeof(T))};
    const Image<T> dst{results, rows * std::ptrdiff_t(sizeof(T))};
    // The piece is turned with its border of radius pixels on each side, as the windows reach into
    // it.
    transposeImage({width + 2 * radius, length}, bitsOf(piece.src.from(0, y)), bitsOf(src));
    for (std::ptrdiff_t x = 0; x < width; ++x)
      makePixels<kForm, Way::turned, T>(src.from(radius, x + radius), dst.row(x), 0, rows, weight, meanOf);
    // Turns the results back. The size is that of the image being read, with `rows` pixels in each
    // of its `width` rows.
    transposeImage({rows, width}, bitsOf(Image<const T>(dst)), bitsOf(piece.dst.from(0, y)));
  }
}

template <Form kForm, class T, class Weight, class Mean>
void makePiece(const Piece<T, T>& piece, int radius, int group, const Weight& weight, Mean meanOf) {
  const auto [width, height] = piece.size;
  // Groups of 8 or 16 do not fit into a row this narrow, so turning it takes no pixel out of such
  // a group. The limits on width and radius also keep the fixed arrays of makeNarrowPiece() large
  // enough.
  if (width < kNarrow && radius < kNarrow && height > width)
    return makeNarrowPiece<kForm>(piece, radius, weight, meanOf);

  constexpr int kLongRow = 2400, kAlignment = 16;  // the groups of a long row begin at such an address
  const bool startsAligned = kVariant >= 5 && sizeof(T) == 1 && group > 1 && width >= kLongRow;
  for (std::ptrdiff_t y = 0; y < height; ++y) {
    // piece.src begins at the corner of the border, radius pixels to the left of and above the
    // first pixel to be made.
    const Image<const T> src = piece.src.from(radius, y + radius);
    T* const dst = piece.dst.row(y);
    // The unsigned negation gives the distance to the next multiple of 16: an address that leaves
    // 5 gives 11. Bytes and pixels are the same here, since startsAligned requires one-byte
    // pixels.
    const std::ptrdiff_t first = startsAligned ? -reinterpret_cast<std::uintptr_t>(dst) % kAlignment : 0;
    // Whole groups run from first to end. With width 2405, first 11 and groups of 16, 2394 pixels
    // hold 149 groups, so end is 2395 and the last 10 pixels are single.
    const std::ptrdiff_t end = width - (width - first) % group;
    // The grouped pass has to come last. Both single passes may also write pixels between first
    // and end, and those must finish with the grouped result.
    if (first > 0) makePixels<kForm, Way::single>(src, dst, 0, Weight::kAtOnce, weight, meanOf);
    makePixels<kForm, Way::single>(src, dst, end, width, weight, meanOf);
    makePixels<kForm, Way::grouped>(src, dst, first, end, weight, meanOf);
  }
}

// ---- Discs

template <bool kGrows>
class FloatWeightOfDisc : public FloatPixels {
 public:
  explicit FloatWeightOfDisc(float factor) : factor(factor) {}
  ZEP_INLINE Lanes operator()(Lanes pixels, Lanes middle, auto) const {
    const Lanes difference = pixels - middle;
    return weightAbove(kLeastExponentOfDisc, difference * difference * factor,
                       [](Lanes exponent) { return exponentialOf<kGrows>(exponent); });
  }

 private:
  const float factor;
};

template <Form kForm, class T>
void filterDisc(const Piece<T, T>& piece, const DiscSpec& spec) {
  constexpr bool kBytes = sizeof(T) == 1;
  const float* const values = spec.weights();
  // The values take 256 floats for bytes, or one factor for floats, and the places follow. This
  // matches the layout of weighDisc() only for one channel, which filterDiscs() checks beforehand.
  const float* const places = values + (kBytes ? 256 : 1);
  constexpr int kGroup = !kBytes || kVariant < 4 ? 1 : kVariant == 4 ? 8 : 16;
  constexpr int kGroupOf5 = kBytes && kVariant == 2 && kForm == Form::wide ? 16 : kGroup;
  // With a group of 1 no pixel is left over, so makePiece() sends whole rows through Way::grouped.
  // That holds for every radius above 2.
  const int group = spec.radius == 1 ? kGroupOf5 : spec.radius == 2 ? kGroup : 1;
  const auto filterWith = [&](const auto& weight) {
    withMeanOfDisc<kForm, kBytes>(spec.radius, places, [&](auto meanOf) {
      makePiece<kForm>(piece, spec.radius, group, weight, meanOf);
    });
  };
  // For floats the block holds the factor itself. It is above 0 only for a negative variance,
  // whose exponents are above 0 too and need the growing exponential.
  if constexpr (kBytes)
    filterWith(ByteWeight(values));
  else if (*values > 0)
    filterWith(FloatWeightOfDisc<true>(*values));
  else
    filterWith(FloatWeightOfDisc<false>(*values));
}

// The order of the tests decides which status is reported when several arguments are wrong.
ZepStatus checkDisc(ZepFilterBilateralType filter, ZepRoiSize size, int radius, ZepDataType type,
                    int channels, int norm) {
  if (size.width <= 0 || size.height <= 0) return zepStsSizeErr;
  if (radius <= 0) return zepStsMaskSizeErr;
  if (filter != zepBilateralGauss || norm != zepNormL1) return zepStsNotSupportedModeErr;
  if (type != zepType8u && type != zepType32f) return zepStsDataTypeErr;
  return channels == 1 || channels == 3 ? zepStsNoErr : zepStsNumChannelsErr;
}

// Three channels give bytes a table of 768 weights, for differences up to 767. Floats store only
// the factor that the exponent is calculated with.
int valueWeightsOf(ZepDataType type, int channels) { return type == zepType8u ? 256 * channels : 1; }

Bytes discSpecSize(int radius, ZepDataType type, int channels) {
  constexpr int kTooLarge = 1 << 14;  // fits no size, and would take long to count
  if (radius >= kTooLarge) return Bytes{1} << 32;
  // Radius 1 and 2 store one weight for each squared distance from the middle: 1, or 4, 2 and 1.
  // Larger discs store one for every place, so their rows are counted.
  std::ptrdiff_t places = radius == 1 ? 1 : 3;
  if (radius > 2)
    places = 0, eachRow<Shape::disc>(radius, [&](auto, auto reach) { places += 2 * reach + 1; });
  // The last 8 bytes allow for the shift of 1 to 8 bytes with which
  // zepiFilterBilateralBorderInit() aligns the specification.
  return 4 * (Bytes{valueWeightsOf(type, channels)} + places) + sizeof(DiscSpec) + 8;
}

Bytes discBufferSize(ZepRoiSize size, int radius, ZepDataType type, int channels) {
  const Bytes pixel = channels * (type == zepType8u ? 1 : 4), r = radius;
  const Bytes width = size.width, height = size.height;
  const Bytes more = kVariant >= 2 && type == zepType32f && radius <= 2 ? (8 * width + 70) & -64 : 0;
  // An image no wider or higher than two borders gets room for a complete bordered copy. Otherwise
  // strips are enough: 100 by 100 bytes at radius 2 need 4 * 224 for the sides and 640 for a strip
  // three radii thick, 1536 in all.
  if (width <= 2 * r || height <= 2 * r)
    return roundUp(pixel * (width + 2 * r) * (height + 2 * r), 32) + more;
  const Bytes longest = width > height ? width : height;
  return 2 * roundUp(pixel * r * width, 32) + 2 * roundUp(pixel * r * height, 32) +
         roundUp(pixel * 3 * r * (longest + 2 * r), 32) + more;
}

// From the first one on that is hardly more than nothing, all are 0.
void weighDifferences(float* weights, int count, float factor, float nearWeight) {
  constexpr float kLeast = 1e-10f;
  int i = 0;
  for (; i < count; ++i) {
    const float weight = discWeight(float(i * i) * factor);
    // The search can stop here because weights fall as the difference grows, unless the variance
    // is negative. The plain weight is tested too, so a nearWeight above 1 does not prolong the
    // table.
    if (weight < kLeast || weight * nearWeight < kLeast) break;
    weights[i] = weight * nearWeight;
  }
  for (; i < count; ++i) weights[i] = 0;
}

void weighDisc(DiscSpec& spec) {
  // The exponent is the squared difference times this. A variance of 50 gives -0.01, so a
  // difference of 10 has the exponent -1.
  const float valueFactor = -1 / (spec.valueVariance + spec.valueVariance);
  const float placeFactor = -1 / (spec.placeVariance + spec.placeVariance);
  const float nearWeight = discWeight(placeFactor);
  float* const values = spec.weights();
  float* places = values + valueWeightsOf(spec.type, spec.channels);
  // At radius 1 all neighbours are equally far away, so for bytes their common place weight is
  // multiplied into the table, and one lookup yields the product.
  if (spec.type == zepType8u)
    weighDifferences(values, int(places - values), valueFactor, spec.radius == 1 ? nearWeight : 1);
  else
    *values = valueFactor;

  if (spec.radius == 2) {
    *places++ = discWeight(4 * placeFactor);
    *places++ = discWeight(2 * placeFactor);
  }
  if (spec.radius <= 2)
    *places = nearWeight;
  else
    eachPlace<Shape::disc>(spec.radius, [&](std::ptrdiff_t x, std::ptrdiff_t y) {
      *places++ = discWeight(float(x * x + y * y) * placeFactor);
    });
}

template <class T>
ZepStatus filterDiscs(const T* pSrc, int srcStep, T* pDst, int dstStep, ZepRoiSize size, int borderType,
                      const T* pBorderValue, const void* pSpec, void* pBuffer) {
  // pSpec has to be tested before its first byte is read below.
  if (!pSpec || !pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(size, pSrc, pDst)) return error;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  const u8* const block = static_cast<const u8*>(pSpec);
  // This byte is the distance to the specification, which Init sets to between 1 and 8. It is
  // checked before it is used as an offset.
  if (block[0] < 1 || block[0] > 8) return zepStsContextMatchErr;
  const DiscSpec& spec = *reinterpret_cast<const DiscSpec*>(block + block[0]);
  // checkDisc() lets three channels through, so a valid specification can still be one that these
  // single-channel functions have to refuse.
  if (spec.magic != DiscSpec::kMagic || spec.filter != zepBilateralGauss || spec.norm != zepNormL1 ||
      spec.channels != 1 || spec.type != (sizeof(T) == 1 ? zepType8u : zepType32f))
    return zepStsContextMatchErr;

  const DefaultFloatingPoint environment;
  const int r = spec.radius;
  // A null pBorderValue means 0 here, whatever the border type. filterSquares() refuses it for a
  // constant border.
  const BorderedImage<T> src({pSrc, srcStep}, size, borderType, {r, r, r, r},
                             pBorderValue ? *pBorderValue : T());
  filterDiscPieces(src, Image<T>{pDst, dstStep}, pBuffer, [&]<Form kForm>(const Piece<T, T>& piece) {
    // Floats are not rounded to pixels, so they use the wide form whichever one the piece comes
    // with.
    filterDisc<sizeof(T) == 1 ? kForm : Form::wide>(piece, spec);
  });
  return zepStsNoErr;
}

// ---- Squares

inline constexpr float kLeastExponentOfSquare = -35;

template <bool kGrows>
class FloatWeightOfSquare : public FloatPixels {
 public:
  // Variants below 2 divide by `twice`, the others multiply by `factor`.
  explicit FloatWeightOfSquare(double variance)
      : factor(float(-0.5 / variance)), twice(float(variance) + float(variance)) {}
  template <bool kGrouped>
  ZEP_INLINE Lanes operator()(Lanes pixels, Lanes middle, std::bool_constant<kGrouped>) const {
    const Lanes difference = pixels - middle, square = difference * difference;
    if constexpr (kVariant < 2) {
      const Lanes exponent = max(Lanes(-128), square / twice);  // below 0 only for a negative variance
      // The exponent has the opposite sign here, so the limit is +35: with a variance of 1, a
      // squared difference of 80 gives 40 and weighs 0.
      return select(exponent > -kLeastExponentOfSquare, 0, narrow(exponentialBy256ths(widen(-exponent))));
    } else {
      return weightAbove(kLeastExponentOfSquare, square * factor, [](auto exponent) {
        // This is where the way of a pixel matters: in a whole group its weight comes from
        // exponentialByTable(), on its own from exponentialOf().
        if constexpr (kVariant >= 5 && kGrouped)
          return exponentialByTable(exponent);
        else
          return exponentialOf<kGrows>(exponent);
      });
    }
  }

 private:
  const float factor, twice;
};

// What bytes weigh for their difference.
void weighDifferences(float* weights, double variance) {
  if constexpr (kVariant >= 4) {
    for (int i = 0; i < 256; ++i) {
      // Calculated in double and only then narrowed. A variance of 100 and a difference of 10 give
      // 0.5, hence a weight of about 0.61.
      const float exponent = float(i * i / (variance + variance));
      weights[i] = exponent > 35 ? 0 : zepsScalarExpSingle_32f(-exponent);
    }
  } else {
    using V = Vec<float>;
    // The float weights fill the table, with i as the pixel and 0 as the middle. The growing form
    // is used because the variance may have either sign.
    const FloatWeightOfSquare<true> weight(variance);
    for (int i = 0; i < 256; i += V::kCount)
      store(weights + i, weight(laneNumbers<V>() + float(i), 0, std::false_type()));
  }
}

// At the first multiple of 64 bytes in the caller's block; the weights of places follow.
struct alignas(64) SquareSpec {
  ZepDataType type;
  int channels, side;
  double valueVariance, placeVariance;

  static SquareSpec& in(void* block) {
    // Rounds up to a multiple of 64 and leaves an aligned address alone. Init and the filter each
    // work this out from the pointer, so a block copied to an address with another remainder by 64
    // would not be found again.
    return *reinterpret_cast<SquareSpec*>((reinterpret_cast<std::uintptr_t>(block) + 63) & -64);
  }
  template <class T>
  T* weights() {
    // The alignment makes the size of the structure a multiple of 64, so the weights begin at such
    // an address as well.
    return reinterpret_cast<T*>(this + 1);
  }
};

// Wider than what filterSquares() takes: 64f and three channels can be sized and initialised, but
// the filters here answer them with zepStsContextMatchErr.
ZepStatus checkPixels(ZepDataType type, int channels, int norm) {
  if (type != zepType8u && type != zepType32f && type != zepType64f) return zepStsDataTypeErr;
  if (channels != 1 && channels != 3) return zepStsNumChannelsErr;
  return norm == zepNormL1 || (norm == zepNormL2 && channels == 3) ? zepStsNoErr : zepStsNotSupportedModeErr;
}

Bytes squareSpecSize(int side, ZepDataType type, int norm) {
  const Bytes more = kVariant < 4 || type != zepType8u ? 0 : norm == zepNormL2 ? 786432 : 3072;
  // The 191 bytes cover up to 63 lost to alignment in SquareSpec::in() and the 64 of the structure
  // itself. A side of 5 for floats takes 100 bytes of weights, rounded to 128, so 319 in all.
  return roundUp(Bytes{side} * side * (type == zepType64f ? 8 : 4), 64) + more + 191;
}

Bytes squareBufferSize(ZepRoiSize size, int side, ZepDataType type, int channels) {
  const Bytes pixel = channels * (type == zepType8u ? 1 : type == zepType32f ? 4 : 8);
  // Widened before the addition, so that a width near the largest int does not overflow.
  const Bytes width = Bytes{size.width} + side - 1, height = Bytes{size.height} + side - 1;
  const bool isLarge = side < size.width && side < size.height;
  // If the window is smaller than the image both ways, a strip of three half windows along the
  // longer side is enough. 100 by 80 bytes with side 5 give 104 * 2 * 3 = 624 and, after rounding,
  // 767.
  const Bytes pixels = isLarge ? (width > height ? width : height) * (side / 2) * 3 : width * height;
  return (roundUp(pixels * pixel, 32) + 95) | 63;
}

template <class T>
void weighSquare(SquareSpec& spec, T (*exponentialOf)(T)) {
  T* weight = spec.weights<T>();
  // The squared distance is divided in double and then converted to T. With a place variance of 2,
  // the place (1, 1) has the exponent -2 / 4 = -0.5.
  eachPlace<Shape::square>(spec.side / 2, [&](std::ptrdiff_t x, std::ptrdiff_t y) {
    *weight++ = exponentialOf(T(-double(x * x + y * y) / (spec.placeVariance + spec.placeVariance)));
  });
}

template <class T>
ZepStatus filterSquares(const T* pSrc, int srcStep, T* pDst, int dstStep, ZepRoiSize size, int borderType,
                        const T* pBorderValue, const void* pSpec, void* pBuffer) {
  constexpr bool kBytes = sizeof(T) == 1;
  // Only the low four bits name the kind of border, so a constant one needs its value even when
  // other bits are set.
  if (!pSpec || !pBuffer || ((borderType & 15) == zepConstant && !pBorderValue)) return zepStsNullPtrErr;
  if (const ZepStatus error = checkImages(size, pSrc, pDst)) return error;
  if (srcStep <= 0 || dstStep < std::ptrdiff_t(sizeof(T)) * size.width) return zepStsStepErr;
  if (!isBorderType<Border::replicate, Border::mirror, Border::constant>(borderType)) return zepStsBorderErr;
  // The cast is there because in() takes a pointer to non-const; the specification is only read
  // here.
  SquareSpec& spec = SquareSpec::in(const_cast<void*>(pSpec));
  if (spec.type != (kBytes ? zepType8u : zepType32f) || spec.channels != 1) return zepStsContextMatchErr;

  const DefaultFloatingPoint environment;
  const int r = spec.side / 2;
  const float* const places = spec.weights<float>();
  const BorderedImage<T> src({pSrc, srcStep}, size, borderType, {r, r, r, r},
                             pBorderValue ? *pBorderValue : T());
  const auto filterWith = [&](const auto& weight, int group) {
    filterPieces(src, Image<T>{pDst, dstStep}, usualCut(src), Workspace(pBuffer),
                 [&](const Piece<T, T>& piece) {
                   makePiece<Form::wide>(piece, r, group, weight, [=](const auto& window) {
                     return meanOfAll<Shape::square>(window, r, places);
                   });
                 });
  };
  if constexpr (kBytes) {
    float weights[256];
    // Init stores only the weights of places, so each call makes this table anew, on its own
    // stack.
    weighDifferences(weights, spec.valueVariance);
    filterWith(ByteWeight(weights), 1);
  } else {
    constexpr int kGroup = kVariant >= 5 ? 16 : 1;
    // The division tells the zeros apart: -1 / -0.0 is plus infinity and takes the growing form,
    // which variance < 0 would miss.
    if (-1 / spec.valueVariance > 0)  // -0 too
      filterWith(FloatWeightOfSquare<true>(spec.valueVariance), kGroup);
    else
      filterWith(FloatWeightOfSquare<false>(spec.valueVariance), kGroup);
  }
  return zepStsNoErr;
}

}  // namespace

ZepStatus zepiFilterBilateralBorderGetBufferSize(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                                 int radius, ZepDataType dataType, int numChannels,
                                                 int distMethod, int32_t* pSpecSize, int32_t* pBufferSize) {
  if (!pSpecSize || !pBufferSize) return zepStsNullPtrErr;
  if (const ZepStatus error = checkDisc(filter, dstRoiSize, radius, dataType, numChannels, distMethod))
    return error;
  *pBufferSize = 0;
  // The buffer size is already 0 at this point, so it is defined even if the size of the
  // specification is refused.
  if (const ZepStatus error = reportSize(discSpecSize(radius, dataType, numChannels), pSpecSize))
    return error;
  return reportSize(discBufferSize(dstRoiSize, radius, dataType, numChannels), pBufferSize);
}

ZepStatus zepiFilterBilateralBorderInit(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize, int radius,
                                        ZepDataType dataType, int numChannels, int distMethod,
                                        float valueVariance, float distanceVariance,
                                        ZepiFilterBilateralBorderSpec* pSpec) {
  if (!pSpec) return zepStsNullPtrErr;
  if (const ZepStatus error = checkDisc(filter, dstRoiSize, radius, dataType, numChannels, distMethod))
    return error;
  if (discSpecSize(radius, dataType, numChannels) > INT32_MAX) return zepStsExceededSizeErr;
  u8* const block = reinterpret_cast<u8*>(pSpec);
  // The result is 1 to 8 and never 0, which leaves room for this byte in front of the
  // specification. An address that leaves 3 gets 5, a multiple of 8 gets 8.
  block[0] = u8(8 - reinterpret_cast<std::uintptr_t>(block) % 8);
  DiscSpec& spec = *reinterpret_cast<DiscSpec*>(block + block[0]);
  spec = {DiscSpec::kMagic, filter, distMethod,    dataType,
          numChannels,      radius, valueVariance, distanceVariance};
  const DefaultFloatingPoint environment;  // now that the variances are in memory
  // Reads the radius, type and variances from the specification, so it has to be filled in first.
  weighDisc(spec);
  return zepStsNoErr;
}

ZepStatus zepiFilterBilateralBorder_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                           ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                           const u8* pBorderValue, const ZepiFilterBilateralBorderSpec* pSpec,
                                           u8* pBuffer) {
  return filterDiscs(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}
ZepStatus zepiFilterBilateralBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                            ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                            const float* pBorderValue,
                                            const ZepiFilterBilateralBorderSpec* pSpec, u8* pBuffer) {
  return filterDiscs(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}

ZepStatus zepiFilterBilateralGetBufferSize(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize,
                                           int kernelSize, ZepDataType dataType, int numChannels,
                                           int distanceNorm, int32_t* pSpecSize, int32_t* pBufferSize) {
  if (!pSpecSize || !pBufferSize) return zepStsNullPtrErr;
  if (filter != zepBilateralGauss) return zepStsNotSupportedModeErr;
  if (kernelSize <= 0 || kernelSize % 2 == 0) return zepStsMaskSizeErr;
  if (dstRoiSize.width <= 0 || dstRoiSize.height <= 0) return zepStsSizeErr;
  if (const ZepStatus error = checkPixels(dataType, numChannels, distanceNorm)) return error;
  const Bytes specSize = squareSpecSize(kernelSize, dataType, distanceNorm);
  const Bytes bufferSize = squareBufferSize(dstRoiSize, kernelSize, dataType, numChannels);
  // Both sizes are checked before either is written, so the caller's variables stay untouched on
  // an error.
  if (specSize > INT32_MAX || bufferSize > INT32_MAX) return zepStsExceededSizeErr;
  *pSpecSize = int(specSize);
  *pBufferSize = int(bufferSize);
  return zepStsNoErr;
}

ZepStatus zepiFilterBilateralInit(ZepFilterBilateralType filter, ZepRoiSize dstRoiSize, int kernelSize,
                                  ZepDataType dataType, int numChannels, int distanceNorm,
                                  double valueVariance, double distanceVariance,
                                  ZepiFilterBilateralSpec* pSpec) {
  if (!pSpec) return zepStsNullPtrErr;
  if (dstRoiSize.width <= 0 || dstRoiSize.height <= 0) return zepStsSizeErr;
  if (kernelSize <= 0 || kernelSize % 2 == 0) return zepStsMaskSizeErr;
  if (filter != zepBilateralGauss) return zepStsNotSupportedModeErr;
  if (const ZepStatus error = checkPixels(dataType, numChannels, distanceNorm)) return error;
  if (squareSpecSize(kernelSize, dataType, distanceNorm) > INT32_MAX) return zepStsExceededSizeErr;
  SquareSpec& spec = SquareSpec::in(pSpec);
  spec = {dataType, numChannels, kernelSize, valueVariance, distanceVariance};
  const DefaultFloatingPoint environment;
  // Only 64f stores its weights as doubles, the 8 bytes each that squareSpecSize() counts. Bytes
  // and floats both use float weights.
  if (dataType == zepType64f)
    weighSquare(spec, zepsScalarExpDouble_64f);
  else
    weighSquare(spec, zepsScalarExpSingle_32f);
  return zepStsNoErr;
}

ZepStatus zepiFilterBilateral_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep,
                                     ZepRoiSize dstRoiSize, ZepBorderType borderType, const u8* pBorderValue,
                                     const ZepiFilterBilateralSpec* pSpec, u8* pBuffer) {
  return filterSquares(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}
ZepStatus zepiFilterBilateral_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                      ZepRoiSize dstRoiSize, ZepBorderType borderType,
                                      const float* pBorderValue, const ZepiFilterBilateralSpec* pSpec,
                                      u8* pBuffer) {
  return filterSquares(pSrc, srcStep, pDst, dstStep, dstRoiSize, borderType, pBorderValue, pSpec, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
