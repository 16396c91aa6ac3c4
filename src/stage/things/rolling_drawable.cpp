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
  behind_ = load("-behind");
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
  const float angle = Owner().Angle(), turned = std::remainder(angle - lastAngle_, 360.0f);
  lastAngle_ = angle;
  const bool isRolling = std::abs(turned) > MaxSpin * seconds;
  if (!tumbles_ || isRolling) return;
  const float tilt = std::remainder(angle + restingTurn_, SideAngle);
  restingTurn_ -= tilt * std::min(Pull * seconds, 1.0f);
}

/// A tumbling object is drawn as a box, but rolls as a circle. Returns how much higher the center of the box is when it
/// touches the ground. `up` is its up direction.
static float LiftWhenTumbling(Vec2 up) {
  constexpr float Radius = .64f, HalfWidth = .49f, HalfHeight = .62f;
  return HalfWidth * std::abs(up.x) + HalfHeight * std::abs(up.y) - Radius;
}

/// Draws the end of the object as it has rolled, between its side and the light on both, which stay upright.
void RollingDrawable::Fill(DrawList& list) const {
  Pose turned = Owner().DrawnPose();
  const float size = glm::length(turned.axes[0]);  // the scale of the object
  if (tumbles_) {
    turned.axes = glm::mat3_cast(glm::angleAxis(glm::radians(restingTurn_), Vec3(0, 0, 1))) * turned.axes;
    turned.position.y += size * LiftWhenTumbling(Vec2(turned.axes[1]) / size);
  }
  const Pose upright{turned.position, Quat(1, 0, 0, 0), glm::mat3(size)};
  const auto draw = [&](const std::shared_ptr<Sprite>& part, const Pose& pose) {
    if (!part || !part->texture) return;
    list.SetTransform(pose);
    list.Draw(*part, ApplyMaterial(list, MaterialAt(0), part.get()));
  };
  draw(behind_, upright);
  draw(sprite, turned);
  draw(light_, upright);
}

}  // namespace treadline
