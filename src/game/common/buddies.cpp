#include "game/common/buddies.h"

#include <algorithm>
#include <cmath>

#include "components/health.h"
#include "components/motion.h"
#include "components/unit.h"
#include "components/visibility.h"

namespace treadline {

ecs::EntityQueryBuilder BuddyUtility::GetActiveBuddies(const World& world) {
  return world.GetEntities()
      .With<BuddyComponent>()
      .With<VisibleComponent>()
      .With<CaterpillarDamageComponent>()
      .Without<DeadComponent>();
}

ecs::EntitySet BuddyUtility::CreateActiveBuddySet(const World& world) { return GetActiveBuddies(world).AsSet(); }

/// Finds the first of `activeBuddies` within repair range of the player; false if there is none.
bool BuddyUtility::TryGetRepairableBuddyInRange(const ecs::EntitySet& activeBuddies, Entity player, Entity& buddy) {
  const float x = GetPosition(player).Value.x;
  const auto found = std::find_if(activeBuddies.begin(), activeBuddies.end(), [x](Entity each) {
    return std::abs(GetPosition(each).Value.x - x) <= BuddySettings::RepairRange;
  });
  buddy = found == activeBuddies.end() ? Entity::Dummy : *found;
  return found != activeBuddies.end();
}

}  // namespace treadline
