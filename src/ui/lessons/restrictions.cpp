#include "ui/lessons/restrictions.h"

#include "components/aiming.h"
#include "components/combat.h"
#include "components/driving.h"
#include "components/level.h"
#include "components/player.h"
#include "components/unit.h"

namespace treadline {

void DisableEnemyAttack(const World& level) {
  for (const Entity enemy : level.GetEntities().With<EnemyComponent>().AsSet().Buffered()) SetAutoAttack(enemy, false);
}

void EnableEnemyAttack(const World& level) {
  if (HasGameplayStatReward(level)) return;  // the run is over
  const auto gunners = level.GetEntities().With<EnemyComponent>().With<CannonUpdaterComponent>();
  for (const Entity enemy : gunners.AsSet().Buffered()) SetAutoAttack(enemy, true);
}

CeaseFire::CeaseFire(const World& level)
    : level_(level),
      wasFighting_(!level.GetEntities().With<EnemyComponent>().With<AutoAttackComponent>().AsSet().IsEmpty()) {
  DisableEnemyAttack(level);
}

CeaseFire::~CeaseFire() {
  if (level_ && wasFighting_) EnableEnemyAttack(level_);
}

void LiftRestrictions(const World& level) {
  if (HasForcedPlayerAimMode(level)) RemoveForcedPlayerAimMode(level);
  EnableEnemyAttack(level);
  for (const Entity tank : level.GetEntities().With<PlayerComponent>().AsSet().Buffered()) {
    SetRestrictMove(tank, false);
    SetInfiniteAmmo(tank, false);
    SetChargingAttack(tank, false);
  }
}

}  // namespace treadline
