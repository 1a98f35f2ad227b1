#include "bench.h"

template <int kQuarters>  // of the exponent
static void power(In<float> x, Out<float> d) {
  zepsPowx_32f_A24(x.data, kQuarters / 4.f, d.data, d.length);
}
static const bool measuresPowers =
    registerRoutine("zepsPowx_32f_A24 any", power<11>) && registerRoutine("zepsPowx_32f_A24 2", power<8>) &&
    registerRoutine("zepsPowx_32f_A24 -1", power<-4>) && registerRoutine("zepsPowx_32f_A24 0.5", power<2>) &&
    registerRoutine("zepsPowx_32f_A24 -0.5", power<-2>) && registerRoutine("zepsPowx_32f_A24 1.5", power<6>);
