#pragma once

#include <span>
#include <string>

#include "toolbox/forward.h"

namespace toolbox {

/// How fast something is launched, whichever way it is written.
struct LaunchSpeed {
  float value;
  LaunchSpeed(float speed) : value(speed) {}
  LaunchSpeed(int speed) : value(static_cast<float>(speed)) {}
  LaunchSpeed(Vec3 velocity);
};

/// The two ways to lob something at a point: flat and steep.
struct AngleResult {
  bool HasResult = false;
  float AngleLower = 0, AngleHigher = 0;  // degrees
  float AngleLowerRadian = 0, AngleHigherRadian = 0;
  std::string ToString() const;
};

/// Where a shot flies that nothing but gravity holds. Angles are radians above the horizontal. What is asked about a
/// distance takes gravity as a positive number, what is asked about a moment takes it as the pull: negative.
struct PhysicsExtension {
  static constexpr float Gravity = 9.81f;

  static float TimeOfFlight(LaunchSpeed speed, float height, float angle, float gravity = Gravity);
  static float DistanceTraveled(LaunchSpeed speed, float height, float angle, float gravity = Gravity);
  static float DistanceTraveledFromGround(LaunchSpeed speed, float angle, float gravity = Gravity);
  /// The flatter of the two angles for a distance on level ground; not a number when it is too far.
  static float AngleOfReach(LaunchSpeed speed, float distance, float gravity = Gravity);
  /// Angles above 90 degrees lead to the left.
  static AngleResult AngleToHitCoordinate(LaunchSpeed speed, float x, float y, float gravity = Gravity);
  static float HeightAtX(LaunchSpeed speed, float height, float x, float angle, float gravity = Gravity);
  static float VelocityAtX(LaunchSpeed speed, float x, float angle, float gravity = Gravity);
  /// As long as it is fast.
  static Vec2 DirectionAtX(LaunchSpeed speed, float x, float angle, float gravity = Gravity);

  static float XAtTimeDelta(LaunchSpeed speed, float angle, float time, float x = 0);
  static float YAtTimeDelta(LaunchSpeed speed, float height, float angle, float time, float pull = -Gravity);
  static Vec2 PositionAtTimeDelta(LaunchSpeed speed, Vec2 from, float angle, float time, float pull = -Gravity);

  static Vec3 PositionAtTimeDelta3D(LaunchSpeed speed, Vec2 from, float angle, float time, float pull = -Gravity) {
    return {PositionAtTimeDelta(speed, from, angle, time, pull), 0};
  }

  // Whole paths, as many points as both sides have.
  static void PositionAtTimeDelta(std::span<const float> times, LaunchSpeed speed, Vec2 from, float angle, float pull,
                                  std::span<Vec3> positions);
  static void DirectionAtX(std::span<const Vec3> places, LaunchSpeed speed, float angle, float gravity,
                           std::span<Vec2> directions);
  static void HeightAtX(std::span<const float> distances, LaunchSpeed speed, float height, float angle, float gravity,
                        std::span<float> heights);

  static bool InsideCircle(Vec3 middle, float radius, Vec3 point);
  /// The edge counts.
  static bool Hit(Vec3 start, Vec3 end, float radius);
  static bool AABBCircleIntersection(Vec3 min, Vec3 max, Vec3 middle, float radius);
  /// Looks along the line between the middles only: near a corner it may say yes too early.
  static bool RectCircleIntersection(Vec3 boxMiddle, std::span<const Vec3, 4> corners, Vec3 middle, float radius);

  /// The push of an explosion: full in its middle, nothing from its radius on.
  static Vec2 ExplosionForce(Vec3 target, float force, Vec3 middle, float radius);
};

/// How fast something must go up to rise so high, and back. The pull is negative.
struct GravityLaunchExtension {
  static float GetForceForHeight(float pull, float height);
  static float GetHeightByForce(float pull, float speed) { return speed * speed / (-2 * pull); }
};

}  // namespace toolbox
