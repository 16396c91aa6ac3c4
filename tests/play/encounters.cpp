#include <gtest/gtest.h>

#include "components/aiming.h"
#include "components/combat.h"
#include "components/enemies.h"
#include "components/health.h"
#include "components/motion.h"
#include "components/unit.h"
#include "components/visibility.h"
#include "data/database/entity_utility.h"
#include "data/database/guids.h"
#include "engine/physics.h"
#include "game.h"
#include "game/world/bunkers.h"
#include "messages/combat.h"

using namespace treadline;

namespace {

template <class C>
Entity First(const Game& game) {
  for (const Entity found : game.Level().GetEntities().With<C>().AsEnumerable()) return found;
  return Entity::Dummy;
}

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
