#include "data/database/entity_authoring.h"

#include "components/driving.h"
#include "components/health.h"
#include "components/layers.h"
#include "components/motion.h"
#include "components/unit.h"
#include "data/database/database_world.h"
#include "data/database/entity_utility.h"
#include "ecs/hierarchy.h"
#include "engine/engine.h"
#include "engine/physics.h"
#include "messages/combat.h"

namespace treadline {

void EntityAuthoringBehavior::OnCreate(World simulationWorld) {
  WorldAuthoringBehaviour::OnCreate(simulationWorld);
  if (GUID == 0 && EntityListeners.empty()) return;
  Entity = world.CreateEntity();
  Entity.Set<EntityAuthoringBehavior>(*this);
  if (GUID != 0) {
    const ecs::Entity record = DatabaseWorld::GetEntityByGUID(GUID);
    if (record == ecs::Entity::Dummy)
      ecs::Log("EntityAuthoringBehavior",
               Owner().Path() + " wants record " + std::to_string(GUID) + ", which is not there",
               ecs::LogKind::AlwaysError);
    EntityUtility::CopyRecord(record, Entity);
  }
  for (const Ref<Component>& listener : EntityListeners) {
    if (auto* listens = dynamic_cast<IEntityListener*>(listener.Get())) listens->OnLinkEntity(Entity);
  }
}

void EntityAuthoringBehavior::OnEntityInitializationCompleted(World) {
  const auto* provider = dynamic_cast<IEntityProvider*>(ParentEntity.Get());
  if (!provider || !Entity.IsAlive()) return;
  if (provider->GetEntity().IsAlive())
    EntityUtility::SetChildParentRelationship(Entity, provider->GetEntity());
  else
    ecs::Log("EntityAuthoringBehavior", Owner().Path() + " has a parent without an entity", ecs::LogKind::AlwaysError);
}

void TankFlipOverCheckBehaviour::CheckValidGroundCollision(const Contact& contact) {
  if (!entity_.IsAlive() || (contact.otherLayer != Layers::Deck && contact.otherLayer != Layers::Ground)) return;
  const float angle = Owner().Angle();
  const bool upsideDown = angle > 120 && angle < 240;
  const bool onRoof = contact.own && contact.own == TopCollider && HasWheels(entity_) && !HasWheelsOnGround(entity_);
  if ((!upsideDown && !onRoof) || !HasHP(entity_)) return;
  const float left = GetHP(entity_).Value;
  if (left <= 0) return;
  entity_.GetWorld().Publish(DamageEvent{left, entity_, entity_, HitZoneEnum::Body});
  SetHP(entity_, {0});
  SetFlippedOver(entity_, true);
}

void CollidingAuthoringBehaviour::ContactStay(const Contact&) {
  if (entity_.IsAlive()) SetColliding(entity_, true);
}

void CollidingAuthoringBehaviour::ContactEnd(const Contact&) {
  if (entity_.IsAlive()) SetColliding(entity_, false);
}

}  // namespace treadline
