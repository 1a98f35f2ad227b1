// Bringing the library up.
#include <atomic>

#include "core/cache.h"
#include "core/dispatch.h"
#include "core/features.h"
#include "zep.h"

namespace zep {

int variant = -1;
CacheInfo cacheInfo;

// Written without a lock: threads that come here together store the same values.
static FeatureMask detected, enabled = kMmx | kSse | kSse2;
static std::atomic<bool> isDetected = false;  // seen by a thread only after the features

static void setDetectedFeatures(FeatureMask mask) {
  detected = mask;
  isDetected.store(true, std::memory_order_release);
}

FeatureMask detectedFeatures() {
  if (!isDetected.load(std::memory_order_acquire)) setDetectedFeatures(detectFeatures(kThisProcessor));
  return detected;
}

int zepFeaturesEnabled(FeatureMask mask) { return (enabled & mask) == mask; }

ZepStatus zepSetEnabledFeatures(FeatureMask mask) {
  enabled = mask;
  return zepStsNoErr;
}

void zepAdoptEnabledFeatures() { setDetectedFeatures(enabled); }

ZepStatus zepChooseVariant(FeatureMask request, std::int32_t* pVariant) {
  if (request & kUnchecked) zepAdoptEnabledFeatures();
  const Choice choice = chooseVariant(request, detectedFeatures());
  zepSetEnabledFeatures(choice.enabled);
  *pVariant = choice.variant;
  return choice.status;
}

}  // namespace zep

// Runs while the operating system loads the library: allocates nothing, locks nothing.
ZepStatus zepInit() {
  using namespace zep;
  cacheInfo = readCaches(kThisProcessor);  // first: who finds a variant chosen needs them
  const ZepStatus status = zepChooseVariant(detectedFeatures(), &variant);
  return isFromTavik(kThisProcessor) ? status : zepStsNonTavikCpu;
}
