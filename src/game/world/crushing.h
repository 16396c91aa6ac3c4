#pragma once

#include "components/prelude.h"

namespace treadline {

/// Something heavy lies down between two places, or goes up there. Whoever is within its reach is hurt once, however
/// strong he is, and the less the farther away; only the player, his friends and boxes stay whole. Scenery that it
/// touches comes down, too.
void Crush(const World& world, Vec2 from, Vec2 to, float reach);

}  // namespace treadline
