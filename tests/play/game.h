#pragma once

#include <functional>
#include <string_view>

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
  float Speed() const;
  float X() const;

  engine::Engine engine;
  treadline::AppController* controller = nullptr;

 private:
  int framesPerSecond_;
};
