#pragma once

#include <memory>
#include <vector>

#include "components/prelude.h"
#include "engine/ref.h"

namespace engine {
class Material;
}

namespace treadline {

/// Steering: x from full left (-1) to full right (1).
struct MoveInputComponent {
  Vec2 Value;
};
COMPONENT(MoveInput, Value)

/// Steering of a tank that drives without the player.
struct ConstantMoveInputComponent {
  Vec2 Value;
};
COMPONENT(ConstantMoveInput, Value)

/// The player may not drive for now.
FLAG(DisablePlayerMovementInput)

/// The player may not fire for now.
FLAG(DisablePlayerAttackInput)

/// The tank is held in its place by a lesson.
FLAG(RestrictMove)

/// How fast something moves.
struct SpeedComponent {
  float Value;
};
COMPONENT(Speed, Value)
SAVED(Speed)

/// Top speed of a tank; upgrades raise it.
struct MaxSpeedComponent {
  float Value;
};
COMPONENT(MaxSpeed, Value)
SAVED(MaxSpeed)

/// Share of the top speed that is allowed now.
struct MaxSpeedModifierComponent {
  float Value;
};
COMPONENT(MaxSpeedModifier, Value)

/// Nearer than this the player has to crawl.
struct RestrictSpeedFromDistanceComponent {
  float Value;
};
COMPONENT(RestrictSpeedFromDistance, Value)

/// The player's tank has been driving for a while.
FLAG(Driving)

/// The unit moves.
FLAG(Moving)

/// The unit stands still.
FLAG(Stationary)

/// At least one wheel touches the ground.
FLAG(WheelsOnGround)

/// The wheels' bodies; some may be gone.
struct WheelsComponent {
  std::vector<Ref<Body>> Value;
};
COMPONENT(Wheels, Value)

/// Wheels that roll and wheels that are drawn, pair by pair.
struct WheelUpdaterComponent {
  std::vector<Ref<Object>> Simulation, Visual;
};
COMPONENT(WheelUpdater, Simulation, Visual)

/// The track's material and how far it has rolled.
struct CaterpillarUpdaterComponent {
  std::shared_ptr<Material> Value;
  float Offset;
  int Index, RotationModifier;
};
COMPONENT(CaterpillarUpdater, Value, Offset, Index, RotationModifier)

/// Which of the tank's materials is the track.
struct CaterpillarMaterialIndexComponent {
  int Value;
};
COMPONENT(CaterpillarMaterialIndex, Value)
SAVED(CaterpillarMaterialIndex)

/// From the middle of the tank to its bow.
struct HullFrontComponent {
  float Value;
};
COMPONENT(HullFront, Value)
SAVED(HullFront)

/// The unit looks to the right; enemies look to the left without it.
FLAG(FacingRight)

}  // namespace treadline
