#include "components/level.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "engine/input.h"
#include "messages/level.h"

namespace treadline {

/// Escape, and the back key of a phone, pause a running level.
class AndroidBackInputSystem final : public ecs::ExecuteSystem {
 public:
  explicit AndroidBackInputSystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld) {}

 private:
  void OnUpdate() override {
    Engine& engine = Engine::Current();
    if (!HasInGame(world) || HasGameplayStatReward(world) || engine.Now().paused) return;
    if (engine.Get<Input>().TakeBack()) world.Publish(PauseCommand{});
  }
};
SYSTEM(AndroidBackInputSystem)

}  // namespace treadline
