#pragma once

#include "components/prelude.h"

namespace treadline {

/// How often smoke can be used, and whether the player was taught to.
struct SmokeSkillUtility {
  static constexpr int FREE_USES_PER_MISSION = 1, USES_PER_REFILL = 1;
  /// The lesson that teaches it, -1 for none.
  static int GetUnlockTutorialId();
  /// A player with a victory in the level of that lesson knows it too.
  static bool IsUnlocked(const World& playerWorld);
};

}  // namespace treadline
