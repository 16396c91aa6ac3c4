#include <gtest/gtest.h>

#include <array>

#include "app/app_controller.h"
#include "authoring/entity_initializer.h"
#include "authoring/entity_listener.h"
#include "components/app.h"
#include "components/level.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "game/common/scene_request.h"

using namespace treadline;

namespace {

struct Knock {};

/// A screen that stays over all scenes and listens to whatever world is played.
struct StayingScreen : UniverseAuthoringBehaviour {
  void OnCreate(Universe& worlds) override {
    UniverseAuthoringBehaviour::OnCreate(worlds);
    Join(worlds.SimulationWorld);
  }
  void Join(const World& played) {
    knocks = played.Subscribe<Knock>([](const Knock&) { ++heard; });
    next = played.Subscribe<NextSimulationWorldCreated>(
        [this](const NextSimulationWorldCreated& message) { Join(message.Value); });
  }
  static inline int heard = 0;
  ecs::Subscription knocks, next;
};

/// The whole shell over three toy scenes: a menu, a level, and one that can't be built.
class Shell : public testing::Test {
 protected:
  Shell() {
    Scenes& scenes = engine.Get<Scenes>();
    const auto nothing = [] { return std::vector<std::string>{}; };
    scenes.Register("Loading", nothing, [](Scene& scene) { scene.Create("Loading"); });
    scenes.Register(std::string(MainMenuScene), nothing, [](Scene& scene) { scene.Create("menu"); });
    scenes.Register("level", nothing, [](Scene& scene) {
      scene.Create("info").Add<SceneAuthoringBehaviour>(SceneComponent{SceneTypeEnum::Game});
    });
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
  Object& overlays = engine.Get<Scenes>().Open("overlays").Create("overlays");
  engine.Get<Scenes>().Persist(overlays);
  for (int i = 0; i < 3; ++i) overlays.Add<StayingScreen>().OnCreate(controller->Worlds());
  const auto visit = [&] {
    for (const std::string_view scene : {std::string_view("level"), MainMenuScene}) {
      ScheduleSceneLoad(controller->Worlds(), scene);
      EXPECT_TRUE(Settle());
    }
    Universe& worlds = controller->Worlds();
    return std::array{worlds.SimulationWorld.CountHandlers(), worlds.AppWorld.CountHandlers(),
                      worlds.PlayerWorld.CountHandlers(), worlds.DatabaseWorld.CountHandlers(),
                      static_cast<int>(worlds.AppWorld.LastEntityId())};
  };
  const auto before = visit();
  for (int i = 0; i < 24; ++i) visit();
  EXPECT_EQ(visit(), before);
  EXPECT_EQ(StayingScreen::heard, 0);
  controller->Worlds().SimulationWorld.Publish(Knock{});
  EXPECT_EQ(StayingScreen::heard, 3);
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
