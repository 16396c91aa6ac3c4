#include <algorithm>

#include "components/combat.h"
#include "components/economy.h"
#include "components/enemies.h"
#include "components/health.h"
#include "components/level.h"
#include "components/unit.h"
#include "ecs/system.h"
#include "game/common/core_entity_utility.h"
#include "game/common/level_of_scene.h"
#include "game/common/levels.h"
#include "game/common/run_statistics.h"
#include "messages/combat.h"

// What is counted in a run: shots, hits, kills, damage. Stars and rewards follow from it.

namespace treadline {

class ProcessGameplayStatSystem final : public ecs::ExecuteSystem {
 public:
  explicit ProcessGameplayStatSystem(World& owner)
      : ExecuteSystem(owner), sceneInfo_(CoreEntityUtility::GetSceneInfoSet(owner)) {
    Steps().When(world.GetTrigger<InGameComponent>().WhenAdded(), &ProcessGameplayStatSystem::OnInGame);
  }

 private:
  void OnInGame() {
    GameplayStatComponent stat{};
    const LevelOfScene level(sceneInfo_);
    const auto row = KorvathUtility::TryGetStarThresholds(level.Campaign, level.Index);
    if (row && !world.HasSingleton<DevLevelComponent>())
      stat.StarReferenceMaxHP = static_cast<float>(row->ReferenceMaxHP);
    SetGameplayStat(world, stat);
    if (HasGameplayStatReward(world)) RemoveGameplayStatReward(world);  // nothing is decided yet
  }
  ecs::EntitySet sceneInfo_;
};
SYSTEM(ProcessGameplayStatSystem)

class PlayerKillsEnemySystem final : public ecs::EntityReactiveSystem {
 public:
  explicit PlayerKillsEnemySystem(World& owner)
      : EntityReactiveSystem(
            owner.GetEntities().WhenAdded<DeadComponent>().With<EnemyComponent>().Without<SoldierComponent>().AsSet()) {
    IsEnabled = false;
    Keep(world.SubscribeWorldComponentAdded<InGameComponent>(
        [this](const World&, const InGameComponent&) { IsEnabled = true; }));
  }

 private:
  void OnEntity(Entity enemy) override {
    CountInRun(world, [&](GameplayStatComponent& stat) {
      ++stat.EnemiesKilled;
      stat.KillReward += HasKillReward(enemy) ? GetKillReward(enemy).Value : 0;
    });
  }
};
SYSTEM(PlayerKillsEnemySystem)

/// Counts while it happens, not at its place in the frame.
class PlayerDamageTakenStatSystem final : public ecs::ExecuteSystem {
 public:
  explicit PlayerDamageTakenStatSystem(World& owner) : ExecuteSystem(owner) {
    Keep(world.SubscribeEntityComponentChanged<HPComponent>(
        [this](Entity entity, const HPComponent& before, const HPComponent& now) { OnHP(entity, before, now); }));
    Keep(world.Subscribe<DamageEvent>([this](const DamageEvent& hit) { OnDamage(hit); }));
  }

 private:
  void OnHP(Entity entity, const HPComponent& before, const HPComponent& now) {
    if (!HasPlayer(entity) || !HasMaxHP(entity)) return;
    CountInRun(world, [&](GameplayStatComponent& stat) {
      stat.PlayerMaxHP = GetMaxHP(entity).Value;
      stat.DamageTaken += std::max(0.0f, before.Value - std::max(now.Value, 0.0f));
    });
  }

  void OnDamage(const DamageEvent& hit) {
    if (!HasPlayer(hit.ReceiverEntity)) return;
    CountInRun(world, [&](GameplayStatComponent& stat) {
      // What costs a share of the tank's own hit points costs the same share of the level's usual ones.
      const float maxHP = HasMaxHP(hit.ReceiverEntity) ? GetMaxHP(hit.ReceiverEntity).Value : 0;
      const bool isShare = HasPlayerMaxHPScaledDamage(hit.SourceEntity) && stat.StarReferenceMaxHP > 0 && maxHP > 0;
      stat.StarDamageTaken += isShare ? hit.Damage * stat.StarReferenceMaxHP / maxHP : hit.Damage;
    });
  }
};
SYSTEM(PlayerDamageTakenStatSystem)

}  // namespace treadline
