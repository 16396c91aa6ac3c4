#pragma once

#include <span>

#include "components/prelude.h"
#include "engine/physics.h"

namespace treadline {

/// Where a shot will fly.
class TrajectoryUtility {
 public:
  static constexpr int PathResolution = 40;
  static constexpr float TimeStep = 0.05f, ProjectileMass = 0.1f;

  struct Hit {
    Vec2 point{};
    Ref<Collider> collider;
    explicit operator bool() const { return static_cast<bool>(collider); }
  };

  /// Fills the points of the flight up to the first thing in its way and returns how many there are. What belongs to
  /// the owner is never in the way.
  static int Trace(Vec3 origin, Vec2 velocity, const Object* owner, QueryFilter filter, std::span<Vec3> points,
                   Hit* hit = nullptr);
  static Hit TryGetHit(Vec2 from, Vec2 to, const Object* owner, QueryFilter filter);
  static bool IsOwnedBy(const Collider& collider, const Object* owner);
};

}  // namespace treadline
