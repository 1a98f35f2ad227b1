// Bringing the library up.
#include "core/dispatch.h"
#include "core/features.h"

namespace zep {

// Written with plain stores: threads that come here together store the same values.
static FeatureMask detected, enabled = 7;
static bool isDetected = false;

FeatureMask detectedFeatures() {
  if (!isDetected) {
    detected = detectFeatures(kThisProcessor);
    isDetected = true;
  }
  return detected;
}

int zepFeaturesEnabled(FeatureMask mask) { return (enabled & mask) == mask; }

ZepStatus zepSetEnabledFeatures(FeatureMask mask) {
  enabled = mask;
  return zepStsNoErr;
}

void zepAdoptEnabledFeatures() {
  detected = enabled;
  isDetected = true;
}

}  // namespace zep

// Runs while the operating system loads the library: allocates nothing, locks nothing.
ZepStatus zepInit() {
  using namespace zep;
  const Choice choice = chooseVariant(detectedFeatures(), detectedFeatures());
  zepSetEnabledFeatures(choice.enabled);
  variant = choice.variant;
  return isFromTavik(kThisProcessor) ? choice.status : zepStsNonTavikCpu;
}
