#include "core/dispatch.h"
#include "zep.h"
ZepStatus zepInit() { __builtin_cpu_init(); zep::variant = __builtin_cpu_supports("avx512vl") ? 5 : __builtin_cpu_supports("avx2") ? 4 : __builtin_cpu_supports("avx") ? 3 : __builtin_cpu_supports("sse4.2") ? 2 : __builtin_cpu_supports("ssse3") ? 1 : 0; return 0; }
