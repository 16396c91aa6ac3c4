#pragma once

#include "authoring/entity_initializer.h"
#include "authoring/entity_listener.h"
#include "engine/physics.h"

namespace treadline {

/// Goes off under the player's tank or an enemy, and when the ground below it gives way.
class LandmineBehaviour final : public Component, public IEntityListener {
 public:
  float DropDistanceToExplode = 0.1f;
  void OnLinkEntity(Entity entity) override;
  Entity Mine() const { return entity_; }

 private:
  void OnFixedStep() override;
  void TriggerBegin(const Contact& contact) override;
  bool IsArmed() const;
  Entity entity_;
  float placedY_ = 0;
};

/// Mines that were laid together. They need not set each other off.
class LandmineGroup final : public Component, public IUniverseInitializationCompletedListener {
 public:
  bool MinesDamageEachOther = true;
  void OnUniverseInitializationCompleted(Universe& universe) override;
};

/// Goes off when it is rolled into an enemy tank. The player's tank drives it ahead, and into whatever enemy stands
/// there.
class RollingBarrelBehaviour final : public Component, public IEntityListener {
 public:
  void OnLinkEntity(Entity entity) override { entity_ = entity; }
  bool CanExplode() const;

 private:
  void ContactBegin(const Contact& contact) override { Touch(contact); }
  void ContactStay(const Contact& contact) override { Touch(contact); }
  void Touch(const Contact& contact);
  void RollAhead(const Body& tank);
  bool IsDrivenInto(const Object& other) const;
  Entity entity_;

  /// How the player's tank pushed it last, itself or through other drums.
  struct Push {
    float way = 0;
    double at = 0;
  };
  Push push_;
};

}  // namespace treadline
