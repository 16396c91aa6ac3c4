#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "components/aiming.h"
#include "components/combat.h"
#include "components/enemies.h"
#include "components/health.h"
#include "components/motion.h"
#include "components/records.h"
#include "components/unit.h"
#include "components/visibility.h"
#include "data/database/entity_utility.h"
#include "data/database/guids.h"
#include "engine/physics.h"
#include "game.h"
#include "game/world/airdrops.h"
#include "game/world/bunkers.h"
#include "game/world/mines.h"
#include "messages/combat.h"

using namespace treadline;

namespace {

template <class C>
Entity First(const Game& game) {
  for (const Entity found : game.Level().GetEntities().With<C>().AsEnumerable()) return found;
  return Entity::Dummy;
}

std::vector<Entity> AllOf(const Game& game, int64_t guid) {
  std::vector<Entity> found;
  for (const Entity each : game.Level().GetEntities().With<GUIDComponent>().AsEnumerable())
    if (GetGUID(each).Value == guid) found.push_back(each);
  return found;
}

bool IsWhole(Entity thing) { return thing.IsAlive() && !HasDead(thing); }

}  // namespace

TEST(Bunkers, HurtMoreTheNearerTheTankIs) {
  const struct { float distance, damage; } cases[] = {{3, 151}, {11, 1 + 0.046875f * 200}, {17, 1}, {30, 1}};
  for (const auto& each : cases) EXPECT_NEAR(BunkerBehaviour::DamageAt(each.distance, 200), each.damage, 0.01f);
}

TEST(Bunkers, FireBurstsOfSixAndFallToAHitThroughTheirOpening) {
  Game game("blocks flat*3\n@30 cannon BUNKER_PACIFIC\n");
  const Entity bunker = First<BunkerBehaviour>(game);
  int shots = 0;
  const ecs::Subscription counted = game.Level().SubscribeEntityComponentAdded<AttackComponent>(
      [&](Entity shooter, const AttackComponent&) { shots += shooter == bunker ? 1 : 0; });
  const float hp = GetHP(game.Tank()).Value;
  game.Until([&] { return HasReloading(bunker); });
  shots = 0;
  game.Until([&] { return !HasReloading(bunker); });
  EXPECT_EQ(shots, 0);
  game.Until([&] { return HasReloading(bunker); });
  EXPECT_EQ(shots, 6);
  EXPECT_LT(GetHP(game.Tank()).Value, hp);

  const auto hit = [&](const Ref<Collider>& part) {
    const Entity shell = EntityUtility::Instantiate(game.Level(), GUIDConstants::CANNON_BULLET, {-20, 60, 0}).first;
    SetDamage(shell, {500});
    game.Level().Publish(BulletCollision{shell, bunker, {}, part});
    game.Frame();
  };
  const auto& behaviour = bunker.Get<BunkerBehaviour>();
  const Ref<Collider> walls = *behaviour->Owner().Find<Collider>(), opening = behaviour->InsideCollider;
  hit(walls);
  EXPECT_FALSE(HasDead(bunker));
  hit(opening);
  game.Run(0.5f);
  EXPECT_TRUE(!bunker.IsAlive() || HasDead(bunker));
}

TEST(Airdrops, SinkOnceTheirPlaceIsSeenAndSetTheirBoxDown) {
  Game game("blocks flat*5\n@60 crate ammo\n");
  const Entity crate = First<AirdropBehaviour>(game);
  const auto& airdrop = crate.Get<AirdropBehaviour>();
  const auto height = [&] { return airdrop->Owner().Position().y - airdrop->LandingY(); };
  const auto box = [&] { return First<PickupAmountComponent>(game); };
  game.Run(1);
  EXPECT_NEAR(height(), 15, 1e-3f);
  EXPECT_FALSE(box().IsAlive());

  GetRigidbody2D(game.Tank()).Value->Place({48, 0.3f}, 0);
  game.Until([&] { return box().IsAlive(); });
  EXPECT_FALSE(HasLifetime(box()));
  EXPECT_NEAR(game.Until([&] { return height() <= 0; }), 3, 0.1f);
  EXPECT_EQ(height(), 0);
  EXPECT_NEAR(GetLifetime(box()).Value, 9, 0.1f);
  EXPECT_EQ(GetPickupAmount(box()).Value, 5);
  game.Run(1);
  EXPECT_LT(GetPosition(box()).Value.y, airdrop->LandingY() + 0.5f);
  game.Until([&] { return !crate.IsAlive(); });
  EXPECT_TRUE(box().IsAlive());
}

TEST(Mines, GoOffUnderATankButNotThroughTheirNeighbours) {
  Game game("blocks flat*3\n@20 mines 3\n");
  const std::vector<Entity> mines = AllOf(game, GUIDConstants::LANDMINE);
  ASSERT_EQ(mines.size(), 3u);
  SetMaxHP(game.Tank(), {1000});
  SetHP(game.Tank(), {1000});
  game.Run(1);
  EXPECT_TRUE(std::ranges::all_of(mines, IsWhole));
  GetRigidbody2D(game.Tank()).Value->Place({18, 0.3f}, 0);
  game.Run(1);
  EXPECT_FALSE(IsWhole(mines[0]));
  EXPECT_TRUE(IsWhole(mines[2]));
  EXPECT_LT(GetHP(game.Tank()).Value, 1000);
}

TEST(Mines, GoOffWhenTheGroundGivesWay) {
  Game game("blocks flat*3\n@20 prop LANDMINE\n");
  const Entity mine = AllOf(game, GUIDConstants::LANDMINE).at(0);
  Body& body = *GetRigidbody2D(mine).Value.Get();
  game.Run(1);
  body.Place({20, 5}, 0);
  game.Frame();
  EXPECT_TRUE(IsWhole(mine));
  body.Place({20, -3}, 0);
  game.Run(0.1f);
  EXPECT_FALSE(IsWhole(mine));
}

TEST(Mines, ABarrelGoesOffAgainstAnEnemyTankOnly) {
  Game game("blocks flat*3\n@20 prop ROLLING_BARREL up=.7\n@40 tank PKW_2\n");
  const Entity barrel = AllOf(game, GUIDConstants::ROLLING_BARREL).at(0);
  const Entity enemy = AllOf(game, GUIDConstants::GERMAN_PKW_2).at(0);
  Body& body = *GetRigidbody2D(barrel).Value.Get();
  game.Run(1);
  SetInvincible(barrel, false);
  body.Place({game.X() + 5, 0.8f}, 0);
  body.SetVelocity({-5, 0});
  game.Run(1);
  ASSERT_TRUE(IsWhole(barrel));
  body.Place(Vec2(GetPosition(enemy).Value) + Vec2(-5, 0.8f), 0);
  body.SetVelocity({5, 0});
  game.Run(1);
  EXPECT_FALSE(IsWhole(barrel));
}
