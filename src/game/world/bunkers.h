#pragma once

#include "authoring/entity_listener.h"
#include "components/widgets.h"
#include "engine/physics.h"

namespace treadline {

/// A machine gun behind thick walls. Only a shell through its opening harms it, and that one ends it.
class BunkerBehaviour final : public Component, public IEntityListener, public IDamageResolver {
 public:
  Ref<Collider> InsideCollider;
  float AnimationAngle = 0.5f;  // from 0, the gun points up, to 1, it points down

  void OnLinkEntity(Entity entity) override;
  float ProcessCollision(const BulletCollision& hit, float damage, HitZoneEnum& zone) override;
  /// The moment in the animation of a burst at which a bullet leaves.
  void Shoot();

  /// A bullet hurts the more, the nearer the tank is.
  static float DamageAt(float distance, float targetMaxHP);

 private:
  Entity entity_;
};

}  // namespace treadline
