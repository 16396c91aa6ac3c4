#include <SDL_scancode.h>
#include <gtest/gtest.h>

#include <vector>

#include "engine/input.h"
#include "paths.h"
#include "ui/kit/counting_tween.h"
#include "ui/kit/kit.h"

using namespace treadline;

TEST(CountingTween, FollowsAChangingTarget) {
  IntTween balance;
  std::vector<int> shown;
  int finished = 0;
  bool isPaused = false;
  balance.OnRepaint = [&](int number, int) { shown.push_back(number); };
  balance.OnFinish = [&] { ++finished; };
  balance.Enabled = [&] { return !isPaused; };
  balance.SetAmount(100);
  balance.Stop();
  balance.SetAmount(150);
  for (int frame = 0; frame < 20; ++frame) balance.Advance(0.02f);
  const int half = balance.Shown();
  EXPECT_GT(half, 100);
  EXPECT_LT(half, 150);
  balance.SetAmount(200);
  EXPECT_EQ(balance.Shown(), half) << "the shown number must not jump when the target changes";
  isPaused = true;
  balance.Advance(1);
  EXPECT_EQ(balance.Shown(), half);
  isPaused = false;
  for (int frame = 0; frame < 200; ++frame) balance.Advance(0.02f);
  EXPECT_TRUE(std::ranges::is_sorted(shown));
  EXPECT_EQ(shown.back(), 200);
  EXPECT_EQ(finished, 2);

  FloatTween fraction;
  fraction.SetAmount(-0.5f);
  for (int frame = 0; frame < 400; ++frame) fraction.Advance(0.02f);
  EXPECT_EQ(fraction.Shown(), -0.5f);
}

namespace {

class Buttons : public testing::Test {
 protected:
  Buttons() {
    canvas.Add<Canvas>();
    row.Add<ButtonGroup>().DefaultSelection = 1;
    for (int i = 0; i < 3; ++i)
      buttons.push_back(&AddPlateButton(row, "button", {Middle, {}, {200, 100}}, Plate::Steel));
    row.SetActive(true);
    engine.RunFrame();
  }
  void Press(Key key) {
    for (const bool down : {true, false}) {
      engine.Get<Input>().FeedKey(key, down);
      engine.RunFrame();
    }
  }
  bool IsSelected(size_t button) { return engine.Get<Ui>().Selected() == &buttons[button]->Owner(); }
  Engine engine{{.headless = true, .shippedDir = DataDir()}};
  Object& canvas = engine.Get<Scenes>().Open("scene").Create("canvas");
  Object& row = [this]() -> Object& {
    Object& made = AddRow(canvas, {Middle});
    made.SetActive(false);
    return made;
  }();
  std::vector<PlateButton*> buttons;
};

}  // namespace

TEST_F(Buttons, OfAGroupWrapAroundAndKeepASelection) {
  EXPECT_TRUE(IsSelected(1));
  Press(SDL_SCANCODE_RIGHT);
  Press(SDL_SCANCODE_RIGHT);
  EXPECT_TRUE(IsSelected(0));
  Press(SDL_SCANCODE_LEFT);
  EXPECT_TRUE(IsSelected(2));
  engine.Get<Ui>().Select(nullptr);
  engine.RunFrame();
  EXPECT_TRUE(IsSelected(2));
}

TEST_F(Buttons, PulsateWhileSelected) {
  const auto size = [&](size_t button) { return buttons[button]->Owner().LocalScale().x; };
  Press(SDL_SCANCODE_RIGHT);
  for (int frame = 0; frame < 30; ++frame) engine.RunFrame();
  EXPECT_NEAR(size(2), 1.05f, 0.011f);
  Press(SDL_SCANCODE_RIGHT);
  for (int frame = 0; frame < 30; ++frame) engine.RunFrame();
  EXPECT_EQ(size(2), 1);
  EXPECT_NEAR(size(0), 1.05f, 0.011f);
}
