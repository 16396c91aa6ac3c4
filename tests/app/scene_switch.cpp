#include <gtest/gtest.h>

#include "app/app_controller.h"
#include "authoring/entity_listener.h"
#include "components/app.h"
#include "components/level.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "game/common/scene_request.h"

using namespace treadline;

namespace {

/// The whole shell over three toy scenes: a menu, a level, and one that can't be built.
class Shell : public testing::Test {
 protected:
  Shell() {
    Scenes& scenes = engine.Get<Scenes>();
    const auto nothing = [] { return std::vector<std::string>{}; };
    scenes.Register("Loading", nothing, [](Scene& scene) { scene.Create("Loading"); });
    scenes.Register(std::string(MainMenuScene), nothing, [](Scene& scene) { scene.Create("menu"); });
    scenes.Register("level", nothing,
                    [](Scene& scene) { scene.Create("info").Add<SceneAuthoringBehaviour>(SceneComponent{SceneTypeEnum::Game}); });
    scenes.Register("broken", nothing, [](Scene&) { throw std::runtime_error("no ground"); });
    Templates& templates = engine.Get<Templates>();
    templates.Register("LoadingGUI", {}, [](Object& root) {
      root.Add<UiGroup>();
      root.Add<LoadingGUI>();
    });
    for (const char* key : {"MainCamera", "Canvas"}) templates.Register(key, {}, [](Object&) {});
    scenes.SetActive(scenes.Open("first"));
    controller = &scenes.Active()->Create("AppController").Add<AppController>();
    controller->Initialize(false);
  }

  bool Settle() {
    engine.RunFrame();
    return engine.RunUntil([this] { return !controller->IsLoadingScene(); }, 600);
  }
  std::string Current() const { return GetCurrentScene(controller->Worlds().SimulationWorld).Value.String(); }

  Engine engine{{.headless = true}};
  AppController* controller = nullptr;
};

}  // namespace

TEST_F(Shell, LeadsFromSceneToScene) {
  ScheduleSceneLoad(controller->Worlds(), "level");
  ScheduleSceneLoad(controller->Worlds(), MainMenuScene);  // dropped: one at a time
  ASSERT_TRUE(Settle());
  EXPECT_EQ(Current(), "level");
  EXPECT_EQ(engine.Get<Scenes>().Count(), 1);
  EXPECT_TRUE(controller->Worlds().AppWorld.GetEntities().With<CanTransition>().AsSet().IsEmpty());
  EXPECT_GT(GetDeltaTime(controller->Worlds().SimulationWorld).Unscaled, 0);

  const PauseHold paused = engine.HoldPause("test");
  ScheduleSceneLoad(controller->Worlds(), "level");
  ASSERT_TRUE(Settle());
  EXPECT_FALSE(engine.Now().paused);
}

TEST_F(Shell, AlwaysEndsInASceneThatWorks) {
  ScheduleSceneLoad(controller->Worlds(), "level");
  ASSERT_TRUE(Settle());
  ScheduleSceneLoad(controller->Worlds(), "nowhere");
  ASSERT_TRUE(Settle());
  EXPECT_EQ(Current(), "level");
  ScheduleSceneLoad(controller->Worlds(), "broken");
  ASSERT_TRUE(Settle());
  EXPECT_EQ(Current(), MainMenuScene);
  ScheduleSceneLoad(controller->Worlds(), "level");
  ASSERT_TRUE(Settle());
  EXPECT_EQ(Current(), "level");
}

TEST_F(Shell, ManySwitchesLeaveNothingBehind) {
  const auto visit = [&] {
    ScheduleSceneLoad(controller->Worlds(), "level");
    EXPECT_TRUE(Settle());
    ScheduleSceneLoad(controller->Worlds(), MainMenuScene);
    EXPECT_TRUE(Settle());
    Universe& worlds = controller->Worlds();
    return worlds.AppWorld.CountHandlers() + worlds.PlayerWorld.CountHandlers() + worlds.AppWorld.LastEntityId();
  };
  const int before = visit();
  for (int i = 0; i < 20; ++i) visit();
  EXPECT_EQ(visit(), before);
}

TEST_F(Shell, SurvivesTheEndOfItsLoadingScreen) {
  ScheduleSceneLoad(controller->Worlds(), MainMenuScene);
  ASSERT_TRUE(Settle());
  for (int frames = 1; frames < 200; frames += 7) {
    ScheduleSceneLoad(controller->Worlds(), "level");
    for (int i = 0; i < frames; ++i) engine.RunFrame();
    for (LoadingGUI* screen : engine.Get<Scenes>().FindActive<LoadingGUI>()) Destroy(screen->Owner());
    ASSERT_TRUE(Settle()) << frames;
    EXPECT_EQ(Current(), "level");
  }
}
