#pragma once

#include "components/prelude.h"
#include "engine/physics.h"

namespace treadline {

/// What would become of a shot: it hits or can't be mended, the ground stops it, or it flies over the target.
enum class ShotPredictionEnum : uint8_t { Clear, Blocked, Overshoot };

/// Lets enemies think a shot through before they drive to where it would hit.
class EnemyShotPrediction {
 public:
  static constexpr float TimeStep = 0.05f, MaxFlightTime = 3, HullHalfLength = 2, GroundProbeHeight = 10;

  /// As if the enemy stood `shift` farther to the right. False when nothing can be said; the result is Clear then.
  static bool TryPredict(Entity enemy, Entity target, float shift, ShotPredictionEnum& prediction);
  static ShotPredictionEnum Predict(Vec2 muzzle, Vec2 velocity, const Object* target, Vec2 targetPlace,
                                    bool clampedDown);
  /// The way to the aim point, bent to the nearest angle that the cannon reaches; `angle` is what it would need.
  static Vec2 GetShotDirection(Vec2 aim, Quat hull, bool facingRight, float down, float up, float& angle);
  static bool TryGetGroundY(float x, float probeY, float& y);
  static bool TryGetGroundSlope(float x, float probeY, float& height, float& slope);
};

}  // namespace treadline
