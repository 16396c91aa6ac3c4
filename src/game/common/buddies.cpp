#include "game/common/buddies.h"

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

Entity BuddyUtility::TryGetRepairableBuddyInRange(const ecs::EntitySet& activeBuddies, Entity player) {
  const float playerX = GetPosition(player).Value.x;
  for (const Entity buddy : activeBuddies)
    if (std::abs(GetPosition(buddy).Value.x - playerX) <= BuddySettings::RepairRange) return buddy;
  return Entity::Dummy;
}

}  // namespace treadline
