/* Pictures in files and in memory, and words on them. This part needs the headers of stb; zep does not. */
#ifndef PICTURE_H
#define PICTURE_H

#include <math.h>
#include <stdlib.h>
#include <zep.h>

#define STBI_NO_THREAD_LOCALS /* with them, a Windows program needs one more DLL */
#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_RESIZE_IMPLEMENTATION
#define STB_IMAGE_WRITE_IMPLEMENTATION
#include <stb_easy_font.h>
#include <stb_image.h>
#include <stb_image_resize.h>
#include <stb_image_write.h>

typedef struct {
  uint8_t* pixels; /* from 0, black, to 255, white */
  uint8_t* colors; /* the number of a colour for each pixel; 0 is none */
  int step;        /* bytes from one row to the next, in both */
  ZepRoiSize size;
} Picture;

/* A white one; without pixels if there is no memory. zepFree(picture.pixels) gives it back. */
static Picture newPicture(int width, int height) {
  uint8_t* memory = zepsMalloc_8u(2 * width * height);
  if (!memory) return (Picture){0};
  Picture picture = {memory, memory + width * height, width, {width, height}};
  zepiSet_8u_C1R(255, picture.pixels, picture.step, picture.size);
  zepiSet_8u_C1R(0, picture.colors, picture.step, picture.size);
  return picture;
}

/* A part of an image is a pointer into it, with the step of the whole. */
static Picture part(Picture whole, int x, int y, int width, int height) {
  int offset = y * whole.step + x;
  Picture picture = {whole.pixels + offset, whole.colors + offset, whole.step, {width, height}};
  return picture;
}

/* The middle of a PNG, a JPEG and some others, as a square of `side` pixels; without pixels if that fails. */
static Picture readSquare(const char* path, int side) {
  Picture picture = {0};
  int width, height, channels;
  uint8_t* pixels = stbi_load(path, &width, &height, &channels, 1);
  if (!pixels) return picture;
  int shorter = width < height ? width : height;
  const uint8_t* middle = pixels + (height - shorter) / 2 * width + (width - shorter) / 2;
  picture = newPicture(side, side);
  if (shorter == side)
    zepiCopy_8u_C1R(middle, width, picture.pixels, picture.step, picture.size);
  else if (picture.pixels)
    stbir_resize_uint8(middle, shorter, shorter, width, picture.pixels, side, side, picture.step, 1);
  stbi_image_free(pixels);
  return picture;
}

static int writePng(const char* path, Picture picture) {
  uint8_t palette[256][3] = {{255, 255, 255}};
  for (int i = 1; i < 256; ++i) /* round the colour circle, in steps that put unlike ones side by side */
    for (int c = 0; c < 3; ++c) palette[i][c] = (uint8_t)(168 + 87 * cos(6.2832 * (0.618 * i + c / 3.0)));

  int width = picture.size.width, height = picture.size.height;
  uint8_t *rgb = malloc((size_t)width * height * 3), *next = rgb;
  if (!rgb) return 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      int at = y * picture.step + x;
      for (int c = 0; c < 3; ++c) *next++ = picture.pixels[at] * palette[picture.colors[at]][c] / 255;
    }
  int ok = stbi_write_png(path, width, height, 3, rgb, width * 3);
  free(rgb);
  return ok;
}

/* Writes black words, each stroke a rectangle. */
static void writeWords(Picture picture, int x, int y, const char* words) {
  enum { kScale = 2 };
  static struct { float x, y, z, color; } corners[1000][4];
  int strokes = stb_easy_font_print(0, 0, (char*)words, NULL, corners, sizeof corners);
  for (int i = 0; i < strokes; ++i) {
    int left = (int)corners[i][0].x, top = (int)corners[i][0].y;
    int width = (int)corners[i][2].x - left, height = (int)corners[i][2].y - top;
    Picture stroke = part(picture, x + left * kScale, y + top * kScale, width * kScale, height * kScale);
    zepiSet_8u_C1R(0, stroke.pixels, stroke.step, stroke.size);
  }
}

#endif
