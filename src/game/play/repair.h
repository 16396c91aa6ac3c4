#pragma once

#include "components/prelude.h"

namespace treadline {

/// Share of the full hit points that is repaired after so many seconds of holding the button: slow at first, then
/// ever faster, in the end steady.
float GetRepairedFraction(float seconds);

/// Whether this tank gets hit points back while it stands and the button is held.
bool IsRepairable(const World& playerWorld, Entity tank);

/// Whose tracks the button for tracks mends: the player's own first, then those of a friend close by. A dead entity
/// where all are whole.
Entity FindTrackToMend(Entity player, const ecs::EntitySet& activeBuddies);

}  // namespace treadline
