#pragma once

#include "components/prelude.h"

namespace treadline {

/// Where enemies aim and how far a cannon has to turn for it.
class EnemyAim {
 public:
  static constexpr float HullAimOffset = 2, MaxLeadTime = 3, CaterpillarAimReactionTime = 1;

  /// The cannon's own angle, in degrees, to point in this direction from a hull that is turned like this.
  static float GetAimAngle(Vec2 direction, Quat hull, bool facingRight);
  static Vec3 GetHullAimPoint(Entity target);
  /// The edge of the tracks that the shooter sees.
  static Vec3 GetCaterpillarAimPoint(Entity shooter, Entity target);
  /// The same with lead for its speed and for the shell's drop.
  static Vec3 GetCaterpillarTargetPosition(Entity shooter, Entity target);
  static Vec3 GetAimPointWithoutMiss(Entity shooter, Entity target);
};

}  // namespace treadline
