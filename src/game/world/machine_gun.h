#pragma once

#include "authoring/entity_listener.h"
#include "engine/drawables.h"
#include "engine/task.h"

namespace treadline {

/// The small gun on a tank's roof. It fires at what the player taps, and each burst finds its own target.
class TankMachineGunAuthoringBehaviour final : public Component, public IEntityListener {
 public:
  Ref<Object> MachineGun, CannonEnd;
  Ref<Particles> MuzzleEffect;

  void OnLinkEntity(Entity entity) override;
  /// `place` is where the bullets go; the first one to arrive kills the target.
  void ShootTarget(Entity targetEntity, Ref<Object> place);

 private:
  void OnFrame() override;
  Task<> Burst(Entity targetEntity, Ref<Object> place);
  void Fire(Entity targetEntity, const Object& place);

  World world_;
  Ref<Object> aimsAt_;  // the latest target
  int bursts_ = 0;
};

}  // namespace treadline
