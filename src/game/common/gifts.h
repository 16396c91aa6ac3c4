#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "components/date_time.h"
#include "components/prelude.h"
#include "ecs/query.h"

namespace treadline {

// What waits for a player on his return: a reward each day, and a crate every two hours.

/// Both open with the third star.
struct DailyRewardsUnlock {
  static constexpr int REQUIRED_STARS = 3;
  static bool IsUnlocked(int totalStars) { return totalStars >= REQUIRED_STARS; }
  /// 2/3 and a star.
  static std::string LockText(int totalStars);
};

/// A reward of the database, as this player gets it.
struct Gift {
  Entity holding;  // what grows; a dead entity when the player has nothing of the kind
  int amount = 0;
  std::string_view kind;
};
Gift FindGift(const World& playerWorld, const Entity& reward);

/// When a crate comes, what may be in it, and how its screens say so.
struct SupplyDropUtility {
  static constexpr int64_t Interval = 2 * 3600 * DateTime::TicksPerSecond;
  static constexpr int ClaimableState = -1;

  static ecs::EntitySet CreatePoolSet(const World& databaseWorld);
  static DateTime GetNextClaimTime(const Entity& player);
  static bool IsClaimable(const Entity& player, DateTime now);
  /// What this player can find, in the order of the records; answers with the sum of the weights.
  static int GetEligibleRewards(const ecs::EntitySet& pool, const World& playerWorld, std::vector<Entity>& rewards);
  /// Where a roll from 0 up to the sum of the weights falls; -1 beyond it.
  static int PickIndex(std::span<const int> weights, int roll);

  /// Seconds until the next crate, or `ClaimableState`.
  static int GetDisplayState(const Entity& player, DateTime now);
  static std::string FormatDisplayState(int state);
  /// 01:59:59
  static std::string FormatCountdown(int seconds);
  /// 16.7%
  static std::string FormatChance(int weight, int totalWeight);
};

}  // namespace treadline
