/* Grey pictures in files: PGM, which most viewers open. */
#ifndef PGM_H
#define PGM_H

#include <stdio.h>
#include <zep.h>

/* Rows lie without gaps, so step equals the width; readPicture and writePicture rely on that and
   handle all pixels as one block. */
typedef struct {
  uint8_t* pixels; /* of zepsMalloc_8u, or null */
  int step;
  ZepRoiSize size;
} Picture;

static Picture newPicture(int width, int height) {
  Picture picture = {NULL, width, {width, height}};
  /* 32768 * 32768 is 2^30, which still fits an int. Refused sizes leave pixels null but stay in
     size, so test pixels. */
  if (width > 0 && height > 0 && width <= 32768 && height <= 32768)
    picture.pixels = zepsMalloc_8u(width * height);
  return picture;
}

static Picture readPicture(const char* path) {
  int width, height, white;
  Picture none = {0};
  FILE* file = fopen(path, "rb");
  if (!file) return none;
  /* fgetc takes the single white space after 255; the pixels begin right behind it. */
  if (fscanf(file, "P5 %d %d %d", &width, &height, &white) != 3 || white != 255 || fgetc(file) == EOF) {
    fclose(file);
    return none;
  }
  Picture picture = newPicture(width, height);
  size_t size = (size_t)width * height;
  if (picture.pixels && fread(picture.pixels, 1, size, file) != size) {
    zepsFree(picture.pixels);
    picture = none;
  }
  fclose(file);
  return picture;
}

static int writePicture(const char* path, Picture picture) {
  size_t size = (size_t)picture.size.width * picture.size.height;
  FILE* file = fopen(path, "wb");
  if (!file) return 0;
  fprintf(file, "P5\n%d %d\n255\n", picture.size.width, picture.size.height);
  int ok = fwrite(picture.pixels, 1, size, file) == size;
  /* fclose comes first so that it runs even after a short write. Its failure counts too, as
     buffered bytes may be written only then. */
  return fclose(file) == 0 && ok;
}

#endif
