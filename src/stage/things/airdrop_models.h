#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "components/prelude.h"

namespace treadline {

/// What a crate may bring, as levels name it.
constexpr std::array<std::string_view, 5> CrateContents{"repair", "ammo", "radio", "armour-piercing", "fuel"};

/// A crate that will land at this place.
void AddCrate(Scene& scene, Vec3 place, std::string_view content);
std::vector<std::string> NeedsOfCrate(std::string_view content);

}  // namespace treadline
