/* zep: image and signal primitives that run at the speed of the machine.
 *
 * Every operation works on memory of the caller and returns a status: 0, a warning above 0 or an
 * error below 0. An image is a pointer to its first pixel, the distance in bytes from one row to the
 * next (its step) and a size in pixels. Names end in the element types and in tags: C1 one channel,
 * R a region of an image, I in place, M under a mask, Sfs the result is scaled by 2^-scaleFactor. */
#ifndef ZEP_H
#define ZEP_H

#include <stdint.h>

#if defined(ZEP_BUILD) && defined(_WIN32)
#define ZEP_API __declspec(dllexport)
#elif defined(ZEP_BUILD)
#define ZEP_API __attribute__((visibility("default")))
#elif defined(_WIN32)
#define ZEP_API __declspec(dllimport)
#else
#define ZEP_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

typedef int32_t ZepStatus;

typedef struct {
  int32_t width, height;
} ZepRoiSize;

typedef struct {
  int32_t major, minor, majorBuild, build;
  char targetCpu[4];
  const char *name, *version, *buildDate;
} ZepLibVersion;

/* ---- The library itself */

/* Chooses the variant for this processor. Runs by itself when the library is loaded. */
ZEP_API ZepStatus zepInit(void);

/* The release, and the variant that runs, of the image and of the signal functions. */
ZEP_API const ZepLibVersion* zepiGetLibVersion(void);
ZEP_API const ZepLibVersion* zepsGetLibVersion(void);

#ifdef __cplusplus
}
#endif
#endif
