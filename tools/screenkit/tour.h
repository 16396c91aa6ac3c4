#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "app/app_controller.h"
#include "app/start.h"
#include "engine/engine.h"
#include "engine/input.h"

/// Goes through screens of the running game in one language and has each looked at.
class Tour {
 public:
  using Look = std::function<void(const std::string& screen, bool isForPictures)>;
  Tour(const engine::EngineConfig& config, std::string language, Look look);

  /// Begins in this scene, with plenty of everything that is counted.
  void Open(const std::string& scene, treadline::FirstRun run = treadline::FirstRun::Waits);
  /// Until the game has gone there.
  void WaitFor(const std::string& scene);
  /// When everything has come to rest.
  void Show(std::string_view screen, float seconds = 1);
  /// The same screen as before, but for a text: nothing moves, and there is no picture of it.
  void Check(std::string_view screen) { look_(std::string(screen), false); }
  /// The player takes these from now on.
  void Use(engine::Device device);
  void Run(float seconds);
  /// Whatever popups are open.
  void CloseAll();

  treadline::Universe& Worlds() { return game_->Worlds(); }
  treadline::World Level() { return Worlds().SimulationWorld; }
  /// The only widget of its kind in the scene.
  template <class GUI>
  GUI& The() {
    return *Level().GetSingleton<GUI>();
  }
  template <class C>
  C& First() {
    return *engine.Get<engine::Scenes>().FindActive<C>().at(0);
  }

  engine::Engine engine;

 private:
  std::string language_;
  Look look_;
  engine::Ref<treadline::AppController> game_;
};
