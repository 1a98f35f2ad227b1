// Which features of the processor are in use, for those who want to choose them.
#pragma once

#include "core/processor.h"

namespace zep {

inline constexpr FeatureMask kUnchecked = FeatureMask{1} << 63;  // in a request: the caller answers for it

inline FeatureMask enabledFeatures = kMmx | kSse | kSse2;

inline FeatureMask& detectedFeatures() {
  static FeatureMask detected = detectFeatures(kThisProcessor);
  return detected;
}

inline int zepFeaturesEnabled(FeatureMask mask) { return (enabledFeatures & mask) == mask; }

inline ZepStatus zepSetEnabledFeatures(FeatureMask mask) {
  enabledFeatures = mask;
  return zepStsNoErr;
}

// Takes them for the detected ones from now on.
inline void zepAdoptEnabledFeatures() { detectedFeatures() = enabledFeatures; }

// The variant for the requested features, which become the enabled ones. After a request that is kUnchecked,
// those enabled before count as detected.
inline ZepStatus zepChooseVariant(FeatureMask request, std::int32_t* pVariant) {
  const bool isChecked = !(request & kUnchecked);
  if (!isChecked) zepAdoptEnabledFeatures();
  const Choice choice = chooseVariant(request & ~kUnchecked, isChecked ? detectedFeatures() : ~kUnchecked);
  zepSetEnabledFeatures(choice.enabled);
  *pVariant = choice.variant;
  return choice.status;
}

}  // namespace zep
