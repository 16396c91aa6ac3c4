#include "game/common/player_tank.h"

#include "components/level.h"
#include "components/records.h"
#include "components/tanks.h"
#include "data/database/database_world.h"
#include "data/database/upgrade_cache.h"
#include "data/player/player_world.h"
#include "ecs/hierarchy.h"
#include "game/common/campaign_rules.h"
#include "game/common/core_entity_utility.h"

namespace treadline {

Entity FindSelectedTank(const World& playerWorld, CampaignTypeEnum campaign) {
  Entity tank = Entity::Dummy;
  if (playerWorld)
    PlayerWorldCache(playerWorld).TryGetSelectedTank(CoreEntityUtility::ConvertTankCampaignType(campaign), tank);
  return tank;
}

Entity SelectedTankModel(const World& playerWorld, CampaignTypeEnum campaign) {
  const Entity tank = FindSelectedTank(playerWorld, campaign);
  const int64_t guid = HasDatabaseGUID(tank) ? GetDatabaseGUID(tank).GUID : RulesOf(campaign).Tanks.front();
  return DatabaseWorld::GetEntityByGUID(guid);
}

std::vector<Entity> SelectedUpgrades(const World& playerWorld, CampaignTypeEnum campaign) {
  std::vector<Entity> upgrades;
  const Entity tank = FindSelectedTank(playerWorld, campaign);
  if (tank.IsAlive()) {
    for (const Entity upgrade : ecs::GetChildren(tank)) {
      if (!HasUpgradeType(upgrade) || !HasSelected(upgrade) || !HasDatabaseGUID(upgrade)) continue;
      const Entity record = DatabaseWorld::GetEntityByGUID(GetDatabaseGUID(upgrade).GUID);
      if (record != Entity::Dummy) upgrades.push_back(record);
    }
    return upgrades;
  }
  const Entity model = SelectedTankModel(playerWorld, campaign);
  for (const UpgradeTypeEnum kind : CoreEntityUtility::TankUpgradeTypes) {
    const Entity first = model.Get<TankUpgradeCache>().GetNextUpgrade(kind, -1);
    if (first != Entity::Dummy) upgrades.push_back(first);
  }
  return upgrades;
}

}  // namespace treadline
