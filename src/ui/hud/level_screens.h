#pragma once

#include "components/prelude.h"

namespace treadline {

/// What comes up around a run: pause, victory, defeat, offers, stories, promotions, medals.
void BuildLevelScreens(Object& canvas);
void RegisterLevelScreens();

}  // namespace treadline
