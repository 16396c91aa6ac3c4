#pragma once

#include "components/prelude.h"

namespace treadline {

/// Distances are along the road, times in seconds.
struct BuddySettings {
  static constexpr float LeashRange = 11, RepairRange = 3, DespawnDistance = 25, ObstacleDistance = 14;
  static constexpr float EnemyStopDistance = 17.5f, EnemySlotSpacing = 6.2f, SpawnOffset = 5;
  static constexpr int MaxAliveEnemies = 2;
  static constexpr float CalloutDelay = 2, CalloutCooldown = 4;
};

class BuddyUtility {
 public:
  /// Allied tanks that are stuck in sight and wait for help.
  static ecs::EntityQueryBuilder GetActiveBuddies(const World& world);
  static ecs::EntitySet CreateActiveBuddySet(const World& world);
  /// The first of them whose tracks the player can reach.
  static bool TryGetRepairableBuddyInRange(const ecs::EntitySet& activeBuddies, Entity player, Entity& buddy);
};

}  // namespace treadline
