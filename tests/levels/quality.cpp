#include <gtest/gtest.h>

#include "components/effects.h"
#include "components/level.h"
#include "components/unit.h"
#include "engine/camera.h"
#include "engine/graphics.h"
#include "game.h"

using namespace treadline;

TEST(Quality, TheFinestHasEffectsAndTheGarageDarkCorners) {
  Game game("blocks flat*2\n");
  World level = game.Level();
  const Entity record =
      game.controller->Worlds().PlayerWorld.GetEntities().With<PlayerComponent>().AsSet().GetFirstEntity();
  const PostEffects& post = game.engine.Get<Graphics>().MainCamera()->post;
  const struct {
    GraphicsQualityEnum quality;
    int level;
    bool effects;
  } cases[] = {{GraphicsQualityEnum::Low, 0, false},
               {GraphicsQualityEnum::High, 2, true},
               {GraphicsQualityEnum::Medium, 1, false},
               {GraphicsQualityEnum::High, 2, true}};
  for (const auto& each : cases) {
    SetGraphicsQuality(record, {each.quality});
    game.Frame();
    EXPECT_EQ(game.engine.Get<Graphics>().Quality(), each.level);
    EXPECT_EQ(post.enabled, each.effects);
  }

  const float full = post.vignette.intensity;
  SetInGarage(level, true);
  game.Frame();
  EXPECT_TRUE(post.vignette.active);
  EXPECT_EQ(post.vignette.intensity, full);
  SetInGarage(level, false);
  game.Run(0.3f);
  EXPECT_LT(post.vignette.intensity, full);
  game.Run(0.3f);
  EXPECT_FALSE(post.vignette.active);
}
