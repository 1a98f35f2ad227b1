// The road of a call: an exported function loads the variant and jumps through its own table. It
// touches no argument register and not the stack, so the variant's function returns to the caller.
#include "core/dispatch.h"

#include "exports.h"

namespace zep {

namespace v0 {
ZEP_EXPORTS(ZEP_DECLARE)
}
namespace v1 {
ZEP_EXPORTS(ZEP_DECLARE)
}
namespace v2 {
ZEP_EXPORTS(ZEP_DECLARE)
}
namespace v3 {
ZEP_EXPORTS(ZEP_DECLARE)
}
namespace v4 {
ZEP_EXPORTS(ZEP_DECLARE)
}
namespace v5 {
ZEP_EXPORTS(ZEP_DECLARE)
}

// The slot for variant -1: a call that comes before the library has chosen.
template <auto* kExport, class Result, class... Args>
static Result firstCall(Args... args) {
  zepInit();
  return kExport(args...);
}

// No option may add to these instructions: the arguments are in registers and on the stack.
#define ZEP_JUMP(name)                                                                                   \
  static constexpr decltype(&::name) slots_##name[] = {firstCall<&::name>, v0::name, v1::name, v2::name, \
                                                       v3::name,           v4::name, v5::name};          \
  ZEP_API void jump_##name() asm(#name);                                                                 \
  __attribute__((naked, no_stack_protector, no_instrument_function,                                      \
                 no_profile_instrument_function)) void jump_##name() {                                   \
    asm("movslq zep_variant(%%rip), %%rax\n\t"                                                           \
        "lea    %c0(%%rip), %%r11\n\t"                                                                   \
        "jmp    *(%%r11,%%rax,8)" ::"i"(&slots_##name[1]));                                              \
  }
ZEP_EXPORTS(ZEP_JUMP)

}  // namespace zep
