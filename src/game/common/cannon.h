#pragma once

#include "components/aiming.h"

namespace treadline {

/// How high a cannon points, in degrees against its tank.
float CannonAngle(const Object& cannon);
/// The way on which its shots leave, one unit long.
Vec2 WayOfBarrel(const AimDirectionComponent& aim);
/// Turns it this share of the way, the shorter one round.
void TurnCannon(Object& cannon, float towards, float share);

}  // namespace treadline
