#include "game/play/flip_over.h"

#include "components/driving.h"
#include "components/health.h"
#include "components/layers.h"
#include "engine/physics.h"
#include "messages/combat.h"

namespace treadline {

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

}  // namespace treadline
