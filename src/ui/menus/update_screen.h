#pragma once

#include "engine/scene.h"

namespace treadline {

/// Asks for the new version where players have declined it. It stands over everything else, and needs no worlds.
void AddUpdateScreen(engine::Scene& scene);

}  // namespace treadline
