// The exported names for a program that holds one variant only: each jumps into it.
#include "core/dispatch.h"
#include "support/wanted_variant.h"
#include "variant.h"

#define ZEP_JUMP(name)                                       \
  static constexpr auto* to_##name = zep::ZEP_VARIANT::name; \
  void jump_##name() asm(#name);                             \
  [[gnu::naked]] void jump_##name() { asm("jmp *%c0(%%rip)" ::"i"(&to_##name)); }
ZEP_EXPORTS(ZEP_JUMP)

[[gnu::constructor(102)]] static void chooseIt() {  // after main.cpp, which does what ZEP_VARIANT says
  zepInit();
  if (zep::variant < ZEP_LEVEL) skip(ZEP_LEVEL);
  zep::variant = ZEP_LEVEL;
}
