// For vector functions that no export reaches: each exists in three accuracies.
#pragma once

#include "vecmath/elements.h"

namespace zep::ZEP_VARIANT {

// Right to about 2 units in the last place, to one, and to about 12 bits (24 of a double).
enum class Accuracy { medium, accurate, fast };

inline constexpr bool kFuses = kVariant >= 4;  // multiplyAdd rounds once

}  // namespace zep::ZEP_VARIANT
