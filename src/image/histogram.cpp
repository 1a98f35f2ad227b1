#include "simd/images.h"
#include "variant.h"

// What the callers keep: the bounds of the bins of up to four channels. It may lie at any address, and so may
// the levels, which follow channel by channel: floats for float images, 32-bit integers for all others. No
// function reads the addresses: a record may be copied.
struct [[gnu::packed]] ZepiHistogramSpec {
  ZepDataType dataType;
  int32_t numChannels;
  int32_t uniform;  // the levels of each channel are evenly spaced
  int32_t tag;      // says that this is a complete specification
  int32_t nLevels[4];
  void* levels[4];
  float step[4];  // between two levels of a float image
};
static constexpr int32_t kTag = 0x74736968;

namespace zep::ZEP_VARIANT {

// Something that need not be aligned, and that may have been written as another type.
template <class T>
struct [[gnu::packed, gnu::may_alias]] Anywhere {
  T value;
};

// ---- The specification

template <class T>
static const Anywhere<T>* levelsOf(const ZepiHistogramSpec& spec) {
  return reinterpret_cast<const Anywhere<T>*>(&spec + 1);
}

static bool isInteger(ZepDataType type) {
  return type == zepType8u || type == zepType16u || type == zepType16s;
}
static bool isSupported(ZepDataType type) { return isInteger(type) || type == zepType32f; }
static bool isChannelCount(int n) { return n == 1 || n == 3 || n == 4; }

ZepStatus zepiHistogramGetBufferSize(ZepDataType dataType, ZepRoiSize roiSize, const int32_t* nLevels,
                                     int numChannels, int, int32_t* pSpecSize, int32_t* pBufferSize) {
  if (const ZepStatus error = checkImages(roiSize, nLevels, pSpecSize, pBufferSize)) return error;
  if (!isChannelCount(numChannels)) return zepStsNumChannelsErr;
  s64 specSize = sizeof(ZepiHistogramSpec);
  for (int c = 0; c < numChannels; ++c) {
    if (nLevels[c] < 2) return zepStsHistoNofLevelsErr;
    specSize += s64(nLevels[c]) * 4;
  }
  if (specSize > INT32_MAX) return zepStsHistoNofLevelsErr;

  // A counter for each value that a pixel can have.
  const int32_t values = dataType == zepType8u ? 1 << 8 : isInteger(dataType) ? 1 << 16 : 0;
  *pSpecSize = int32_t(specSize);
  *pBufferSize = values * 4 * numChannels;
  return isSupported(dataType) ? zepStsNoErr : zepStsDataTypeErr;
}

// Toward zero; INT_MIN for what does not fit and for NaN.
static s32 truncate(double x) { return x > -2147483649.0 && x < 2147483648.0 ? s32(x) : INT32_MIN; }

ZepStatus zepiHistogramUniformInit(ZepDataType dataType, const float* lowerLevel, const float* upperLevel,
                                   const int32_t* nLevels, int numChannels, ZepiHistogramSpec* pSpec) {
  if (!isSupported(dataType)) return zepStsDataTypeErr;
  if (!lowerLevel || !upperLevel || !nLevels || !pSpec) return zepStsNullPtrErr;
  if (!isChannelCount(numChannels)) return zepStsNumChannelsErr;
  for (int c = 0; c < numChannels; ++c) {
    if (nLevels[c] < 2) return zepStsHistoNofLevelsErr;
    if (lowerLevel[c] >= upperLevel[c]) return zepStsRangeErr;
  }

  ZepStatus status = zepStsNoErr;
  *pSpec = {};  // without its tag until it is complete
  pSpec->dataType = dataType;
  pSpec->numChannels = numChannels;
  pSpec->uniform = 1;
  auto* next = reinterpret_cast<Anywhere<u32>*>(pSpec + 1);
  for (int c = 0; c < numChannels; ++c) {
    const int last = nLevels[c] - 1;
    const double lower = lowerLevel[c], upper = upperLevel[c], step = (upper - lower) / last;
    pSpec->nLevels[c] = nLevels[c];
    pSpec->levels[c] = next;
    for (int i = 0; i <= last; ++i, ++next) {
      const double level = i == 0 ? lower : i == last ? upper : multiplyAdd(i, step, lower);
      next->value = isInteger(dataType) ? u32(truncate(level)) : __builtin_bit_cast(u32, float(level));
    }
    if (!isInteger(dataType))
      pSpec->step[c] = float(step);
    else if (step < 1)
      status = zepStsSizeWrn;  // some bins are empty
  }
  pSpec->tag = kTag;
  return status;
}

ZepStatus zepiHistogramGetLevels(const ZepiHistogramSpec* pSpec, float** pLevels) {
  if (!pSpec || !pLevels) return zepStsNullPtrErr;
  if (pSpec->tag != kTag) return zepStsBadArgErr;
  const auto* floats = levelsOf<float>(*pSpec);
  const auto* integers = levelsOf<s32>(*pSpec);
  for (int c = 0; c < pSpec->numChannels; ++c)
    for (int i = 0; i < pSpec->nLevels[c]; ++i, ++floats, ++integers)
      pLevels[c][i] = isInteger(pSpec->dataType) ? float(integers->value) : floats->value;
  return zepStsNoErr;
}

// ---- Counting

template <class T>
static ZepStatus checkHistogram(const T* src, int srcStep, ZepRoiSize size, const ZepiHistogramSpec* spec) {
  if (const ZepStatus error = checkImages(size, src, spec)) return error;
  if (srcStep < s64(size.width) * int(sizeof(T))) return zepStsStepErr;
  return spec->tag == kTag ? zepStsNoErr : zepStsBadArgErr;
}

using Counter = Anywhere<u32>;

// Calls f for every pixel.
template <class T, class F>
static void forPixels(ZepRoiSize size, Image<const T> image, F f) {
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    const auto* const row = reinterpret_cast<const Anywhere<T>*>(image.row(y));
    for (std::ptrdiff_t x = 0; x < size.width; ++x) f(row[x].value);
  }
}

// Bins of equal width from `first` up to `last`, without a table.
static void countInEqualBins(ZepRoiSize size, Image<const u16> image, s64 first, s64 last, int bins,
                             Counter* counters) {
  if (first >= last) return;
  // The high half of (distance + 1) * factor is distance / width: both are below 2^32.
  const u64 width = u64(last - first) / bins, factor = ~u64{0} / width;
  forPixels(size, image, [=](s64 pixel) {
    const u64 distance = pixel - first;
    const bool counts = distance < u64(last - first);
    const u64 bin = static_cast<unsigned __int128>(distance + 1) * factor >> 64;
    counters[counts ? bin : 0].value += counts;
  });
}

// The same for fewer than 2^16 pixels and far fewer bins. Neighbours often fall into the same bin, and a
// counter takes a while before it counts again: so each has a table of its own. Behind the bins of a table
// stands a counter for the pixels that are in none.
constexpr int kTables = 4, kFewBins = 4096;
static void countInFewBins(ZepRoiSize size, Image<const u16> image, float first, float last, int bins,
                           Counter* counters) {
  constexpr int kN = 8;
  u16 tables[kTables][kFewBins + 32];  // not a whole number of pages apart, which would slow them down
  for (u16* const table : tables) __builtin_memset(table, 0, (bins + 1) * sizeof(u16));
  const float binsPerValue = float(bins) / (last - first);
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    scanRow<kN>(size.width, [&, row = image.row(y)](auto at) {
      const auto pixel = convert<float>(at(row));
      const auto isInside = (pixel >= first) & (pixel < last);
      const auto place = (pixel - first + 0.5f) * binsPerValue;  // half a value away from the next bin
      s32 bin[kN];
      store(bin, truncate(select(isInside, place, float(bins))));
      int count = kN;
      if constexpr (requires { at.count; }) count = at.count;
      for (int i = 0; i < count; ++i) ++tables[i % kTables][bin[i]];
    });
  for (int bin = 0; bin < bins; ++bin)
    counters[bin].value = tables[0][bin] + tables[1][bin] + tables[2][bin] + tables[3][bin];
}

// Counts every value that pixels can have, then adds up the bins.
static void countInTable(ZepRoiSize size, Image<const u16> image, const Anywhere<s32>* levels, int bins,
                         Counter* counters, Counter* table) {
  constexpr int kValues = 1 << 16;
  __builtin_memset(table, 0, kValues * sizeof(Counter));
  forPixels(size, image, [=](int pixel) { ++table[pixel].value; });
  const auto clamped = [=](int i) {
    const s32 level = levels[i].value;
    return level < 0 ? 0 : level > kValues ? kValues : level;
  };
  for (int i = 0; i < bins; ++i)
    for (int value = clamped(i); value < clamped(i + 1); ++value) counters[i].value += table[value].value;
}

ZepStatus zepiHistogram_16u_C1R(const u16* pSrc, int srcStep, ZepRoiSize roiSize, uint32_t* pHist,
                                const ZepiHistogramSpec* pSpec, u8* pBuffer) {
  if (!pHist || !pBuffer) return zepStsNullPtrErr;
  if (const ZepStatus error = checkHistogram(pSrc, srcStep, roiSize, pSpec)) return error;
  const auto* const levels = levelsOf<s32>(*pSpec);
  const int bins = pSpec->nLevels[0] - 1;
  const s64 first = levels[0].value, last = levels[bins].value;
  const s64 pixels = s64(roiSize.width) * roiSize.height;
  const bool isSmall = pixels < 1 << 16;  // a table of all values would cost more

  const Image<const u16> image{pSrc, srcStep};
  auto* const counters = reinterpret_cast<Counter*>(pHist);
  __builtin_memset(pHist, 0, bins * sizeof(Counter));
  if (!isSmall || !pSpec->uniform || (last - first) % bins != 0)
    countInTable(roiSize, image, levels, bins, counters, reinterpret_cast<Counter*>(pBuffer));
  else if (bins <= kFewBins && bins < pixels / kTables && first > -(1 << 16) && first < last)
    countInFewBins(roiSize, image, float(first), float(last), bins, counters);
  else
    countInEqualBins(roiSize, image, first, last, bins, counters);
  return zepStsNoErr;
}

// Bins of floats: bin i holds x where levels[i] <= x < levels[i + 1].
class FloatBins {
 public:
  explicit FloatBins(const ZepiHistogramSpec& spec)
      : levels(levelsOf<float>(spec)),
        count(spec.nLevels[0] - 1),
        first(levels[0].value),
        last(levels[count].value),
        perLevel(1 / spec.step[0]),
        origin(perLevel * first),
        isUniform(spec.uniform == 1) {}

  // Whether place() is right to a thousandth of a bin.
  bool isPrecise() const {
    constexpr float kFarthest = 1024;  // in bins from 0 on; floats have 24 bits
    return isUniform && __builtin_fabsf(origin) < kFarthest && __builtin_fabsf(perLevel * last) < kFarthest;
  }

  // Where x lies, counted in bins.
  template <class X>
  X place(X x) const {
    return multiplyAdd(x, perLevel, -origin);
  }

  // The bin of any x from first up to last. From variant 2 on the place decides, however imprecise it is,
  // unless it is next to a level or there are fewer than three bins.
  int find(float x) const {
    const float exact = place(x);
    const s32 whole = truncate(exact);
    const float fraction = __builtin_fabsf(exact - float(whole));
    const int guess = whole < 0 ? 0 : whole >= count ? count - 1 : whole;
    const bool isClear = fraction >= 0.001f && fraction <= 0.999f && guess == whole;
    if (kVariant >= 2 && isUniform && count >= 3 && isClear) return guess;
    return search(x, guess);
  }

  const Anywhere<float>* const levels;
  const int count;
  const float first, last;

 private:
  bool holds(int i, float x) const { return levels[i].value <= x && x < levels[i + 1].value; }

  // Quick where the guess is a neighbour at most.
  int search(float x, int guess) const {
    guess += x >= levels[guess + 1].value;
    guess -= x < levels[guess].value;
    if (holds(guess, x)) return guess;
    int i = 0;
    for (int left = count, half; (half = left / 2); left -= half)
      if (!(x < levels[i + half].value)) i += half;  // levels above minus infinity are not numbers
    return i;
  }

  const float perLevel, origin;
  const bool isUniform;
};

// Where places are precise, a pixel is in the bin that ends or in the one that begins at the nearest level.
static void countPrecisely(std::ptrdiff_t n, const float* row, const FloatBins& bins, Counter* counters) {
  scanRow<kLanes<float>>(n, [=](auto at) {
    const auto x = at(row, bins.last);
    const auto isInside = (x >= bins.first) & (x < bins.last);
    const auto pixels = select(isInside, x, bins.first);
    float pixel[at.kCount];
    s32 level[at.kCount];
    store(pixel, pixels);
    store(level, truncate(bins.place(pixels) + 0.5f));  // either level will do halfway
    const u64 inside = laneBits(isInside);
    for (int i = 0; i < at.kCount; ++i) {
      const int bin = level[i] - (pixel[i] < bins.levels[level[i]].value);
      counters[bin].value += inside >> i & 1;
    }
  });
}

ZepStatus zepiHistogram_32f_C1R(const float* pSrc, int srcStep, ZepRoiSize roiSize, uint32_t* pHist,
                                const ZepiHistogramSpec* pSpec, u8*) {
  if (!pHist) return zepStsNullPtrErr;
  if (const ZepStatus error = checkHistogram(pSrc, srcStep, roiSize, pSpec)) return error;
  const FloatBins bins(*pSpec);
  const Image<const float> image{pSrc, srcStep};
  auto* const counters = reinterpret_cast<Counter*>(pHist);
  __builtin_memset(pHist, 0, bins.count * sizeof(Counter));
  if (bins.isPrecise())
    for (std::ptrdiff_t y = 0; y < roiSize.height; ++y)
      countPrecisely(roiSize.width, image.row(y), bins, counters);
  else
    forPixels(roiSize, image, [=](float x) {
      if (x >= bins.first && x < bins.last) ++counters[bins.find(x)].value;
    });
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
