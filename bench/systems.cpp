// What systems cost that have nothing to do: the steps of the game's lists, each kind as often as the game has it.
//   build/bench/systems

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

#include "allocations.h"
#include "ecs/component.h"
#include "ecs/system.h"

namespace {

using namespace ecs;

constexpr int SystemCount = 213;

struct HPComponent {
  float Value;
};
struct InGameComponent {};
struct Hit {
  Entity Who;
};

/// Waits for two kinds of messages, a state of the game and whoever was hurt.
class IdleSystem final : public ExecuteSystem {
 public:
  explicit IdleSystem(World& owner) : ExecuteSystem(owner) {
    Steps().Drain<Hit>(&IdleSystem::OnHit).When(world.GetTrigger<InGameComponent>().WhenAdded(), &IdleSystem::OnStart);
  }

 private:
  void OnHit(const Hit&) {}
  void OnStart() {}
};

class IdleReactiveSystem final : public EntityReactiveSystem {
 public:
  explicit IdleReactiveSystem(World& owner)
      : EntityReactiveSystem(owner.GetEntities().WhenChanged<HPComponent>().AsSet()) {}

 private:
  void OnEntity(Entity) override {}
};

double Now() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e6 + static_cast<double>(time.tv_nsec) / 1e3;
}

}  // namespace

int main() {
  World world("Idle");
  std::vector<std::unique_ptr<ISystem>> systems;
  for (int i = 0; i < SystemCount; ++i) {
    if (i % 3 == 0)
      systems.push_back(MakeNamed<IdleReactiveSystem>(world));
    else
      systems.push_back(MakeNamed<IdleSystem>(world));
  }
  SequentialSystem list(std::move(systems));
  const Entity tank = world.CreateEntity();
  tank.Set(HPComponent{80});
  for (int i = 0; i < 3; ++i) {  // everybody has had something to do once
    tank.Set(HPComponent{70});
    world.Publish(Hit{tank});
    list.Update();
  }

  constexpr int Frames = 2000, Runs = 21;
  std::vector<double> times(Runs);
  const size_t before = AllocationsSoFar();
  for (double& time : times) {
    const double start = Now();
    for (int frame = 0; frame < Frames; ++frame) list.Update();
    time = (Now() - start) / Frames;
  }
  const size_t idle = AllocationsSoFar() - before;
  for (int frame = 0; frame < Frames; ++frame) {
    tank.Set(HPComponent{70});
    world.Publish(Hit{tank});
    list.Update();
  }
  const size_t busy = AllocationsSoFar() - before - idle;
  std::sort(times.begin(), times.end());
  std::printf("%d idle systems: %.2f us a frame\n", SystemCount, times[Runs / 2]);
  std::printf("allocations in %d idle and %d busy frames: %zu, %zu\n", Frames * Runs, Frames, idle, busy);
  return idle + busy == 0 && times[Runs / 2] < 5 ? 0 : 1;
}
