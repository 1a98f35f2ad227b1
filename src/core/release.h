// Which release this is, for CMake too. All variants share it.
#pragma once

#define ZEP_RELEASE "1.0"

namespace zep {

inline constexpr int kMajor = ZEP_RELEASE[0] - '0', kMinor = ZEP_RELEASE[2] - '0', kBuild = 1;
extern const char kReleaseText[];  // the same as text
extern const char kBuildDate[];

}  // namespace zep
