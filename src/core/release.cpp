#include "core/release.h"

namespace zep {

const char kReleaseText[] = "1.0 (r0x00000001)";
const char kBuildDate[] = __DATE__;

}  // namespace zep
