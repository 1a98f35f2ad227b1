// Means of floats. The order in which they are added:
//
//   variant 0       each sum of a row from the one before (RunningSums); in place, columns first
//   variants 1 to 4 float_box_orders.h, a table; rows of few windows as variant 0
//   variant 5       none that callers could rely on
#include "filters/float_box.h"

#include "simd/constants.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// ---- Variants 0 to 4

// A template, so that only variants that do so compile it: the tables have no orders for others.
template <class P>
static void averageSideBySide(const P& piece, Size mask, bool isInPlace) {
  const int window = int(mask.width);
  if (window % 2 && window < 2 * kFloats)
    withConstant<0, kFloats - 1>(window / 2, [&](auto half) {
      sumPiece<WindowMethod{0, 2 * half + 1}>(piece, mask, isInPlace);
    });
  else if (window >= kFloats)
    sumWideWindows(piece, mask, isInPlace);
  else if (window == 4)  // 2, 4 and 6, where registers have eight lanes
    sumPiece<WindowMethod{4, 0}>(piece, mask, isInPlace);
  else
    sumPiece<WindowMethod{4, 2}>(piece, mask, isInPlace);
}

static void averagePiece(const Piece<float, float>& piece, Size mask, bool isInPlace) {
  const int window = int(mask.width);
  if (kVariant == 0 && isInPlace)
    return runDownColumns(piece, mask, [factor = factorOf(mask)](auto sums) { return sums * factor; });
  if (mask.height == 1) return sumSingleRows(piece, window, isInPlace);
  if (window == 1) return sumPiece<WindowMethod{0, 1}>(piece, mask, isInPlace);
  if constexpr (kAddsSideBySide)
    if (piece.size.width > kFloats && piece.size.height > 1) return averageSideBySide(piece, mask, isInPlace);
  sumPiece<WindowMethod{1, 0}>(piece, mask, isInPlace);
}

// ---- Variant 5

// The sums of each row wait in a ring, times the factor of the mean already. A result is the one above it
// plus the sum that enters, less the sum that leaves. From time to time it is a sum of all rows again, so
// that errors do not grow, and infinities end.
static constexpr std::ptrdiff_t kRowsUntilFreshSum = 35;

// Calls use(sum), where sum(at) gives the sums of windows of `row`. Wide ones are put together from sums of
// half the width, in `halves`. As nothing is ever subtracted, an infinity stays where it belongs. `use` is
// not copied: reading what was just stored would take longer than a short row.
template <class Use>
static void withWindowSums(const float* row, std::ptrdiff_t width, std::ptrdiff_t window, float* halves,
                           const Use& use) {
  constexpr int N = kLanes<float>;
  std::ptrdiff_t done = window;
  int doublings = 0;
  for (; done > 7; done /= 2) ++doublings;
  const auto begin = [&]<int kCount>(std::integral_constant<int, kCount>) {
    const auto sum = [=](auto at) {
      auto pixels = at(row);
      for (int i = 1; i < kCount; ++i) pixels += at(row + i);
      return pixels;
    };
    if (!doublings)
      use(sum);
    else if constexpr (kCount > 3)
      scanRow<N>(width + window - kCount, [=](auto at) { at.put(halves, sum(at)); });
  };
  withConstant<1, 7>(int(done), begin);
  while (doublings--) {
    const float *const other = halves + done, *const oddPixel = row + 2 * done;
    const auto twice = [=](auto at) { return at(halves) + at(other); };
    const auto twiceAndOne = [=](auto at) { return twice(at) + at(oddPixel); };
    done = window >> doublings;
    if (!doublings) return done % 2 ? use(twiceAndOne) : use(twice);
    scanRow<N>(width + window - done,
               [=, isOdd = done % 2](auto at) { at.put(halves, isOdd ? twiceAndOne(at) : twice(at)); });
  }
}

// An upright strip of the image.
static void filterStrip(const BorderedImage<float>& src, Image<float> dst, Size mask, std::ptrdiff_t x,
                        std::ptrdiff_t width, bool isInPlace, Workspace work) {
  constexpr int N = kLanes<float>;
  const float factor = factorOf(mask);
  const std::ptrdiff_t first = x - src.reach.left, columns = width + mask.width - 1;
  const bool needsCopy = !src.columns.has(first) || !src.columns.has(first + columns - 1) ||
                         (isInPlace && mask.height == 1);  // results replace what later windows read
  Image<float> ring{};
  if (mask.height > 1) {
    ring.step = (width + N - 1) / N * N * sizeof(float);
    ring.first = work.take<float>(mask.height * ring.step / sizeof(float), 64);
  }
  float* const copy = work.take<float>(columns);
  float* const halves = work.take<float>(columns);
  dst = dst.from(x, 0);
  // Rows whose windows need a border above begin anew, and so do those that need one below, or none.
  const Reach border = usualCut(src) == Cut::none ? Reach{0, 0, 0, 0} : borderOf(src);
  const auto isFresh = [above = border.top, below = src.size.height - border.bottom](std::ptrdiff_t y) {
    const std::ptrdiff_t first = y < above ? 0 : y < below ? above : below;
    return (y - first) % kRowsUntilFreshSum == 0;
  };
  std::ptrdiff_t copied = PTRDIFF_MAX;  // the row in `copy`: above and below an image it is often the same

  for (std::ptrdiff_t i = 0; i < src.size.height + mask.height - 1; ++i) {
    const std::ptrdiff_t place = src.rows(i - src.reach.top), y = i - mask.height + 1;
    const float* row = copy;
    if (!needsCopy && place != kNoPixel) {
      row = src.image.row(place) + first;
    } else if (place != copied) {
      src.copyRow(copy, first, i - src.reach.top, columns);
      copied = place;
    }
    float *const kept = ring.row(i % mask.height), *const results = dst.row(y);

    if (mask.height == 1) {
      withWindowSums(row, width, mask.width, halves, [=](auto sum) {
        scanRow<N>(width, [=](auto at) { at.put(results, sum(at) * factor); });
      });
    } else if (y > 0 && !isFresh(y)) {
      const float *const above = dst.row(y - 1), *const next = src.image.row(i - src.reach.top + 1) + first;
      const float* const nextResults = dst.row(y + 2);
      withWindowSums(row, width, mask.width, halves, [=](auto sum) {
        scanRow<N>(width, [=](auto at) {
          __builtin_prefetch(next + at.i);  // large images: both rows are on their way when their turn comes
          __builtin_prefetch(nextResults + at.i, 1);
          const auto entering = sum(at) * factor;
          at.put(results, entering + (at(above) - at(kept)));
          at.put(kept, entering);
        });
      });
    } else {
      withWindowSums(row, width, mask.width, halves, [=](auto sum) {
        scanRow<N>(width, [=](auto at) {
          auto total = sum(at) * factor;
          at.put(kept, total);
          if (y < 0) return;
          for (std::ptrdiff_t j = 0; j < mask.height; ++j)
            if (const float* const other = ring.row(j); other != kept) total += at(other);
          at.put(results, total);
        });
      });
    }
  }
}

static void filterByRing(const BorderedImage<float>& src, Image<float> dst, Size mask, bool isInPlace,
                         Workspace work) {
  constexpr std::ptrdiff_t kWidth = 512;  // the rows of a strip stay in the first cache
  std::ptrdiff_t x = 0;
  if (!isInPlace)
    for (; src.size.width - x >= kWidth * 3 / 2; x += kWidth)
      filterStrip(src, dst, mask, x, kWidth, false, work);
  filterStrip(src, dst, mask, x, src.size.width - x, isInPlace, work);
}

ZepStatus zepiFilterBoxBorder_32f_C1R(const float* pSrc, int srcStep, float* pDst, int dstStep,
                                      ZepRoiSize roiSize, ZepRoiSize maskSize, ZepBorderType borderType,
                                      const float* pBorderValue, u8* pBuffer) {
  return filterBox(pSrc, srcStep, pDst, dstStep, roiSize, maskSize, borderType, pBorderValue, pBuffer,
                   [](const BoxCall<float>& call) {
                     if constexpr (kVariant < 5) {
                       call.inPieces([&](const Piece<float, float>& piece, bool isInPlace) {
                         averagePiece(piece, call.mask, isInPlace);
                       });
                     } else {
                       BoxCall<float> parts = call;  // sides in memory belong to the middle
                       if (parts.cut == Cut::sides) parts.cut = Cut::border;
                       parts.inTasks(!call.isInPlace, [&](const Task<float>& task, bool) {
                         filterByRing(task.src, task.dst, call.mask, task.isInPlace, task.work);
                       });
                     }
                   });
}

}  // namespace zep::ZEP_VARIANT
