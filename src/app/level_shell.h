#pragma once

#include "components/prelude.h"
#include "engine/scene.h"

namespace treadline {

/// Gives a game scene its camera and its canvas. Other scenes bring their own.
Task<> SpawnLevelShellAsync(Ref<Scene> scene);

}  // namespace treadline
