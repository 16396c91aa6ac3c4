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
    if (!Engine::Current().Get<Input>().BackPressed()) return;
    if (HasInGame(world) && !HasInPause(world)) world.Publish(PauseCommand{});
  }
};
SYSTEM(AndroidBackInputSystem)

}  // namespace treadline
