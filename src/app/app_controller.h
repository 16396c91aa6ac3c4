#pragma once

#include <memory>
#include <string>

#include "app/loading_screen.h"
#include "app/simulation_world.h"
#include "data/player/player_world.h"
#include "engine/app.h"
#include "engine/assets.h"

namespace treadline {

/// Starts the game, drives its worlds frame by frame, and leads from scene to scene. There is one, on an object that
/// outlives all scenes.
class AppController final : public Component {
 public:
  AppController();
  ~AppController() override;

  /// Loads what has to be there before anything is shown. A second call waits for the same assets.
  Task<> PreWarm();
  /// Builds the four worlds and their lists, loads the save unless `DisableAutoLoad`, and introduces the open scenes.
  void Initialize(bool loadAdditionalAssets);
  bool DisableAutoLoad = false;
  std::span<const Scheduled> UpdateSchedule = SimulationSchedule();
  Universe& Worlds() { return universe_; }

  /// Screens that stay over all scenes.
  void LoadAdditionalAssets();
  /// Makes sure that the loading screen exists.
  Task<> LoadLoadingGUI();

  /// Opens a scene. A wish that comes while one is being opened is dropped.
  Task<> LoadSceneByReference(std::string scene);
  bool IsLoadingScene() const { return isLoadingScene_; }

  static int GetDisplayFrameRate();

 private:
  struct Passage;
  /// Sets a flag while it lives.
  class Busy {
   public:
    explicit Busy(bool& flag) : flag_(flag) { flag_ = true; }
    ~Busy() { flag_ = false; }
    Busy(const Busy&) = delete;

   private:
    bool& flag_;
  };
  void OnFrame() override;
  void OnFixedStep() override;
  void Destroyed() override;
  void OnApplicationPauseChanged(bool paused);
  void InitializeSimulationWorld(std::string_view currentScene, World nextWorld);
  static Task<> LoadDeveloperScene(Universe universe);
  static Task<> LoadOverlay(std::string key, Universe universe);

  // The change of scenes, in scene_switch.cpp.
  Task<> LoadSceneAsync(std::string scene);
  Task<> AnnounceEnd(Entity passage, const World& nextWorld);
  Task<> LeaveScene(Ref<Scene> old);
  Task<> EnterScene(std::string scene, World nextWorld);
  Task<bool> TryToEnter(std::string scene, World nextWorld);
  Task<> EnterSomeScene(std::string scene, World nextWorld);
  Task<> LiftScreen(Entity passage);

  AssetSet preloaded_;
  bool isPreloading_ = false;
  Universe universe_;
  PlayerWorld playerWorld_;
  std::shared_ptr<ecs::SequentialSystem> appSystems_;
  ecs::EntitySet loadingGroup_;  // the simulation waits until it is empty
  std::unique_ptr<SimulationWorld> simulationWorld_;
  int64_t simulationUpdates_ = 0;
  int taskId_ = 0;  // of the change of scenes: the second in which it began
  Ref<LoadingGUI> loadingGUI_;
  bool hasOverlays_ = false, isUpdatingWorlds_ = false, isLoadingScene_ = false, isLoadingGUI_ = false;
  Signal<bool>::Connection pauseListener_;
  ecs::Subscription sceneRequests_;
};

}  // namespace treadline
