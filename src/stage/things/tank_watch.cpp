#include "stage/things/tank_watch.h"

#include "components/motion.h"
#include "components/unit.h"

namespace treadline {

std::optional<Vec2> PlaceOfTank(const World& level) {
  if (!level) return {};
  for (const Entity tank : level.GetEntities()
                               .With<PlayerComponent>()
                               .With<TransformComponent>()
                               .Without<DestroyComponent>()
                               .AsEnumerable())
    if (const Ref<Object>& hull = GetTransform(tank).Value) return Vec2(hull->DrawnPosition());
  return {};
}

}  // namespace treadline
