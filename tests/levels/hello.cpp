#include <gtest/gtest.h>

#include "components/combat.h"
#include "components/health.h"
#include "components/unit.h"
#include "game.h"

using namespace treadline;

// The first test to read: a whole level, one enemy, one shot.
TEST(Hello, AShotHitsTheFirstEnemy) {
  // The game runs without a window, on a clock of its own. A level is a text: the ground, and what stands on it.
  Game game("blocks flat*2\n@25 tank PKW_2\n");

  // A level is a world. Whatever lives in it is an entity, found by its components.
  const World level = game.Level();
  const Entity player = game.Tank();
  const Entity enemy = level.GetEntities().With<EnemyComponent>().AsSet().GetFirstEntity();
  ASSERT_TRUE(enemy.IsAlive());

  // Each component has functions of its name: GetHP, SetHP, HasHP, RemoveHP. This one is what the fire button sets.
  const float whole = GetHP(enemy).Value;
  SetAttackInput(player, true);

  // Time passes only while the test says so.
  game.Until([&] { return GetHP(enemy).Value < whole; });
}
