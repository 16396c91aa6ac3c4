#pragma once

#include "engine/scene.h"

namespace treadline {

/// Adds lightning and thunder, about every `interval` seconds while the player's tank is between the x positions `from`
/// and `to`. Lightning lights up dark nights.
void AddLightning(engine::Scene& scene, float from, float to, float interval);
inline constexpr char ThunderSound[] = "thunder";

/// Plays a clip, such as a bell or a cow, every `interval` seconds while the player's tank is between `from` and `to`.
void AddPeriodicSound(engine::Scene& scene, const char* clip, float from, float to, float interval);

}  // namespace treadline
