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
    if (queue_.empty()) {
      if (!HasInGarage(world) && !HasInGame(world)) SetInGarage(world, true);
      IsEnabled = false;  // until something is queued
      return;
    }
    const Entity payload = queue_.front().Entity;  // a story, a tip or a lesson
    if (!payload.IsAlive()) {
      queue_.erase(queue_.begin());
    } else if (!payload.IsEnabled()) {
      payload.Enable();
      NotifySystems(payload);
    }
  }

  /// Starts the systems that run the payload: they wait for a change of its components.
  static void NotifySystems(Entity payload) {
    EntityEnabler notifier;
    payload.ReadAllComponents(notifier);
  }

  ecs::EntitySet loading_;
  std::vector<GameplayLoopDecoratorComponent> queue_;
};
SYSTEM(GameplayLoopSystem)

}  // namespace treadline
