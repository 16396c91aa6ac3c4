#pragma once

#include <filesystem>

#include "app/app_controller.h"
#include "engine/engine.h"

/// The program as players start it, with its logo first. It runs without a window, on a clock of its own.
class Program {
 public:
  explicit Program(const std::filesystem::path& saveDir = {});

  void Run(float seconds);
  treadline::Universe& Worlds() const { return controller_->Worlds(); }
  ecs::Entity Player() const;
  /// No lesson stops the player from now on. Needs the menu.
  void LearnAllLessons() const;

  mutable engine::Engine engine;

 private:
  engine::Ref<treadline::AppController> controller_;
};
