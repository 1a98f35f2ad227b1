/*
 * Spells the release number and the compilation date as text constants.
 */
#include "core/release.h"

namespace zep {

const char kReleaseText[] = ZEP_RELEASE " (r0x00000001)";
const char kBuildDate[] = __DATE__;

}  // namespace zep
