#pragma once

#include <string_view>

#include "components/prelude.h"

namespace treadline {

inline constexpr std::string_view MainMenuScene = "de412f0fc008d6141b83c08db4d1394c";

/// Asks for another scene. While one is being opened, further wishes are dropped.
void ScheduleSceneLoad(const Universe& universe, std::string_view scene);

/// As players do. One that was opened by a command or a test has no stories, lessons and news.
bool ComesFromAnotherScene(const World& level);
/// The level began anew.
bool IsSameSceneReloaded(const World& level);

}  // namespace treadline
