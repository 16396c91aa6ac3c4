#include "ui/kit/error_popup.h"

#include <gtest/gtest.h>

#include "components/text_keys.h"
#include "components/ui.h"
#include "components/unit.h"
#include "ecs/system.h"
#include "engine/engine.h"

using namespace treadline;

namespace treadline {
SYSTEM_FACTORY(ErrorDisplaySystem);
}

TEST(ErrorPopup, ShowsEachMessageOnceAndOneAfterTheOther) {
  Engine engine({.headless = true});
  Universe universe;
  universe.SimulationWorld = World("SimulationWorld");
  universe.PlayerWorld = World("PlayerWorld");
  World& world = universe.SimulationWorld;
  const auto system = MakeErrorDisplaySystem(universe, world);
  Object& root = engine.Get<Scenes>().Open("scene").Create("message");
  root.Add<Canvas>();
  auto& popup = root.Add<ErrorPopupGUI>();
  popup.Herp = root.Add<HerpElement>();
  popup.DescriptionText = root.Add<Label>();
  popup.ContentTransform = root.Find<UiRect>();
  popup.OnUniverseInitializationCompleted(universe);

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
