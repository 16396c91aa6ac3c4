#pragma once

#include "ecs/world.h"

namespace treadline {

/// What a world is for: its `Id`.
namespace WorldRole {
inline constexpr int Database = 0, Player = 1, Simulation = 2, App = 3;
}

/// The four worlds of the game. The simulation's is another one in each scene, and a copy does not hear of it: what
/// outlives a scene keeps a reference.
struct Universe {
  ecs::World PlayerWorld, SimulationWorld, DatabaseWorld, AppWorld;
};

}  // namespace treadline
