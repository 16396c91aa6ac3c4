#pragma once

#include "engine/scene.h"

namespace treadline {

/// Adds the screen that demands an update after the player has declined it. It covers everything else, and works before
/// any ECS world exists.
void AddUpdateScreen(engine::Scene& scene);

}  // namespace treadline
