#pragma once

#include <functional>

#include "engine/forward.h"

namespace treadline {

class EntityAuthoringBehavior;

/// What it leaves when it breaks, instead of what its record says, and what is heard then. Built where it stood, and
/// gone after some seconds.
void LetBreakInto(EntityAuthoringBehavior& unit, const char* sound, std::function<void(engine::Object& pieces)> build);

}  // namespace treadline
