#pragma once

#include <cstdlib>

#include "core/dispatch.h"
#include "zep.h"

// Runs the variant that ZEP_VARIANT names, or the best one; false where the processor lacks it.
inline bool useWantedVariant() {
  zepInit();
  const char* const wanted = std::getenv("ZEP_VARIANT");
  if (!wanted) return true;
  if (std::atoi(wanted) > zep::variant) return false;
  zep::variant = std::atoi(wanted);
  return true;
}

inline constexpr int kSkipped = 77;  // the exit code of a program that cannot
