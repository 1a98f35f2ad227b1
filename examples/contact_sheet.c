/* Stretches the contrast of a picture and makes a contact sheet of it: as it is, in the mirror, turned on its
 * side, and its outlines.
 *
 *   contact_sheet <picture.pgm> <sheet.pgm>
 */
#include <time.h>

#include "pgm.h"

enum { kMargin = 16 };

/* The darkest pixel becomes black and the brightest white. */
static void stretchContrast(Picture picture) {
  uint8_t darkest, brightest;
  zepiMinMax_8u_C1R(picture.pixels, picture.step, picture.size, &darkest, &brightest);
  int range = brightest - darkest;
  if (range < 128) return;
  zepiSubC_8u_C1IRSfs(darkest, picture.pixels, picture.step, picture.size, 0);
  zepiMulC_8u_C1RSfs(picture.pixels, picture.step, (uint8_t)(255 * 128 / range), picture.pixels, picture.step,
                     picture.size, 7); /* over 2^7 */
}

/* What differs between each pixel and its neighbour below on the right. A region is a pointer into an image.
 */
static void drawOutlines(Picture picture, uint8_t* to, int toStep) {
  ZepRoiSize size = {picture.size.width - 1, picture.size.height - 1};
  Picture darker = newPicture(size.width, size.height);
  if (!darker.pixels) return;
  const uint8_t* neighbours = picture.pixels + picture.step + 1;
  zepiSub_8u_C1RSfs(neighbours, picture.step, picture.pixels, picture.step, darker.pixels, darker.step, size,
                    0);
  zepiSub_8u_C1RSfs(picture.pixels, picture.step, neighbours, picture.step, to, toStep, size, 0);
  zepiAdd_8u_C1IRSfs(darker.pixels, darker.step, to, toStep, size, -1); /* times 2 */
  zepsFree(darker.pixels);
}

static void drawSheet(Picture picture, Picture sheet) {
  int width = picture.size.width, height = picture.size.height, longer = width > height ? width : height;
  int right = longer + kMargin, down = right * sheet.step;
  ZepRoiSize turned = {height, width};
  uint8_t* field = sheet.pixels + kMargin * sheet.step + kMargin;

  zepiSet_8u_C1R(255, sheet.pixels, sheet.step, sheet.size);
  zepiCopy_8u_C1R(picture.pixels, picture.step, field, sheet.step, picture.size);
  zepiMirror_8u_C1R(picture.pixels, picture.step, field + right, sheet.step, picture.size, zepLeftToRight);
  zepiTranspose_8u_C1R(picture.pixels, picture.step, field + down, sheet.step, picture.size);
  zepiMirror_8u_C1IR(field + down, sheet.step, turned, zepLeftToRight);
  drawOutlines(picture, field + down + right, sheet.step);
}

int main(int argc, char** argv) {
  if (argc != 3) {
    fprintf(stderr, "usage: %s <picture.pgm> <sheet.pgm>\n", argv[0]);
    return 2;
  }
  Picture picture = readPicture(argv[1]);
  if (!picture.pixels) {
    fprintf(stderr, "%s is no grey picture of 8 bits in the format PGM\n", argv[1]);
    return 1;
  }
  int longer = picture.size.width > picture.size.height ? picture.size.width : picture.size.height;
  Picture sheet = newPicture(2 * longer + 3 * kMargin, 2 * longer + 3 * kMargin);
  if (!sheet.pixels) {
    fprintf(stderr, "%s is too large for a sheet\n", argv[1]);
    return 1;
  }

  enum { kTimes = 200 };
  stretchContrast(picture);
  clock_t start = clock();
  for (int i = 0; i < kTimes; ++i) drawSheet(picture, sheet);
  double microseconds = 1e6 * (double)(clock() - start) / CLOCKS_PER_SEC / kTimes;

  if (!writePicture(argv[2], sheet)) {
    fprintf(stderr, "%s could not be written\n", argv[2]);
    return 1;
  }
  printf("%s drew a sheet of %d x %d pixels in %.0f microseconds: %s\n", zepiGetLibVersion()->name,
         sheet.size.width, sheet.size.height, microseconds, argv[2]);
  zepsFree(sheet.pixels);
  zepsFree(picture.pixels);
  return 0;
}
