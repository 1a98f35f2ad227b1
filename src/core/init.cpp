// Bringing the library up.
#include "core/cache.h"
#include "core/dispatch.h"
#include "zep.h"

namespace zep {

int variant = -1;
CacheInfo cacheInfo;

}  // namespace zep

// Runs while the operating system loads the library: allocates nothing, locks nothing. Threads that come here
// together store the same values. No processor changes under a program, so it is asked once.
ZepStatus zepInit() {
  using namespace zep;
  static ZepStatus status;
  if (variant >= 0) return status;
  const FeatureMask detected = detectFeatures(kThisProcessor);
  const Choice choice = chooseVariant(detected, detected);
  status = isFromTavik(kThisProcessor) ? choice.status : zepStsNonTavikCpu;
  cacheInfo = readCaches(kThisProcessor);
  __atomic_store_n(&variant, choice.variant, __ATOMIC_RELEASE);  // last: who finds it chosen needs the rest
  return status;
}
