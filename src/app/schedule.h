#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "components/prelude.h"
#include "ecs/system.h"

namespace treadline {

/// A place in a list of systems.
struct Scheduled {
  std::string_view name;
  ecs::SystemFactory<Universe>* make;
};

// The lists stand in schedules/*.list, in running order.
std::span<const Scheduled> SimulationSchedule();
/// The same with the keys and aids for building levels.
std::span<const Scheduled> DeveloperSchedule();
std::span<const Scheduled> PhysicsSchedule();
std::span<const Scheduled> PlayerSchedule();
std::span<const Scheduled> AppSchedule();

/// Builds a list's systems for a world. When one can't be built, those before it are released again, last to first.
std::shared_ptr<ecs::SequentialSystem> BuildSystems(std::span<const Scheduled> schedule, Universe& universe,
                                                    World& world);

/// All lists as text.
std::string DumpSchedule();

}  // namespace treadline
