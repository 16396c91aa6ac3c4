#pragma once

#include "engine/scene.h"

namespace treadline {

/// Lightning over a stretch of road, some seconds apart, and thunder after it. It lights the darkest night.
void AddLightning(engine::Scene& scene, float from, float to, float every);
inline constexpr const char* Thunder = "thunder";

/// A bell that strikes every so many seconds while the tank is on a stretch of road.
void AddBells(engine::Scene& scene, float from, float to, float every);
inline constexpr const char* Bell = "church-bell";

}  // namespace treadline
