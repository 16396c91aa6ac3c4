#include "components/app.h"
#include "ecs/system.h"
#include "engine/app.h"
#include "engine/engine.h"

namespace treadline {

/// Runs first in each list of systems that is updated once a frame, so that all of its systems see the same times.
class DeltaTimeTickSystem final : public ecs::ExecuteSystem {
 public:
  explicit DeltaTimeTickSystem(World& owner) : ExecuteSystem(owner) {}

 private:
  void OnUpdate() override {
    const Time& now = Engine::Current().Now();
    SetDeltaTime(world, {now.delta, now.unscaledDelta});
    SetApplicationFocus(world, {Engine::Current().Get<App>().HasFocus()});
  }
};
SYSTEM(DeltaTimeTickSystem)

}  // namespace treadline
