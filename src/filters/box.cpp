#include "filters/box.h"

#include "filters/neighbours.h"
#include "primitives/convert.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- The size of the buffer

// The older layouts of the buffer live on in its size, which programs may have stored.
ZepStatus zepiFilterBoxBorderGetBufferSize(ZepRoiSize roiSize, ZepRoiSize maskSize, ZepDataType dataType,
                                           int numChannels, int* pBufferSize) {
  if (!pBufferSize) return zepStsNullPtrErr;
  if (roiSize.width <= 0 || roiSize.height <= 0) return zepStsSizeErr;
  if (maskSize.width <= 0 || maskSize.height <= 0) return zepStsMaskSizeErr;
  if (!isPixelType(dataType)) return zepStsDataTypeErr;
  if (numChannels != 1 && numChannels != 3 && numChannels != 4) return zepStsNumChannelsErr;

  const Reach reach = reachOf(maskSize);
  const Bytes width = roiSize.width, height = roiSize.height, columns = maskSize.width,
              rows = maskSize.height;
  const Bytes wholeWidth = width + columns - 1, wholeHeight = height + rows - 1;
  const bool isLarge = width >= 2 * columns && height >= 2 * rows;
  const bool isOneChannel = numChannels == 1;
  const int pixelBytes = bytesOf(dataType);

  const Bytes sides =
      4 * numChannels *
      (2 * wholeWidth * (2 * rows - reach.top - 2) + 2 * wholeHeight * (2 * columns - reach.left - 2) +
       (rows == 2 ? wholeWidth : 0) + (columns == 2 ? wholeHeight : 0));

  Bytes sums = (isOneChannel ? 4 : 16) * (wholeWidth + 4);
  if (kVariant >= 2 && pixelBytes == 2 && isOneChannel)
    sums = columns == 3 && rows == 3   ? roundUp(8 * width, 64) + 64
           : columns == 5 && rows == 5 ? roundUp(16 * width, 128) + 64
                                       : 8 * (width + columns) + 152;

  const Bytes rowBytes = numChannels * pixelBytes * width;
  Bytes lateRows = (reach.top + 1) * (kVariant < 2 ? rowBytes : roundUp(rowBytes, 32)) + 64;
  Bytes pointers = 8 * (reach.top + 1);
  if (!isLarge) {
    const Bytes copy = numChannels * pixelBytes * wholeWidth * wholeHeight;
    if (copy > lateRows) lateRows = copy;
  } else if (kVariant >= 1 && pixelBytes == 4 && isOneChannel) {
    lateRows = 4 * rows * roundUp(width, kVariant < 3 ? 4 : 8) + 64;
    pointers = 0;
  }
  Bytes size = sides + sums + lateRows + pointers;

  if (kVariant >= 5) {
    const Bytes below = rows == 2 ? 2 : reach.bottom, right = columns == 2 ? 2 : reach.right;
    Bytes side = 0;  // in pixels
    if (columns >= width || rows >= height) {
      side = wholeWidth * wholeHeight;
    } else {
      if (below > 0) side = wholeWidth * (rows + below - 1);
      if (right > 0 && wholeHeight * (columns + right - 1) > side) side = wholeHeight * (columns + right - 1);
    }
    if (side > INT32_MAX) return zepStsExceededSizeErr;
    const Bytes ring =
        rows * roundUp(4 * numChannels * width, 64) + roundUp(4 * numChannels * columns, 64) + 64;
    const Bytes withRing = 5 * (roundUp(4 * numChannels * side, 64) + 64) + ring;
    if (withRing > size) size = withRing;
  }
  if (size > INT32_MAX) return zepStsExceededSizeErr;
  *pBufferSize = int(size);
  return zepStsNoErr;
}

// ---- From sums to means

// An odd number of bytes has no mean halfway between two numbers. Then the nearest is a matter of integers,
// which is much faster: exact for all sums of fewer than 256 bytes.
struct OddDivision {
  u16 addend, factor;
  int shift = 0;

  explicit OddDivision(int n) {
    while (2 << shift <= n) ++shift;
    const int whole = 0x10000 << shift, excess = n - whole % n;  // of n * (whole / n + 1) over whole
    const bool isRoundedUp = excess <= 1 << shift;
    factor = u16(whole / n + isRoundedUp);
    addend = u16(n / 2 + !isRoundedUp);
  }
  template <int N>
  ZEP_INLINE Vec<u8, N> operator()(Vec<s16, N> sums) const {
    return saturate<u8>(as<s16>(multiplyHigh(as<u16>(sums) + addend, factor) >> shift));
  }
};

// ---- Sums of columns

// Going down the image, a row enters the sums and another one leaves. A column beyond the image has the sum
// of the column that stands there, so that no border is ever built.
template <class L, class T>
class ColumnSums {
 public:
  // With a second row, the sums of the row before stay until those of the next one are made.
  ColumnSums(const BorderedImage<T>& src, bool hasSecondRow, Workspace& work)
      : src(src),
        height(src.reach.top + 1 + src.reach.bottom),
        inMemory(src.columns.end - src.columns.first),
        constant(L(src.value * L(height))),
        sums(takeRow(work)),
        others(hasSecondRow ? takeRow(work) : sums) {
    if (src.columns.border == Border::constant &&
        src.rows.end - src.rows.first < src.size.height + height - 1) {
      constantRow = work.take<T>(inMemory);
      repeatPixel(constantRow, inMemory, &src.value);
    }
    // What is in memory of the first windows goes first: many rows at once.
    const std::ptrdiff_t begin = -smallest(src.reach.top, -src.rows.first);
    const std::ptrdiff_t end = smallest(src.reach.bottom + 1, src.rows.end);
    sumOfRows(sums + src.columns.first, src.image.from(src.columns.first, begin), {inMemory, end - begin});
    for (std::ptrdiff_t y = -src.reach.top; y < begin; ++y) addRow(row(y));
    for (std::ptrdiff_t y = end; y <= src.reach.bottom; ++y) addRow(row(y));
    addSides();
  }

  // From the windows of row y to those of the next one.
  void moveBelow(std::ptrdiff_t y) {
    L* const above = sums;
    sums = others;
    others = above;
    moveDown(above + src.columns.first, sums + src.columns.first, row(y + src.reach.bottom + 1),
             row(y - src.reach.top), inMemory);
    addSides();
  }

  // The sum of the first column of the first window. A zero stands before it.
  const L* first() const { return sums - src.reach.left; }

 private:
  L* takeRow(Workspace& work) const {
    L* const zero = work.take<L>(1 + src.reach.left + src.size.width + src.reach.right);
    const L none = 0;
    __builtin_memcpy(zero, &none, sizeof(L));
    return zero + 1 + src.reach.left;
  }

  const T* row(std::ptrdiff_t y) const {
    const std::ptrdiff_t place = src.rows(y);
    return place == kNoPixel ? constantRow : src.image.row(place) + src.columns.first;
  }

  void addRow(const T* row) {
    mapSums<T>(sums + src.columns.first, inMemory,
               [row, sums = sums + src.columns.first](auto at) { return at(sums) + convert<L>(at(row)); });
  }

  void addSides() {
    const auto add = [&](std::ptrdiff_t x, std::ptrdiff_t end) {
      if (src.columns.border != Border::mirror)
        return repeatPixel(sums + x, end - x,
                           src.columns.border == Border::constant ? &constant : sums + src.columns(x));
      for (; x < end; ++x) __builtin_memcpy(sums + x, sums + src.columns(x), sizeof(L));
    };
    add(-src.reach.left, src.columns.first);
    add(src.columns.end, src.size.width + src.reach.right);
  }

  const BorderedImage<T>& src;
  const std::ptrdiff_t height, inMemory;
  const L constant;  // the sum of a column beyond a constant border
  L* sums;           // of column 0 and on
  L* others;
  T* constantRow = nullptr;
};

// ---- Sums of windows

// Every lane becomes the sum of itself, of those before it and of `before`, which moves on to the last of
// them.
template <class L, int N>
ZEP_INLINE Vec<L, N> runningSums(Vec<L, N> v, Vec<L, kLanes<L>>& before) {
  constexpr int kBlock = 16 / sizeof(L);
  if constexpr (!v.kWhole) {
    const auto lower = runningSums(v.r.lo, before);
    return {lower, runningSums(v.r.hi, before)};
  } else if constexpr (v.kBytes == 64) {  // only here, 32-bit lanes move as fast as inside blocks
    const auto up = [&]<int K>(std::integral_constant<int, K>) {
      return as<L>(lanesFrom<16 - K>(Vec<u32, 16>(0), as<u32>(v)));
    };
    Vec<L, N> second = 0;
    if constexpr (sizeof(L) == 2) {  // both lanes of a pair get its sum, which is too much for the first one
      const auto pairs = as<u32>(v);
      second = as<L>(pairs >> 16);
      v += as<L>(pairs << 16 | pairs >> 16);
    }
    v += up(std::integral_constant<int, 1>());
    v += up(std::integral_constant<int, 2>());
    v += up(std::integral_constant<int, 4>());
    v += up(std::integral_constant<int, 8>());
    const auto sums = v + (before - second);
    before += as<L>(shuffle(as<u32>(v), as<u32>(v), [](int) { return 15; }));
    return sums;
  } else {  // first inside the 128-bit blocks, then from the lower to the upper one
    v += upInBlocks<1>(v);
    v += upInBlocks<2>(v);
    if constexpr (kBlock > 4) v += upInBlocks<4>(v);
    auto ends = shuffleGroups<kBlock>(v, [](int) { return kBlock - 1; });
    if constexpr (N > kBlock) {
      using Half = std::conditional_t<std::is_floating_point_v<L>, double, u64>;  // of a block
      const auto earlier = as<L>(lanesFrom<2>(Vec<Half, 4>(0), as<Half>(ends)));
      v += earlier;
      const auto totals = as<Half>(earlier + ends);
      ends = as<L>(shuffle(totals, totals, [](int i) { return 2 + i % 2; }));
    }
    const auto sums = v + before;
    before += ends;
    return sums;
  }
}

template <int kWindow, class S, class L, class T, class F>
[[gnu::noinline]] void addNeighbours(const L* sums, T* results, std::ptrdiff_t width, F resultOf) {
  mapSums<L>(results, width, [=](auto at) {
    auto sum = convert<S>(at(sums));
    for (int i = 1; i < kWindow; ++i) sum += convert<S>(at(sums + i));
    return resultOf(sum);
  });
}

template <class S, class L, class T, class F>
void slideWindow(const L* sums, T* results, std::ptrdiff_t width, std::ptrdiff_t window, F resultOf) {
  // Of the window before the first one, whose first column is the zero. Floats would lose whole columns.
  std::conditional_t<std::is_floating_point_v<S>, double, S> total = 0;
  for (std::ptrdiff_t i = 0; i < window - 1; ++i) total += Element{i}(sums);
  Vec<S, kLanes<S>> before = S(total);
  const auto makeResults = [&](auto at) ZEP_INLINE_LAMBDA {
    at.put(results, resultOf(runningSums(convert<S>(at(sums + window - 1) - at(sums - 1)), before)));
  };
  // Whole registers of results are packed in the fewest steps; what is left takes smaller ones.
  constexpr int kFewest = 16 / sizeof(T), kFew = kFewest > kLanes<L> ? kFewest : kLanes<L>;
  const std::ptrdiff_t whole = width / kLanes<T> * kLanes<T>;
  scanRow<kLanes<T>>(whole, makeResults);
  scanRow<kFew>(width - whole, [&](auto at) {
    at.i += whole;
    makeResults(at);
  });
}

// The switch stays: one loop for all of these widths looks tidier, and costs small images up to a fifth.
template <class S, class L, class T, class F>
void resultsOfRow(const L* sums, T* results, std::ptrdiff_t width, std::ptrdiff_t window, F resultOf) {
  switch (window) {
    case 1:
      return addNeighbours<1, S>(sums, results, width, resultOf);
    case 2:
      return addNeighbours<2, S>(sums, results, width, resultOf);
    case 3:
      return addNeighbours<3, S>(sums, results, width, resultOf);
    case 4:
      return addNeighbours<4, S>(sums, results, width, resultOf);
    case 5:
      return addNeighbours<5, S>(sums, results, width, resultOf);
    case 6:
      return addNeighbours<6, S>(sums, results, width, resultOf);
    case 7:
      return addNeighbours<7, S>(sums, results, width, resultOf);
    default:
      return slideWindow<S>(sums, results, width, window, resultOf);
  }
}

// ---- Images

// L holds the sum of a column, S that of a window; both may have wrapped around.
template <class L, class S = L, class T, class F>
void filterBySums(const Task<T>& task, Size mask, F resultOf) {
  Workspace work = task.work;
  const Size size = task.src.size;
  // The next sums are made before the results of these: to read what was just stored takes long. It doesn't
  // show in long rows, and the buffer for masks of one row has no room for it.
  const bool isAhead = size.width < 1024 && mask.height > 1;
  ColumnSums<L, T> sums(task.src, isAhead, work);
  LateRows<T> results(task.dst, size, task.isInPlace, task.src.reach.top, work);
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    const L* const first = sums.first();
    if (const std::ptrdiff_t next = y + isAhead; next > 0 && next < size.height) sums.moveBelow(next - 1);
    resultsOfRow<S>(first, results.from(y).first, size.width, mask.width, resultOf);
  }
}

// ---- Bytes

// The sums of three neighbouring bytes, first those around the even ones, then those around the odd ones.
// left holds the bytes before the middle ones, right those behind them.
template <int N>
static Vec<u16, N> sumThree(Vec<u8, N> left, Vec<u8, N> right) {
  return join(sumPairs(left) + (as<u16>(right) & 0xFF), (as<u16>(left) >> 8) + sumPairs(right));
}

// Ninths of such sums, the bytes in order again.
template <int N>
static Vec<u8, N> ninths(Vec<u16, N> sums) {
  const auto means = multiplyRounded(sums, (1 << 15) / 9 + 1);
  return as<u8>(lower(means) | upper(means) << 8);
}

template <class T>
static void* bufferInPlace(const Task<T>& task) {
  return task.isInPlace ? reinterpret_cast<void*>(task.work.next) : nullptr;
}

static void filterNinths(const Task<u8>& task) {
  filterNeighbours<3, u8>(
      task.src, task.dst, [](auto left, auto, auto right) { return sumThree(left, right); },
      [](auto above, auto here, auto below) { return ninths(above + here + below); }, bufferInPlace(task));
}

// The same for words, whose ninths follow the general rule.
template <class T>
static void filterNinths(const Task<T>& task, Product<T> product) {
  filterNeighbours<3, s32>(
      task.src, task.dst, [](auto left, auto here, auto right) { return left + here + right; },
      [=](auto above, auto here, auto below) { return product(above + here + below); }, bufferInPlace(task));
}

static bool roundsToNearest() { return !(getMxcsr() & 3 << 13); }

// Whether the way of rounding cannot show. Three sizes never follow the thread.
static bool isRoundedAlike(Size mask) {
  const bool isFixed = mask.width == mask.height && mask.width < 8;
  return mask.width * mask.height % 2 && mask.width * mask.height < 256 && (isFixed || roundsToNearest());
}

template <Ties kTies = kTies>
static void filterBytes(const Task<u8>& task, Size mask) {
  const std::ptrdiff_t n = mask.width * mask.height;
  const Product<u8, kTies> product{factorOf(mask)};
  if (mask.width == 3 && mask.height == 3)
    filterNinths(task);
  else if (n < 256 && n % 2 && (kTies == Ties::away || isRoundedAlike(mask)))
    filterBySums<s16>(task, mask, OddDivision(int(n)));
  else if (n <= UINT16_MAX / 255)
    filterBySums<s16>(task, mask, product);
  else if (n <= INT32_MAX / 255)
    filterBySums<s32>(task, mask, product);
  else
    filterBySums<s32, float>(task, mask, product);
}

ZepStatus zepiFilterBoxBorder_8u_C1R(const u8* pSrc, int srcStep, u8* pDst, int dstStep, ZepRoiSize roiSize,
                                     ZepRoiSize maskSize, ZepBorderType borderType, const u8* pBorderValue,
                                     u8* pBuffer) {
  // These variants round in another way in place, but not at the sides.
  constexpr bool kRoundsInPlace = kVariant == 2 || kVariant == 3;
  return filterBox(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, pBorderValue, pBuffer,
                   [](const BoxCall<u8>& call) {
                     const bool atOnce = !call.isSmall && (!kRoundsInPlace || isRoundedAlike(call.mask));
                     call.inTasks(atOnce || !call.isInPlace, [&](const Task<u8>& task, bool isInPlace) {
                       if (kRoundsInPlace && isInPlace)
                         filterBytes<Ties::away>(task, call.mask);
                       else
                         filterBytes(task, call.mask);
                     });
                   });
}

// ---- 16 bits

// Whether floats hold all sums that this variant's order of additions forms, so that any order gives the
// same.
template <class T>
static bool hasExactSums(Size mask) {
  // Variants 2 and 3 add what enters a window before they subtract what leaves it.
  const bool isWider = (kVariant == 2 || kVariant == 3) && mask.width % 4 > 1;
  const std::ptrdiff_t columns = isWider ? mask.width / 4 * 4 + 4 : mask.width;
  return columns * mask.height <= (std::is_signed_v<T> ? 512 : 256);
}

// From variant 2 on, the factors of two masks are constants, which don't follow the thread.
static float factorForWords(Size mask) {
  const bool isConstant = kVariant >= 2 && mask.width == mask.height;
  if (isConstant && mask.width == 3) return 1.0f / 9;
  if (isConstant && mask.width == 5) return 1.0f / 25;
  return factorOf(mask);
}

template <class T>
static ZepStatus filterWords(const T* src, int srcStep, T* dst, int dstStep, ZepRoiSize size, ZepRoiSize mask,
                             int borderType, const T* borderValue, u8* buffer) {
  return filterBox(
      src, srcStep, dst, dstStep, size, mask, borderType, borderValue, buffer, [](const BoxCall<T>& call) {
        const Product<T> product{factorForWords(call.mask)};
        if (hasExactSums<T>(call.mask))
          call.inTasks(!call.isSmall || !call.isInPlace, [&](const Task<T>& task, bool) {
            if (call.mask.width == 3 && call.mask.height == 3)
              filterNinths(task, product);
            else
              filterBySums<s32>(task, call.mask, product);
          });
        else
          call.inPieces([&](const Piece<T, T>& piece, bool) { filterRoundedSums(piece, call.mask); });
      });
}

ZepStatus zepiFilterBoxBorder_16u_C1R(const u16* pSrc, int srcStep, u16* pDst, int dstStep,
                                      ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                      const u16* pBorderValue, u8* pBuffer) {
  return filterWords(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, pBorderValue, pBuffer);
}

ZepStatus zepiFilterBoxBorder_16s_C1R(const s16* pSrc, int srcStep, s16* pDst, int dstStep,
                                      ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                      const s16* pBorderValue, u8* pBuffer) {
  return filterWords(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, pBorderValue, pBuffer);
}

}  // namespace zep::ZEP_VARIANT
