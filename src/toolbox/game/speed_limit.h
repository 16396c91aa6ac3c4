#pragma once

#include "ecs/system.h"

namespace treadline {

/// Slows the player's tank down near entities with `RestrictSpeedFromDistanceComponent`. The lowest limit applies.
class RestrictMaxSpeedSystem final : public ecs::ExecuteSystem {
 public:
  explicit RestrictMaxSpeedSystem(const ecs::World& world);

 private:
  void OnUpdate() override;
  void LimitPlayerSpeed(ecs::Entity obstacle);
  void RemoveLimit(ecs::Entity);
  ecs::EntitySet players_;
  float lowestLimit_ = 0;  // in this update
};

}  // namespace treadline
