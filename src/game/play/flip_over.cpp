#include "game/play/flip_over.h"

#include "components/driving.h"
#include "components/health.h"
#include "components/layers.h"
#include "engine/physics.h"
#include "messages/combat.h"

namespace treadline {

/// Kills the tank if it lies upside down or on its roof. Called while it touches something.
void TankFlipOverCheckBehaviour::CheckValidGroundCollision(const Contact& contact) {
  const bool isGround = contact.otherLayer == Layers::Deck || contact.otherLayer == Layers::Ground;
  if (!entity_.IsAlive() || !isGround) return;
  const float angle = Owner().Angle();
  const bool isUpsideDown = angle > 120 && angle < 240;
  const bool touchesWithRoof = contact.own && contact.own == TopCollider;
  const bool liesOnRoof = touchesWithRoof && HasWheels(entity_) && !HasWheelsOnGround(entity_);
  if (!isUpsideDown && !liesOnRoof) return;
  const float hp = HasHP(entity_) ? GetHP(entity_).Value : 0;
  if (hp <= 0) return;
  entity_.GetWorld().Publish(DamageEvent{hp, entity_, entity_, HitZoneEnum::Body});  // only reports the damage
  SetHP(entity_, {0});
  SetFlippedOver(entity_, true);  // a revive would set the tank upright
}

}  // namespace treadline
