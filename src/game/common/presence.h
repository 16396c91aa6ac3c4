#pragma once

#include "engine/app.h"
#include "engine/engine.h"
#include "engine/input.h"

namespace treadline {

/// Another window lies in front, or another app on a phone, or his gamepad is gone: the fight waits, and no clock runs
/// down for the player.
inline bool IsPlayerAway() {
  const App& app = Engine::Current().Get<App>();
  return !app.HasFocus() || app.IsPaused() || Engine::Current().Get<Input>().HasLostGamepad();
}

}  // namespace treadline
