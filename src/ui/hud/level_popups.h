#pragma once

#include "components/prelude.h"

namespace treadline {

/// What comes up in a level when something happens: offers, stories, promotions, medals.
void BuildLevelPopups(Object& canvas);
void RegisterSpeechBubbles();

}  // namespace treadline
