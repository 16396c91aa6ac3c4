#include "app/simulation_world.h"

#include <utility>

#include "engine/engine.h"
#include "messages/level.h"

namespace treadline {

SYSTEM_FACTORY(EditorInputSystem);

World SimulationWorld::CreateWorld() {
  World world("SimulationWorld");
  world.SetId(2);
  return world;
}

SimulationWorld::SimulationWorld(Universe& universe, World world, std::span<const Scheduled> schedule)
    : OwnWorld(std::move(world)), universe_(universe) {
  universe.SimulationWorld = OwnWorld;  // the systems look for it there
  try {
    UpdateSystems = BuildSystems(schedule, universe, OwnWorld);
    PhysicsSystems = BuildSystems(PhysicsSchedule(), universe, OwnWorld);
    if (Engine::Current().Config().devBuild) DeveloperKeys = MakeEditorInputSystem(universe, OwnWorld);
  } catch (...) {
    universe.SimulationWorld = {};
    OwnWorld.Dispose();
    throw;
  }
  OwnWorld.SetSystem(UpdateSystems);
}

void SimulationWorld::Free() {
  if (World world = std::exchange(OwnWorld, {})) {
    world.Publish(WorldDisposed{});
    world.Dispose();
    universe_.SimulationWorld = {};
  }
  DeveloperKeys.reset();
  UpdateSystems.reset();
  PhysicsSystems.reset();
}

}  // namespace treadline
