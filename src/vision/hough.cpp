// Straight lines, by the Hough transform. Every set pixel votes, at each angle, for the line through it: for
// the cell of its distance from the first pixel. Cells with more votes than their neighbours are lines.
#include "filters/filter.h"
#include "primitives/scalar_math.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr double kHalfTurn = 3.14159;  // the last angle, a little less than the true one

// The votes of an angle, and the angles.
struct Grid {
  ZepRhoTheta step;
  s32 cells, lastAngle;
  s32 middle;  // the cell of distance 0

  ZepRhoTheta line(s32 cell, s32 angle) const { return {float(cell - middle) * step.rho, thetaOf(angle)}; }
  float thetaOf(s32 angle) const { return float(angle) * step.theta; }
};

ZepStatus makeGrid(Size size, ZepRhoTheta step, Grid& grid) {
  const float cells = float(2 * (size.width + size.height) + 1) / step.rho;
  const double angles = kHalfTurn / step.theta;
  const bool fits = step.rho > 0 && step.theta > 0 && cells < 0x1p31f && angles < 0x1p31;
  if (!fits) return zepStsBadArgErr;
  grid = {step, s32(cells), s32(angles), (s32(cells) - 1) / 2};
  return zepStsNoErr;
}

// ---- Points

// The set pixels of an image, column and row in one number. That holds every image for which a work buffer
// can be had.
struct Points {
  int columnBits;
  const u32 *first, *end;
};

Points collectPoints(Size size, Image<const u8> image, u32* first) {
  const int columnBits = 32 - __builtin_clz(u32(size.width));
  u32* end = first;
  for (std::ptrdiff_t y = 0; y < size.height; ++y)
    scanRow<16>(size.width, [&, row = image.row(y)](auto at) {
      for (u64 set = laneBits(at(row) != 0); set; set &= set - 1)
        *end++ = u32(y) << columnBits | u32(at.i + __builtin_ctzll(set));
    });
  return {columnBits, first, end};
}

// ---- Votes

// The cells that may get votes.
struct Range {
  s32 low, high;
};

// One vote for each point. cellOf(x, y) takes vectors of points.
template <class F>
void vote(Points points, Range range, F cellOf, s32* votes) {
  constexpr std::ptrdiff_t kPlaces = 12, kAtOnce = 85 * kPlaces;
  s32 cells[kAtOnce];
  for (std::ptrdiff_t n; points.first < points.end; points.first += n) {
    n = smallest(points.end - points.first, kAtOnce);
    mapRow<u32>(cells, n, [=](auto at) {
      const auto point = at(points.first);
      const auto x = as<s32>(point & ((1u << points.columnBits) - 1)),
                 y = as<s32>(point >> points.columnBits);
      return min(max(cellOf(x, y), range.low - 1), range.high + 1);
    });
    // Neighbours often vote for the same cell, and each vote would wait for the one before: so they are taken
    // from distant places in turn, of which there are enough that none waits.
    const auto count = [&](std::ptrdiff_t apart) ZEP_INLINE_LAMBDA {
      for (std::ptrdiff_t i = 0; i < apart; ++i)
        for (int place = 0; place < kPlaces; ++place) ++votes[cells[i + place * apart]];
    };
    if (n == kAtOnce)
      count(kAtOnce / kPlaces);  // a constant distance takes no registers
    else
      count(n / kPlaces);
    for (std::ptrdiff_t i = n / kPlaces * kPlaces; i < n; ++i) ++votes[cells[i]];
  }
  votes[range.low - 1] = votes[range.high + 1] = 0;  // what was out of range
}

// ---- Lines

struct Line {
  s32 votes, cell, angle;
};

// The strongest lines, the first of them first; of equal ones the one that was found first.
struct Lines {
  Line* lines;
  s32 capacity;
  s32 threshold;  // a line needs more votes
  s32 count = 0;

  void add(Line line) {
    if (line.votes <= threshold) return;
    s32 i = count < capacity ? count++ : capacity - 1;
    for (; i > 0 && lines[i - 1].votes < line.votes; --i) lines[i] = lines[i - 1];
    lines[i] = line;
    if (count == capacity && lines[count - 1].votes > threshold) threshold = lines[count - 1].votes;
  }
};

// Cells with more votes than those before them, and no fewer than those behind.
void findLines(const s32* const* angles, s32 cells, s32 angle, Lines& lines) {
  const s32 *const before = angles[0], *const votes = angles[1], *const behind = angles[2];
  const s32 threshold = lines.threshold;  // may rise meanwhile
  scanRow<16>(cells, [&, threshold](auto at) {
    const auto here = at(votes);
    const auto isStrong = here > threshold;
    if (!any(isStrong)) return;
    const auto isPeak =
        (here > at(votes - 1)) & (here >= at(votes + 1)) & (here > at(before)) & (here >= at(behind));
    for (u64 peaks = laneBits(isStrong & isPeak); peaks; peaks &= peaks - 1) {
      const s32 cell = s32(at.i + __builtin_ctzll(peaks));
      lines.add({votes[cell], cell, angle});
    }
  });
}

// ---- Exports

ZepStatus makeGrid(int srcStep, ZepRoiSize size, ZepRhoTheta delta, int threshold, int maxLineCount,
                   Grid& grid) {
  if (srcStep <= 0) return zepStsStepErr;
  if (size.width <= 0 || size.height <= 0 || maxLineCount <= 0) return zepStsSizeErr;
  const bool isTooCoarse = delta.rho > float(s64(size.width) + size.height) || delta.theta > kHalfTurn;
  return isTooCoarse || threshold <= 0 ? zepStsBadArgErr : makeGrid(size, delta, grid);
}

// region: the lowest and the highest line to be found, or null for all of them.
void houghLines(const Grid& grid, Size size, Image<const u8> image, const ZepRhoTheta* region, Lines lines,
                ZepRhoTheta* found, s32* count, Workspace work) {
  Range range{0, grid.cells - 1};
  if (region) {
    const auto cellOf = [&](float rho, s32 lowest, s32 highest) {
      const float cell = rho / grid.step.rho + float(grid.middle);
      return cell <= float(lowest) ? lowest : cell >= float(highest) ? highest : s32(cell);
    };
    range = {cellOf(region[0].rho, 0, grid.cells), cellOf(region[1].rho, -1, grid.cells - 1)};
  }

  // Three angles at a time, with an empty cell at both ends.
  const Size ring{grid.cells + 2, 3};
  s32* const cells = work.take<s32>(ring.width * ring.height, alignof(s32));
  fillImage({ring.width * ring.height, 1}, 0, Image<s32>{cells, 0});
  lines.lines = work.take<Line>(lines.capacity);
  const Points points = collectPoints(size, image, work.take<u32>(0));

  const double scale = double(1.0f / grid.step.rho) * 1024;  // cells have ten binary places
  float theta = 0;
  const auto voteAt = [&](std::ptrdiff_t angle, s32* votes) {
    fillImage({grid.cells, 1}, 0, Image<s32>{votes, 0});
    if (angle < 0 || angle > grid.lastAngle) return;
    const s32 cosine = s32(s64(zepsScalarCos_64f(theta) * scale)),
              sine = s32(s64(zepsScalarSin_64f(theta) * scale));
    theta += grid.step.theta;
    const auto cellOf = [middle = grid.middle](auto distance) { return ((distance + 512) >> 10) + middle; };
    if (!region) {
      vote(
          points, range,
          [=](auto x, auto y) {
            return cellOf(round(convert<float>(x) * float(cosine) + convert<float>(y) * float(sine)));
          },
          votes);
    } else if (const float t = grid.thetaOf(s32(angle));
               region[0].theta <= t && t <= region[1].theta && range.low <= range.high) {
      vote(
          points, range, [=](auto x, auto y) { return cellOf(x * cosine + y * sine); }, votes);
    }
  };
  const s32* window[3] = {};
  slideRows(
      grid.lastAngle + std::ptrdiff_t{1}, 3, Image<s32>{cells + 1, ring.width * 4}, window,
      [](std::ptrdiff_t angle) { return angle; }, voteAt,
      [&](std::ptrdiff_t angle, const s32* const* angles) {
        findLines(angles, grid.cells, s32(angle), lines);
      });

  for (s32 i = 0; i < lines.count; ++i) found[i] = grid.line(lines.lines[i].cell, lines.lines[i].angle);
  *count = lines.count;
}

}  // namespace

ZepStatus zepiHoughLineGetSize_8u_C1R(ZepRoiSize roiSize, ZepRhoTheta delta, int maxLineCount,
                                      int32_t* pBufferSize) {
  if (const ZepStatus error = checkImages(roiSize, pBufferSize)) return error;
  Grid grid;
  if (const ZepStatus error = makeGrid(roiSize, delta, grid)) return error;
  const Bytes size = Bytes(roiSize.height) * (4 * Bytes(roiSize.width) + 64) + 16 * Bytes(maxLineCount) +
                     8 * Bytes(grid.lastAngle) + 16 * Bytes(grid.cells) + 296;
  return reportSize(size, pBufferSize);
}

ZepStatus zepiHoughLine_8u32f_C1R(const u8* pSrc, int srcStep, ZepRoiSize roiSize, ZepRhoTheta delta,
                                  int threshold, ZepRhoTheta* pLine, int maxLineCount, int32_t* pLineCount,
                                  u8* pBuffer) {
  if (!pSrc || !pLine || !pLineCount || !pBuffer) return zepStsNullPtrErr;
  Grid grid;
  if (const ZepStatus error = makeGrid(srcStep, roiSize, delta, threshold, maxLineCount, grid)) return error;
  houghLines(grid, roiSize, {pSrc, srcStep}, nullptr, {nullptr, maxLineCount, threshold}, pLine, pLineCount,
             Workspace(pBuffer));
  return zepStsNoErr;
}

ZepStatus zepiHoughLine_Region_8u32f_C1R(const u8* pSrc, int srcStep, ZepRoiSize roiSize, ZepRhoTheta* pLine,
                                         ZepRhoTheta* dstRoi, int maxLineCount, int32_t* pLineCount,
                                         ZepRhoTheta delta, int threshold, u8* pBuffer) {
  if (!pSrc || !pLine || !pLineCount || !pBuffer || !dstRoi) return zepStsNullPtrErr;
  Grid grid;
  if (const ZepStatus error = makeGrid(srcStep, roiSize, delta, threshold, maxLineCount, grid)) return error;
  if (!(dstRoi[0].theta <= dstRoi[1].theta && dstRoi[0].rho <= dstRoi[1].rho)) {
    *pLineCount = 0;
    return zepStsRangeErr;
  }
  for (ZepRhoTheta* corner : {dstRoi, dstRoi + 1}) {
    if (!(corner->theta > 0)) corner->theta = 0;
    if (corner->theta > kHalfTurn) corner->theta = float(kHalfTurn);
  }
  houghLines(grid, roiSize, {pSrc, srcStep}, dstRoi, {nullptr, maxLineCount, threshold}, pLine, pLineCount,
             Workspace(pBuffer));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
