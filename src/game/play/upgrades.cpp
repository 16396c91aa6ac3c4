#include <fmt/format.h>

#include <algorithm>

#include "components/combat.h"
#include "components/driving.h"
#include "components/health.h"
#include "components/level.h"
#include "components/records.h"
#include "components/tanks.h"
#include "components/unit.h"
#include "core/name_of.h"
#include "data/database/upgrade_cache.h"
#include "ecs/system.h"
#include "game/common/core_entity_utility.h"
#include "game/common/player_tank.h"

namespace treadline {

class ApplyPlayerUpgradesSystem final : public ecs::ExecuteSystem {
 public:
  explicit ApplyPlayerUpgradesSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        playerWorld_(universe.PlayerWorld),
        inGame_(world.GetTrigger<InGameComponent>().WhenAdded()),
        tanks_(world.GetEntities().With<HumanComponent>().With<TankComponent>().Without<DestroyComponent>().AsSet()),
        sceneInfo_(CoreEntityUtility::GetSceneInfoSet(world)) {}

 private:
  /// When a run begins, gives the tank the player's upgrades and camouflage.
  void OnUpdate() override {
    // After a long frame, a tank may be selected and the run started in one update. Then wait for the new tank.
    if (!inGame_.IsTriggered() || tanks_.Count() != 1 || sceneInfo_.IsEmpty()) return;
    inGame_.Clear();  // until here, it stays triggered
    const Entity tank = tanks_.GetFirstEntity(), scene = sceneInfo_.GetFirstEntity();
    const CampaignTypeEnum campaign = GetCampaignType(scene).Value;
    LogStart(tank, scene);
    for (const Entity upgrade : SelectedUpgrades(playerWorld_, campaign)) ApplyUpgrade(tank, upgrade);
    ApplyCamouflage(tank, campaign);
    // For the sound of the engine, whose pitch depends on how near the tank is to its speed with all upgrades.
    SetMaxSpeed(tank, {SpeedWithAllUpgrades(SelectedDatabaseTank(playerWorld_, campaign))});
  }

  void LogStart(Entity tank, Entity scene) const {
    LogAlways(fmt::format("Starting level: {}-{} with tank: {} - {}", NameOf(GetCampaignType(scene).Value),
                          GetLevelIndex(scene).Value, HasGUID(tank) ? GetGUID(tank).Value : -1,
                          HasDisplayName(tank) ? GetDisplayName(tank).Value.View() : ""));
  }

  static float SpeedWithAllUpgrades(Entity model) {
    float highest = 0;
    for (const Entity upgrade : *model.Get<TankUpgradeCache>().GetEntityListByUpgradeType(UpgradeTypeEnum::Speed))
      highest = std::max(highest, GetSpeed(upgrade).Value);
    return highest;
  }

  /// Gives the tank the values of this upgrade's level.
  static void ApplyUpgrade(Entity tank, Entity upgrade) {
    switch (GetUpgradeType(upgrade).Value) {
      case UpgradeTypeEnum::Speed:
        SetSpeed(tank, GetSpeed(upgrade));
        break;
      case UpgradeTypeEnum::ReloadTime:
        SetReloadTime(tank, GetReloadTime(upgrade));
        SetShootForce(tank, GetShootForce(upgrade));
        break;
      case UpgradeTypeEnum::HP:
        SetMaxHP(tank, GetMaxHP(upgrade));
        if (HasDamageReduction(upgrade)) SetDamageReduction(tank, GetDamageReduction(upgrade));
        break;
      case UpgradeTypeEnum::Camouflage:
        break;  // see `ApplyCamouflage`
    }
  }

  void ApplyCamouflage(Entity tank, CampaignTypeEnum campaign) {
    for (const Entity camouflage :
         playerWorld_.GetEntities().With<CamouflageIdComponent>().With<SelectedComponent>().AsSet())
      if (HasCampaignType(camouflage) && GetCampaignType(camouflage).Value == campaign)
        SetProtectAgainstBombs(tank, HasProtectAgainstBombs(camouflage));
  }

  World playerWorld_;
  ecs::WorldComponentTrigger<InGameComponent> inGame_;
  ecs::EntitySet tanks_, sceneInfo_;
};
SYSTEM(ApplyPlayerUpgradesSystem)

}  // namespace treadline
