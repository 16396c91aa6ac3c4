#include "components/health.h"
#include "components/unit.h"
#include "components/visibility.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "engine/hit_stop.h"

namespace treadline {

/// Hit stop: a kill freezes the game clock for two frames. Not for soldiers, as there are too many.
class KillHitStopSystem final : public ecs::ExecuteSystem {
 public:
  explicit KillHitStopSystem(World& owner) : ExecuteSystem(owner) {
    Steps().Any(world.GetEntities()
                    .With<EnemyComponent>()
                    .With<MaxHPComponent>()
                    .With<VisibleComponent>()
                    .Without<SoldierComponent>()
                    .WhenAdded<DeadComponent>(),
                &KillHitStopSystem::OnKill);
  }

 private:
  void OnKill() {
    constexpr double TwoFrames = 2.0 / 60;
    Engine::Current().Get<HitStop>().Hold(TwoFrames);
  }
};
SYSTEM(KillHitStopSystem)

}  // namespace treadline
