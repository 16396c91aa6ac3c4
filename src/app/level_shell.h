#pragma once

#include "components/prelude.h"
#include "engine/scene.h"

namespace treadline {

/// Adds what all levels have to the scene of a level: the camera, the canvas with all screens, and the garage. Does
/// nothing for other scenes, which contain their own camera and canvas.
Task<> SpawnLevelShellAsync(Ref<Scene> scene);

}  // namespace treadline
