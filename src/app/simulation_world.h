#pragma once

#include <memory>

#include "app/schedule.h"

namespace treadline {

/// The world of the open scene with its two lists. Lives exactly as long as the scene.
class SimulationWorld {
 public:
  /// An empty world, not yet the universe's.
  static World CreateWorld();

  SimulationWorld(Universe& universe, World world, std::span<const Scheduled> schedule = SimulationSchedule());
  ~SimulationWorld() { Free(); }
  SimulationWorld(const SimulationWorld&) = delete;
  SimulationWorld& operator=(const SimulationWorld&) = delete;

  /// Announces the end, ends the world and then its systems. Again, it does nothing.
  void Free();

  World OwnWorld;
  std::shared_ptr<ecs::SequentialSystem> UpdateSystems, PhysicsSystems;

 private:
  Universe& universe_;
};

}  // namespace treadline
