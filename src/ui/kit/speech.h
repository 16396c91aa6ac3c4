#pragma once

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

// What the sergeant and the commanders say.

/// Whether the key that fires has just been pressed before this button: new players try it first to go on.
bool IsTurned(const Button& next);

}  // namespace treadline
