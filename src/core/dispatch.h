#pragma once

namespace zep {

// The variant that every export runs: -1 until zepInit() has chosen 0 to 5.
extern int variant;

}  // namespace zep
