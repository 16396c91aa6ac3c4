#pragma once

#include "components/prelude.h"

namespace treadline {

/// What comes up around a run: pause, victory, defeat, and the offer to go on.
void BuildLevelScreens(Object& canvas);
void RegisterLevelScreens();

}  // namespace treadline
