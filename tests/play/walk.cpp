#include <SDL_gamecontroller.h>
#include <SDL_scancode.h>
#include <gtest/gtest.h>

#include <string>

#include "app/app_controller.h"
#include "app/start.h"
#include "components/app.h"
#include "components/level.h"
#include "data/player/player_levels.h"
#include "data/player/player_world.h"
#include "engine/engine.h"
#include "engine/input.h"
#include "game/common/levels.h"
#include "game/common/scene_request.h"
#include "paths.h"
#include "stage/stage.h"
#include "ui/hud/story_gui.h"
#include "ui/kit/kit.h"

using namespace treadline;

namespace {

/// From the menu into a fight with one thing in his hands. Keys and gamepad press whatever they begin at.
class Walk : public testing::TestWithParam<Device> {
 protected:
  const World& Level() const { return controller.Worlds().SimulationWorld; }
  bool IsIn(std::string_view scene) const {
    return Level() && HasCurrentScene(Level()) && GetCurrentScene(Level()).Value.View() == scene;
  }
  void Run(float seconds) {
    for (int frame = 0; frame < static_cast<int>(seconds * 60); ++frame) engine.RunFrame();
  }

  /// The amber button of this name, where the player sees it.
  void Press(std::string_view name) {
    Input& input = engine.Get<Input>();
    const auto hold = [&](bool down) {
      if (GetParam() == Device::Keyboard) input.FeedKey(SDL_SCANCODE_RETURN, down);
      if (GetParam() == Device::Gamepad) input.FeedPadButton(SDL_CONTROLLER_BUTTON_A, down);
      if (GetParam() == Device::Screen) input.FeedTouch({1, PlaceOf(name), down ? Phase::Began : Phase::Ended});
      Run(0.05f);
    };
    hold(true);
    hold(false);
  }
  Vec2 PlaceOf(std::string_view name) const {
    for (const PlateButton* button : engine.Get<Scenes>().FindActive<PlateButton>()) {
      const auto corners = button->Owner().Find<UiRect>()->WorldCorners();
      const Vec2 middle = Vec2(corners[0] + corners[2]) / 2.0f;
      const auto hits = engine.Get<Ui>().HitsAt(middle);
      if (button->Owner().name == name && !hits.empty() && hits[0]->IsBelow(button->Owner())) return middle;
    }
    ADD_FAILURE() << "nobody can press " << name;
    return {};
  }
  void Reach(const std::function<bool()>& place, const char* what) {
    ASSERT_TRUE(engine.RunUntil(place, 1200)) << what;
    Run(3);  // until the loading screen has gone and panels stand still
  }

  mutable Engine engine{{.headless = true, .seed = 3, .shippedDir = DataDir()}};
  AppController& controller = [this]() -> AppController& {
    RegisterStage();
    return StartScene(std::string(MainMenuScene));
  }();
};

std::string NameOf(const testing::TestParamInfo<Device>& device) {
  constexpr const char* Names[] = {"Keys", "Gamepad", "Fingers"};
  return Names[static_cast<int>(device.param)];
}

}  // namespace

TEST_P(Walk, FromTheMenuOverTheMapAndTheWorkshopIntoTheFight) {
  Reach([&] { return IsIn(MainMenuScene); }, "menu");
  const World& player = controller.Worlds().PlayerWorld;
  PlayerLevelUtility::CompleteLevel(player.Get<PlayerWorldCache>().PlayerEntity, CampaignTypeEnum::Ardennek, 0, 2);
  Press("play");
  Reach([&] { return IsIn(KorvathUtility::CampaignIdToMapAddress(0)); }, "map");
  Press("play");
  Reach([&] { return Level() && HasInGarage(Level()); }, "workshop");
  while (engine.Get<Scenes>().FindActive<StoryGUI>()[0]->IsOpen()) Press("next");
  Run(1);
  Press("play");
  Run(0.5f);
  EXPECT_FALSE(HasInGame(Level())) << "it asks first";
  Press("start");
  Run(2);
  EXPECT_TRUE(HasInGame(Level()));
  EXPECT_FALSE(HasInGarage(Level()));
}

INSTANTIATE_TEST_SUITE_P(With, Walk, testing::Values(Device::Screen, Device::Keyboard, Device::Gamepad), NameOf);
