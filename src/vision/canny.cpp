// Canny's edges: pixels whose gradient is the strongest along its own direction (non-maximum suppression).
// Those with strong gradients count, and all that are joined to them (hysteresis).
#include "filters/filter.h"
#include "primitives/sizes.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

struct Gradients {
  const float *dx, *dy;  // a row of each
};

// The sum of both sizes, rounded as the caller's thread does it, or 0 below the lower threshold.
void measureRow(Gradients row, float low, float* strengths, std::ptrdiff_t width) {
  mapRow(strengths, width, [=](auto at) {
    const auto strength = abs(at(row.dx)) + abs(at(row.dy));
    return select(strength < low, 0, strength);
  });
}

// Where the strength is greater than that of both neighbours in the direction of the gradient. Of equals in a
// row or a column the first one is, on a diagonal none.
template <class At>
ZEP_INLINE auto areGreatest(At at, Gradients row, const float* const* strengths) {
  constexpr float kTan22 = 0.41421357f, kTan67 = 2.4142137f;
  const float *const above = strengths[0], *const here = strengths[1], *const below = strengths[2];
  const auto dx = at(row.dx), dy = at(row.dy), strength = at(here);
  const auto isVertical = abs(dx) * kTan67 < abs(dy), isHorizontal = abs(dy) < abs(dx) * kTan22;
  const decltype(isVertical) pointsDown((as<s32>(dx ^ dy) >= 0).r);  // from the left to the right
  const auto diagonal =
      max(select(pointsDown, at(above - 1), at(above + 1)), select(pointsDown, at(below + 1), at(below - 1)));
  const auto before = select(isVertical, at(above), select(isHorizontal, at(here - 1), diagonal));
  const auto after = select(isVertical, at(below), select(isHorizontal, at(here + 1), diagonal));
  return (before < strength) & (after <= strength);
}

// What is known of the pixels: an image in a frame of kNothing.
enum Mark : u8 { kNothing, kCandidate, kEdge };

struct EdgeMap {
  u8* marks;
  std::ptrdiff_t stride;
  u32* found;        // edges whose neighbours have not been looked at, as places in the map
  u32* end = found;  // of them

  Image<u8> image() const { return {marks + stride + 1, stride}; }

  void addEdge(u8* mark) {
    *mark = kEdge;
    *end++ = u32(mark - marks);
  }
  // Candidates beside an edge are edges too.
  void followEdges() {
    const std::ptrdiff_t neighbours[] = {-stride - 1, -stride,    -stride + 1, -1,
                                         1,           stride - 1, stride,      stride + 1};
    while (end != found) {
      u8* const mark = marks + *--end;
      for (const std::ptrdiff_t neighbour : neighbours)
        if (mark[neighbour] == kCandidate) addEdge(mark + neighbour);
    }
  }
};

void markRow(Gradients row, const float* const* strengths, float high, std::ptrdiff_t width, u8* marks,
             EdgeMap& map) {
  scanRow<kLanes<s32>>(width, [&](auto at) {
    const auto strength = at(strengths[1]);
    if (!any(strength > 0)) return;
    const auto candidates = areGreatest(at, row, strengths);
    const u64 strong = laneBits(candidates & (strength > high));
    for (u64 left = laneBits(candidates); left; left &= left - 1) {
      const int i = __builtin_ctzll(left);
      if (strong >> i & 1)
        map.addEdge(marks + at.i + i);
      else
        marks[at.i + i] = kCandidate;
    }
  });
}

}  // namespace

ZepStatus zepiCannyGetSize(ZepRoiSize roiSize, int32_t* pBufferSize) {
  if (const ZepStatus error = checkImages(roiSize, pBufferSize)) return error;
  const bool isLarge = roiSize.width > 65532 || roiSize.height > 65532;
  const Bytes pixels = (Bytes(roiSize.width) + 2) * (Bytes(roiSize.height) + 2);
  return reportSize((isLarge ? 9 : 5) * pixels + 16 * Bytes(roiSize.width) + 160, pBufferSize);
}

ZepStatus zepiCanny_32f8u_C1R(const float* pSrcDx, int srcDxStep, const float* pSrcDy, int srcDyStep,
                              uint8_t* pDstEdges, int dstEdgeStep, ZepRoiSize roiSize, float lowThresh,
                              float highThresh, uint8_t* pBuffer) {
  if (const ZepStatus error = checkImages(roiSize, pSrcDx, pSrcDy, pDstEdges, pBuffer)) return error;
  const auto [width, height] = Size(roiSize);
  if (srcDxStep < 4 * width || srcDyStep < 4 * width || dstEdgeStep < width) return zepStsStepErr;
  if (srcDxStep % 4 || srcDyStep % 4) return zepStsNotEvenStepErr;
  if (lowThresh < 0 || lowThresh > highThresh) return zepStsBadArgErr;

  // One more than an edge needs, as loads beside the vectors that were just stored would have to wait.
  constexpr std::ptrdiff_t kRows = 4;
  const Size framed{width + 2, height + 2};
  Workspace work(pBuffer);
  const Image<u8> marks = work.takeImage<u8>(framed);
  fillImage(framed, u8{kNothing}, marks);
  float* const strengths = work.take<float>(kRows * framed.width, alignof(float));
  fillImage({kRows * framed.width, 1}, 0.0f, {strengths, 0});  // for the ends of the rows
  EdgeMap map{marks.first, framed.width, work.take<u32>(0)};

  const Image<const float> dx{pSrcDx, srcDxStep}, dy{pSrcDy, srcDyStep};
  const auto gradients = [=](std::ptrdiff_t y) { return Gradients{dx.row(y), dy.row(y)}; };
  const Axis rows{Border::constant, 0, height};
  const float* window[kRows] = {};
  slideRows(
      height, kRows, Image<float>{strengths + 1, 4 * framed.width}, window, rows,
      [=](std::ptrdiff_t y, float* row) {
        if (rows.has(y))
          measureRow(gradients(y), lowThresh, row, width);
        else
          fillImage({width, 1}, 0.0f, {row, 0});
      },
      [&](std::ptrdiff_t y, const float* const* around) {
        markRow(gradients(y), around, highThresh, width, map.image().row(y), map);
      });
  map.followEdges();
  mapImage(
      roiSize, [](auto mark) { return select(mark == kEdge, 255, 0); }, Image<u8>{pDstEdges, dstEdgeStep},
      Image<const u8>(map.image()));
  return zepStsNoErr;
}

}  // namespace zep::ZEP_VARIANT
