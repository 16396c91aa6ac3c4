#pragma once

#include "ecs/system.h"

namespace treadline {

/// Slows the player down the nearer he comes to things that ask for it. The strictest one counts.
class RestrictMaxSpeedSystem final : public ecs::ExecuteSystem {
 public:
  explicit RestrictMaxSpeedSystem(const ecs::World& world);

 private:
  void OnUpdate() override;
  void Restrict(ecs::Entity nearby);
  void Free(ecs::Entity);
  ecs::EntitySet players_;
  float strictest_ = 0;
};

}  // namespace treadline
