#pragma once

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// What the player has reached, level by level. A won level keeps its best stars.
class PlayerLevelUtility {
 public:
  /// `Entity::Dummy` when the level is not open yet.
  static Entity FindLevel(const World& playerWorld, CampaignTypeEnum campaign, int level);
  static Entity UnlockMap(Entity player, CampaignTypeEnum campaign, int level);
  /// Opens a level unless it is open; true when it was closed.
  static bool TryUnlockLevel(Entity player, CampaignTypeEnum campaign, int level);
  static bool IsCompleted(Entity level);
  /// 0 for a level that was not won.
  static int GetStars(Entity level);
  static void CompleteLevel(Entity player, CampaignTypeEnum campaign, int level, int stars);
  /// How many levels were won, in all campaigns.
  static int GetMapCompletition(const World& playerWorld);
};

}  // namespace treadline
