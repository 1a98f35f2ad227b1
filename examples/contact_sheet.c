/* Shows on one sheet what zep makes of a picture. Each field has a function of its own, to look at and to
 * copy.
 *
 *   contact_sheet <picture> <sheet.png>
 */
#include <stdio.h>
#include <time.h>

#include "picture.h"

/* What is far darker than the mean becomes black, and what is far brighter white. */
static ZepStatus stretchContrast(Picture from, Picture to) {
  double mean, deviation;
  zepiMean_StdDev_8u_C1R(from.pixels, from.step, from.size, &mean, &deviation);
  double darkest = fmax(mean - 2 * deviation, 0), range = fmax(mean + 2 * deviation - darkest, 32);
  uint8_t factor = (uint8_t)(32 * 255 / range);
  zepiSubC_8u_C1RSfs(from.pixels, from.step, (uint8_t)darkest, to.pixels, to.step, to.size, 0);
  return zepiMulC_8u_C1RSfs(to.pixels, to.step, factor, to.pixels, to.step, to.size, 5); /* over 2^5 */
}

static ZepStatus mirror(Picture from, Picture to) {
  return zepiMirror_8u_C1R(from.pixels, from.step, to.pixels, to.step, to.size, zepLeftToRight);
}

static ZepStatus turn(Picture from, Picture to) {
  zepiTranspose_8u_C1R(from.pixels, from.step, to.pixels, to.step, from.size);
  return zepiMirror_8u_C1IR(to.pixels, to.step, to.size, zepLeftToRight);
}

/* Filters work in a buffer of yours. Some also have a specification, which you let them write once. Both
 * serve as many calls as you like. */
static ZepStatus blur(Picture from, Picture to) {
  enum { kKernel = 15 };
  int32_t specSize, bufferSize;
  zepiFilterGaussianGetBufferSize(to.size, kKernel, zepType8u, 1, &specSize, &bufferSize);
  ZepiFilterGaussianSpec* spec = zepMalloc(specSize);
  uint8_t* buffer = zepMalloc(bufferSize);
  zepiFilterGaussianInit(to.size, kKernel, 3, zepReplicate, zepType8u, 1, spec, buffer);
  ZepStatus status =
      zepiFilterGaussianBorder_8u_C1R(from.pixels, from.step, to.pixels, to.step, to.size, 0, spec, buffer);
  zepFree(buffer);
  zepFree(spec);
  return status;
}

/* Snow falls, and a median takes it away from the right half. */
static ZepStatus removeSnow(Picture from, Picture to) {
  zepiCopy_8u_C1R(from.pixels, from.step, to.pixels, to.step, to.size);
  uint32_t random = 1;
  for (int flakes = to.size.width * to.size.height / 16; flakes > 0; --flakes) {
    random = random * 1664525 + 1013904223;
    to.pixels[(random >> 8) % to.size.height * to.step + (random >> 20) % to.size.width] = 255;
  }

  Picture half = part(to, to.size.width / 2, 0, to.size.width / 2, to.size.height);
  ZepRoiSize mask = {3, 3};
  int32_t bufferSize;
  zepiFilterMedianBorderGetBufferSize(half.size, mask, zepType8u, 1, &bufferSize);
  uint8_t* buffer = zepMalloc(bufferSize);
  ZepStatus status = zepiFilterMedianBorder_8u_C1R(half.pixels, half.step, half.pixels, half.step, half.size,
                                                   mask, zepReplicate, 0, buffer);
  zepFree(buffer);
  return status;
}

/* How much a pixel differs from those around it. */
static ZepStatus outline(Picture from, Picture to) {
  int32_t bufferSize, step = to.size.width * (int)sizeof(int16_t);
  zepiFilterSobelGetBufferSize(to.size, zepMask3x3, zepNormL2, zepType8u, zepType16s, 1, &bufferSize);
  uint8_t* buffer = zepMalloc(bufferSize);
  int16_t* slopes = zepMalloc(step * to.size.height);
  uint16_t* positive = (uint16_t*)slopes;
  ZepStatus status = zepiFilterSobel_8u16s_C1R(from.pixels, from.step, slopes, step, to.size, zepMask3x3,
                                               zepNormL2, zepReplicate, 0, buffer);
  zepiConvert_16s16u_C1Rs(slopes, step, positive, step, to.size);
  zepiConvert_16u8u_C1R(positive, step, to.pixels, to.step, to.size); /* 255 for all that is above */
  zepFree(slopes);
  zepFree(buffer);
  return status;
}

/* A filter of five taps along the rows, and another one down the columns. */
static void filter(const float* from, float* to, int step, ZepRoiSize size, const float* row,
                   const float* column) {
  ZepRoiSize taps = {5, 5};
  int32_t specSize, bufferSize;
  zepiFilterSeparableGetSpecSize(taps, zepType32f, 1, &specSize);
  zepiFilterSeparableGetBufferSize(size, taps, zepType32f, zepType32f, 1, &bufferSize);
  ZepiFilterSeparableSpec* spec = zepMalloc(specSize);
  uint8_t* buffer = zepMalloc(bufferSize);
  zepiFilterSeparableInit_32f(row, column, taps, zepType32f, 1, spec);
  zepiFilterSeparable_32f_C1R(from, step, to, step, size, zepReplicate, 0, spec, buffer);
  zepFree(buffer);
  zepFree(spec);
}

static ZepStatus findEdges(Picture from, Picture to) {
  static const float kSmooth[] = {0.0625f, 0.25f, 0.375f, 0.25f, 0.0625f};
  static const float kSlope[] = {-0.25f, -0.5f, 0, 0.5f, 0.25f};
  int32_t bufferSize, step = to.size.width * (int)sizeof(float);
  zepiCannyGetSize(to.size, &bufferSize);
  uint8_t* buffer = zepMalloc(bufferSize);
  float* image = zepMalloc(step * to.size.height);
  float* dx = zepMalloc(step * to.size.height);
  float* dy = zepMalloc(step * to.size.height);
  zepiConvert_8u32f_C1R(from.pixels, from.step, image, step, to.size);
  filter(image, dx, step, to.size, kSlope, kSmooth);
  filter(image, dy, step, to.size, kSmooth, kSlope);
  ZepStatus status = zepiCanny_32f8u_C1R(dx, step, dy, step, to.pixels, to.step, to.size, 15, 45, buffer);
  zepFree(dy);
  zepFree(dx);
  zepFree(image);
  zepFree(buffer);
  return status;
}

/* A dot on a line, so many pixels along it; without pixels outside of the picture. */
static Picture dotOn(ZepRhoTheta line, int along, Picture picture) {
  int x = (int)(line.rho * cosf(line.theta) - along * sinf(line.theta));
  int y = (int)(line.rho * sinf(line.theta) + along * cosf(line.theta));
  int isInside = x >= 0 && y >= 0 && x < picture.size.width - 1 && y < picture.size.height - 1;
  return isInside ? part(picture, x, y, 2, 2) : (Picture){0};
}

/* Colours a line where it follows an outline for a while. */
static void colorLine(ZepRhoTheta line, Picture outlines) {
  enum { kShortest = 32, kStrong = 60, kOrange = 8 };
  int farthest = outlines.size.width + outlines.size.height;
  for (int end, start = -farthest; start <= farthest; start = end + 1) {
    Picture dot = dotOn(line, start, outlines);
    for (end = start; dot.pixels && *dot.pixels > kStrong; dot = dotOn(line, ++end, outlines)) {
    }
    for (int i = start; i < end && end - start >= kShortest; ++i) {
      dot = dotOn(line, i, outlines);
      zepiSet_8u_C1R(kOrange, dot.colors, dot.step, dot.size);
    }
  }
}

static ZepStatus findLines(Picture from, Picture to) {
  enum { kMost = 40 };
  ZepRhoTheta lines[kMost], precision = {1, 0.01745329f}; /* a pixel and a degree */
  int32_t bufferSize, count = 0;
  findEdges(from, to);
  zepiHoughLineGetSize_8u_C1R(to.size, precision, kMost, &bufferSize);
  uint8_t* buffer = zepMalloc(bufferSize);
  ZepStatus status =
      zepiHoughLine_8u32f_C1R(to.pixels, to.step, to.size, precision, 80, lines, kMost, &count, buffer);
  zepFree(buffer);

  outline(from, to);
  for (int i = 0; i < count; ++i) colorLine(lines[i], to);
  zepiAddC_8u_C1RSfs(from.pixels, from.step, 0, to.pixels, to.step, to.size, 1); /* half as bright */
  zepiSet_8u_C1MR(255, to.pixels, to.step, to.size, to.colors, to.step);
  return status;
}

/* Regions are what strong outlines keep apart. Their numbers are their colours. */
static ZepStatus findRegions(Picture from, Picture to) {
  int32_t count, step = to.size.width * (int)sizeof(float);
  float* outlines = zepMalloc(step * to.size.height);
  uint8_t* buffer = zepMalloc(7 + 24 * to.size.height * ((to.size.width + 1) / 2));
  outline(from, to);
  zepiConvert_8u32f_C1R(to.pixels, to.step, outlines, step, to.size);
  zepiCompareC_32f_C1R(outlines, step, 40, to.colors, to.step, to.size, zepLess);
  ZepStatus status =
      zepiLabelMarkers_8u_C1IR(to.colors, to.step, to.size, 1, 254, zepFourNeighbours, &count, buffer);
  zepiAddC_8u_C1RSfs(from.pixels, from.step, 255, to.pixels, to.step, to.size, 1); /* halfway to white */
  zepFree(buffer);
  zepFree(outlines);
  return status;
}

typedef struct {
  ZepStatus (*draw)(Picture from, Picture to);
  const char* mainPart;
} Field;

enum { kColumns = 3, kRows = 3, kSide = 512, kWords = 32, kMargin = 24 };

static const Field kFields[kRows][kColumns] = {
    {{stretchContrast, "zepiMulC_8u_C1RSfs"}, {mirror, "zepiMirror_8u_C1R"}, {turn, "zepiTranspose_8u_C1R"}},
    {{blur, "zepiFilterGaussianBorder_8u_C1R"},
     {removeSnow, "zepiFilterMedianBorder_8u_C1R"},
     {outline, "zepiFilterSobel_8u16s_C1R"}},
    {{findEdges, "zepiCanny_32f8u_C1R"},
     {findLines, "zepiHoughLine_8u32f_C1R"},
     {findRegions, "zepiLabelMarkers_8u_C1IR"}},
};

/* Draws a field, and then again for a while, to tell how long it takes once the memory is there. */
static void drawField(Field field, Picture from, Picture to) {
  ZepStatus status = field.draw(from, to);
  if (status) {
    fprintf(stderr, "%s: %s\n", field.mainPart, zepGetStatusString(status));
    exit(1);
  }
  clock_t start = clock(), duration = 0;
  int times = 0;
  for (; duration < CLOCKS_PER_SEC / 50; duration = clock() - start, ++times) field.draw(from, to);
  double microseconds = 1e6 * (double)duration / CLOCKS_PER_SEC / times;
  printf("%5.0f microseconds with %s\n", microseconds, field.mainPart);
}

static void drawSheet(Picture picture, Picture sheet) {
  for (int row = 0; row < kRows; ++row)
    for (int column = 0; column < kColumns; ++column) {
      int x = kMargin + column * (kSide + kMargin), y = kMargin + row * (kSide + kWords + kMargin);
      Picture place = part(sheet, x, y, kSide, kSide);
      drawField(kFields[row][column], picture, place);
      writeWords(sheet, x, y + kSide + 8, kFields[row][column].mainPart);
      if (row + column == 0) picture = place; /* the others begin with the better contrast */
    }
}

int main(int argc, char** argv) {
  if (argc != 3) {
    fprintf(stderr, "usage: %s <picture> <sheet.png>\n", argv[0]);
    return 2;
  }
  zepFree(zepMalloc(30 << 20)); /* from now on glibc keeps freed memory at hand: we measure zep alone */
  Picture picture = readSquare(argv[1], kSide);
  Picture sheet =
      newPicture(kColumns * (kSide + kMargin) + kMargin, kRows * (kSide + kWords + kMargin) + kMargin);
  if (!picture.pixels || !sheet.pixels) {
    fprintf(stderr, "%s is no picture that can be read\n", argv[1]);
    return 1;
  }
  drawSheet(picture, sheet);
  if (!writePng(argv[2], sheet)) {
    fprintf(stderr, "%s could not be written\n", argv[2]);
    return 1;
  }
  printf("%s is ready\n", argv[2]);
  zepFree(picture.pixels);
  zepFree(sheet.pixels);
  return 0;
}
