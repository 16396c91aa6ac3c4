#include "engine/camera.h"

#include <cmath>
#include <numbers>

#include "engine/engine.h"
#include "engine/graphics.h"

namespace engine {

namespace {

/// Pixels per unit at a distance of 1.
float Magnification(const Camera& camera) {
  const float half = glm::clamp(camera.fieldOfView, .01f, 179.f) * std::numbers::pi_v<float> / 360;
  return camera.PixelSize().y / (2 * std::tan(half));
}

struct Eye {
  Vec3 position, right, up, ahead;
  explicit Eye(const Camera& camera) {
    const Pose pose = camera.Owner().Drawn();
    position = pose.position;
    right = pose.rotation * Vec3(1, 0, 0);
    up = pose.rotation * Vec3(0, 1, 0);
    ahead = pose.rotation * Vec3(0, 0, 1);
  }
};

}  // namespace

void Camera::JoinEngine() { Engine::Current().Get<Graphics>().Join(*this); }
void Camera::LeaveEngine() { Engine::Current().Get<Graphics>().Leave(*this); }

Vec2 Camera::PixelSize() const {
  return target ? Vec2(target->width, target->height) : Engine::Current().Get<Graphics>().ScreenSize();
}

float Camera::HeightAt(float distance) const { return 2 * distance * std::tan(glm::radians(fieldOfView) / 2); }

float Camera::Aspect() const {
  const Vec2 size = PixelSize();
  return size.y > 0 ? size.x / size.y : 1;
}

View Camera::Now() const {
  const Eye eye(*this);
  const float magnification = Magnification(*this);
  View view;
  view.size = PixelSize();
  const Vec3 x = eye.right * magnification + eye.ahead * (view.size.x / 2);
  const Vec3 y = eye.up * magnification + eye.ahead * (view.size.y / 2);
  const auto column = [&](int i) { return glm::vec4(x[i], y[i], 0, eye.ahead[i]); };
  view.toPixels = {
      column(0), column(1), column(2),
      -glm::vec4(glm::dot(x, eye.position), glm::dot(y, eye.position), 0, glm::dot(eye.ahead, eye.position))};
  return view;
}

Vec3 Camera::ToScreen(Vec3 world) const {
  const Eye eye(*this);
  const Vec3 seen = world - eye.position;
  const float depth = glm::dot(seen, eye.ahead), magnification = Magnification(*this);
  const float distance = std::abs(depth) > 1e-6f ? depth : 1e-6f;
  const Vec2 middle = PixelSize() * .5f;
  return {middle.x + glm::dot(seen, eye.right) * magnification / distance,
          middle.y + glm::dot(seen, eye.up) * magnification / distance, depth};
}

Vec3 Camera::ToWorld(Vec3 pixelAndDepth) const {
  const Eye eye(*this);
  const Vec2 offset = (Vec2(pixelAndDepth) - PixelSize() * .5f) * (pixelAndDepth.z / Magnification(*this));
  return eye.position + eye.right * offset.x + eye.up * offset.y + eye.ahead * pixelAndDepth.z;
}

bool Camera::Sees(const Bounds& bounds) const {
  const Eye eye(*this);
  const Vec3 seen = bounds.center - eye.position;
  const auto reach = [&](Vec3 axis) { return glm::dot(glm::abs(axis), bounds.half); };
  const float depth = glm::dot(seen, eye.ahead), thickness = reach(eye.ahead);
  if (depth + thickness < nearPlane || depth - thickness > farPlane) return false;
  const float halfHeight = (depth + thickness) * PixelSize().y / (2 * Magnification(*this));
  return std::abs(glm::dot(seen, eye.up)) - reach(eye.up) <= halfHeight &&
         std::abs(glm::dot(seen, eye.right)) - reach(eye.right) <= halfHeight * Aspect();
}

void Camera::RenderNow() {
  Engine::Current().PrepareDrawing();
  Engine::Current().Get<Graphics>().RenderNow(*this);
}

}  // namespace engine
