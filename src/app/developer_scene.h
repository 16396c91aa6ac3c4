#pragma once

#include <optional>
#include <string_view>

namespace treadline {

/// A scene for developers, drawn over all others: the debug menu (F1), and debug lines that show ranges (F2).
inline constexpr std::string_view DeveloperSceneKey = "DeveloperScene";

void RegisterDeveloperScene(std::optional<int> tapInterval);

}  // namespace treadline
