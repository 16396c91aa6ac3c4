#pragma once

#include <vector>

#include "components/prelude.h"
#include "engine/ref.h"

namespace treadline {

/// Two points on the barrel: a shot leaves at To and flies away from From.
struct AimDirectionComponent {
  Ref<Object> From, To;
};
COMPONENT(AimDirection, From, To)

/// How fast the turret turns.
struct AimSpeedComponent {
  float Value;
};
COMPONENT(AimSpeed, Value)
SAVED(AimSpeed)

/// How far an enemy's aim may be off.
struct AimPrecisionComponent {
  float Value;
};
COMPONENT(AimPrecision, Value)
SAVED(AimPrecision)

/// The unit aims by itself.
FLAG(AutoAim)
SAVED(AutoAim)

/// Where the player points the cannon: -1 lowest, 1 highest.
struct AttackAimInputComponent {
  float Value;
};
COMPONENT(AttackAimInput, Value)

/// The player may aim although other input is held.
FLAG(EnablePlayerAimInput)

/// Lowest and highest angle of the cannon.
struct CannonRotationLimitComponent {
  float Down, Up;
};
COMPONENT(CannonRotationLimit, Down, Up)
SAVED(CannonRotationLimit)

/// The part of the cannon that turns.
struct CannonUpdaterComponent {
  Ref<Object> Value;
};
COMPONENT(CannonUpdater, Value)

/// The turret that a destroyed tank may lose.
struct TankTowerTransformComponent {
  Ref<Object> Value;
};
COMPONENT(TankTowerTransform, Value)

/// The unit that this one aims at, drives against or follows.
struct TargetEntityComponent {
  Entity Value;
};
COMPONENT(TargetEntity, Value)

/// The point that an enemy aims at.
struct TargetPositionComponent {
  Vec3 Value;
};
COMPONENT(TargetPosition, Value)

/// A new point to aim at is wanted.
FLAG(UpdateTargetPosition)

/// The target's speed to the right, smoothed, for enemies that aim at tracks.
struct SmoothedTargetVelocityXComponent {
  float Value;
};
COMPONENT(SmoothedTargetVelocityX, Value)

/// The path that a shot would take: the first Count of Points.
struct TrajectoryPathComponent {
  std::vector<Vec3> Points;
  int Count;
};
COMPONENT(TrajectoryPath, Points, Count)

}  // namespace treadline
