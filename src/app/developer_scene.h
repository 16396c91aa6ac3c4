#pragma once

#include <string_view>

namespace treadline {

/// What developers have over every scene: a page of switches (F1) and ranges that no player sees (F2).
inline constexpr std::string_view DeveloperSceneKey = "DeveloperScene";

/// With a delay in milliseconds the game begins to play at random by itself.
void RegisterDeveloperScene(int randomPlay);

}  // namespace treadline
