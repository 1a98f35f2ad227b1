// Which release this is. All variants share it.
#pragma once

namespace zep {

inline constexpr int kMajor = 1, kMinor = 0, kBuild = 1;
extern const char kReleaseText[];  // the same as text
extern const char kBuildDate[];

}  // namespace zep
