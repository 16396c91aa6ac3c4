#pragma once

#include "engine/app.h"
#include "engine/engine.h"

namespace treadline {

/// Another window lies in front, or another app on a phone: the fight waits, and no clock runs down for the player.
inline bool IsPlayerAway() {
  const App& app = Engine::Current().Get<App>();
  return !app.HasFocus() || app.IsPaused();
}

}  // namespace treadline
