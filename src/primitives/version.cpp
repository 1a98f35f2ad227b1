// What the library says of itself; the record tells which variant runs.
#include "core/release.h"
#include "variant.h"

namespace zep::ZEP_VARIANT {

// Expands to a braced list of six names in order of level, so that ZEP_LEVEL can index it. The
// domain must be a string literal, because it is joined to the literal after it: "zepIP" at index
// 4 gives "zepIP AVX2 (v4)".
#define LEVEL_NAMES(domain)                                                              \
  {                                                                                      \
    domain " SSE3 (v0)", domain " Lumo (v1)", domain " SSE4.2 (v2)", domain " AVX (v3)", \
        domain " AVX2 (v4)", domain " AVX-512F/CD/BW/DQ/VL (v5)"                         \
  }
static constexpr const char* kImageNames[] = LEVEL_NAMES("zepIP");
static constexpr const char* kSignalNames[] = LEVEL_NAMES("zepSP");

// Adding the level to '0' gives its character, which works for one digit only.
static constexpr ZepLibVersion recordNamed(const char* name) {
  return {kMajor, kMinor, 0, kBuild, {'v', '0' + ZEP_LEVEL}, name, kReleaseText, kBuildDate};
}

const ZepLibVersion* zepiGetLibVersion() {
  // Static, so the pointer stays valid after the return and callers have nothing to free.
  static constexpr ZepLibVersion record = recordNamed(kImageNames[ZEP_LEVEL]);
  return &record;
}

const ZepLibVersion* zepsGetLibVersion() {
  static constexpr ZepLibVersion record = recordNamed(kSignalNames[ZEP_LEVEL]);
  return &record;
}

}  // namespace zep::ZEP_VARIANT
