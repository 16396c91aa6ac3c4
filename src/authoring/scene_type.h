#pragma once

#include "components/level.h"
#include "engine/scene.h"

namespace treadline {

/// Whether something in the scene, however deep and hidden, says that it is of this kind.
bool HasSceneType(const Scene& scene, SceneTypeEnum type);

}  // namespace treadline
