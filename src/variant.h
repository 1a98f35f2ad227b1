// What the source of an export includes first. The build compiles such a source six times, with
// ZEP_VARIANT = v0 ... v5 and ZEP_LEVEL = 0 ... 5; it defines its exports in namespace zep::ZEP_VARIANT,
// under their own names.
#pragma once

#include "exports.h"

namespace zep::ZEP_VARIANT {
ZEP_EXPORTS(ZEP_DECLARE)
}
