#include "app/start.h"

#include "app/app_controller.h"
#include "components/audio.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "game/common/scene_request.h"

namespace treadline {

namespace {

void RegisterLoadingScreen() {
  Engine::Current().Get<Scenes>().Register("Loading", {}, [](Scene& scene) { scene.Create("Loading"); });
  Engine::Current().Get<Templates>().Register("LoadingGUI", {}, [](Object& root) {
    root.SetLayer(5);
    root.Add<Canvas>().order = 1000;
    UiGroup& group = root.Add<UiGroup>();
    group.alpha = 0;
    group.SetBlocksPointer(false);
    root.Add<LoadingGUI>();
    Object& back = root.Home()->Create("back", &root);
    UiRect& rect = back.Add<UiRect>();
    rect.anchorMin = {0, 0};
    rect.anchorMax = {1, 1};
    back.Add<Image>().color = {0.07f, 0.08f, 0.07f, 1};
    Object& ring = root.Home()->Create("ring", &root);
    ring.Add<UiRect>();
    LoadingCircle& circle = ring.Add<LoadingCircle>();
    circle.Center = ring;
  });
}

}  // namespace

AppController& StartGame(std::string scene) {
  RegisterLoadingScreen();
  Scenes& scenes = Engine::Current().Get<Scenes>();
  scenes.SetActive(scenes.Open("first"));
  AppController& controller = scenes.Active()->Create("AppController").Add<AppController>();
  controller.Initialize(false);
  // Nothing but engines would be heard: the logo that asks for all other recordings is still to come.
  controller.Worlds().AppWorld.CreateEntity().Set(LoadAllAudioAssets{});
  ScheduleSceneLoad(controller.Worlds(), scene);
  return controller;
}

}  // namespace treadline
