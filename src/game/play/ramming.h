#pragma once

#include "authoring/entity_listener.h"
#include "engine/physics.h"

namespace treadline {

/// The player's tank in a scene: tells when it rams an enemy, with its hull or with a wheel.
class PlayerBehaviour final : public Component, public IEntityListener {
 public:
  void OnLinkEntity(Entity entity) override;
  void OnTouch(const Contact& contact);

 private:
  void ContactBegin(const Contact& contact) override { OnTouch(contact); }
  Entity entity_, lastCollidedEnemy_;
  double lastTankCollisionTime_ = -1;
};

/// Tells the tank what its wheel has touched.
class PlayerWheelCollisionRelay final : public Component {
 public:
  Ref<PlayerBehaviour> Tank;

 private:
  void ContactBegin(const Contact& contact) override {
    if (Tank) Tank->OnTouch(contact);
  }
};

}  // namespace treadline
