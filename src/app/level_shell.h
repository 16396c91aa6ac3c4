#pragma once

#include "components/prelude.h"
#include "engine/scene.h"

namespace treadline {

/// Gives a game scene its camera, its canvas and its workshop. Other scenes bring their own.
Task<> SpawnLevelShellAsync(Ref<Scene> scene);

}  // namespace treadline
