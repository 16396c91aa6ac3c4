#include "components/app.h"
#include "components/health.h"
#include "components/motion.h"
#include "ecs/system.h"

namespace treadline {

/// Rocks crumble after they were pushed for a while.
class RockSystem final : public ecs::ExecuteSystem {
 public:
  explicit RockSystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld) {
    Steps().Each(world.GetEntities().With<RockComponent>().With<CollidingComponent>(), &RockSystem::WearDown);
  }

 private:
  void WearDown(Entity rock) {
    if ((GetRock(rock).Value -= GetDeltaTime(world).Scaled) <= 0) SetDead(rock, true);
  }
};
SYSTEM(RockSystem)

}  // namespace treadline
