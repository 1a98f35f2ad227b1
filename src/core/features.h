// What the library knows of its processor since it was loaded.
#pragma once

#include "core/processor.h"

namespace zep {

FeatureMask detectedFeatures();  // asks the processor once

// The features that the library may use: those of its variant, and others that the processor has.
int zepFeaturesEnabled(FeatureMask mask);  // 1 where it may use all of the mask, else 0
ZepStatus zepSetEnabledFeatures(FeatureMask mask);
void zepAdoptEnabledFeatures();  // takes them for the detected ones from now on

// The variant for the requested features, which become the enabled ones. After a request that is kUnchecked,
// those enabled before count as detected.
ZepStatus zepChooseVariant(FeatureMask request, std::int32_t* pVariant);

}  // namespace zep
