#pragma once

#include "components/prelude.h"

namespace treadline {

/// The craft that brings the first tank ashore, lying on the bank at this place. The tank starts at the other one.
void AddLandingCraft(Scene& scene, Vec3 bank, Vec3 start);

}  // namespace treadline
