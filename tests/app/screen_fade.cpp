#include "presentation/screen_fade.h"

#include <gtest/gtest.h>

#include "engine/engine.h"
#include "engine/templates.h"
#include "paths.h"
#include "stage/stage.h"

using namespace treadline;

TEST(ScreenFade, CoversInHalfASecondAndTellsWhenItIsDone) {
  Engine engine{{.headless = true, .shippedDir = DataDir()}};
  RegisterStage();
  engine.Get<Scenes>().SetActive(engine.Get<Scenes>().Open("test"));
  engine.Get<Templates>().Make("GlobalScreenFade");
  GlobalScreenFade& fade = *GlobalScreenFade::Instance();
  const PauseHold pause = engine.HoldPause("test");  // it moves all the same
  int told = 0;
  fade.FadeScreen([&] { told += fade.IsFading() ? 1 : 100; });
  for (int i = 0; i < 28; ++i) engine.RunFrame();
  EXPECT_EQ(told, 0);
  EXPECT_NEAR(fade.FadeImage->alpha, 0.95f, 0.05f);
  for (int i = 0; i < 5; ++i) engine.RunFrame();
  EXPECT_EQ(told, 1);
  EXPECT_FALSE(fade.IsFading());
  EXPECT_EQ(fade.FadeImage->alpha, 1);
  EXPECT_TRUE(fade.Canvas->IsEnabled()) << "it stays covered";

  fade.FadeDownScreen([&] { told += fade.IsFading() ? 1 : 100; });
  engine.RunFrame(1);  // a hitch
  engine.RunFrame(1);
  engine.RunFrame();
  EXPECT_EQ(told, 2);
  EXPECT_EQ(fade.FadeImage->alpha, 0);
  EXPECT_FALSE(fade.Canvas->IsEnabled());
}
