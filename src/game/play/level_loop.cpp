#include <algorithm>
#include <vector>

#include "components/app.h"
#include "components/level.h"
#include "ecs/system.h"

namespace treadline {

/// Runs stories, tips and lessons one at a time, lowest order first; with nothing left it opens the garage.
class GameplayLoopSystem final : public ecs::ExecuteSystem {
 public:
  explicit GameplayLoopSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld), loading_(world.GetEntities().With<LoadingAssetComponent>().AsSet()) {
    Keep(world.SubscribeEntityComponentAdded<GameplayLoopDecoratorComponent>(
        [this](Entity, const GameplayLoopDecoratorComponent& decorator) { Enqueue(decorator); }));
    Keep(world.SubscribeEntityComponentAdded<LevelIndexComponent>(
        [this](Entity, const LevelIndexComponent&) { IsEnabled = true; }));
    IsEnabled = false;
  }

 private:
  /// Sends a change notification for each component of an entity.
  class EntityEnabler final : public ecs::ComponentReader {
   public:
    void OnRead(const ecs::ComponentInfo& info, void*, Entity owner) override { info.NotifyChanged(owner); }
  };

  void Enqueue(const GameplayLoopDecoratorComponent& decorator) {
    const auto position = std::ranges::upper_bound(queue_, decorator.Order, {}, &GameplayLoopDecoratorComponent::Order);
    queue_.insert(position, decorator);
    IsEnabled = true;
  }

  /// Starts the first entry of the queue by enabling its entity, and removes the entry when that entity is destroyed.
  void OnUpdate() override {
    if (!loading_.IsEmpty()) return;
    if (queue_.empty()) {  // then the garage opens, unless a run has begun
      if (!HasInGarage(world) && !HasInGame(world)) SetInGarage(world, true);
      IsEnabled = false;  // this system does nothing until something is queued
      return;
    }
    const Entity current = queue_.front().Entity;  // a story, a tip or a lesson
    if (!current.IsAlive()) {
      queue_.erase(queue_.begin());
    } else if (!current.IsEnabled()) {
      current.Enable();
      NotifySystems(current);
    }
  }

  /// Starts the systems that run this entry of the queue: they wait for a change of its components.
  static void NotifySystems(Entity entry) {
    EntityEnabler notifier;
    entry.ReadAllComponents(notifier);
  }

  ecs::EntitySet loading_;
  std::vector<GameplayLoopDecoratorComponent> queue_;
};
SYSTEM(GameplayLoopSystem)

}  // namespace treadline
