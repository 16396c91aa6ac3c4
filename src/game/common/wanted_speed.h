#pragma once

#include "components/driving.h"

namespace treadline {

/// How fast the stick asks a tank to go, below 0 to the left. Near some things only a share of its speed is allowed.
inline float WantedSpeed(Entity tank) {
  if (!HasSpeed(tank) || !HasMoveInput(tank)) return 0;
  const float allowed = HasMaxSpeedModifier(tank) ? GetMaxSpeedModifier(tank).Value : 1;
  return GetSpeed(tank).Value * allowed * GetMoveInput(tank).Value.x;
}

}  // namespace treadline
