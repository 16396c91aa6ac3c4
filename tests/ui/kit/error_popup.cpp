#include "ui/kit/error_popup.h"

#include <gtest/gtest.h>

#include "components/text_keys.h"
#include "components/ui.h"
#include "components/unit.h"
#include "data/player/save_file.h"
#include "ecs/system.h"
#include "engine/engine.h"

using namespace treadline;

namespace treadline {
SYSTEM_FACTORY(ErrorDisplaySystem);
}

namespace {

struct ErrorPopup : testing::Test {
  Engine engine{{.headless = true}};
  Universe universe{World("PlayerWorld"), World("SimulationWorld"), World("DatabaseWorld"), World("AppWorld")};
  World& world = universe.SimulationWorld;
  std::unique_ptr<ecs::ISystem> system = MakeErrorDisplaySystem(universe, world);
  ErrorPopupGUI& popup = [this]() -> ErrorPopupGUI& {
    Object& root = engine.Get<Scenes>().Open("scene").Create("message");
    root.Add<Canvas>();
    auto& made = root.Add<ErrorPopupGUI>();
    made.Herp = root.Add<HerpElement>();
    made.DescriptionText = root.Add<Label>();
    made.ContentTransform = root.Find<UiRect>();
    made.OnUniverseInitializationCompleted(universe);
    return made;
  }();
};

}  // namespace

TEST_F(ErrorPopup, ShowsEachMessageOnceAndOneAfterTheOther) {
  const auto ask = [&](const char* text) { SetShowError(world.CreateEntity(), {"", text}); };
  for (int i = 0; i < 3; ++i) ask("no gold");
  ask("no room");
  std::vector<std::string> shown;
  const PauseHold paused = engine.HoldPause("test");  // messages don't wait for the game
  for (int frame = 0; frame < 60 * 6; ++frame) {
    system->Update();
    if (shown.empty() || shown.back() != popup.DescriptionText->text.Get())
      shown.push_back(popup.DescriptionText->text.Get());
    engine.RunFrame();
  }
  EXPECT_EQ(shown, (std::vector<std::string>{"no gold", "no room"}));
  EXPECT_TRUE(world.GetEntities().With<ShowErrorComponent>().Without<DestroyComponent>().AsSet().IsEmpty());
  ask("no gold");
  system->Update();
  EXPECT_EQ(popup.DescriptionText->text.Get(), "no gold");
}

TEST_F(ErrorPopup, TellsOnceThatASaveWasLost) {
  universe.PlayerWorld.Set(SaveLost{});
  for (int frame = 0; frame < 2; ++frame) system->Update();
  const ecs::EntitySet pending = world.GetEntities().With<ShowErrorComponent>().AsSet();
  EXPECT_EQ(pending.Count(), 1);
  EXPECT_FALSE(universe.PlayerWorld.Has<SaveLost>());
}

TEST_F(ErrorPopup, TellsOnceThatNothingIsSavedUntilSomethingIs) {
  const auto requests = [&] {
    system->Update();
    const ecs::EntitySet pending = world.GetEntities().With<ShowErrorComponent>().AsSet();
    const int count = pending.Count();
    for (const Entity request : pending.Buffered()) request.Dispose();
    return count;
  };
  EXPECT_EQ(requests(), 0);
  for (int round = 0; round < 2; ++round) {
    universe.PlayerWorld.Set(SaveFailure{engine::FileProblem::Other});
    EXPECT_EQ(requests(), 1);
    universe.PlayerWorld.Set(SaveFailure{engine::FileProblem::Io});
    EXPECT_EQ(requests(), 0);
    universe.PlayerWorld.Remove<SaveFailure>();
    EXPECT_EQ(requests(), 0);
  }
}
