#pragma once

#include "components/prelude.h"

namespace treadline {

/// Lets the player's projectiles hit enemies, all others the player's side. Parts on the `ShellStop` layer stay on it.
void SetProjectileLayer(Object& projectile, bool isPlayer);

}  // namespace treadline
