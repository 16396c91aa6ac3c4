#pragma once

#include <glm/fwd.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

namespace core {

/// World units: x to the right, y up, z away from the camera.
using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Quat = glm::quat;  // whole in <glm/ext/quaternion_float.hpp>

/// The turn about z that makes something look this way.
Quat LookAlong(Vec2 way);

/// What two sides span, as an area: negative if the second lies clockwise from the first.
constexpr float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }

struct Rect {
  Vec2 min{}, size{};
  Vec2 Max() const { return min + size; }
  bool Contains(Vec2 p) const { return p.x >= min.x && p.y >= min.y && p.x <= min.x + size.x && p.y <= min.y + size.y; }
};

/// A box in the world, from its middle.
struct Bounds {
  Vec3 center{}, half{};
};

}  // namespace core
