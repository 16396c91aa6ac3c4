#pragma once

#include "engine/scene.h"

namespace treadline {

/// Lightning over a stretch of road, some seconds apart, and thunder after it. It lights the darkest night.
void AddLightning(engine::Scene& scene, float from, float to, float every);
inline constexpr char Thunder[] = "thunder";

/// A bell, a whistle or a cow that is heard every so many seconds while the tank is on a stretch of road.
void AddCalls(engine::Scene& scene, const char* clip, float from, float to, float every);

}  // namespace treadline
