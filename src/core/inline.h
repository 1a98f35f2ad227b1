#pragma once

// For functions of the core that the variants include: without it the linker could merge the copies that
// were compiled for different processors.
#define ZEP_INLINE [[gnu::always_inline]] inline
