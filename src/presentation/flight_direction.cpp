#include <glm/geometric.hpp>

#include "components/motion.h"
#include "ecs/system.h"
#include "engine/scene.h"

namespace treadline {

/// Shells point where they fly.
class RotateBasedOnPositionSystem final : public ecs::EntityReactiveSystem {
 public:
  explicit RotateBasedOnPositionSystem(World& owner)
      : EntityReactiveSystem(owner.GetEntities()
                                 .WhenChanged<PositionComponent>()
                                 .With<RotateBasedOnPositionComponent>()
                                 .With<PreviousPositionComponent>()
                                 .AsSet()) {}

 private:
  void OnEntity(Entity entity) override {
    constexpr float LeastWay = .1f;
    const Vec3 way = GetPosition(entity).Value - GetPreviousPosition(entity).Value;
    const Ref<Object> object = HasTransform(entity) ? GetTransform(entity).Value : Ref<Object>();
    if (!object || glm::dot(way, way) < LeastWay * LeastWay) return;
    object->SetRotation(LookAlong(way));
  }
};
SYSTEM(RotateBasedOnPositionSystem)

}  // namespace treadline
