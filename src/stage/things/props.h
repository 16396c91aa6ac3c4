#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene.h"

namespace treadline {

/// Boxes to collect, barrels that explode, rocks in the way.
void RegisterProps();

/// What else may stand in the way than a rock: "logs", "crates", "snow".
std::span<const std::string_view> RockLooks();
/// The assets that a rock with this look takes.
std::vector<std::string> NeedsOfRock(std::string_view look);
/// Gives a rock one of these looks, with its size and what it breaks into.
void DressRock(engine::Object& rock, std::string_view look);

}  // namespace treadline
