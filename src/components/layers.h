#pragma once

#include "components/prelude.h"
#include "engine/forward.h"

namespace engine {
class Physics;
}

namespace treadline {

/// The layers of scene objects: they decide which objects touch each other, and what a camera sees.
struct Layers {
  enum Number : int {
    Interface = 5,     // canvases before the picture of all cameras
    Stage = 6,         // tanks shown on a screen
    FriendlyHull = 8,  // the player's tank and his friends drive through each other
    Wheel,
    Deck,    // of a bridge
    Ground,  // the road alone: probes for the ground look for nothing else
    Solid,   // enemy hulls, props and walls
    Debris,
    PlayerTrigger,  // feels the player's hull only
    Pickup,
    Bomb,
    Scenery,    // sways or stops tanks, and lets shells pass
    HardPlate,  // on enemies: a flat shot of the player flies on
    FriendlyPlate,
    PlayerShells,
    OtherShells,
    ShellStop,  // ends a shell without a hit
    Drums       // rolling drums, and the fronts of tanks that push them
  };
};

/// Tells the engine the names of all layers and which of them meet.
void ArrangeLayers(Physics& physics);

/// Higher ones are drawn over lower ones.
namespace DrawOrder {
/// Darkness lies over the world and over the bars of units; what has to be seen in any case lies before it.
inline constexpr int Night = 700, BeforeNight = 710;
}  // namespace DrawOrder

}  // namespace treadline
