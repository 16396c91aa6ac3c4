#include "app/reference_tank.h"

#include <array>
#include <limits>

#include "components/combat.h"
#include "components/economy.h"
#include "components/health.h"
#include "components/level.h"
#include "components/records.h"
#include "components/tanks.h"
#include "data/database/database_world.h"
#include "data/database/upgrade_cache.h"
#include "data/player/player_records.h"
#include "data/player/player_world.h"
#include "ecs/hierarchy.h"
#include "game/common/levels.h"

namespace treadline {

namespace {

struct Choice {
  Entity tank = Entity::Dummy;
  std::array<Entity, 3> upgrades{};  // hit points, gun, speed
  bool isUsual = false;              // with the hit points for which the level's stars are set
  float power = std::numeric_limits<float>::max();
};

/// The weakest tank that has the power the level asks for; one with the usual hit points if there is any.
Choice FindReferenceTank(CampaignTypeEnum campaign, int level) {
  Choice best;
  const auto stars = KorvathUtility::TryGetStarThresholds(campaign, level);
  const auto needed = static_cast<float>(KorvathUtility::RequiredPowerForLevel(campaign, level));
  if (!stars) return best;
  const World database = DatabaseWorld::GetWorld();
  for (const Entity tank :
       database.GetEntities().With<TankUpgradeCache>().With<CampaignTypeComponent>().AsEnumerable()) {
    if (GetCampaignType(tank).Value != campaign || !HasDamage(tank)) continue;
    const TankUpgradeCache& steps = tank.Get<TankUpgradeCache>();
    for (const Entity armour : *steps.GetEntityListByUpgradeType(UpgradeTypeEnum::HP)) {
      const bool isUsual = GetMaxHP(armour).Value == static_cast<float>(stars->ReferenceMaxHP);
      for (const Entity gun : *steps.GetEntityListByUpgradeType(UpgradeTypeEnum::ReloadTime)) {
        const float power = GetMaxHP(armour).Value * GetDamage(tank).Damage / GetReloadTime(gun).Value;
        if (power < needed || isUsual < best.isUsual || (isUsual == best.isUsual && power >= best.power)) continue;
        best = {tank, {armour, gun, steps.GetNextUpgrade(UpgradeTypeEnum::Speed, -1)}, isUsual, power};
      }
    }
  }
  return best;
}

}  // namespace

void ChooseReferenceTank(World& playerWorld, CampaignTypeEnum campaign, int level) {
  const Choice choice = FindReferenceTank(campaign, level);
  if (choice.tank == Entity::Dummy) return;
  const PlayerWorldCache& records = playerWorld.Get<PlayerWorldCache>();
  Entity tank;
  if (records.TryGetSelectedTank(campaign, tank)) SetSelected(tank, false);
  PlayerRecordUtility::TryCreateTank(records.PlayerEntity, GetGUID(choice.tank).Value, tank);
  PlayerRecordUtility::UnlockTank(tank);
  for (const Entity old : ecs::GetChildren(tank)) SetSelected(old, false);
  for (const Entity step : choice.upgrades)
    PlayerRecordUtility::UnlockUpgrade(tank, GetUpgradeType(step).Value, GetGUID(step).Value);
}

}  // namespace treadline
