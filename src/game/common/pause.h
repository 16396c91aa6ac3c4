#pragma once

#include "components/level.h"
#include "components/tutorial.h"
#include "engine/engine.h"

namespace treadline {

/// What the player is told while the clock stands can wait until he comes back.
inline bool IsToldNews(const World& level) {
  return !level.GetEntities().With<TutorialEntry>().Without<TutorialComponent>().AsSet().IsEmpty();
}

/// An offer holds the game already. After victory or defeat there is nothing to hold, and their screens lie above.
inline bool CanPause(const World& level) {
  return !HasInPause(level) && !HasGameplayStatReward(level) && (!Engine::Current().Now().paused || IsToldNews(level));
}

}  // namespace treadline
