#pragma once

#include "authoring/entity_listener.h"
#include "engine/physics.h"

namespace treadline {

/// A hard part of a unit: a flat shot flies on, any other hits what lies below it.
class ArmourPlate final : public Component {
 public:
  explicit ArmourPlate(Collider& covered) : Covered(covered) {}
  const Ref<Collider> Covered;
};

/// A shell in flight. It may graze off a hard plate or the ground once; the next thing that it touches ends it.
class Bullet final : public Component, public IEntityListener {
 public:
  static constexpr int RicochetWindow = 20;

  Ref<Object> BulletRenderer;
  int gellerAngle = RicochetWindow;  // degrees below which it may graze; 0 forbids it

  void OnLinkEntity(Entity entity) override;
  void Die();
  /// Which things feel its touch; none for 0.
  void SetForceSendLayers(LayerMask layers);

  /// How likely a shell bounces off a surface of this layer that it meets at this angle.
  static float RicochetChance(int hitLayer, float deviation, int window);
  /// The acute angle between path and surface, both given in degrees.
  static float SurfaceDeviation(float travelAngle, float surfaceAngle);

 private:
  void OnFixedStep() override;
  void ContactBegin(const Contact& contact) override;
  bool Ricochets(const Contact& contact);

  Entity entity_;
  Ref<Body> body_;
  Vec2 preContactVelocity_{};
};

}  // namespace treadline
