#include "components/app.h"
#include "ecs/system.h"
#include "messages/level.h"

namespace treadline {

/// Tells the world of the next scene where the player comes from.
class SetPreviousSceneSystem final : public ecs::ExecuteSystem {
 public:
  explicit SetPreviousSceneSystem(World& owner) : ExecuteSystem(owner) {
    Steps().Drain<NextSimulationWorldCreated>(&SetPreviousSceneSystem::OnNextSimulationWorldCreated);
  }

 private:
  void OnNextSimulationWorldCreated(const NextSimulationWorldCreated& next) {
    if (HasCurrentScene(world)) SetPreviousScene(next.Value, {GetCurrentScene(world).Value});
  }
};
SYSTEM(SetPreviousSceneSystem)

}  // namespace treadline
