#pragma once

#include <filesystem>
#include <string>

#include "app/app_controller.h"
#include "app/start.h"
#include "engine/engine.h"
#include "paths.h"

/// The program without a window, on a clock of its own.
class RunningProgram {
 public:
  void Run(float seconds);
  treadline::Universe& Worlds() const { return controller_->Worlds(); }
  /// The only widget of its kind in the scene.
  template <class GUI>
  GUI& The() const {
    return *Worlds().SimulationWorld.GetSingleton<GUI>();
  }

  mutable engine::Engine engine;

 protected:
  explicit RunningProgram(const engine::EngineConfig& config);
  engine::Ref<treadline::AppController> controller_;
};

/// As players start it, with its logo first.
class Program : public RunningProgram {
 public:
  explicit Program(const std::filesystem::path& saveDir = {});
  ecs::Entity Player() const;
  /// No lesson stops the player from now on. Needs the menu.
  void LearnAllLessons() const;
};

/// In one scene, without the way that leads there.
class OneScene : public RunningProgram {
 public:
  explicit OneScene(const engine::EngineConfig& config = {.headless = true, .seed = 3, .shippedDir = DataDir()})
      : RunningProgram(config) {}
  /// What the scene needs may be provided before.
  void Open(const std::string& scene, treadline::FirstRun run = treadline::FirstRun::Waits);
};
