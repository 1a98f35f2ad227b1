#include "bench.h"

#define POWER(label, exponent)                          \
  static const bool measures_##label = registerRoutine( \
      "zepsPowx_32f_A24 " #exponent,                    \
      +[](In<float> x, Out<float> d) { zepsPowx_32f_A24(x.data, exponent, d.data, d.length); })

POWER(square, 2);
POWER(reciprocal, -1);
POWER(root, 0.5f);
POWER(reciprocalRoot, -0.5f);
POWER(threeHalves, 1.5f);
POWER(any, 2.7f);
