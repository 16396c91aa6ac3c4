#pragma once

#include <string>
#include <string_view>

namespace treadline {

/// A scene for every level of every campaign.
void RegisterLevels();

/// The scene of "ardennek/1"; empty when there is none.
std::string SceneOfLevel(std::string_view name);

}  // namespace treadline
