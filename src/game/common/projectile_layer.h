#pragma once

#include "components/prelude.h"

namespace treadline {

/// Shells of the player's tank hit enemies, all others hit the player's side. What stops shells stays what it is.
void SetProjectileLayer(Object& projectile, bool isPlayer);

}  // namespace treadline
