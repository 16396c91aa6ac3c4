#include <cmath>

#include "components/effects.h"
#include "components/motion.h"
#include "components/unit.h"
#include "ecs/system.h"
#include "engine/drawables.h"

namespace treadline {

/// Engines smoke the more the faster the tank is. What hangs in the air stays when the tank is gone.
class EngineSmokeSystem final : public ecs::ExecuteSystem {
 public:
  explicit EngineSmokeSystem(World& owner) : ExecuteSystem(owner) {
    Steps()
        .Each(world.GetEntities().WhenAdded<DestroyComponent>().With<EngineSmokeComponent>(), &EngineSmokeSystem::Leave)
        .Each(world.GetEntities().With<EngineSmokeComponent>().Without<DestroyComponent>(), &EngineSmokeSystem::Smoke);
  }

 private:
  static constexpr float IdleRate = 2, RatePerSpeed = 4;

  void Leave(Entity tank) {
    const Ref<Particles>& smoke = GetEngineSmoke(tank).Value;
    if (!smoke) return;
    smoke->rate = 0;
    smoke->Owner().SetParent(nullptr);
    Destroy(smoke->Owner(), smoke->lifetime * (1 + smoke->variation));
  }

  void Smoke(Entity tank) {
    const float speed = HasVelocity(tank) ? std::abs(GetVelocity(tank).Value.x) : 0;
    if (const Ref<Particles>& smoke = GetEngineSmoke(tank).Value) smoke->rate = IdleRate + RatePerSpeed * speed;
  }
};
SYSTEM(EngineSmokeSystem)

}  // namespace treadline
