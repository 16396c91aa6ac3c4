#include <gtest/gtest.h>

#include <cstdlib>

#include "app/app_controller.h"
#include "app/autoplay.h"
#include "app/reference_tank.h"
#include "app/start.h"
#include "engine/engine.h"
#include "game/common/levels.h"
#include "paths.h"
#include "stage/level_scene.h"
#include "stage/stage.h"

using namespace treadline;

namespace {

RunResult PlayLevel(CampaignTypeEnum campaign, int level, uint64_t seed) {
  Engine engine{{.headless = true, .seed = seed, .shippedDir = DataDir()}};
  RegisterStage();
  Universe& worlds = StartScene(KorvathUtility::LevelScene(campaign, level)).Worlds();
  ChooseReferenceTank(worlds.PlayerWorld, campaign, level);
  Autoplay player(worlds);
  constexpr int MostFrames = 60 * 900;
  for (int frame = 0; frame < MostFrames && !player.Result(); ++frame) {
    engine.RunFrame();
    player.Play();
  }
  return player.Result().value_or(RunResult{});
}

}  // namespace

/// Five runs of each level, or one; nine of ten must be won.
TEST(Levels, CanBeWonWithTheTankTheyAreMadeFor) {
  constexpr int Levels = 10;
  const int runs = std::getenv("TREADLINE_TESTS") ? 5 : 1;
  int wins = 0;
  for (int level = 0; level < Levels; ++level) {
    for (int run = 1; run <= runs; ++run) {
      const RunResult result = PlayLevel(CampaignTypeEnum::Ardennek, level, static_cast<uint64_t>(run));
      EXPECT_GT(result.shots, 0);
      std::printf("ardennek/%d seed %d: %s\n", level + 1, run, result.ToString().c_str());
      wins += result.isWon ? 1 : 0;
    }
  }
  EXPECT_GE(wins * 10, Levels * runs * 9);
}
