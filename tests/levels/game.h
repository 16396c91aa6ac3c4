#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "app/app_controller.h"
#include "engine/engine.h"

/// The whole game without a window, in a level of the test's own: what follows the head of a level file.
class Game {
 public:
  explicit Game(std::string_view level, uint64_t seed = 1, int framesPerSecond = 60);

  void Frame() { engine.RunFrame(1.0 / framesPerSecond_); }
  void Run(float seconds);
  /// Seconds until it holds; fails the test after ten.
  float Until(const std::function<bool()>& holds);

  const ecs::World& Level() const { return controller->Worlds().SimulationWorld; }
  ecs::Entity Tank() const;
  /// The first thing of a kind.
  template <class C>
  ecs::Entity The() const {
    for (const ecs::Entity found : Level().GetEntities().With<C>().AsEnumerable()) return found;
    return ecs::Entity::Dummy;
  }
  /// All that were made from this record.
  std::vector<ecs::Entity> AllOf(int64_t record) const;
  float Speed() const;
  float X() const;

  engine::Engine engine;
  treadline::AppController* controller = nullptr;

 private:
  int framesPerSecond_;
};

/// It has neither fallen nor gone.
bool IsWhole(ecs::Entity thing);
