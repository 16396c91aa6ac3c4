#include <gtest/gtest.h>

#include "components/level.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "messages/advertising.h"

namespace treadline {

SYSTEM_FACTORY(RewardedVideoSystem);

TEST(RewardedVideos, AreNotAskedForWhileASceneEnds) {
  const Engine engine({.headless = true});
  Universe universe;
  universe.AppWorld = World("AppWorld");
  const auto system = MakeRewardedVideoSystem(universe, universe.AppWorld);
  int answers = 0;
  const auto heard = universe.AppWorld.Subscribe<RewardedVideoResolved>([&](const auto&) { ++answers; });
  universe.SimulationWorld = World("SimulationWorld");  // a scene that the system has not been told of
  universe.AppWorld.Publish(RequestRewardedVideoCommand{});
  EXPECT_EQ(answers, 1);
  universe.SimulationWorld.CreateEntity().Set(WorldDisposingComponent{});
  universe.AppWorld.Publish(RequestRewardedVideoCommand{});
  EXPECT_EQ(answers, 1);
}

}  // namespace treadline
