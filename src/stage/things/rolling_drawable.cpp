#include "stage/things/rolling_drawable.h"

#include <algorithm>
#include <cmath>
#include <string>

#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <glm/trigonometric.hpp>

#include "engine/assets.h"

namespace treadline {

using namespace engine;

void RollingDrawable::Show(std::string_view sheet, std::string_view prefix, bool tumbles) {
  const auto load = [&](const char* name) {
    return AssetRef<Sprite>(std::string(sheet), std::string(prefix) + name).Wait();
  };
  side_ = load("-behind");
  sprite = load("-body");
  light_ = load("-light");
  tumbles_ = tumbles;
}

Bounds RollingDrawable::WorldBounds() const {
  constexpr float Radius = 1.1f;
  return {Owner().Position(), {Radius, Radius, 0}};
}

/// When a tumbling object has almost stopped, turns its drawing until it lies on the nearest of its four sides.
void RollingDrawable::Advance(float seconds) {
  constexpr float MaxSpin = 25, SideAngle = 90, Pull = 7;  // degrees a second; degrees; fraction a second
  const float angle = Owner().Angle(), turnSinceLastUpdate = std::remainder(angle - lastAngle_, 360.0f);
  lastAngle_ = angle;
  const bool isRolling = std::abs(turnSinceLastUpdate) > MaxSpin * seconds;
  if (!tumbles_ || isRolling) return;
  const float drawnAngle = angle + extraTurn_;
  const float tiltOfNearestSide = std::remainder(drawnAngle, SideAngle);  // from -45 to 45
  extraTurn_ -= tiltOfNearestSide * std::min(Pull * seconds, 1.0f);
}

/// A tumbling object is drawn as a box, but rolls as a circle. Returns how much higher the center of the box is when it
/// touches the ground. `up` is its up direction.
static float LiftWhenTumbling(Vec2 up) {
  constexpr float Radius = .64f, HalfWidth = .49f, HalfHeight = .62f;
  return HalfWidth * std::abs(up.x) + HalfHeight * std::abs(up.y) - Radius;
}

/// Draws a barrel or the like, seen from its end: the side, in front of it the end as it has rolled, the light on both.
void RollingDrawable::Fill(DrawList& list) const {
  Pose rolled = Owner().DrawnPose();
  const float scale = glm::length(rolled.axes[0]);
  if (tumbles_) {
    const glm::mat3 extraTurn = glm::mat3_cast(glm::angleAxis(glm::radians(extraTurn_), Vec3(0, 0, 1)));
    rolled.axes = extraTurn * rolled.axes;
    const Vec2 up = Vec2(rolled.axes[1]) / scale;
    rolled.position.y += scale * LiftWhenTumbling(up);  // so that the box touches the ground
  }
  const Pose upright{.position = rolled.position, .axes = glm::mat3(scale)};
  const auto draw = [&](const std::shared_ptr<Sprite>& part, const Pose& pose) {
    if (!part || !part->texture) return;
    list.SetTransform(pose);
    list.Draw(*part, ApplyMaterial(list, MaterialAt(0), part.get()));
  };
  draw(side_, upright);
  draw(sprite, rolled);  // the end
  draw(light_, upright);
}

}  // namespace treadline
