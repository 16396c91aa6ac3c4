#pragma once

#include <optional>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// Which tanks of a campaign the player may buy: some wait until a level of it was won.
class TankUnlockUtility {
 public:
  /// A tank that was bought stays open.
  static bool IsUnlocked(Entity playerTank, Entity databaseTank, const World& playerWorld);
  /// -1 when none was won.
  static int GetHighestCompletedLevel(const World& playerWorld, CampaignTypeEnum campaign);
  /// The level to win, as players count: from 1. None for a tank that is open.
  static std::optional<int> TryGetLockedLevelNumber(Entity playerTank, Entity databaseTank, const World& playerWorld);
};

}  // namespace treadline
