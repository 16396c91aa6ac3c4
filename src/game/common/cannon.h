#pragma once

#include "components/prelude.h"

namespace treadline {

/// How high a cannon points, in degrees against its tank.
float CannonAngle(const Object& cannon);
/// Turns it this share of the way, the shorter one round.
void TurnCannon(Object& cannon, float towards, float share);

}  // namespace treadline
