#include "game/common/player_tank.h"

#include <span>

#include "components/level.h"
#include "components/records.h"
#include "components/tanks.h"
#include "data/database/database_world.h"
#include "data/database/guids.h"
#include "data/database/upgrade_cache.h"
#include "data/player/player_world.h"
#include "ecs/hierarchy.h"
#include "game/common/core_entity_utility.h"

namespace treadline {

namespace {

std::span<const int32_t> TanksOf(CampaignTypeEnum campaign) {
  using namespace GUIDConstants;
  switch (campaign) {
    case CampaignTypeEnum::RussianWinter:
      return RUSSIANWINTER_PLAYER_TANK_GUIDS;
    case CampaignTypeEnum::Desert:
      return DESERT_PLAYER_TANK_GUIDS;
    case CampaignTypeEnum::RussianSummer:
      return RUSSIANSUMMER_PLAYER_TANK_GUIDS;
    case CampaignTypeEnum::Pacific:
      return PACIFIC_PLAYER_TANK_GUIDS;
    default:
      return ARDENNEK_PLAYER_TANK_GUIDS;
  }
}

}  // namespace

Entity FindSelectedTank(const World& playerWorld, CampaignTypeEnum campaign) {
  Entity tank = Entity::Dummy;
  if (playerWorld) PlayerWorldCache(playerWorld).TryGetSelectedTank(campaign, tank);
  return tank;
}

Entity SelectedTankModel(const World& playerWorld, CampaignTypeEnum campaign) {
  const Entity tank = FindSelectedTank(playerWorld, campaign);
  const int64_t guid = HasDatabaseGUID(tank) ? GetDatabaseGUID(tank).GUID : TanksOf(campaign).front();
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
