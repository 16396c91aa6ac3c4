#pragma once

#include <span>
#include <string_view>

#include "engine/scene.h"

namespace treadline {

/// Boxes to collect, barrels that explode, rocks in the way.
void RegisterProps();

/// What else may stand in the way than a rock: "logs", "crates", "snow".
std::span<const std::string_view> RockLooks();
inline constexpr std::string_view RockLooksSheet = "obstacles";
/// Gives a rock one of these looks, with its size and what it breaks into.
void DressRock(engine::Object& rock, std::string_view look);

}  // namespace treadline
