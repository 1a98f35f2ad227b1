/* A program of somebody else's. */
#include <stdio.h>
#include <zep.h>

int main(void) {
  uint8_t* pixels = zepsMalloc_8u(3);
  if (!pixels) return 1;
  zepsFree(pixels);
  printf("%s has room for 3 pixels\n", zepiGetLibVersion()->name);
  return 0;
}
