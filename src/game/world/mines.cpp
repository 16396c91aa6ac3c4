#include "game/world/mines.h"

#include <memory>
#include <vector>

#include <glm/trigonometric.hpp>

#include "components/combat.h"
#include "components/enemies.h"
#include "components/health.h"
#include "components/unit.h"
#include "data/database/entity_authoring.h"

namespace treadline {

void LandmineBehaviour::OnLinkEntity(Entity entity) {
  entity_ = entity;
  placedY_ = Owner().Position().y;
}

bool LandmineBehaviour::IsArmed() const { return entity_.IsAlive() && !HasDead(entity_); }

void LandmineBehaviour::OnFixedStep() {
  if (IsArmed() && Owner().Position().y < placedY_ - DropDistanceToExplode) SetDead(entity_, true);
}

void LandmineBehaviour::TriggerBegin(const Contact& contact) {
  const auto* unit = contact.otherObject ? contact.otherObject->FindAbove<EntityAuthoringBehavior>() : nullptr;
  if (!IsArmed() || !unit || !unit->Entity.IsAlive()) return;
  if (HasPlayer(unit->Entity) || HasEnemy(unit->Entity)) SetDead(entity_, true);
}

void LandmineGroup::OnUniverseInitializationCompleted(Universe&) {
  if (MinesDamageEachOther) return;
  std::vector<Entity> mines;
  for (const LandmineBehaviour* mine : Owner().FindAllBelow<LandmineBehaviour>(Search::Active))
    if (mine->Mine().IsAlive()) mines.push_back(mine->Mine());
  for (const Entity mine : mines) {
    const auto others = std::make_shared<std::vector<Entity>>(mines);
    std::erase(*others, mine);
    SetTargetsHit(mine, {others});
  }
}

bool RollingBarrelBehaviour::CanExplode() const {
  return entity_.IsAlive() && !HasDead(entity_) && !HasInvincible(entity_);
}

void RollingBarrelBehaviour::Touch(const Contact& contact) {
  if (!CanExplode() || !contact.otherBody) return;
  const auto* unit = contact.otherBody->Owner().FindAbove<EntityAuthoringBehavior>();
  if (!unit || !unit->Entity.IsAlive()) return;
  if (HasPlayer(unit->Entity)) return RollAhead(*contact.otherBody);
  if (!HasEnemy(unit->Entity) || !HasEnemyType(unit->Entity)) return;
  if (GetEnemyType(unit->Entity).Value == EnemyTypeEnum::Tank) SetDead(entity_, true);
}

/// A tank that drives into it makes it roll faster than the tank, so that it doesn't stick to the bow.
void RollingBarrelBehaviour::RollAhead(const Body& tank) {
  constexpr float Slowest = 0.5f, Faster = 1.35f, Radius = 0.64f;
  Body* body = Owner().Find<Body>();
  const Vec2 driven = tank.Velocity();
  if (!body || driven.x < Slowest || body->Owner().Position().x < tank.Owner().Position().x) return;
  const Vec2 wanted = driven * Faster;
  if (body->Velocity().x >= wanted.x) return;
  body->SetVelocity(wanted);
  body->SetSpin(-glm::degrees(wanted.x / Radius));  // else the ground slows it down at once
}

}  // namespace treadline
