#include "game/common/trajectory.h"

#include <array>

#include "engine/engine.h"

namespace treadline {

bool TrajectoryUtility::IsOwnedBy(const Collider& collider, const Object* owner) {
  return owner && (&collider.Owner() == owner || collider.Owner().IsBelow(*owner));
}

/// The first hit on the line, empty if there is none. Colliders of the owner are ignored.
TrajectoryUtility::Hit TrajectoryUtility::TryGetHit(Vec2 from, Vec2 to, const Object* owner, QueryFilter filter) {
  std::array<RayHit, 8> hits;  // the nearest comes first
  const int count = Engine::Current().Get<Physics>().CastLine(from, to, filter, hits);
  for (int i = 0; i < count; ++i) {
    const RayHit& hit = hits[static_cast<size_t>(i)];
    if (hit.collider && !IsOwnedBy(*hit.collider.Get(), owner)) return {hit.point, hit.collider};
  }
  return {};
}

/// Fills `points` with the path of a shot up to the first collider that it hits, and returns how many there are.
int TrajectoryUtility::Trace(Vec3 origin, Vec2 velocity, const Object* owner, QueryFilter filter,
                             std::span<Vec3> points, Hit* hit) {
  if (points.empty()) return 0;
  const Vec2 gravity = Engine::Current().Get<Physics>().gravity;
  points[0] = origin;
  for (size_t i = 1; i < points.size(); ++i) {
    const float time = static_cast<float>(i) * TimeStep;
    const Vec2 next = Vec2(origin) + velocity * time + gravity * (time * time / 2);
    if (const Hit found = TryGetHit(points[i - 1], next, owner, filter)) {
      points[i] = Vec3(found.point, origin.z);
      if (hit) *hit = found;
      return static_cast<int>(i) + 1;
    }
    points[i] = Vec3(next, origin.z);
  }
  return static_cast<int>(points.size());
}

}  // namespace treadline
