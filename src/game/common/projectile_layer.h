#pragma once

#include "components/prelude.h"

namespace treadline {

/// Lets the player's projectiles hit enemies, all others the player's side. Child objects on the `ShellStop` layer,
/// which removes shells without a hit, stay on it.
void SetProjectileLayer(Object& projectile, bool isPlayer);

}  // namespace treadline
