#include "components/ui.h"
#include "ecs/system.h"
#include "engine/scene.h"

namespace treadline {

/// Shows a widget's badge while `DisplayWarning` is set on its entity, for example while a gift can be collected.
class WarningDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit WarningDisplaySystem(World& owner) : ExecuteSystem(owner) {
    const auto icons = [this] { return world.GetEntities().With<WarningIconComponent>(); };
    Steps()
        .Each(icons().WhenAdded<DisplayWarningComponent>(), &WarningDisplaySystem::Draw)
        .Each(icons().WhenRemoved<DisplayWarningComponent>(), &WarningDisplaySystem::Draw);
  }

 private:
  void Draw(Entity entity) {
    if (const Ref<Object>& icon = GetWarningIcon(entity).Value) icon->SetActive(HasDisplayWarning(entity));
  }
};
SYSTEM(WarningDisplaySystem)

}  // namespace treadline
