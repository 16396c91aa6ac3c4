#include "ui/lessons/restrictions.h"

#include "components/aiming.h"
#include "components/combat.h"
#include "components/driving.h"
#include "components/level.h"
#include "components/player.h"
#include "components/unit.h"
#include "game/common/rocket_launchers.h"

namespace treadline {

/// Soldiers with rocket launchers are left out: they fire at fixed times, so that the player can tap them in time.
static auto EnemiesExceptRocketLaunchers(const World& level) {
  return level.GetEntities().With<EnemyComponent>().Without<RocketLauncherEnemyBehaviour>();
}

void DisableEnemyAttack(const World& level) {
  for (const Entity enemy : EnemiesExceptRocketLaunchers(level).AsSet().Buffered()) SetAutoAttack(enemy, false);
}

void EnableEnemyAttack(const World& level) {
  if (HasGameplayStatReward(level)) return;  // the run is over
  for (const Entity enemy : EnemiesExceptRocketLaunchers(level).With<CannonUpdaterComponent>().AsSet().Buffered())
    SetAutoAttack(enemy, true);
}

CeaseFire::CeaseFire(const World& level)
    : level_(level), wasFighting_(!EnemiesExceptRocketLaunchers(level).With<AutoAttackComponent>().AsSet().IsEmpty()) {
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
