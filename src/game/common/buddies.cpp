#include "game/common/buddies.h"

#include "components/health.h"
#include "components/unit.h"
#include "components/visibility.h"

namespace treadline {

ecs::EntitySet BuddyUtility::CreateActiveBuddySet(const World& world) {
  return world.GetEntities()
      .With<BuddyComponent>()
      .With<VisibleComponent>()
      .With<CaterpillarDamageComponent>()
      .Without<DeadComponent>()
      .AsSet();
}

}  // namespace treadline
