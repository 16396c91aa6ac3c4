#pragma once

#include "engine/forward.h"

namespace treadline {

class EntityAuthoringBehavior;

/// When it is destroyed, the drawing falls over, away from the player, and crushes what stands there. `lies` is how
/// many degrees it turns until it lies on the ground.
void LetTopple(EntityAuthoringBehavior& scenery, engine::Object& drawing, float height, float lies);
/// When it is destroyed, the drawing sinks into itself, and its burnt roof is left.
void LetCollapse(EntityAuthoringBehavior& scenery, engine::Object& drawing, float height);

}  // namespace treadline
