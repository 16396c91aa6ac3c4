#pragma once

#include <string_view>

namespace treadline {

/// A scene for developers, drawn over all others: the debug menu (F1), and debug lines that show ranges (F2).
inline constexpr std::string_view DeveloperSceneKey = "DeveloperScene";

/// `randomPlay`: milliseconds between the random taps of a monkey test; negative: no test.
void RegisterDeveloperScene(int randomPlay);

}  // namespace treadline
