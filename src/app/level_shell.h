#pragma once

#include "components/prelude.h"
#include "engine/scene.h"

namespace treadline {

Task<> SpawnLevelShellAsync(Ref<Scene> scene);

}  // namespace treadline
