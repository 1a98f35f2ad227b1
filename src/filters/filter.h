// What filters share that read the pixels around the one they write: the border argument, and two ways
// through an image.
//
//   filterPieces()  for filters of whole windows: cuts the image into pieces whose windows are all in memory
//   slideRows()     for filters of rows and then of columns: makes every row once
//
// neighbours.h has a third, the fastest, for windows of 3 x 3 or 5 x 5 pixels that are all treated alike.
#pragma once

#include "border/border.h"
#include "primitives/workspace.h"

namespace zep::ZEP_VARIANT {

// ---- Images with a border

// Whether a border argument suits a filter that knows these kinds.
template <Border... kKinds>
bool isBorderType(int borderType) {
  if (borderType < 0 || borderType > 0xFF) return false;
  return borderType == zepMoreAround || ((Border(borderType & 15) == kKinds) || ...);
}

// What stands beyond the edges of a constant border. For all others, the pointer may lead anywhere.
template <class T>
T borderValueOf(int borderType, const T* value) {
  return (borderType & 15) == zepConstant && borderType < zepMoreAround && value ? *value : T();
}

// How many pixels the window of a pixel reaches to each side.
struct Reach {
  std::ptrdiff_t left, top, right, bottom;
};
inline Reach reachOf(Size mask) {  // the middle of an even side is the pixel before it
  return {(mask.width - 1) / 2, (mask.height - 1) / 2, mask.width / 2, mask.height / 2};
}

inline bool isMask(ZepMaskSize mask) { return mask == zepMask3x3 || mask == zepMask5x5; }
inline Reach reachOf(ZepMaskSize mask) { return mask == zepMask3x3 ? reachOf({3, 3}) : reachOf({5, 5}); }

inline constexpr std::ptrdiff_t kNoPixel = PTRDIFF_MIN;  // where the border value stands

// A row or a column with its border: the pixels first .. end - 1 are in memory, the border continues them.
struct Axis {
  Border border;
  std::ptrdiff_t first, end;

  bool has(std::ptrdiff_t i) const { return i >= first && i < end; }

  // The pixel that stands at i.
  std::ptrdiff_t operator()(std::ptrdiff_t i) const {
    if (has(i)) return i;
    if (border == Border::constant) return kNoPixel;
    if (border == Border::mirror) return first + mirrored(i - first, end - first);
    return i < first ? first : end - 1;
  }
};

// An image as a filter gets it. The border argument of the public functions holds the kind of border, and
// flags for the sides at which the image goes on in memory, as far as the windows reach.
template <class T>
struct BorderedImage {
  Image<const T> image;
  Size size;
  Reach reach;
  T value;  // of a constant border
  Axis columns, rows;

  BorderedImage(Image<const T> image, Size size, int borderType, Reach reach, T value)
      : image(image), size(size), reach(reach), value(value) {
    const auto border = Border(borderType & 15);
    const auto inMemory = [=](int side, std::ptrdiff_t pixels) { return borderType & side ? pixels : 0; };
    columns = {border, -inMemory(zepMoreLeft, reach.left), size.width + inMemory(zepMoreRight, reach.right)};
    rows = {border, -inMemory(zepMoreAbove, reach.top), size.height + inMemory(zepMoreBelow, reach.bottom)};
  }

  // Copies n pixels of row y, from x on. Short rows of floats take no calls: they would cost as much as a
  // small filter. Bytes and words have no cheap stores for the end of a row.
  void copyRow(T* to, std::ptrdiff_t x, std::ptrdiff_t y, std::ptrdiff_t n) const {
    const std::ptrdiff_t end = x + n;
    if (rows(y) == kNoPixel) return repeatPixel(to, n, &value);
    const T* const row = image.row(rows(y));
    const auto copyBorder = [&](std::ptrdiff_t last) {
      const auto pixelAt = [&](std::ptrdiff_t place) { return place == kNoPixel ? &value : row + place; };
      if (columns.border != Border::mirror && last - x > 2) {
        repeatPixel(to, last - x, pixelAt(columns(x)));
        to += last - x;
        x = last;
      }
      for (; x < last; ++x) __builtin_memcpy(to++, pixelAt(columns(x)), sizeof(T));
    };
    copyBorder(smallest(columns.first, end));
    if (const std::ptrdiff_t inner = smallest(columns.end, end) - x; inner > 0) {
      if constexpr (std::is_arithmetic_v<T> && sizeof(T) >= 4)
        scanRow<kLanes<T>>(inner, [to, from = row + x](auto at) { at.put(to, at(from)); });
      else
        copyPixels(row + x, to, inner);
      x += inner;
      to += inner;
    }
    copyBorder(end);
  }
  Image<const T> copy(std::ptrdiff_t x, std::ptrdiff_t y, Size part, Workspace& work) const {
    const Image<T> to = work.takeImage<T>(part);
    if (part.width <= kNarrow)
      copyNarrow(to, x, y, part);
    else
      for (std::ptrdiff_t i = 0; i < part.height; ++i) copyRow(to.row(i), x, y + i, part.width);
    return to;
  }

 private:
  static constexpr std::ptrdiff_t kNarrow = 8;

  // For many short rows: finds out only once which pixels they show.
  void copyNarrow(Image<T> to, std::ptrdiff_t x, std::ptrdiff_t y, Size part) const {
    std::ptrdiff_t places[kNarrow];
    for (std::ptrdiff_t i = 0; i < part.width; ++i) places[i] = columns(x + i);
    for (std::ptrdiff_t i = 0; i < part.height; ++i) {
      const std::ptrdiff_t place = rows(y + i);
      if (place == kNoPixel) {
        repeatPixel(to.row(i), part.width, &value);
        continue;
      }
      const T* const from = image.row(place);
      for (std::ptrdiff_t j = 0; j < part.width; ++j)
        __builtin_memcpy(to.row(i) + j, places[j] == kNoPixel ? &value : from + places[j], sizeof(T));
    }
  }
};

// ---- Filters of whole windows

// Where the cuts are shows in the results of filters that round by the place in a piece.
enum class Cut {
  none,    // one piece
  border,  // apart: at each side, the pixels whose windows need a border
  sides,   // the same, and those at sides in memory too
};
template <class T>
Cut usualCut(const BorderedImage<T>& src) {
  const auto [left, top, right, bottom] = src.reach;
  return src.size.width > left + 1 + right && src.size.height > top + 1 + bottom ? Cut::border : Cut::none;
}

struct Region {
  std::ptrdiff_t x = 0, y = 0;
  Size size{0, 0};
  bool needsBorder = false;

  bool isEmpty() const { return size.width <= 0 || size.height <= 0; }
};
struct Regions {  // any of them may be empty
  Region top, bottom, left, right, middle;
};

// How many pixels at each side have windows that need a border.
template <class T>
Reach borderOf(const BorderedImage<T>& src) {
  const Reach& reach = src.reach;
  const auto atEnd = [](const Axis& axis, std::ptrdiff_t size, std::ptrdiff_t before, std::ptrdiff_t after) {
    const std::ptrdiff_t n = size + after - axis.end;
    // A window of two pixels can only be mirrored where there are two.
    return n && !before && axis.border == Border::mirror ? 2 : n;
  };
  return {reach.left + src.columns.first, reach.top + src.rows.first,
          atEnd(src.columns, src.size.width, reach.left, reach.right),
          atEnd(src.rows, src.size.height, reach.top, reach.bottom)};
}

// Sides that need a border take the corners.
template <class T>
Regions cutImage(const BorderedImage<T>& src, Cut cut, bool inPlace) {
  const auto [width, height] = src.size;
  const Reach reach = src.reach, border = borderOf(src);
  if (cut == Cut::none)
    return {{}, {}, {}, {}, {0, 0, src.size, border.left || border.top || border.right || border.bottom}};

  const auto apart = [=](std::ptrdiff_t needed, std::ptrdiff_t inMemory) {
    return needed || cut == Cut::border ? needed : inMemory;
  };
  const std::ptrdiff_t left = apart(border.left, reach.left), right = apart(border.right, reach.right);
  const std::ptrdiff_t top = apart(border.top, reach.top), bottom = apart(border.bottom, reach.bottom);
  const std::ptrdiff_t between = height - border.top - border.bottom;
  const auto strip = [=](std::ptrdiff_t y, std::ptrdiff_t rows, bool needsBorder) {
    return needsBorder ? Region{0, y, {width, rows}, true}
                       : Region{reach.left, y, {width - reach.left - reach.right, rows}, false};
  };
  Size middle{width - left - right, height - top - bottom};
  if (inPlace)  // the sides are written last, over whatever else is there
    middle = {width - left - smallest(right, reach.right), height - top - smallest(bottom, reach.bottom)};
  return {strip(0, top, border.top),
          strip(height - bottom, bottom, border.bottom),
          {0, border.top, {left, between}, border.left > 0},
          {width - right, border.top, {right, between}, border.right > 0},
          {left, top, middle, false}};
}

// A part of the image for a filter to do. The window of result (x, y) begins at src.row(y) + x.
template <class S, class D>
struct Piece {
  Image<const S> src;
  Image<D> dst;
  Size size;
  bool replacesSource;  // dst is where the middles of the windows are: see LateRows
  Workspace work;       // what is left of the buffer
  bool isCopied;        // src is in the buffer, with its border
};

// Calls filter(piece) for every piece of the image. inPlace: dst is the source, and the buffer has room for
// what the sides give, which waits there until the middle is done.
template <class S, class D, class Filter>
void filterPieces(const BorderedImage<S>& src, Image<D> dst, Cut cut, Workspace work, Filter filter,
                  bool inPlace = false) {
  const Regions parts = cutImage(src, cut, inPlace);
  const auto [left, top, right, bottom] = src.reach;
  const auto filterRegion = [&](const Region& part, Image<D> results, bool replacesSource) {
    const std::ptrdiff_t x = part.x - left, y = part.y - top;
    const Size windows{left + part.size.width + right, top + part.size.height + bottom};
    Piece<S, D> piece{src.image.from(x, y), results, part.size, replacesSource, work, part.needsBorder};
    if (part.needsBorder) piece.src = src.copy(x, y, windows, piece.work);
    filter(piece);
  };

  const Region* const sides[] = {&parts.top, &parts.bottom, &parts.left, &parts.right};
  Image<D> waiting[4] = {};
  for (int i = 0; i < 4; ++i) {
    const Region& side = *sides[i];
    if (side.isEmpty()) continue;
    if (inPlace) waiting[i] = work.takeImage<D>(side.size);
    filterRegion(side, inPlace ? waiting[i] : dst.from(side.x, side.y), false);
  }
  if (const Region& middle = parts.middle; !middle.isEmpty())
    filterRegion(middle, dst.from(middle.x, middle.y), inPlace && !middle.needsBorder);
  for (int i = 0; i < 4; ++i)
    if (waiting[i].first) copyImage<D>(sides[i]->size, waiting[i], dst.from(sides[i]->x, sides[i]->y));
}

// Rows for results that may replace their own source: they wait in the buffer until no window needs that
// source. What still waits at the end is written by the destructor.
template <class D>
class LateRows {
 public:
  // top: how far windows reach up; atOnce: rows that are filled together
  LateRows(Image<D> dst, Size size, bool replacesSource, std::ptrdiff_t top, Workspace& work,
           std::ptrdiff_t atOnce = 1)
      : dst(dst), size(size), atOnce(atOnce) {
    if (!replacesSource) return;
    waiting = (top + 2 * atOnce - 1) / atOnce * atOnce;
    ring = work.takeImage<D>({size.width, smallest(waiting, size.height)});
  }
  ~LateRows() {
    for (std::ptrdiff_t y = end > waiting ? end - waiting : 0; waiting && y < end; y += atOnce) write(y);
  }
  LateRows(const LateRows&) = delete;

  // Rows y .. y + atOnce - 1, to be asked for from the top.
  Image<D> from(std::ptrdiff_t y) {
    if (!waiting) return dst.from(0, y);
    if (y >= waiting) write(y - waiting);
    end = y + atOnce;
    return ring.from(0, y % waiting);
  }

 private:
  void write(std::ptrdiff_t y) {
    copyImage<D>({size.width, smallest(atOnce, size.height - y)}, ring.from(0, y % waiting), dst.from(0, y));
  }

  Image<D> dst, ring{};
  Size size;
  std::ptrdiff_t atOnce, waiting = 0, end = 0;
};

// ---- Filters of rows and then of columns

// For every row y of the image, calls use(y, window): `taps` made rows around it. make(row, to) makes a row
// into one of the `taps` rows of the ring. standsAt(row) names the row that serves there: one of the image,
// or the row itself, which is then made (kNoPixel: the same). Works in place, because every source row is
// read before a result replaces it.
template <class M, class StandsAt, class Make, class Use>
void slideRows(std::ptrdiff_t height, std::ptrdiff_t taps, Image<M> ring, const M** window, StandsAt standsAt,
               Make make, Use use) {
  const std::ptrdiff_t top = (taps - 1) / 2, bottom = taps / 2;
  const auto slot = [=](std::ptrdiff_t row) { return ring.row((row + top) % taps); };
  for (std::ptrdiff_t row = -top; row < height + bottom; ++row) {
    const std::ptrdiff_t other = standsAt(row);
    const bool isOwn = other == row || other == kNoPixel;
    // One by one: vectors, and memmove(), would have to wait for what was stored last.
#pragma GCC unroll 8
    for (std::ptrdiff_t i = 1; i < taps; ++i) window[i - 1] = hidden(window[i]);
    window[taps - 1] = slot(isOwn ? row : other);
    if (isOwn) make(row, slot(row));
    if (row >= bottom) use(row - bottom, window);
  }
}

}  // namespace zep::ZEP_VARIANT
