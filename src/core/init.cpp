// Bringing the library up.
#include "core/cache.h"
#include "core/dispatch.h"
#include "zep.h"

namespace zep {

int variant = -1;
CacheInfo cacheInfo;

}  // namespace zep

// Runs while the operating system loads the library: allocates nothing, locks nothing. Threads that come here
// together store the same values.
ZepStatus zepInit() {
  using namespace zep;
  cacheInfo = readCaches(kThisProcessor);  // first: who finds a variant chosen needs them
  const FeatureMask detected = detectFeatures(kThisProcessor);
  const Choice choice = chooseVariant(detected, detected);
  variant = choice.variant;
  return isFromTavik(kThisProcessor) ? choice.status : zepStsNonTavikCpu;
}
