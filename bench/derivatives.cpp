// Sobel filters of 3 x 3 and of 5 x 5 pixels.
#include "bench.h"

static uint8_t buffer[1 << 20];  // enough for every picture that is measured

// Only the operands can be parameters of a registered function, so the mask is a template argument
// and each size gets a function of its own. registerFilter returns true, so the && goes on to
// register the 5 x 5 filter as well. The variable arguments are what the routine takes between the
// mask and the 0.
#define SOBEL(name, S, D, ...)                                                             \
  template <ZepMaskSize kMask>                                                             \
  static void run_##name(In<S> src, Out<D> dst) {                                          \
    name(src.data, src.step, dst.data, dst.step, dst.size, kMask, __VA_ARGS__, 0, buffer); \
  }                                                                                        \
  static const bool measures_##name =                                                      \
      registerFilter(#name, run_##name<zepMask3x3>) && registerFilter(#name " 5x5", run_##name<zepMask5x5>)

// Takes a border alone, whereas the filters without a direction take a norm before it.
SOBEL(zepiFilterSobelVertBorder_8u16s_C1R, uint8_t, int16_t, zepReplicate);
SOBEL(zepiFilterSobelHorizBorder_32f_C1R, float, float, zepReplicate);
SOBEL(zepiFilterSobel_8u16s_C1R, uint8_t, int16_t, zepNormL1, zepReplicate);
SOBEL(zepiFilterSobel_16u32f_C1R, uint16_t, float, zepNormL2, zepReplicate);
SOBEL(zepiFilterSobel_32f_C1R, float, float, zepNormL2, zepReplicate);
