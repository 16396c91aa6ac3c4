#pragma once

#include "components/prelude.h"

namespace treadline {

/// Adds the craft that brings the player's first tank ashore, and lands at `bank`. Later tanks start at `startAshore`.
void AddLandingCraft(Scene& scene, Vec3 bank, Vec3 startAshore);

}  // namespace treadline
