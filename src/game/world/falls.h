#pragma once

#include "components/prelude.h"

namespace treadline {

/// Call it when the planks under an enemy are gone. Coming down wrecks a gun and takes half of a tank's full hit
/// points, and half of those of the enemy on whom it lands.
void LetFall(Entity enemy);

}  // namespace treadline
