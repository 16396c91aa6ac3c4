#include "game/common/tank_unlock.h"

#include <algorithm>

#include "components/economy.h"
#include "components/level.h"
#include "components/tanks.h"
#include "data/player/player_levels.h"

namespace treadline {

bool TankUnlockUtility::IsUnlocked(Entity playerTank, Entity databaseTank, const World& playerWorld) {
  if (HasPurchaseDate(playerTank) || !HasUnlockLevel(databaseTank)) return true;
  const int needed = GetUnlockLevel(databaseTank).Value;
  return needed <= 0 || GetHighestCompletedLevel(playerWorld, GetCampaignType(playerTank).Value) >= needed;
}

int TankUnlockUtility::GetHighestCompletedLevel(const World& playerWorld, CampaignTypeEnum campaign) {
  int highest = -1;
  playerWorld.Each<LevelComponent, CampaignTypeComponent>(
      [&](Entity record, const LevelComponent& level, const CampaignTypeComponent& recordCampaign) {
        if (recordCampaign.Value == campaign && PlayerLevelUtility::IsCompleted(record))
          highest = std::max(highest, level.Value);
      });
  return highest;
}

std::optional<int> TankUnlockUtility::TryGetLockedLevelNumber(Entity playerTank, Entity databaseTank,
                                                              const World& playerWorld) {
  if (IsUnlocked(playerTank, databaseTank, playerWorld)) return {};
  return GetUnlockLevel(databaseTank).Value + 1;
}

}  // namespace treadline
