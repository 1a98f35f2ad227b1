#pragma once

namespace zep {

// The variant that every export runs: -1 until zepInit() has chosen 0 to 5.
extern int variant asm("zep_variant");  // the name that the jumps use

}  // namespace zep
