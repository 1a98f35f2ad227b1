#pragma once

// For functions of the core that the variants include: without it the linker could merge the copies that
// were compiled for different processors.
#define ZEP_INLINE [[gnu::always_inline]] inline
// For lambdas: where one is called several times, [[gnu::flatten]] alone may leave calls, which cost half the
// speed. Without optimisation, compilers would take minutes for functions of that size.
#ifdef __OPTIMIZE__
#define ZEP_INLINE_LAMBDA __attribute__((always_inline))
#else
#define ZEP_INLINE_LAMBDA
#endif
