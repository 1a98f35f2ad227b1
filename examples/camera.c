/* What a camera of 12 bits sees, made fit for a screen: its dark frame off, the few brightest and darkest
 * pixels left aside, and the rest spread from black to white. Needs nothing but zep. */
#include <stdio.h>
#include <stdlib.h>
#include <zep.h>

enum { kWidth = 640, kHeight = 480, kPixels = kWidth * kHeight, kBins = 32, kBinWidth = 128 };

/* Errors are below 0, warnings above. */
static void check(ZepStatus status) {
  if (status) fprintf(stderr, "%s\n", zepGetStatusString(status));
  if (status < 0) exit(1);
}

/* A lamp on a wall. The sensor also sees a little where no light is, and some of its pixels see a lot. */
static void takePictures(uint16_t* frame, uint16_t* dark) {
  for (int i = 0; i < kPixels; ++i) {
    int x = i % kWidth - kWidth / 2, y = i / kWidth - kHeight / 2;
    int light = 50000000 / (x * x + y * y + 15000);
    dark[i] = (uint16_t)(i % 9973 ? 100 + (x ^ y) % 32 : 1000);
    frame[i] = (uint16_t)(light + dark[i]);
  }
}

/* How many pixels are from 0 to 127, from 128 to 255, and so on. */
static void count(const uint16_t* image, int step, ZepRoiSize size, uint32_t* bins) {
  int32_t levels = kBins + 1, specSize, bufferSize;
  float from = 0, to = kBins * kBinWidth; /* the first value beyond the last bin */
  check(zepiHistogramGetBufferSize(zepType16u, size, &levels, 1, 0, &specSize, &bufferSize));
  ZepiHistogramSpec* spec = zepMalloc(specSize);
  uint8_t* buffer = zepMalloc(bufferSize);
  check(zepiHistogramUniformInit(zepType16u, &from, &to, &levels, 1, spec));
  check(zepiHistogram_16u_C1R(image, step, size, bins, spec, buffer));
  zepFree(buffer);
  zepFree(spec);
}

static void print(const uint32_t* bins) {
  for (int i = 0; i < kBins; ++i) {
    printf("%5d ", i * kBinWidth);
    for (uint32_t n = 0; n < bins[i]; n += kPixels / 400) putchar('#');
    putchar('\n');
  }
}

int main(void) {
  ZepRoiSize size = {kWidth, kHeight};
  int step8 = kWidth, step16 = 2 * kWidth, step32 = 4 * kWidth; /* in bytes */
  uint16_t *frame = zepsMalloc_16u(kPixels), *dark = zepsMalloc_16u(kPixels);
  float* light = zepsMalloc_32f(kPixels);
  uint8_t* screen = zepsMalloc_8u(kPixels);
  if (!frame || !dark || !light || !screen) return 1;
  takePictures(frame, dark);

  check(zepiSub_16u_C1IRSfs(dark, step16, frame, step16, size, 0)); /* frame -= dark */

  uint32_t bins[kBins];
  count(frame, step16, size, bins);
  print(bins);
  int first = 0, last = kBins - 1;
  for (uint32_t n = bins[first]; n < kPixels / 100; n += bins[++first]) {
  }
  for (uint32_t n = bins[last]; n < kPixels / 100; n += bins[--last]) {
  }
  int black = first * kBinWidth, white = (last + 1) * kBinWidth;

  check(zepiConvert_16u32f_C1R(frame, step16, light, step32, size));
  check(zepiSubC_32f_C1IR((float)black, light, step32, size));
  check(zepiMulC_32f_C1IR(255.0f / (float)(white - black), light, step32, size));
  check(zepiConvert_32f8u_C1R(light, step32, screen, step8, size, zepToNearest)); /* the rest: 0 or 255 */

  double mean;
  check(zepiMean_8u_C1R(screen, step8, size, &mean));
  printf("%d is black now, %d is white, and the mean is %.1f.\n", black, white, mean);
  zepFree(screen);
  zepFree(light);
  zepFree(dark);
  zepFree(frame);
  return 0;
}
