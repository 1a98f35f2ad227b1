#pragma once

#include <cstdio>
#include <cstdlib>

#include "core/dispatch.h"
#include "core/inline.h"
#include "zep.h"

// Ends a program whose variant the processor lacks. ctest and bench/table.py know this exit code.
ZEP_INLINE void skip(int variant) {
  std::fprintf(stderr, "skipped: this processor lacks variant %d\n", variant);
  std::_Exit(77);
}

// Runs the variant that ZEP_VARIANT names, or the best one.
inline void useWantedVariant() {
  zepInit();
  const char* const wanted = std::getenv("ZEP_VARIANT");
  if (!wanted) return;
  if (std::atoi(wanted) > zep::variant) skip(std::atoi(wanted));
  zep::variant = std::atoi(wanted);
}
