// What all filters stand on, proved by two small ones: sums of windows, and the same sums by rows and
// columns.
#include "filters/filter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "support/guarded.h"
#include "support/pictures.h"

namespace zep::ZEP_VARIANT {
namespace {

// Checks the common ground of all filters by comparing window sums with slow ones added pixel by
// pixel. A Scene owns a picture in guarded memory and works out the expected sums itself;
// sumWindows then goes through filterPieces with several cuts, and sumRowsAndColumns through
// slideRows with a ring of row sums. Expected sums must be taken before a filter runs, since runs
// in place overwrite the picture. In a border, the low four bits choose how missing pixels are
// made up, and the high four name the sides where real ones lie in memory.
constexpr int kReplicate = 1, kMirror = 3, kConstant = 6;
constexpr int kTop = 0x10, kBottom = 0x20, kLeft = 0x40, kRight = 0x80, kAllSides = 0xF0;

TEST(Filter, ReadsRowsWithTheirBorder) {
  constexpr int kValue = 99;
  struct Case {
    int width, taps, border;
    std::vector<int> row;  // the places of the pixels that stand there
  };
  const Case cases[] = {
      {4, 3, kMirror, {1, 0, 1, 2, 3, 2}},
      {2, 5, kMirror, {0, 1, 0, 1, 0, 1}},
      {1, 5, kMirror, {0, 0, 0, 0, 0}},
      {3, 5, kReplicate, {0, 0, 0, 1, 2, 2, 2}},
      {1, 5, kMirror | kLeft, {-2, -1, 0, -1, -2}},
      {3, 7, kMirror | kLeft, {-3, -2, -1, 0, 1, 2, 1, 0, -1}},
      {1, 4, kMirror | kLeft, {-1, 0, -1, 0}},  // not pixel -2, which nobody promised
      {2, 5, kConstant | kRight, {kValue, kValue, 0, 1, 2, 3}},
      {1, 5, kAllSides, {-2, -1, 0, 1, 2}},
  };
  // places[10] is 0, so each pixel holds its own position, also those before the row: the pixel at
  // -3 holds -3. A copied row thus names the place that each number came from.
  std::vector<int> places(20);
  for (int i = 0; i < 20; ++i) places[i] = i - 10;
  for (const Case& c : cases) {
    // With an even number of taps the reach is longer to the right: four taps reach 1 to the left
    // and 2 to the right, so that row begins at -1.
    const Reach reach = reachOf({c.taps, 1});
    const BorderedImage<int> image({places.data() + 10, 0}, {c.width, 1}, c.border, reach, kValue);
    std::vector<int> row(c.width + c.taps - 1);
    image.copyRow(row.data(), -reach.left, 0, std::ptrdiff_t(row.size()));
    EXPECT_EQ(row, c.row) << c.width << " pixels, " << c.taps << " taps, border 0x" << std::hex << c.border;
  }
}

// Sums are exact here, so every way to add gives the same.
void sumWindows(const BorderedImage<float>& src, Size mask, Image<float> dst, Cut cut, Workspace work,
                bool inPlace) {
  const auto filter = [=](Piece<float, float> piece) {
    // Where the piece replaces its source, windows further down still read the old pixels of up to
    // reach.top rows above their own, so finished rows have to wait before they are written.
    LateRows<float> results(piece.dst, piece.size, piece.replacesSource, reachOf(mask).top, piece.work);
    for (std::ptrdiff_t y = 0; y < piece.size.height; ++y)
      mapRow(results.from(y).first, piece.size.width, [=](auto at) {
        auto sum = at(piece.src.row(y));
        // Pixel i of a window stands in row i / width and column i % width: in a 5 x 3 mask, 7 is
        // row 1, column 2.
        for (int i = 1; i < mask.width * mask.height; ++i)
          sum += at(piece.src.row(y + i / mask.width) + i % mask.width);
        return sum;
      });
  };
  filterPieces(src, dst, cut, work, filter, inPlace);
}

void sumRowsAndColumns(const BorderedImage<float>& src, Size mask, Image<float> dst, Workspace work) {
  const std::ptrdiff_t width = src.size.width;
  const float* window[8];
  float* const row = work.take<float>(width + mask.width - 1);
  // The ring keeps the sums of mask.height rows. That is what lets dst be the source itself: when
  // a row is overwritten, its sums are still there for the windows below.
  const Image<float> ring = work.takeImage<float>({width, mask.height});
  const auto standsAt = [&](std::ptrdiff_t y) {  // rows that the image does not hold are made again
    const std::ptrdiff_t other = src.rows(y);
    return other >= 0 && other < src.size.height ? other : y;
  };
  const auto make = [&](std::ptrdiff_t y, float* to) {
    src.copyRow(row, -src.reach.left, y, width + mask.width - 1);
    mapRow(to, width, [=](auto at) {
      auto sum = at(row);
      for (int i = 1; i < mask.width; ++i) sum += at(row + i);
      return sum;
    });
  };
  const auto use = [&](std::ptrdiff_t y, const float* const* rows) {
    mapRow(dst.row(y), width, [=](auto at) {
      auto sum = at(rows[0]);
      for (int i = 1; i < mask.height; ++i) sum += at(rows[i]);
      return sum;
    });
  };
  slideRows(src.size.height, mask.height, ring, window, standsAt, make, use);
}

// An image between pixels that may be read only where the border argument says so.
struct Scene {
  Size size, mask;
  int border;
  // From here on members are computed from those above them, so their order matters: reach needs
  // mask, the margins need border and reach, and pixels needs all four margins.
  Reach reach = reachOf(mask);
  int left = border & kLeft ? reach.left : 0, right = border & kRight ? reach.right : 0;
  int top = border & kTop ? reach.top : 0, bottom = border & kBottom ? reach.bottom : 0;
  Guarded<float> pixels{int(left + size.width + right), int(top + size.height + bottom), Edge::right};
  Image<float> image = Image<float>{pixels.data, pixels.step}.from(left, top);
  static constexpr float kValue = 50;

  Scene(Size size, Size mask, int border) : size(size), mask(mask), border(border) { draw(); }
  // Gives the same picture at each call, so a scene filtered in place can be restored while its
  // expected sums stay valid.
  void draw() {
    for (int y = 0; y < pixels.height; ++y)
      for (int x = 0; x < pixels.width; ++x) pixels[y][x] = float((x * 37 + y * 101 + x * y) % 256);
  }
  BorderedImage<float> bordered() const { return {image, size, border, reach, kValue}; }

  // The place that i shows on an axis of n pixels with `before` and `after` more in memory.
  std::ptrdiff_t placeOf(std::ptrdiff_t i, std::ptrdiff_t n, int before, int after) const {
    if (i >= -before && i < n + after) return i;
    if ((border & 15) == kReplicate) return std::clamp<std::ptrdiff_t>(i, -before, n + after - 1);
    // Reflects at the outermost pixels in memory without repeating them, again and again until i
    // is inside: with n = 2 and no margins, 3 becomes -1 and then 1. A single pixel would be
    // reflected for ever, hence the test for more than one.
    while (n + before + after > 1 && (i < -before || i >= n + after))
      i = i < -before ? -2 * before - i : 2 * (n + after - 1) - i;
    return n + before + after > 1 ? i : 0;
  }
  float pixel(std::ptrdiff_t x, std::ptrdiff_t y) const {
    const bool isInside = x >= -left && x < size.width + right && y >= -top && y < size.height + bottom;
    if ((border & 15) == kConstant && !isInside) return kValue;
    return image.row(placeOf(y, size.height, top, bottom))[placeOf(x, size.width, left, right)];
  }
  std::vector<float> sums() const {
    std::vector<float> sums;
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        float sum = 0;
        for (int i = 0; i < mask.width * mask.height; ++i)
          sum += pixel(x - reach.left + i % mask.width, y - reach.top + i / mask.width);
        sums.push_back(sum);
      }
    return sums;
  }
  // What the image or another of its size holds.
  std::vector<float> read(Image<float> from) const {
    std::vector<float> numbers;
    for (int y = 0; y < size.height; ++y)
      numbers.insert(numbers.end(), from.row(y), from.row(y) + size.width);
    return numbers;
  }
};

constexpr int kBorders[] = {kReplicate,          kMirror,
                            kConstant,           kAllSides,
                            kMirror | kLeft,     kReplicate | kTop | kRight,
                            kConstant | kBottom, kMirror | kTop | kBottom | kRight};
const Size kSizes[] = {{1, 1}, {2, 7}, {5, 4}, {40, 3}, {9, 30}, {37, 20}};
const Size kMasks[] = {{3, 3}, {2, 2}, {5, 3}, {1, 4}};

// What the filter takes from its buffer, in pixels: one piece at a time and, in place, what waits.
std::ptrdiff_t pixelsNeeded(const Scene& s, Cut cut, bool inPlace) {
  const Regions parts = cutImage(s.bordered(), cut, inPlace);
  std::ptrdiff_t waiting = 0, most = 1;
  const auto need = [&](const Region& part, std::ptrdiff_t lateRows) {
    const auto [width, height] = part.size;
    // A part that needs a border is copied with all that its windows touch: 10 x 4 pixels under a
    // 5 x 3 mask take 14 x 6 = 84.
    const std::ptrdiff_t copied = (width + s.mask.width - 1) * (height + s.mask.height - 1);
    if (!part.isEmpty()) most = std::max(most, waiting + (part.needsBorder ? copied : lateRows * width));
  };
  for (const Region& side : {parts.top, parts.bottom, parts.left, parts.right}) {
    // In place, the results of a side wait in the buffer, because other parts still read the old
    // pixels. They are counted before the side's own copy, as both stand there at once.
    if (inPlace && !side.isEmpty()) waiting += side.size.width * side.size.height;
    need(side, 0);
  }
  // The middle comes after all sides, so it adds to everything that waits. It holds back reach.top
  // + 1 rows, or all its rows if there are fewer.
  need(parts.middle, inPlace ? std::min(s.reach.top + 1, parts.middle.size.height) : 0);
  return most;
}

TEST(Filter, CutsImagesIntoPieces) {
  for (const Size size : kSizes)
    for (const Size mask : kMasks)
      for (const int border : kBorders) {
        Scene scene(size, mask, border);
        const std::vector<float> expected = scene.sums();
        // An image that usualCut leaves whole is tested without cuts alone.
        const bool isLarge = usualCut(scene.bordered()) != Cut::none;
        for (const Cut cut : {Cut::none, isLarge ? Cut::border : Cut::none, isLarge ? Cut::sides : Cut::none})
          for (const bool inPlace : {false, true}) {
            scene.draw();
            const Guarded<float> buffer(int(pixelsNeeded(scene, cut, inPlace)), 1, Edge::right);
            const Guarded<float> other(int(size.width), int(size.height), Edge::right);
            const Image<float> dst = inPlace ? scene.image : Image<float>{other.data, other.step};
            sumWindows(scene.bordered(), mask, dst, cut, Workspace(buffer.data), inPlace);
            ASSERT_EQ(scene.read(dst), expected)
                << size.width << " x " << size.height << ", mask " << mask.width << " x " << mask.height
                << ", border 0x" << std::hex << border << ", cut " << int(cut)
                << (inPlace ? ", in place" : "");
          }
      }
}

TEST(Filter, SlidesOverRows) {
  for (const Size size : kSizes)
    for (const Size mask : kMasks)
      for (const int border : kBorders) {
        Scene scene(size, mask, border);
        const std::vector<float> expected = scene.sums();
        const auto [width, height] = mask;
        // Room for one row with its border and for the ring, no more: 5 x 4 pixels under a 5 x 3
        // mask take 9 + 15 = 24.
        const Guarded<float> buffer(int(size.width + width - 1 + size.width * height), 1, Edge::right);
        sumRowsAndColumns(scene.bordered(), mask, scene.image, Workspace(buffer.data));
        ASSERT_EQ(scene.read(scene.image), expected)
            << size.width << " x " << size.height << ", mask " << width << " x " << height << ", border 0x"
            << std::hex << border;
      }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
