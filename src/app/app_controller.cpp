#include "app/app_controller.h"

#include <limits>

#include "app/developer_scene.h"
#include "authoring/entity_initializer.h"
#include "components/app.h"
#include "components/saving.h"
#include "components/widgets.h"
#include "data/database/database_world.h"
#include "data/database/reference_resolver.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "messages/level.h"
#include "messages/saving.h"

namespace treadline {

AppController::AppController() {
  updateOrder = std::numeric_limits<int>::max();
  if (Engine::Current().Config().devBuild) UpdateSchedule = DeveloperSchedule();
}
AppController::~AppController() = default;

int AppController::GetDisplayFrameRate() { return Engine::Current().Get<App>().DisplayFrameRate(); }

Task<> AppController::PreWarm() {
  if (!isPreloading_) {
    isPreloading_ = true;
    preloaded_ = AssetSet(Engine::Current().Get<Assets>().KeysWithLabel("preload"));
  }
  co_await preloaded_.Loaded();
}

/// Creates the four worlds, then their systems, which subscribe to the worlds, then loads the save with these systems,
/// and finally initializes the open scenes, which add entities. With `DisableAutoLoad`, the logo loads the save later.
void AppController::Initialize(bool loadAdditionalAssets) {
  Engine& engine = Engine::Current();
  engine.Get<Scenes>().Persist(Owner().Root());
  engine.Get<App>().KeepAwake(true);
  engine.SetTargetFrameRate(GetDisplayFrameRate());
  ReferenceResolver::Instance().LoadMaterials();

  CreatePersistentWorlds();
  // The systems of a world may subscribe to all worlds of `universe_` that exist when they are created.
  playerWorld_.SetSystems(BuildSystems(PlayerSchedule(), universe_, universe_.PlayerWorld));
  appSystems_ = BuildSystems(AppSchedule(), universe_, universe_.AppWorld);
  InitializeSimulationWorld("", SimulationWorld::CreateWorld());  // for the scenes that are open already
  if (!DisableAutoLoad) {
    playerWorld_.InitializeLogic();  // loads the save, with the systems of the player world
    SetSaveResolved(universe_.AppWorld, true);
  }
  EntityInitializer::StartInitialization(universe_);  // passes the worlds to the open scenes
  if (loadAdditionalAssets) LoadAdditionalAssets();
  pauseListener_ = engine.Get<App>().appPaused.Add([this](bool paused) { OnApplicationPauseChanged(paused); });
}

/// Creates the worlds that exist until the program ends, still without systems: database, player and app world.
void AppController::CreatePersistentWorlds() {
  DatabaseWorld::Initialize();
  universe_.DatabaseWorld = DatabaseWorld::GetWorld();
  playerWorld_.CreateWorld();
  universe_.PlayerWorld = playerWorld_.OwnWorld;
  universe_.AppWorld = World("AppWorld");
  universe_.AppWorld.SetId(WorldRole::App);
  loadingGroup_ = universe_.AppWorld.GetEntities().With<LoadingAssetComponent>().AsSet();
  // All other code requests a change of scenes with this message.
  sceneRequests_ = universe_.AppWorld.Subscribe<OpenSceneCommand>([this](const OpenSceneCommand& command) {
    Detach(LoadSceneByReference(command.Scene.String()), "change of scenes");
  });
}

void AppController::InitializeSimulationWorld(std::string_view currentScene, World nextWorld) {
  simulationWorld_ = std::make_unique<SimulationWorld>(universe_, std::move(nextWorld), UpdateSchedule);
  SetCurrentScene(universe_.SimulationWorld, {currentScene});
}

/// Starts to load the screens that persist across scenes, unless an earlier call has done so.
void AppController::LoadAdditionalAssets() {
  Detach(LoadLoadingGUI(), "loading screen");  // does nothing if it is loaded already
  if (areOverlaysRequested_) return;
  areOverlaysRequested_ = true;
  for (const char* key : {"GlobalScreenFade", "NotificationGUI", "AchievementEarnedGUI", "AndroidBackGUI"}) {
    if (Engine::Current().Get<Templates>().Has(key)) Detach(LoadOverlay(key, universe_), key);
  }
  if (Engine::Current().Get<Scenes>().IsRegistered(DeveloperSceneKey))
    Detach(LoadDeveloperScene(universe_), "debug menu");
}

/// Loads the debug menu. Its scene stays open across changes of scenes, and is never the active one.
Task<> AppController::LoadDeveloperScene(Universe universe) {
  const Ref<Scene> scene = co_await Engine::Current().Get<Scenes>().Load(std::string(DeveloperSceneKey));
  for (Object* root : scene->Roots()) {
    for (auto* part : root->FindAllBelow<UniverseAuthoringBehaviour>()) part->OnCreate(universe);
    for (auto* part : root->FindAllBelow<IUniverseInitializationCompletedListener>())
      part->OnUniverseInitializationCompleted(universe);
  }
}

/// Loads a screen that persists across scenes. If that fails, it is missing for the rest of the run; the game goes on.
Task<> AppController::LoadOverlay(std::string key, Universe universe) {
  const Ref<Object> screen = co_await Engine::Current().Get<Templates>().MakeLater(std::move(key));
  if (!screen) co_return;
  Engine::Current().Get<Scenes>().Persist(*screen.Get());
  for (UniverseAuthoringBehaviour* part : screen->FindAllBelow<UniverseAuthoringBehaviour>()) part->OnCreate(universe);
  if (IBackDialog* dialog = screen->FindBelow<IBackDialog>())
    universe.AppWorld.CreateEntity().Set<IBackDialog>(Ref<IBackDialog>(dialog));  // the back key opens it
}

/// Loads the loading screen, unless it exists already. Only one call loads it; others wait until that ends.
Task<> AppController::LoadLoadingGUI() {
  while (isCreatingGUI_) co_await Until([this] { return !isCreatingGUI_; });  // another waiting call may begin first
  if (loadingGUI_) co_return;
  const ScopedFlag busy(isCreatingGUI_);
  const Ref<Object> screen = co_await Engine::Current().Get<Templates>().MakeLater("LoadingGUI");
  Engine::Current().Get<Scenes>().Persist(*screen.Get());
  loadingGUI_ = screen->FindBelow<LoadingGUI>();
}

void AppController::OnFrame() {
  if (!simulationWorld_) return;
  isUpdatingWorlds_ = true;
  playerWorld_.Systems->Update();
  appSystems_->Update();
  if (loadingGroup_.IsEmpty() && simulationWorld_->UpdateSystems) {
    simulationWorld_->UpdateSystems->Update();
    ++simulationUpdates_;
  }
  isUpdatingWorlds_ = false;
}

void AppController::OnFixedStep() {
  if (simulationWorld_ && simulationWorld_->PhysicsSystems) simulationWorld_->PhysicsSystems->Update();
}

void AppController::OnApplicationPauseChanged(bool paused) {
  if (!paused || isUpdatingWorlds_ || !universe_.PlayerWorld) return;
  universe_.PlayerWorld.Publish(FlushSaveCommand{});
}

void AppController::Destroyed() {
  pauseListener_.End();
  ReferenceResolver::Instance().ReleaseMaterials();
  simulationWorld_.reset();
  playerWorld_.Free();
}

}  // namespace treadline
