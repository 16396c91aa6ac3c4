#include <gtest/gtest.h>

#include "ecs/component.h"
#include "ecs/system.h"

namespace {

using namespace ecs;

enum class Kind { Small, Big };

struct HPComponent {
  float Value;
};
COMPONENT(HP, Value)
SAVED(HP)
struct OwnerComponent {
  ecs::Entity Entity;
  Kind Type;
  std::string Name;
};
COMPONENT(Owner, Entity, Type, Name)
FLAG(Dead)
struct DeltaTimeComponent {
  float Scaled, Unscaled;
};
WORLD_COMPONENT(DeltaTime, Scaled, Unscaled)
WORLD_FLAG(InPause)

TEST(Components, HaveAccessorsAndFields) {
  World world("Test");
  const Entity tank = world.CreateEntity();
  EXPECT_FALSE(HasHP(tank));
  SetHP(tank, {80});
  SetOwner(tank, {tank, Kind::Big, "me"});
  GetHP(tank).Value -= 20;
  EXPECT_EQ(tank.PrintComponents(), "Entity 1:1.0 HP: 60, Owner: , Entity: Entity 1:1.0, Type: 1, Name: me");
  SetDead(tank, true);
  EXPECT_TRUE(HasDead(tank));
  SetDead(tank, false);
  EXPECT_FALSE(HasDead(tank));
  RemoveHP(tank);
  EXPECT_FALSE(HasHP(tank));
  SetDeltaTime(world, {0.1f, 0.2f});
  EXPECT_EQ(GetDeltaTime(world).Unscaled, 0.2f);
  SetInPause(world, true);
  EXPECT_TRUE(HasInPause(world));
  EXPECT_TRUE(InfoOf<HPComponent>().IsSaved);
  EXPECT_FALSE(InfoOf<OwnerComponent>().IsSaved);
}

struct Hit {
  Entity Who;
  float Damage;
};

class HurtSystem final : public ExecuteSystem {
 public:
  explicit HurtSystem(World& owner) : ExecuteSystem(owner) {
    Steps()
        .Drain<Hit>(&HurtSystem::OnHit)
        .Each(world.GetEntities().WhenChanged<HPComponent>(), &HurtSystem::OnHurt)
        .When(world.GetTrigger<InPauseComponent>().WhenAdded(), &HurtSystem::OnPause)
        .Signal<Hit>(&HurtSystem::OnPause);
  }
  int pauses = 0;

 private:
  void OnHit(const Hit& hit) { SetHP(hit.Who, {GetHP(hit.Who).Value - hit.Damage}); }
  void OnHurt(Entity entity) {
    if (GetHP(entity).Value <= 0) SetDead(entity, true);
  }
  void OnPause() { ++pauses; }
};
SYSTEM(HurtSystem)

TEST(Systems, RunTheirSteps) {
  Universe universe;
  universe.SimulationWorld = World("SimulationWorld");
  World world = universe.SimulationWorld;
  std::vector<std::unique_ptr<ISystem>> systems;
  systems.push_back(MakeHurtSystem(universe, world));
  auto& system = static_cast<HurtSystem&>(*systems.front());
  EXPECT_EQ(system.Name(), "HurtSystem");
  SequentialSystem list(std::move(systems));
  const Entity tank = world.CreateEntity();
  SetHP(tank, {30});
  world.Publish(Hit{tank, 20});
  list.Update();
  EXPECT_FALSE(HasDead(tank));
  world.Publish(Hit{tank, 20});
  SetInPause(world, true);
  list.Update();
  EXPECT_TRUE(HasDead(tank));
  EXPECT_EQ(system.pauses, 3);
  world.Dispose();
  list.Update();
}

}  // namespace
