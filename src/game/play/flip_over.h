#pragma once

#include "authoring/entity_listener.h"

namespace treadline {

/// Kills a tank that lies on its roof.
class TankFlipOverCheckBehaviour final : public Component, public IEntityListener {
 public:
  explicit TankFlipOverCheckBehaviour(Ref<Collider> roof) : TopCollider(roof) {}
  Ref<Collider> TopCollider;
  void OnLinkEntity(Entity entity) override { entity_ = entity; }
  void ContactStay(const Contact& contact) override { CheckValidGroundCollision(contact); }

 private:
  void CheckValidGroundCollision(const Contact& contact);
  Entity entity_;
};

}  // namespace treadline
