#pragma once

#include <glm/ext/quaternion_float.hpp>

#include "components/prelude.h"
#include "engine/ref.h"

namespace treadline {

/// The scene object that the entity stands for.
struct TransformComponent {
  Ref<Object> Value;
};
COMPONENT(Transform, Value)

/// Where the entity is.
struct PositionComponent {
  Vec3 Value;
};
COMPONENT(Position, Value)

/// Where the entity was in the last frame.
struct PreviousPositionComponent {
  Vec3 Value;
};
COMPONENT(PreviousPosition, Value)

/// How the entity is turned.
struct RotationComponent {
  Quat Value;
};
COMPONENT(Rotation, Value)

/// Where new things appear, from the entity's position.
struct SpawnPositionComponent {
  Vec3 Value;
};
COMPONENT(SpawnPosition, Value)

/// How fast the body moves.
struct VelocityComponent {
  Vec2 Value;
};
COMPONENT(Velocity, Value)

/// How fast the body starts off.
struct InitialVelocityComponent {
  Vec2 Value;
};
COMPONENT(InitialVelocity, Value)
SAVED(InitialVelocity)

/// A speed that is forced on the body every frame.
struct ConstantVelocityComponent {
  Vec2 Value;
};
COMPONENT(ConstantVelocity, Value)

/// The entity's body in the physics of the scene.
struct Rigidbody2DComponent {
  Ref<Body> Value;
};
COMPONENT(Rigidbody2D, Value)

/// The box around a tank's hull.
struct BoundsComponent {
  Vec3 Min, Max;
};
COMPONENT(Bounds, Min, Max)
SAVED(Bounds)

/// The object touches another one.
FLAG(Colliding)

/// On the way from one point to another.
struct MoveOnLineComponent {
  Vec3 From, To;
  float Percentage;
};
COMPONENT(MoveOnLine, From, To, Percentage)

/// Stays with its target.
FLAG(FollowTarget)

/// Points to where it flies.
FLAG(RotateBasedOnPosition)
SAVED(RotateBasedOnPosition)

/// For how many seconds a rock still withstands a tank that pushes it.
struct RockComponent {
  float Value;
};
COMPONENT(Rock, Value)

/// Does not move from its place.
FLAG(Static)
SAVED(Static)

/// May move from its place.
FLAG(NonStatic)
SAVED(NonStatic)

/// Seconds until the entity goes.
struct LifetimeComponent {
  float Value;
};
COMPONENT(Lifetime, Value)
SAVED(Lifetime)

}  // namespace treadline
