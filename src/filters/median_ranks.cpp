// Medians of large windows, in a time that hardly grows with them.
//
// Bytes are counted: a histogram for each column of the image, and the sum of those under the window, known
// as the constant-time median filter. All other pixels of a block are sorted first and cut into 256 groups.
// The number of its group is a byte for each pixel: the median of those bytes names the group that has the
// wanted pixel.
#include "filters/median_engines.h"
#include "filters/median_order.h"

namespace zep::ZEP_VARIANT {
namespace {

// ---- Bytes

struct ByteMedian {
  int value;
  int rank;  // which one it is of the pixels under the window that have this value
};

// Bytes whose neighbours are `across` to the right and `down` below.
struct ByteImage {
  const u8* first;
  std::ptrdiff_t across, down;
};

// A window that moves over bytes. Counts are cumulative: a byte adds 1 at its own place and at all behind it,
// and the median is at the first place whose count exceeds half of the window. The upper four bits are
// counted first, and then the lower four of those bytes that share their upper ones with the median.
//
// Count is for one column, Sum for the whole window.
template <class Count, class Sum>
class MovingHistogram {
 public:
  MovingHistogram(ByteImage image, Size window, std::ptrdiff_t width, void* memory)
      : image(image), window(window), width(width), columns(static_cast<Column*>(memory)) {
    __builtin_memset(memory, 0, bytesFor(window, width));
    for (std::ptrdiff_t y = 0; y < window.height; ++y)
      for (std::ptrdiff_t x = 0; x < width + window.width - 1; ++x)
        columns[x].add(image.first[x * image.across + y * image.down]);
  }
  static std::ptrdiff_t bytesFor(Size window, std::ptrdiff_t width) {
    return (width + window.width - 1) * sizeof(Column);
  }

  [[gnu::noinline]] void moveDown() {
    const u8 *out = image.first, *in = out + window.height * image.down;
    image.first += image.down;
    for (std::ptrdiff_t x = 0; x < width + window.width - 1; ++x, out += image.across, in += image.across)
      if (*in != *out) columns[x].replace(*out, *in);
  }

  // The medians of a row of windows.
  [[gnu::noinline]] void findMedians(ByteMedian* medians) const {
    Sums upper = 0, lower[16];
    std::ptrdiff_t summedFor[16];  // the result for which the lower bits were summed last
    for (std::ptrdiff_t& x : summedFor) x = -window.width;
    for (std::ptrdiff_t x = 0; x < window.width - 1; ++x) upper += columns[x].upperSums();
    for (std::ptrdiff_t x = 0; x < width; ++x) {
      const Column *const left = columns + x, *const right = left + window.width;
      upper += right[-1].upperSums();
      const ByteMedian high = find(upper, int(window.width * window.height / 2));

      const std::ptrdiff_t steps = x - summedFor[high.value];
      Sums sums = steps < window.width ? lower[high.value] : Sums(0);
      if (steps < window.width)
        for (std::ptrdiff_t i = -steps; i < 0; ++i)
          sums += right[i].lowerSums(high.value) - left[i].lowerSums(high.value);
      else
        for (const Column* column = left; column < right; ++column) sums += column->lowerSums(high.value);
      lower[high.value] = sums;
      summedFor[high.value] = x;

      const ByteMedian low = find(sums, high.rank);
      medians[x] = {high.value * 16 + low.value, low.rank};
      upper = upper - left->upperSums();
    }
  }

 private:
  using Counts = Vec<Count, 16>;
  using Sums = Vec<Sum, 16>;

  ZEP_INLINE static Counts countsOf(int value) {
    static constexpr u8 kSteps[31] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1,
                                      1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
    return convert<Count>(load<16>(kSteps + 15 - value));
  }
  struct Column {
    Counts upper, lower[16];

    ZEP_INLINE void add(int value) {
      upper += countsOf(value / 16);
      lower[value / 16] += countsOf(value % 16);
    }
    ZEP_INLINE void replace(int out, int in) {
      upper += countsOf(in / 16) - countsOf(out / 16);
      lower[in / 16] += countsOf(in % 16);
      lower[out / 16] = lower[out / 16] - countsOf(out % 16);
    }
    ZEP_INLINE Sums upperSums() const { return convert<Sum>(upper); }
    ZEP_INLINE Sums lowerSums(int value) const { return convert<Sum>(lower[value]); }
  };

  // The place of the byte of this rank, and its rank there.
  ZEP_INLINE static ByteMedian find(Sums sums, int rank) {
    Sum before[17];
    before[0] = 0;
    store(before + 1, sums);
    const int place = __builtin_ctzll(laneBits(sums > Sum(rank)));
    return {place, rank - before[place]};
  }

  ByteImage image;
  const Size window;
  const std::ptrdiff_t width;  // of the results
  Column* const columns;
};

template <class Histogram, class Use>
void eachMedian(ByteImage image, Size window, Size size, char* memory, Use use) {
  Histogram histogram(image, window, size.width, memory);
  auto* const medians = reinterpret_cast<ByteMedian*>(memory + Histogram::bytesFor(window, size.width));
  for (std::ptrdiff_t y = 0; y < size.height; ++y) {
    if (y > 0) histogram.moveDown();
    histogram.findMedians(medians);
    for (std::ptrdiff_t x = 0; x < size.width; ++x) use(x, y, medians[x]);
  }
}

using SmallHistogram = MovingHistogram<u8, s16>;
using LargeHistogram = MovingHistogram<s16, s32>;  // for sides below 2^15
bool suitsSmallHistogram(Size window) {
  return window.width < 256 && window.height < 256 && window.width * window.height < 0x8000;
}

// Calls use(x, y, median) for `size` windows. The histograms are for columns along the longer side of the
// window, to have fewer of them: the image is turned where that is a row.
template <class Use>
void eachByteMedian(Image<const u8> bytes, Size window, Size size, char* memory, Use use) {
  const auto count = [=](ByteImage image, Size window, Size size, auto use) {
    if (suitsSmallHistogram(window))
      eachMedian<SmallHistogram>(image, window, size, memory, use);
    else
      eachMedian<LargeHistogram>(image, window, size, memory, use);
  };
  if (window.width <= window.height)
    count({bytes.first, 1, bytes.step}, window, size, use);
  else
    count({bytes.first, bytes.step, 1}, {window.height, window.width}, {size.height, size.width},
          [=](std::ptrdiff_t y, std::ptrdiff_t x, ByteMedian median) { use(x, y, median); });
}
std::ptrdiff_t bytesForByteMedians(Size window, Size size) {
  const std::ptrdiff_t width = window.width <= window.height ? size.width : size.height;
  const Size upright{smallest(window.width, window.height), 0};
  return width * sizeof(ByteMedian) + (suitsSmallHistogram(window)
                                           ? SmallHistogram::bytesFor(upright, width)
                                           : LargeHistogram::bytesFor(upright, width));
}

// ---- Pixels of any type

// The pixels of a block, sorted and cut into 256 groups. Coordinate holds a column or a row: bytes do for
// most blocks, and leave room for larger ones.
template <class T, class Coordinate>
class RankedPixels {
  using Position = std::conditional_t<sizeof(Coordinate) == 1, u16, u32>;

 public:
  RankedPixels(Image<const T> pixels, Size size, char* memory)
      : pixels(pixels), size(size), groupSize((size.width * size.height + 255) / 256) {
    const std::ptrdiff_t n = size.width * size.height;
    auto* const positions = reinterpret_cast<Position*>(memory);
    Position* const spare = positions + n + kAtOnce;
    sorted = sortPositions(positions, spare);
    if (sorted == spare) __builtin_memcpy(positions, spare, n * sizeof(Position));
    sorted = positions;
    groups = reinterpret_cast<u8*>(spare);  // which is free again
    for (std::ptrdiff_t i = 0; i < n; ++i)
      groups[rowOf(sorted[i]) * size.width + columnOf(sorted[i])] = u8(i / groupSize);
  }

  static std::ptrdiff_t bytesFor(Size size) {  // as much that what follows is aligned
    return (2 * (size.width * size.height + kAtOnce) * sizeof(Position) + 63) & -64;
  }

  // A byte for each pixel: the number of its group.
  Image<const u8> groupsOfPixels() const { return {groups, size.width}; }

  // The pixel of this rank among those of a group that are in the window at (x, y).
  ZEP_INLINE T find(std::ptrdiff_t x, std::ptrdiff_t y, Size window, int group, int rank) const {
    const auto corner = coordinates(position(x, y)),
               last = coordinates(position(window.width - 1, window.height - 1));
    for (const Position* next = sorted + group * groupSize;; next += kAtOnce) {
      const auto offsets = as<Coordinate>(load<kAtOnce>(next)) - corner;
      u64 inside = laneBits(as<Position>(subtractSaturated(offsets, last)) == 0);
      const int count = __builtin_popcountll(inside);
      if (rank < count) {
        for (; rank > 0; --rank) inside &= inside - 1;
        return pixelAt(next[__builtin_ctzll(inside)]);
      }
      rank -= count;
    }
  }

 private:
  static constexpr int kAtOnce = 16;
  static constexpr int kBits = 8 * sizeof(Coordinate);

  static Position position(std::ptrdiff_t x, std::ptrdiff_t y) { return Position(y << kBits | x); }
  static std::ptrdiff_t columnOf(Position position) { return Coordinate(position); }
  static std::ptrdiff_t rowOf(Position position) { return position >> kBits; }
  ZEP_INLINE static auto coordinates(Position position) {
    return as<Coordinate>(Vec<Position, kAtOnce>(position));
  }
  ZEP_INLINE T pixelAt(Position position) const { return pixels.row(rowOf(position))[columnOf(position)]; }

  // Sorts by one byte of the pixels after the other, from the lowest on, and returns where the result is.
  Position* sortPositions(Position* positions, Position* spare) const {
    const std::ptrdiff_t n = size.width * size.height;
    u32 starts[sizeof(T)][256] = {};
    Position* next = positions;
    for (std::ptrdiff_t y = 0; y < size.height; ++y)
      for (std::ptrdiff_t x = 0; x < size.width; ++x) {
        *next++ = position(x, y);
        const u64 order = orderOf(pixels.row(y)[x]);
        for (std::size_t i = 0; i < sizeof(T); ++i) ++starts[i][order >> 8 * i & 0xFF];
      }
    for (std::size_t i = 0; i < sizeof(T); ++i) {
      const auto digitAt = [=, this](Position position) {
        return orderOf(pixelAt(position)) >> 8 * i & 0xFF;
      };
      if (starts[i][digitAt(0)] == n) continue;  // all are alike
      u32 sum = 0;
      for (u32& start : starts[i]) sum += std::exchange(start, sum);
      for (std::ptrdiff_t k = 0; k < n; ++k) spare[starts[i][digitAt(positions[k])]++] = positions[k];
      std::swap(positions, spare);
    }
    return positions;
  }

  const Image<const T> pixels;
  const Size size;
  const std::ptrdiff_t groupSize;
  const Position* sorted;
  u8* groups;
};

// ---- Blocks

// Calls use with a coordinate that suits a block.
template <class Use>
auto withCoordinate(Size block, Use use) {
  return block.width <= 256 && block.height <= 256 ? use(u8()) : use(u16());
}

// The medians of a block whose windows begin at src.
template <class T>
void mediansOfBlock(Image<const T> src, Image<T> dst, Size window, Size size, char* memory) {
  const auto put = [=](std::ptrdiff_t x, std::ptrdiff_t y, T median) { Element{x}.put(dst.row(y), median); };
  if constexpr (sizeof(T) == 1) {
    eachByteMedian(src, window, size, memory, [=](std::ptrdiff_t x, std::ptrdiff_t y, ByteMedian median) {
      put(x, y, T(median.value));
    });
  } else {
    const Size all = pixelsUnder(window, size);
    withCoordinate(all, [&]<class Coordinate>(Coordinate) {
      const RankedPixels<T, Coordinate> ranked(src, all, memory);
      eachByteMedian(ranked.groupsOfPixels(), window, size, memory + ranked.bytesFor(all),
                     [&](std::ptrdiff_t x, std::ptrdiff_t y, ByteMedian median) {
                       put(x, y, ranked.find(x, y, window, median.value, median.rank));
                     });
    });
  }
}
template <class T>
std::ptrdiff_t bytesForMedians(Size window, Size size) {
  const std::ptrdiff_t bytes = bytesForByteMedians(window, size);
  if (sizeof(T) == 1) return bytes;
  const Size all = pixelsUnder(window, size);
  return bytes + withCoordinate(all, [=]<class Coordinate>(Coordinate) {
           return RankedPixels<T, Coordinate>::bytesFor(all);
         });
}

// One median without any memory, for windows that are far larger than the image: its order is found from the
// highest byte on.
template <class T>
T findMedian(const BorderedImage<T>& src, std::ptrdiff_t x, std::ptrdiff_t y) {
  const auto [left, top, right, bottom] = src.reach;
  const auto eachPixel = [&](auto use) {
    T pixels[64];
    for (std::ptrdiff_t j = y - top; j <= y + bottom; ++j)
      for (std::ptrdiff_t i = x - left, n; i <= x + right; i += n) {
        n = smallest(64, x + right + 1 - i);
        src.copyRow(pixels, i, j, n);
        for (std::ptrdiff_t k = 0; k < n; ++k) use(pixels[k], orderOf(pixels[k]));
      }
  };
  std::ptrdiff_t rank = (left + 1 + right) * (top + 1 + bottom) / 2;
  u64 found = 0;  // the upper bytes, as far as they are known
  T median = 0;
  for (int shift = 8 * sizeof(T) - 8; shift >= 0; shift -= 8) {
    std::ptrdiff_t counts[256] = {};
    eachPixel([&](T, u64 order) { counts[order >> shift & 0xFF] += (order >> shift >> 8) == found; });
    int digit = 0;
    for (; rank >= counts[digit]; ++digit) rank -= counts[digit];
    found = found << 8 | digit;
  }
  eachPixel([&](T pixel, u64 order) {
    if (order == found) median = pixel;
  });
  return median;
}

// ---- Images

// How much of the memory a block takes: the copy of its pixels with their border comes first.
std::ptrdiff_t bytesOfCopy(Size mask, Size block, std::ptrdiff_t bytesOfPixel) {
  const Size pixels = pixelsUnder(mask, block);
  return (pixels.width * pixels.height * bytesOfPixel + 63) & -64;
}

// The largest block of results that the memory has room for, or none.
template <class T>
Size largestBlock(Size mask, Size area, std::ptrdiff_t bytes) {
  const auto most = [](std::ptrdiff_t side) { return side < 128 ? 128 : side; };
  Size block{smallest(area.width, most(mask.width)), smallest(area.height, most(mask.height))};
  const auto hasRoom = [&] {
    const Size pixels = pixelsUnder(mask, block);
    return pixels.width < 0x8000 && pixels.height < 0x8000 &&
           bytesOfCopy(mask, block, sizeof(T)) + bytesForMedians<T>(mask, block) <= bytes;
  };
  while (!hasRoom()) {
    if (block.width == 1 && block.height == 1) return {0, 0};
    std::ptrdiff_t& longer = block.width < block.height ? block.height : block.width;
    longer = (longer + 1) / 2;
  }
  return block;
}

}  // namespace

template <class T>
void findMediansByRank(const MedianRows<T>& wanted, MedianMemory memory) {
  const auto& [src, mask, top, height, dst] = wanted;
  const Size area{src.size.width, height}, largest = largestBlock<T>(mask, area, memory.bytes);
  if (largest.width == 0)
    return eachBlock(area, {1, 1}, [&](std::ptrdiff_t x, std::ptrdiff_t y, Size) {
      const T median = findMedian(src, x, top + y);
      __builtin_memcpy(dst.row(y) + x, &median, sizeof(T));
    });
  eachBlock(area, largest, [&](std::ptrdiff_t x, std::ptrdiff_t y, Size block) {
    Workspace work(memory.first);
    const Image<const T> pixels =
        src.copy(x - src.reach.left, top + y - src.reach.top, pixelsUnder(mask, block), work);
    mediansOfBlock(pixels, dst.from(x, y), mask, block, memory.first + bytesOfCopy(mask, block, sizeof(T)));
  });
}
template void findMediansByRank(const MedianRows<u8>&, MedianMemory);
template void findMediansByRank(const MedianRows<u16>&, MedianMemory);
template void findMediansByRank(const MedianRows<s16>&, MedianMemory);
template void findMediansByRank(const MedianRows<float>&, MedianMemory);
template void findMediansByRank(const MedianRows<double>&, MedianMemory);

}  // namespace zep::ZEP_VARIANT
