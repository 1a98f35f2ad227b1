// Medians of large windows, in a time that hardly grows with them.
//
// Bytes are counted: a histogram for each column of the image, and the sum of those under the window, known
// as the constant-time median filter. All other pixels of a block are sorted first and cut into groups. The
// number of its group is a byte for each pixel: the median of those bytes names the group that has the wanted
// pixel. Where the memory has no room for lists of all pixels, only those are sorted that can be a median.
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
  // Not inlined, like the two below: within each other, they take up to 1.1 times as long.
  [[gnu::noinline]] MovingHistogram(ByteImage image, Size window, std::ptrdiff_t width, void* memory)
      : image(image), window(window), width(width), columns(static_cast<Column*>(memory)) {
    __builtin_memset(memory, 0, bytesFor(window, width));
    for (std::ptrdiff_t y = 0; y < window.height; ++y)
#pragma GCC unroll 4  // the end of a short row is hard to predict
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

// Calls use with the histogram that suits a window: small counts take less time and memory. Sides are below
// 2^15.
template <class Use>
auto withHistogram(Size window, Use use) {
  if (window.width > 255 || window.height > 255) return use.template operator()<MovingHistogram<s16, s32>>();
  if (window.width * window.height > 0x7FFF) return use.template operator()<MovingHistogram<u8, s32>>();
  return use.template operator()<MovingHistogram<u8, s16>>();
}

// Calls use(x, y, median) for `size` windows. The histograms are for columns along the longer side of the
// window, to have fewer of them: the image is turned where that is a row.
template <class Use>
void eachByteMedian(Image<const u8> bytes, Size window, Size size, char* memory, Use use) {
  withHistogram(window, [=]<class Histogram>() {
    if (window.width <= window.height)
      eachMedian<Histogram>({bytes.first, 1, bytes.step}, window, size, memory, use);
    else
      eachMedian<Histogram>(
          {bytes.first, bytes.step, 1}, {window.height, window.width}, {size.height, size.width}, memory,
          [=](std::ptrdiff_t y, std::ptrdiff_t x, ByteMedian median) { use(x, y, median); });
  });
}
std::ptrdiff_t bytesForByteMedians(Size window, Size size) {
  const std::ptrdiff_t width = window.width <= window.height ? size.width : size.height;
  const Size upright{smallest(window.width, window.height), 0};
  return width * sizeof(ByteMedian) +
         withHistogram(window, [=]<class Histogram>() { return Histogram::bytesFor(upright, width); });
}

// ---- Pixels of any type

std::ptrdiff_t areaOf(Size size) { return size.width * size.height; }

// A part of the image, with what stands beyond its edges.
template <class T>
struct Part {
  const BorderedImage<T>& src;
  std::ptrdiff_t x, y;
  Size size;
};

// Finds the orders of the pixels that have these ranks, without any memory: one byte after the other, from
// the highest on. Begins with found = 0, and changes the ranks to those among pixels with the same upper
// bytes.
template <int kCount, class T>
void findRanks(const Part<T>& part, std::ptrdiff_t (&ranks)[kCount], u64 (&found)[kCount]) {
  for (int shift = 8 * sizeof(T) - 8; shift >= 0; shift -= 8) {
    std::ptrdiff_t counts[kCount][256] = {};
    T pixels[256];
    for (std::ptrdiff_t y = 0; y < part.size.height; ++y)
      for (std::ptrdiff_t x = 0, n; x < part.size.width; x += n) {
        n = smallest(256, part.size.width - x);
        part.src.copyRow(pixels, part.x + x, part.y + y, n);
        for (std::ptrdiff_t i = 0; i < n; ++i) {
          const u64 upper = orderOf(pixels[i]) >> shift;
          for (int k = 0; k < kCount; ++k) counts[k][upper & 0xFF] += upper >> 8 == found[k];
        }
      }
    for (int k = 0; k < kCount; ++k) {
      int digit = 0;
      for (; ranks[k] >= counts[k][digit]; ++digit) ranks[k] -= counts[k][digit];
      found[k] = found[k] << 8 | digit;
    }
  }
}

// The median of a single window.
template <class T>
T medianOf(const Part<T>& window) {
  std::ptrdiff_t ranks[] = {areaOf(window.size) / 2};
  u64 found[] = {0};
  findRanks(window, ranks, found);
  return pixelOf<T>(found[0]);
}

// Which pixels of a block are sorted: see candidatesFor().
struct Candidates {
  bool areAll;
  std::ptrdiff_t most;  // how many there may be
  u64 ends[2] = {};     // where not all are, those are between these two

  bool have(u64 order) const { return areAll || (order > ends[0] && order < ends[1]); }
};

// The candidates of a block, sorted and cut into the groups 1 to 254. All lower pixels are group 0, and all
// higher ones group 255. Coordinate holds a column or a row: bytes do for most blocks, and leave room for
// larger ones.
template <class T, class Coordinate>
class RankedPixels {
  using Position = std::conditional_t<sizeof(Coordinate) == 1, u16, u32>;

 public:
  RankedPixels(Image<const T> pixels, Size size, const Candidates& candidates, char* memory)
      : pixels(pixels),
        size(size),
        lowest(pixelOf<T>(candidates.ends[0])),
        highest(pixelOf<T>(candidates.ends[1])),
        sorted(reinterpret_cast<Position*>(memory)) {
    Position* const spare = sorted + candidates.most + kAtOnce;
    const std::ptrdiff_t n = sortPositions(candidates, spare);
    groups = reinterpret_cast<u8*>(spare);  // which is free again
    if (!candidates.areAll) markOthers(candidates.ends[1]);
    groupSize = (n + 253) / 254;
    std::ptrdiff_t i = 0;
    for (int group = 1; i < n; ++group)
      for (const std::ptrdiff_t end = smallest(i + groupSize, n); i < end; ++i)
        groups[rowOf(sorted[i]) * size.width + columnOf(sorted[i])] = u8(group);
  }

  static std::ptrdiff_t bytesFor(Size size, const Candidates& candidates) {
    const std::ptrdiff_t list = (candidates.most + kAtOnce) * sizeof(Position), all = areaOf(size);
    return (list + (list > all ? list : all) + 63) & -64;  // what follows is aligned
  }

  // A byte for each pixel: the number of its group.
  Image<const u8> groupsOfPixels() const { return {groups, size.width}; }

  // The pixel of this rank among those of a group that are in the window at (x, y).
  ZEP_INLINE T find(std::ptrdiff_t x, std::ptrdiff_t y, Size window, int group, int rank) const {
    if (group == 0) return lowest;
    if (group == 255) return highest;
    const auto corner = coordinates(position(x, y)),
               last = coordinates(position(window.width - 1, window.height - 1));
    for (const Position* next = sorted + (group - 1) * groupSize;; next += kAtOnce) {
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

  // Sorts by one byte of the pixels after the other, from the lowest on. Returns how many there are.
  std::ptrdiff_t sortPositions(const Candidates& candidates, Position* spare) const {
    u32 starts[sizeof(T)][256] = {};
    Position* next = sorted;
    for (std::ptrdiff_t y = 0; y < size.height; ++y)
      for (std::ptrdiff_t x = 0; x < size.width; ++x) {
        const u64 order = orderOf(pixels.row(y)[x]);
        if (!candidates.have(order)) continue;
        *next++ = position(x, y);
        for (std::size_t i = 0; i < sizeof(T); ++i) ++starts[i][order >> 8 * i & 0xFF];
      }
    const std::ptrdiff_t n = next - sorted;
    Position* positions = sorted;
    for (std::size_t i = 0; i < sizeof(T) && n > 0; ++i) {
      const auto digitAt = [=, this](Position position) {
        return orderOf(pixelAt(position)) >> 8 * i & 0xFF;
      };
      if (starts[i][digitAt(positions[0])] == n) continue;  // all are alike
      u32 sum = 0;
      for (u32& start : starts[i]) sum += std::exchange(start, sum);
      for (std::ptrdiff_t k = 0; k < n; ++k) spare[starts[i][digitAt(positions[k])]++] = positions[k];
      std::swap(positions, spare);
    }
    if (positions != sorted) __builtin_memcpy(sorted, positions, n * sizeof(Position));
    return n;
  }

  // Gives a group to all pixels that are not sorted, and one to the others for now.
  void markOthers(u64 high) const {
    for (std::ptrdiff_t y = 0; y < size.height; ++y)
      for (std::ptrdiff_t x = 0; x < size.width; ++x)
        groups[y * size.width + x] = orderOf(pixels.row(y)[x]) < high ? 0 : 255;
  }

  const Image<const T> pixels;
  const Size size;
  const T lowest, highest;  // the medians that are in group 0 or 255
  Position* const sorted;
  std::ptrdiff_t groupSize;
  u8* groups;
};

// ---- Blocks

// Calls use with a coordinate that suits a block.
template <class Use>
auto withCoordinate(Size block, Use use) {
  return block.width <= 256 && block.height <= 256 ? use(u8()) : use(u16());
}

// How much of the memory a block takes: the copy of its pixels with their border comes first.
template <class T>
std::ptrdiff_t bytesOfCopy(Size pixels) {
  return (areaOf(pixels) * sizeof(T) + 63) & -64;
}
template <class T>
std::ptrdiff_t bytesForBlock(Size window, Size size, const Candidates& candidates) {
  const Size all = pixelsUnder(window, size);
  const std::ptrdiff_t bytes = bytesOfCopy<T>(all) + bytesForByteMedians(window, size);
  if (sizeof(T) == 1) return bytes;
  return bytes + withCoordinate(all, [&]<class Coordinate>(Coordinate) {
           return RankedPixels<T, Coordinate>::bytesFor(all, candidates);
         });
}

// Windows that are much larger than their block have most pixels in common. Where each misses m of them, only
// m + 1 can be a median: all others are too low or too high for any window. Where the memory has no room for
// lists of all pixels, only those are sorted, unless they are so many that a smaller block is faster.
template <class T>
Candidates candidatesFor(Size window, Size size, std::ptrdiff_t bytes) {
  const std::ptrdiff_t all = areaOf(pixelsUnder(window, size)), missed = all - areaOf(window);
  const Candidates usual{true, all};
  if (missed > all / 4 * 3 || bytesForBlock<T>(window, size, usual) <= bytes) return usual;
  return {false, missed};
}

// The medians of a block. block: all pixels under its windows.
template <class T>
void mediansOfBlock(const Part<T>& block, Image<T> dst, Size window, Size size, MedianMemory memory) {
  const auto put = [=](std::ptrdiff_t x, std::ptrdiff_t y, T median) { Element{x}.put(dst.row(y), median); };
  Workspace work(memory.first);
  const Image<const T> pixels = block.src.copy(block.x, block.y, block.size, work);
  char* const rest = memory.first + bytesOfCopy<T>(block.size);
  if constexpr (sizeof(T) == 1) {
    eachByteMedian(pixels, window, size, rest, [=](std::ptrdiff_t x, std::ptrdiff_t y, ByteMedian median) {
      put(x, y, T(median.value));
    });
  } else {
    Candidates candidates = candidatesFor<T>(window, size, memory.bytes);
    std::ptrdiff_t ranks[] = {areaOf(window) / 2, areaOf(window) / 2 + candidates.most};
    if (!candidates.areAll) findRanks(block, ranks, candidates.ends);
    withCoordinate(block.size, [&]<class Coordinate>(Coordinate) {
      const RankedPixels<T, Coordinate> ranked(pixels, block.size, candidates, rest);
      eachByteMedian(ranked.groupsOfPixels(), window, size, rest + ranked.bytesFor(block.size, candidates),
                     [&](std::ptrdiff_t x, std::ptrdiff_t y, ByteMedian median) {
                       put(x, y, ranked.find(x, y, window, median.value, median.rank));
                     });
    });
  }
}

// ---- Images

// The largest block of results that the memory has room for, or a single result.
template <class T>
Size largestBlock(Size mask, Size area, std::ptrdiff_t bytes) {
  const auto most = [](std::ptrdiff_t side) { return side < 128 ? 128 : side; };
  Size block{smallest(area.width, most(mask.width)), smallest(area.height, most(mask.height))};
  const auto hasRoom = [&] {
    const Size pixels = pixelsUnder(mask, block);
    return pixels.width < 0x8000 && pixels.height < 0x8000 &&
           bytesForBlock<T>(mask, block, candidatesFor<T>(mask, block, bytes)) <= bytes;
  };
  while (areaOf(block) > 1 && !hasRoom()) {
    std::ptrdiff_t& longer = block.width < block.height ? block.height : block.width;
    longer = (longer + 1) / 2;
  }
  return block;
}

}  // namespace

template <class T>
void findMediansByRank(const MedianRows<T>& wanted, MedianMemory memory) {
  const auto& [src, mask, top, height, dst] = wanted;
  const Size area{src.size.width, height};
  const auto findBlock = [&](std::ptrdiff_t x, std::ptrdiff_t y, Size size) {
    const Part<T> block{src, x - src.reach.left, top + y - src.reach.top, pixelsUnder(mask, size)};
    if (areaOf(size) == 1)
      Element{x}.put(dst.row(y), medianOf(block));
    else
      mediansOfBlock(block, dst.from(x, y), mask, size, memory);
  };
  eachBlock(area, largestBlock<T>(mask, area, memory.bytes), findBlock);
}
template void findMediansByRank(const MedianRows<u8>&, MedianMemory);
template void findMediansByRank(const MedianRows<u16>&, MedianMemory);
template void findMediansByRank(const MedianRows<s16>&, MedianMemory);
template void findMediansByRank(const MedianRows<float>&, MedianMemory);
template void findMediansByRank(const MedianRows<double>&, MedianMemory);

}  // namespace zep::ZEP_VARIANT
